#include "features/audio/room_sfx_audio.h"

#include <algorithm>
#include <cmath>

#include "core/arrival.h"
#include "features/audio/ambience_audio.h"
#include "features/window/window_signals.h"
#include "platform/tree/scene_tree.h"
#include "room/light_switch.h"

namespace {

constexpr float UNIT_M = 2.0f, REACH_M = 10.0f;
constexpr double LOOK_EVERY_S = 1.0;
constexpr float SHUT = 0.02f;
constexpr float CURTAIN_STEP = 0.01f;  // less than that is only the wind
constexpr double CURTAIN_GAP_S = 0.7;  // two drawn together make one sound

}  // namespace

void RoomSfxAudio::bind(Node& gameplay) {
    world_ = gameplay.parent();
    ambience_ = gameplay.find<AmbienceAudio>("AmbienceAudio");
    open(&gameplay, "room", 0);
}

void RoomSfxAudio::process(double dt) {
    curtains_quiet_s_ = std::max(0.0, curtains_quiet_s_ - dt);
    look_left_s_ -= dt;
    if (look_left_s_ > 0.0 || !world_)
        return;
    look_left_s_ = LOOK_EVERY_S;
    look_about();
}

// What may come later than this node, or come anew.
void RoomSfxAudio::look_about() {
    for (const char* path : {"Lamp/Controller", "LightingRig/RoomLights"}) {
        auto* lights = world_->find<LightSwitch>(path);
        if (lights && std::ranges::find(switches_, lights) == switches_.end())
            hear_switch(*lights);
    }
    if (!window_ && (window_ = tree()->first<OpenedWindow>("mossglade_window"))) {
        window_amount_ = window_->open_amount();
        window_player_ = player_at(as<Node>(window_), "WindowSound");
        window_->open_changed.connect(this, &RoomSfxAudio::window_moved);
    }
    std::erase_if(curtains_, [](const Curtain& known) { return !known.curtain; });
    for (Node* node : tree()->group("mossglade_curtain")) {
        auto* curtain = as<MovedCurtain>(node);
        if (!curtain || std::ranges::find(curtains_, curtain, [](const Curtain& known) {
                            return known.curtain.get();
                        }) != curtains_.end())
            continue;
        curtains_.push_back({curtain, curtain->amount()});
        if (!curtain_player_)
            curtain_player_ = player_at(node, "CurtainSound");
        curtain->curtain_moved.connect(
            this, [this, curtain](float amount) { curtain_moved(*curtain, amount); });
    }
}

void RoomSfxAudio::hear_switch(LightSwitch& lights) {
    switches_.emplace_back(&lights);
    lights.toggled.connect(
        this, [this, click = player_at(lights.switch_node(), "SwitchSound")](bool on) {
            // For whoever comes in they are already on: nobody stands at the switch.
            const auto* arrival = world_ ? world_->find<Arrival>(Arrival::NODE) : nullptr;
            if (!arrival || !arrival->active())
                play_at(click, on ? "switch_on" : "switch_off");
        });
}

void RoomSfxAudio::window_moved(float amount) {
    if (ambience_)
        ambience_->set_window_open(amount);
    const bool was_shut = window_amount_ <= SHUT, is_shut = amount <= SHUT;
    window_amount_ = amount;
    if (was_shut != is_shut)
        play_at(window_player_, is_shut ? "window_close" : "window_open");
}

void RoomSfxAudio::curtain_moved(const MovedCurtain& curtain, float amount) {
    const auto known = std::ranges::find(curtains_, &curtain,
                                         [](const Curtain& one) { return one.curtain.get(); });
    if (known == curtains_.end())
        return;
    const float moved = std::abs(amount - std::exchange(known->amount, amount));
    if (moved < CURTAIN_STEP || curtains_quiet_s_ > 0.0)
        return;
    curtains_quiet_s_ = CURTAIN_GAP_S;
    play_at(curtain_player_, "curtain_slide");
}

Ref<PlacedSoundPlayer> RoomSfxAudio::player_at(Node* thing, const char* name) {
    Node& place = as<SpaceNode>(thing) ? *thing : *world_;
    return &place.make<PlacedSoundPlayer>(name, UNIT_M, REACH_M);
}

void RoomSfxAudio::play_at(const Ref<PlacedSoundPlayer>& player, std::string_view group) {
    const float gain = level();
    if (!player || gain <= VoicePool::FLOOR)
        return;
    player->set_gain(gain);
    player->set_pitch(random.range(0.97f, 1.03f));
    player->play(sounds.take(group));
}
