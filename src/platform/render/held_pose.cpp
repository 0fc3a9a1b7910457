#include "platform/render/held_pose.h"

#include <algorithm>

void HeldPose::follow(const std::vector<Transform>& now) {
    if (joints_.size() != now.size()) {
        joints_ = now;
        let_go();
    }
    if (buffer_ && moved_.none())
        return;
    std::vector<float> rows(moved_.size() * 12);
    for (std::size_t i = 0; i < std::min(now.size(), moved_.size()); ++i) {
        if (moved_[i])
            joints_[i] = now[i];
        rows_of(joints_[i], &rows[i * 12]);
    }
    if (!buffer_)
        buffer_ = GlBuffer::make();
    glBindBuffer(GL_UNIFORM_BUFFER, buffer_);
    glBufferData(GL_UNIFORM_BUFFER, static_cast<GLsizeiptr>(rows.size() * sizeof(float)),
                 rows.data(), GL_DYNAMIC_DRAW);
}
