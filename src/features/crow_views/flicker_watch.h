#pragma once

#include <array>
#include <cmath>

#include "platform/base/numbers.h"
#include "platform/base/vec.h"

// Notices when two features pose the crow against each other: it jumps between the same two places
// or headings from frame to frame.
class FlickerWatch {
public:
    static constexpr int FRAMES = 30, ALARM = 8;

    void see(Vec3 place, float yaw) {
        seen_[static_cast<std::size_t>(count_++ % FRAMES)] = {place, yaw};
    }
    // Within the last `FRAMES` frames.
    [[nodiscard]] int flips() const {
        int flips = 0;
        for (int i = std::max(0, count_ - FRAMES) + 2; i < count_; ++i) {
            const Pose &a = at(i - 2), &b = at(i - 1), &c = at(i);
            const bool turned = std::abs(wrap_angle(c.yaw - a.yaw)) < 0.01f &&
                                std::abs(wrap_angle(b.yaw - a.yaw)) > 0.03f;
            const bool moved =
                distance(c.place, a.place) < 0.001f && distance(b.place, a.place) > 0.005f;
            flips += turned || moved;
        }
        return flips;
    }

private:
    struct Pose {
        Vec3 place;
        float yaw = 0.0f;
    };
    [[nodiscard]] const Pose& at(int frame) const {
        return seen_[static_cast<std::size_t>(frame % FRAMES)];
    }
    std::array<Pose, FRAMES> seen_{};
    int count_ = 0;
};
