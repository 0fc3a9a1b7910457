/*
 * Checks that the tabs leave no dead gap between two words: a point past a word's end chooses the
 * next tab, a point before it the word's own.
 */
#include "ui/sliding_tabs.h"

#include "platform/canvas/stage_fixture.h"

class SlidingTabsTest : public StageTest {};

TEST_F(SlidingTabsTest, AFingerBetweenTwoWordsMeansOneOfThem) {
    auto& tabs =
        layer->add(std::make_unique<SlidingTabs>(std::vector<std::string>{"全", "窗", "植"}));
    tabs.set_rect({{0, 100}, {400, 44}});
    frames(2);
    int chosen = 0;
    tabs.chosen.connect([&](int index) { chosen = index; });
    const Rect word = tabs.tab(1).screen_rect();
    tap({word.end().x + 1, word.center().y});
    EXPECT_EQ(chosen, 2);
    tap({word.end().x - 1, word.center().y});
    EXPECT_EQ(chosen, 1);
    EXPECT_GT(word.size.x, 30);
}
