#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "features/crow/crow_claims.h"
#include "features/crow/crow_freedom.h"
#include "features/crow/crow_life_settings.h"
#include "features/crow/crow_locomotion.h"
#include "platform/tree/node.h"
#include "room/placement_neighbours.h"
#include "room/room_neighbours.h"

class CameraRig;
class CrowAnimator;
class CrowAttention;
class CrowBrain;
class CrowNest;
class CrowSpotRegistry;
class CrowStance;
class CrowTalk;
class GameSession;
class SpaceNode;

// The one controller of the crow. A feature that wants the crow claims it here, asks here what it
// is doing, and moves it from here; between features it lives its own life.
class CrowBehavior final : public Node, public CrowClaims, public CrowMover, public CrowAround {
public:
    CrowBehavior() : Node("CrowBehavior") {}
    using CrowClaims::release;

    void bind(SpaceNode& crow_anchor, CrowAnimator& crow_animator);
    void setup_life();  // once the room is complete

    // Whether it may be asked for this now. Claims of `owner`, who asks, stand in nobody's way.
    [[nodiscard]] bool free_for(CrowWish wish, std::string_view owner = "") const {
        return !why_not(wish, owner);
    }
    // What is in the way; nothing: it is free.
    [[nodiscard]] std::optional<CrowNow> why_not(CrowWish wish, std::string_view owner = "") const;
    [[nodiscard]] bool is_now(CrowNow what, std::string_view owner = "") const;
    [[nodiscard]] bool ambient_allowed() const { return free_for(CrowWish::OWN_LIFE); }
    [[nodiscard]] bool activity_allowed(std::string_view id) const;

    [[nodiscard]] bool has_clip(std::string_view clip) const;
    [[nodiscard]] bool is_moving() const;  // also while somebody holds it
    [[nodiscard]] bool is_sleeping() const;
    [[nodiscard]] bool asleep() const;  // also in a seat, from which it gets up by itself
    [[nodiscard]] bool lying_down() const;
    [[nodiscard]] bool is_waking() const;
    [[nodiscard]] bool seated() const;

    void notice_user();  // something has happened to it: its own life waits a little
    void idle();
    bool request_sleep();
    bool wake();
    void light_touch(Vec3 player);
    // Somebody has opened the room or sits down beside it: it looks up, and stays where it is.
    void see_who_comes(Vec3 eye);
    void shuffle_round(float yaw);  // in its seat
    // A small thing that it does there without getting up, and how long that takes; 0: not now.
    float stir(Random& random);
    // The clip for a look at somebody who sits behind it; "" where it need not turn for that.
    [[nodiscard]] std::string look_back() const;
    // A sitting crow is petted where it sits. A standing one shows it with its whole body.
    bool begin_petting();
    void end_petting();
    bool react_to_pet(float seconds = 0.85f);
    // Shows itself to the viewer, its beak so far to the side.
    void present_to(Vec3 viewer, float off_beak_deg = 43.0f);
    [[nodiscard]] bool shows_left_side() const;  // to the player
    void show_left_side(float seconds);          // smoothly, while a clip begins
    CrowLocomotion::Move turn_left_side();       // in steps
    bool stop_for_user();
    // Ask until it is true: the crow wakes, gets up and turns to whoever speaks to it.
    bool prepare_for_dialogue();
    void play_dialogue(const std::string& action, const std::string& clip);
    CrowLocomotion::Move move_to(Vec3 destination,
                                 CrowLocomotion::Kind preferred = CrowLocomotion::Kind::NONE);
    void send_to(Vec3 point) override;

    // For what is put where it stands.
    [[nodiscard]] bool in_room() const override;
    [[nodiscard]] bool keeps_its_place() const override;
    [[nodiscard]] bool on_its_way() const override { return is_moving(); }
    [[nodiscard]] Vec3 place() const override { return position(); }
    [[nodiscard]] Vec3 destination() const override;
    [[nodiscard]] Box body_at(Vec3 point) const override { return boxes().standing(point); }
    [[nodiscard]] bool may_stand(Vec3 point) const override;
    [[nodiscard]] bool may_hop_to(Vec3 point) const override;
    void step_aside(Vec3 point) override;

    CrowLocomotion::Move turn_to(Vec3 point);
    // Turns its body there, then looks. False when it only looks.
    bool face_body(Vec3 point, std::function<void()> then = {});
    void face_viewer(Vec3 point);
    void face_point(Vec3 point);

    [[nodiscard]] Node& world() const { return *parent(); }
    [[nodiscard]] CrowBoxes boxes() const { return locomotion->boxes(); }
    [[nodiscard]] Vec3 position() const;
    [[nodiscard]] Vec3 viewer() const;  // the player's eye
    [[nodiscard]] CameraRig* rig() const;
    // The room's things about it that the player can tap, by their ids.
    struct Thing {
        std::string id;
        Vec3 at;
    };
    [[nodiscard]] std::vector<Thing> things_within(float metres) const;
    [[nodiscard]] GameSession* session() const;
    [[nodiscard]] bool met() const;  // the player knows the crow

    SpaceNode* anchor = nullptr;
    CrowAnimator* animator = nullptr;
    CrowLifeSettings config;
    CrowLocomotion* locomotion = nullptr;
    // Null before `setup_life`.
    CrowBrain* brain = nullptr;
    CrowAttention* attention = nullptr;
    CrowStance* stance = nullptr;
    CrowTalk* talk = nullptr;
    CrowSpotRegistry* spots = nullptr;
    Ref<CrowNest> nest;

    bool petting = false;
    float settling_left = 0.0f;  // seconds of a stand-up that `prepare_for_dialogue` began
    float touch_left = 0.0f;     // seconds that it waits after a touch before it lives on
    bool suspended = false;      // the app is paused
    std::string companion_mode;  // "study" or "relax" during a focus session
    bool companion_settled = false;
    bool manipulating = false;  // the player carries it
    bool viewer_attention = false;

protected:
    void process(double dt) override;
    void notice(Notice what) override;

private:
    void add_spots();

    std::string stirred_;           // what it last did in a seat
    float petting_left_ = 0.0f;     // 0: until somebody ends it
    float greets_within_s_ = 0.0f;  // somebody came while it was under way
};
