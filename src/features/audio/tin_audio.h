#pragma once

#include "features/audio/effect_sounds.h"
#include "features/room_set/tin_box.h"

// The tin: its lid, who stirs in it, and how much of the room can be heard through it before the
// player has come in.
class TinAudio final : public EffectSounds, public TinSounds {
public:
    using EffectSounds::EffectSounds;

    void bind(Node& gameplay);

    void on_shake(float strength) override;
    void on_lid(Lid lid) override;
    void on_drop() override;
    void on_button() override;
    void on_answer() override;
    void listen_from(float inside) override;

protected:
    void leaving() override;

private:
    float inside_ = 1.0f;
};
