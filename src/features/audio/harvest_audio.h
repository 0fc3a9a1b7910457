#pragma once

#include "features/audio/effect_sounds.h"
#include "features/garden/garden_signals.h"

class WeatherDollWish;

// The harvest, a pull at a time, and the wish that hangs at the window. Below it live the sounds of
// beanbag, calendar and stones.
class HarvestAudio final : public EffectSounds {
public:
    using EffectSounds::EffectSounds;

    void bind(Node& gameplay);
    void process(double dt) override;

private:
    void look_about();
    void pulled();

    Ref<Node> world_;
    Ref<HarvestSignals> harvest_;
    Ref<WeatherDollWish> doll_;
    double look_left_s_ = 0.0;
};
