#pragma once

#include <cstdint>
#include <functional>

#include "platform/base/color.h"
#include "platform/base/json.h"
#include "platform/space/material.h"
#include "platform/tree/signal.h"
#include "room/placement_judge.h"

class Camera;
class HeldThing;
class PlacementHost;
class PlacementHud;

// Moves the room's things. A translucent copy follows the finger over the surfaces where the thing
// may go, and shows whether it would stand there. Only a confirmed place is saved, and only what is
// saved moves.
class Placement final : public PlacementJudge {
public:
    static constexpr Color START{1.0f, 0.35f, 0.25f, 0.65f}, GOOD{0.3f, 0.95f, 0.57f, 0.72f},
        BAD{1.0f, 0.28f, 0.18f, 0.68f}, GUIDE{0.6f, 0.95f, 0.79f, 1.0f};

    Placement();

    void begin(std::string id) override;
    void move_screen(Vec2 screen) override;
    // A finger has come down. The second tap of a hasty player was meant for the button that has
    // brought the thing, and does not move it.
    void press(Vec2 screen);
    // What the finger lies on stays where it is below it.
    void grasp(Vec2 screen);
    void set_candidate(std::optional<PlacementEvaluation> value);

    [[nodiscard]] bool can_turn() const override;
    [[nodiscard]] float angle() const;  // degrees, -180 to 180
    void rotate_item();                 // a quarter turn
    void begin_twist() override;
    void rotate_by(float degrees) override;
    void set_angle(float degrees);

    bool confirm();  // false: it cannot stand there, or could not be saved
    void cancel();

    // Puts a thing where an evaluation says.
    void apply_placement(const std::string& id, const PlacementEvaluation& value);
    static void capture_stand_visibility(Node& model);
    static void set_stand(Node& model, bool hanging);

    [[nodiscard]] static Json layout_entry(const PlacementEvaluation& value);
    // What to ask about a thing that is stored so. Both must outlive the question.
    [[nodiscard]] static Question question_for(const std::string& id, const Json& stored);
    // Everything as it stands, and one thing as it will stand in a moment.
    bool save_layout(const std::string& pending_id = "", const PlacementEvaluation* pending = {});
    // Brings back what can be; what cannot stays in the profile as it was.
    void load_layout();

    // Each may refuse to begin; it tells the player why when it wants to.
    std::vector<std::function<bool(const std::string& id)>> begin_guards;
    std::function<bool(const std::string& id)> excluded;  // never keeps a place

    std::optional<PlacementEvaluation> candidate;
    std::string_view status_code;  // what the player is told; see PlacementHud
    [[nodiscard]] const HeldThing* held() const { return held_.get(); }

    Signal<> taking_up;                                   // before the view turns to the thing
    Signal<const std::string&, bool> placement_finished;  // id; true: it has a new place
    Signal<float> angle_changed;                          // degrees
    Signal<> session_changed;                             // for whoever shows it

protected:
    void entered() override;
    void ready() override;
    void process(double dt) override;
    void notice(Notice what) override;
    void unhandled_input(InputEvent& event) override;

private:
    struct Rider {
        Thing* thing;
        Transform from_item;  // its pose, seen from the thing that carries it
        Transform before;
    };

    struct Aim {
        const PlacementSurface* surface = nullptr;
        Vec2 uv;
    };

    [[nodiscard]] bool world_input_allowed() const;
    [[nodiscard]] PlacementHost* host() const;
    [[nodiscard]] Thing* selected() { return thing(selected_id); }
    void add_map();
    void make_guides(const PlacementRule& rule);
    [[nodiscard]] Aim aim(const Thing& item, const Camera& camera, Vec2 screen) const;
    void float_at(const Thing& item, const Camera& camera, Vec2 screen);
    void carry_riders();
    void turn_for(bool hanging);
    void judge_turned();
    void apply_angle(float degrees);
    void put(Thing& item, const Transform& pose);
    void hang_cord(Thing& item);
    void settle_riders();
    [[nodiscard]] bool over_the_crow() const;
    void make_the_crow_step_aside();
    void finish(bool restore_focus);

    int turns_ = 0, other_turns_ = 0;  // as it hangs or stands, and the other way
    float yaw_deg_ = 0.0f, other_yaw_deg_ = 0.0f;
    bool hangs_ = false;
    float twist_from_deg_ = 0.0f, twisted_deg_ = 0.0f;
    float over_crow_s_ = 0.0f;
    Vec2 finger_ = Vec2::none(), grasped_;  // screen; how far the finger is from the thing's foot
    Vec2 wanted_;                           // where the finger has it on its surface
    struct Press {
        Vec2 at;
        std::optional<PlacementEvaluation> before;
    };
    std::optional<Press> press_;
    std::int64_t taken_up_ms_ = 0;
    Vec2 hasty_at_ = Vec2::none();
    Transform eye_;  // when the finger was last followed
    Ref<HeldThing> held_;
    Ref<SpaceNode> guides_;
    std::string previous_id_;  // what was looked at before
    Vec2 gaze_before_;         // the rig's, into the room
    std::vector<Rider> riding_;
    std::vector<std::string> left_in_profile_;  // stored, but impossible today
};
