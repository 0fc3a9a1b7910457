#pragma once

#include "features/audio/effect_sounds.h"

class Gameplay;

// Hands that clap, each time a little differently, and the confetti that ends it.
class ClapAudio final : public EffectSounds {
public:
    using EffectSounds::EffectSounds;

    void bind(Gameplay& gameplay);

private:
    int next_ = 0;  // the takes come in turn
};
