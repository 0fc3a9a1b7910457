#pragma once

#include <functional>
#include <string>
#include <vector>

#include "platform/figure/clip_library.h"

// Plays one body clip, and on top of it layers that move only some bones.
class ClipMixer {
public:
    explicit ClipMixer(const ClipLibrary& clips);  // keeps a reference

    // From its beginning. A fade blends from the clip before, which goes on meanwhile.
    void start(int clip, float fade_s = 0.0f);
    [[nodiscard]] int playing() const { return body_.clip; }         // -1: nothing yet
    [[nodiscard]] float position() const { return body_.position; }  // seconds
    [[nodiscard]] float speed() const { return body_.speed; }
    void set_speed(float speed) { body_.speed = speed; }  // 0 holds the pose

    struct LayerSetup {
        int clip = -1;
        std::function<bool(std::string_view bone)> moves;  // which bones it may touch; none: all
        bool adds = true;   // its offset from rest is added; otherwise it takes the bone over
        bool once = false;  // silent until fired
        float fade_in_s = 0.0f, fade_out_s = 0.0f;
    };
    int add_layer(const LayerSetup& setup);
    void set_amount(int layer, float amount) { layers_[layer].amount = amount; }
    void set_layer_speed(int layer, float speed) { layers_[layer].voice.speed = speed; }
    void fire(int layer);

    void advance(float dt);
    void write(RigPose& pose);

private:
    struct Voice {
        int clip = -1;
        float position = 0.0f;
        float speed = 1.0f;
    };
    struct Layer {
        Voice voice;
        std::vector<ClipLibrary::Move> moves;
        bool adds, once;
        float fade_in_s, fade_out_s;
        float amount = 1.0f;
        float swell = 1.0f;  // fades of a layer that plays once
        bool running = true;
    };
    void advance(Voice& voice, float dt) const;
    void add(const Layer& layer);

    const ClipLibrary* clips_;
    Voice body_, before_;
    float fade_s_ = 0.0f, faded_s_ = 0.0f;
    std::vector<Layer> layers_;
    std::vector<Pose> now_, old_;
};
