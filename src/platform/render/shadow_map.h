#pragma once

#include "platform/render/gl.h"

// A depth picture from a light. What stands still is drawn once and copied; what moves is drawn
// on top of the copy.
class ShadowMap {
public:
    struct Area {  // texels; empty when nothing moves
        int left = 0, low = 0, right = 0, high = 0;
        [[nodiscard]] bool empty() const { return right <= left || high <= low; }
        void add(const Area& other);
    };

    bool resize(int size);  // true when it is a new, empty map
    [[nodiscard]] int size() const { return size_; }

    // Clears the still picture and makes it the target.
    void begin_still();
    // Makes the frame's own picture the target, with the still one in it. Only where things move or
    // moved in the last frame do the two differ.
    void begin_moving(const Area& moving, bool all);
    void bind(int compared_unit, int depth_unit) const;  // a unit below 0 is left alone

private:
    struct Picture {
        GlTexture depth;
        GlFramebuffer framebuffer;
    };
    static Picture make(int size);

    Picture still_, now_;
    GlSampler compared_, plain_;
    Area last_;
    int size_ = 0;
};
