/*
 * Takes the tea through its phases in a played room, mostly with a plain table, cups and view that
 * do nothing by themselves. A test pours or sips by setting a fill and sending the signal, then
 * waits frame by frame for the phase that should follow. lay_table() must come before start(),
 * since the tea makes its things from the makers handed over there. Other tests come to the tea by
 * way of talks, invitations and long company, and the rules about seasons and good moments are
 * checked without a room.
 */
#include "features/tea_time/tea_time.h"

#include <gtest/gtest.h>

#include "core/input_coordinator.h"
#include "features/companionship/companion_session.h"
#include "features/crow/crow_behavior.h"
#include "features/crow/crow_station_resolver.h"
#include "features/crow_anim/crow_animator.h"
#include "features/gameplay/gameplay_modules.h"
#include "features/shop/shop_service.h"
#include "features/talk_scenes/room_director.h"
#include "features/tea_time/tea_crow.h"
#include "features/tea_time/tea_invitation.h"
#include "features/tea_time/tea_time_stage.h"
#include "features/ui/world_ui.h"
#include "platform/canvas/control.h"
#include "platform/device/clock.h"
#include "room/camera_rig.h"
#include "room/placement.h"
#include "support/played_room.h"

namespace {

using Phase = TeaTime::Phase;
using Source = TeaTime::Source;

// Counts its flowers and leaves the fill where a test or the tea puts it; nothing flows or settles
// here.
struct PlainTea final : Node, CupTea {
    void add_flower(std::string_view, Vec2) override { ++flowers; }
    int flowers = 0;
};

// Cups and a pot that do as the test says.
struct PlainTable final : TeaTable, TeaSessionSignals {
    explicit PlainTable(const Layout& layout) {
        // The crow's cup goes where the layout says, the player's stays at the table's own origin.
        // Both exist already, as the members are made before this body runs.
        cups[1]->set_position(layout.crow_cup);
        for (SpaceNode* cup : cups)
            cup->make<PlainTea>("Tea");
    }
    // The table is its own set of signals, so a test can write table()->sip_start.emit() and the
    // tea hears it.
    TeaSessionSignals& signals() override { return *this; }
    // The comparison serves as the index: 0 for the player, 1 for the crow.
    SpaceNode& cup(TeaCup which) override { return *cups[which == TeaCup::CROW]; }
    SpaceNode& pot() override { return *pot_; }
    [[nodiscard]] Vec3 pot_centre() const override { return pot_->global_position(); }
    // Takes over the origin of the resting place and ignores the two other places as well as turn
    // and scale.
    void place_pot(const std::array<Transform, 2>&, const Transform& home) override {
        pot_->set_global_position(home.origin);
    }
    void set_season(std::string_view) override {}
    // Every touch counts as one on the pot, so a tap anywhere tests what the tea does with a hand
    // on it.
    [[nodiscard]] bool hit_pot(Vec2) const override { return true; }
    [[nodiscard]] std::optional<TeaCup> cup_at(Vec2) const override { return {}; }
    // Follows the latest event of any kind, so `held` shows whether the tea let a touch through to
    // the table.
    void handle_input(const InputEvent& event) override { held = event.pressed; }
    void release() override { held = false; }
    void go_on(Vec2) override { held = true; }
    [[nodiscard]] bool pot_held() const override { return held; }
    [[nodiscard]] std::optional<TeaCup> pot_over() const override { return over; }

    // Fills the cup in one go. Place and level are set before the signal, so whoever hears it
    // already finds the cup full.
    void pour(TeaCup which) {
        over = which;
        tea(which).fill = 1.0f;
        pour_flow.emit(1.0f, 1.0f);
    }

    SpaceNode* cups[2]{&make<SpaceNode>("CupMine"), &make<SpaceNode>("CupCrow")};
    SpaceNode* pot_ = &make<SpaceNode>("Pot");
    std::optional<TeaCup> over;
    bool held = false;
};

// Holds the camera's pose and gives it back, which is what expect_all_given_back() looks for.
// enter() must come first, as leave() uses the rig it kept.
struct StillView final : TeaView {
    void enter(CameraRig& rig, bool) override { (rig_ = &rig)->hold_pose = true; }
    void leave() override { rig_->hold_pose = false; }
    void step(float) override {}
    [[nodiscard]] bool gliding() const override { return false; }
    void begin_look(Vec2) override { ++looks; }
    void look(Vec2) override {}
    void begin_pinch(float, Vec2) override {}
    void pinch(float, Vec2) override {}
    void wheel(float) override {}
    CameraRig* rig_ = nullptr;
    // Static because the tea makes and owns the view, so a test has no pointer to it. The count is
    // not set back between tests.
    static inline int looks = 0;
};

class Tea : public testing::Test, protected PlayedRoom {
protected:
    Tea() {
        run(1);
        tea = gameplay->find<TeaTime>(TeaTime::NODE);
        // Gathers names across all teas of one test; a test with a second tea sees both in one
        // string.
        tea->phase_changed.connect([this](const std::string& name) { phases += name + " "; });
    }
    void lay_table() {
        // Makers and not finished things: each tea can build a new table from them, with the
        // layout it hands in.
        tea->furnish({.table = [](const auto& l) { return std::make_unique<PlainTable>(l); },
                      .cup =
                          [] {
                              auto cup = std::make_unique<SpaceNode>();
                              cup->make<PlainTea>("Tea");
                              return cup;
                          },
                      .view = [] { return std::make_unique<StillView>(); }});
    }
    // Looked up on each call, because the table comes and goes with the tea. Null when there is
    // none.
    [[nodiscard]] PlainTable* table() const { return room->find<PlainTable>("TeaTable"); }
    bool reach(Phase phase, double seconds = 40) {
        return until([&] { return tea->phase() == phase; }, seconds);
    }
    // Needs a table, so wait for POUR first.
    void pour_both() {
        table()->pour(TeaCup::PLAYER);
        table()->pour(TeaCup::CROW);
    }
    void expect_all_given_back() {
        run(0.2);
        EXPECT_FALSE(tea->active());
        EXPECT_FALSE(table());
        EXPECT_FALSE(gameplay->behavior->claimed_kind(CrowBehavior::Kind::STAGED));
        EXPECT_TRUE(room->find<InputCoordinator>(InputCoordinator::NODE)->allows_world_input());
        EXPECT_FALSE(room->find<CameraRig>("CameraRig")->hold_pose);
        for (const char* thing : {"shop_teapot_01", "sill_books_01", "water_dish", "snow_globe"}) {
            // Some of these things may not be in the room at all, and that is fine. One that is
            // there must be visible.
            const Node* node = room->find_below(thing);
            EXPECT_TRUE(!node || node->visible()) << thing;
        }
    }

    TeaTime* tea = nullptr;
    std::string phases;
};

}  // namespace

TEST_F(Tea, GoesFromTheKnockToTheQuietAtTheWindow) {
    lay_table();
    auto& placement = *room->find<Placement>(Placing::NODE);
    // Put on the ledge where the cups will stand, so that the tea has something to clear away.
    placement.apply_placement("snow_globe",
                              placement.evaluate({.id = "snow_globe", .surface_id = "ledge"}));
    own("teapot_01");
    gameplay->ui->open_panel("activities");
    run(0.2);
    gameplay->ui->buttons["activity_tea"]->press();
    run(0.1);
    ASSERT_TRUE(tea->active());
    EXPECT_FALSE(tea->start(Source::USER)) << "one at a time";
    run(0.1);
    tap(Vec2{450, 900});
    EXPECT_FALSE(table()->held) << "there is no cup yet to pour into";
    EXPECT_EQ(StillView::looks, 0) << "and a hand on the pot does not turn the view";

    ASSERT_TRUE(reach(Phase::POUR));
    EXPECT_FALSE(room->find<SpaceNode>("snow_globe")->visible()) << "the cups stand there now";
    // One flower for the player when the season brings osmanthus, otherwise two. The crow gets one
    // in either case.
    const int flowers = tea->season().flower == std::string("osmanthus") ? 1 : 2;
    EXPECT_EQ(as<PlainTea>(&table()->tea(TeaCup::PLAYER))->flowers, flowers);
    EXPECT_EQ(as<PlainTea>(&table()->tea(TeaCup::CROW))->flowers, 1);
    run(30);
    EXPECT_EQ(tea->phase(), Phase::POUR) << "it waits as long as the player likes";
    // A full cup and a whole sip from the player are not enough to go on while the crow's cup is
    // empty.
    table()->pour(TeaCup::PLAYER);
    table()->sip_start.emit();
    table()->sip_end.emit();
    EXPECT_EQ(tea->phase(), Phase::POUR) << "the crow has none yet";
    pour_both();
    ASSERT_TRUE(reach(Phase::PLAY, 1));
    // The phase must change within the signal itself: no frame runs before the next check.
    table()->sip_start.emit();
    EXPECT_EQ(tea->phase(), Phase::SIP);
    run(20);
    EXPECT_LT(table()->tea(TeaCup::CROW).fill, 0.5f) << "it drinks along";
    // The plain cup does not empty by itself, so the last drop is set by hand before the sip ends.
    table()->tea(TeaCup::PLAYER).fill = 0.0f;
    table()->sip_end.emit();
    ASSERT_TRUE(reach(Phase::AFTER, 60)) << "once the crow has emptied its cup too";
    EXPECT_EQ(phases, "fetch lid serve flowers pour play sip breathe after ");
    run(20);
    EXPECT_TRUE(gameplay->end_activity());
    // AFTER had been reached, so ending it now is no early leave; it counts as learned and is
    // logged once.
    EXPECT_FALSE(tea->early());
    expect_all_given_back();
    EXPECT_TRUE(tea->learned());
    EXPECT_EQ(gameplay->session->view("dialogue")["activity_log"]["tea_time"]["count"].to_int(), 1);
}

TEST_F(Tea, KeepsItsPlaceFreeWhateverIsSaved) {
    lay_table();
    const auto* vase = room->find<SpaceNode>("shop_vase_wildflowers_01");
    ASSERT_TRUE(vase && vase->visible());
    ASSERT_TRUE(tea->start(Source::USER));
    run(0.1);
    // Saves a section with its own contents, which changes nothing but makes everything that
    // follows saves run again. No frame passes before the check, so the vase may not even reappear
    // briefly.
    gameplay->session->commit_sections({{"events", gameplay->session->section("events")}});
    EXPECT_FALSE(vase->visible()) << "not for a single picture";
}

TEST_F(Tea, EndsAtTheWindowThoughThePlayerDrinksNothing) {
    lay_table();
    ASSERT_TRUE(tea->start(Source::USER));
    ASSERT_TRUE(reach(Phase::POUR));
    pour_both();
    ASSERT_TRUE(reach(Phase::BREATHE, 90));
    run(1);
    EXPECT_EQ(room->find_below<Control>("PourHint")->opacity(), 0.0f) << "how one drinks";
    ASSERT_TRUE(reach(Phase::AFTER));
    const CrowBehavior& crow = *gameplay->behavior;
    // Talking starts some time after AFTER begins, and by then the crow has to be at its place on
    // the sill.
    ASSERT_TRUE(until([&] { return gameplay->director->is_busy(); }, 20.0));
    EXPECT_LT(distance(crow.position(), StationResolver::sill_points().stand), 0.05f)
        << "it comes back to its own cup before it talks";
}

TEST_F(Tea, TellsNobodyWhoDrinksHowToPour) {
    lay_table();
    ASSERT_TRUE(tea->start(Source::USER));
    ASSERT_TRUE(reach(Phase::POUR));
    pour_both();
    // Lowered after pouring, so the cups are past the pouring but look unfilled. A hint that went
    // by the level alone would come back here.
    for (const TeaCup cup : {TeaCup::PLAYER, TeaCup::CROW})
        table()->tea(cup).fill = 0.6f;  // not to the brim
    table()->sip_start.emit();
    run(12);
    EXPECT_EQ(room->find_below<Control>("PourHint")->opacity(), 0.0f);
}

// The phone may lie there for hours.
TEST_F(Tea, IsAskedForEverMoreRarely) {
    lay_table();
    // Begins with the pauses already at their longest, so the test needn't wait for them to grow.
    tea->crow->tuning.slower = tea->crow->tuning.slowest;
    ASSERT_TRUE(tea->start(Source::USER));
    ASSERT_TRUE(reach(Phase::POUR));
    int nudges = 0;
    std::string clip;
    after_frame = [&] {
        const std::string& now = gameplay->behavior->animator->current();
        // Adds one in the first frame of the clip and nothing while it goes on; `clip` holds the
        // name from the frame before.
        nudges += now == "tea_pot_nudge" && clip != now;
        clip = now;
    };
    run(25);
    EXPECT_EQ(nudges, 2);
    run(35);
    // The same number as before: no further nudge in 35 s more.
    EXPECT_EQ(nudges, 2);
}

TEST_F(Tea, ACrowThatWasAsleepLandsBeforeItKnocks) {
    lay_table();
    ASSERT_TRUE(until([&] { return gameplay->behavior->request_sleep(); }, 30));
    // Long enough for the crow to be properly asleep before it is called.
    run(15);
    int knocks = 0;
    tea->crow->lid_tap.connect([&] { ++knocks; });
    ASSERT_TRUE(tea->start(Source::USER));
    ASSERT_TRUE(reach(Phase::SERVE));
    // Counted from the start until SERVE. A knock given before landing, or one left out, would
    // change the number.
    EXPECT_EQ(knocks, 3);
}

TEST_F(Tea, CalledOffWhileTheCrowTakesOffItComesHome) {
    lay_table();
    const Vec3 home = gameplay->behavior->position();
    // Three moments soon after the start, in the hope of no particular pose: wherever the crow is
    // by then, it has to find its way back.
    for (const double thought_s : {0.2, 0.6, 1.2}) {
        ASSERT_TRUE(tea->start(Source::USER));
        run(thought_s);
        tea->leave();
        run(15);
        EXPECT_LT(distance(gameplay->behavior->position(), home), 0.15f) << thought_s;
    }
}

TEST_F(Tea, GivesEverythingBackWheneverThePlayerLeaves) {
    lay_table();
    for (const Phase phase : {Phase::FETCH, Phase::LID, Phase::SERVE, Phase::FLOWERS, Phase::POUR,
                              Phase::PLAY, Phase::SIP, Phase::BREATHE}) {
        SCOPED_TRACE(static_cast<int>(phase));
        ASSERT_TRUE(until([&] { return tea->can_run(); }, 20));
        ASSERT_TRUE(tea->start(Source::USER));
        // Phases after POUR come in their turn only once both cups were poured. They are emptied
        // straight away, so the tea can run on to BREATHE without anybody drinking.
        if (phase > Phase::POUR) {
            ASSERT_TRUE(reach(Phase::POUR));
            pour_both();
            table()->tea(TeaCup::PLAYER).fill = table()->tea(TeaCup::CROW).fill = 0.0f;
        }
        ASSERT_TRUE(reach(phase));
        tea->leave();
        // Leaving in any of these phases is early, BREATHE included.
        EXPECT_TRUE(tea->early());
        expect_all_given_back();
    }
}

TEST_F(Tea, WithoutASetTheCrowStaysFreeAndItsTalkGoesOn) {
    // Takes all the makers away. A tea with the player is then refused before its first phase,
    // which the empty string shows.
    tea->furnish({});
    run(0.1);
    EXPECT_FALSE(tea->start(Source::USER));
    expect_all_given_back();
    EXPECT_EQ(phases, "");

    ASSERT_TRUE(tea->start(Source::SOLO)) << "alone it needs none";
    ASSERT_TRUE(until([&] { return !tea->active(); }, 60));
    EXPECT_EQ(phases, "fetch lid serve flowers pour play sip breathe wrap idle ");
    // Watching the crow drink alone teaches the player nothing.
    EXPECT_FALSE(tea->learned());

    run(10);
    ASSERT_TRUE(tea->start(Source::SOLO));
    run(1);
    EXPECT_TRUE(gameplay->end_activity());
    expect_all_given_back();
}

TEST_F(Tea, TalksLeadToItAndGoOnAfterwards) {
    lay_table();
    DialogueDirector& director = *gameplay->director;
    // One step of talk: the first option if there is a choice, otherwise the next line, then 0.1
    // s. It returns whether the tea has begun, so until() can use it as a condition.
    const auto talk_on = [&] {
        if (director.runner->current["type"].to_text() == "choice")
            director.runner->choose(director.runner->current["options"][0]["id"].to_text());
        else
            director.runner->advance();
        run(0.1);
        return tea->active();
    };
    ASSERT_TRUE(director.start_topic("s_tea_first"));
    ASSERT_TRUE(until(talk_on, 30));
    // The talk stays open during the tea and waits for this word; leaving gives it, and the talk
    // goes on.
    EXPECT_TRUE(director.waits_for("tea_done"));
    ASSERT_TRUE(reach(Phase::POUR));
    EXPECT_FALSE(room->find<SpaceNode>("sill_books_01")->visible());
    pour_both();
    ASSERT_TRUE(reach(Phase::AFTER, 90));
    EXPECT_TRUE(until([&] { return tea->crow->sitting(); }, 20)) << "nobody talks meanwhile";
    tea->leave();
    run(0.2);
    EXPECT_TRUE(director.is_busy());
    EXPECT_FALSE(director.waits_for("tea_done"));
    // The comma drops what talk_on() returns: here the loop ends when the director has nothing
    // more to say.
    ASSERT_TRUE(until([&] { return talk_on(), !director.is_busy(); }, 30));

    run(10);
    ASSERT_TRUE(director.start_topic("act_tea_call"));
    ASSERT_TRUE(until(talk_on, 30)) << "the player has said yes";
}

TEST_F(Tea, IsOfferedAtAGoodMomentOnceADayAndDrunkAloneInTheEnd) {
    lay_table();
    tea->record(Source::USER);
    // Open for the whole day, so the hour at which the test runs makes no difference.
    tea->config.evening_from_h = 0;
    tea->config.evening_until_h = 24;
    tea->config.call_expire_s = 30;
    DialogueDirector& director = *gameplay->director;
    director.initiative_override = "full";
    director.content->config.edit("pacing").set("on", false);
    EXPECT_FALSE(tea->invitation->consider_call()) << "they have just had tea";
    // One day in seconds. The tea recorded above no longer stands in the way.
    Clock::advance(86'400);
    ASSERT_TRUE(tea->invitation->consider_call());
    EXPECT_EQ(gameplay->director->pending_mark()["topic"].to_text(), "act_tea_call");
    EXPECT_TRUE(tea->invitation->facts().called_today);
    // The first call already counts for today, so a second one is refused.
    EXPECT_FALSE(tea->invitation->consider_call());
    // Nobody answers, and the call runs out after 30 s. The crow then starts by itself, without a
    // table.
    ASSERT_TRUE(until([&] { return tea->active(); }, 90));
    EXPECT_FALSE(table()) << "the crow drinks alone";
    EXPECT_TRUE(gameplay->director->pending_mark().is_null());
}

TEST_F(Tea, StandsBesideWhoeverWorksForLong) {
    lay_table();
    tea->record(Source::USER);
    // Five seconds of company instead of the usual long stretch.
    tea->config.companion_long_s = 5;
    ASSERT_TRUE(gameplay->request_companion("study"));
    const auto cup = [&] { return room->find<SpaceNode>("QuietTeaCup"); };
    ASSERT_TRUE(until(cup, 90));
    run(1);
    const Vec2 there = on_screen(cup()->global_position());
    // Three quarters of a screen 900 wide is 675, so the cup must stand between 635 and 715.
    EXPECT_NEAR(there.x, 0.75f * 900, 40);
    const float before = cup()->first_below<CupTea>()->fill;
    tap(there);
    run(1);
    // One tap takes 0.08 of the tea, no more and no less.
    EXPECT_NEAR(cup()->first_below<CupTea>()->fill, before - 0.08f, 0.001f);
    gameplay->end_companion();
    EXPECT_TRUE(until([&] { return !cup(); }, 10));
}

TEST(TeaRules, KnowTheSeasonsAndTheGoodMoments) {
    // January is at index 0. Winter spans the turn of the year, so December belongs to it as well.
    const char* of_month[]{"winter", "winter", "spring", "spring", "spring", "summer",
                           "summer", "summer", "autumn", "autumn", "autumn", "winter"};
    for (int month = 1; month <= 12; ++month)
        EXPECT_STREQ(TeaSeason::of_month(month).id, of_month[month - 1]) << month;

    // A key that isn't known is passed over, and one that isn't given keeps its default, such as
    // 600 here.
    const TeaConfig config = TeaConfig::read(Json::parse(R"({"wrap_s": 4, "x": 1})").value);
    EXPECT_EQ(config.wrap_s, 4.0f);
    EXPECT_EQ(config.call_expire_s, 600);
    struct Case {
        TeaFacts facts;
        bool good;
    };
    // Each case changes little from the plain facts: 2399 s of company is one short and 2400 is
    // enough, while a call made today outweighs even rain.
    for (const Case& one : {Case{{}, false}, Case{{.hour = 18}, true}, Case{{.hour = 23}, false},
                            Case{{.raining = true}, true}, Case{{.low_today = true}, true},
                            Case{{.companion_s = 2399}, false}, Case{{.companion_s = 2400}, true},
                            Case{{.raining = true, .called_today = true}, false}})
        EXPECT_EQ(one.facts.good_moment(config), one.good) << one.facts.hour;
    // The limit is 6 and counts as reached; with `true` as the second argument it isn't due even
    // then.
    EXPECT_FALSE((TeaFacts{.hour = 20}.fallback_due(5, false, config)));
    EXPECT_TRUE((TeaFacts{.hour = 20}.fallback_due(6, false, config)));
    EXPECT_FALSE((TeaFacts{.hour = 20}.fallback_due(6, true, config)));
}

namespace {

// Starts with switches under which the pot has to be owned, and uses the tea's own set instead of
// the plain one.
class TeaOfPlayers : public testing::Test, protected PlayedRoom {
protected:
    TeaOfPlayers() : PlayedRoom({.switches = {"--qa", "--gameplay-qa", "--economy"}}) {}
};

}  // namespace

TEST_F(TeaOfPlayers, NeedsTheirOwnPot) {
    run(1);
    auto* tea = gameplay->find<TeaTime>(TeaTime::NODE);
    // start() is tried just when tea_ready() is false, and must refuse as well.
    EXPECT_FALSE(tea->tea_ready() || tea->start(Source::USER));
    own("teapot_01");
    // The room is opened anew after the pot was added, so the tea has to be found again too.
    open_again();
    run(1);
    tea = gameplay->find<TeaTime>(TeaTime::NODE);
    ASSERT_TRUE(tea->tea_ready());
    ASSERT_TRUE(tea->start(Source::USER));
    run(3);
    EXPECT_FALSE(room->find_below("shop_teapot_01")->visible()) << "it stands on the sill now";
    tea->leave();
    // The owned pot isn't used up: after a short while another tea is possible.
    EXPECT_TRUE(until([&] { return tea->tea_ready(); }, 10));
}
