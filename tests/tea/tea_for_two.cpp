// Films a whole tea, from the crow's knock on the lid to both at the window:
//
//     tea_for_two OUT.png [hour=12:00] [size=320] [shape=2.16] [season=spring]
//
// shape is the picture's height beside its width: 0.46 is a phone that lies. sound=tea.wav writes
// what is heard meanwhile, and tea.wav.txt which sounds those were. from=lid shows 24
// pictures from that stage on, every=5 frames.
#include "core/device_settings.h"
#include "features/tea_time/tea_crow.h"
#include "features/tea_time/tea_time.h"
#include "features/tea_time/tea_time_stage.h"
#include "platform/base/text.h"
#include "room/camera_rig.h"
#include "sky/sky_clock.h"
#include "support/film_room.h"

namespace {

struct Ceremony {
    Ceremony(int width, int height)
        : film({.name = "tea_for_two",
                .width = width,
                .height = height,
                .switches = {"--qa", "--gameplay-qa"},
                .frame_s = 1.0 / 30}) {}

    void set_hour(const std::string& hour) {
        const auto time = split(hour, ':');
        const double minutes = std::stod(std::string(time[0])) * 60.0 +
                               (time.size() > 1 ? std::stod(std::string(time[1])) : 0.0);
        auto& clock = *film.room->find<SkyClock>("SkyClock");
        clock.set_preview(minutes, {2026, 4, 10});
        clock.set_wish(Weather::CLEAR_SKY, true);
    }

    void reach(TeaTime::Phase phase) {
        for (int frame = 0; frame < 1200 && tea->phase() != phase; ++frame)
            film.run(1);
    }
    void finger(Vec2 at, InputEvent::Kind kind, bool pressed) {
        InputEvent event{.kind = kind, .position = at, .pressed = pressed};
        film.tree.dispatch(event);
        film.run(1);
    }
    [[nodiscard]] Vec2 on_screen(Vec3 place) const {
        return film.room->find<CameraRig>("CameraRig")->camera->project(place);
    }
    void pour(TeaCup cup) {
        const Vec2 from = on_screen(tea->stage->pot_centre());
        const Vec2 to = on_screen(tea->stage->cup_place(cup) + UP * 0.06f);
        finger(from, InputEvent::Kind::touch, true);
        for (int step = 1; step <= 15; ++step)
            finger(lerp(from, to, static_cast<float>(step) / 15.0f), InputEvent::Kind::drag, true);
        film.run(75);
        film.shoot(true);
        for (int frame = 0; frame < 240 && tea->level(cup) < 0.99f; ++frame)
            film.run(1);
        std::printf("poured %.2f\n", tea->level(cup));
        finger(to, InputEvent::Kind::touch, false);
        film.run(40);
    }

    FilmRoom film;
    TeaTime* tea = nullptr;
};

}  // namespace

int main(int count, char** words) {
    FilmWords given(count, words);
    if (given.names.empty()) {
        std::fprintf(stderr, "tea_for_two OUT.png [hour=12:00] [shape=2.16] ...\n");
        return 2;
    }
    const float width = given.number("size", 320.0f), shape = given.number("shape", 2.16f);
    const std::string wav = given.options["sound"];
    const SoundSystem sound({.pace = SoundOptions::Pace::FRAMES,
                             .wav_file = wav,
                             .log_file = wav.empty() ? wav : wav + ".txt"});
    Ceremony run(static_cast<int>(width), static_cast<int>(width * shape));
    run.set_hour(given.options.contains("hour") ? given.options["hour"] : "12:00");
    const bool strip = given.options.contains("from");
    run.film.lay_sheet(strip ? 24 : 12, shape < 1.0f ? 3 : 6);
    run.film.run(30);
    run.tea = run.film.gameplay->find<TeaTime>(TeaTime::NODE);
    if (given.options.contains("season"))
        DeviceSettings::shared().set_value("tea_time", "season", given.options["season"]);
    std::string now;
    const double began = run.film.tree.time();
    run.tea->phase_changed.connect([&](const std::string& name) {
        now = name;
        std::printf("%6.1f s  %s\n", run.film.tree.time() - began, name.c_str());
    });
    run.tea->finished.connect([](TeaTime::Source, bool early) {
        std::printf("          %s\n", early ? "cut short" : "to its end");
    });
    run.tea->start(TeaTime::Source::USER);
    using enum TeaTime::Phase;
    if (strip) {
        for (int frame = 0; frame < 1200 && now != given.options["from"]; ++frame)
            run.film.run(1);
        for (int picture = 0; picture < 24; ++picture) {
            run.film.run(static_cast<int>(given.number("every", 5.0f)));
            run.film.shoot(true);
        }
        return run.film.save(given.names[0]);
    }
    run.reach(LID);
    run.film.run(50);
    run.film.shoot(true);
    run.reach(FLOWERS);
    run.film.run(10);
    run.film.shoot(true);
    run.reach(POUR);
    run.film.run(60);
    run.film.shoot(true);
    run.pour(TeaCup::PLAYER);
    run.film.shoot(true);
    run.pour(TeaCup::CROW);
    run.reach(PLAY);
    run.film.run(20);
    run.film.shoot(true);
    run.film.run(100);
    run.film.shoot(true);
    run.reach(SIP);
    run.film.run(25);
    run.film.shoot(true);
    const Vec2 cup = run.on_screen(run.tea->stage->cup_place(TeaCup::PLAYER) + UP * 0.06f);
    run.finger(cup, InputEvent::Kind::touch, true);
    run.film.run(30 * 20);
    run.film.shoot(true);
    run.finger(cup, InputEvent::Kind::touch, false);
    run.reach(AFTER);
    run.film.run(150);
    run.film.shoot(true);
    run.tea->leave();
    run.film.run(90);
    run.film.shoot(true);
    return run.film.save(given.names[0]);
}
