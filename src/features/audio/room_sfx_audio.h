#pragma once

#include <vector>

#include "features/audio/effect_sounds.h"
#include "platform/sound/sound_player.h"

class AmbienceAudio;
class LightSwitch;
class MovedCurtain;
class OpenedWindow;

// Switches, sashes and curtains, each heard from where it is. What the window lets in changes with
// it, so the ambience learns of the window here.
class RoomSfxAudio final : public EffectSounds {
public:
    using EffectSounds::EffectSounds;

    void bind(Node& gameplay);
    void process(double dt) override;

private:
    struct Curtain {
        Ref<MovedCurtain> curtain;
        float amount;
    };

    void look_about();
    void hear_switch(LightSwitch& lights);
    void window_moved(float amount);
    void curtain_moved(const MovedCurtain& curtain, float amount);
    Ref<PlacedSoundPlayer> player_at(Node* thing, const char* name);
    void play_at(const Ref<PlacedSoundPlayer>& player, std::string_view group);

    Ref<Node> world_;
    Ref<AmbienceAudio> ambience_;
    Ref<OpenedWindow> window_;
    std::vector<Ref<LightSwitch>> switches_;
    std::vector<Curtain> curtains_;
    Ref<PlacedSoundPlayer> window_player_, curtain_player_;
    float window_amount_ = 0.0f;
    double look_left_s_ = 0.0;
    double curtains_quiet_s_ = 0.0;
};
