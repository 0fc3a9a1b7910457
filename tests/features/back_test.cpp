/*
 * Presses the back key in a played room and checks that it leads out of whatever the player has
 * got into, a step at a time, until only the free room is left. go_back() sends the key through
 * the tree and tells whether anything took it, and in_free_room() asks the modes one by one
 * whether they are over. The tests begin something, run frames until it has taken hold, go back,
 * and run again before they look, because both ways take time.
 */
#include <gtest/gtest.h>

#include "core/game_session.h"
#include "core/input_coordinator.h"
#include "features/companionship/companion_session.h"
#include "features/edit_mode/edit_mode.h"
#include "features/garden/garden_service.h"
#include "features/garden/watering_mode.h"
#include "features/talk_scenes/room_director.h"
#include "features/touch/world_interactions.h"
#include "features/ui/world_ui.h"
#include "room/camera_rig.h"
#include "room/inspection.h"
#include "room/placement.h"
#include "support/played_room.h"

namespace {

class BackKey : public testing::Test, protected PlayedRoom {
protected:
    BackKey() : PlayedRoom({.tool_run = true, .frame_s = 1.0 / 30}) {
        run(0.5);
        know_player(2);
        run(0.5);
    }
    // False when nothing was left to go back to.
    bool go_back() {
        // Press and release are two events, and either may be the one that is handled, so the
        // answers are joined.
        bool taken = false;
        for (const bool pressed : {true, false}) {
            InputEvent event{.kind = InputEvent::Kind::key};
            event.key = Key::back;
            event.pressed = pressed;
            tree->dispatch(event);
            taken |= event.handled;
        }
        return taken;
    }
    // Each mode that back must lead out of needs its condition here. One that is left out would
    // count as the free room, and the tests would stop pressing too early.
    [[nodiscard]] bool in_free_room() const {
        return room->find<InputCoordinator>(InputCoordinator::NODE)->allows_world_input() &&
               gameplay->inspection->rig().mode == CameraRig::Mode::ROOM &&
               gameplay->ui->page.empty() && gameplay->ui->chrome_expanded &&
               !gameplay->edit_mode->on() && !gameplay->placement->active &&
               !gameplay->interactions->play->active();
    }
};

}  // namespace

TEST_F(BackKey, LeadsOutOfEverything) {
    ASSERT_TRUE(in_free_room());
    // Each case has to be seen to begin before the way out is tried. Otherwise one that did
    // nothing would pass at once.
    const struct {
        const char* name;
        std::function<void()> begin;
    } cases[]{
        {"buttons put away", [&] { gameplay->ui->toggle_chrome(); }},
        {"page", [&] { gameplay->ui->open_panel("shop"); }},
        {"close-up", [&] { gameplay->inspection->activate("lamp"); }},
        {"window", [&] { gameplay->inspection->enter_window_focus(); }},
        {"arranging", [&] { gameplay->edit_mode->begin(); }},
        {"moving a thing",
         [&] {
             // Two layers, the thing in hand above the arranging, so this case needs more than one
             // press.
             gameplay->edit_mode->begin();
             gameplay->placement->begin("cup");
         }},
        {"watering", [&] { gameplay->first_below<WateringMode>()->begin(); }},
        {"game", [&] { gameplay->interactions->play->start("light", {}); }},
    };
    for (const auto& c : cases) {
        c.begin();
        run(1.0);
        EXPECT_FALSE(in_free_room()) << c.name << " did not begin";
        // Stops as soon as the room is free, so no press is spent on a room with nothing left to
        // leave.
        for (int presses = 0; presses < 3 && !in_free_room(); ++presses) {
            go_back();
            run(1.5);
        }
        EXPECT_TRUE(in_free_room()) << c.name;
    }
}

TEST_F(BackKey, GoesOneStepHoweverLongItIsHeld) {
    gameplay->edit_mode->begin();
    gameplay->placement->begin("cup");
    run(1.0);
    InputEvent held{.kind = InputEvent::Kind::key};
    held.key = Key::escape;
    held.pressed = true;
    // One event object serves for the whole second: a first press and then 29 repeats, one a
    // frame. handled is cleared each time, or the next dispatch would start out as already taken.
    for (int i = 0; i < 30; ++i) {
        tree->dispatch(held);
        run(1.0 / 30);
        held.handled = false;
        held.repeated = true;
    }
    EXPECT_FALSE(gameplay->placement->active);
    EXPECT_TRUE(gameplay->edit_mode->on()) << "only the cup was put back";
}

// Every button of the room and its pages, tapped twice and together with the one beside it.
TEST_F(BackKey, LeadsBackWhateverHastyFingersHaveDone) {
    WorldUi& ui = *gameplay->ui;
    // Entries of ui.buttons can be null, hidden or off the screen. Only those that a finger could
    // press now are listed.
    const auto pressable = [&] {
        std::vector<std::string> ids;
        const Rect screen{{}, tree->content_size()};
        for (const auto& [id, button] : ui.buttons)
            if (button && button->visible_in_tree() && !button->disabled() &&
                screen.contains(button->screen_rect().center()))
                ids.push_back(id);
        return ids;
    };
    // A button may be gone since the list was made. The touch then falls at the corner of the
    // screen, which is a fair slip of the finger too.
    const auto middle = [&](const std::string& id) {
        const auto found = ui.buttons.find(id);
        return found != ui.buttons.end() && found->second ? found->second->screen_rect().center()
                                                          : Vec2{1, 1};
    };
    // An ASSERT inside a lambda leaves only the lambda. The loop below wraps the call in
    // ASSERT_NO_FATAL_FAILURE so that the whole test stops there.
    const auto expect_way_back = [&](const std::string& after) {
        run(0.6);
        for (int presses = 0; presses < 6 && !in_free_room(); ++presses) {
            go_back();
            run(0.8);
        }
        ASSERT_TRUE(in_free_room()) << after << " " << ui.page;
    };
    // The empty name is the room itself. The names with "settings_" are reached in two steps,
    // first the settings panel and then the button of that name.
    for (const std::string page : {"", "menu", "activities", "settings", "settings_sound",
                                   "settings_about", "settings_feedback", "settings_booklet"}) {
        const auto open = [&] {
            if (page == "menu")
                ui.buttons["menu"]->press();
            else if (!page.empty())
                ui.open_panel(page == "activities" ? page : "settings");
            if (page.starts_with("settings_"))
                ui.buttons[page]->press();
            run(0.6);
        };
        open();
        const std::vector<std::string> ids = pressable();
        ASSERT_GT(ids.size(), 1u) << page;
        expect_way_back(page);
        // The ids are listed once, but the page is opened afresh for each round and the places are
        // looked up again after that.
        for (std::size_t i = 0; i < ids.size(); ++i) {
            open();
            const Vec2 at = middle(ids[i]);
            // With 0.05 s between them, the second tap may land on whatever the first one has
            // opened.
            for (int taps = 0; taps < 2; ++taps) {
                tap(at);
                run(0.05);
            }
            ASSERT_NO_FATAL_FAILURE(expect_way_back(page + ": twice " + ids[i]));
            open();
            // The last id is paired with the first: of five, number 4 goes with number 0. The
            // assertion above makes sure of two ids, so a button is not paired with itself.
            const Vec2 one = middle(ids[i]), other = middle(ids[(i + 1) % ids.size()]);
            // Both fingers are down together for 0.05 s, under pointer numbers 0 and 1, before
            // either lifts.
            touch(one, true, 0);
            touch(other, true, 1);
            run(0.05);
            touch(one, false, 0);
            touch(other, false, 1);
            ASSERT_NO_FATAL_FAILURE(expect_way_back(page + ": at once " + ids[i]));
        }
    }
}

TEST_F(BackKey, HasAWordFromTheCrowBeforeTheAppIsPutAway) {
    DialogueDirector& director = *gameplay->director;
    EXPECT_FALSE(go_back()) << "they hardly know each other";
    director.note_event("onboarding_done");
    // From a view away from the room the press is taken but brings no words yet. They come only
    // with a press in the free room.
    const auto expect_room_first = [&](const char* where) {
        run(1.0);
        EXPECT_FALSE(in_free_room()) << where;
        EXPECT_TRUE(go_back()) << where;
        EXPECT_FALSE(director.bubble->is_showing()) << where;
        run(1.5);
        EXPECT_TRUE(in_free_room()) << where;
    };
    gameplay->inspection->activate("lamp");
    expect_room_first("close-up");
    gameplay->interactions->camera->start_follow();
    expect_room_first("beside the crow");
    // In the free room the first press is taken and shows the bubble, without starting a talk that
    // would keep the director busy. The next press is left unhandled.
    EXPECT_TRUE(go_back());
    EXPECT_TRUE(director.bubble->is_showing());
    EXPECT_FALSE(director.is_busy());
    run(1.0);
    EXPECT_FALSE(go_back()) << "the app leaves";

    gameplay->companion_session->request("study");
    // The session opens with a talk of its own, so the key has to wait until that is over.
    ASSERT_TRUE(until([&] { return gameplay->in_focus() && !director.is_busy(); }, 30));
    run(3.0);
    EXPECT_TRUE(go_back());
    EXPECT_EQ(director.current_topic(), "companion_check");
    EXPECT_EQ(director.runner->current["type"], "choice") << "its answers are there at once";
    // This answer ends the session. The test then waits for the focus to go.
    director.runner->choose("o4");
    EXPECT_TRUE(until([&] { return !gameplay->in_focus(); }));
}

TEST_F(BackKey, LeavesNoCrowThatWaitsForItsStamp) {
    DialogueDirector& director = *gameplay->director;
    // The topic is replaced by one that waits for "petted". Nothing in this test sends that event,
    // so the talk stays open to the end.
    director.content->topics.set("s_onb_2", Json::parse(R"({"moment": "onboarding", "nodes": [
        {"id": "pet", "type": "wait", "event": "petted"}, {"id": "end", "type": "end"}]})")
                                                .value);
    ASSERT_TRUE(director.start_topic("s_onb_2"));
    const CrowCamera& camera = *gameplay->interactions->camera;
    ASSERT_TRUE(until([&] { return camera.following(); }));
    run(1.0);
    for (int presses = 0; presses < 2; ++presses) {
        EXPECT_FALSE(go_back()) << "the app is put away, and comes back to the same view";
        run(1.0);
        EXPECT_TRUE(camera.following());
    }
    // A close-up lies above the waiting talk, so here back does have something to leave.
    gameplay->inspection->activate("cup");
    run(1.0);
    EXPECT_TRUE(go_back());
    run(1.0);
    EXPECT_FALSE(gameplay->ui->shows(room_hud::Piece::BOTTOM_ROW)) << "none of them would open";
}

TEST_F(BackKey, ATapBetweenTwoButtonsMeansOneOfThem) {
    WorldUi& ui = *gameplay->ui;
    for (const auto& [one, other] : {std::pair{"collect", "shop"}, {"activities", "focus"}}) {
        const Vec2 left = ui.buttons[one]->screen_rect().center(),
                   right = ui.buttons[other]->screen_rect().center();
        // The share runs from the centre of the left button to that of the right, so 0.45 and 0.55
        // lie just to either side of the middle. The even half, which favours neither, is not
        // asked for.
        for (const float share : {0.3f, 0.45f, 0.55f, 0.7f}) {
            tap(lerp(left, right, share));
            run(0.5);
            EXPECT_FALSE(ui.page.empty()) << one << " " << share;
            // The tap must not have put the buttons away instead.
            EXPECT_TRUE(ui.chrome_expanded) << one << " " << share;
            go_back();
            run(1.0);
        }
    }
}
