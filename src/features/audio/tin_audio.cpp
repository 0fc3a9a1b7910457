/*
 * Plays a sound for what happens to the tin, and muffles two mixer buses by how far inside the
 * listener is. The events only pick a take, a gain and a pitch. listen_from() changes the mixer
 * itself, so its effect has to be undone when the node leaves.
 */
#include "features/audio/tin_audio.h"

#include <algorithm>
#include <cmath>

#include "platform/base/numbers.h"
#include "platform/sound/sound_system.h"

namespace {

// What lies behind the tin's sheet. The voice must still be heard on a phone, which has no low
// notes.
struct Muffled {
    const char* bus;
    int filter;  // after those that the bus has for itself
    float level, cutoff_hz;
};
constexpr Muffled MUFFLED[]{{"Ambience", 1, 0.25f, 420.0f}, {"Crow", 0, 1.1f, 1100.0f}};
constexpr float CLEAR_HZ = 20000.0f;

}  // namespace

void TinAudio::bind(Node& gameplay) {
    join_group("tin_audio");
    open(&gameplay, "tin", 5);
}

void TinAudio::on_shake(float strength) {
    play("tin_shake", 0.4f + 0.6f * strength, around(0.7f));
}

void TinAudio::on_lid(Lid lid) {
    switch (lid) {
        case Lid::LOOSENS:
            play("tin_loosen", 0.8f, around(0.5f));
            break;
        case Lid::OPENS:
            play("tin_open", 1.0f);
            break;
        case Lid::SHUTS:
            play("tin_shut", 0.9f, around(0.5f));
            break;
        case Lid::LIFTS:
            play("tin_lift", 0.9f, around(0.5f));
            break;
    }
}

void TinAudio::on_drop() {
    play("tin_drop", 0.9f, around(1.5f));
}

void TinAudio::on_button() {
    play("tin_button", 0.9f, around(0.7f));
}

void TinAudio::on_answer() {
    play("tin_wang", 1.0f, around(0.4f));
}

void TinAudio::listen_from(float inside) {
    inside = std::clamp(inside, 0.0f, 1.0f);
    SoundSystem* system = SoundSystem::current();
    // The share starts at 1, so a tin that has muffled nothing returns here on leaving and adds no
    // filters.
    if (std::exchange(inside_, inside) == inside || !system)
        return;
    Mixer& mixer = system->mixer();
    for (const Muffled& behind : MUFFLED) {
        const int bus = mixer.add_bus(behind.bus);
        // Ambience needs index 1, so a bus with one filter gets one more, and later calls add
        // none. A new filter starts wide open and gets its real cutoff below.
        while (mixer.filter_count(bus) <= behind.filter)
            mixer.add_filter(bus, Filter::Kind::LOW_PASS, CLEAR_HZ);
        mixer.set_bus_level(bus, lerp(behind.level, 1.0f, inside));
        // The cutoff moves by ratio, as pitch is heard: halfway in, Ambience is at about 2898 Hz
        // and not at the mean of 10210.
        mixer.set_cutoff(bus, behind.filter,
                         behind.cutoff_hz * std::pow(CLEAR_HZ / behind.cutoff_hz, inside));
    }
}

// The buses outlive the room.
void TinAudio::leaving() {
    listen_from(1.0f);
}
