/*
 * Takes over the joints marked as moved and uploads the pose that is held, which may lag behind
 * the figure's own.
 */
#include "platform/render/held_pose.h"

#include <algorithm>
#include <array>

void HeldPose::follow(const std::vector<Transform>& now) {
    if (joints_.size() != now.size()) {
        joints_ = now;
        let_go();
    }
    // The buffer has this pose already. `moved_` is not cleared here; that is left to `rest`.
    if (buffer_ && moved_.none())
        return;
    constexpr std::size_t ROWS = 12;  // numbers of a joint
    const std::size_t joints = std::min(now.size(), moved_.size());
    std::array<float, JointSet().size() * ROWS> rows;
    for (std::size_t i = 0; i < joints; ++i) {
        if (moved_[i])
            joints_[i] = now[i];
        rows_of(joints_[i], &rows[i * ROWS]);
    }
    if (!buffer_)
        buffer_ = GlBuffer::make();
    glBindBuffer(GL_UNIFORM_BUFFER, buffer_);
    // The program's block holds as many as a figure may have.
    glBufferData(GL_UNIFORM_BUFFER, sizeof rows, nullptr, GL_DYNAMIC_DRAW);
    // Only joints in use are sent: 20 of them make 20 * 12 * 4 = 960 bytes.
    glBufferSubData(GL_UNIFORM_BUFFER, 0, static_cast<GLsizeiptr>(joints * ROWS * sizeof(float)),
                    rows.data());
}
