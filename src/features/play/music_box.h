#pragma once

#include <string>
#include <vector>

#include "features/play/play_toy.h"

// A box that is wound by its crank and plays a tune, note by note, while its lid stands open. Its
// last beats run down as a spring does.
class MusicBox final : public PlayToy {
public:
    struct Note {
        float beat;
        int midi;
    };
    struct Tune {
        std::string name;
        float bpm = 76.0f;
        int beats_a_bar = 4;
        std::vector<Note> notes;
        [[nodiscard]] float length() const;  // in beats, whole bars
    };
    static std::vector<Tune> read_tunes();  // never empty

    MusicBox() : PlayToy("music_box", 0.05f) {}

    [[nodiscard]] float energy() const override;
    [[nodiscard]] bool crow_can_use() const override { return true; }
    bool crow_use() override;
    [[nodiscard]] CrowPlay crow_play() const override { return {.ways = {{{"wind_crank"}}}}; }
    [[nodiscard]] std::vector<std::string> watch_clips() const override {
        return {"music_listen", "dance", "look_around"};
    }
    void cancel(Reason reason) override;
    void setup() override;
    void tap(const ToyTouch&) override { set_lid(!lid_open_); }
    void drag_begin(const ToyTouch& touch) override;
    void drag(const ToyTouch& touch) override;
    void drag_end(const ToyTouch&, bool) override;

    [[nodiscard]] bool lid_open() const { return lid_open_; }
    [[nodiscard]] float beat() const { return beat_; }

protected:
    void process(double dt) override;

private:
    struct Tooth {
        SpaceNode* node;
        Vec3 rest;
    };
    [[nodiscard]] const Tune& tune() const { return tunes_[tune_]; }
    void set_lid(bool open, bool quiet = false, bool crow = false);
    void resume(bool crow = false);
    void pause();
    void click();
    void pluck(int midi);

    Ref<SpaceNode> lid_, drum_, crank_, works_;
    std::vector<Tooth> teeth_;
    std::vector<Tune> tunes_;
    std::size_t tune_ = 0, next_note_ = 0;
    float beat_ = 0.0f;
    float spring_ = 0.0f;  // beats that it will still play
    bool lid_open_ = false, winding_ = false;
    float turned_ = 0.0f, last_angle_ = 0.0f;
    std::shared_ptr<Tween> lid_move_;
};
