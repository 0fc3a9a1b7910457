// Counts what a calm view costs on a phone, and who asks for it:
//
//     still_views room|talk|crow|follow|tea|pour|hour|rest [OUT.png] [seconds=20] [hour=12:00]
//                 [weather=clear|overcast|rain|storm|snow] [width=1170] [fps=30] [compare=60]
//                 [lies=1] [cpu=1] [after=5] [samples=1] [open=shop] [frames=0]
//
// With a picture's name it draws, and frames in the last picture what was drawn again, unless
// `frames` are 0. Without one it only counts, unless `cpu` wants to know the processor's time for
// each second as well. `open` names a page that lies over the room. Frames come as often as the app
// asks for them, at most `fps` a second. With `samples` it looks again every two and a half
// minutes: 20 make an hour of study.
// `compare` so many pictures are drawn both ways instead, what changed and then all of it, and
// must be equal; take a smaller width for that.

#include <algorithm>
#include <cstdio>
#include <ctime>

#include "core/game_session.h"
#include "features/companionship/companion_session.h"
#include "features/crow_anim/crow_animator.h"
#include "features/crow_views/crow_camera_adapter.h"
#include "features/talk_scenes/room_director.h"
#include "features/tea_time/tea_time.h"
#include "features/tea_time/tea_time_stage.h"
#include "features/ui/world_ui.h"
#include "platform/base/random.h"
#include "platform/base/text.h"
#include "room/camera_rig.h"
#include "sky/outside_vista.h"
#include "sky/sky_clock.h"
#include "support/film_room.h"

namespace {

constexpr int PHONE_PIXELS = 1'200'000;  // as many as a phone draws of the room
constexpr double SAMPLE_EVERY_S = 150.0;

void begin_hour(FilmRoom& stage, const char* mode) {
    Gameplay& game = *stage.gameplay;
    Json profile = game.session->snapshot();
    profile.edit("events").set("met", Json::object({{"at", 1}}));
    game.session->commit_snapshot(profile);
    game.companion_from_star(mode);
    for (int frame = 0;
         frame < 3000 && game.companion_session->phase() != CompanionSession::Phase::ACTIVE;
         ++frame)
        stage.run(1);
}

// Until the cups wait for the player; `pour` also lifts the pot over the first of them.
void begin_tea(FilmRoom& stage, bool pour) {
    TeaTime& tea = *stage.gameplay->find<TeaTime>(TeaTime::NODE);
    tea.start(TeaTime::Source::USER);
    for (int frame = 0; frame < 3000 && tea.phase() != TeaTime::Phase::POUR; ++frame)
        stage.run(1);
    stage.run(30);
    if (!pour)
        return;
    const Camera& eye = *stage.room->find<CameraRig>("CameraRig")->camera;
    const Vec2 from = eye.project(tea.stage->pot_centre()),
               to = eye.project(tea.stage->cup_place(TeaCup::PLAYER) + UP * 0.06f);
    constexpr int STEPS = 15;
    for (int step = 0; step <= STEPS; ++step) {
        const float way = static_cast<float>(step) / STEPS;
        InputEvent event{.kind = step ? InputEvent::Kind::drag : InputEvent::Kind::touch,
                         .position = lerp(from, to, way),
                         .pressed = true};
        stage.tree.dispatch(event);
        stage.run(1);
    }
}

}  // namespace

int main(int count, char** words) {
    FilmWords film(count, words);
    if (film.names.empty()) {
        std::fprintf(stderr, "still_views room|talk|crow|tea|pour|hour|rest [seconds=20] ...\n");
        return 2;
    }
    Random::repeat(7);  // the crow does the same each time
    const std::string& view = film.names[0];
    const bool lies = film.options.contains("lies");
    const int side = static_cast<int>(film.number("width", 1170.0f)),
              long_side = side * 2532 / 1170;
    const int width = lies ? long_side : side, height = lies ? side : long_side;
    const double fps = static_cast<double>(film.number("fps", 30.0f));
    Clock::start({.by_frames = true, .set_start = true, .start_unix = 1780200000.0});
    std::vector<std::string> switches{"--qa", "--gameplay-qa"};
    if (!lies)
        switches.emplace_back("--portrait");
    FilmRoom stage({.name = "still_views",
                    .width = width,
                    .height = height,
                    .switches = switches,
                    .units = 390.0f / static_cast<float>(side),
                    .frame_s = 1.0 / fps});
    stage.run(40);
    const std::string weather = film.text("weather", "clear");
    const bool storm = weather == "storm";
    stage.time_is(film.text("hour", "12:00"), storm ? Weather::RAIN : weather_named(weather));
    if (storm)
        stage.room->find<OutsideVista>("OutsideVista")->set_heavy_rain(1.0f, true);
    stage.run(60);
    if (view == "talk")
        stage.gameplay->director->start_topic("chat_hub");
    else if (view == "crow")
        stage.gameplay->first_below<CrowCameraAdapter>()->start_close();
    else if (view == "follow")
        stage.gameplay->first_below<CrowCameraAdapter>()->enter_follow_view();
    else if (view == "tea" || view == "pour")
        begin_tea(stage, view == "pour");
    else if (view == "hour")
        begin_hour(stage, "study");
    else if (view == "rest")
        begin_hour(stage, "relax");
    if (film.options.contains("open"))
        stage.gameplay->ui->open_panel(film.options["open"]);
    stage.run(static_cast<int>(static_cast<double>(film.number("after", 5.0f)) * fps));

    const int compare = static_cast<int>(film.number("compare", 0.0f));
    Arguments given = arguments();
    if (compare)
        given.user.push_back(format("--compare-pictures=%.1f", stage.tree.time() + 4.0));
    else if (film.names.size() > 1 && film.number("frames", 1.0f) > 0.0f)
        given.user.emplace_back("--show-redrawn");
    else if (film.names.size() == 1)
        given.user.emplace_back(film.options.contains("cpu") ? "--count-pictures" : "--count-only");
    set_arguments(given);
    SpaceWorld& world = SpaceWorld::main(stage.tree);
    world.quality.most_pixels = PHONE_PIXELS;
    FrameRenderer renderer;
    const Vec2 size{static_cast<float>(width), static_cast<float>(height)};
    struct Work {
        int frames = 0, triangles = 0, draws = 0;
    } part, whole;
    const auto count_work = [&] {
        constexpr float MOST = 0.7f;  // of the pixels
        Work& work = world.counts.redrawn > MOST ? whole : part;
        ++work.frames;
        work.triangles += world.counts.triangles;
        work.draws += world.counts.draw_calls;
    };
    const auto draw = [&](double seconds) {
        for (const double until = stage.tree.time() + seconds; stage.tree.time() < until;) {
            stage.run_frame(1.0 / std::min(fps, static_cast<double>(device().frame_cap())));
            world.counts = {};
            if (renderer.draw(stage.tree, size, false))
                stage.present();
            if (world.counts.triangles > 0)
                count_work();
        }
    };
    const double seconds =
        compare ? compare / fps : static_cast<double>(film.number("seconds", 20.0f));
    const int samples = static_cast<int>(film.number("samples", 1.0f));
    double frames = 0.0, shown = 0.0, pictures = 0.0, busy_s = 0.0;
    for (int sample = 0; sample < samples; ++sample) {
        if (sample > 0)
            stage.run(static_cast<int>(SAMPLE_EVERY_S * fps));
        draw(4.0);
        renderer.count_anew();
        part = whole = {};
        const std::clock_t began = std::clock();
        draw(seconds);
        const double busy = static_cast<double>(std::clock() - began) / CLOCKS_PER_SEC;
        busy_s += busy;
        frames += static_cast<double>(renderer.tally().frames);
        shown += static_cast<double>(renderer.tally().shown);
        pictures += renderer.tally().pictures;
        if (samples > 1)
            std::printf("%5.1f min: %.1f pictures, %.2f s of the processor (%s)\n",
                        stage.tree.time() / 60.0, renderer.tally().pictures / seconds,
                        busy / seconds, stage.gameplay->animator->current().c_str());
    }
    const double all_s = seconds * samples;
    std::printf(
        "%s: %.1f %% of the pixels, %.1f of %.1f frames shown and %.1f whole pictures a second\n",
        view.c_str(), 100.0 * pictures / frames, shown / all_s, frames / all_s, pictures / all_s);
    if (film.options.contains("cpu"))
        std::printf("%.2f s of the processor for each\n", busy_s / all_s);
    for (const auto& [work, what] : {std::pair(part, "partly drawn"), std::pair(whole, "whole")})
        if (work.frames > 0 && film.names.size() > 1)
            std::printf("%d pictures were %s: %d triangles in %d draws each\n", work.frames, what,
                        work.triangles / work.frames, work.draws / work.frames);
    std::fflush(stdout);
    renderer.print_logs();
    if (film.names.size() > 1)
        save_png(read_screen(width, height), film.names[1]);
    return 0;
}
