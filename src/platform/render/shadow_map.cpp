/*
 * Holds two depth pictures of one size, one of what stands still and one for the frame. After
 * resize, begin_still readies the first for drawing, begin_moving copies parts of it into the
 * second and leaves that as the target, and bind offers the second to programs. Still things have
 * to be drawn before begin_moving, or the copy lacks them.
 */
#include "platform/render/shadow_map.h"

ShadowMap::Picture ShadowMap::make(int size) {
    Picture picture{GlTexture::make(), GlFramebuffer::make()};
    glActiveTexture(GL_TEXTURE0);
    glBindTexture(GL_TEXTURE_2D, picture.depth);
    // A tenth of a millimetre in the room; twice as fine would take twice the memory.
    glTexStorage2D(GL_TEXTURE_2D, 1, GL_DEPTH_COMPONENT16, size, size);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
    glBindFramebuffer(GL_FRAMEBUFFER, picture.framebuffer);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_TEXTURE_2D, picture.depth, 0);
    const GLenum none = GL_NONE;
    glDrawBuffers(1, &none);
    glReadBuffer(GL_NONE);
    return picture;
}

bool ShadowMap::resize(int size) {
    if (size_ == size)
        return false;
    size_ = size;
    still_ = make(size);
    now_ = make(size);
    // The samplers do not depend on the size and outlive the pictures.
    if (compared_)
        return true;
    // One depth texture, two ways to read it.
    compared_ = GlSampler::make();
    plain_ = GlSampler::make();
    for (const GLuint sampler : {static_cast<GLuint>(compared_), static_cast<GLuint>(plain_)}) {
        // With the comparison on, a linear filter blends lit and dark answers; raw depths stay
        // unblended, for a mean of two may lie on neither surface.
        const GLint filter = sampler == compared_ ? GL_LINEAR : GL_NEAREST;
        glSamplerParameteri(sampler, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
        glSamplerParameteri(sampler, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
        glSamplerParameteri(sampler, GL_TEXTURE_MIN_FILTER, filter);
        glSamplerParameteri(sampler, GL_TEXTURE_MAG_FILTER, filter);
    }
    glSamplerParameteri(compared_, GL_TEXTURE_COMPARE_MODE, GL_COMPARE_REF_TO_TEXTURE);
    return true;
}

// The revision 0 matches no list, as SceneList counts from 1. The scissor test has to be off here,
// since a clear keeps to it.
void ShadowMap::begin_still() {
    still_revision = 0;
    glBindFramebuffer(GL_FRAMEBUFFER, still_.framebuffer);
    glClear(GL_DEPTH_BUFFER_BIT);
}

void ShadowMap::begin_still(const RedrawArea& area) {
    glBindFramebuffer(GL_FRAMEBUFFER, still_.framebuffer);
    glEnable(GL_SCISSOR_TEST);
    for (const RedrawArea::Part& part : area.parts()) {
        glScissor(part.left, part.low, part.width(), part.height());
        glClear(GL_DEPTH_BUFFER_BIT);
    }
    glDisable(GL_SCISSOR_TEST);
}

// Texels outside the area keep what the frame before drew, so the area has to hold the places that
// moving things left as well as those they reach.
void ShadowMap::begin_moving(const RedrawArea& area) {
    glBindFramebuffer(GL_READ_FRAMEBUFFER, still_.framebuffer);
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, now_.framebuffer);
    for (const RedrawArea::Part& p : area.parts())
        glBlitFramebuffer(p.left, p.low, p.right, p.high, p.left, p.low, p.right, p.high,
                          GL_DEPTH_BUFFER_BIT, GL_NEAREST);
    glBindFramebuffer(GL_FRAMEBUFFER, now_.framebuffer);
}

void ShadowMap::bind(int compared_unit, int depth_unit) const {
    const auto use = [&](int unit, GLuint sampler) {
        if (unit < 0)
            return;
        glActiveTexture(GL_TEXTURE0 + static_cast<GLenum>(unit));
        glBindTexture(GL_TEXTURE_2D, now_.depth);
        // A sampler stays on its unit and overrules the settings of whatever texture comes there
        // next.
        glBindSampler(static_cast<GLuint>(unit), sampler);
    };
    use(compared_unit, compared_);
    use(depth_unit, plain_);
}
