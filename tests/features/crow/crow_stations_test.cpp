// The crow's places of work and rest in the real room.

#include <gtest/gtest.h>

#include "features/crow/crow_behavior.h"
#include "features/crow/crow_brain.h"
#include "features/crow/crow_spot.h"
#include "features/crow/crow_station_resolver.h"
#include "features/crow/crow_tend.h"
#include "features/crow/neighbours.h"
#include "features/crow_anim/crow_animator.h"
#include "features/crow_interaction/crow_carry.h"
#include "features/crow_views/view_room.h"
#include "features/room_set/open_book.h"
#include "features/talk_scenes/room_director.h"
#include "platform/base/numbers.h"
#include "room/camera_rig.h"
#include "room/placement.h"
#include "support/played_room.h"

namespace {

// The whole room in steps of 0.1 s. Tests send the crow to a station by setting the activity to
// tend and calling start(), then wait for the phase STEP, in which it is busy there.
class CrowPlaces : public testing::Test, protected PlayedRoom {
protected:
    CrowPlaces() : PlayedRoom({.switches = {}, .tool_run = true, .frame_s = 0.1}) {
        run(0.9);  // before it sets out by itself
        crow = gameplay->behavior;
        tend = crow->brain->find<CrowTend>("CrowTend");
    }

    CrowBehavior* crow;
    CrowTend* tend;
};

}  // namespace

// In both modes a station needs a spot, a way there from where the crow stands, and for each of
// its steps at least one clip that the figure has. Unless it is a seat, less than half of the crow
// may be hidden there.
TEST_F(CrowPlaces, EveryStationHasARoomAndAWay) {
    const StationResolver places(*room, *crow);
    for (const char* mode : {"study", "relax"}) {
        for (const CrowStation& station : CrowStations::load(mode).stations) {
            SCOPED_TRACE(station.id);
            const StationSpot spot = places.resolve(station);
            ASSERT_TRUE(spot.valid);
            EXPECT_FALSE(places.legs(crow->position(), spot.stand).empty());
            if (spot.kind != CrowStation::Kind::SEAT) {  // it sinks into it
                EXPECT_LT(places.hidden(spot.stand), 0.5f);
            }
            for (const CrowStation::Step& step : station.loop)
                EXPECT_TRUE(std::ranges::any_of(
                    step.clips, [&](const auto& clip) { return crow->has_clip(clip); }));
        }
    }
}

// With the coaster hidden, resolve() goes on to another prop. Props are judged at the time of the
// call, so the same resolver gives both answers.
TEST_F(CrowPlaces, ASecondBestStandsIn) {
    const CrowStations study = CrowStations::load("study");
    const StationResolver places(*room, *crow);
    EXPECT_EQ(places.resolve(*study.find("study.sip")).prop_id, "cup_coaster_01");
    room->find("cup_coaster_01")->set_visible(false);
    const StationSpot other = places.resolve(*study.find("study.sip"));
    EXPECT_TRUE(other.valid);
    EXPECT_EQ(other.prop_id, "shop_teapot_01") << "the cup behind the lamp cannot be seen";
}

TEST_F(CrowPlaces, ByTheLampItIsSeenWhole) {
    // Moves a thing as a player would: the point in the room becomes a uv on the desk, that uv is
    // evaluated as a candidate, and confirm() has to accept it.
    const auto put = [&](const std::string& id, Vec3 at) {
        Placement& placement = *gameplay->placement;
        const Vec2 uv = placement.surface("desk")->frame(*room).uv_of(at);
        placement.begin(id);
        placement.set_candidate(placement.evaluate(Placement::question_for(
            id, Json::object({{"surface_id", "desk"}, {"uv", Json::array({uv.x, uv.y})}}))));
        ASSERT_TRUE(placement.confirm());
    };
    // The first round takes the room as it is, the second has lamp and nest moved, so the place by
    // the lamp has to be found anew.
    for (const bool moved : {false, true}) {
        SCOPED_TRACE(moved);
        if (moved) {
            put("lamp", {0.75f, 0.703f, 0.05f});
            put("cushion_nest_01", {1.1f, 0.703f, 0.25f});
            run(5);
        }
        tend->clock += 3600.0;  // it has not been there for long
        ASSERT_TRUE(until(
            [&] {
                // Set again before each try, as the brain runs on between the tries and may have
                // turned to something else.
                crow->brain->activity = "tend";
                return tend->start("rest.lamp");
            },
            60.0));
        ASSERT_TRUE(until([&] { return tend->phase == CrowTend::Phase::STEP; }, 60.0));
        run(5);
        const Vec3 eye = gameplay->rig->room_observer();
        EXPECT_TRUE(ViewRoom::shows_crow(*room, eye, crow->position(), crow->anchor->scale().y, 0));
        const Vec3 way = eye - crow->position();
        // The angle between where it faces and where the eye is. 0 is straight at the eye, and
        // wrapping makes 350 degrees count as 10 to the other side.
        const float aside = wrap_angle(std::atan2(way.x, way.z) - crow->anchor->rotation().y);
        EXPECT_LT(std::abs(aside), radians(75.0f)) << "it shows its face";
        tend->stop();
        run(5);
    }
}

TEST_F(CrowPlaces, NowAndThenItNapsInTheBeanbag) {
    bool slept = false;
    // A visit need not end in sleep, so there are up to twelve, each with 40 s to nod off.
    for (int visit = 0; visit < 12 && !slept; ++visit) {
        tend->clock += 3600.0;  // it has not been there for long
        crow->brain->activity = "tend";
        ASSERT_TRUE(tend->start("relax.beanbag"));
        slept = until([&] { return crow->animator->current() == "beanbag_sleep"; }, 40.0);
        if (!slept) {
            tend->stop();
            run(5);
        }
    }
    ASSERT_TRUE(slept);
    crow->light_touch(crow->viewer());
    // A minute is longer than it was given to fall asleep, so a crow still awake now has been kept
    // up by the touch.
    run(60);
    EXPECT_EQ(crow->animator->current(), "beanbag_idle") << "whoever wakes it has company";
}

TEST_F(CrowPlaces, StaysWhereThePlayerHasCarriedIt) {
    crow->brain->activity = "tend";
    ASSERT_TRUE(tend->start("study.book"));
    ASSERT_TRUE(until([&] { return tend->phase == CrowTend::Phase::STEP; }, 60.0));
    const Vec3 seat = crow->position();
    auto& hand = *gameplay->first_below<CrowCarry>();
    const Vec2 from = on_screen(seat + UP * 0.14f);
    ASSERT_TRUE(hand.begin(from));
    // Twenty steps of 10 make 200 to the left on the screen, spread over 2 s.
    for (int i = 1; i <= 20; ++i) {
        hand.drag(from + Vec2{-10.0f * static_cast<float>(i), 0.0f});
        run(0.1);
    }
    hand.release();
    ASSERT_TRUE(until([&] { return hand.phase() == CrowCarry::Phase::IDLE; }));
    const Vec3 there = crow->position();
    // Without a real distance the last check would also pass for a crow that went back to its
    // seat.
    ASSERT_GT(distance(there, seat), 0.15f);
    run(10);
    EXPECT_LT(distance(crow->position(), there), 0.01f);
}

TEST_F(CrowPlaces, StaysForMinutesAndComesBackAfterATouch) {
    // The signal comes within the first minute and must not come again when the stay goes on after
    // the pause.
    std::vector<std::string> tended;
    tend->tended.connect(
        [&](const std::string& station, const std::string&) { tended.push_back(station); });
    crow->brain->activity = "tend";
    ASSERT_TRUE(tend->start("study.book"));
    run(60);
    ASSERT_EQ(tended, std::vector<std::string>{"study.book"});
    ASSERT_EQ(tend->phase, CrowTend::Phase::STEP);

    crow->light_touch(crow->viewer());
    run(1);
    EXPECT_EQ(tend->phase, CrowTend::Phase::PAUSED);
    run(20);
    EXPECT_EQ(tend->phase, CrowTend::Phase::STEP);
    EXPECT_EQ(tended.size(), 1u) << "it is the same stay";
    EXPECT_TRUE(until([&] { return tend->station_id != "study.book"; }, 3700.0))
        << "an hour is enough";
}

TEST_F(CrowPlaces, CalledFromItsBookItLooksUp) {
    crow->brain->activity = "tend";
    ASSERT_TRUE(tend->start("study.book"));
    // Judged by the clip and not by the pose: a loop that gives the look less than half its
    // weight.
    const auto bent_over = [&] {
        const CrowClip& clip = crow->animator->playing();
        return clip.loop && clip.look_weight < 0.5f;
    };
    ASSERT_TRUE(until([&] { return bent_over() && !crow->is_moving(); }, 120.0));
    ASSERT_TRUE(crow->stop_for_user());
    // A point straight ahead, so no turn is needed and the change of clip has to come from the
    // call itself.
    crow->present_to(crow->position() + crow->anchor->global_transform().basis.z, 0.0f);
    run(2);
    EXPECT_FALSE(bent_over()) << "though it need not turn round";
}

TEST_F(CrowPlaces, CalledAwayItLetsThePageFall) {
    crow->brain->activity = "tend";
    ASSERT_TRUE(tend->start("study.book"));
    ASSERT_TRUE(until([&] { return crow->animator->current().starts_with("book_page"); }, 60.0));
    int turned = 0;
    room->find<OpenBook>("SummonedBook")->page_turned.connect([&] { ++turned; });
    run(2);  // it has lifted it
    // Cut short with the page in the air; it must still fall, and just once.
    crow->idle();
    run(2);
    EXPECT_EQ(turned, 1);
}

TEST_F(CrowPlaces, SitsUpAfterANapOnItsBack) {
    CrowNest& bed = *crow->nest;
    ASSERT_TRUE(bed.request_perch());
    ASSERT_TRUE(until([&] { return bed.phase() == CrowNest::Phase::PERCHING; }, 60.0));
    // A nap of 20 s is over by itself within the 26 s of a round; one of 600 s has to be ended by
    // the touch after 10.
    for (const bool woken : {false, true}) {
        ASSERT_TRUE(bed.nap(woken ? 600.0f : 20.0f));
        run(10);
        EXPECT_EQ(crow->animator->current(), "cushion_belly_sleep");
        if (woken)
            crow->light_touch(crow->viewer());
        run(16);
        EXPECT_EQ(crow->animator->current(), "cushion_idle");
    }
}

TEST_F(CrowPlaces, KeepsItsSeatForAWordInPassing) {
    crow->brain->activity = "tend";
    ASSERT_TRUE(tend->start("relax.sill"));
    ASSERT_TRUE(until([&] { return crow->seated(); }, 60.0));
    int lines = 0;
    gameplay->director->line_spoken.connect([&](const std::string&, bool) { ++lines; });
    EXPECT_TRUE(gameplay->director->play_own_bark("tea_after"));
    run(2);
    EXPECT_EQ(lines, 1);
    // seated() is asked straight after each move, so not even the start of one may lift it from
    // the sill.
    for (const char* move : {"stretch", "happy", "shifty", "sit_down"}) {
        gameplay->director->perform(move, "player", "");
        EXPECT_TRUE(crow->seated()) << move;
    }
}
