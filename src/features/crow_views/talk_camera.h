#pragma once

#include "core/setting.h"
#include "room/camera_rig.h"

// Where the camera stands while the crow talks: near its head, or further away as soon as a line
// needs the whole body or the desk around it. Once there it stays there for the rest of the talk: a
// camera that came and went with the lines would be all that one sees.
class TalkCamera {
public:
    enum class Shot { HEAD, BODY, LAND };
    static constexpr float LAND_DISTANCE = 2.6f;  // times the crow's scale, as all distances

    static constexpr Setting<bool> ENABLED{"talk_camera", "enabled", true};
    static constexpr Setting<float> PITCH_DEG{"talk_camera", "pitch", 45.0f};
    [[nodiscard]] static bool enabled() { return ENABLED.get(); }

    void want(Shot shot, bool big = false);  // of the line that is said now
    void reset() { *this = {}; }
    [[nodiscard]] Shot shot() const { return shot_; }
    [[nodiscard]] bool big_line() const { return big_line_; }

    struct Scene {
        Vec3 crow;
        float scale;
        Vec3 bearing;  // flat, from the crow toward the camera
        Vec3 seat;     // the player's, in the room
    };
    [[nodiscard]] CameraRig::Pose pose(const Scene& scene) const;

private:
    Shot shot_ = Shot::HEAD;
    bool big_line_ = false;
};
