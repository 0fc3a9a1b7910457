// Films how a finger carries the pot to the player's cup, fills it, stirs the tea and drinks:
//
//     tea_pours OUT.png [hour=17:50] [size=220] [shape=2.17] [season=spring] [close=0.4]
//
// shape is the picture's height beside its width: 0.46 is a phone that lies. lights=1 turns the
// room's lights on. close zooms in on the cup. Pictures: pot at rest, carried, a quarter, half,
// full, stirred, poked, and after a sip.

#include <algorithm>
#include <cstdio>

#include "features/tea/tea_camera.h"
#include "features/tea/tea_set.h"
#include "platform/base/text.h"
#include "platform/device/clock.h"
#include "sky/lighting_rig.h"
#include "sky/room_lights.h"
#include "sky/sky_clock.h"
#include "support/film_room.h"

namespace {

// The player's cup is taken to stand here: the set is placed at this point, and the pot, the
// zoomed picture and the finger's stirring are all measured from it.
constexpr Vec3 TABLE{-0.02f, 0.9f, -0.885f};
constexpr float CUP_SCALE = 1.2f;

struct Film {
    FilmRoom& stage;
    TeaCamera& view;
    TeaSet& set;
    // Found below the set as the struct is built, so set has to stay declared before it. The
    // braces in main() name three members and leave this one to its initializer.
    TeaSession& hand = *set.first_below<TeaSession>();

    // Counts in whole frames of a sixtieth: 1.5 s is 90 frames, and run(1.0f / 60) is exactly one.
    // The camera is stepped by hand after the room, since this film owns the TeaCamera itself.
    void run(float seconds) {
        for (int frame = 0; frame < std::lround(seconds * 60.0f); ++frame) {
            stage.run(1);
            // Hidden again after each frame of the room, so that nothing the room does in its
            // frame can bring them back into the picture. A name that isn't found is passed over.
            for (const char* name :
                 {"sill_books_01", "shop_vase_wildflowers_01", "shop_teapot_01"}) {
                if (auto* thing = stage.room->find<SpaceNode>(name))
                    thing->set_visible(false);
            }
            view.step(1.0f / 60);
        }
    }
    // The answer holds for the camera as it stands now. After a zoom or a move of the view the
    // same point has to be projected again.
    [[nodiscard]] Vec2 seen(Vec3 point) const {
        return stage.room->find_below<CameraRig>("CameraRig")->camera->project(point);
    }
    // Stops at the level or after 600 frames, ten seconds, so a pot that gives no tea can't hold
    // the run up for ever. A level already reached costs no frame.
    void pour_until(TeaCup cup, float level) {
        for (int i = 0; i < 600 && set.tea(cup).fill < level; ++i)
            run(1.0f / 60);
    }
    // Drags the pot by its middle in 20 steps, one a frame, and leaves the finger down:
    // pour_until() relies on that hold. The goal is projected anew at each step, because the view
    // may move meanwhile; step 20 has weight 1 and so ends right over the cup.
    void carry_to(TeaCup cup) {
        const Vec2 from = seen(set.pot_centre());
        const Vec3 over = set.cup(cup).global_position() + UP * 0.06f;
        hand.press(from);
        for (int i = 1; i <= 20; ++i) {
            hand.move(lerp(from, seen(over), static_cast<float>(i) / 20.0f));
            run(1.0f / 60);
        }
    }
};

}  // namespace

int main(int count, char** words) {
    FilmWords film(count, words);
    auto& [names, options] = film;
    if (names.empty()) {
        std::fprintf(stderr, "tea_pours OUT.png [hour=17:50] [shape=2.17] ...\n");
        return 2;
    }
    Clock::start({.by_frames = true, .set_start = true, .start_unix = 1780200000.0});
    const int width = static_cast<int>(film.number("size", 220.0f));
    const float shape = film.number("shape", 2.17f);
    // The height is cut to whole pixels: 220 wide at shape 2.17 gives 477.4, so 477.
    FilmRoom stage({.name = "tea",
                    .width = width,
                    .height = static_cast<int>(static_cast<float>(width) * shape)});
    Node& room = *stage.room;
    stage.time_is(film.text("hour", "17:50"));
    auto& lights = *room.find<LightingRig>("LightingRig")->room_lights;
    // toggle() flips whatever state it finds, so it is called just when the present state differs
    // from the wanted one.
    if (lights.is_on() != options.contains("lights"))
        lights.toggle();

    auto made =
        std::make_unique<TeaSet>(TeaTable::Layout{{-0.2f, 0.012f, -0.035f}, CUP_SCALE, 0.8f});
    made->set_position(TABLE);
    // add() takes the ownership and made is empty from here on. Later code goes through this
    // reference, which lives as long as the room keeps the set.
    TeaSet& set = room.add(std::move(made));
    const std::string season = film.text("season", "spring");
    set.set_season(season);
    set.tea(TeaCup::PLAYER).add_flower(season, {0.012f, -0.01f});
    set.tea(TeaCup::PLAYER).add_flower(season, {-0.016f, 0.013f});
    set.tea(TeaCup::CROW).add_flower(season, {0.006f, -0.004f});

    // Builds the pot's axes from where the spout points: x runs along its level part, y is up, and
    // their cross product is z. Since x has the length POT_SCALE, so has z, and the pot is scaled
    // evenly. A spout that points straight up or down has no level part and would give no
    // direction.
    const auto standing = [](Vec3 place, Vec3 spout) {
        const Vec3 x = spout.flat().normalized() * TeaTable::POT_SCALE;
        return Transform{{x, UP * TeaTable::POT_SCALE, cross(x, UP)}, place};
    };
    // Stands the pot beside a cup, back by the pouring distance, which grows with the cup's scale.
    // The height is set to the table's afterwards because the cup's own point may lie higher, and
    // -from turns the spout back to the cup.
    const auto place = [&](Vec3 cup, Vec3 from) {
        Vec3 at = cup + from.normalized() * (TeaTable::POUR_BACK * CUP_SCALE);
        at.y = TABLE.y;
        return standing(at, -from);
    };
    const Vec3 crow_cup = set.cup(TeaCup::CROW).global_position();
    const Vec3 middle = (TABLE + crow_cup) * 0.5f;
    // The pot rests to the right of the point midway between the cups, a little nearer or farther
    // in z depending on whether the picture lies or stands.
    Vec3 rest = middle + (shape < 1.0f ? Vec3{0.23f, 0.0f, 0.03f} : Vec3{0.21f, 0.0f, -0.03f});
    rest.y = TABLE.y;
    set.place_pot({place(TABLE, {1.0f, 0.0f, -0.15f}), place(crow_cup, {0.35f, 0.0f, -1.0f})},
                  standing(rest, middle - rest));

    TeaCamera view;
    view.enter(*room.find<CameraRig>("CameraRig"), true);
    Film act{stage, view, set};
    act.run(1.5f);
    if (options.contains("close")) {
        view.begin_pinch(100.0f, {});
        // The fingers start 100 apart and end at 100 / close: for 0.4 that is 250, a spread of two
        // and a half times. A smaller close therefore zooms in more.
        view.pinch(100.0f / film.number("close", 0.4f), {});
        act.run(0.1f);
    }

    const auto shoot = [&](const char* what) {
        stage.shoot();
        std::printf("%-8s player %.2f crow %.2f\n", what,
                    static_cast<double>(set.tea(TeaCup::PLAYER).fill),
                    static_cast<double>(set.tea(TeaCup::CROW).fill));
    };
    // Eight places for the eight calls of shoot() below; another picture needs another place.
    stage.lay_sheet(8, shape < 1.0f ? 4 : 8);
    shoot("rest");
    act.carry_to(TeaCup::PLAYER);
    shoot("carried");
    // The press from carry_to() is still held through these three levels, so the cup fills in one
    // go and the pictures are taken on the way.
    for (const float level : {0.25f, 0.5f, 1.0f}) {
        act.pour_until(TeaCup::PLAYER, level);
        shoot("pours");
    }
    act.hand.release();
    act.run(1.5f);
    const Vec2 cup = act.seen(TABLE + UP * 0.08f);
    // The rim is measured on the screen, as the distance between two projected points, so the
    // stirring keeps its size on the cup at whatever zoom.
    const Vec2 rim = act.seen(TABLE + UP * 0.08f + Vec3{0.03f, 0.0f, 0.0f}) - cup;
    act.hand.press(cup + rim);
    for (int i = 0; i < 60; ++i) {
        // Halving y flattens the circle into an ellipse, as a cup seen at a slant looks. The last
        // step is 59 * 0.15 = 8.85 radians, about 1.4 turns.
        act.hand.move(cup + rim.rotated(static_cast<float>(i) * 0.15f) * Vec2{1.0f, 0.5f});
        act.run(1.0f / 60);
    }
    shoot("stirred");
    act.hand.release();
    act.run(4.0f);
    act.hand.press(cup);
    // One press gives both last pictures: after 0.35 s it is a poke, and held for 4 s more it
    // becomes the sip.
    act.run(0.35f);
    shoot("poked");
    act.run(4.0f);
    act.hand.release();
    act.run(0.3f);
    shoot("drunk");
    return stage.save(names[0]);
}
