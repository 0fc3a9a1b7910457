#pragma once

#include <array>
#include <functional>
#include <string>
#include <vector>

#include "platform/base/box.h"
#include "platform/tree/node.h"
#include "room/camera_rig.h"
#include "room/placement_evaluation.h"

class Control;
class GestureRouter;
class Inspection;
class NavigationHud;
class Placement;

// `--qa --qa-checks`: tries the room as a player's fingers would: looking round, close-ups, the
// window, turning the device, the sun's shadows and moving things. It ends in the plain room view
// and leaves everything where it stood.
class QaChecks {
public:
    // Each result is told under a label of its own. Pictures of the light go to `folder`.
    using Tell = std::function<void(bool value, const std::string& label)>;
    QaChecks(Node& room, std::string folder, Tell tell);

    Sequence run();

private:
    struct View {
        Vec2 angles, seat;
        float zoom = 1.0f;
    };

    // Looking round and at things: qa_checks.cpp
    Sequence look_round();
    Sequence look_closely();
    Sequence look_out();
    Sequence touch_things();
    Sequence shift_seat();
    Sequence look_at_the_blanket();
    Sequence keep_within_limits();
    void frame_the_desk();
    // The device turns, the sun shines: qa_light_checks.cpp
    Sequence turn_device();
    Sequence cast_shadows();
    // Things are moved: qa_placing_checks.cpp
    Sequence place_things();
    void judge_places();
    Sequence move_a_cup();
    Sequence turn_a_cup();
    void hang_photos();

    void meet_the_crow();
    void touch(int finger, Vec2 from_middle, bool down);
    void drag(int finger, Vec2 from_middle);
    using Pair = std::array<Vec2, 2>;
    [[nodiscard]] Pause room_is_free(Pair places) const;
    // Both come down, go from place to place, and leave again. `looks` runs before they do.
    Sequence two_fingers(std::vector<Pair> way, std::function<void()> looks = {});
    Sequence tap(Control* control);
    Sequence tap_thing(std::string id);
    void set_view(View view);  // of the room, at once
    [[nodiscard]] View view() const { return {rig_.room_angles, rig_.room_seat, rig_.room_zoom}; }
    [[nodiscard]] Vec2 screen() const { return rig_.viewport_size(); }
    [[nodiscard]] Vec2 project(Vec3 point) const { return rig_.camera->project(point); }
    [[nodiscard]] bool in_picture(Vec3 point) const;
    [[nodiscard]] bool window_in_picture() const;
    [[nodiscard]] Vec3 crow() const;
    [[nodiscard]] float ambient() const;
    [[nodiscard]] PlacementEvaluation free_place(std::string_view id, std::string_view surface,
                                                 float from_v) const;
    [[nodiscard]] PlacementEvaluation judge(std::string_view id, std::string_view surface, Vec2 uv,
                                            int turns = 0) const;

    Node& room_;
    std::string folder_;
    Tell tell_;
    CameraRig& rig_;
    Inspection& inspection_;
    GestureRouter& router_;
    NavigationHud& hud_;
    Placement& placement_;
    Vec2 middle_;  // from which touches are measured
};
