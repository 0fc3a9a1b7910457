#pragma once

#include <string_view>
#include <vector>

#include "platform/sound/sound_system.h"
#include "platform/space/space_node.h"
#include "platform/tree/node.h"

// What every player of sounds can do. Its knobs may be turned at any time, every frame if need be;
// nothing that is done to a sounding player clicks. Without a sound, a file or a device it is
// silent.
class SoundKnobs {
public:
    static constexpr float LET_GO_S = 0.05f;  // for what still rings when the next one begins

    void set_sound(Sound sound) { sound_ = std::move(sound); }
    [[nodiscard]] const Sound& sound() const { return sound_; }

    // Starts it, anew if it was playing.
    void play(double from_s = 0.0, float fade_in_s = 0.0f);
    void play(Sound sound, double from_s = 0.0, float fade_in_s = 0.0f);
    void play_after(double wait_s);  // counted from this frame, and exact however long frames are
    void stop(float fade_s = 0.0f);  // it counts as stopped at once
    void set_paused(bool paused);    // keeps the place
    [[nodiscard]] bool paused() const { return paused_; }
    [[nodiscard]] bool playing() const;  // also while paused
    [[nodiscard]] double position_s() const;

    void set_gain(float gain);  // 1 is the file as it is
    [[nodiscard]] float gain() const { return gain_; }
    void set_volume_db(float db);  // -80 and below is silence
    void set_pitch(float pitch);   // 2 is an octave up and twice as fast
    [[nodiscard]] float pitch() const { return pitch_; }
    void set_bus(std::string_view name);  // for the next start; an unknown one is the main bus
    // How many starts may sound over one another before the oldest is cut off.
    void set_overlap(int starts) { overlap_ = starts; }

    Signal<> finished;  // it came to its end by itself

protected:
    struct Ears {
        float left = 1.0f;
        float right = 1.0f;
    };

    ~SoundKnobs() { stop(); }
    [[nodiscard]] virtual Ears ears() const { return {}; }
    [[nodiscard]] virtual const Node& node() const = 0;
    void follow();  // once a frame

private:
    void start(double from_s, float fade_in_s, double at_s);
    void turn_levels();

    Sound sound_;
    std::vector<VoiceId> voices_;  // the latest is the last
    int bus_ = Mixer::MAIN;
    int overlap_ = 1;
    float gain_ = 1.0f;
    float pitch_ = 1.0f;
    bool paused_ = false;
};

// Sounds the same wherever the listener is.
class SoundPlayer : public Node, public SoundKnobs {
public:
    using Node::Node;

protected:
    void process(double) override { follow(); }
    void leaving() override { stop(); }

private:
    [[nodiscard]] const Node& node() const final { return *this; }
};

// Sounds from its place in the room, as the camera of its world hears it.
class PlacedSoundPlayer : public SpaceNode, public SoundKnobs {
public:
    PlacedSoundPlayer() = default;
    // Full at `unit_m` and nearer, then falling with the distance to nothing at `reach_m`.
    PlacedSoundPlayer(float unit_m, float reach_m) : unit_m_(unit_m), reach_m_(reach_m) {}

protected:
    void process(double) override { follow(); }
    void leaving() override { stop(); }

private:
    [[nodiscard]] Ears ears() const final;
    [[nodiscard]] const Node& node() const final { return *this; }

    float unit_m_ = 1.0f;
    float reach_m_ = 10.0f;
};
