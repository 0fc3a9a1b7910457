#pragma once

#include <algorithm>
#include <cstdio>
#include <string>
#include <vector>

#include "platform/base/numbers.h"
#include "platform/base/text.h"
#include "platform/canvas/control.h"
#include "platform/space/space_world.h"
#include "room/camera_rig.h"
#include "room/room_solids.h"

// What the room's camera does by itself, frame by frame: its moves, the fastest of them, and
// whether the eye was ever inside a thing. What a finger turns is the finger's, and what happens
// behind a fade nobody sees.
class CameraLog {
public:
    static constexpr float FASTEST_M = 3.0f, FASTEST_DEG = 90.0f;  // a second, that a film keeps

    struct Move {
        double begun_s = 0.0;
        float seconds = 0.0f, metres = 0.0f, turned_deg = 0.0f;
        float fastest_m = 0.0f, fastest_deg = 0.0f;  // a second
        const char* view = "";
    };

    // `led`: a finger leads the view in this frame.
    void see(CameraRig& rig, double now_s, float dt, bool led) {
        const Transform eye = rig.camera->global_transform();
        const auto* cover = rig.find<Control>("Cover/Shade");
        const bool dark =
            (cover && cover->opacity() > 0.9f) || SpaceWorld::of(rig).covered || !rig.initialized;
        fades += dark && !was_dark_;
        if (!dark)
            look_inside(rig, eye.origin, now_s);
        if (led)
            led_s_ = now_s;
        constexpr double LEADS_ON_S = 1.0;  // a flick turns on
        if (dark || was_dark_ || now_s - led_s_ < LEADS_ON_S || now_s < now_s_) {
            moving_ = false;
        } else {
            const float m = distance(eye.origin, before_.origin) / dt;
            const float deg =
                degrees((eye.basis.rotation() * before_.basis.rotation().inverse()).angle()) / dt;
            note(rig, now_s, dt, m, deg);
        }
        was_dark_ = dark;
        before_ = eye;
        now_s_ = now_s;
    }

    // The next picture is another one: the app comes back, or the phone lies down.
    void look_away() { was_dark_ = true; }

    [[nodiscard]] float fastest_m() const { return most(&Move::fastest_m); }
    [[nodiscard]] float fastest_deg() const { return most(&Move::fastest_deg); }
    [[nodiscard]] float longest_s() const { return most(&Move::seconds); }

    void print(const char* title, std::size_t worst = 5) const {
        std::printf(
            "%s: %zu moves, longest %.1f s, fastest %.2f m/s and %.0f deg/s, "
            "%d fades, %d frames inside a thing, %d right behind one%s\n",
            title, moves.size(), longest_s(), fastest_m(), fastest_deg(), fades, inside, behind,
            inside_what.c_str());
        std::vector<Move> sorted = moves;
        std::ranges::sort(sorted, std::greater{}, [](const Move& move) {
            return std::max(move.fastest_m / 3.0f, move.fastest_deg / 90.0f);
        });
        for (std::size_t i = 0; i < std::min(worst, sorted.size()); ++i)
            std::printf("    %7.1f s %-7s %4.1f s %5.2f m %4.0f deg, %5.2f m/s %4.0f deg/s\n",
                        sorted[i].begun_s, sorted[i].view, sorted[i].seconds, sorted[i].metres,
                        sorted[i].turned_deg, sorted[i].fastest_m, sorted[i].fastest_deg);
    }

    // What a film would not keep, since the last time somebody asked.
    std::string take_fault() { return std::exchange(fault_, {}); }

    std::vector<Move> moves;
    int inside = 0, behind = 0;  // frames
    int fades = 0;               // so often it went dark instead
    std::string inside_what;

private:
    void note(const CameraRig& rig, double now_s, float dt, float m, float deg) {
        constexpr float MOVES_M = 0.02f, MOVES_DEG = 1.0f;
        constexpr double PAUSE_S = 0.15;  // shorter, it is still the same move
        if (m > MOVES_M || deg > MOVES_DEG) {
            if (!moving_)
                moves.push_back({.begun_s = now_s, .view = CameraRig::name_of(rig.mode)});
            moving_ = true;
            last_s_ = now_s;
            Move& move = moves.back();
            move.seconds = static_cast<float>(now_s - move.begun_s) + dt;
            move.metres += m * dt;
            move.turned_deg += deg * dt;
            move.fastest_m = std::max(move.fastest_m, m);
            move.fastest_deg = std::max(move.fastest_deg, deg);
            if (m > FASTEST_M || deg > FASTEST_DEG)
                fault_ = format("the view leaps: %.2f m/s, %.0f deg/s (%s)", m, deg,
                                CameraRig::name_of(rig.mode));
        } else if (now_s - last_s_ > PAUSE_S) {
            moving_ = false;
        }
    }
    void look_inside(const CameraRig& rig, Vec3 eye, double now_s) {
        auto* solids = rig.parent()->find<RoomSolids>("RoomSolids");
        if (!solids)
            return;
        constexpr float LENS_M = 0.1f;  // nearer, a thing is all that one sees
        const Vec3 before = eye - rig.camera->global_transform().basis.z * LENS_M;
        if (rig.mode == CameraRig::Mode::OBJECT)
            close_up_ = eye;
        const bool close_up = eye == close_up_;  // its picture stands until it is dark
        for (const RoomSolids::Solid& solid : solids->solids()) {
            const bool in = solid.box.contains(eye);
            if (!in && (close_up || !solid.box.enter(eye, before)))
                continue;
            ++(in ? inside : behind);
            if (now_s - inside_s_ > 1.0) {
                const std::string what = format("%s %s at %.1f (%s)", in ? "inside" : "behind",
                                                solids->things()[solid.thing]->name().c_str(),
                                                now_s, CameraRig::name_of(rig.mode));
                inside_what += " " + what;
                fault_ = "the eye is " + what + format(" %.2f %.2f %.2f", eye.x, eye.y, eye.z);
            }
            inside_s_ = now_s;
            return;
        }
    }
    [[nodiscard]] float most(float Move::* of) const {
        float found = 0.0f;
        for (const Move& move : moves)
            found = std::max(found, move.*of);
        return found;
    }

    std::string fault_;
    Transform before_;
    Vec3 close_up_ = Vec3::none();
    double now_s_ = 1e9, last_s_ = 0.0, led_s_ = -10.0, inside_s_ = -10.0;
    bool moving_ = false, was_dark_ = false;
};
