#pragma once

#include <vector>

#include "features/audio/effect_sounds.h"
#include "platform/sound/sound_player.h"

class AmbienceAudio;
class ClockHands;
class LightSwitch;
class MovedCurtain;
class OpenedWindow;
class Placement;

// Switches, sashes, curtains, the hands of clocks and what is put down, each heard from where it
// is. What the window lets in changes with it, so the ambience learns of the window here.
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
    void put_down(const std::string& id);
    void hand_clicked(const SpaceNode& clock, bool full_hour);
    Ref<PlacedSoundPlayer> player_at(Node* thing, const char* name);
    void play_at(const Ref<PlacedSoundPlayer>& player, std::string_view group,
                 float semitones = 0.0f);

    Ref<Node> world_, modules_;
    Ref<AmbienceAudio> ambience_;
    Ref<OpenedWindow> window_;
    std::vector<Ref<LightSwitch>> switches_;
    std::vector<Curtain> curtains_;
    Ref<Placement> placement_;
    Ref<ClockHands> hands_;
    Ref<PlacedSoundPlayer> window_player_, curtain_player_, put_player_, hand_player_;
    double last_click_s_ = -1.0, last_hand_s_ = -1.0;
    float window_amount_ = 0.0f;
    double look_left_s_ = 0.0;
    double curtains_quiet_s_ = 0.0;
};
