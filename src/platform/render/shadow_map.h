#pragma once

#include <cstdint>

#include "platform/render/gl.h"
#include "platform/render/redraw_area.h"

// A depth picture from a light. What stands still is drawn once and copied; what moves is drawn
// on top of the copy.
class ShadowMap {
public:
    std::uint64_t still_revision = 0, update = 0;  // of the list of things, when it was drawn

    bool resize(int size);  // true when it is a new, empty map
    [[nodiscard]] int size() const { return size_; }

    // Makes the still picture the target, with nothing in it, or in those parts of it.
    void begin_still();
    void begin_still(const RedrawArea& area);
    // Makes the frame's own picture the target, with the still one in those parts of it.
    void begin_moving(const RedrawArea& area);
    [[nodiscard]] GLuint still() const { return still_.depth; }
    [[nodiscard]] GLuint now() const { return now_.depth; }
    void bind(int compared_unit, int depth_unit) const;  // a unit below 0 is left alone

private:
    struct Picture {
        GlTexture depth;
        GlFramebuffer framebuffer;
    };
    static Picture make(int size);

    Picture still_, now_;
    GlSampler compared_, plain_;
    int size_ = 0;
};
