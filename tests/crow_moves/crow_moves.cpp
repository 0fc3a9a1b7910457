// Draws how the crow gets from one of its spots to another, as the player sees it from the seat:
//
//     crow_moves OUT.png desk.home window.perch [every=5] [count=24] [wide=0.7] [size=260] [skip=0]
//     crow_moves OUT.png desk.home turn=120
//     crow_moves OUT.png desk.home walk=desk.left     also hop=
//     crow_moves OUT.png desk.right haul=左边          drags its nest there
//     crow_moves OUT.png desk.home stay=study.book      at one of its places of work and rest
//     crow_moves OUT.png desk.home life=5             its own life, a picture every five seconds
//     crow_moves OUT.png cushion.nest clip=cushion_belly_roll    any of its clips, where it would
//     be
//
// `every` counts frames of 1/60 s, `wide` the metres that fit into a picture; hour=21:30 is another
// light, beside=1 shows it as who has sat down beside it.

#include <algorithm>
#include <cstdio>
#include <map>

#include "features/crow/crow_behavior.h"
#include "features/crow/crow_brain.h"
#include "features/crow/crow_spot.h"
#include "features/crow/crow_tend.h"
#include "features/crow_anim/crow_animator.h"
#include "features/crow_interaction/crow_haul.h"
#include "features/crow_views/crow_camera_adapter.h"
#include "features/touch/world_interactions.h"
#include "platform/base/numbers.h"
#include "support/film_room.h"

namespace {

constexpr int COLUMNS = 8;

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
    const int size = static_cast<int>(number("size", 260.0f));
    FilmRoom stage({.name = "moves", .width = size, .height = size});
    CrowBehavior& crow = *stage.gameplay->behavior;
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
    if (options.contains("hour"))
        stage.time_is(options["hour"]);

    const bool beside = number("beside", 0.0f) > 0.0f;
    if (!beside)
        stage.look_at((from + to) * 0.5f + UP * 0.16f,
                      number("wide", std::max(0.42f, 1.25f * distance(from, to))));
    stage.run(60);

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
        stage.gameplay->first_below<CrowHaul>()->go("cushion_nest_01", options["haul"]);
    else if (options.contains("clip"))
        crow.animator->play(options["clip"]);
    else if (options.contains("turn"))
        crow.locomotion->hop_turn_to(crow.anchor->rotation().y + radians(number("turn", 0.0f)));
    else
        crow.move_to(to, preferred);
    std::printf("kind %d\n", static_cast<int>(crow.locomotion->kind));
    stage.run(static_cast<int>(number("skip", 0.0f)));
    if (beside)
        stage.gameplay->interactions->camera->start_follow();

    const int pictures = static_cast<int>(number("count", 24.0f));
    stage.lay_sheet(pictures, COLUMNS);
    for (int picture = 0; picture < pictures; ++picture) {
        stage.run(static_cast<int>(number("every", 5.0f)));
        stage.shoot();
    }
    return stage.save(names[0]);
}
