/*
 * Opens the screens of the game on several phone shapes and checks that visible buttons stay clear
 * of the covered edges. The parameter gives the screen and its covered sides, which the fixture
 * hands to the tree before laying it out again. The test then walks through the room, the menu,
 * the panels, two inspected things and the focus hour, calling expect_clear at each stop.
 */
#include <gtest/gtest.h>

#include "core/game_session.h"
#include "features/ui/world_ui.h"
#include "platform/canvas/button.h"
#include "platform/canvas/canvas_stage.h"
#include "room/inspection.h"
#include "support/played_room.h"
#include "ui/touch_scroll.h"

namespace {

struct Phone {
    Vec2 screen;
    Sides covered;
    // Zero leaves the scale to be worked out from the screen.
    double point = 0.0;  // its size, when the screen does not tell
};

class SafeArea : public testing::TestWithParam<Phone>, protected PlayedRoom {
protected:
    SafeArea() : PlayedRoom({.tool_run = true, .screen = GetParam().screen, .frame_s = 1.0 / 30}) {
        // Set after PlayedRoom has built the room, so what was laid out until then does not know
        // of them; the resizing below makes up for that.
        tree->root().set_meta("qa_safe_insets", GetParam().covered);
        if (GetParam().point > 0.0)
            tree->root().set_meta("qa_ui_scale", GetParam().point);
        // The section is read, extended and written back whole, so events already recorded are
        // kept.
        Json events = gameplay->session->section("events");
        events.set("met", Json::object({{"at", 1}}));
        gameplay->session->commit_sections({{"events", events}});
        // Going through a size 10 larger makes the last resize a real change.
        for (const Vec2 size : {GetParam().screen + Vec2{10, 10}, GetParam().screen})
            tree->resize(size, size);  // everything lays itself out again
        run(1.0);
    }

    // Lists run on under the home bar, and their last line can be brought above it.
    void expect_clear(std::string_view where) {
        const Sides& covered = GetParam().covered;
        // The lower right corner of the free part: 900 by 1950 with 80 covered below gives {900,
        // 1870}.
        const Vec2 free = GetParam().screen - Vec2{covered.right, covered.bottom};
        // Pending layout has to be done before positions are read.
        CanvasStage::of(*gameplay)->settle();
        int seen = 0;
        for (Node* node : tree->root().find_all_below("*")) {
            const auto* button = as<Button>(node);
            if (!button || !button->visible_in_tree() || button->name() == "DevHandle" ||
                button->name() == "Tab")  // they scroll sideways
                continue;
            const Rect at = button->screen_rect();
            const bool listed = button->first_above<TouchScroll>();
            ++seen;
            // One unit of slack allows for rounding. Buttons in a scrolling list are held to the
            // left and right edges alone, as they may run on below.
            const bool clear =
                at.position.x >= covered.left - 1 && at.end().x <= free.x + 1 &&
                (listed || (at.position.y >= covered.top - 1 && at.end().y <= free.y + 1));
            EXPECT_TRUE(clear) << where << ": " << button->name() << " at " << at.position.x << " "
                               << at.position.y << " to " << at.end().x << " " << at.end().y;
        }
        // Without this, a page that failed to open would pass with nothing checked.
        EXPECT_GT(seen, 0) << where;
    }
};

}  // namespace

TEST_P(SafeArea, CoversNothingThatCanBePressed) {
    expect_clear("room");
    gameplay->ui->buttons["menu"]->press();
    run(1.0);
    expect_clear("menu");
    gameplay->ui->buttons["menu"]->press();
    for (const char* page : {"activities", "focus", "shop", "collection", "record", "settings"}) {
        gameplay->ui->open_panel(page);
        run(1.0);
        expect_clear(page);
        gameplay->ui->close_panel();
        run(0.5);
    }
    for (const char* thing : {"lamp", "peanut"}) {
        gameplay->inspection->activate(thing);
        run(2.0);
        expect_clear(thing);
        gameplay->inspection->return_to_room();
        run(2.0);
    }
    ASSERT_TRUE(gameplay->companion_from_star("study"));
    // Focus begins some time after it is asked for. The test stops here if it does not, because
    // the buttons below are used without a null check.
    ASSERT_TRUE(until([this] { return gameplay->in_focus(); }, 40.0));
    run(1.0);
    for (const char* part : {"CompanionTimer", "Sound"})
        gameplay->ui->find_below<Button>(part)->press();
    run(0.5);
    expect_clear("the sounds of a quiet hour");
}

INSTANTIATE_TEST_SUITE_P(Phones, SafeArea,
                         testing::Values(Phone{{900, 1950}, {0, 140, 0, 80}},
                                         Phone{{1950, 900}, {140, 0, 140, 50}},
                                         Phone{{590, 410}, {}, 1.0}));  // a small window
