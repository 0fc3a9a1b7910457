// Draws what the player sees while the camera goes to the crow and back:
//
//     crow_views OUT.png follow|along|close|talk|carry|haul [SPOT] [to=SPOT,SPOT]
//                [screen=upright|lying|tablet] [every=6] [count=16] [size=150] [wait=54]
//
// `wait` frames later it goes back to the room, or the finger lets go and carries the crow on to
// the next of the spots. `haul` lets it drag its nest to the place `to`, seen from afar or, with
// `beside=1`, as who has tapped it; beside it, it flies from
// one of the spots to the next by itself. Numbers of the camera's way go to the output: the fastest
// turn, in degrees a second, the fastest move, the most that either changed from one frame to the
// next, and how far the crow's middle came from the picture's, as a share of the way to its edge.

#include <algorithm>
#include <cstdio>

#include "core/game_session.h"
#include "core/setting.h"
#include "features/crow/crow_behavior.h"
#include "features/crow/crow_brain.h"
#include "features/crow/crow_spot.h"
#include "features/crow_interaction/crow_carry.h"
#include "features/crow_interaction/crow_haul.h"
#include "features/crow_views/crow_camera_adapter.h"
#include "features/talk_scenes/room_director.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"
#include "sky/outside_vista.h"
#include "support/film_room.h"
#include "support/stage_placement.h"

namespace {

constexpr int START_FRAMES = 90;  // until the camera has come

Vec3 goal_of(std::string_view spot, const CrowBehavior& crow) {
    const CrowSpot* found = crow.spots->get_spot(spot);
    return found ? found->global_position() : crow.position();
}

}  // namespace

int main(int count, char** words) {
    FilmWords film(count, words);
    if (film.names.size() < 2) {
        std::fprintf(
            stderr, "crow_views OUT.png follow|along|close|talk|carry|haul [SPOT] [every=6 ...]\n");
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
    if (height > width)
        Setting<bool>{"view", "portrait_crop", true}.set(true);  // as on a phone
    room.find<OutsideVista>("OutsideVista")->set_weather("Sunny", true);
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
        else if (what == "haul")
            gameplay.first_below<CrowHaul>()->go("cushion_nest_01", film.options["to"]);
    };
    const auto end = [&] {
        if (what == "talk")
            gameplay.director->close();
        else
            camera.exit_follow();
    };
    // The finger takes the crow from spot to spot.
    Vec3 start;
    int held = 0;
    std::vector<std::string_view> goals;
    if (what != "haul")
        goals = split(film.options["to"], ',');
    const auto send = [&] {
        if (what == "carry" || goals.empty() || crow.is_moving())
            return;
        crow.move_to(goal_of(goals.front(), crow));
        goals.erase(goals.begin());
    };
    const auto lead_finger = [&] {
        if (what != "carry" || goals.empty())
            return;
        if (carry.phase() == CrowCarry::Phase::IDLE) {
            start = crow.position();
            held = 0;
            carry.begin(eye.project(start + UP * 0.14f));
        } else if (carry.active()) {
            const float way = static_cast<float>(++held - 30) / static_cast<float>(wait - 50);
            const Vec3 at = lerp(start, goal_of(goals.front(), crow), smoothstep(0.0f, 1.0f, way));
            Vec2 finger = eye.project(at) + eye.project(start + UP * 0.14f) - eye.project(start);
            const float screen_wide = stage.tree.content_size().x;  // the room moves on at its edge
            finger.x = std::clamp(finger.x, 0.04f * screen_wide, 0.96f * screen_wide);
            crow.rig()->drag_point = finger;
            carry.drag(finger);
            if (held == wait) {
                carry.release();
                crow.rig()->drag_point = {-1.0f, -1.0f};
                goals.erase(goals.begin());
            }
        }
    };
    Transform before = eye.global_transform();
    if (what == "haul" && film.number("beside", 0.0f) > 0.0f)
        camera.start_follow();
    else if (what == "haul")
        stage.look_at({0.7f, 0.75f, 0.0f}, film.number("wide", 1.2f));
    float fastest_turn = 0.0f, fastest_move = 0.0f, last_turn = 0.0f, last_move = 0.0f;
    float turn_jump = 0.0f, move_jump = 0.0f;
    Vec2 aside;
    begin();
    for (int picture = 0, frame = 0; picture < pictures; ++picture) {
        stage.shoot();
        for (int i = 0; i < every; ++i, ++frame) {
            if (frame == wait)
                end();
            lead_finger();
            if (frame > START_FRAMES)
                send();
            stage.run(1);
            const Transform& now = eye.global_transform();
            const Quat turn = now.basis.rotation() * before.basis.rotation().inverse();
            const float turned = degrees(turn.angle()) * 60.0f;
            const float moved = distance(now.origin, before.origin) * 60.0f;
            fastest_turn = std::max(fastest_turn, turned);
            fastest_move = std::max(fastest_move, moved);
            turn_jump = std::max(turn_jump, std::abs(turned - std::exchange(last_turn, turned)));
            move_jump = std::max(move_jump, std::abs(moved - std::exchange(last_move, moved)));
            before = now;
            if (frame > START_FRAMES) {
                const Vec2 half = stage.tree.content_size() / 2.0f;
                const Vec2 off = eye.project(crow.position() + UP * 0.1f) - half;
                aside = {std::max(aside.x, std::abs(off.x / half.x)),
                         std::max(aside.y, std::abs(off.y / half.y))};
            }
        }
    }
    std::printf(
        "%s %s %s: turn %.0f deg/s, by %.1f more in a frame; move %.2f m/s, by %.2f; "
        "crow aside %.2f, up or down %.2f\n",
        what.c_str(), film.names.size() > 2 ? film.names[2].c_str() : "", screen.c_str(),
        fastest_turn, turn_jump, fastest_move, move_jump, aside.x, aside.y);
    return stage.save(film.names[0]);
}
