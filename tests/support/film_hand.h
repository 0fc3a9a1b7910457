/*
 * Plays touches and drags of two fingers into a filmed room, with one frame after each event; `at`
 * keeps where each finger was last, for lift() and for the next drag.
 */
#pragma once

#include <array>

#include "support/film_room.h"

// Fingers on the picture of a `FilmRoom`; each event has its frame.
struct FilmHand {
    FilmRoom& film;
    std::array<Vec2, 2> at{};

    [[nodiscard]] Vec2 on_screen(Vec3 point) const {
        return SpaceWorld::main(film.tree).camera()->project(point);
    }
    void press(int finger, Vec2 point, bool down = true) {
        at[finger] = point;
        InputEvent event{.kind = InputEvent::Kind::touch, .position = point, .pressed = down};
        event.index = finger;
        film.tree.dispatch(event);
        film.run(1);
    }
    void lift(int finger) { press(finger, at[finger], false); }
    void move(int finger, Vec2 to, int frames = 10) {
        const Vec2 from = at[finger];
        for (int i = 1; i <= frames; ++i) {
            // Reckoned from the start, not from the last place, so that rounding does not add up:
            // 100 pixels in 10 frames are 10 for each event.
            const Vec2 next = from + (to - from) * (static_cast<float>(i) / frames);
            InputEvent event{.kind = InputEvent::Kind::drag, .position = next, .pressed = true};
            event.relative = next - at[finger];
            event.index = finger;
            at[finger] = next;
            film.tree.dispatch(event);
            film.run(1);
        }
    }
};
