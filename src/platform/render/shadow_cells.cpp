/*
 * Boils a shadow map down to two small textures with one texel for each cell of 8 by 8 map texels.
 * renew draws the first from the depth map and the second from the first, and only round the
 * changed area unless the light is new. bind hands out the second, so renew has to run before it.
 */
#include "platform/render/shadow_cells.h"

#include <algorithm>
#include <utility>

void ShadowCells::resize(int map_size) {
    const int size = map_size / CELL;
    if (size_ == size)
        return;
    size_ = size;
    light_ = {};
    nothing_ = GlVertexArray::make();
    for (Layer* layer : {&own_, &round_}) {
        *layer = {GlTexture::make(), GlFramebuffer::make()};
        glActiveTexture(GL_TEXTURE0 + UNIT_SCRATCH);
        glBindTexture(GL_TEXTURE_2D, layer->texture);
        glTexStorage2D(GL_TEXTURE_2D, 1, GL_RGBA32UI, size, size);
        // Integer textures cannot be filtered; with a linear filter they would count as
        // incomplete.
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
        glBindFramebuffer(GL_FRAMEBUFFER, layer->framebuffer);
        glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, layer->texture,
                               0);
    }
}

void ShadowCells::fill(const Layer& layer, const RedrawArea& area, int reach) const {
    glBindFramebuffer(GL_FRAMEBUFFER, layer.framebuffer);
    for (const RedrawArea::Part& part : area.parts()) {
        // Rounds outward to whole cells: a part from 10 to 17 gives cells 1 up to 3, the end
        // excluded, and a reach of 2 widens that to 0 up to 5.
        const int left = std::max(part.left / CELL - reach, 0),
                  low = std::max(part.low / CELL - reach, 0),
                  right = std::min((part.right + CELL - 1) / CELL + reach, size_),
                  high = std::min((part.high + CELL - 1) / CELL + reach, size_);
        glScissor(left, low, right - left, high - low);
        glDrawArrays(GL_TRIANGLES, 0, 3);
    }
}

void ShadowCells::renew(GLuint depth, const RedrawArea& changed, const Light& light,
                        ProgramStore& programs) {
    RedrawArea area = changed;
    // Comes before the lights are compared: a new size resets the kept one, and a light that
    // differs from the default then has all cells drawn.
    resize(changed.whole().right);
    if (std::exchange(light_, light) != light) {
        area.add_all();
        area.settle();
    }
    if (area.empty())
        return;
    glViewport(0, 0, size_, size_);
    glDisable(GL_DEPTH_TEST);
    glDisable(GL_BLEND);
    glDisable(GL_CULL_FACE);
    glEnable(GL_SCISSOR_TEST);
    glBindVertexArray(nothing_);
    glActiveTexture(GL_TEXTURE0 + UNIT_SCRATCH);
    glBindTexture(GL_TEXTURE_2D, depth);
    glUseProgram(programs.post("shadow_cells"));
    fill(own_, area, 0);
    glBindTexture(GL_TEXTURE_2D, own_.texture);
    const GLuint round = programs.post("shadow_round");
    glUseProgram(round);
    glUniform2f(glGetUniformLocation(round, "edge"), light.softness, light.least);
    // A round cell draws on its neighbours, so a change spreads REACH cells beyond the depth that
    // caused it.
    fill(round_, area, REACH);
    glDisable(GL_SCISSOR_TEST);
    glBindVertexArray(0);
}

void ShadowCells::bind(int unit) const {
    glActiveTexture(GL_TEXTURE0 + static_cast<GLenum>(unit));
    glBindTexture(GL_TEXTURE_2D, round_.texture);
}
