// Draws a quiet hour as a strip and writes down what the crow does:
//
//     quiet_hour OUT.png [mode=study] [minutes=50] [every=2.5] [hour=16:30] [weather=clear]
//
// `every` so many minutes is a picture, after=30 from then on. moments=1 draws instead what it does
// by itself in that time, and acts=1 each of its actions at each of its places, in the middle of
// the movement; at=study.sip,study.write only there. start=1 begins before it has gone to its
// place, timer=25,5 is a 番茄钟, and sound=OUT.wav what is heard. size=390 is the width of one
// picture, points=390 that of the device, shape=2.17 its height beside that (0.46: a phone that
// lies), columns=10 breaks the rows. seat=1 looks from the player's seat.
//
// At the end it tells how the crow was seen at each of its places: how far from the camera its beak
// pointed (43 degrees show it best), and how much of the time it showed its back or was half
// hidden.
//
// breath=1 begins with a breath, stones=2 wait to be seen, and touches=FILE plays fingers, as the
// app's own switch does, from when the hour has begun.

#include <algorithm>
#include <map>
#include <set>

#include "core/device_settings.h"
#include "core/game_session.h"
#include "features/companionship/companion_session.h"
#include "features/companionship/focus_timers.h"
#include "features/companionship/study_activity.h"
#include "features/crow/crow_behavior.h"
#include "features/crow_anim/crow_animator.h"
#include "features/crow_views/view_room.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"
#include "platform/device/files.h"
#include "platform/device/touch_script.h"
#include "platform/space/camera.h"
#include "platform/space/space_world.h"
#include "sky/outside_vista.h"
#include "sky/sky_clock.h"
#include "support/film_room.h"

namespace {

// How one place showed the crow.
struct Seen {
    int looks = 0, backs = 0, hidden = 0;
    double aside_deg = 0.0;
};

struct Hour {
    FilmRoom& film;
    CompanionSession& session;
    const CrowAnimator& body;
    const CrowBehavior& crow;
    TouchScript fingers;
    double begun_s = -1.0;  // by the tree's clock, once fingers may play

    // Its clip, whenever that is another one.
    void run(double seconds, double step_s) {
        for (double passed = 0.0; passed < seconds; passed += step_s) {
            touch();
            film.run(1);
            look(step_s);
            if (std::exchange(clip, body.current()) != body.current())
                std::printf("%5.1f %-18s %s\n", session.time().minutes(),
                            session.study_activity->station_id().c_str(), clip.c_str());
        }
    }
    std::string clip;
    std::map<std::string, Seen> places;
    double next_look_s = 0.0;

    void tell() const {
        for (const auto& [place, seen] : places) {
            const double all = seen.looks;
            std::printf("%-18s %4.1f min, beak %3.0f deg aside, back %3.0f %%, hidden %3.0f %%\n",
                        place.c_str(), all / 60.0, seen.aside_deg / all, 100.0 * seen.backs / all,
                        100.0 * seen.hidden / all);
        }
    }

private:
    void look(double step_s) {
        constexpr float BACK_DEG = 100.0f;
        if ((next_look_s -= step_s) > 0.0 || crow.is_moving())
            return;
        next_look_s = 1.0;
        const Vec3 eye = SpaceWorld::main(film.tree).camera()->global_position();
        const Transform beak = body.beak_tip();
        const float aside =
            degrees(std::acos(dot(beak.basis.z.normalized(), (eye - beak.origin).normalized())));
        Seen& seen = places[session.study_activity->station_id()];
        ++seen.looks;
        seen.aside_deg += aside;
        seen.backs += aside > BACK_DEG;
        seen.hidden += !ViewRoom::shows_crow(*film.gameplay->world, eye, crow.position(),
                                             crow.anchor->scale().y);
    }
    void touch() {
        std::vector<InputEvent> input;
        std::vector<Notice> notices;
        if (begun_s >= 0.0)
            fingers.play(film.tree.time() - begun_s, film.tree.content_size(), input, notices);
        for (InputEvent& event : input)
            film.tree.dispatch(event);
        for (const Notice notice : notices)
            film.tree.notify(notice);
    }
};

// A loop is how it stays; all else is something that it does.
void film_moments(Hour& hour, double seconds, double step_s, int most) {
    std::string clip;
    for (double passed = 0.0; passed < seconds; passed += step_s) {
        hour.run(step_s, step_s);
        if (std::exchange(clip, hour.body.current()) == hour.body.current())
            continue;
        const CrowClip* row = hour.body.manifest.clip(clip);
        if (!row || row->loop || hour.crow.is_moving() || --most < 0)
            continue;
        const double middle = row->seconds * 0.45;
        hour.run(middle, step_s);
        passed += middle;
        hour.film.shoot(true);
    }
}

void film_acts(Hour& hour, const std::vector<std::string>& places, double step_s, int most) {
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
            if (--most < 0)
                continue;
            std::printf("      picture\n");
            hour.film.shoot(true);
        }
    }
}

void prepare(Gameplay& game, const FilmWords& film) {
    if (film.options.contains("seat"))
        DeviceSettings::shared().set_value("focus", "free_camera", false);
    const int stones = static_cast<int>(film.number("stones", 0.0f));
    Json profile = game.session->snapshot();
    profile.edit("events").set("met", Json::object({{"at", 1}}));
    profile.edit("wallet").set("golden_drops", stones);
    profile.edit("metadata").set("unformed_drops", stones);
    game.session->commit_snapshot(profile);
}

void begin(Gameplay& game, const FilmWords& film, const std::string& mode) {
    if (film.options.contains("timer")) {
        const std::string plan = film.text("timer", "");
        const std::vector<std::string_view> minutes = split(plan, ',');
        focus_timers::start(game, {.id = "film",
                                   .name = "学习",
                                   .focus_min = std::stoi(std::string(minutes.at(0))),
                                   .rest_min = std::stoi(std::string(minutes.at(1))),
                                   .mode = mode});
    } else if (film.options.contains("breath")) {
        game.request_companion(mode, true);
    } else {
        game.companion_from_star(mode);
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
    const float width = film.number("size", 390.0f), points = film.number("points", 390.0f);
    const bool quick = acts || film.options.contains("sound") || film.options.contains("touches");
    const double step_s = quick ? 1.0 / 30 : 0.1;
    std::vector<std::string> switches{"--qa"};
    if (shape > 1.4f)
        switches.emplace_back("--portrait");
    const SoundSystem sound(film_sound(film));
    Clock::start({.by_frames = true, .set_start = true, .start_unix = 1780200000.0});
    FilmRoom stage({.name = "quiet_hour",
                    .width = static_cast<int>(width),
                    .height = static_cast<int>(width * shape),
                    .switches = switches,
                    .units = points / width,
                    .frame_s = step_s,
                    .narrow_pt = static_cast<double>(points * std::min(1.0f, shape))});
    stage.run(static_cast<int>(8.0 / step_s));  // what the switch --qa looks at is done
    stage.time_is(film.text("hour", "16:30"), weather_named(film.text("weather", "clear")));

    const std::string mode = film.text("mode", "study");
    Gameplay& game = *stage.gameplay;
    prepare(game, film);
    Hour run{stage, *game.companion_session, *game.animator, *game.behavior};
    if (film.options.contains("touches")) {
        const std::string file = film.text("touches", "");
        std::string script;
        const FileResult read = Files().read(file, script);
        const std::string problem = read ? run.fingers.read(script) : "cannot be read";
        if (!problem.empty()) {
            std::fprintf(stderr, "%s: %s\n", file.c_str(), problem.c_str());
            return 2;
        }
    }
    begin(game, film, mode);
    while (!film.options.contains("start") &&
           run.session.phase() != CompanionSession::Phase::ACTIVE)
        run.run(step_s, step_s);
    run.begun_s = stage.tree.time();

    const double every_s = 60.0 * static_cast<double>(film.number("every", 2.5f));
    const double lasts_s = 60.0 * static_cast<double>(film.number("minutes", 50));
    const bool moments = film.options.contains("moments");
    const int shots = acts ? 120 : moments ? 60 : static_cast<int>(lasts_s / every_s);
    run.run(60.0 * static_cast<double>(film.number("after", 0.0f)), step_s);
    stage.lay_sheet(shots, static_cast<int>(film.number("columns", 10)));
    if (acts) {
        std::vector<std::string> places;
        const std::string at = film.text("at", "");
        for (const CrowStation& station : run.session.study_activity->stations().stations)
            if (at.empty() || ("," + at + ",").find("," + station.id + ",") != std::string::npos)
                places.push_back(station.id);
        film_acts(run, places, step_s, shots);
    } else if (moments) {
        film_moments(run, lasts_s, step_s, shots);
    } else {
        for (int shot = 0; shot < shots; ++shot) {
            run.run(every_s, step_s);
            stage.shoot(true);
        }
    }
    run.tell();
    return stage.save(film.names[0]);
}
