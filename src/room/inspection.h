#pragma once

#include <cstdint>
#include <deque>
#include <string>
#include <string_view>
#include <vector>

#include "platform/tree/node.h"
#include "room/inspection_target.h"
#include "room/room_gestures.h"
#include "room/thing_answers.h"

class CameraRig;
class NavigationHud;
class SpaceNode;
class TapFeedback;

// Knows everything in the room that can be tapped: what lies under a finger, what happens then,
// and which close-ups the player leafs through.
class Inspection final : public Node, public TapTarget {
public:
    struct Entry {
        InspectionTarget target;
        Ref<SpaceNode> node;
        Ref<TapFeedback> feedback;  // none for the window
    };

    // The room's fixed things; others join later.
    explicit Inspection(std::vector<InspectionTarget> targets = {});

    void register_target(InspectionTarget target);
    [[nodiscard]] Entry* find_target(std::string_view id);
    [[nodiscard]] const Entry* find_target(std::string_view id) const;
    [[nodiscard]] std::deque<Entry>& registry() { return registry_; }

    // What a thing does when the player touches it, until `owner` is gone. Several may answer for
    // one thing; they do so in the order in which they came.
    void answer_for(std::string_view target_id, Node& owner, ThingAnswers answers);
    [[nodiscard]] CloseUpTool* tool_for(std::string_view target_id) const;  // null: none
    // Those with `touches` for what is in view, or that still hold a press.
    [[nodiscard]] std::vector<const ThingAnswers*> touch_answers() const;

    // After nodes were shown or hidden.
    void refresh_navigation();
    [[nodiscard]] const std::vector<std::string>& navigation() const { return navigation_; }
    void navigate(int step);

    [[nodiscard]] std::string target_at(Vec2 screen_point) const;  // "": none
    void tap_screen(Vec2 point) override;
    // `user_tap`: the player touched it, so it also does what it does.
    void activate(const std::string& id, bool user_tap = false);
    void return_to_room();

    void enter_window_focus();
    void set_window_mode(bool on);  // the crow comes along to the window
    [[nodiscard]] bool window_mode() const { return window_mode_; }

    [[nodiscard]] bool world_input_allowed() const;
    [[nodiscard]] bool placing() const;
    // A finger may use the room's things: nothing lies over them, and none is being moved.
    [[nodiscard]] bool may_touch() const { return world_input_allowed() && !placing(); }
    // The player looks at this thing closely.
    [[nodiscard]] bool in_close_up(std::string_view target_id) const;
    [[nodiscard]] CameraRig& rig() const;

    std::string active_id;  // in close-up; "" in the room view

    Signal<const Entry&> target_registered;
    Signal<const std::string&, bool> target_activated;  // id, user_tap; before the camera moves

protected:
    void ready() override;
    void unhandled_input(InputEvent& event) override;

private:
    struct Answer {
        std::string target_id;
        Ref<Node> owner;
        ThingAnswers does;
    };
    void add_pick_box(Entry& entry);
    void answer(Entry& entry, bool user_tap);
    void look_at(Entry& entry);
    void send_crow(Vec3 destination);
    void refresh_hud();

    std::vector<InspectionTarget> fixed_;
    std::deque<Answer> answers_;  // stay in place while one of them is called
    std::deque<Entry> registry_;  // in order of registration; entries keep their place
    std::vector<std::string> navigation_;
    struct Aim {
        std::uint64_t frame = 0;
        Vec2 point = Vec2::none();
        std::string id;
    };
    mutable Aim aim_;  // what the last question found
    bool ready_for_input_ = false;
    bool window_mode_ = false;
    std::int64_t looked_ms_ = -1000;  // when the last close-up began
    Vec3 crow_home_;
    std::shared_ptr<Tween> crow_way_;
};
