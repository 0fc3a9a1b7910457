// Tells how the camera moves by itself: how often, how long, how fast, and whether it is ever
// inside a thing.
//
//     camera_moves hour [view=tap|along|room] [minutes=60] [hour=10]
//     camera_moves visits [count=150] [seed=1]
//     camera_moves carry [columns=9] [rows=14]
//                         all: [screen=upright|lying|tablet] [worst=5]
//
// `hour` watches the crow's own life from beside it. `visits` goes to the crow, into talks and
// close-ups with careless fingers, and home by the ways out that the screen shows; its exit code is
// the number of visits that did not come home. `carry` takes the crow to places all over the
// picture, lets go, and tells where it did not land below its place in the air, and what it went
// through on the way.

#include <cstdio>
#include <filesystem>

#include "features/crow/crow_brain.h"
#include "features/crow/crow_landing.h"
#include "features/crow/crow_spot.h"
#include "features/crow_interaction/crow_carry.h"
#include "features/crow_views/view_room.h"
#include "platform/device/device.h"
#include "platform/device/folders.h"
#include "support/film.h"
#include "support/random_visits.h"

namespace {

class Hour : PlayedRoom {
public:
    using PlayedRoom::Options;

    explicit Hour(const Options& options) : PlayedRoom(options) { know_player(); }

    void watch(const std::string& view, double minutes, std::size_t worst) {
        run(3.0);
        auto& camera = *gameplay->first_below<CrowCameraAdapter>();
        CameraRig& rig = gameplay->inspection->rig();
        CameraLog log;
        int frames = 0, out = 0, hidden = 0, flights = 0;
        bool flies = false;
        after_frame = [&] {
            log.see(rig, tree->time(), 1.0f / 60, false);
            const CrowBehavior& crow = *gameplay->behavior;
            flights += !std::exchange(flies, crow.locomotion->flying()) && flies;
            ++frames;
            out += !rig.camera->in_view(crow.position() + UP * 0.1f);
            if (frames % 15 == 0)
                hidden +=
                    15 * !ViewRoom::shows_crow(*gameplay->world, rig.camera->global_position(),
                                               crow.position(), 0.6f);
        };
        if (view == "along")
            camera.enter_follow_view();
        else if (view == "tap")
            camera.start_follow();
        run(minutes * 60.0);
        log.print(view.c_str(), worst);
        std::printf(
            "    %d flights; the crow outside the picture for %.1f %% of the time, behind "
            "things for %.1f %%\n",
            flights, 100.0 * out / frames, 100.0 * hidden / frames);
    }
};

class Hand : PlayedRoom {
public:
    using PlayedRoom::Options;

    explicit Hand(const Options& options) : PlayedRoom(options) { settle_in(); }

    void carry_everywhere(int columns, int rows) {
        run(3.0);
        CrowBehavior& crow = *gameplay->behavior;
        const Vec3 home = crow.spots->get_spot("desk.home")->global_position();
        CameraRig& rig = gameplay->inspection->rig();
        int carried = 0, thrown = 0, stuck = 0, through = 0;
        for (int i = 0; i < columns * rows; ++i) {
            crow.brain->enabled = false;
            crow.stop_for_user();
            crow.locomotion->restore_pose(home, 0.5f);
            rig.room_angles = {};
            run(1.0);
            const Vec2 share{(static_cast<float>(i % columns) + 0.5f) / static_cast<float>(columns),
                             (static_cast<float>(i / columns) + 0.5f) / static_cast<float>(rows)};
            const Trip trip = carry(on_screen(home + UP * 0.1f), tree->content_size() * share);
            if (!trip.held) {
                std::printf("    %2.0f %2.0f %%: not taken up\n", 100 * share.x, 100 * share.y);
                continue;
            }
            ++carried;
            const float off = distance(trip.hung.flat(), trip.landed.flat());
            const float behind = distance(trip.hung.flat(), trip.pointed.flat());
            thrown += off > OFF_M && trip.over_something;
            stuck += behind > OFF_M;
            through += trip.inside > 0;
            if (off > OFF_M || behind > OFF_M || trip.inside > 0)
                std::printf(
                    "    %2.0f %2.0f %%: hung at %.2f %.2f %.2f%s, landed %.2f m aside at %.2f "
                    "%.2f %.2f%s%s\n",
                    100 * share.x, 100 * share.y, trip.hung.x, trip.hung.y, trip.hung.z,
                    trip.over_something ? "" : " over nothing", off, trip.landed.x, trip.landed.y,
                    trip.landed.z,
                    behind > OFF_M ? format(", %.2f m from the finger's place", behind).c_str()
                                   : "",
                    trip.inside > 0 ? format(", through things for %d frames", trip.inside).c_str()
                                    : "");
        }
        std::printf(
            "%d times carried: %d landed more than %.2f m aside though they hung over something, "
            "%d hung back behind the finger, %d went through things\n",
            carried, thrown, OFF_M, stuck, through);
    }

private:
    static constexpr float OFF_M = 0.15f;

    struct Trip {
        bool held = false, over_something = false;
        Vec3 hung, pointed, landed;
        int inside = 0;  // frames
    };
    Trip carry(Vec2 from, Vec2 to) {
        CrowBehavior& crow = *gameplay->behavior;
        CrowCarry& hand = *gameplay->first_below<CrowCarry>();
        Trip trip;
        touch(from, true);
        run(0.8);
        trip.held = hand.active();
        after_frame = [&] {
            const auto phase = hand.phase();
            trip.inside +=
                (phase == CrowCarry::Phase::HELD || phase == CrowCarry::Phase::DROPPING) &&
                !CrowLanding::clear(*gameplay->world, crow, crow.position());
        };
        constexpr int STEPS = 50;
        for (int i = 1; i <= STEPS; ++i) {
            InputEvent event{
                .kind = InputEvent::Kind::drag,
                .position = lerp(from, to, smoothstep(0.0f, 1.0f, static_cast<float>(i) / STEPS)),
                .pressed = true};
            tree->dispatch(event);
            run(1.0 / 60);
        }
        run(1.2);
        trip.hung = crow.position();
        trip.pointed = hand.goal();
        trip.over_something = CrowLanding::below(*gameplay->world, crow, trip.hung).hit;
        touch(to, false);
        until([&] { return hand.phase() == CrowCarry::Phase::IDLE; }, 8.0);
        after_frame = nullptr;
        trip.landed = crow.position();
        return trip;
    }
};

}  // namespace

int main(int count, char** words) {
    const FilmWords given(count, words);
    const std::string screen = given.text("screen", "upright");
    const Vec2 size = screen == "lying"    ? Vec2{844, 390}
                      : screen == "tablet" ? Vec2{1024, 768}
                                           : Vec2{390, 844};
    Arguments own = arguments();
    own.user_dir =
        join_path(std::filesystem::temp_directory_path().string(),
                  "mossglade_camera_" + screen + given.text("view", "") + given.text("seed", ""));
    set_arguments(own);
    Screen shown;
    shown.window = size;
    device().set_screen(shown);
    constexpr double MIDNIGHT = 1781020800.0;  // 10 June 2026, eight hours east
    Hour::Options options;
    options.switches = {};
    if (screen == "upright")
        options.switches.emplace_back("--portrait");
    options.screen = size;
    options.start_unix = static_cast<std::int64_t>(
        MIDNIGHT + 3600.0 * static_cast<double>(given.number("hour", 10)));
    const auto worst = static_cast<std::size_t>(given.number("worst", 5));
    if (given.names.empty() || given.names[0] == "hour") {
        options.tool_run = true;
        Hour(options).watch(given.text("view", "tap"), given.number("minutes", 60), worst);
        return 0;
    }
    if (given.names[0] == "carry") {
        options.tool_run = true;
        Hand(options).carry_everywhere(static_cast<int>(given.number("columns", 9)),
                                       static_cast<int>(given.number("rows", 14)));
        return 0;
    }
    RandomVisits player(options, static_cast<unsigned>(given.number("seed", 1)));
    int lost = 0;
    const int visits = static_cast<int>(given.number("count", 150));
    for (int i = 0; i < visits; ++i) {
        player.tells = i + 1 == static_cast<int>(given.number("tell", 0)) ||
                       player.now() > given.number("from", 1e9f);
        const std::string wrong = player.visit();
        if (wrong.empty())
            continue;
        ++lost;
        std::printf("visit %d: %s\n", i + 1, wrong.c_str());
    }
    std::printf("%d visits, %d did not come home\n", visits, lost);
    player.log.print("on the way", worst);
    return std::min(lost, 100);
}
