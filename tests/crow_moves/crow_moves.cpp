// Draws how the crow gets from one of its spots to another, as the player sees it from the seat:
//
//     crow_moves OUT.png desk.home window.perch [every=5] [count=24] [wide=0.7] [size=260] [skip=0]
//     crow_moves OUT.png desk.home turn=120
//     crow_moves OUT.png desk.home walk=desk.left     also hop=
//     crow_moves OUT.png desk.right haul=左边          drags its nest there
//     crow_moves OUT.png desk.home stay=study.book      at one of its places of work and rest
//     crow_moves OUT.png desk.home life=5             its own life, a picture every five seconds
//
// `every` counts frames of 1/60 s, `wide` the metres that fit into a picture.

#include <algorithm>
#include <cstdio>
#include <map>

#include "features/crow/crow_behavior.h"
#include "features/crow/crow_brain.h"
#include "features/crow/crow_spot.h"
#include "features/crow/crow_stays.h"
#include "features/crow_interaction/crow_haul.h"
#include "features/gameplay/gameplay.h"
#include "platform/base/image.h"
#include "platform/base/numbers.h"
#include "platform/canvas/canvas_stage.h"
#include "platform/device/arguments.h"
#include "platform/device/window.h"
#include "platform/render/screen_image.h"
#include "platform/render/space_renderer.h"
#include "platform/space/camera.h"
#include "platform/tree/scene_tree.h"
#include "scenes/main_scene.h"
#include "support/film.h"

namespace {

constexpr int COLUMNS = 8;
constexpr Vec3 SEAT{0.0f, 1.46f, 1.8f};

}  // namespace

int main(int count, char** words) {
    FilmWords film(count, words);
    auto& [names, options] = film;
    const auto number = [&](const char* key, float otherwise) {
        return film.number(key, otherwise);
    };
    if (names.size() < 2) {
        std::fprintf(stderr,
                     "crow_moves OUT.png FROM [TO] [turn=DEGREES] [walk=TO] [every=5 ...]\n");
        return 2;
    }
    Arguments given;
    given.tool_run = true;
    given.user_dir = "/tmp/mossglade_moves";
    given.user = {"--qa"};
    set_arguments(given);
    const int size = static_cast<int>(number("size", 260.0f));
    const Vec2 view{static_cast<float>(size), static_cast<float>(size)};
    Window window;
    if (const std::string problem = window.open("crow", view, true); !problem.empty()) {
        std::fprintf(stderr, "%s\n", problem.c_str());
        return 1;
    }

    SceneTree tree;
    tree.root().make<CanvasStage>("CanvasStage");
    tree.resize(view, view);
    Node& room = tree.root().add(make_main_scene());
    tree.frame(1.0 / 60);
    CrowBehavior& crow = *room.find<Gameplay>("Gameplay")->behavior;
    const auto place = [&](const std::string& id) {
        const CrowSpot* spot = crow.spots->get_spot(id);
        return spot ? spot->global_position() : Vec3::none();
    };
    using Kind = CrowLocomotion::Kind;
    std::string goal = names.size() > 2 ? names[2] : names[1];
    Kind preferred = Kind::NONE;
    for (const auto& [key, kind] : {std::pair{"walk", Kind::WALK}, std::pair{"hop", Kind::HOP}}) {
        if (options.contains(key)) {
            goal = options[key];
            preferred = kind;
        }
    }
    const Vec3 from = place(names[1]), to = place(goal);
    if (!from.finite() || !to.finite()) {
        std::fprintf(stderr, "no such spot\n");
        return 2;
    }
    crow.locomotion->restore_pose(from, radians(number("yaw", 40.0f)));

    auto& camera = room.make<Camera>("Close");
    const Vec3 middle = (from + to) * 0.5f + UP * 0.16f;
    const float wide = number("wide", std::max(0.42f, 1.25f * distance(from, to)));
    camera.set_transform(Transform::looking_at(SEAT, middle));
    camera.fov_deg = degrees(2.0f * std::atan(wide / 2.0f / distance(SEAT, middle)));
    camera.make_current();
    for (int frame = 0; frame < 60; ++frame)
        tree.frame(1.0 / 60);

    crow.brain->enabled = options.contains("life");
    if (options.contains("stay")) {
        crow.brain->enabled = true;
        crow.brain->left = 600.0f;
        crow.brain->activity = "tend";
        if (!crow.brain->find<CrowTend>("CrowTend")->start(options["stay"]))
            std::fprintf(stderr, "it does not go there now\n");
    } else if (crow.brain->enabled)
        options["every"] = std::to_string(60.0f * number("life", 5.0f));
    else if (options.contains("haul"))
        room.find<Gameplay>("Gameplay")
            ->first_below<CrowHaul>()
            ->go("cushion_nest_01", options["haul"]);
    else if (options.contains("turn"))
        crow.locomotion->hop_turn_to(crow.anchor->rotation().y + radians(number("turn", 0.0f)));
    else
        crow.move_to(to, preferred);
    std::printf("kind %d\n", static_cast<int>(crow.locomotion->kind));
    for (int frame = 0; frame < static_cast<int>(number("skip", 0.0f)); ++frame)
        tree.frame(1.0 / 60);

    TextureStore textures;
    SpaceRenderer renderer(textures);
    const int pictures = static_cast<int>(number("count", 24.0f)),
              every = static_cast<int>(number("every", 5.0f));
    Image sheet(size * COLUMNS, size * ((pictures + COLUMNS - 1) / COLUMNS));
    for (int picture = 0; picture < pictures; ++picture) {
        for (int frame = 0; frame < every; ++frame)
            tree.frame(1.0 / 60);
        renderer.draw(SpaceWorld::main(tree), {0, size, size, false, false}, tree.time());
        paste(read_screen(size, size), sheet, picture % COLUMNS * size, picture / COLUMNS * size);
    }
    return save_png(sheet, names[0]) ? 0 : 1;
}
