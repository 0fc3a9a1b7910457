#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "features/audio/effect_sounds.h"

struct Household;
class LivelyGoods;
class MusicCoordinator;
class PlayToy;
class RecordMusic;

// What each toy sounds like: takes that are drawn for its hits, loops that follow a drag or its own
// liveliness, and the comb of the music box, which is music and makes the record stop.
class ToyAudio final : public EffectSounds {
public:
    using EffectSounds::EffectSounds;

    void bind(Household& gameplay);
    void attach(PlayToy& toy);

    void process(double dt) override;

protected:
    void notice(Notice what) override;

private:
    struct Sort;  // a row of the table of sounds
    struct Layer {
        const Sort* sort;
        Ref<PlayToy> toy;
        SoundPlayer* loop;
        float wanted = 0.0f, level = 0.0f;
        float unfed_s = 99.0f;
    };

    void toy_hit(PlayToy& toy, const std::string& kind, float strength);
    void hear(LivelyGoods& goods);
    void strike(const Sort& sort, float strength, float scale);
    void note(float midi, float scale, float ago_s);
    void follow(Layer& layer, float dt);

    void take_music(PlayToy& box);
    void give_music_back();

    static const Sort SORTS[];

    Ref<MusicCoordinator> music_;
    std::vector<Layer> layers_;
    Ref<PlayToy> box_;  // has the music
    bool box_muted_ = false;
    bool suspended_ = false;
    std::string last_note_;
};
