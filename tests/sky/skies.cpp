// Draws the room as the player sees it at many hours and in many weathers:
//
//     skies OUT.png [hours=5:10,7:40,13,17:50,23] [weather=clear,overcast,rain,storm,snow]
//
// Hours run across, weathers down. size=160 is the width of one picture, shape=2.17 its height
// beside that (0.46: a phone that lies). lights=1 turns the room's lights on; at=x,y,z and
// to=x,y,z place the eye elsewhere, fov=50 is its lens. columns=12 breaks the rows. curtains=0.8
// draws them so far, style=lace_sheer hangs others. sparkles=24 wait in the room, with what so many
// wake outside. wait=100 is how many frames of 1/30 s pass before each picture.
// screen=1 shows the buttons over it, too, as on a phone. grain=1 and curve=1 take it on film.
// counts=1 says how much was drawn for each picture; whole=1 draws each from scratch. focus=study
// begins a quiet hour, whose clock stands before the sky; that takes size=900.

#include <algorithm>
#include <cstdio>

#include "core/game_session.h"
#include "features/at_window/sparkle_wonder.h"
#include "features/window/curtain.h"
#include "features/window/curtain_wind.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"
#include "platform/device/clock.h"
#include "sky/lighting_rig.h"
#include "sky/outside_vista.h"
#include "sky/room_lights.h"
#include "sky/sky_clock.h"
#include "support/film_room.h"

namespace {

std::vector<std::string> parts_of(const std::string& text, char between) {
    const auto parts = split(text, between);
    return {parts.begin(), parts.end()};
}

float minutes_of(const std::string& text) {
    const auto parts = parts_of(text, ':');
    return std::stof(parts[0]) * 60.0f + (parts.size() > 1 ? std::stof(parts[1]) : 0.0f);
}

Vec3 point(const std::string& text) {
    const auto parts = parts_of(text, ',');
    return {std::stof(parts[0]), std::stof(parts[1]), std::stof(parts[2])};
}

}  // namespace

int main(int count, char** words) {
    FilmWords film(count, words);
    auto& [names, options] = film;
    if (names.empty()) {
        std::fprintf(stderr, "skies OUT.png [hours=7:40,13] [weather=clear,rain,storm] ...\n");
        return 2;
    }
    Clock::start({.by_frames = true, .set_start = true, .start_unix = 1780200000.0});
    const auto hours = parts_of(
        film.text("hours", "5:10,6,7:40,10,13,16:20,17:50,18:45,19:40,20:45,23,3:30"), ',');
    const auto weathers = parts_of(film.text("weather", "clear"), ',');
    const int width = static_cast<int>(film.number("size", 160.0f));
    const int height = static_cast<int>(static_cast<float>(width) * film.number("shape", 2.17f));
    std::vector<std::string> switches{"--qa", std::string(SparkleWonder::SWITCH)};
    if (film.number("shape", 2.17f) > 1.4f)
        switches.emplace_back("--portrait");
    FilmRoom stage({.name = "skies",
                    .width = width,
                    .height = height,
                    .switches = switches,
                    .units = options.contains("screen")
                                 ? (height > width ? 390.0f : 844.0f) / static_cast<float>(width)
                                 : 1.0f,
                    .frame_s = 1.0 / 30});
    Node& room = *stage.room;
    stage.run(40);
    auto& sky = *room.find<SkyClock>("SkyClock");
    auto& outside = *room.find<OutsideVista>("OutsideVista");
    auto& lights = *room.find<LightingRig>("LightingRig")->room_lights;
    if (lights.is_on() != options.contains("lights"))
        lights.toggle();
    room.find<LightingRig>("LightingRig")
        ->view->tune(
            {.film_grain = options.contains("grain"), .film_curve = options.contains("curve")});
    if (options.contains("curtains")) {
        auto& wind = *room.find<CurtainWind>("CurtainWind");
        wind.set_preview(film.text("style", ""));
        for (const bool left : {true, false})
            wind.curtain(left)->set_amount(film.number("curtains", 0.0f));
    }
    if (options.contains("at")) {
        auto& camera = room.make<Camera>("Eye");
        camera.set_transform(
            Transform::looking_at(point(options["at"]), point(film.text("to", "0,1.2,-3"))));
        camera.fov_deg = film.number("fov", 50.0f);
        camera.make_current();
    }

    if (options.contains("focus") || options.contains("screen")) {
        Json profile = stage.gameplay->session->snapshot();
        profile.edit("events").set("met", Json::object({{"at", 1}}));
        stage.gameplay->session->commit_snapshot(profile);
    }
    if (options.contains("focus")) {
        stage.gameplay->companion_from_star(options["focus"]);
        stage.run(400);  // until it reads
    }
    if (options.contains("sparkles")) {
        Json metadata = stage.gameplay->session->section("metadata");
        metadata.set("pending_sparkles", static_cast<int>(film.number("sparkles", 0.0f)));
        stage.gameplay->session->commit_sections({{"metadata", metadata}});
        sky.set_preview(static_cast<double>(minutes_of(hours[0])), {2026, 6, 10});
        stage.run(200);  // until they have woken it
    }

    const int all = static_cast<int>(hours.size() * weathers.size());
    const int columns =
        std::min(all, static_cast<int>(film.number("columns", static_cast<float>(hours.size()))));
    stage.lay_sheet(all, columns);
    SpaceWorld::main(stage.tree).draw_whole = options.contains("whole");
    for (const std::string& weather : weathers) {
        const bool storm = weather == "storm";
        outside.set_heavy_rain(storm ? 1.0f : 0.0f, true);
        for (const std::string& hour : hours) {
            sky.set_preview(static_cast<double>(minutes_of(hour)), {2026, 6, 10});
            sky.set_wish(storm ? Weather::RAIN : weather_named(weather), true);
            stage.run(static_cast<int>(film.number("wait", 100.0f)));  // sashes and lamps, too
            stage.shoot(options.contains("focus") || options.contains("screen"));
            const RenderCounts& drawn = SpaceWorld::main(stage.tree).counts;
            if (options.contains("counts"))
                std::printf("%s %s: %d draws, %d more for shadows, %d triangles\n", hour.c_str(),
                            weather.c_str(), drawn.draw_calls - drawn.shadow_calls,
                            drawn.shadow_calls, drawn.triangles);
        }
    }
    return stage.save(names[0]);
}
