/*
 * Plays one finger's touches and drags into a filmed room and shoots pictures on the way. The
 * gestures let time pass through run(), which also counts down to the next picture, while send()
 * keeps the finger's last place for the next event's `relative`, for up() and for stroke().
 */
#pragma once

#include <algorithm>
#include <cmath>
#include <functional>

#include "support/film_room.h"

// A finger in a filmed room, and a picture every so many seconds from when `films` is set.
struct FilmFinger {
    FilmRoom& film;
    // `frame_s` has to be the room's own frame time, as each turn of run() asks the room for one
    // frame of its own length.
    float frame_s, every_s;
    int pictures = 12;
    float left_s = 0.0f;  // until the next picture
    int shot = 0;
    bool films = false;
    Vec2 finger;

    void run(float seconds) {
        for (int frame = 0; frame < std::lround(seconds / frame_s); ++frame) {
            film.run(1);
            // From zero, the first picture comes with the first frame once `films` is set. Adding
            // `every_s` keeps what was overshot, so lateness does not add up.
            if (films && shot < pictures && (left_s -= frame_s) <= 0.0f) {
                left_s += every_s;
                ++shot;
                film.shoot(true);
            }
        }
    }
    void send(InputEvent::Kind kind, Vec2 at, bool pressed) {
        InputEvent event{.kind = kind, .position = at, .pressed = pressed};
        event.relative = at - finger;
        finger = at;
        film.tree.dispatch(event);
    }
    void down(Vec2 at) { send(InputEvent::Kind::touch, at, true); }
    void up() { send(InputEvent::Kind::touch, finger, false); }
    void tap(Vec2 at) {
        down(at);
        run(0.07f);
        up();
    }
    // Along a line, or any other way from 0 to 1.
    void follow(float seconds, const std::function<Vec2(float)>& way) {
        // At least one step, so that even the shortest way reaches way(1).
        const int steps = std::max(1, static_cast<int>(std::lround(seconds / frame_s)));
        for (int i = 1; i <= steps; ++i) {
            send(InputEvent::Kind::drag, way(static_cast<float>(i) / static_cast<float>(steps)),
                 true);
            run(frame_s);
        }
    }
    void stroke(Vec2 to, float seconds) {
        follow(seconds, [from = finger, to](float t) { return lerp(from, to, t); });
    }
    [[nodiscard]] Vec2 seen(Vec3 place) const {
        return SpaceWorld::main(film.tree).camera()->project(place);
    }
    [[nodiscard]] float height() const { return film.tree.content_size().y; }
};
