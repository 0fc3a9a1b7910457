// The room as a finger arranges it: a thing taken up, refused, turned with two fingers, put where
// the crow stands, and the drawer.
//
//     arranging FILE.png [width=300] [height=650] [units=3] [thing=shop_candle_tray_01]
//     arranging FILE.png photos=a.jpg,b.jpg     the player's own photos where they stand and hang

#include "features/collection/collection_service.h"
#include "features/edit_mode/edit_mode.h"
#include "features/edit_mode/edit_mode_ui.h"
#include "features/edit_mode/room_things.h"
#include "features/ui/world_ui.h"
#include "room/camera_rig.h"
#include "room/inspection.h"
#include "room/placement.h"
#include "room/placement_hud.h"
#include "support/film_hand.h"

namespace {

// What hangs goes up, aside and down its wall with all that stands on it.
void along_the_wall(FilmRoom& film, FilmHand& fingers, const std::string& id, const auto& shoot) {
    Gameplay& game = *film.gameplay;
    const auto* thing = game.placement->thing(id);
    // Taken once, before anything moves. Each step below is an offset from this point and not from
    // the step before, so the finger's path does not depend on where the thing really went.
    const Vec3 from = thing->node->to_global(thing->box.center());
    game.inspection->rig().look_at_room_point(from);
    film.run(40);
    shoot("on its wall");
    fingers.press(0, fingers.on_screen(from));
    for (const Vec3 by : {Vec3{0.0f, -0.25f, 0.1f},
                          {0.0f, -0.3f, 0.5f},
                          {0.0f, 0.3f, 0.3f},
                          {0.0f, 0.12f, 0.25f}}) {
        // The point is projected anew for each step, so it stays right if the camera has moved
        // meanwhile.
        fingers.move(0, fingers.on_screen(from + by));
        shoot("moved");
    }
    fingers.lift(0);
    game.placement->confirm();
    film.run(40);
    shoot("hung up");
    film.run(120);
    shoot("a while later");
}

// At their first places, from the seat and close by, then on a wall and in the window.
void own_photos(FilmRoom& film, const std::vector<std::string>& files, const auto& shoot) {
    Gameplay& game = *film.gameplay;
    constexpr const char* FRAMES[]{"photo_left", "photo_right", "polaroid"};
    for (std::size_t i = 0; i < std::size(FRAMES); ++i) {
        // Fewer files than frames are used in turn: with a.jpg and b.jpg the three frames get a, b
        // and a.
        const auto photo = game.collection->import_photo(files[i % files.size()]);
        game.collection->bind_frame(FRAMES[i], photo.id);
    }
    const auto close = [&](const char* frame) {
        game.inspection->activate(frame);
        film.run(90);
        shoot(frame);
        game.inspection->return_to_room();
        film.run(60);
    };
    film.run(60);
    shoot("from the seat");
    std::ranges::for_each(FRAMES, close);
    constexpr const char* HANG[]{"wall_left", "window_hang", "wall_right"};
    for (std::size_t i = 0; i < std::size(FRAMES); ++i) {
        Placement& placement = *game.placement;
        placement.begin(FRAMES[i]);
        const PlacementSurface::Frame on = placement.surface(HANG[i])->frame(*film.room);
        game.inspection->rig().look_at_room_point(on.origin);
        // The turn of the camera has to come before on_screen() below, since the finger's point is
        // worked out from the view of that moment.
        film.run(60);
        // The hand here only converts a spot on the surface into a point on the screen;
        // move_screen() then moves the thing without any touch. The second frame, the one for the
        // window, goes 0.7 to the side, the others 0.1 the other way.
        placement.move_screen(FilmHand{film}.on_screen(on.at({i == 1 ? -0.7f : 0.1f, -0.35f})));
        placement.confirm();
        film.run(60);
        close(FRAMES[i]);
    }
}

}  // namespace

int main(int count, char** given) {
    const FilmWords words(count, given);
    // The first bare word is the picture's path, which each way out below saves to, so nothing
    // starts without it.
    if (words.names.empty())
        return 1;
    const auto named = words.options.find("thing");
    const std::string id = named == words.options.end() ? "shop_candle_tray_01" : named->second;
    FilmRoom film({.name = "arranging",
                   .width = static_cast<int>(words.number("width", 300)),
                   .height = static_cast<int>(words.number("height", 650)),
                   .switches = {"--qa", "--clock=10:30", "--weather=Sunny"},
                   .units = words.number("units", 3)});
    Gameplay& game = *film.gameplay;
    Placement& placement = *game.placement;
    film.run(90);
    film.lay_sheet(12, 6);
    // Runs a little before the picture and reads the placement after it, so that the printed words
    // and the blocker belong to what the picture shows.
    const auto shoot = [&](const char* what) {
        film.run(3);
        film.shoot(true);
        std::printf("%-16s %s %s\n", what,
                    std::string(PlacementHud::words_for_code(placement.status_code)).c_str(),
                    placement.candidate ? placement.candidate->blocker_id.c_str() : "");
    };

    // Photos take a way of their own and return before edit mode begins; own_photos() opens each
    // placement itself.
    if (const std::string photos = words.text("photos", ""); !photos.empty()) {
        const auto files = split(photos, ',');
        own_photos(film, {files.begin(), files.end()}, shoot);
        return film.save(words.names.front());
    }
    game.edit_mode->begin();
    film.run(20);
    shoot("arranging");

    FilmHand fingers{film};
    // What may not stand on the desk is taken for a hanging thing and led along its wall instead.
    if (!placement.thing(id)->rule->allows("desk")) {
        along_the_wall(film, fingers, id, shoot);
        return film.save(words.names.front());
    }
    const Vec3 foot = game.inspection->find_target(id)->node->global_position();
    // Aims 2 cm above the node's origin, so the finger meets the thing rather than the surface at
    // its foot.
    const Vec3 thing = foot + Vec3{0.0f, 0.02f, 0.0f};
    game.inspection->rig().look_at_room_point({-0.35f, 0.7f, -0.1f});
    film.run(20);
    fingers.press(0, fingers.on_screen(thing));
    fingers.move(0, fingers.at[0] + Vec2{40, 20}, 3);
    shoot("taken up");
    fingers.move(0, fingers.on_screen({-0.1f, 0.72f, 0.1f}));
    shoot("on the blanket");
    fingers.move(0, fingers.on_screen({-0.3f, 0.72f, -0.56f}));
    shoot("at the tin");
    fingers.move(0, fingers.on_screen({-0.62f, 0.72f, 0.468f}));
    shoot("at the edge");
    // Kept by name because the crow is put at the same spot further down, and the thing has to be
    // let go right over it.
    const Vec3 free{-0.98f, 0.72f, 0.14f};
    fingers.move(0, fingers.on_screen(free));
    shoot("a good place");
    fingers.press(1, fingers.at[0] + Vec2{200, 0});
    // The second finger circles the resting first one at a distance of 200. Twelve steps of 0.08
    // radians make 0.96, about 55 degrees, to compare with the angle printed below.
    for (int step = 1; step <= 12; ++step) {
        const float turn = 0.08f * static_cast<float>(step);
        fingers.move(1, fingers.at[0] + Vec2{std::cos(turn), std::sin(turn)} * 200, 1);
    }
    shoot("turned");
    std::printf("%.0f degrees\n", static_cast<double>(placement.angle()));
    fingers.lift(1);
    fingers.lift(0);

    // Where the crow stands.
    film.room->find<SpaceNode>("CrowAnchor")->set_position({free.x, 0.7055f, free.z});
    fingers.press(0, fingers.on_screen(free));
    fingers.lift(0);
    // Taken shortly after the anchor has moved, while the longer run below gives the crow time to
    // step aside for the next picture.
    shoot("over the crow");
    film.run(60);
    shoot("it steps aside");
    placement.confirm();
    film.run(40);
    shoot("put down");

    std::printf("put away: %s\n", std::string(game.things->store_item("snow_globe").code).c_str());
    auto* drawer = game.ui->first_below<EditModeUi>();
    drawer->open_drawer(true);
    film.run(40);
    shoot("in the drawer");
    drawer->open_drawer(false);
    // Works only with what was stored above, so the globe is put away first, whichever thing was
    // chosen for the moves.
    game.things->begin_item_placement("snow_globe");
    film.run(30);
    shoot("taken out");
    return film.save(words.names.front());
}
