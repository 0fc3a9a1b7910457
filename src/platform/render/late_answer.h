#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "platform/render/gl.h"

// A small picture of numbers that a program works out. It is read once it is done, so that nobody
// waits for the GPU, and holds no memory while nothing is asked.
class LateAnswer {
public:
    using Cell = std::array<std::uint32_t, 4>;

    LateAnswer() = default;
    ~LateAnswer();

    void ask(GLuint program, int width, int height);
    // Once a frame; true when it has come.
    bool take(std::vector<Cell>& cells);

private:
    GlTexture texture_;
    GlFramebuffer framebuffer_;
    GlBuffer answer_;
    GLsync asked_ = nullptr;
    int width_ = 0, height_ = 0;
};
