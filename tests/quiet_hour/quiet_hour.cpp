// Draws a quiet hour as a strip and writes down what the crow does:
//
//     quiet_hour OUT.png [mode=study] [minutes=50] [every=2.5] [hour=16:30] [weather=clear]
//
// `every` so many minutes is a picture. acts=1 draws each of its actions at each of its places
// instead, in the middle of the movement; at=study.sip,study.write only there. size=390 is the
// width of one picture, shape=2.17 its height beside that (0.46: a phone that lies), columns=10
// breaks the rows. seat=1 looks from the player's seat. Sizes are points: smaller phones than 390
// do not exist.

#include <algorithm>
#include <set>

#include "core/device_settings.h"
#include "core/game_session.h"
#include "features/companionship/companion_session.h"
#include "features/companionship/study_activity.h"
#include "features/crow/crow_behavior.h"
#include "features/crow_anim/crow_animator.h"
#include "platform/base/text.h"
#include "sky/outside_vista.h"
#include "sky/sky_clock.h"
#include "support/film_room.h"

namespace {

struct Hour {
    FilmRoom& film;
    CompanionSession& session;
    const CrowAnimator& body;

    // Its clip, whenever that is another one.
    void run(double seconds, double step_s) {
        for (double passed = 0.0; passed < seconds; passed += step_s) {
            film.run(1);
            if (std::exchange(clip, body.current()) != body.current())
                std::printf("%5.1f %-18s %s\n", session.time().minutes(),
                            session.study_activity->station_id().c_str(), clip.c_str());
        }
    }
    std::string clip;
};

void film_acts(Hour& hour, const std::vector<std::string>& places, double step_s) {
    StudyActivity& study = *hour.session.study_activity;
    for (const std::string& place : places) {
        if (!study.take(place)) {
            std::printf("%s: no place\n", place.c_str());
            continue;
        }
        study.go();
        std::set<std::string> seen;
        constexpr double LONGEST_S = 600.0;
        for (double passed = 0.0; passed < LONGEST_S && study.station_id() == place;) {
            const std::string clip = hour.body.current();
            hour.run(step_s, step_s);
            passed += step_s;
            if (clip == hour.body.current() || !seen.insert(hour.body.current()).second)
                continue;
            const CrowClip* row = hour.body.manifest.clip(hour.body.current());
            const double middle = row && !row->loop ? row->seconds * 0.45 : 2.0;
            hour.run(middle, step_s);
            passed += middle;
            std::printf("      picture\n");
            hour.film.shoot(true);
        }
    }
}

}  // namespace

int main(int count, char** words) {
    FilmWords film(count, words);
    if (film.names.empty()) {
        std::fprintf(stderr, "quiet_hour OUT.png [mode=study] [minutes=50] [every=2.5] ...\n");
        return 2;
    }
    const bool acts = film.options.contains("acts");
    const float shape = film.number("shape", 2.17f);
    const int width = static_cast<int>(film.number("size", 390.0f));
    const double step_s = acts ? 1.0 / 30 : 0.1;
    std::vector<std::string> switches{"--qa"};
    if (shape > 1.4f)
        switches.emplace_back("--portrait");
    Clock::start({.by_frames = true, .set_start = true, .start_unix = 1780200000.0});
    FilmRoom stage({.name = "quiet_hour",
                    .width = width,
                    .height = static_cast<int>(static_cast<float>(width) * shape),
                    .switches = switches,
                    .frame_s = step_s});
    stage.run(40);
    stage.time_is(film.text("hour", "16:30"), weather_named(film.text("weather", "clear")));

    const std::string mode = film.text("mode", "study");
    if (film.options.contains("seat"))
        DeviceSettings::shared().set_value("focus", "free_camera", false);
    Gameplay& game = *stage.gameplay;
    Json profile = game.session->snapshot();
    profile.edit("events").set("met", Json::object({{"at", 1}}));
    game.session->commit_snapshot(profile);
    Hour run{stage, *game.companion_session, *game.animator, {}};
    game.companion_from_star(mode);
    while (run.session.phase() != CompanionSession::Phase::ACTIVE)
        run.run(step_s, step_s);

    const double every_s = 60.0 * static_cast<double>(film.number("every", 2.5f));
    const int shots =
        acts ? 60
             : static_cast<int>(60.0 * static_cast<double>(film.number("minutes", 50)) / every_s);
    stage.lay_sheet(shots, static_cast<int>(film.number("columns", 10)));
    if (acts) {
        std::vector<std::string> places;
        const std::string at = film.text("at", "");
        for (const CrowStation& station : run.session.study_activity->stations().stations)
            if (at.empty() || ("," + at + ",").find("," + station.id + ",") != std::string::npos)
                places.push_back(station.id);
        film_acts(run, places, step_s);
    } else {
        for (int shot = 0; shot < shots; ++shot) {
            run.run(every_s, step_s);
            stage.shoot(true);
        }
    }
    return stage.save(film.names[0]);
}
