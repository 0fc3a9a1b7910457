// Draws a whole tea, from the crow's knock on the lid to both at the window.
#include "features/tea_time/tea_crow.h"
#include "features/tea_time/tea_time.h"
#include "features/tea_time/tea_time_stage.h"
#include "room/camera_rig.h"
#include "support/film_room.h"

namespace {

struct Ceremony {
    explicit Ceremony(bool lies)
        : film({.name = "tea_for_two",
                .width = lies ? 690 : 320,
                .height = lies ? 320 : 690,
                .switches = {"--qa", "--gameplay-qa"},
                .frame_s = 1.0 / 30}) {}

    void reach(TeaTime::Phase phase) {
        for (int frame = 0; frame < 1200 && tea->phase() != phase; ++frame)
            film.run(1);
        std::printf("phase %d\n", static_cast<int>(tea->phase()));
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
    const bool lies = count > 2;
    Ceremony run(lies);
    run.film.lay_sheet(10, lies ? 3 : 5);
    run.film.run(30);
    run.tea = run.film.gameplay->find<TeaTime>(TeaTime::NODE);
    std::printf("started %d\n", run.tea->start(TeaTime::Source::USER));
    using enum TeaTime::Phase;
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
    run.pour(TeaCup::CROW);
    run.reach(PLAY);
    run.film.run(120);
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
    return run.film.save(count > 1 ? words[1] : "/tmp/tea_for_two.png");
}
