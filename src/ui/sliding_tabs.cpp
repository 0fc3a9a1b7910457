#include "ui/sliding_tabs.h"

#include "platform/canvas/canvas_stage.h"
#include "platform/canvas/containers.h"
#include "ui/tokens.h"

namespace {

constexpr float HEIGHT = 44, GAP = 18, EDGE = 16;  // half of each gap belongs to its word
constexpr Vec2 MARK{14, 3};
constexpr float MARK_DOWN = 37;  // from the top

}  // namespace

class SlidingTabs::Words final : public Row {
public:
    const Button* chosen = nullptr;
    float mark = -1.0f;  // its middle; none before the first picture

protected:
    void draw(Canvas& canvas) override {
        if (mark < 0.0f)  // only now the words have their places
            mark = chosen->rect().center().x;
        canvas.round_rect({{mark - MARK.x / 2, MARK_DOWN}, MARK}, MARK.y / 2, Tokens::ACCENT);
    }
};

SlidingTabs::SlidingTabs(const std::vector<std::string>& words, int first) : TouchScroll(false) {
    // From edge to edge of the sheet; the first word stands on the margin.
    auto& room = make<Margin>("Room", Sides::wide_high(EDGE - GAP / 2, 0));
    words_ = &room.make<Words>("Words");
    words_->set_gap(0);
    for (int i = 0; i < static_cast<int>(words.size()); ++i) {
        auto& tab = words_->make<Button>("Tab", words[i]);
        tab.set_style(StyleBox{.margin = Sides::wide_high(GAP / 2, 0)});
        tab.set_font(Font::load(Tokens::FONT_UI));
        tab.set_font_size(Tokens::TYPE.secondary);
        tab.set_min_size({HEIGHT, HEIGHT});
        tab.pressed.connect([this, i] {
            if (i == chosen_index_)
                return chosen_again.emit(i);
            choose(i);
            chosen.emit(i);
        });
        tabs_.push_back(&tab);
    }
    choose(first);
}

// A list that is built anew still shows its chosen word.
void SlidingTabs::entered() {
    TouchScroll::entered();
    defer([this] {
        if (CanvasStage* stage = CanvasStage::of(*this))
            stage->settle();  // how much of the row is seen
        apply(start_);
        show(*tabs_[chosen_index_], GAP * 2);
    });
}

void SlidingTabs::choose(int index) {
    chosen_index_ = index;
    words_->chosen = tabs_[index];
    for (int i = 0; i < static_cast<int>(tabs_.size()); ++i)
        tabs_[i]->set_text_color(i == index ? Tokens::PANEL_INK : Tokens::PANEL_INK3);
    if (inside_tree())
        show(*tabs_[index], GAP * 2);
}

void SlidingTabs::process(double dt) {
    TouchScroll::process(dt);
    if (words_->mark >= 0.0f)
        words_->mark =
            lerp(words_->mark, words_->chosen->rect().center().x, smooth_weight(18.0f, dt));
}
