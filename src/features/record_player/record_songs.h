#pragma once

#include <string>
#include <vector>

#include "platform/canvas/canvas_stage.h"

struct Household;
class Label;
class RecordPlayer;
class TouchScroll;

// The crate below the turntable in its close-up: a sleeve for each style, the one that lies on the
// platter a little higher, and over them what is playing. While it shows, nobody needs a toast.
class RecordSongs final : public CanvasLayer {
public:
    RecordSongs(Household& gameplay, RecordPlayer& player);

    [[nodiscard]] bool showing() const { return showing_; }
    void choose(const std::string& style);

protected:
    void ready() override;
    void process(double dt) override;

private:
    class Sleeve;
    struct Measures {
        float cover, gap, lift, bottom, bar_gap, edge;
        bool low, phone;
    };

    [[nodiscard]] bool wanted() const;
    [[nodiscard]] Measures measures() const;
    void show();
    void hide();
    void build_sleeves();
    void load_next_cover();
    void refresh(bool forced = false);
    void lay_out();
    void bring_into_view();
    void keep_clear(float lowest);

    Household& gameplay_;
    RecordPlayer& player_;
    Control *root_ = nullptr, *strip_ = nullptr;
    Label *title_ = nullptr, *artist_ = nullptr;
    TouchScroll* row_ = nullptr;
    std::vector<Sleeve*> sleeves_;
    std::size_t covers_loaded_ = 0;
    std::string shown_;  // style, title and artist
    float shade_top_ = 0.0f;
    bool showing_ = false;
};
