// The real cups and the real pot, in hands that are not careful.
#include <gtest/gtest.h>

#include "core/input_coordinator.h"
#include "core/setting.h"
#include "features/crow/crow_behavior.h"
#include "features/tea_time/tea_crow.h"
#include "features/tea_time/tea_time.h"
#include "features/tea_time/tea_time_stage.h"
#include "platform/base/random.h"
#include "platform/canvas/button.h"
#include "room/camera_rig.h"
#include "room/inspection.h"
#include "room/navigation_hud.h"
#include "support/played_room.h"

namespace {

using Phase = TeaTime::Phase;

// Runs the tea with its real stage at 30 frames a second. Every touch is aimed at a screen point
// projected from where the pot or a cup is at that moment, so the tests don't depend on the
// camera's pose or the screen's size.
class TeaHands : public testing::Test, protected PlayedRoom {
protected:
    TeaHands() : PlayedRoom({.frame_s = 1.0 / 30}) { find_tea(); }
    // Used by the constructor and again after open_again(), because the pointer in `tea` has to
    // come from the room that is open now.
    void find_tea() {
        know_player();
        run(1);
        tea = gameplay->find<TeaTime>(TeaTime::NODE);
    }
    // Waits for exactly this phase. One that has already gone by is not matched, so the wait then
    // lasts until `seconds` are over and gives false.
    bool reach(Phase phase, double seconds = 40) {
        return until([&] { return tea->phase() == phase; }, seconds);
    }
    // A drag with the finger still down, sent straight to the tree. The index tells the fingers
    // apart, and finger 0 is the one the simple helpers use.
    void move(Vec2 point, int finger = 0) {
        InputEvent event{.kind = InputEvent::Kind::drag, .position = point, .pressed = true};
        event.index = finger;
        tree->dispatch(event);
    }
    [[nodiscard]] Vec2 pot() const { return on_screen(tea->stage->pot_centre()); }
    // Aims 0.06 above the place where the cup stands, at its body and not at its foot.
    [[nodiscard]] Vec2 cup(TeaCup which) const {
        return on_screen(tea->stage->cup_place(which) + UP * 0.06f);
    }
    // Takes the pot and jumps to the cup in a single drag after 0.1 s. The finger stays down, so
    // the pot goes on pouring until the caller sends touch({}, false).
    void carry_to(TeaCup which) {
        touch(pot(), true);
        run(0.1);
        move(cup(which));
    }
    // One touch of somebody who does not care which finger does what.
    void fumble(Random& random) {
        const Vec2 size = tree->content_size();
        const int finger = random.whole(0, 2);
        // Leaves out the top quarter of the screen: with a height of 1000, y lies between 250 and
        // 1000.
        const Vec2 anywhere{random.range(0.0f, size.x), random.range(0.25f * size.y, size.y)};
        const Vec2 places[]{pot(), cup(TeaCup::PLAYER), cup(TeaCup::CROW), anywhere};
        const Vec2 there = places[random.whole(0, 3)];
        // Of ten equal chances four press, four drag and two lift. Fingers are chosen
        // independently of what they did before, so one may press twice, or drag and lift without
        // having pressed.
        const int what = random.whole(0, 9);
        if (what < 4)
            touch(there, true, finger);
        else if (what < 8)
            move(there, finger);
        else
            touch(there, false, finger);
        // Zero to three frames at this fixture's rate. With zero, the next touch arrives in the
        // same frame.
        run(random.whole(0, 3) / 30.0);
    }
    // What each tea owes the room once it is over: no table, no claim on the crow, input and
    // camera free, and the things it had hidden visible again. The stage may need a moment to
    // clear away, so that is waited for first.
    void expect_all_given_back() {
        EXPECT_TRUE(until([&] { return !tea->stage->active(); }, 5));
        EXPECT_FALSE(room->find("TeaTable"));
        EXPECT_FALSE(gameplay->behavior->claimed_kind(CrowBehavior::Kind::STAGED));
        EXPECT_TRUE(room->find<InputCoordinator>(InputCoordinator::NODE)->allows_world_input());
        EXPECT_FALSE(room->find<CameraRig>("CameraRig")->hold_pose);
        for (const char* thing : {"shop_teapot_01", "sill_books_01", "crow_notebook_01"})
            EXPECT_TRUE(room->find<SpaceNode>(thing)->visible()) << thing;
    }

    TeaTime* tea = nullptr;
};

}  // namespace

TEST_F(TeaHands, BeginsInTheCloseUpOfThePotOrItsTray) {
    auto* hud = room->find<NavigationHud>("NavigationHUD");
    for (const char* thing : {"shop_teapot_01", "tea_tray_01"}) {
        SCOPED_TRACE(thing);
        // Both things must lead to the same button. The wait for can_run() at the end of the round
        // lets the second one start from a rested tea.
        gameplay->inspection->activate(thing);
        run(2);
        ASSERT_TRUE(hud->primary->visible_in_tree());
        hud->primary->press();
        run(0.1);
        ASSERT_TRUE(tea->active());
        EXPECT_FALSE(hud->root->visible());
        tea->leave();
        expect_all_given_back();
        ASSERT_TRUE(until([&] { return tea->can_run(); }, 20));
    }
    room->find<SpaceNode>("shop_teapot_01")->set_visible(false);
    run(0.1);
    EXPECT_FALSE(hud->primary->visible()) << "a tray without a pot";
}

TEST_F(TeaHands, NeitherHasteNorThreeFingersSpoilIt) {
    // Fixed seeds give the same touches on each run, so a failure can be repeated from the seed in
    // the trace.
    for (const std::uint64_t seed : {1, 2, 3}) {
        SCOPED_TRACE(seed);
        Random random(seed);
        ASSERT_TRUE(until([&] { return tea->can_run(); }, 20));
        ASSERT_TRUE(tea->start(TeaTime::Source::USER));
        ASSERT_TRUE(reach(Phase::POUR));
        // Noted before the first touch, while the pot still stands where it was put down.
        const Vec3 pot_home = tea->stage->pot_centre();
        for (int i = 0; i < 250; ++i)
            fumble(random);
        // The fumbling can stop with any of the fingers down. Lifting all three makes sure that
        // nothing holds the pot before its way home is measured.
        for (int finger = 0; finger < 3; ++finger)
            touch({10, 900}, false, finger);
        run(1.5);
        ASSERT_TRUE(tea->active());
        EXPECT_FALSE(tea->stage->pot_held());
        EXPECT_LT(distance(tea->stage->pot_centre(), pot_home), 0.01f) << "it has gone home";
        tea->leave();
        expect_all_given_back();
    }
}

TEST_F(TeaHands, TurnTheTableAllTheWayRoundWithoutLeavingTheHouse) {
    ASSERT_TRUE(tea->start(TeaTime::Source::USER));
    ASSERT_TRUE(reach(Phase::POUR));
    const Camera& eye = *room->find<CameraRig>("CameraRig")->camera;
    // Twelve swipes of 320 pixels the same way, 3840 in all. The bounds are checked after each
    // one, since the eye could leave the house halfway and be back by the end.
    for (int swipe = 0; swipe < 12; ++swipe) {
        touch({100, 500}, true);
        move({420, 500});
        touch({420, 500}, false);
        run(0.1);
        EXPECT_GT(eye.global_position().z, -1.2f) << swipe;
        EXPECT_TRUE(eye.in_view(tea->stage->cup_place(TeaCup::PLAYER))) << swipe;
    }
}

// Whoever plays, both end at the window, with empty cups.
TEST_F(TeaHands, EveryPlayerHasTheirTea) {
    const auto taps = [&](Vec2 point) {
        touch(point, true);
        run(0.07);
        touch(point, false);
        run(0.13);
    };
    // Goes on when the cup is full or when patience runs out; the result is ignored on purpose, as
    // a clumsy player lets go early. The 1.2 s afterwards give the pot time to go back before it
    // is taken again.
    const auto fill = [&](TeaCup which, double patience_s = 10) {
        carry_to(which);
        until([&] { return tea->level(which) >= 0.99f; }, patience_s);
        touch({}, false);
        run(1.2);
    };
    const auto drink = [&](double seconds) {
        touch(cup(TeaCup::PLAYER), true);
        run(seconds);
        touch(cup(TeaCup::PLAYER), false);
        run(0.3);
    };
    // Relies on the order of the phases: BREATHE and all that come after it count as over.
    const auto over = [&] { return tea->phase() >= Phase::BREATHE; };
    const struct {
        const char* name;
        std::function<void()> plays;
        // Seconds allowed from the end of `plays` until AFTER.
        double within_s;
    } players[]{
        {"careful",
         [&] {
             reach(Phase::POUR);
             fill(TeaCup::PLAYER);
             fill(TeaCup::CROW);
             reach(Phase::SIP);
             drink(20);
         },
         60},
        {"clumsy",
         [&] {
             reach(Phase::POUR);
             while (tea->phase() == Phase::POUR) {  // lets go too early, and taps what it sees
                 // The player's cup gets the pot until it reaches 0.99, then the crow's. Two
                 // seconds at most per go, so a cup may take several.
                 fill(tea->level(TeaCup::PLAYER) < 0.99f ? TeaCup::PLAYER : TeaCup::CROW, 2);
                 taps(cup(TeaCup::PLAYER));
             }
             while (!over()) {
                 taps(cup(TeaCup::CROW));
                 drink(2);
             }
         },
         120},
        {"impatient",
         [&] {
             // Doesn't wait for POUR: it taps through the early phases and reaches for the pot as
             // soon as FLOWERS has begun.
             while (tea->phase() < Phase::FLOWERS)
                 taps(pot());
             fill(TeaCup::PLAYER);
             drink(3);
             fill(TeaCup::CROW);
             while (!over())
                 drink(5);
         },
         60},
        {"idle",
         [&] {
             // Pours but never drinks, so the tea has to come to its end without a sip from the
             // player.
             reach(Phase::POUR);
             fill(TeaCup::PLAYER);
             fill(TeaCup::CROW);
         },
         120},
    };
    for (const auto& player : players) {
        SCOPED_TRACE(player.name);
        ASSERT_TRUE(until([&] { return tea->can_run(); }, 30));
        std::string times;
        const double began = tree->time();
        // Builds a line such as "fetch 0 s, lid 4 s, " which is printed with a failure and kept as
        // a property of the test.
        const Connection hears = tea->phase_changed.connect([&](const std::string& phase) {
            times += phase + " " + std::to_string(std::lround(tree->time() - began)) + " s, ";
        });
        ASSERT_TRUE(tea->start(TeaTime::Source::USER));
        player.plays();
        EXPECT_TRUE(reach(Phase::AFTER, player.within_s)) << times;
        // Bounds the whole tea, playing included: 90 s for a limit of 60, 150 s for one of 120.
        EXPECT_LT(tree->time() - began, player.within_s + 30) << times;
        EXPECT_LE(tea->stage->fill(TeaCup::PLAYER), 0.05f) << times;
        EXPECT_LE(tea->stage->fill(TeaCup::CROW), 0.15f) << times;
        RecordProperty(player.name, times);
        // The listener holds references to `times` and `began`, which end with this round, so it
        // must be gone before the next tea starts.
        tea->phase_changed.disconnect(hears);
        tea->leave();
        expect_all_given_back();
    }
}

TEST_F(TeaHands, PourOnAfterThePhoneWasTurned) {
    ASSERT_TRUE(tea->start(TeaTime::Source::USER));
    ASSERT_TRUE(reach(Phase::POUR));
    carry_to(TeaCup::PLAYER);
    ASSERT_TRUE(until([&] { return tea->level(TeaCup::PLAYER) > 0.3f; }, 10));
    // The screen turns while the finger still holds the pot and the cup is partly full.
    tree->resize({1950.0f, 900.0f}, {1950.0f, 900.0f});
    run(0.5);
    touch({}, false);
    run(2);
    const float level = tea->level(TeaCup::PLAYER);
    EXPECT_LT(level, 0.9f) << "nobody holds the pot";
    // After the turn the pot must be within reach at the new size, or nobody could pour on.
    const Rect screen{{}, tree->content_size()};
    EXPECT_TRUE(screen.contains(pot()));
    carry_to(TeaCup::PLAYER);
    ASSERT_TRUE(until([&] { return tea->level(TeaCup::PLAYER) >= 0.99f; }, 10));
    touch({}, false);
    run(1.5);
    // The finger isn't lifted here: the crow's full cup alone has to lead on to PLAY.
    carry_to(TeaCup::CROW);
    EXPECT_TRUE(reach(Phase::PLAY, 10));
}

TEST_F(TeaHands, AKilledTeaLeavesTheRoomAsItWas) {
    ASSERT_TRUE(tea->start(TeaTime::Source::USER));
    ASSERT_TRUE(reach(Phase::POUR));
    carry_to(TeaCup::PLAYER);
    run(2);
    // Ends the room in the middle of pouring, without leave(). What the tea had claimed or hidden
    // must not carry over into the room that opens next.
    open_again(End::KILLED);
    find_tea();
    EXPECT_FALSE(tea->active());
    expect_all_given_back();
    EXPECT_TRUE(tea->start(TeaTime::Source::USER));
}

TEST_F(TeaHands, CanPlayOutAfterThePlayerHasLeft) {
    // With this setting on, leave() lets the tea run to its end by itself, which is why it is
    // still active right after the call.
    constexpr Setting<bool> PLAYS_OUT{"activities", "end_plays_out", false};
    PLAYS_OUT.set(true);
    std::string phases;
    tea->phase_changed.connect([&](const std::string& name) { phases += name + " "; });
    ASSERT_TRUE(tea->start(TeaTime::Source::USER));
    ASSERT_TRUE(reach(Phase::FLOWERS));
    tea->leave();
    EXPECT_TRUE(tea->active());
    ASSERT_TRUE(until([&] { return !tea->active(); }, 60));
    // Without a player it goes from breathe to wrap and idle, and skips after, where a player
    // would stay at the window.
    EXPECT_EQ(phases, "fetch lid serve flowers pour play sip breathe wrap idle ");
    expect_all_given_back();
    PLAYS_OUT.set(false);
}
