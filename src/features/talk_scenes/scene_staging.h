#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/base/vec.h"
#include "platform/tree/node.h"
#include "room/touch.h"

class CrowBehavior;
class DialogueDirector;
struct Household;
class StageHint;
struct StationSpot;

// Where a talk is held: takes the crow there before it begins, lets it go, look and turn while it
// speaks, and does what the player chose in the end. A talk never waits for long: what cannot be
// reached is told from where the crow is.
class SceneStaging final : public Node {
public:
    void bind(Household& gameplay, StageHint& hint);
    Ref<CrowCamera> camera;
    std::function<Vec3()> any_sparkle;    // where one is; Vec3::none() when there is none
    std::function<void(bool)> hold_talk;  // the camera stays with the talk meanwhile

    // Places: "you" on the desk before the player, "sill", or the id of a thing.
    [[nodiscard]] bool at_place(std::string_view place) const;
    bool go_beside(std::string_view place);  // false: it stays where it is
    [[nodiscard]] bool on_its_way() const { return !legs_.empty() || !go_next_.empty(); }

protected:
    void process(double dt) override;

private:
    struct Spot {
        Vec3 stand = Vec3::none(), look = Vec3::none();
    };
    [[nodiscard]] Spot spot_of(std::string_view place) const;
    [[nodiscard]] Vec3 seen_beside(const StationSpot& spot) const;
    void on_cue(const std::string& cue);
    void look(std::string_view at);
    void look_at_new_thing(const std::string& topic);
    [[nodiscard]] Vec3 sparkle() const;
    [[nodiscard]] std::string new_thing(const std::string& topic) const;
    [[nodiscard]] std::string place_of(const std::string& topic) const;
    bool place_gate(const std::string& topic);
    void look_ahead(Vec3 goal);
    [[nodiscard]] bool covered() const;
    void begin_pending();
    void walk(double dt);
    // The next line waits until the crow has landed.
    bool hold_line();
    bool face_you();
    void stop_walking();

    void on_request(const std::string& request);
    void stay(double dt);
    void hook_now();
    void show_back_and_hook();
    void start_tour();
    void tour(double dt);

    Household* gameplay_ = nullptr;
    DialogueDirector* director_ = nullptr;
    CrowBehavior* crow_ = nullptr;
    StageHint* hint_ = nullptr;

    std::vector<Vec3> legs_;
    std::string go_next_;     // once the crow stands still
    double held_s_ = -1.0;    // since a line waits; below 0: none does
    double face_left_ = 0.0;  // seconds that it may still turn to the player
    double room_left_ = 0.0;  // seconds in which the view still returns to the room
    std::string pending_, arrived_for_;
    std::string new_;  // the thing that the last topic at the gate is about, if it has just come
    bool pending_trial_ = false;
    double pending_s_ = 0.0;

    std::vector<std::string> stay_;  // stations, the best first
    double stay_left_ = 0.0;
    bool hook_due_ = false;
    std::string hook_pose_;
    bool touring_ = false, looked_in_ = false;
    double toured_s_ = 0.0;
};
