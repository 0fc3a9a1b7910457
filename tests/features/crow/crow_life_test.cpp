// The crow in the real room, left to itself.

#include <cstdio>
#include <set>
#include <sstream>

#include <gtest/gtest.h>

#include "core/game_session.h"
#include "features/crow/crow_behavior.h"
#include "features/crow/crow_brain.h"
#include "features/crow/crow_spot.h"
#include "features/crow/crow_tend.h"
#include "features/crow_anim/crow_animator.h"
#include "features/play/play_toy.h"
#include "features/room_set/beanbag.h"
#include "features/talk_scenes/room_director.h"
#include "platform/base/log.h"
#include "platform/device/clock.h"
#include "platform/space/space_node.h"
#include "room/room_solids.h"
#include "support/played_room.h"

namespace {

std::string point_text(Vec3 at) {
    std::ostringstream text;
    text << at.x << " " << at.y << " " << at.z;
    return text.str();
}

// The whole game room in steps of a tenth of a second, from two in the afternoon. The 480 are
// minutes, the same eight hours that the night test adds to the clock.
class CrowLife : public testing::Test, protected PlayedRoom {
protected:
    // In the evening it would keep quiet.
    CrowLife()
        : PlayedRoom(
              {.switches = {},
               .tool_run = true,
               .frame_s = 0.1,
               .start_unix = static_cast<std::int64_t>(unix_time_of({2026, 5, 31, 14}, 480))}) {
        run(1.0);
        crow->brain->calm = false;  // it goes about more than it usually would
    }

    // Set once PlayedRoom has built the game and before the constructor's body uses it. A test
    // that calls open_again() must read it anew from gameplay.
    CrowBehavior* crow = gameplay->behavior;
};

}  // namespace

// 18000 steps of 0.1 s make the half hour. While the crow moves, its time on the way is counted;
// while it stands, something must hold it up; and in both cases its body must keep out of the
// solids.
TEST_F(CrowLife, LivesHalfAnHourWithoutASlip) {
    std::vector<std::string> complaints;
    // Whatever is logged in the half hour as more than information counts as a slip.
    const int hook = add_log_hook([&](const LogEntry& entry) {
        if (entry.kind != LogKind::info)
            complaints.push_back(entry.text);
    });
    std::set<std::string> activities, clips, visited;
    std::string through;  // where it flew through something
    // With DIARY set in the environment, even to nothing, a line is printed when the clip or the
    // activity changes: seconds, activity, clip, kind of move with a star while moving, place, and
    // yaw in degrees.
    const bool told = std::getenv("DIARY");
    float busy_s = 0.0f;
    bool moving = false;
    std::string clip, activity;
    auto* solids = room->find<RoomSolids>("RoomSolids");
    const StationResolver places(*room, *crow);
    const auto* bag = tree->first<Beanbag>("mossglade_beanbag");
    for (int frame = 0; frame < 30 * 60 * 10; ++frame) {
        run(0.1);
        const Vec3 at = crow->position();
        if (told && (clip != crow->animator->current() || activity != crow->brain->activity)) {
            clip = crow->animator->current();
            activity = crow->brain->activity;
            std::printf("%6.1f %-10s %-14s %d%s %5.2f %5.2f %5.2f yaw %4.0f\n", frame / 10.0,
                        activity.c_str(), clip.c_str(), static_cast<int>(crow->locomotion->kind),
                        crow->is_moving() ? "*" : " ", at.x, at.y, at.z,
                        crow->anchor->rotation().y * 57.3f);
        }
        activities.insert(crow->brain->activity);
        clips.insert(crow->animator->current());
        // Looked at just in the step where a move begins, so one flight through something is noted
        // once and not for as long as it lasts.
        if (crow->is_moving() && !moving && crow->locomotion->is_through(crow->locomotion->kind))
            through += point_text(at) + " to " + point_text(crow->locomotion->destination) + "; ";
        moving = crow->is_moving();
        // Time without a stop: about 150 moving steps in a row reach the limit, and one step at
        // rest sets it back to 0.
        busy_s = moving ? busy_s + 0.1f : 0.0f;
        ASSERT_LT(busy_s, 15.0f) << "stuck on its way";
        if (!moving) {
            const auto near = crow->spots->spots();
            const bool on_spot = std::ranges::any_of(near, [&](const CrowSpot* spot) {
                const Vec3 above = at - spot->global_position();
                // On the nest it may be up to 5 cm above the spot, elsewhere 1 cm, since it sinks
                // into the cushion after it has come down.
                const float sinks_m = spot->spot_id == "cushion.nest" ? 0.04f : 0.0f;
                return above.flat().length() < 0.01f && above.y > -0.01f &&
                       above.y < 0.01f + sinks_m;  // a moment after it has landed
            });
            const Box foot = Box::around(at, Vec3::all(0.01f));
            const bool sunk = distance(at, bag->seat_point()) < 0.01f;
            ASSERT_TRUE(on_spot || sunk || !places.support_of(foot).empty())
                << at.x << " " << at.y << " " << at.z;
            visited.insert(crow->brain->current_spot);
            visited.insert(crow->brain->find<CrowTend>("CrowTend")->station_id);
        }
        // What it may brush with a feather is not a wall, nor what its tail hangs over.
        Box body = crow->boxes().standing(at).grown(-0.02f);
        // Measured from the feet and not from the shrunken box, so the bottom is 6 cm up whatever
        // margin is taken off above.
        body.min.y = at.y + 0.06f;
        for (const RoomSolids::Solid& solid : solids->solids()) {
            const Node* thing = solids->things()[solid.thing].get();
            if (thing->name() == "cushion_nest_01" || thing->name() == "beanbag_01" ||
                as<const PlayToy>(thing))
                continue;  // soft, or touched in play
            ASSERT_FALSE(solid.box.overlaps(body))
                << "inside " << solids->things()[solid.thing]->name() << " at " << frame / 10.0
                << " s";
        }
    }
    remove_log_hook(hook);
    // front() is evaluated only when the check fails, and then the list is not empty.
    EXPECT_TRUE(complaints.empty()) << complaints.front();
    EXPECT_EQ(through, "");
    EXPECT_GT(activities.size(), 3u);
    EXPECT_GT(visited.size(), 3u);
}

// A pair passes with a direct way or with one stop at desk.home. That spot is the hub: if it is
// cut off, the pairs that have no direct way fail.
TEST_F(CrowLife, EverySpotCanBeReachedFromEveryOther) {
    const Vec3 home = crow->spots->get_spot("desk.home")->global_position();
    const auto can_go = [&](Vec3 from, Vec3 to) {
        return crow->locomotion->choose_kind(from, to, false) != CrowLocomotion::Kind::NONE;
    };
    for (const CrowSpot* from : crow->spots->spots()) {
        for (const CrowSpot* to : crow->spots->spots()) {
            const Vec3 a = from->global_position(), b = to->global_position();
            EXPECT_TRUE(from == to || can_go(a, b) || (can_go(a, home) && can_go(home, b)))
                << from->spot_id << " to " << to->spot_id;
        }
    }
}

class CrowRests : public testing::Test, protected PlayedRoom {};

// Saving is refused before the two have met, and again 5 cm away from a spot. After the last
// restore_pose nothing here saves outright, so open_again() has to carry the pose over.
TEST_F(CrowRests, WhereItWasWhenTheRoomOpensAgain) {
    CrowBehavior* crow = gameplay->behavior;
    EXPECT_FALSE(crow->brain->save_resting_pose(true)) << "they have not met yet";
    gameplay->session->commit_sections(
        {{"events", Json::object({{"met", Json::object({{"at", 1}})}})}});
    const Vec3 rested = crow->spots->get_spot("window.perch")->global_position();
    crow->locomotion->restore_pose(rested + Vec3{0.05f, 0, 0}, 1.0f);
    EXPECT_FALSE(crow->brain->save_resting_pose(true)) << "that is no place of its own";
    crow->locomotion->restore_pose(rested, 1.0f);

    open_again();
    crow = gameplay->behavior;
    EXPECT_EQ(crow->position(), rested);
    EXPECT_NEAR(crow->anchor->rotation().y, 1.0f, 1e-4f);
    EXPECT_EQ(crow->brain->current_spot, "window.perch");
}

// Its day goes on while the app is closed; what the player has just seen has not changed.
TEST_F(CrowLife, GoesOnWithItsDayWhileTheAppIsClosed) {
    // First the app is closed and opened at once, and the crow must sit where it sat; then six
    // nights pass, and it must be found asleep in at least half of them.
    know_player();
    crow->brain->set_calm(true);
    auto* tend = crow->brain->find<CrowTend>("CrowTend");
    crow->brain->activity = "tend";
    ASSERT_TRUE(until([&] { return tend->start("relax.beanbag"); }, 30));
    ASSERT_TRUE(until([&] { return tend->phase == CrowTend::Phase::STEP; }, 30));
    const Vec3 seat = crow->position();

    open_again();
    crow = gameplay->behavior;
    EXPECT_LT(distance(crow->position(), seat), 0.01f);
    EXPECT_TRUE(crow->seated());

    int asleep = 0;
    for (int night = 0; night < 6; ++night) {
        // The pause is told before the clock jumps, so the night falls into the time the app is
        // away.
        tree->notify(Notice::paused);
        const double day = 86400.0, now = Clock::unix_time() + 8 * 3600.0;
        const double past = std::fmod(now, day);
        // From 14:00 that is 24 + 3 - 14 = 13 hours; from 01:00 it is 2, for three o'clock has yet
        // to come that day.
        Clock::advance((past < 3 * 3600.0 ? 0.0 : day) + 3 * 3600.0 -
                       past);  // three in the morning
        open_again(End::KILLED);
        asleep += gameplay->behavior->is_sleeping();
    }
    EXPECT_GE(asleep, 3);

    crow = gameplay->behavior;
    crow->brain->set_calm(false);  // or it may lie in for long
    auto* nights = crow->brain->find<CrowTend>("CrowTend");
    ASSERT_TRUE(crow->is_sleeping() || nights->find_at(std::string(CrowTend::NEST)));
    // From three in the morning to ten.
    Clock::advance(7 * 3600.0);
    EXPECT_TRUE(until([&] { return !crow->is_sleeping(); }, 60)) << "in the morning it gets up";
}

// Nobody stands for ever over a question that is left open.
TEST_F(CrowRests, SitsDownOverALongQuestionAndAnswersTapsMeanwhile) {
    know_player();
    run(2.0);
    CrowBehavior* crow = gameplay->behavior;
    ASSERT_TRUE(gameplay->director->open_menu("chat_hub"));
    // The question is open while the runner's current step is a choice, and it stays so until
    // choose() is called.
    const auto waits = [&] {
        return gameplay->director->runner->current["type"].to_text() == "choice";
    };
    ASSERT_TRUE(until(waits, 30));
    run(6.0);
    bool answered = false;
    // One answer among nine taps is enough, as the clip is looked at straight after the tap and
    // need not be an act each time.
    for (int taps = 0; taps < 9; ++taps) {
        tap(on_screen(crow->position() + UP * 0.1f));
        answered |= crow->animator->playing().manner == CrowClip::Manner::ACTS;
    }
    EXPECT_TRUE(answered);
    EXPECT_TRUE(until([&] { return crow->seated(); }, 150));
    // The last option is taken, whichever it is; an end to the question is what lets the crow up
    // again.
    const Json options = gameplay->director->runner->current["options"];
    gameplay->director->runner->choose(options[options.size() - 1]["id"].to_text());
    EXPECT_TRUE(until([&] { return !crow->seated(); }, 5));
}
