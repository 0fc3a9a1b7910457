/*
 * Plays the assembled room and checks how its parts act on each other: preferences, the crow's
 * body and brain, dialogue, pages, sound and saving. Apart from the first test, which needs only a
 * bare tree with a session, the tests build on PlayedRoom and drive it with run(), touches and
 * until(), which waits for a condition. Many conditions are themselves requests, such as
 * prepare_for_dialogue(), repeated until the crow agrees. A talk is started only after that where
 * the crow's pose matters.
 */
#include "features/gameplay/gameplay.h"

#include <gtest/gtest.h>

#include <functional>

#include "core/game_session.h"
#include "core/privacy_consent.h"
#include "core/sound_mix.h"
#include "features/crow/crow_behavior.h"
#include "features/crow/crow_brain.h"
#include "features/crow/neighbours.h"
#include "features/crow_anim/crow_animator.h"
#include "features/talk_scenes/room_director.h"
#include "features/ui/world_ui.h"
#include "platform/canvas/canvas_stage.h"
#include "platform/canvas/label.h"
#include "platform/canvas/slider.h"
#include "platform/device/files.h"
#include "platform/tree/scene_tree.h"
#include "room/inspection.h"
#include "room/navigation_hud.h"
#include "support/faulty_disk.h"
#include "support/played_room.h"
#include "support/profiles.h"

TEST(Gameplay, KeepsPreferencesWithinTheirLimits) {
    SceneTree tree;
    Node& world = tree.root().make<Node>("Room");
    world.make<GameSession>("GameSession");
    auto& gameplay = world.add(std::make_unique<Gameplay>());

    // Numbers out of range are accepted but moved to the limit, so 31 minutes of rest are kept as
    // 30 and 2 minutes of company as 5. A wrong type or an unknown key is refused.
    const struct {
        const char* key;
        Json given, kept;  // null: refused
    } cases[]{
        {"sfx_volume", 1.7, 1.0},          {"crow_volume", "loud", nullptr},
        {"companion_segment_min", 2.0, 5}, {"companion_segment_min", 24.5, 25},
        {"companion_rest_min", 31, 30},    {"companion_count_up", 1, nullptr},
        {"sound_enabled", false, false},   {"favourite_colour", "green", nullptr},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.key);
        // A refused value must leave the old one in place. For an unknown key both reads give the
        // fallback "none", which shows that nothing was stored.
        const Json before = gameplay.preference(c.key, "none");
        EXPECT_EQ(gameplay.set_preference(c.key, c.given), !c.kept.is_null());
        EXPECT_EQ(gameplay.preference(c.key, "none"), c.kept.is_null() ? before : c.kept);
    }
}

class LivedInRoom : public testing::Test, protected PlayedRoom {};

TEST_F(LivedInRoom, ACrowThatLeantCloseStandsAtEaseWhenTheTalkIsOver) {
    know_player();
    run(1.0);
    RoomDirector& talk = *gameplay->director;
    // A small topic made for this test, whose first line brings the crow close. It must be in the
    // content before start_topic() looks for it.
    talk.content->topics.set("tale", Json::parse(R"({"nodes": [
        {"id": "a", "type": "say", "action": "come_close", "text": {"zh": "近一点。"}},
        {"id": "end", "type": "end"}]})")
                                         .value);
    ASSERT_TRUE(until([&] { return gameplay->behavior->prepare_for_dialogue(); }));
    ASSERT_TRUE(talk.start_topic("tale"));
    ASSERT_TRUE(until([&] { return gameplay->animator->current().starts_with("peer_close"); }));
    // Closed from outside once the close pose is seen, so the return to idle has to come from the
    // closing itself.
    talk.close();
    EXPECT_TRUE(until([&] { return gameplay->animator->current() == "idle_still"; }, 3.0));
}

TEST_F(LivedInRoom, ANapWhereItHasJustRestedOnTheCushionEnds) {
    know_player();
    run(1.0);
    CrowBehavior& crow = *gameplay->behavior;
    crow.brain->enabled = true;
    // Puts the crow straight on the cushion, so the nap begins where it has just rested and no
    // walk comes between.
    crow.locomotion->restore_pose(crow.nest->rest_point(), 0.0f);
    ASSERT_TRUE(until([&] { return crow.nest->controls_pose(); }));
    ASSERT_TRUE(until([&] { return crow.nest->prepare_to_leave(); }));
    ASSERT_TRUE(crow.brain->start_activity("nap"));
    ASSERT_TRUE(until([&] { return crow.is_sleeping(); }));
    // The longest nap the configuration allows is the time limit, so a sleep that never ends fails
    // here.
    EXPECT_TRUE(until([&] { return !crow.is_sleeping(); }, crow.config.nap_duration.to));
}

TEST_F(LivedInRoom, SaysOnceThatNothingIsSavedAndOnceThatItWorksAgain) {
    static FaultyDisk disk(1);  // for whoever keeps its files
    open_again();
    know_player();
    const auto& message = *gameplay->ui->find_below<Label>("Message");
    std::vector<std::string> told;
    // Looks at the message after each frame but notes it only when the text differs from the last
    // one noted. A message that stays up for many frames thus counts once.
    after_frame = [&] {
        if (message.visible_in_tree() && (told.empty() || told.back() != message.text()))
            told.push_back(message.text());
    };
    disk.full = true;
    run(200.0);
    EXPECT_EQ(told.size(), 1u);
    disk.full = false;
    run(30.0);
    // The count includes the first message, so exactly one more may have come since the disk had
    // room again.
    EXPECT_EQ(told.size(), 2u);
}

// On a desk nobody ever pauses it.
TEST(NextDay, ARoomThatStayedOpenOvernightHasANewDayForWhoeverTouchesIt) {
    struct Room : PlayedRoom {
        Room() : PlayedRoom({.switches = {"--portrait"}, .frame_s = 0.05}) {
            PrivacyConsent::accept();
            settle_in();
            open_again();
        }
        // Lets the given hours pass with no talk open, checks that the crow does not start one
        // unasked, then touches the room near the top. Returns the topic this led to, or an empty
        // string if there was none.
        std::string said_after(double away_h) {
            gameplay->director->close();
            Clock::advance(3600.0 * away_h);
            run(3.0);
            EXPECT_FALSE(gameplay->director->is_busy()) << "nobody is there";
            tap(tree->content_size() * Vec2{0.5f, 0.1f});
            run(3.0);
            return gameplay->director->current_topic();
        }
        // A void member rather than part of the constructor, because ASSERT_TRUE returns from the
        // function it stands in. Counted from noon, the clock goes to 16:00, then to 4:00 at
        // night, and the last six hours bring it to 10:00 the next day.
        void live() {
            ASSERT_TRUE(until([&] { return gameplay->director->is_busy(); }));
            EXPECT_EQ(said_after(4), "") << "from noon to the afternoon";
            Clock::advance(3600.0 * 12);
            run(1.0);
            // Only the crow falls silent at night; the background has to stay audible.
            EXPECT_EQ(sound_mix::level(gameplay, "crow"), 0.0f) << "somebody may sleep there";
            EXPECT_GT(sound_mix::level(gameplay, "background"), 0.0f);
            EXPECT_NE(said_after(6), "");
            EXPECT_GT(sound_mix::level(gameplay, "crow"), 0.0f);
        }
    };
    Room().live();
}

// A phone's memory wears out by what is written to it.
TEST(QuietRoom, WritesLittle) {
    static FaultyDisk disk(1);  // for whoever keeps its files
    struct Room : PlayedRoom {
        Room() : PlayedRoom({.switches = {}, .frame_s = 0.1}) {
            Json profile = year_old_profile();
            // The old profile takes over the revision of the running session, so that it is
            // committed on top of the current state.
            profile.set("revision", gameplay->session->snapshot()["revision"]);
            EXPECT_TRUE(gameplay->session->commit_snapshot(profile));
            know_player();
            open_again();
            run(60.0);
        }
        using PlayedRoom::run;
    } room;
    // Counting starts after the first minute, so opening and settling in are left out.
    disk.written = 0;
    room.run(600.0);
    // Ten minutes times six make an hour, so the limit of 12 MB is reached at 2 MB written in the
    // measured time.
    EXPECT_LT(static_cast<double>(disk.written) * 6 / 1e6, 12.0) << "MB an hour";
}

TEST_F(LivedInRoom, ACrowThatSitsHasItsWord) {
    know_player();
    run(1.0);
    bool said = false;
    gameplay->director->line_spoken.connect([&](const std::string&, bool) { said = true; });
    // Seats the crow, sets off the given occasion and waits up to four seconds for a spoken line.
    const auto speaks_up = [&](const std::function<void()>& about) {
        run(5.0);
        EXPECT_TRUE(until([&] { return gameplay->behavior->prepare_for_dialogue(); }));
        gameplay->animator->play("sit_idle");
        // Cleared only now, so a line spoken during the preparation does not count as the answer.
        said = false;
        about();
        return until([&] { return said; }, 4.0);
    };
    EXPECT_TRUE(speaks_up([&] { gameplay->inspection->activate("lamp", true); }));
    EXPECT_EQ(gameplay->animator->playing().pose, CrowClip::Pose::SITS) << "a word in passing";
    EXPECT_TRUE(speaks_up([&] { gameplay->companion_from_star("study"); }));
    // Speaking is not enough for the companion: the focus itself must begin afterwards.
    EXPECT_TRUE(until([&] { return gameplay->in_focus(); }, 5.0));
}

TEST_F(LivedInRoom, NoPageCoversACrowThatSpeaks) {
    know_player();
    run(1.0);
    ASSERT_TRUE(until([&] { return gameplay->behavior->prepare_for_dialogue(); }));
    ASSERT_TRUE(gameplay->director->start_topic("chat_hub"));
    run(0.5);
    gameplay->ui->open_panel("shop");
    // A real conversation keeps the page shut, and the button's turning is the visible sign of the
    // refusal.
    EXPECT_EQ(gameplay->ui->page, "");
    const Button& button = *gameplay->ui->buttons.at("shop");
    EXPECT_TRUE(until([&] { return button.rotation() != 0.0f; }, 0.2)) << "it says no";
    gameplay->director->close();
    run(0.5);
    ASSERT_TRUE(gameplay->director->start_topic("focus_early"));
    run(0.5);
    // Makes sure the muttered topic is still running, or the last check would pass without the
    // page having ended it.
    ASSERT_TRUE(gameplay->director->is_busy());
    gameplay->ui->open_panel("shop");
    EXPECT_EQ(gameplay->ui->page, "shop") << "it only mutters";
    EXPECT_FALSE(gameplay->director->is_busy());
}

TEST_F(LivedInRoom, AVolumeIsKeptAsSoonAsTheFingerLetsGo) {
    gameplay->ui->open_panel("settings");
    run(0.5);
    gameplay->ui->buttons["settings_sound"]->press();
    run(0.5);
    // The layout must be settled before the slider's place on the screen is read, or the touch
    // could miss it.
    CanvasStage::of(tree->root())->settle();
    const auto* slider = gameplay->ui->sheet().find_below<Slider>("Volume_crow_volume");
    for (const bool down : {true, false})
        touch(slider->screen_rect().center(), down);
    // No run() comes between the release and the kill, so the value must be saved by the release
    // and not by a later save.
    open_again(End::KILLED);
    // The middle of the slider means about 0.5. The fallback of 1.0 lies well outside the
    // tolerance, so a lost value cannot pass.
    EXPECT_NEAR(gameplay->preference("crow_volume", 1.0).to_real(), 0.5, 0.11);
}

TEST_F(LivedInRoom, AFrameInViewLeadsToItsPhotos) {
    know_player();
    run(1.0);
    gameplay->inspection->activate("poster_frame_01", true);
    run(1.0);
    const Button& primary = *room->find<NavigationHud>("NavigationHUD")->primary;
    // Checked first, so that a hidden or disabled button is told apart from a tap that leads
    // nowhere.
    ASSERT_TRUE(primary.visible_in_tree() && !primary.disabled());
    tap(primary.screen_rect().center());
    EXPECT_TRUE(until([&] { return gameplay->ui->page == "collection"; }, 2.0));
}
