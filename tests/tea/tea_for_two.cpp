// Films a whole tea, from the crow's knock on the lid to both at the window:
//
//     tea_for_two OUT.png [hour=12:00] [size=200] [shape=2.16] [season=spring]
//
// shape is the picture's height beside its width: 0.46 is a phone that lies. sound=tea.wav writes
// what is heard meanwhile, and tea.wav.txt which sounds those were. from=lid shows 24
// pictures from that stage on, every=5 frames.
#include "core/device_settings.h"
#include "features/talk_scenes/room_director.h"
#include "features/tea_time/tea_crow.h"
#include "features/tea_time/tea_time.h"
#include "features/tea_time/tea_time_stage.h"
#include "support/film_finger.h"

namespace {

constexpr float FRAME_S = 1.0f / 30.0f;

struct Ceremony : FilmFinger {
    // Gives up quietly after 1200 frames, 40 seconds of film, and the caller goes on from whatever
    // phase it is then. A phase that has already passed is waited for in vain.
    void reach(TeaTime::Phase phase) {
        for (int frame = 0; frame < 1200 && tea->phase() != phase; ++frame)
            film.run(1);
    }
    // Holds the pot over the cup for 75 frames, then for up to 240 more until the level is 0.99,
    // and prints what was reached. It takes one picture itself, which counts on the sheet.
    void pour(TeaCup cup) {
        const Vec2 over_cup = seen(tea->stage->cup_place(cup) + UP * 0.06f);
        down(seen(tea->stage->pot_centre()));
        stroke(over_cup, 0.5f);
        film.run(75);
        film.shoot(true);
        for (int frame = 0; frame < 240 && tea->level(cup) < 0.99f; ++frame)
            film.run(1);
        std::printf("poured %.2f\n", tea->level(cup));
        up();
        film.run(40);
    }

    // The base with film in it is set up before this member, so the lookup can use it.
    TeaTime* tea = film.gameplay->find<TeaTime>(TeaTime::NODE);
};

}  // namespace

int main(int count, char** words) {
    const FilmWords given(count, words);
    if (given.names.empty()) {
        std::fprintf(stderr, "tea_for_two OUT.png [hour=12:00] [shape=2.16] ...\n");
        return 2;
    }
    const SoundSystem sound(film_sound(given));
    FilmRoom film(phone(given, "tea_for_two", FRAME_S));
    film.time_is(given.text("hour", "12:00"));
    Ceremony run{{.film = film, .frame_s = FRAME_S}};
    const bool strip = given.options.contains("from");
    // The whole tea takes 12 pictures: ten below and one in each of the two pours.
    film.lay_sheet(strip ? 24 : 12, given.number("shape", 2.16f) < 1.0f ? 3 : 6);
    film.run(30);
    if (given.options.contains("season"))
        DeviceSettings::shared().set_value("tea_time", "season", given.text("season", ""));
    std::string now;
    const double began = film.tree.time();
    // Connected before start(), so that the first phase is heard too.
    run.tea->phase_changed.connect([&](const std::string& name) {
        now = name;
        std::printf("%6.1f s  %s\n", film.tree.time() - began, name.c_str());
    });
    run.tea->finished.connect([](TeaTime::Source, bool early) {
        std::printf("          %s\n", early ? "cut short" : "to its end");
    });
    run.tea->start(TeaTime::Source::USER);
    using enum TeaTime::Phase;
    if (strip) {
        // Nobody else pours for the player here, so both cups are filled before the wait.
        if (given.text("from", "") == "after") {  // it waits for somebody who pours
            run.reach(POUR);
            run.pour(TeaCup::PLAYER);
            run.pour(TeaCup::CROW);
            // One picture from each pour and the 24 to come.
            film.lay_sheet(26, 6);
            run.tea->crow->tuning.warms_itself = given.number("warms", 0.25f);
        }
        // At most 3000 frames, 100 seconds; a name that never comes is filmed from there all the
        // same.
        for (int frame = 0; frame < 3000 && now != given.text("from", ""); ++frame)
            film.run(1);
        if (now == "after")
            film.gameplay->director->close();  // it has told enough
        for (int picture = 0; picture < 24; ++picture) {
            film.run(static_cast<int>(given.number("every", 5.0f)));
            film.shoot(true);
        }
        return film.save(given.names[0]);
    }
    run.reach(LID);
    film.run(50);
    film.shoot(true);
    run.reach(FLOWERS);
    film.run(10);
    film.shoot(true);
    run.reach(POUR);
    film.run(60);
    film.shoot(true);
    run.pour(TeaCup::PLAYER);
    film.shoot(true);
    run.pour(TeaCup::CROW);
    run.reach(PLAY);
    film.run(20);
    film.shoot(true);
    film.run(100);
    film.shoot(true);
    run.reach(SIP);
    film.run(25);
    film.shoot(true);
    // The finger stays on the player's cup for 600 frames, 20 seconds, and is lifted only after
    // the picture.
    run.down(run.seen(run.tea->stage->cup_place(TeaCup::PLAYER) + UP * 0.06f));
    film.run(30 * 20);
    film.shoot(true);
    run.up();
    run.reach(AFTER);
    film.run(150);
    film.shoot(true);
    // Leaving is filmed as well: three seconds later comes the twelfth and last picture.
    run.tea->leave();
    film.run(90);
    film.shoot(true);
    return film.save(given.names[0]);
}
