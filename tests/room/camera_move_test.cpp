/*
 * Steps a CameraMove frame by frame toward poses that change under way, and measures the path it
 * takes. Film holds the move, the last pose and the greatest speeds so far; show() steps the move
 * for a stretch of time and hands the poses to see(), which compares each with the one before. The
 * last tests of the way round a box and of uneven or steady goals change the wanted pose between
 * frames.
 */
#include "room/camera_move.h"

#include <utility>

#include <gtest/gtest.h>

#include "platform/base/box.h"
#include "platform/base/numbers.h"

namespace {

constexpr Vec3 CROW{0.4f, 0.85f, 0.0f};
const CameraPose SEAT{{0.0f, 1.46f, 1.8f}, {0.0f, 1.17f, 0.237f}, 50.0f};

// The angle runs from +z towards +x. Since sine and cosine make a unit vector, the eye stays
// away_m from the crow on the floor plan at any angle, which the test of the arc relies on.
CameraPose beside(float side_deg, float away_m) {
    const float side = radians(side_deg);
    return {CROW + Vec3{std::sin(side) * away_m, 0.3f, std::cos(side) * away_m}, CROW, 40.0f, CROW};
}

struct Film {
    CameraMove move;
    CameraPose last = SEAT;
    float dt;
    float fastest_m = 0.0f, fastest_deg = 0.0f,
          hardest_m = 0.0f;  // the last: its change in a frame
    float speed_m = 0.0f;

    explicit Film(float fps) : dt(1.0f / fps) { move.cut(SEAT); }
    void see(const CameraPose& now) {
        const auto ahead = [](const CameraPose& pose) {
            return (pose.look - pose.eye).normalized();
        };
        const float m = distance(now.eye, last.eye) / dt;
        fastest_m = std::max(fastest_m, m);
        // The distance between two unit vectors stands for the angle in radians, which holds for
        // small turns: at 20 fps, 91 degrees a second is 4.55 degrees a frame, or 0.0794 either
        // way.
        fastest_deg = std::max(fastest_deg, degrees(distance(ahead(now), ahead(last))) / dt);
        // exchange() stores the new speed and yields the old one. The first frame is compared with
        // a speed of zero, so a sudden start counts as well.
        hardest_m = std::max(hardest_m, std::abs(m - std::exchange(speed_m, m)));
        last = now;
    }
    void show(const CameraPose& wanted, float seconds) {
        // Rounded, since the division may fall just short of a whole number. Passing dt itself as
        // the time gives exactly one frame.
        for (int frame = 0; frame < std::lround(seconds / dt); ++frame)
            see(move.step(wanted, dt));
    }
};

}  // namespace

TEST(CameraMove, GoesSoftlyAndWithinItsPaceWhateverIsAskedMeanwhile) {
    for (const float fps : {20.0f, 60.0f, 144.0f}) {
        SCOPED_TRACE(fps);
        Film film(fps);
        film.show(beside(10.0f, 1.0f), 0.3f);
        film.show(beside(-70.0f, 1.2f), 0.5f);  // in the middle of it
        film.show(SEAT, 0.2f);
        film.show(beside(30.0f, 0.8f), 3.0f);
        EXPECT_LT(film.fastest_m, 3.05f);
        EXPECT_LT(film.fastest_deg, 91.0f);
        // The allowed change grows with the frame time: 1.35 m/s at 20 fps, 0.85 at 60.
        EXPECT_LT(film.hardest_m, 0.6f + 15.0f * film.dt) << "no jerk";
        EXPECT_EQ(film.last.eye, beside(30.0f, 0.8f).eye);
        EXPECT_FALSE(film.move.underway());
    }
}

TEST(CameraMove, GoesRoundTheCrowNotThroughItAndKeepsItInThePicture) {
    Film film(60.0f);
    film.show(beside(60.0f, 1.0f), 3.0f);
    // A straight line between these two places would pass 0.5 m from the crow.
    for (int frame = 0; frame < 180; ++frame) {
        film.see(film.move.step(beside(-60.0f, 1.0f), film.dt));
        EXPECT_NEAR(distance(film.last.eye.flat(), CROW.flat()), 1.0f, 0.01f);
        EXPECT_LT(film.last.seen(CROW).length(), 0.02f);
    }
}

TEST(CameraMove, GoesAlongWithAGoalThatFliesUnevenly) {
    Film film(30.0f);
    film.show(beside(0.0f, 1.0f), 2.0f);
    CameraPose wanted = beside(0.0f, 1.0f);
    for (int frame = 0; frame < 60; ++frame) {
        const Vec3 way{1.0f * film.dt, frame % 2 ? 0.02f : -0.02f, 0.0f};
        wanted.eye += way;
        wanted.look += way;
        film.show(wanted, film.dt);
        ASSERT_LT(distance(film.last.eye, wanted.eye), 0.2f) << "after " << frame << " frames";
    }
}

TEST(CameraMove, RisesOverWhatStandsInItsWayAlsoWhenItsGoalMovesOn) {
    constexpr Box LAMP{{-0.1f, 0.7f, 0.8f}, {0.1f, 1.25f, 1.4f}};
    // Tests the segments between neighbouring poses, so a thin crossing between two clear points
    // is found too.
    const auto clear = [&](std::span<const CameraPose> way, Vec3) {
        for (std::size_t i = 1; i < way.size(); ++i)
            if (LAMP.enter(way[i - 1].eye, way[i].eye))
                return false;
        return true;
    };
    for (const bool moves_on : {false, true}) {
        SCOPED_TRACE(moves_on);
        const CameraPose before{{-0.7f, 1.1f, 1.1f}, {-0.7f, 1.1f, 0.0f}, 40.0f};
        const CameraPose past{{0.7f, 1.1f, 1.1f}, {0.7f, 1.1f, 0.0f}, 40.0f};
        CameraMove move;
        move.cut(before);
        CameraPose wanted = moves_on ? before : past;
        // The eye starts 0.4 m nearer, at x = -0.3, and gains 0.03 a frame, so the goal itself
        // passes through the box while the move is under way.
        wanted.eye.x += moves_on ? 0.4f : 0.0f;  // short of it, at first
        for (int frame = 0; frame < 240; ++frame) {
            wanted.eye.x = std::min(wanted.eye.x + 0.03f, past.eye.x);
            const CameraPose now = move.step(wanted, 1.0f / 60, {}, clear);
            ASSERT_FALSE(LAMP.contains(now.eye)) << now.eye.x << " " << now.eye.y;
        }
        EXPECT_FALSE(move.underway());
    }
}

TEST(CameraMove, FollowsASteadyGoalAndAFingerAtOnce) {
    Film film(60.0f);
    film.show(beside(0.0f, 1.0f), 2.0f);
    CameraPose wanted = beside(0.0f, 1.0f);
    for (int frame = 0; frame < 120; ++frame) {  // the crow sets off, and flies
        const float speed = std::min(1.0f, static_cast<float>(frame) / 30.0f);
        wanted.eye.x += speed * film.dt;
        wanted.look.x += speed * film.dt;
        film.show(wanted, film.dt);
        // At full speed the goal covers 0.0167 m a frame, so the camera may lag by only about an
        // eighth of that.
        EXPECT_LT(distance(film.last.eye, wanted.eye), 0.002f);
    }
    film.show(wanted, 1.0f);
    film.move.by_hand();
    wanted = beside(40.0f, 1.0f);
    // Nine frames for some 1.1 m: far quicker than the pace that the first test demands without
    // by_hand().
    film.show(wanted, 0.15f);
    EXPECT_LT(distance(film.last.eye, wanted.eye), 0.05f);
}
