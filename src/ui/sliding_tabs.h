#pragma once

#include <string>
#include <vector>

#include "platform/canvas/button.h"
#include "ui/touch_scroll.h"

// Words in a row, of which one is chosen: a short yellow mark slides below it. Too long a row
// scrolls, and brings a word into view when it is chosen.
class SlidingTabs final : public TouchScroll {
public:
    explicit SlidingTabs(const std::vector<std::string>& words, int first = 0);

    void choose(int index);
    void start_at(float x) { start_ = x; }  // how far the row here before was scrolled
    [[nodiscard]] Button& tab(int index) const { return *tabs_[static_cast<std::size_t>(index)]; }

    Signal<int> chosen;        // by the player
    Signal<int> chosen_again;  // the word that is lit already

protected:
    void entered() override;
    void process(double dt) override;

private:
    class Words;
    Words* words_;
    std::vector<Button*> tabs_;
    int chosen_index_ = 0;
    float start_ = 0.0f;
};
