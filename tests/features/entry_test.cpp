/*
 * Plays the opening of the real main scene frame by frame and checks which state its EntryFlow has
 * come to. The fixture builds a new scene tree over the same TestDisk at each open(), so several
 * opens in one test are several starts of the app with one saved life. Between them, run() lets
 * plain time pass, while reach() also answers the dialogue and taps the box until a wanted state
 * comes. Kills, pauses and disk failures are put in at chosen states, and the tests then compare
 * the flow, the recorded events and the dialogue.
 */
#include "features/entry/entry_flow.h"

#include <gtest/gtest.h>

#include "core/boot_page.h"
#include "core/game_session.h"
#include "core/privacy_consent.h"
#include "features/gameplay/gameplay.h"
#include "features/talk_scenes/room_director.h"
#include "features/ui/world_ui.h"
#include "platform/canvas/button.h"
#include "platform/canvas/canvas_stage.h"
#include "platform/device/clock.h"
#include "platform/tree/scene_tree.h"
#include "scenes/main_scene.h"
#include "support/test_disk.h"
#include "ui/tokens.h"

using State = EntryState;

namespace {

// Reports itself as revealed from the start, so what holds the flow back is only that this node is
// still in the boot page group. The wait ends when a test frees it.
struct Cover final : Node, BootPage {
    void entered() override { join_group(GROUP); }
    [[nodiscard]] bool revealed() const override { return true; }
    void stand_at(Vec2) override {}
};

// The real room and its first visitor, in a life that lasts over several runs of the app.
class Arriving : public testing::Test {
protected:
    Arriving() {
        Clock::start({.by_frames = true});
        PrivacyConsent::accept();
    }

    // Starts the app anew on whatever the disk holds. The old tree is reset first because plain
    // assignment would build the new tree while the old one was still alive. Pointers taken from
    // an earlier open() are dead afterwards; room, entry and gameplay are fetched again here.
    void open() {
        app.reset();
        app = std::make_unique<SceneTree>();
        app->resize({900.0f, 1950.0f}, {900.0f, 1950.0f});
        app->root().make<CanvasStage>("CanvasStage");
        auto made = make_main_scene();
        auto* session = made->find<GameSession>("GameSession");
        // The session gets its profile while the scene is still outside the tree, so the state is
        // there before the room's nodes enter.
        session->initialize("player/profile.json", "", {}, {}, Files(disk));
        // The cover has to be in the tree before the room is added, or the flow could begin
        // without seeing it.
        if (covered)
            cover = &app->root().make<Cover>("Cover");
        room = &app->root().add(std::move(made));
        entry = room->find<EntryFlow>(Arrival::NODE);
        gameplay = room->find<Gameplay>("Gameplay");
        run(0.1f);
    }
    // Time is cut into frames of a thirtieth of a second and rounded to whole frames: 0.4 seconds
    // are 12 frames.
    void run(float seconds) {
        for (int frame = 0; frame < std::lround(seconds * 30.0f); ++frame)
            app->frame(1.0 / 30.0);
    }
    void touch(Vec2 at, bool down, int finger = 0) {
        InputEvent event;
        event.position = at;
        event.pressed = down;
        event.index = finger;
        app->dispatch(event);
    }
    void tap(Vec2 at) { touch(at, true), touch(at, false); }
    // Presses on the box, drags once and lets go at the dragged point. Up is a smaller y, hence
    // the subtraction.
    void pull(float up) {
        touch(BOX, true);
        InputEvent event;
        event.kind = InputEvent::Kind::drag;
        event.position = BOX - Vec2{0.0f, up};
        app->dispatch(event);
        touch(event.position, false);
    }
    // Takes the first option of a choice, so a conversation follows the same branch on each run.
    void answer() {
        auto& runner = *gameplay->director->runner;
        if (runner.current["type"] == "choice")
            runner.choose(runner.current["options"][0]["id"].to_text());
        else if (runner.current["type"] == "input")
            runner.submit_input("小煤");
        else
            runner.advance();
    }
    // Answers the voice until the flow stands there.
    ::testing::AssertionResult reach(State state) {
        // Gives up after 1800 frames, which is 60 seconds.
        for (int frame = 0; frame < 60 * 30; ++frame) {
            // Looked at before the box is tapped below, so reach(BOX_IDLE) returns with the lid
            // still shut.
            if (entry->state() == state)
                return ::testing::AssertionSuccess();
            // One answer in 15 frames, or half a second, gives the flow time to react between
            // lines.
            if (frame % 15 == 0 && entry->in_the_dark() && gameplay->director->is_busy())
                answer();
            if (entry->state() == State::BOX_IDLE)
                tap(BOX);
            app->frame(1.0 / 30.0);
        }
        return ::testing::AssertionFailure() << "it stays in " << static_cast<int>(entry->state());
    }
    [[nodiscard]] bool crow_shown() const {
        return room->find("CrowAnchor/Crow")->visible_in_tree();
    }
    [[nodiscard]] bool has(const char* event) const {
        return gameplay->session->view("events").contains(event);
    }

    static constexpr Vec2 BOX{450.0f, 900.0f};
    // Declared before the tree and so destroyed after it, since the session in the tree works on
    // files over this disk.
    TestDisk disk;
    std::unique_ptr<SceneTree> app;
    // Must be set before open(), which reads it once.
    bool covered = false;
    Cover* cover = nullptr;
    Node* room = nullptr;
    EntryFlow* entry = nullptr;
    Gameplay* gameplay = nullptr;
};

}  // namespace

// The same life is cut off in eight states, each one before the opened box is recorded. Each new
// start must therefore hide the crow again and play from the beginning, and only the last run gets
// through.
TEST_F(Arriving, MeetsTheCrowOnceInALifeWheneverTheAppWasKilled) {
    for (const State killed_in :
         {State::LAUNCH_TO_DARK, State::DARK, State::DARK_CONVERSATION, State::APPEARING,
          State::BOX_IDLE, State::OPENING, State::PORTAL, State::PUSH_IN}) {
        SCOPED_TRACE(static_cast<int>(killed_in));
        open();
        EXPECT_FALSE(crow_shown());
        ASSERT_TRUE(reach(killed_in));
        EXPECT_FALSE(has("box_opened"));
        disk.restart(TestDisk::Names::AS_FLUSHED);
    }
    open();
    ASSERT_TRUE(reach(State::HANDED_TO_DIALOGUE));
    EXPECT_TRUE(crow_shown());
    EXPECT_TRUE(has("met")) << "the voice went on as soon as the lid was open";
    EXPECT_FALSE(entry->active());

    disk.restart(TestDisk::Names::AS_FLUSHED);
    open();
    EXPECT_EQ(entry->state(), State::HANDED_TO_DIALOGUE);
    EXPECT_TRUE(crow_shown());
    EXPECT_TRUE(gameplay->director->is_busy()) << "they go on where they were";
    EXPECT_TRUE(entry->back_turned()) << "nobody has caught it at its practice yet";
}

// Whoever has left before it saw them, or was saved by an early version that knew no lid.
TEST_F(Arriving, NobodyIsAskedAnythingByACrowThatHasNotSeenThemYet) {
    for (const bool early : {false, true}) {
        SCOPED_TRACE(early);
        open();
        // Records the meeting without the lid ever being opened, as an early save would have it.
        if (early)
            gameplay->director->note_event("met");
        else
            ASSERT_TRUE(reach(State::HANDED_TO_DIALOGUE));
        disk.restart(TestDisk::Names::AS_FLUSHED);
        open();
        ASSERT_EQ(entry->state(), State::HANDED_TO_DIALOGUE);
        // A reference, so the loop below sees each new step as the runner moves on. Nobody answers
        // here; the lines have to go on by themselves within 30 seconds.
        const Json& step = gameplay->director->runner->current;
        for (int waited = 0; waited < 60 && step["type"] != "choice"; ++waited)
            run(0.5f);
        EXPECT_EQ(step["id"].to_text(), "heard") << "it talks of the room, not of the dark";
        EXPECT_FALSE(entry->back_turned());
        // The second round needs a life without the first round's events.
        disk = {};
    }
}

TEST_F(Arriving, WaitsInTheDarkForTheBootPageAlsoAfterAPause) {
    covered = true;
    open();
    run(3.0f);
    // A pause can push the flow forward, as it does with an opening lid, but it must not get past
    // the boot page.
    app->notify(Notice::paused);
    app->notify(Notice::resumed);
    run(3.0f);
    EXPECT_EQ(entry->state(), State::LAUNCH_TO_DARK);
    EXPECT_FALSE(gameplay->director->is_busy());
    cover->free_later();
    run(1.2f);
    EXPECT_EQ(entry->state(), State::DARK_CONVERSATION);
    EXPECT_TRUE(gameplay->director->is_busy());
}

TEST_F(Arriving, AVoiceThatBreaksOffLeavesNobodyInTheDark) {
    open();
    ASSERT_TRUE(reach(State::DARK_CONVERSATION));
    gameplay->director->runner->abort();
    run(4.0f);
    EXPECT_EQ(entry->state(), State::BOX_IDLE);
}

TEST_F(Arriving, TheLidTakesATapOrALongPull) {
    open();
    ASSERT_TRUE(reach(State::APPEARING));
    tap(BOX);
    run(2.0f);
    ASSERT_EQ(entry->state(), State::BOX_IDLE) << "a tap too early does nothing";

    tap({450.0f, 1900.0f});
    EXPECT_EQ(entry->state(), State::BOX_IDLE);
    // The second finger comes and goes while the first stays down, and only the release of the
    // first may open the lid.
    touch(BOX, true, 0);
    touch(BOX, true, 1);
    touch(BOX, false, 1);
    EXPECT_EQ(entry->state(), State::BOX_IDLE) << "the first finger still holds it";
    touch({450.0f, 900.0f}, false, 0);
    EXPECT_EQ(entry->state(), State::OPENING);

    open();
    ASSERT_TRUE(reach(State::APPEARING));
    run(2.0f);
    // The limit for a pull lies between the two lengths tried: 50 points snap back, 60 open the
    // lid.
    pull(Tokens::pt(*entry, 50.0f));
    EXPECT_EQ(entry->state(), State::SNAP_BACK);
    run(0.4f);
    EXPECT_EQ(entry->state(), State::BOX_IDLE);
    EXPECT_EQ(entry->moment().opening, 0.0f);
    pull(Tokens::pt(*entry, 60.0f));
    EXPECT_EQ(entry->state(), State::OPENING);
    // No frame runs between the pause and the check, so the notices alone must carry the flow to
    // white.
    app->notify(Notice::paused);
    app->notify(Notice::resumed);
    EXPECT_EQ(entry->state(), State::ALL_WHITE);
    EXPECT_TRUE(reach(State::HANDED_TO_DIALOGUE));
}

TEST_F(Arriving, AsksAgainWhenTheMeetingCannotBeSaved) {
    open();
    ASSERT_TRUE(reach(State::PUSH_IN));
    // Failure starts from the calls made so far, so what was saved up to here stays good. Setting
    // -1 later ends it.
    disk.fail_at = disk.calls;
    disk.cut = true;
    ASSERT_TRUE(reach(State::SAVE_FAILED));
    EXPECT_FALSE(has("box_opened"));
    disk.fail_at = -1;
    auto* retry = entry->find_below<Button>("Retry");
    ASSERT_TRUE(retry && retry->visible_in_tree());
    retry->press();
    // Checked without running a frame: the press itself has to save and hand over.
    EXPECT_EQ(entry->state(), State::HANDED_TO_DIALOGUE);
    EXPECT_TRUE(has("met"));
}

TEST_F(Arriving, GoesOnWithAMeetingWhoseEndCouldNotBeSaved) {
    open();
    ASSERT_TRUE(reach(State::HANDED_TO_DIALOGUE));
    disk.fail_at = disk.calls;
    disk.cut = true;
    // Talks the meeting through to its end while nothing can be written.
    for (int line = 0; line < 60 && gameplay->director->is_busy(); ++line) {
        run(0.5f);
        answer();
    }
    ASSERT_FALSE(gameplay->director->is_busy());
    run(20.0f);
    EXPECT_FALSE(gameplay->director->is_busy()) << "the disk is still full";
    EXPECT_FALSE(gameplay->ui->world_hud_available());
    disk.fail_at = -1;
    // Once writing works again, the meeting must come back by itself within six seconds.
    run(6.0f);
    EXPECT_EQ(gameplay->director->current_topic(), "onb_meet");
}

TEST_F(Arriving, LetsThePlayerInWhenNothingCanBeSavedAtAll) {
    open();
    gameplay->session->read_only = true;
    // reach() never presses Retry, so a read-only session must get through without stopping at the
    // failed save.
    ASSERT_TRUE(reach(State::HANDED_TO_DIALOGUE));
    EXPECT_TRUE(crow_shown());
    EXPECT_TRUE(entry->back_turned());
    run(20.0f);
    EXPECT_FALSE(entry->back_turned()) << "the talk goes on as ever";
    EXPECT_EQ(room->find("OpeningBook"), nullptr);
    EXPECT_TRUE(gameplay->ui->world_hud_available()) << "the settings can be reached";
}

TEST_F(Arriving, DevelopersCanSkipTheMeeting) {
    // Set before open(), because the flow must already be past the meeting at the first check.
    DeviceSettings::shared().set_value("onboarding", "skip", true);
    open();
    EXPECT_EQ(entry->state(), State::HANDED_TO_DIALOGUE);
    EXPECT_TRUE(has("onboarding_done"));
    EXPECT_TRUE(gameplay->session->view("dialogue")["seen_topics"].contains("onb_meet"));
}
