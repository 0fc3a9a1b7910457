// Tells how the camera moves by itself: how often, how long, how fast, and whether it is ever
// inside a thing.
//
//     camera_moves hour [view=tap|along|room] [minutes=60] [hour=10]
//     camera_moves visits [count=150] [seed=1]
//                         both: [screen=upright|lying|tablet] [worst=5]
//
// `hour` watches the crow's own life from beside it. `visits` goes to the crow, into talks and
// close-ups with careless fingers, and home by the ways out that the screen shows; its exit code is
// the number of visits that did not come home.

#include <cstdio>
#include <filesystem>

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
