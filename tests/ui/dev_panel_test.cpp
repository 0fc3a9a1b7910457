/*
 * Drives the developer panel through DevTools, whose static calls register pages and buttons,
 * while a panel attached to the test's layer shows them. Much of what is checked depends on that
 * split: entries may come before a panel is opened, go with the node that owns them, or outlast
 * the panel. Several changes show after the next frame, which is why the tests step frames between
 * an action and its check.
 */
#include "ui/dev_panel.h"

#include <gmock/gmock.h>

#include "platform/canvas/label.h"
#include "platform/canvas/stage_fixture.h"

using testing::ElementsAre;

namespace {

class DevPanelTest : public StageTest {
protected:
    DevPanelTest() { panel = DevTools::attach(*layer); }
    // The registry is static and outlives the fixture, so entries left in it would turn up in the
    // next test.
    ~DevPanelTest() override { DevTools::release_all(); }

    // Registers a page without an owner, so no node's end takes it away; its single label repeats
    // the title.
    static void page(const std::string& title, int order) {
        DevTools::register_page(
            nullptr, title, [title](Column& column) { column.make<Label>("what", title); }, order);
    }
    [[nodiscard]] bool entry_seen() const { return panel->find("DevEntry")->visible(); }

    DevPanel* panel = nullptr;
};

}  // namespace

TEST_F(DevPanelTest, OnlyDevelopersHaveIt) {
    EXPECT_FALSE(DevTools::decide(false, {"--portrait"}));
    EXPECT_TRUE(DevTools::decide(false, {"--dev-tools"}));
    EXPECT_TRUE(DevTools::decide(true, {}));
}

TEST_F(DevPanelTest, TabsStandInOrderBehindTheQuickOne) {
    frames(1);
    EXPECT_FALSE(entry_seen());
    DevTools::open_panel();
    EXPECT_FALSE(panel->is_open()) << "there is nothing to show";

    page("拍摄", 160);
    page("台词", 150);
    // One button is enough to bring up the quick tab, which stands first. The pages follow by
    // their order, 150 before 160, though they were registered the other way round.
    DevTools::register_button(nullptr, "天气", [] {}, 30);
    frames(1);
    EXPECT_TRUE(entry_seen());
    EXPECT_THAT(panel->titles(), ElementsAre("快捷", "台词", "拍摄"));
}

TEST_F(DevPanelTest, APageIsBuiltOnceAndKeptAsItWasLeft) {
    int built = 0;
    DevTools::register_page(nullptr, "台词", [&](Column& column) {
        ++built;
        column.make<Label>("note", "新");
    });
    page("拍摄", 160);
    tap(*panel->find<Control>("DevEntry"));
    EXPECT_EQ(panel->current(), "台词");
    // The same label is checked after each change of tab. The pointer stays good only because the
    // page is hidden and not built anew, which the count at the end confirms.
    const auto* note = panel->find_below<Label>("note");
    ASSERT_TRUE(note && note->visible_in_tree());

    tap(*panel->find_below<Control>("Tab_拍摄"));
    EXPECT_FALSE(note->visible_in_tree());
    DevTools::open_panel("台词");
    EXPECT_TRUE(note->visible_in_tree());
    DevTools::open_panel("没有这一页");
    EXPECT_EQ(panel->current(), "台词") << "an unknown title shows the page shown last";
    EXPECT_EQ(built, 1);
}

TEST_F(DevPanelTest, APageMayUseTimersWhileItIsBuilt) {
    int ticks = 0;
    DevTools::register_page(nullptr, "微光", [&](Column& column) {
        column.make<Label>("state").every(0.01, [&] { ++ticks; });
    });
    frames(1);
    DevTools::open_panel("微光");
    frames(10);
    EXPECT_GT(ticks, 0);
}

TEST_F(DevPanelTest, EntriesGoWithTheirOwnersAndAreReplacedByTitle) {
    auto& feature = tree.root().make<Node>("feature");
    int first = 0, second = 0;
    DevTools::register_button(&feature, "闪电", [&] { ++first; });
    // The same owner and title again: this replaces the first entry, so a tap must reach the
    // second action alone.
    Button* button = DevTools::register_button(&feature, "闪电", [&] { ++second; });
    page("台词", 150);
    DevTools::open_panel("快捷");
    frames(1);
    tap(*button);
    EXPECT_EQ(first, 0);
    EXPECT_EQ(second, 1);

    // The owner is gone after the next frame and takes its button along. The quick tab had no
    // other, so it goes too, while the page without an owner stays.
    feature.free_later();
    frames(1);
    EXPECT_THAT(panel->titles(), ElementsAre("台词"));
}

TEST_F(DevPanelTest, ButtonsOutliveThePanelOfAReloadedRoom) {
    // Held by a Ref, so the check below can tell whether the button survived the panel.
    const Ref<Button> button = DevTools::register_button(nullptr, "大雨", {});
    int pressed = 0;
    button->pressed.connect([&] { ++pressed; });
    DevTools::open_panel();
    panel->free_later();
    frames(1);
    ASSERT_TRUE(button);
    EXPECT_FALSE(DevTools::live());
    // The old panel has been freed, so the fixture's pointer is set to the new one. The button
    // must move into it with the listener connected before.
    panel = DevTools::attach(*layer);
    DevTools::open_panel();
    EXPECT_TRUE(button->inside_tree());
    button->press();
    EXPECT_EQ(pressed, 1);
}

TEST_F(DevPanelTest, ClosesByItselfWhenItIsNotWanted) {
    page("台词", 150);
    int closings = 0;
    panel->closed.connect([&] { ++closings; });
    // Closing a panel that isn't open must not report a closing.
    DevTools::close_panel();
    EXPECT_EQ(closings, 0);
    DevTools::open_panel();
    DevTools::set_shown(false);
    frames(1);
    EXPECT_EQ(closings, 1);
    EXPECT_FALSE(entry_seen());
    // The switch is static as well, so it is turned back on for the tests that follow.
    DevTools::set_shown(true);
}
