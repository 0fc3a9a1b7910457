// Draws what the crow wears, holds, thinks and feels, in its room:
//
//     crow_things OUT.png think|pull|read|page|sleep|dance|cry|stand|hop|dark|beanbag  [every=10]
//     [count=16] [skip=0]
//
// wear=wear_scarf,wear_beanie dresses it first. wide=0.5 comes as close as that many metres;
// without it the whole phone is seen, as from the player's seat. size=260 is the width of one
// picture, hour=night another light.

#include <algorithm>
#include <cstdio>
#include <functional>
#include <map>

#include "features/crow/crow_behavior.h"
#include "features/crow_anim/crow_animator.h"
#include "features/crow_anim/crow_book_from_bag.h"
#include "features/crow_anim/crow_reader.h"
#include "features/crow_wear/crow_wardrobe.h"
#include "features/gameplay/gameplay.h"
#include "features/room_set/open_book.h"
#include "features/room_set/soft_beanbag.h"
#include "features/talk_scenes/dark_room.h"
#include "platform/base/image.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"
#include "platform/canvas/canvas_stage.h"
#include "platform/device/arguments.h"
#include "platform/device/window.h"
#include "platform/render/canvas_renderer.h"
#include "platform/render/screen_image.h"
#include "platform/render/space_renderer.h"
#include "platform/space/camera.h"
#include "platform/tree/scene_tree.h"
#include "scenes/main_scene.h"
#include "sky/outside_vista.h"
#include "support/film.h"

namespace {

constexpr Vec3 SEAT{0.0f, 1.46f, 1.8f};

struct Act {
    Node& room;
    CrowBehavior& crow;
    CrowAnimator& body;

    OpenBook& book() const { return room.make<OpenBook>("Book"); }
    // Before the crow, a little to the side, so that the player sees its face and the pages.
    [[nodiscard]] Vec3 book_place() const { return crow.anchor->to_global({0.0f, 0.0f, 0.24f}); }
    [[nodiscard]] Vec3 to_crow() const { return -crow.anchor->global_transform().basis.z; }

    void pull() const { body.book_from_bag()->pull_out(book(), book_place(), to_crow()); }
    void read() const {
        OpenBook& open = book();
        open.stand_on(book_place(), to_crow());
        body.reader()->start(open, 1, 8);
    }
};

const std::map<std::string, std::function<void(const Act&)>> ACTS{
    {"think",
     [](const Act& act) {
         act.body.think({"star", "peanut", "heart"}, 8.0f);
     }},
    {"pull", [](const Act& act) { act.pull(); }},
    {"read", [](const Act& act) { act.read(); }},
    {"page",
     [](const Act& act) {
         OpenBook& open = act.book();
         open.stand_on(act.crow.position() + Vec3{-0.2f, 0.0f, 0.1f}, SEAT - act.crow.position());
         open.turn_page();
     }},
    {"sleep", [](const Act& act) { act.body.play("sleeping"); }},
    {"dance", [](const Act& act) { act.body.play("dance"); }},
    {"cry", [](const Act& act) { act.body.play("cry_quiet_in"); }},
    {"stand", [](const Act&) {}},
    {"beanbag",
     [](const Act& act) {
         auto& bag = *act.room.tree()->first<SoftBeanbag>(SoftBeanbag::GROUP);
         act.crow.locomotion->restore_pose(bag.seat_point(), radians(-60.0f));
         act.body.play("beanbag_settle");
         bag.play("beanbag_settle");
         act.room.find<Camera>("Close")->set_transform(Transform::looking_at(
             bag.seat_point() + Vec3{-0.9f, 0.5f, 1.1f}, bag.seat_point() + UP * 0.08f));
     }},
    {"hop", [](const Act& act) { act.body.play("happy_hop"); }},
    {"dark", [](const Act& act) { act.room.make<DarkRoom>("Dark").enter(); }},
};

}  // namespace

int main(int count, char** words) {
    FilmWords film(count, words);
    auto& [names, options] = film;
    const auto number = [&](const char* key, float otherwise) {
        return film.number(key, otherwise);
    };
    if (names.size() < 2 || !ACTS.contains(names[1])) {
        std::fprintf(
            stderr,
            "crow_things OUT.png think|pull|read|page|sleep|dance|cry|stand|hop|dark|beanbag "
            "[wide=0.5 ...]\n");
        return 2;
    }
    Arguments given;
    given.tool_run = true;
    given.user_dir = "/tmp/mossglade_things";
    given.user = {"--qa"};
    set_arguments(given);
    const bool close = options.contains("wide");
    const int width = static_cast<int>(number("size", 260.0f)),
              height = close ? width : width * 844 / 390;
    const Vec2 view{static_cast<float>(width), static_cast<float>(height)};
    Window window;
    if (const std::string problem = window.open("crow", view, true); !problem.empty()) {
        std::fprintf(stderr, "%s\n", problem.c_str());
        return 1;
    }

    SceneTree tree;
    auto& stage = tree.root().make<CanvasStage>("CanvasStage");
    tree.resize(view, view);
    Node& room = tree.root().add(make_main_scene());
    tree.frame(1.0 / 60);
    if (options["hour"] == "night")
        room.find<OutsideVista>("OutsideVista")->set_weather("Night", true);
    CrowBehavior& crow = *room.find<Gameplay>("Gameplay")->behavior;
    crow.claim("things", 100, CrowClaims::Kind::STAGED, true);
    crow.locomotion->restore_pose(crow.position(), radians(number("yaw", 40.0f)));
    if (close) {
        auto& camera = room.make<Camera>("Close");
        const Vec3 middle = crow.position() + UP * number("up", 0.16f);
        camera.set_transform(Transform::looking_at(SEAT, middle));
        camera.fov_deg =
            degrees(2.0f * std::atan(number("wide", 0.5f) / 2.0f / distance(SEAT, middle)));
        camera.make_current();
    }
    const auto run = [&](int frames) {
        for (int frame = 0; frame < frames; ++frame)
            tree.frame(1.0 / 60);
    };
    const auto outfit = split(options["wear"], ',');
    crow.animator->parent()
        ->find<CrowWardrobe>("CrowWardrobe")
        ->set_outfit({outfit.begin(), outfit.end()});
    run(60);
    ACTS.at(names[1])({room, crow, *crow.animator});
    run(static_cast<int>(number("skip", 0.0f)));

    TextureStore textures;
    SpaceRenderer space(textures);
    CanvasRenderer screen(textures);
    Canvas canvas;
    const int pictures = static_cast<int>(number("count", 16.0f)), columns = std::min(pictures, 8);
    Image sheet(width * columns, height * ((pictures + columns - 1) / columns));
    for (int picture = 0; picture < pictures; ++picture) {
        run(static_cast<int>(number("every", 10.0f)));
        space.draw(SpaceWorld::main(tree), {0, width, height, false, false}, tree.time());
        canvas.begin(view, view);
        stage.draw(canvas);
        screen.draw(canvas, {0, width, height, true}, tree.time());
        paste(read_screen(width, height), sheet, picture % columns * width,
              picture / columns * height);
    }
    return save_png(sheet, names[0]) ? 0 : 1;
}
