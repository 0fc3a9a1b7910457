// A quiet hour in the real room.

#include <cstdio>
#include <set>

#include "core/device_settings.h"
#include "core/game_session.h"
#include "features/audio/ambience_audio.h"
#include "features/companionship/focus_timers.h"
#include "features/companionship/quiet_hour_test.h"
#include "features/companionship/study_activity.h"
#include "features/crow/crow_behavior.h"
#include "features/crow/crow_brain.h"
#include "features/crow_anim/crow_animator.h"
#include "features/play/play_together.h"
#include "features/play/together_breathe.h"
#include "features/sparkle/stone_sounds.h"
#include "features/talk_scenes/room_director.h"
#include "features/touch/world_interactions.h"
#include "features/ui/world_ui.h"
#include "platform/base/log.h"
#include "platform/canvas/label.h"
#include "platform/device/device.h"
#include "platform/space/camera.h"
#include "platform/space/picture_taker.h"
#include "platform/space/space_node.h"
#include "room/camera_rig.h"
#include "room/inspection.h"
#include "support/typing.h"

// DIARY=1 tells what it does; MODE=relax looks at the other kind of company.
TEST_F(QuietHourTest, TheCrowWorksAndIsQuiet) {
    // The hook below writes into this vector by reference, so the hook has to be removed before
    // the test returns. That is why remove_log_hook stands ahead of the early return for MODE.
    std::vector<std::string> complaints;
    const int hook = add_log_hook([&](const LogEntry& entry) {
        if (entry.kind != LogKind::info)
            complaints.push_back(entry.text);
    });
    const char* mode = std::getenv("MODE");
    begin(mode ? mode : "study");
    EXPECT_FALSE(gameplay->director->can_remark());
    const StudyActivity& study = *session->study_activity;
    std::vector<std::string> stations;
    std::set<std::string> clips;
    std::string clip;
    int moving = 0;
    // 50 minutes in steps of 0.1 s make 30000 rounds, which is why the clock is expected near 50.0
    // at the end.
    constexpr int FRAMES = 50 * 60 * 10;
    for (int frame = 0; frame < FRAMES; ++frame) {
        run(0.1);
        // Only a change is noted, so a long stay counts once, while a return to an earlier station
        // is a new entry. The bounds of 3 to 6 further down therefore count stays, not different
        // places.
        if (stations.empty() || stations.back() != study.station_id())
            stations.push_back(study.station_id());
        if (clip != crow->animator->current()) {
            clip = crow->animator->current();
            clips.insert(clip);
            if (std::getenv("DIARY"))
                std::printf("%5.1f %-18s %s\n", session->time().minutes(),
                            study.station_id().c_str(), clip.c_str());
        }
        moving += crow->is_moving() ? 1 : 0;
    }
    remove_log_hook(hook);
    // The macro evaluates what is streamed only when the check fails, so front() is not reached on
    // an empty vector.
    EXPECT_TRUE(complaints.empty()) << complaints.front();
    // The numbers below describe a study hour. With MODE set, only the log and the silence of the
    // director are checked.
    if (mode)
        return;
    EXPECT_EQ(stations.front(), "study.book");
    EXPECT_GE(stations.size(), 3u);
    EXPECT_LE(stations.size(), 6u) << "it would draw the eye";
    EXPECT_GT(clips.size(), 10u);
    // The limit is 600 samples of 0.1 s, so it may be on the move for less than one minute of the
    // fifty.
    EXPECT_LT(moving, FRAMES / 50);
    EXPECT_NEAR(session->time().minutes(), 50.0, 0.5);
}

// Pushes the activity on once a second for five minutes. Since only changes are listed, a second
// visit to a station would be a duplicate, and the set built from the list would come out smaller
// than the list.
TEST_F(QuietHourTest, ItDoesNotGoToAndFroBetweenTwoPlaces) {
    begin("study");
    StudyActivity& study = *session->study_activity;
    std::vector<std::string> places{study.station_id()};
    for (int second = 0; second < 5 * 60; ++second) {
        study.move_on();  // it has hardly sat down
        run(1);
        if (places.back() != study.station_id())
            places.push_back(study.station_id());
    }
    EXPECT_GE(places.size(), 3u);
    EXPECT_EQ(std::set(places.begin(), places.end()).size(), places.size()) << "it comes back";
}

// Takes one sample a second over 50 minutes. Of these 3000, fewer than 300 may find beak_aside()
// above 100, so a short turn away is allowed but a lasting one is not.
TEST_F(QuietHourTest, RestingItLooksRoundAndFindsOtherPlaces) {
    begin("relax");
    std::set<std::string> places;
    int backs = 0;
    constexpr int SECONDS = 50 * 60;
    for (int second = 0; second < SECONDS; ++second) {
        run(1);
        places.insert(session->study_activity->station_id());
        backs += beak_aside() > 100.0f;
    }
    EXPECT_GE(places.size(), 3u);
    EXPECT_LT(backs, SECONDS / 10) << "the player wants to see its face";
}

TEST_F(QuietHourTest, InItsBedItReadsWithItsFaceToThePlayer) {
    // Once upright and once on its side, because the shape of the screen may change the view and
    // with it what counts as facing the player.
    for (const Vec2 screen : {Vec2{900, 1950}, Vec2{1950, 900}}) {
        SCOPED_TRACE(screen.x);
        tree->resize(screen, screen);
        begin("study");
        StudyActivity& study = *session->study_activity;
        ASSERT_TRUE(study.take("study.cushion"));
        study.go();
        // The sampling must not begin before it sits and reads; the walk to the cushion would
        // otherwise spoil the average.
        ASSERT_TRUE(until([&] { return crow->animator->current() == "read_sit"; }, 60.0));
        int backs = 0;
        float aside = 0.0f;
        constexpr int SECONDS = 120;
        for (int second = 0; second < SECONDS; ++second) {
            run(1);
            // Adding a 120th of each of the 120 samples gives the mean directly. The count beside
            // it catches what a mean can hide: at most 5 samples may lie above 100.
            aside += beak_aside() / SECONDS;
            backs += beak_aside() > 100.0f;
        }
        EXPECT_LT(aside, 75.0f);
        EXPECT_LT(backs, SECONDS / 20);
        session->finish("user");
        // The next round resizes the tree and begins again, so it waits until the crow has let go
        // of its STAGED claim.
        ASSERT_TRUE(until([&] { return !crow->claimed_kind(CrowClaims::Kind::STAGED); }, 60.0));
    }
}

TEST_F(QuietHourTest, AtTheWindowBackAsksAsElsewhere) {
    know_player();
    begin("relax");
    ASSERT_TRUE(until([&] { return crow->seated(); }, 10.0));
    // The back key must open a talk and leave the hour running: the director gets busy while the
    // mode stays as it was.
    press_key(*tree, Key::back);
    EXPECT_TRUE(gameplay->director->is_busy());
    EXPECT_EQ(session->mode(), "relax");
}

TEST_F(QuietHourTest, AKilledAppTakesItUpAgain) {
    gameplay->session->commit_sections(
        {{"events", Json::object({{"met", Json::object({{"at", 1}})}})}});
    begin("study");
    run(17 * 60);
    kill_and_open();
    run(20);
    EXPECT_EQ(session->mode(), "study");
    // 17 minutes and the 20 s after reopening make at most 17.33, so the upper bound shows that no
    // time is invented. The lower one leaves room for what had not been stored when the app was
    // killed.
    EXPECT_GT(session->time().minutes(), 16.0);
    EXPECT_LT(session->time().minutes(), 17.6);

    // Moves the time in the stored record back by 3600 s, as if the app had been closed an hour
    // longer. The kill follows with no frame between, so the running session gets no turn to store
    // a newer record over it.
    Json long_ago = DeviceSettings::shared().get_value("focus", "running");
    long_ago.set("at", long_ago["at"].to_real() - 3600.0);
    DeviceSettings::shared().set_value("focus", "running", long_ago);
    kill_and_open();
    run(20);
    EXPECT_EQ(session->mode(), "") << "that hour is over";
}

TEST_F(QuietHourTest, KilledInItsFirstAndItsLastSecondItStillComesToItsEnd) {
    know_player();
    // A changed copy of the first timer: 5 minutes counting down, so its end lies at 300 s. It is
    // killed right after the start, then past 299 s, then once more after its end.
    FocusTimer timer = focus_timers::all().front();
    timer.how = FocusTimer::How::COUNTDOWN;
    timer.focus_min = 5;
    focus_timers::put(timer);
    ASSERT_TRUE(focus_timers::start(*gameplay, timer));
    ASSERT_TRUE(until([&] { return session->context().active; }, 30.0));
    kill_and_open();
    ASSERT_TRUE(until([&] { return session->context().active; }, 30.0));
    EXPECT_LT(session->time().elapsed_s(), 1.0);
    ASSERT_TRUE(until([&] { return session->time().elapsed_s() > 299.0; }, 310.0));
    kill_and_open();
    ASSERT_TRUE(until([&] { return session->context().active; }, 30.0));
    // Killed just past 299 s, it may fall back by a minute to about 239; 235 leaves a little
    // slack. From there at most 65 s remain, which fits into the 70 s waited for the end.
    EXPECT_GT(session->time().elapsed_s(), 235.0) << "a minute is lost at most";
    ASSERT_TRUE(until([&] { return !ends.empty(); }, 70.0));
    EXPECT_EQ(ends.back(), "study done");
    // An hour that ran to its end must leave no record behind that a new start would take up.
    kill_and_open();
    run(20);
    EXPECT_EQ(session->mode(), "") << "it does not come back";
}

TEST_F(QuietHourTest, StudyAfterANapTakesNothingOfItsCountdown) {
    know_player();
    ASSERT_TRUE(focus_timers::start(*gameplay, focus_timers::find("rest")));
    ASSERT_TRUE(until([&] { return !ends.empty(); }, 16 * 60.0));
    EXPECT_EQ(ends.back(), "relax done");
    run(10);
    // Closes what the crow may be saying about the end of the nap, so that the study hour starts
    // from a quiet room.
    gameplay->director->close();
    run(1);
    begin("study");
    // The plan of the finished rest timer must not leak into an hour begun without a timer: it
    // counts up.
    EXPECT_TRUE(session->plan().count_up);
    session->finish();
    run(10);

    // Who has a timer for it gets that one again.
    ASSERT_TRUE(focus_timers::start(*gameplay, focus_timers::find("write")));
    ASSERT_TRUE(until([&] { return session->context().active; }, 30.0));
    // Started while the other timer still runs, without a finish between them; the rest timer has
    // to take over by itself.
    ASSERT_TRUE(focus_timers::start(*gameplay, focus_timers::find("rest")));
    ASSERT_TRUE(until([&] { return session->mode() == "relax"; }, 30.0));
    begin("study");
    // This time a study timer was used before, so begin() brings its plan back: a countdown of 50
    // * 60 = 3000 s in place of counting up.
    EXPECT_FALSE(session->plan().count_up);
    EXPECT_EQ(session->plan().segment_s, 50 * 60.0);
}

TEST_F(QuietHourTest, AFingerEndsItOnTheWordsAndOnTheShutterBelowThem) {
    // Registers itself on construction and clears the registration on destruction. An ASSERT that
    // leaves the test early therefore leaves no pointer to a dead local behind.
    struct Counter final : PictureTaker {
        Counter() { use_picture_taker(this); }
        ~Counter() override { use_picture_taker(nullptr); }
        Image take(SceneTree&) override { return Image(4, 4); }
        Image take_world(SceneTree&) override { return ++pictures, Image(4, 4); }
        [[nodiscard]] Facts facts(SceneTree&) const override { return {}; }
        int pictures = 0;
    } taker;
    know_player();
    begin("study");
    run(1);
    // One finger down, held, lifted, then a second for the room to react to the release.
    const auto hold = [&](Vec2 at, double seconds) {
        touch(at, true);
        run(seconds);
        touch(at, false);
        run(1);
    };
    const Vec2 shutter = gameplay->ui->buttons["free_shutter"]->screen_rect().center();
    // The same spot has two meanings, told apart by time: 0.2 s takes a picture, 2 s ends the
    // hour. The 1.2 s between them must do neither, which the mode and the unchanged count show
    // further down.
    hold(shutter, 0.2);
    EXPECT_EQ(taker.pictures, 1);
    hold(shutter, 1.2);
    // Two fingers for 2 s are as long as the hold that ends it, yet the hour must go on, since a
    // second finger makes it another gesture.
    touch(shutter, true, 0);
    touch(shutter - Vec2{300, 300}, true, 1);
    run(2);
    touch(shutter - Vec2{300, 300}, false, 1);
    touch(shutter, false, 0);
    EXPECT_EQ(session->mode(), "study");
    hold(shutter, 2);
    EXPECT_EQ(session->mode(), "");
    EXPECT_EQ(taker.pictures, 1) << "those fingers had come to end it";

    begin("study");
    run(1);
    const Vec2 words =
        gameplay->ui->hud->find("Hold")->find<Label>("Words")->screen_rect().center();
    // Puts the crow before the words again after each frame, so that its own movement cannot carry
    // it out of the way during the hold. The check on target_at proves that it really is what lies
    // under the finger.
    after_frame = [&] {
        const Camera& eye = *gameplay->inspection->rig().camera;
        crow->anchor->set_global_position(eye.at_depth(words, 0.5f) - UP * 0.1f);
    };
    run(0.2);
    ASSERT_EQ(gameplay->inspection->target_at(words), "crow");
    hold(words, 2);
    EXPECT_EQ(session->mode(), "") << "whoever flies before them";
    // The function refers to the local words, so it must be gone before the test returns.
    after_frame = {};
}

TEST_F(QuietHourTest, TheSoundsOfATimerEndWithItAndThePlayersOwnComeBack) {
    using enum AmbienceAudio::MixState;
    know_player();
    // Looked up on each call and not kept, because kill_and_open() builds the room anew and an old
    // pointer would not outlive that.
    const auto air = [this] { return gameplay->find<AmbienceAudio>("AmbienceAudio"); };
    const auto expect = [&](const char* when, const char* layer, AmbienceAudio::MixState state,
                            float value) {
        EXPECT_EQ(air()->mix_state(layer), state) << layer << ' ' << when;
        EXPECT_FLOAT_EQ(air()->mix_value(layer), value) << layer << ' ' << when;
    };
    FocusTimer timer = focus_timers::find("write");
    timer.mix = {{"rain", 0.7}, {"wind", 0.4}, {"room", 0.9}};
    ASSERT_TRUE(focus_timers::put(timer));
    const auto write = [&] {
        ASSERT_TRUE(focus_timers::start(*gameplay, timer));
        ASSERT_TRUE(until([&] { return session->context().active; }, 30.0));
        expect("in the hour", "rain", HELD, 0.7f);
    };
    // This is the player's own mix, which the timer covers for a while: rain at 0.5 and pinned. It
    // has to survive a kill, a second timer and an abandoned hour.
    air()->set_mix("rain", 0.5f);
    air()->pin_mix("rain", true);
    write();
    // Pinning during the hour changes the state and keeps the timer's value, so wind is expected
    // as PINNED at 0.4 after the kill.
    air()->pin_mix("wind", true);
    kill_and_open();
    ASSERT_TRUE(until([&] { return session->context().active; }, 30.0));
    expect("after a kill", "rain", HELD, 0.7f);
    expect("after a kill", "wind", PINNED, 0.4f);
    session->finish("switch");
    // Starting again straight after the switch must not take the timer's rain of 0.7 for the
    // player's own; otherwise 0.7 would come back at the end in place of 0.5.
    write();  // the next one at once
    // A layer that the player moves during the hour belongs to the player from then on. So wind
    // stays at 0.8 afterwards, while rain goes back to 0.5 and the untouched room layer follows
    // its automatic value again.
    air()->set_mix("wind", 0.8f);
    session->finish();
    expect("afterwards", "rain", PINNED, 0.5f);
    expect("afterwards", "wind", HELD, 0.8f);
    expect("afterwards", "room", FOLLOW, air()->auto_value("room"));

    run(10);
    write();
    // An hour away is too long for the timer to go on, so there is no finish to put the mix back.
    // Opening the app has to do it.
    open_again(End::KILLED, 3600.0);
    expect("after an hour that nobody came back to", "rain", PINNED, 0.5f);
}

TEST_F(QuietHourTest, GoesOnBeforeTheCrowTellsWhatIsNew) {
    know_player();
    gameplay->start_arrival();
    // Shows first that there is news to tell. Without this, the silent arrival further down would
    // prove nothing.
    ASSERT_TRUE(gameplay->director->is_busy()) << "it has something to tell";
    gameplay->director->close();
    begin("study");
    run(120);
    kill_and_open();
    gameplay->start_arrival();
    run(20);
    EXPECT_FALSE(gameplay->director->is_busy());
    EXPECT_EQ(session->mode(), "study");
    // The news is only put off: once the hour ends, the director takes it up.
    gameplay->end_companion();
    EXPECT_TRUE(until([&] { return gameplay->director->is_busy(); }, 30.0));
}

TEST_F(QuietHourTest, CountsOnlyWhileTheAppIsInFront) {
    begin("study");
    const double before = session->time().elapsed_s();
    tree->notify(Notice::paused);
    run(60);
    tree->notify(Notice::resumed);
    // Compared exactly, since a paused app must not add even a fraction of a second.
    EXPECT_EQ(session->time().elapsed_s(), before);
    tree->frame(500.0);  // the machine slept
    // One frame of 500 s counts as a single second, so a long gap between frames cannot use up the
    // hour.
    EXPECT_NEAR(session->time().elapsed_s(), before + 1.0, 0.01);
    for (int i = 0; i < 100; ++i)
        tree->frame(0.3);  // a slow phone
    // The limit must not hurt slow devices: 100 frames of 0.3 s count in full, and 30 s with the
    // one from before make 31.
    EXPECT_NEAR(session->time().elapsed_s(), before + 31.0, 0.01);

    tree->notify(Notice::paused);
    // Unlike the short pause above, nine hours away end the session on return.
    Clock::advance(9 * 3600.0);
    tree->notify(Notice::resumed);
    EXPECT_EQ(session->mode(), "") << "nobody wakes to last night's timer";
}

TEST_F(QuietHourTest, LetsThePhoneSleepOnceTheRoomIsLeft) {
    begin("study");
    EXPECT_TRUE(device().kept_awake());
    // Takes the room down without finishing the hour. The destruction itself has to release the
    // screen, and from here on only device() may be asked, as the session went with the tree.
    tree.reset();
    EXPECT_FALSE(device().kept_awake());
}

// TEST_F builds its fixture without arguments, so another value for the base needs a class of its
// own.
struct LongQuietHour : QuietHourTest {
    LongQuietHour() : QuietHourTest(0.5) {}
};

TEST_F(LongQuietHour, LetsThePhoneSleepOnceThePlayerHasLongDone) {
    begin("study");
    run(3 * 3600);
    EXPECT_TRUE(device().kept_awake()) << "a long exam";
    // Without a touch the screen is held for at least 3 hours and let go by 3.5. The hour was not
    // finished, and one touch is enough to hold the screen again.
    run(1800);
    EXPECT_FALSE(device().kept_awake());
    InputEvent touch{.position = {10, 10}};
    touch.pressed = true;
    tree->dispatch(touch);
    run(1);
    EXPECT_TRUE(device().kept_awake());
}

TEST_F(QuietHourTest, TheOtherKindEndsItOrIsChangedTo) {
    begin("study");
    run(60);
    // change_mode() turns the running hour into the other kind: nothing is reported as ended and
    // the clock keeps its count. request() for another kind, further down, ends the old hour with
    // "switch" and starts a new clock.
    EXPECT_TRUE(session->change_mode("relax"));
    run(60);
    EXPECT_TRUE(ends.empty());
    EXPECT_NEAR(session->time().elapsed_s(), 120.0, 15.0) << "the time goes on";
    // An unknown kind is refused, while asking for the one that runs is accepted and changes
    // nothing.
    EXPECT_FALSE(session->request("sleep"));
    EXPECT_TRUE(session->request("relax"));
    EXPECT_TRUE(ends.empty()) << "it runs already";

    EXPECT_TRUE(session->request("study"));
    EXPECT_EQ(ends, std::vector<std::string>{"relax switch"});
    run(20);
    EXPECT_EQ(session->mode(), "study");
    EXPECT_LT(session->time().elapsed_s(), 21.0);
    session->finish();
    // Entries in ends are the mode and the reason. finish() without an argument gives "user".
    EXPECT_EQ(ends.back(), "study user");
    EXPECT_TRUE(crow->companion_mode.empty());
}

TEST_F(QuietHourTest, FindsAnotherPlaceWhenItsOwnIsTakenAway) {
    begin("study");
    run(30);
    StudyActivity& study = *session->study_activity;
    ASSERT_TRUE(study.take("study.sip"));
    study.go();
    run(20);
    ASSERT_EQ(study.station_id(), "study.sip");
    // Hides the coaster while the crow is using it. The activity must choose another station and
    // settle there, hence LOOP, and must not end the hour.
    room->find("cup_coaster_01")->set_visible(false);
    run(30);
    EXPECT_EQ(session->mode(), "study");
    EXPECT_EQ(study.phase(), StudyActivity::Phase::LOOP);
    const Vec3 cup = room->find<SpaceNode>("cup_coaster_01")->global_position();
    EXPECT_GT(distance(crow->position(), cup), 0.2f);
}

TEST_F(QuietHourTest, ReadsOnACushionThatItBringsAndCarriesHome) {
    begin("study");
    run(30);
    StudyActivity& study = *session->study_activity;
    const auto& cushion = *room->find_below<SpaceNode>("cushion_nest_01");
    // The seat is part of the cushion and moves with it, so it is asked for its position anew each
    // time; home is a copy taken before anything moves.
    const auto& seat = *cushion.find<SpaceNode>("CrowSpot");
    const Vec3 home = cushion.global_position();
    const float desk = crow->position().y;
    ASSERT_TRUE(study.take("study.cushion"));
    study.go();
    run(60);
    EXPECT_TRUE(crow->animator->current().starts_with("read_sit")) << crow->animator->current();
    EXPECT_GT(distance(cushion.global_position(), home), 0.05f);
    EXPECT_LT(distance(crow->position(), seat.global_position()), 0.02f) << "it sits on top";
    session->finish();
    run(30);
    EXPECT_LT(distance(cushion.global_position(), home), 0.001f);

    // However far it had come, nothing is left in the air.
    for (const double seconds : {3.0, 6.0, 7.0, 8.0, 9.5, 12.0, 16.0}) {
        SCOPED_TRACE(seconds);
        begin("study");
        run(30);
        ASSERT_TRUE(study.take("study.cushion"));
        study.go();
        // Breaks off at different moments between 3 and 16 s after it set out, so that the end can
        // come in different stages of fetching and sitting down.
        run(seconds);
        crow->brain->enabled = false;  // or it goes somewhere else by itself
        session->finish();
        run(25);
        crow->brain->enabled = true;
        EXPECT_LT(distance(cushion.global_position(), home), 0.001f);
        // Chooses the height at which it should stand. Within 0.02 of the seat that is the top of
        // the cushion, otherwise the desk as measured at the start. In the beanbag neither height
        // applies, so the animation alone decides.
        const bool on_cushion = distance(crow->position(), seat.global_position()) < 0.02f;
        const float ground = on_cushion ? seat.global_position().y : desk;
        const bool in_beanbag = crow->animator->current().starts_with("beanbag_");
        EXPECT_TRUE(in_beanbag || std::abs(crow->position().y - ground) < 0.02f);
    }
}

TEST_F(QuietHourTest, BeginsWithABreathWhenATalkAsksForIt) {
    EXPECT_TRUE(gameplay->request_companion("study", true));
    run(20);
    TogetherBreathe& breath = *gameplay->find<PlayTogether>(PlayTogether::NODE)->breathe;
    EXPECT_TRUE(breath.running() && breath.for_focus());
    EXPECT_EQ(session->mode(), "");
    // Stopping the breath early does not cancel the request: the hour waits behind it and begins
    // afterwards.
    breath.stop();
    run(20);
    EXPECT_EQ(session->mode(), "study");
}

TEST_F(QuietHourTest, TheVeryFirstOneBeginsAfterTwoBreaths) {
    // Here nobody stops the breath. After 15 s it is still running, and the hour must follow by
    // itself within 20 more.
    EXPECT_TRUE(session->request_first("study"));
    run(15);
    const TogetherBreathe& breath = *gameplay->find<PlayTogether>(PlayTogether::NODE)->breathe;
    EXPECT_TRUE(breath.running());
    EXPECT_TRUE(until([&] { return session->mode() == "study"; }, 20.0));
}

TEST_F(QuietHourTest, WhoLetsGoTooEarlyIsNotToldToEndFirst) {
    know_player();
    begin("study");
    run(5);
    const auto& message = *gameplay->ui->find_below<Panel>("Toast");
    const auto& how_to_end = *gameplay->ui->find_below<Control>("Hold")->find<Label>("Words");
    for (const double held_s : {0.1, 1.2}) {
        touch(point_of("snow_globe"), true);
        run(held_s);
        touch(point_of("snow_globe"), false);
        // Only the touch of 0.1 s brings up the message. After 1.2 s the player was evidently
        // holding to end the hour, and a hint to end it first would be out of place.
        EXPECT_EQ(until([&] { return message.visible_in_tree(); }, 2.0), held_s < 1.0) << held_s;
        run(0.5);
        // The message must not cover the words that tell how to end the hour.
        EXPECT_FALSE(message.screen_rect().overlaps(how_to_end.screen_rect()));
        run(5);
    }
    EXPECT_EQ(session->mode(), "study");
}

TEST_F(QuietHourTest, TheCrowStepsAsideForTheSoundsUntilTheyClose) {
    know_player();
    begin("study");
    CameraRig& rig = gameplay->inspection->rig();
    rig.pan_screen({120.0f, 0.0f});  // the player's own view must come back, too
    run(5);
    const auto middle = [&] { return on_screen(crow->position() + UP * 0.1f).x; };
    // Taken after the pan and 5 s to settle, so that closing the sounds is measured against the
    // player's own view and not the default one.
    const Vec3 eye = rig.camera->global_position();
    const auto open = [&] {
        tap(gameplay->ui->find_below<Button>("CompanionTimer")->screen_rect().center());
        run(0.5);
        tap(gameplay->ui->find_below<Button>("Sound")->screen_rect().center());
        run(3);
        const Rect rows = gameplay->ui->find_below<Control>("FocusSoundMix")->screen_rect();
        // To the right of the rows, but not past nine tenths of the width, so that it is still
        // well in the picture.
        EXPECT_GT(middle(), rows.end().x) << "it stands beside them";
        EXPECT_LT(middle(), 0.9f * tree->content_size().x);
    };
    const auto as_found = [&] { return distance(rig.camera->global_position(), eye) < 0.01f; };
    open();
    press_key(*tree, Key::back);
    EXPECT_TRUE(until(as_found, 3.0));

    open();
    // A pause and two turns while the sounds are open. The view to return to must outlast them and
    // not be replaced by the one moved aside.
    tree->notify(Notice::paused);
    tree->notify(Notice::resumed);
    run(1);
    tree->resize({1950, 900}, {1950, 900});
    run(3);
    tree->resize({900, 1950}, {900, 1950});
    run(3);
    press_key(*tree, Key::back);
    EXPECT_TRUE(until(as_found, 3.0)) << "after a call and a turned phone";
}

TEST_F(QuietHourTest, TheTimeMayEndInATalkOrUnderAPage) {
    FocusTimer timer = focus_timers::all().front();
    timer.how = FocusTimer::How::COUNTDOWN;
    timer.focus_min = 10;
    focus_timers::put(timer);
    for (const bool page : {false, true}) {
        SCOPED_TRACE(page ? "page" : "talk");
        ASSERT_TRUE(focus_timers::start(*gameplay, timer));
        ASSERT_TRUE(until([&] { return session->context().active; }, 30.0));
        // Stops 3 s before the end at 600 s, so that the talk or the page is open when the time
        // runs out.
        ASSERT_TRUE(until([&] { return session->time().elapsed_s() > 597.0; }, 600.0));
        if (page)
            gameplay->ui->open_panel("record");
        else
            ASSERT_TRUE(gameplay->director->start_topic("chat_hub"));
        const std::size_t before = ends.size();
        ASSERT_TRUE(until([&] { return ends.size() > before; }, 5.0));
        run(5);
        // In the first round the director is busy with the talk opened above; in the second it has
        // to wait for the page to close.
        EXPECT_EQ(gameplay->director->is_busy(), !page) << "nobody speaks into a page";
        if (page)
            gameplay->ui->close_panel();
        else
            gameplay->director->close();
        run(1);
        // The two rounds are mirrored: after a page the report comes now, after a talk no second
        // one is started.
        EXPECT_EQ(gameplay->director->is_busy(), page) << "now it tells how the hour was";
        gameplay->director->close();
        run(10);
        EXPECT_TRUE(gameplay->companion_session->can_request());
    }
}

TEST_F(QuietHourTest, ABellTellsThatWorkAndRestTakeTurns) {
    struct Bell final : Node, StoneSounds {
        void on_received(int) override {}
        void on_condense() override {}
        void on_full() override {}
        void on_stone_start() override {}
        void on_stone_skip() override {}
        void on_stone_bell() override {}
        void on_magic(float) override {}
        void on_focus_start() override {}
        void on_focus_end() override { ++rings; }
        int rings = 0;
    };
    auto& bell = gameplay->make<Bell>("Bell");
    // The group is how the sounds reach this node; without joining it the count would stay at 0.
    bell.join_group("stone_audio");
    FocusTimer timer = focus_timers::all().front();
    timer.focus_min = 5;
    timer.rest_min = 1;
    ASSERT_TRUE(focus_timers::start(*gameplay, timer));
    ASSERT_TRUE(until([&] { return session->time().elapsed_s() > 301.0; }, 340.0));
    // Work ends at 300 s and rings once. The minute of rest ends at 360, so the further 60 s take
    // the clock past it and bring the second ring: both changes use the same sound.
    EXPECT_EQ(bell.rings, 1);
    run(60);
    EXPECT_EQ(bell.rings, 2);
}

// Its view has no clock.
TEST_F(QuietHourTest, ACountdownBesideTheCrowTellsItsEnd) {
    FocusTimer timer = focus_timers::all().front();
    timer.how = FocusTimer::How::COUNTDOWN;
    timer.focus_min = 5;
    focus_timers::put(timer);
    ASSERT_TRUE(focus_timers::start(*gameplay, timer));
    ASSERT_TRUE(until([&] { return session->context().phase == Phase::ACTIVE; }, 30.0));
    // Changes to the view that follows the crow, so the end has to be told by a message.
    gameplay->interactions->camera->start_follow();
    ASSERT_TRUE(until([&] { return !ends.empty(); }, 310.0));
    EXPECT_EQ(ends.back(), timer.mode + " done");
    const auto* message = gameplay->ui->find_below<Label>("Message");
    EXPECT_TRUE(until([&] { return message->visible_in_tree(); }, 3.0));
    EXPECT_EQ(message->text(), "时间到了。");
}

TEST_F(QuietHourTest, GetsUpToSayThatTheTimeIsOverAndSitsDownAgain) {
    know_player();
    (void)gameplay->set_preference("companion_count_up", false);
    (void)gameplay->set_preference("companion_segment_min", 5);
    int words = 0;
    gameplay->animator->talk_pulsed.connect([&] { ++words; });
    for (const char* place : {"relax.window", "relax.nest", "relax.sleep"}) {
        SCOPED_TRACE(place);
        begin("relax");
        ASSERT_TRUE(session->study_activity->take(place));
        session->study_activity->go();
        ASSERT_TRUE(until([&] { return session->time().elapsed_s() > 299.0; }, 310.0));
        // One second before the end it must still be sitting. Getting up, speaking and sitting
        // down again are then awaited in this order, each with its own limit.
        EXPECT_TRUE(crow->seated());
        EXPECT_TRUE(until([&] { return !crow->seated(); }, 8.0));
        words = 0;  // what it murmured before does not count
        EXPECT_TRUE(until([&] { return words > 0; }, 5.0));
        EXPECT_TRUE(until([&] { return crow->seated(); }, 15.0)) << crow->animator->current();
        session->finish();
        run(20);
    }
}

TEST_F(QuietHourTest, TheCrowDoesNotLeaveAsSoonAsItIsOver) {
    know_player();
    begin("study");
    run(1800.0);  // by now it would like to be elsewhere
    session->finish();
    // The place is noted only after these 6 s, since the step back belongs to the ending and would
    // otherwise count as leaving. For the next 45 s it may drift by less than 0.2.
    run(6.0);  // a step back from its book
    const Vec3 here = crow->position();
    run(45.0);
    EXPECT_LT(distance(crow->position(), here), 0.2f);
}
