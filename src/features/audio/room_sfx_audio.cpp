/*
 * Answers what happens to things in the room with short sounds placed where they are. Once a
 * second look_about() searches the tree for sources it does not hold yet, gives them a player and
 * connects to their signals. The handlers then drop repeats and tiny movements, and what remains
 * goes through play_at(), which sets level and pitch. bind() comes first, because the search
 * starts from the nodes it stores.
 */
#include "features/audio/room_sfx_audio.h"

#include <algorithm>
#include <cmath>

#include "core/arrival.h"
#include "features/audio/ambience_audio.h"
#include "features/audio/thing_sounds.h"
#include "features/clocks/clock_hands.h"
#include "features/window/window_signals.h"
#include "platform/tree/scene_tree.h"
#include "room/light_switch.h"
#include "room/placement.h"

namespace {

constexpr float UNIT_M = 2.0f, REACH_M = 10.0f;
constexpr double LOOK_EVERY_S = 1.0;
constexpr float SHUT = 0.02f;
constexpr float CURTAIN_STEP = 0.01f;   // less than that is only the wind
constexpr double CURTAIN_GAP_S = 0.7;   // two drawn together make one sound
constexpr double HAND_GAP_S = 0.05;     // a hand that runs purrs at most so fast
constexpr float COMMON_SIZE_M = 0.16f;  // of a thing that sounds as it was made

}  // namespace

void RoomSfxAudio::bind(Node& gameplay) {
    world_ = gameplay.parent();
    modules_ = &gameplay;
    ambience_ = gameplay.find<AmbienceAudio>("AmbienceAudio");
    open(&gameplay, "room", 0);
}

void RoomSfxAudio::process(double dt) {
    // Runs down on every frame, ahead of the early return. Below it, the pause between curtain
    // sounds would be counted only once a second.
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
        // The same switch turns up at each look. Without this check it would gain another
        // connection and another player every second.
        if (lights && std::ranges::find(switches_, lights) == switches_.end())
            hear_switch(*lights);
    }
    // The search runs only while the reference is empty. The player is made before the signal is
    // connected, so the handler has one from its first call.
    if (!placement_ && (placement_ = world_->find<Placement>(Placement::NODE))) {
        put_player_ = player_at(nullptr, "PutDownSound");
        placement_->placement_finished.connect(this, [this](const std::string& id, bool moved) {
            if (moved)
                put_down(id);
        });
    }
    if (!hands_ && (hands_ = modules_->find<ClockHands>("ClockHands"))) {
        hand_player_ = player_at(nullptr, "HandSound");
        hands_->hand_clicked.connect(this, &RoomSfxAudio::hand_clicked);
    }
    if (!window_ && (window_ = tree()->first<OpenedWindow>("mossglade_window"))) {
        // Read before connecting, so that the first signal is compared with the real position. A
        // window that already stands open then makes no opening sound when it moves further.
        window_amount_ = window_->open_amount();
        window_player_ = player_at(as<Node>(window_), "WindowSound");
        window_->open_changed.connect(this, &RoomSfxAudio::window_moved);
    }
    // Curtains that are gone leave the list first, so the search below compares only with living
    // ones.
    std::erase_if(curtains_, [](const Curtain& known) { return !known.curtain; });
    for (Node* node : tree()->group("mossglade_curtain")) {
        auto* curtain = as<MovedCurtain>(node);
        if (!curtain || std::ranges::find(curtains_, curtain, [](const Curtain& known) {
                            return known.curtain.get();
                        }) != curtains_.end())
            continue;
        curtains_.push_back({curtain, curtain->amount()});
        // All curtains share one player, placed at the first curtain found.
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
            // For whoever comes in they are already on: nobody stands at the switch. And two that
            // turn in the same frame were turned by one hand.
            const auto* arrival = world_ ? world_->find<Arrival>(Arrival::NODE) : nullptr;
            // The time is noted only when nobody is arriving. If two switches turn at 12.5, the
            // first finds an older time and clicks, the second finds 12.5 and stays quiet.
            const double now = tree()->time();
            if ((!arrival || !arrival->active()) && std::exchange(last_click_s_, now) != now)
                play_at(click, on ? "switch_on" : "switch_off");
        });
}

void RoomSfxAudio::put_down(const std::string& id) {
    const Placement::Thing* thing = placement_->thing(id);
    if (!thing || !thing->node)
        return;
    const Vec3 size = thing->box.size();
    // The edge of a cube of equal volume, in octaves above the common size. An edge of 0.32 m
    // gives 1 and so 4 semitones down, 0.08 m gives -1 and 4 up. A flat box without volume gives
    // minus infinity, which the clamp below turns into 4 up.
    const float heavy = std::log2(std::cbrt(size.x * size.y * size.z) / COMMON_SIZE_M);
    put_player_->set_global_position(thing->node->global_position());
    const auto& there = thing->placement;
    const bool hangs = there && (there->hanging || there->surface_id.starts_with("wall"));
    play_at(put_player_, hangs ? "put_wall" : thing_sounds::put_down(id),
            std::clamp(-4.0f * heavy, -5.0f, 4.0f));
}

void RoomSfxAudio::hand_clicked(const SpaceNode& clock, bool full_hour) {
    // A click that is dropped does not move the stored time, so a running hand keeps sounding
    // about every 0.05 s instead of falling silent until it stops.
    if (tree()->time() - last_hand_s_ < HAND_GAP_S)
        return;
    last_hand_s_ = tree()->time();
    hand_player_->set_global_position(clock.global_position());
    play_at(hand_player_, full_hour ? "clock_hour" : "clock_tick");
}

void RoomSfxAudio::window_moved(float amount) {
    // The ambience gets every movement, also those too small to change between open and shut.
    if (ambience_)
        ambience_->set_window_open(amount);
    // Only crossing the threshold sounds. From 0 to 0.01 is silent, from 0.01 to 0.3 opens, from
    // 0.3 to 0.5 is silent again, and back to 0.02 closes.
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
    // The stored amount changes even when nothing sounds, so each report is measured against the
    // one before. A slow drift in steps of 0.005 stays silent however far it goes.
    const float moved = std::abs(amount - std::exchange(known->amount, amount));
    if (moved < CURTAIN_STEP || curtains_quiet_s_ > 0.0)
        return;
    curtains_quiet_s_ = CURTAIN_GAP_S;
    play_at(curtain_player_, "curtain_slide");
}

Ref<PlacedSoundPlayer> RoomSfxAudio::player_at(Node* thing, const char* name) {
    // Without a thing that has a place in space, the player hangs on the world. Those made for
    // putting down and for clock hands are moved to the right spot before each sound.
    Node& place = as<SpaceNode>(thing) ? *thing : *world_;
    return &place.make<PlacedSoundPlayer>(name, UNIT_M, REACH_M);
}

void RoomSfxAudio::play_at(const Ref<PlacedSoundPlayer>& player, std::string_view group,
                           float semitones) {
    const float gain = level();
    if (!player || gain <= VoicePool::FLOOR)
        return;
    player->set_gain(gain);
    // The player is used again for each sound, so the previous one is let go before pitch and
    // sound change. The random 3 percent either way keeps repeats from sounding identical.
    player->stop(SoundKnobs::LET_GO_S);
    player->set_pitch(random.range(0.97f, 1.03f) * pitch_of(semitones));
    player->play(sounds.draw(group, random));
}
