// Draws what the player sees while the camera goes to the crow and back:
//
//     crow_views OUT.png follow|along|close|talk|carry [SPOT] [to=SPOT]
//     [screen=upright|lying|tablet]
//                [every=6] [count=16] [size=150] [wait=90] [back=60]
//
// `wait` frames later it goes back to the room. Numbers of the camera's way go to the output: the
// fastest turn, in degrees a second, and the fastest move.

#include <algorithm>
#include <cstdio>

#include "core/game_session.h"
#include "features/crow/crow_behavior.h"
#include "features/crow/crow_brain.h"
#include "features/crow/crow_spot.h"
#include "features/crow_interaction/crow_carry.h"
#include "features/crow_views/crow_camera_adapter.h"
#include "features/talk_scenes/world_dialogue_adapter.h"
#include "platform/base/numbers.h"
#include "support/film_room.h"
#include "support/stage_placement.h"

namespace {

Vec3 goal_of(const std::string& spot, const CrowBehavior& crow) {
    const CrowSpot* found = crow.spots->get_spot(spot);
    return found ? found->global_position() : crow.position();
}

}  // namespace

int main(int count, char** words) {
    FilmWords film(count, words);
    if (film.names.size() < 2) {
        std::fprintf(stderr, "crow_views OUT.png follow|along|close|talk [SPOT] [every=6 ...]\n");
        return 2;
    }
    const std::string screen = film.options["screen"];
    const int size = static_cast<int>(film.number("size", 150.0f));
    const int width = screen == "lying"    ? size * 975 / 450
                      : screen == "tablet" ? size * 4 / 3
                                           : size;
    const int height = screen == "lying" || screen == "tablet" ? size : size * 975 / 450;
    FilmRoom stage({.name = "views", .width = width, .height = height, .units = 4.0f});
    Node& room = *stage.room;
    Gameplay& gameplay = *stage.gameplay;
    stage.run(30);
    if (!room.find("Placement")) {
        auto& placement = room.make<StagePlacement>("Placement");
        placement.put("desk", {0.0f, 0.703f, -0.165f}, {3.7f, 1.28f});
        placement.put("window_sill", {0.0f, 0.903f, -1.0f}, {2.8f, 0.4f});
    }
    auto& carry = *gameplay.first_below<CrowCarry>();
    CrowBehavior& crow = *gameplay.behavior;
    auto& camera = *gameplay.first_below<CrowCameraAdapter>();
    crow.brain->enabled = false;
    if (film.names.size() > 2)
        if (const CrowSpot* spot = crow.spots->get_spot(film.names[2]))
            crow.locomotion->restore_pose(spot->global_position(), radians(40.0f));
    stage.run(60);

    const int pictures = static_cast<int>(film.number("count", 16.0f)),
              every = static_cast<int>(film.number("every", 6.0f)),
              wait = static_cast<int>(film.number("wait", 54.0f));
    const int columns = std::max(1, std::min(pictures, 1400 / width));
    stage.lay_sheet(pictures, columns);
    const std::string& what = film.names[1];
    const Camera& eye = *crow.rig()->camera;
    const auto begin = [&] {
        if (what == "follow")
            camera.start_follow();
        else if (what == "along")
            camera.enter_follow_view();
        else if (what == "close")
            camera.start_close();
        else if (what == "talk")
            gameplay.director->start_topic("chat_hub");
        else if (what == "carry")
            carry.begin(eye.project(crow.position() + UP * 0.14f));
    };
    // Where the finger is, on its way to the spot `to`.
    const Vec3 start = crow.position(), goal = goal_of(film.options["to"], crow);
    const auto finger = [&](float t) {
        return eye.project(lerp(start, goal, smoothstep(0.0f, 1.0f, t))) +
               eye.project(start + UP * 0.14f) - eye.project(start);
    };
    const auto end = [&] {
        if (what == "talk")
            gameplay.director->close();
        else if (what == "carry")
            carry.release();
        else
            camera.exit_follow();
    };
    Transform before = eye.global_transform();
    float fastest_turn = 0.0f, fastest_move = 0.0f;
    begin();
    for (int picture = 0, frame = 0; picture < pictures; ++picture) {
        stage.shoot();
        for (int i = 0; i < every; ++i, ++frame) {
            if (frame == wait)
                end();
            if (carry.active())
                carry.drag(finger(static_cast<float>(frame - 30) / static_cast<float>(wait - 50)));
            stage.run(1);
            const Transform& now = eye.global_transform();
            const Quat turn = now.basis.rotation() * before.basis.rotation().inverse();
            fastest_turn = std::max(fastest_turn, degrees(turn.angle()) * 60.0f);
            fastest_move = std::max(fastest_move, distance(now.origin, before.origin) * 60.0f);
            before = now;
        }
    }
    std::printf("%s %s %s: fastest turn %.0f deg/s, fastest move %.2f m/s\n", what.c_str(),
                film.names.size() > 2 ? film.names[2].c_str() : "", screen.c_str(), fastest_turn,
                fastest_move);
    return stage.save(film.names[0]);
}
