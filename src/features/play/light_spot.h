#pragma once

#include <array>
#include <deque>

#include "platform/space/light.h"
#include "platform/space/visual.h"

// A spot of sunlight from a little mirror, with soft ghosts of its way. Light cannot be covered: it
// always lies on top, also on a crow that sits on it.
class LightSpot final : public SpaceNode {
public:
    LightSpot() : SpaceNode("LightSpot") {}

    void place(Vec3 at);                                // held there
    void drift(Vec3 around, float amplitude = 0.025f);  // held, and wandering
    void release();                                     // fades out
    [[nodiscard]] bool lit() const { return level_ > 0.0f; }

    Signal<> faded;

protected:
    void ready() override;
    void process(double dt) override;

private:
    static constexpr int GHOSTS = 3;
    struct Passed {
        double at_s;
        Vec3 place;
    };
    [[nodiscard]] Vec3 place_before(double seconds) const;

    std::array<MeshNode*, GHOSTS + 1> discs_{};
    std::deque<Passed> way_;
    Vec3 spot_, around_ = Vec3::none();
    float amplitude_ = 0.0f;
    float level_ = 0.0f;
    bool held_ = false;
    double now_s_ = 0.0;
};
