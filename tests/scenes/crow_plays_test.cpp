/*
 * Plays with the crow in the living room by touches, keys and passing frames, and checks what it
 * does and what it gives back. Games begin through the hub, clapping and shared breathing through
 * their own objects; the tests then run frames until a phase, a signal or a time limit. All of
 * them share the crow, the camera and the world's input, so several tests look at who holds these
 * after the end. The toy tests send a toy's own signals and follow the phase and target of the
 * watcher that leads the crow there.
 */
#include "core/game_session.h"
#include "core/input_coordinator.h"
#include "features/crow/crow_behavior.h"
#include "features/crow/crow_brain.h"
#include "features/crow/crow_spot.h"
#include "features/crow_anim/crow_animator.h"
#include "features/play/breathe_game.h"
#include "features/play/light_chase.h"
#include "features/play/play_hub.h"
#include "features/play/play_together.h"
#include "features/play/play_toys.h"
#include "features/play/together_breathe.h"
#include "features/play/together_clap.h"
#include "features/play/toy_watcher.h"
#include "features/talk_scenes/room_director.h"
#include "features/touch/world_interactions.h"
#include "features/ui/world_ui.h"
#include "living_room.h"
#include "platform/figure/skeleton.h"
#include "room/camera_rig.h"
#include "room/inspection.h"
#include "support/typing.h"

namespace {

class CrowPlays : public LivingRoom {
protected:
    [[nodiscard]] CrowBehavior& crow() const { return *gameplay->behavior; }

    // Looked up once the base class has been constructed, as the nodes of the room have to be
    // there by then.
    PlayHub* hub = tree->root().find_below<PlayHub>("PlayHub");
    PlayTogether* together = tree->root().find_below<PlayTogether>(PlayTogether::NODE);
    InputCoordinator* input = tree->root().find_below<InputCoordinator>(InputCoordinator::NODE);
};

}  // namespace

TEST_F(CrowPlays, OneGameAtATimeAndGivesEverythingBack) {
    // An unknown name is refused, and so is a second game while one is active. Only a start that
    // succeeds makes the hub the holder of the crow.
    EXPECT_FALSE(hub->start("chess", {}));
    ASSERT_TRUE(hub->start("breathe", Json::object({{"mode", "sigh"}})));
    EXPECT_FALSE(hub->start("find", {}));
    EXPECT_EQ(crow().holder(), PlayHub::OWNER);
    EXPECT_TRUE(until([&] { return !hub->active(); }, 90.0)) << "after five breaths";
    EXPECT_NE(crow().holder(), PlayHub::OWNER);
    ASSERT_TRUE(hub->start("find", {}));
    hub->stop();
    EXPECT_FALSE(hub->active());
}

TEST_F(CrowPlays, AQuietHourEndsTheGameAndBackFirstWhatLiesOverIt) {
    ASSERT_TRUE(hub->start("find", {}));
    gameplay->ui->open_panel("shop");
    run(0.5);
    press_key(*tree, Key::back);
    run(0.5);
    // Back closes the panel and nothing else; the game under it has to survive the same key.
    EXPECT_TRUE(gameplay->ui->page.empty() && hub->active());
    for (const bool breathe : {false, true}) {
        // In the first round the game from above is still on. The request ended it, so the second
        // round has to start a new one.
        ASSERT_TRUE(hub->active() || hub->start("find", {}));
        EXPECT_TRUE(gameplay->request_companion("study", breathe));
        EXPECT_FALSE(hub->active()) << breathe;
        gameplay->end_companion("user");
    }
}

TEST_F(CrowPlays, SaysOneThingAtATimeWhereverThePlayerLooks) {
    crow().locomotion->restore_pose({-1.7f, 0.71f, 0.2f}, 0.0f);  // at the edge of the view
    for (const char* answer : {"嗯……这个是红的。", "那边～"}) {
        hub->say(answer);
        run(0.2);
        // Counted after each answer: a second child after the second one would mean that the first
        // is still shown.
        const auto& words = tree->root().find_below("CrowTouchWords")->children();
        ASSERT_EQ(words.size(), 1u);
        EXPECT_GE(as<Control>(words[0].get())->screen_rect().position.x, 0.0f);
    }
}

TEST_F(CrowPlays, BreathesAtThePaceOfTheFinger) {
    // Turned round by half a circle, so that the game has to turn it to the player before the
    // check below can hold.
    crow().locomotion->restore_pose(crow().position(), PI);
    ASSERT_TRUE(hub->start("breathe", {}));
    const auto& game = *as<BreatheGame>(hub->game());
    hub->pointer_down({});  // some cannot wait
    ASSERT_TRUE(until([&] { return game.phase() == BreatheGame::Phase::IN; }, 20.0));
    const Vec3 player = crow().viewer() - crow().position();
    // The yaw towards the player is atan2(x, z), as it is measured from the z axis. Wrapping makes
    // a difference of 350 degrees count as 10.
    EXPECT_LT(std::abs(wrap_angle(crow().anchor->rotation().y - std::atan2(player.x, player.z))),
              radians(60.0f));
    hub->pointer_up({});
    ASSERT_TRUE(until([&] { return game.phase() == BreatheGame::Phase::OUT; }, 20.0));
    hub->pointer_down({});
    EXPECT_EQ(game.phase(), BreatheGame::Phase::IN);
    run(2.0);
    hub->pointer_up({});
    EXPECT_EQ(game.phase(), BreatheGame::Phase::OUT);
    // The finger was down for 2.0 s of the breath in, and the game takes that as its pace.
    EXPECT_NEAR(game.pace_in(), 2.0f, 0.1f);
}

TEST_F(CrowPlays, CatchesTheSpotOfLightUntilItIsTired) {
    ASSERT_TRUE(hub->start("light", {}));
    auto& game = *as<LightChase>(hub->game());
    int catches = 0;
    // Other events arrive by the same signal and add 0.
    game.spot_event.connect([&](const std::string& event) { catches += event == "catch"; });
    const Vec3 start = crow().position();
    bool tired = false;  // then the game soon goes
    for (int way = 0; way < 24 && !tired; ++way) {
        // The spot jumps 0.3 from one side to the other with each try, so the crow cannot catch it
        // by staying where it is. At most 24 tries of 4 s are made, fewer once it is tired.
        const Vec3 aim = start + Vec3{way % 2 ? 0.15f : -0.15f, 0.0f, 0.05f};
        hub->pointer_down(on_screen(aim));
        tired = until([&] { return game.state() == LightChase::State::TIRED; }, 4.0);
    }
    EXPECT_GT(catches, 3);
    EXPECT_TRUE(tired);
    EXPECT_TRUE(until([&] { return !hub->active(); }, 5.0));
}

TEST_F(CrowPlays, ComesDownToTheBlanketForTheLight) {
    const Vec3 home = crow().position();
    for (const bool first_light : {false, true}) {
        crow().locomotion->restore_pose({0.1f, 0.905f, -0.9f}, 0.0f);  // it sat on the sill
        hub->first_light = first_light;
        ASSERT_TRUE(hub->start("light", {}));
        hub->pointer_down(on_screen(home + Vec3{0.15f, 0.0f, 0.05f}));
        // Remembers whether the first catch is already in the profile. If it is, the wait for it
        // below is left out, as the entry could show nothing new.
        const int before = gameplay->session->view("events").contains("first_light_catch");
        // Standing still is asked for as well, since a crow on its way down may pass the right
        // height.
        EXPECT_TRUE(until(
            [&] { return std::abs(crow().position().y - home.y) < 0.01f && !crow().is_moving(); },
            12.0));
        EXPECT_TRUE(
            before ||
            until([&] { return gameplay->session->view("events").contains("first_light_catch"); },
                  30.0));
        hub->stop();
    }
}

TEST_F(CrowPlays, ClapsUntilThePlayerGrowsQuiet) {
    TogetherClap& clap = *together->clap;
    // No count of claps can be -1, so it shows that the signal has not come yet.
    int claps = -1;
    clap.finished.connect([&](int count) { claps = count; });
    ASSERT_TRUE(clap.start());
    EXPECT_FALSE(input->allows_world_input());
    run(11.0);
    EXPECT_TRUE(clap.running()) << "it waits for the first one";
    for (int i = 0; i < 3; ++i) {
        tap({200.0f, 200.0f});
        run(0.4);
    }
    EXPECT_EQ(gameplay->animator->current(), "wing_clap_tap");
    // With the 0.4 s after the last tap this makes 2.0 s of quiet, which ends the clapping. Before
    // the first tap even 11 s did not.
    run(1.6);
    EXPECT_FALSE(clap.running());
    EXPECT_FALSE(clap.start()) << "while the confetti falls";
    run(1.3);
    // The count is there only after the confetti, and so is the input of the world that is checked
    // next.
    EXPECT_EQ(claps, 3);
    EXPECT_TRUE(input->allows_world_input());
}

TEST_F(CrowPlays, WingsMeetWhenHandsDoHoweverFastTheyClap) {
    const Skeleton& body = *gameplay->animator->skeleton_node();
    const auto apart = [&] {
        const auto tip = [&](const char* wing) {
            return body.bone_in_world(body.rig().find(wing)).origin;
        };
        // The distance of the wing tips in the world tells how far the clap is, whatever the clip
        // or the blending does.
        return distance(tip("wing_flex2.L"), tip("wing_flex2.R"));
    };
    gameplay->animator->play("wing_clap_tap");
    until([&] { return gameplay->animator->clip_position() > 0.3f; });
    // The measure for all that follows: the checks compare with this distance, so they do not
    // depend on the size of the figure.
    const float closed = apart();
    run(0.25);
    EXPECT_GT(apart(), 1.5f * closed) << "they open again";
    run(2.0);
    ASSERT_TRUE(together->clap->start());
    // The fastest is seven claps a second, about 0.143 s each, of which the finger is down for
    // 0.07 s.
    for (const double every_s : {1.0, 0.5, 1.0 / 7}) {
        run(1.0);
        for (int clap = 0; clap < 4; ++clap) {
            touch({200.0f, 200.0f}, true);
            run(0.07);
            // Each touch has to close the wings within 0.07 s, also when the last clap has not
            // opened them fully.
            EXPECT_NEAR(apart(), closed, 0.2f * closed) << every_s;
            touch({200.0f, 200.0f}, false);
            // Takes off the time that the touch has used, so that one clap follows the other after
            // exactly `every_s`.
            run(every_s - 0.07);
        }
    }
}

TEST_F(CrowPlays, BreathesWhereItsRingOfLightHasRoom) {
    const PlayToy& top = *gameplay->find<PlayToys>(PlayToys::NODE)->toy("spinning_top");
    const Vec3 beside = top.global_position() + Vec3{-0.2f, 0.0f, 0.0f};
    // Put down 0.2 from the spinning top, nearer than the 0.3 asked for at the end, so it can only
    // pass by moving away.
    crow().locomotion->restore_pose({beside.x, crow().position().y, beside.z}, 0.0f);
    ASSERT_TRUE(together->breathe->begin("calm", 1));
    run(6.0);
    EXPECT_GT(distance(crow().position().flat(), top.global_position().flat()), 0.3f);
}

TEST_F(CrowPlays, BeginsABreathWithItsFaceAndStays) {
    bool begun = false;
    together->breathe->beat.connect([&](const std::string&, float) { begun = true; });
    for (const char* spot : {"cushion.nest", "desk.by_tin", "window.perch"}) {
        crow().locomotion->restore_pose(crow().spots->get_spot(spot)->global_position(), 2.5f);
        // `spot` is a plain pointer; without the std::string the addresses would be compared and
        // not the words.
        if (spot == std::string("window.perch"))
            crow().animator->play("sit_idle");  // looking out
        run(0.5);
        // Cleared only after the frames above, in which a late beat of the last round might still
        // arrive.
        begun = false;
        ASSERT_TRUE(together->breathe->begin("calm", 1));
        EXPECT_TRUE(until([&] { return begun; }, 9.0)) << spot;
        const Vec3 way = crow().viewer() - crow().position();
        const float aside = wrap_angle(std::atan2(way.x, way.z) - crow().anchor->rotation().y);
        EXPECT_LT(std::abs(aside), 0.6f) << spot;
        run(3.0);
        // The place is judged after three more seconds, as the crow must not set off once the
        // breath has begun.
        EXPECT_FALSE(crow().is_moving()) << spot;
        together->breathe->stop();
        run(2.0);
    }
}

TEST_F(CrowPlays, BreathesForAsLongAsWasChosen) {
    TogetherBreathe& breathe = *together->breathe;
    std::vector<bool> ends;
    breathe.finished.connect([&](bool done) { ends.push_back(done); });
    ASSERT_TRUE(breathe.begin("calm", 1));
    ASSERT_TRUE(until([&] { return !breathe.running(); }, 75.0));
    ASSERT_TRUE(breathe.begin("sigh", 3));
    run(3.0);
    breathe.stop();
    // One signal for each session and in this order: true for the one that ran to its end, false
    // for the one that was stopped.
    EXPECT_EQ(ends, (std::vector{true, false}));
    EXPECT_TRUE(input->allows_world_input());
}

TEST_F(CrowPlays, ATalkGoesOnAfterTheClapping) {
    dialogue::Runner& talk = *gameplay->director->runner;
    ASSERT_TRUE(gameplay->director->start_topic("s_clap"));
    ASSERT_TRUE(until(
        [&] {
            // Each look at the condition also drives the talk: it chooses "name" where that is
            // offered and otherwise goes on to the next line, until the talk itself starts the
            // clapping.
            if (!talk.choose("name"))
                talk.advance();
            return together->clap->running();
        },
        30.0));
    tap({200.0f, 200.0f});
    run(4.0);
    EXPECT_TRUE(until(
        [&] {
            // The talk is pushed on here too, as the event is only expected in its further course.
            talk.advance();
            return gameplay->session->view("events").contains("user_clapped");
        },
        10.0));
}

TEST_F(CrowPlays, ALineCanWaitForHands) {
    DialogueDirector& director = *gameplay->director;
    // A topic made for this test alone. Its first node waits for "user_clapped" and gives the cue
    // for clapping; "heard" comes after it, so arriving there shows that the wait has ended.
    director.content->add_topic("hands", Json::parse(R"({"id": "hands", "version": 1,
        "type": "daily", "moment": "chat", "weight": "minor", "intent": "a test", "repeat": "once",
        "manual": true,
        "nodes": [{"id": "w", "type": "wait", "event": "user_clapped", "cue": "clap_tap"},
                  {"id": "heard", "type": "say", "text": {"zh": "鸦听见了"}},
                  {"id": "end", "type": "end"}]})")
                                             .value);
    ASSERT_TRUE(director.start_topic("hands"));
    ASSERT_TRUE(until([&] { return together->clap->running(); }, 5.0));
    tap({200.0f, 200.0f});
    EXPECT_TRUE(until([&] { return director.runner->current["id"] == "heard"; }, 5.0));
}

TEST_F(CrowPlays, ComesOverOnFootToWhateverThePlayerSetsGoing) {
    const PlayToys& toys = *gameplay->find<PlayToys>(PlayToys::NODE);
    const Vec3 home = crow().position();
    for (const char* id : {"water_dish", "snow_globe", "spinning_top", "music_box"}) {
        SCOPED_TRACE(id);
        crow().locomotion->restore_pose(home, 0.0f);
        PlayToy& toy = *toys.toy(id);
        const auto near = [&] {
            return distance(crow().position().flat(), toy.global_position().flat());
        };
        // If the toy were near from the start, the check for 0.35 below would hold without a
        // single step.
        ASSERT_GT(near(), 0.4f);
        EXPECT_TRUE(until(
            [&] {
                toy.hit.emit("knock", 0.5f);  // it goes on
                return toys.watcher->phase() == ToyWatcher::Phase::WATCHING;
            },
            25.0));
        EXPECT_LT(near(), 0.35f);
        // The same height as at the start: it has come along the floor and has not climbed onto
        // anything.
        EXPECT_FLOAT_EQ(crow().position().y, home.y);
        // Frees the crow from this toy, so that the next one in the list is judged by itself.
        toys.watcher->release();
    }
}

TEST_F(CrowPlays, TurnsToTheToyThatThePlayerTakesUpNext) {
    const PlayToys& toys = *gameplay->find<PlayToys>(PlayToys::NODE);
    PlayToy &first = *toys.toy("water_dish"), &next = *toys.toy("snow_globe");
    first.hit.emit("knock", 0.5f);
    ASSERT_TRUE(until([&] { return toys.watcher->phase() == ToyWatcher::Phase::APPROACHING; }, 5));
    next.started.emit(0.5f);
    // Looked at before another frame has run: the signal of the second toy alone must not change
    // the target. The crow may take up to 15 s to turn to it.
    EXPECT_EQ(toys.watcher->target(), &first) << "not at once";
    EXPECT_TRUE(until([&] { return toys.watcher->target() == &next; }, 15.0));
}

TEST_F(CrowPlays, TurnsAwayFromAToyThatNeverStops) {
    const PlayToys& toys = *gameplay->find<PlayToys>(PlayToys::NODE);
    PlayToy& toy = *toys.toy("spinning_top");
    const auto watches = [&] { return toys.watcher->target() == &toy; };
    crow().brain->enabled = false;
    // Sends a knock after every frame, in run() as well as in until(), so the toy has no quiet
    // moment at which the watching could end by itself.
    after_frame = [&] { toy.hit.emit("knock", 0.5f); };
    ASSERT_TRUE(until([&] { return toys.watcher->phase() == ToyWatcher::Phase::WATCHING; }, 30.0));
    EXPECT_TRUE(until([&] { return !watches(); }, 80.0));
    // The knocks still go on here. Having turned away, the crow must not be drawn back by them.
    run(10.0);
    EXPECT_FALSE(watches());
}

TEST_F(CrowPlays, HasHadEnoughOfWhatStandsBesideItUntilItWasElsewhere) {
    const PlayToys& toys = *gameplay->find<PlayToys>(PlayToys::NODE);
    ToyWatcher& watcher = *toys.watcher;
    const auto rests = [&] { return watcher.phase() == ToyWatcher::Phase::IDLE; };
    const Vec3 home = crow().position();
    crow().brain->enabled = false;  // it goes nowhere by itself
    toys.toy("spinning_top")->set_visible(false);
    ASSERT_TRUE(watcher.start_own_play(toys.toy("water_dish")));
    // 3300 steps of 0.1 s are 330 seconds of play and rest.
    for (int step = 0; step < 3300; ++step)  // until it would like it again
        tree->frame(0.1);
    ASSERT_TRUE(rests());
    EXPECT_FALSE(watcher.play_beside());
    const Vec3 here = crow().position();
    // Away for a tenth of a second and back to the very same place: hardly any time passes, so it
    // must be the absence that makes it want to play again.
    crow().locomotion->restore_pose(home, 0.0f);
    run(0.1);
    crow().locomotion->restore_pose(here, 0.0f);
    EXPECT_TRUE(watcher.play_beside());
}

TEST_F(CrowPlays, ShowsTheTrickThatItHasLearnedFromThePlayer) {
    const PlayToys& toys = *gameplay->find<PlayToys>(PlayToys::NODE);
    ToyWatcher& watcher = *toys.watcher;
    crow().brain->enabled = false;
    std::string shown;
    watcher.trick_done.connect([&](const std::string& toy) { shown = toy; });
    int plays = 0;
    // Twice as many plays as learning should need. The bound ends the test if the trick never
    // comes, and the number of plays is then printed.
    for (; plays < 2 * ToyWatcher::LEARN_AFTER && shown.empty(); ++plays) {
        PlayToy& top = *toys.toy("spinning_top");
        gameplay->inspection->activate("spinning_top");
        top.drag_begin({});
        top.drag({.velocity = {2.5f, 0.0f}, .speed = 2.5f});
        // The results are not checked: a play that the crow did not come to watch only uses up one
        // of the tries.
        until([&] { return watcher.phase() == ToyWatcher::Phase::WATCHING; }, 20.0);
        until([&] { return watcher.phase() == ToyWatcher::Phase::IDLE; }, 60.0);
    }
    EXPECT_EQ(shown, "spinning_top") << plays;
    EXPECT_TRUE(watcher.trick_shown("spinning_top"));
}

TEST_F(CrowPlays, LetsACrowThatSitsSitOn) {
    ToyWatcher& watcher = *gameplay->find<PlayToys>(PlayToys::NODE)->watcher;
    crow().brain->enabled = false;
    crow().animator->play("sit_down");
    ASSERT_TRUE(until([&] { return crow().seated() && !crow().is_moving(); }, 5.0));
    run(1.0);
    // Asked for only after it has sat down and come to rest, so the refusal is owed to sitting and
    // not to a movement under way.
    EXPECT_FALSE(watcher.start_own_play());
    run(2.0);
    EXPECT_TRUE(crow().seated());
}

// Leafed to, tapped or left alone.
TEST_F(CrowPlays, AToyStaysAsItHasComeToLie) {
    PlayToy& top = *gameplay->find<PlayToys>(PlayToys::NODE)->toy("spinning_top");
    const auto lies = [&] { return top.find<SpaceNode>("Model")->rotation(); };
    const Vec3 before = lies();
    // Makes sure that the toy lies tilted. If it stood upright, the comparison below could not
    // tell whether it had been set up again.
    EXPECT_GT(before.length(), 0.5f);
    gameplay->inspection->activate("spinning_top");
    run(1.0);
    EXPECT_EQ(lies(), before);
}

TEST_F(CrowPlays, GivesTheViewBackAfterATalkThatBreathed) {
    const CameraRig& rig = gameplay->inspection->rig();
    ASSERT_TRUE(gameplay->director->start_topic("s_clap"));
    ASSERT_TRUE(until([&] { return rig.mode == CameraRig::Mode::LISTEN; }, 10.0));
    // Begins while the talk has the view. What the game finds and may put back is therefore the
    // view for listening, and that must not outlast the talk.
    ASSERT_TRUE(hub->start("breathe", {}));
    run(1.0);
    hub->stop();
    gameplay->director->runner->abort();
    run(10.0);
    EXPECT_EQ(rig.mode, CameraRig::Mode::ROOM);
}

// At whatever moment, by whatever way.
TEST_F(CrowPlays, LeavesTheRoomAsItWas) {
    // Counts everything below a node, so that a prop left hanging somewhere on the crow is
    // noticed.
    const auto nodes = [](Node& below) {
        int count = 0;
        below.visit([&](Node&) { ++count; });
        return count;
    };
    CrowCamera& view = *gameplay->interactions->camera;
    // What a game may borrow or leave behind, in one value that can be compared: the camera, the
    // input, the holder, the nodes on the crow and in the room.
    const auto state = [&] {
        return std::make_tuple(view.following(), input->allows_world_input(), crow().holder(),
                               nodes(*crow().anchor), room->children().size(),
                               gameplay->inspection->rig().mode);
    };
    run(2.0);
    // Taken once, before the first game, and not again for each. What a game leaves behind
    // therefore also shows in the rounds after it.
    const auto before = state();
    const auto back = [this] {
        InputEvent key{.kind = InputEvent::Kind::key, .pressed = true};
        key.key = Key::back;
        tree->dispatch(key);
    };
    // Each entry returns whether its game has begun. The "lamp" sets `first_light` within the
    // condition, which is true by that, and then starts the light.
    const std::pair<const char*, std::function<bool()>> games[]{
        {"breathe", [&] { return hub->start("breathe", {}); }},
        {"find", [&] { return hub->start("find", {}); }},
        {"light", [&] { return hub->start("light", {}); }},
        {"lamp", [&] { return (hub->first_light = true) && hub->start("light", {}); }},
        {"breathe together", [&] { return together->breathe->begin("box", 1); }},
        {"its card", [&] { return together->breathe->open_setup(); }},
        {"clap", [&] { return together->clap->start(); }},
    };
    for (const auto& [name, begin] : games) {
        // The time is split around the interruption: 4.5 s means 2.25 s before the pause and 2.25
        // s after it. So each game is left at its beginning, early on and well under way.
        for (const double after_s : {0.05, 1.0, 4.5}) {
            ASSERT_TRUE(begin()) << name;
            run(after_s / 2.0);
            // Only the games of the hub take a finger this way; the shared breathing, its card and
            // the clapping are left without one.
            if (hub->active())
                hub->pointer_down(on_screen(crow().position() + Vec3{0.1f, 0.0f, 0.05f}));
            tree->notify(Notice::paused);  // somebody calls
            run(0.1);
            tree->notify(Notice::resumed);
            tree->resize({390.0f, 844.0f}, {390.0f, 844.0f});
            run(after_s / 2.0);
            back();
            tree->resize({844.0f, 390.0f}, {844.0f, 390.0f});
            until([&] { return !crow().is_moving(); }, 10.0);
            // Gives what fades or falls after the end time to go, such as the confetti, before the
            // nodes are counted.
            run(4.0);
            EXPECT_EQ(state(), before) << name << " left after " << after_s;
        }
    }
}
