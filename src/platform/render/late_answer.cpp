/*
 * Draws with a program into a small texture of whole numbers, has that copied into a buffer and
 * reads the buffer in a later frame. `ask` puts a fence behind the copy, and `take` looks at the
 * fence without waiting. Once it has passed, `take` gives texture, framebuffer and buffer back, so
 * an answer can be had only once.
 */
#include "platform/render/late_answer.h"

#include <cstring>

#include "platform/render/program_store.h"

LateAnswer::~LateAnswer() {
    if (asked_)
        glDeleteSync(asked_);
}

// Asking again before the answer was taken drops the earlier one. Depth test, culling and blending
// stay off afterwards and the framebuffer stays bound, so later draws must set their own state.
void LateAnswer::ask(GLuint program, int width, int height) {
    if (width_ != width || height_ != height) {
        width_ = width;
        height_ = height;
        texture_ = GlTexture::make();
        framebuffer_ = GlFramebuffer::make();
        answer_ = GlBuffer::make();
        glActiveTexture(GL_TEXTURE0 + UNIT_OWN);
        glBindTexture(GL_TEXTURE_2D, texture_);
        glTexStorage2D(GL_TEXTURE_2D, 1, GL_RGBA32UI, width, height);
        glBindFramebuffer(GL_FRAMEBUFFER, framebuffer_);
        glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, texture_, 0);
        glBindBuffer(GL_PIXEL_PACK_BUFFER, answer_);
        glBufferData(GL_PIXEL_PACK_BUFFER, GLsizeiptr{width} * height * sizeof(Cell), nullptr,
                     GL_STREAM_READ);
    }
    glUseProgram(program);
    glBindFramebuffer(GL_FRAMEBUFFER, framebuffer_);
    glViewport(0, 0, width, height);
    glDisable(GL_DEPTH_TEST);
    glDisable(GL_CULL_FACE);
    glDisable(GL_BLEND);
    const GlVertexArray nothing = GlVertexArray::make();
    glBindVertexArray(nothing);
    glDrawArrays(GL_TRIANGLES, 0, 3);
    glBindVertexArray(0);

    glBindBuffer(GL_PIXEL_PACK_BUFFER, answer_);
    glPixelStorei(GL_PACK_ALIGNMENT, 1);
    // With a pack buffer bound, the null is an offset into it, and the call need not wait for the
    // pixels.
    glReadPixels(0, 0, width, height, GL_RGBA_INTEGER, GL_UNSIGNED_INT, nullptr);
    glBindBuffer(GL_PIXEL_PACK_BUFFER, 0);
    if (asked_)
        glDeleteSync(asked_);
    asked_ = glFenceSync(GL_SYNC_GPU_COMMANDS_COMPLETE, 0);
}

bool LateAnswer::take(std::vector<Cell>& cells) {
    if (!asked_ || glClientWaitSync(asked_, GL_SYNC_FLUSH_COMMANDS_BIT, 0) == GL_TIMEOUT_EXPIRED)
        return false;
    glDeleteSync(asked_);
    asked_ = nullptr;
    cells.resize(static_cast<std::size_t>(width_) * static_cast<std::size_t>(height_));
    const std::size_t bytes = cells.size() * sizeof(Cell);
    glBindBuffer(GL_PIXEL_PACK_BUFFER, answer_);
    const void* read =
        glMapBufferRange(GL_PIXEL_PACK_BUFFER, 0, static_cast<GLsizeiptr>(bytes), GL_MAP_READ_BIT);
    if (read) {
        std::memcpy(cells.data(), read, bytes);
        glUnmapBuffer(GL_PIXEL_PACK_BUFFER);
    }
    glBindBuffer(GL_PIXEL_PACK_BUFFER, 0);
    // Each assignment swaps with an empty object, whose end deletes the old one. Width 0 makes the
    // next `ask` build them anew.
    texture_ = {};
    framebuffer_ = {};
    answer_ = {};
    width_ = height_ = 0;
    return read != nullptr;
}
