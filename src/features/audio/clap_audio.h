#pragma once

#include "features/audio/effect_sounds.h"

struct Household;

// Hands that clap, each time a little differently, and the confetti that ends it.
class ClapAudio final : public EffectSounds {
public:
    using EffectSounds::EffectSounds;

    void bind(Household& gameplay);

private:
    int next_ = 0;  // the takes come in turn
};
