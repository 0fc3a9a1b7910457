#pragma once

#include "platform/base/image.h"
#include "platform/render/redraw_log.h"
#include "platform/render/space_renderer.h"

// For developers: draws each picture of the world twice, what changed and then all of it, to see
// that they are equal and what each costs.
class BothWays {
public:
    explicit BothWays(const char* what) : what_(what) {}

    // `--compare-pictures=20` only counts until second 20, which is far quicker.
    bool begun(SpaceRenderer& renderer, SpaceWorld& world, double time_s);
    // Like `SpaceRenderer::renew`, and leaves the picture on the target.
    bool renew(SpaceRenderer& renderer, SpaceWorld& world, const ScenePicture::Output& target,
               double time_s);
    void print() const;
    [[nodiscard]] int different() const { return different_; }

private:
    void compare(const Image& partly, const Image& whole, double time_s);

    const char* what_;
    double from_s_ = -1.0;
    int every_ = 0, drawn_ = 0;  // only each so many pictures are drawn once more
    int pictures_ = 0, different_ = 0, worst_ = 0, lone_samples_ = 0;
    Image last_;
    double moved_ = 0.0;  // pictures that the pixels would make which are not as in the last one
    double partly_s_ = 0.0, whole_s_ = 0.0;  // of the processor, driver included
};
