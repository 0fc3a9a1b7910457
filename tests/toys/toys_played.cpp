// Plays with a toy, or a game with the crow, as a finger would, and draws twelve pictures of it:
//
//     toys_played OUT.png
//     dish|globe|top|box|cushion|photo|book|cradle|find|light|lamp|breathe|clap|bag [shape=2.16]
//     [size=200] [hour=12:00] [every=0.4] [crow=1]
//
// shape is the picture's height beside its width: 0.46 is a phone that lies. every is the seconds
// between two pictures. crow=1 lets the crow play with the toy instead. sound=FILE.wav writes what
// is heard meanwhile, and FILE.wav.txt which sounds those were.

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <functional>
#include <map>

#include "features/collection/collection_service.h"
#include "features/crow/crow_behavior.h"
#include "features/edit_mode/room_things.h"
#include "features/play/find_game.h"
#include "features/play/play_together.h"
#include "features/play/play_toys.h"
#include "features/play/together_breathe.h"
#include "features/play/together_clap.h"
#include "features/play/toy_watcher.h"
#include "features/room_set/soft_beanbag.h"
#include "features/touch/world_interactions.h"
#include "platform/device/folders.h"
#include "room/camera_rig.h"
#include "room/inspection.h"
#include "room/placement.h"
#include "support/film_finger.h"

namespace {

// The waits given to film.run() are frames, those given to play.run() are seconds: 60 frames are
// two seconds here.
constexpr float FRAME_S = 1.0f / 30.0f;

struct Play : FilmFinger {
    [[nodiscard]] PlayToys& toys() const { return *film.gameplay->first_below<PlayToys>(); }
    // The player looks at it closely first.
    PlayToy& look_at(std::string_view id, std::string_view target) const {
        // Goes through the inspection as a tap on the thing would, then waits two seconds through
        // the film itself. The scripts project their points after this, when the view has come to
        // the toy.
        film.room->find_below<Inspection>("Inspection")->activate(std::string(target));
        film.run(60);
        return *toys().toy(id);
    }
};

using Script = std::function<void(Play&)>;
// The word on the command line leads to the toy's id and to what the finger does. The scripts
// count on the toy standing in the room and being looked at, which main() sees to.
const std::map<std::string, std::pair<const char*, Script>> TOYS{
    {"dish",
     {"water_dish",
      [](Play& play) {
          PlayToy& dish = *play.toys().toy("water_dish");
          // Points are given in the dish's own space at the height where it is touched, and
          // projected at each call, so they follow the dish and the view.
          const auto on = [&](float x, float z) {
              return play.seen(dish.to_global({x, dish.touch_height, z}));
          };
          play.tap(on(-0.012f, 0.01f));
          play.run(1.2f);
          // Presses where the circle below begins, at t = 0, so the finger doesn't jump. It then
          // goes round for 9 * 1.2 = 10.8 radians, about 1.7 turns.
          play.down(on(0.026f, 0.0f));
          play.follow(1.2f, [&](float t) {
              return on(0.026f * std::cos(9.0f * t), 0.026f * std::sin(9.0f * t));
          });
          play.up();
      }}},
    {"globe",
     {"snow_globe",
      [](Play& play) {
          const Vec2 at = play.seen(play.toys().toy("snow_globe")->to_global({0, 0.098f, 0}));
          // The shake is measured by the picture's height, so it is the same gesture at whatever
          // size.
          const float wide = 0.09f * play.height();
          play.down(at);
          // Four quick swings to alternate sides, then back to the start before the finger lets
          // go.
          for (const float side : {1.0f, -1.0f, 1.0f, -1.0f, 0.0f})
              play.stroke(at + Vec2{side * wide, 0}, 0.16f);
          play.up();
      }}},
    {"top",
     {"spinning_top",
      [](Play& play) {
          const Vec2 at = play.seen(play.toys().toy("spinning_top")->to_global({0, 0.03f, 0}));
          play.down(at);
          // A short, quick stroke with the release straight after it: a flick, with no rest at the
          // end that would take its speed away.
          play.stroke(at + Vec2{0.22f * play.height(), 0}, 0.14f);
          play.up();
      }}},
    {"box",
     {"music_box",
      [](Play& play) {
          PlayToy& box = *play.toys().toy("music_box");
          play.tap(play.seen(box.to_global({0, 0.05f, 0.02f})));
          play.run(0.8f);
          // The crank is looked up after the tap and the wait, so its place on the screen is the
          // one it has by then.
          const Vec2 crank = play.seen(box.find_below<SpaceNode>("Crank")->global_position());
          const auto round = [&](float t) {
              // A circle round the crank with a radius of 0.03 of the height. Over 1.6 s it makes
              // 14 * 1.6 = 22.4 radians, about three and a half turns.
              return crank + Vec2{std::cos(14.0f * t), std::sin(14.0f * t)} * 0.03f * play.height();
          };
          play.down(round(0.0f));
          play.follow(1.6f, round);
          play.up();
      }}},
    {"cushion",
     {"cushion",
      [](Play& play) {
          const Vec2 at = play.seen(play.toys().toy("cushion")->to_global({0, 0.06f, 0}));
          for (int pat = 0; pat < 3; ++pat) {
              play.tap(at);
              play.run(0.4f);
          }
      }}},
    {"photo",
     {"photo_stand",
      [](Play& play) {
          CollectionService& photos = *play.film.gameplay->collection;
          // A second picture for the frame; main() has put the first one in before the filming
          // begins. The stroke to the left comes when the new one has had 1.3 s.
          const auto next = photos.import_photo(data_path("assets/generated/paint/toy_story.png"));
          const std::string why = photos.bind_frame("polaroid", next.id).ok ? "" : "not bound";
          play.run(1.3f);
          const Vec2 at = play.seen(play.toys().toy("photo_stand")->to_global({0, 0.16f, 0}));
          play.down(at);
          play.stroke(at + Vec2{-0.09f * play.height(), 0}, 0.3f);
          play.up();
      }}},
    {"book",
     {"flip_book",
      [](Play& play) {
          PlayToy& book = *play.toys().toy("flip_book");
          const auto on = [&](float x) {
              return play.seen(book.to_global({x, book.touch_height, 0.02f}));
          };
          play.down(on(0.08f));
          // Draws one page over slowly from right to left, then the taps below turn five more in
          // quick succession.
          play.stroke(on(-0.05f), 1.2f);
          play.up();
          play.run(0.3f);
          for (int page = 0; page < 5; ++page) {
              play.tap(on(0.05f));
              play.run(0.25f);
          }
      }}},
    {"cradle",
     {"newton_cradle",
      [](Play& play) {
          PlayToy& cradle = *play.toys().toy("newton_cradle");
          const auto on = [&](float x, float y) { return play.seen(cradle.to_global({x, y, 0})); };
          play.down(on(0.034f, 0.052f));
          // Pulls from the side outwards and up, as a hanging ball would swing, and holds it for
          // 0.3 s before letting go.
          play.stroke(on(0.15f, 0.09f), 0.7f);
          play.run(0.3f);
          play.up();
      }}},
};

// On the blanket, where the light is chased.
void chase(Play& play) {
    // These are points of the room itself, on a level plane at 0.706, unlike the toy scripts,
    // which start from the toy's own space.
    const auto on = [&](float x, float z) { return play.seen({x, 0.706f, z}); };
    play.run(1.5f);
    // The finger stays down until the end, 6.5 s in all, and rests between the strokes so that the
    // light can be caught up with.
    play.down(on(0.2f, 0.2f));
    play.run(0.6f);
    play.stroke(on(-0.2f, 0.15f), 1.0f);
    play.run(1.6f);
    play.stroke(on(0.05f, 0.2f), 0.8f);
    play.run(2.5f);
    play.up();
}

// These begin their game themselves and get no close look from main(), which has already switched
// the filming on when they run.
const std::map<std::string, Script> GAMES{
    {"light",
     [](Play& play) {
         play.film.gameplay->interactions->play->start("light", {});
         chase(play);
     }},
    {"lamp",
     [](Play& play) {
         // The one difference from "light"; it is set before the start so that the game begins
         // with it.
         play.film.gameplay->first_below<PlayHub>()->first_light = true;
         play.film.gameplay->interactions->play->start("light", {});
         chase(play);
     }},
    {"find",
     [](Play& play) {
         play.film.gameplay->interactions->play->start("find", {});
         const auto& hub = *play.film.gameplay->first_below<PlayHub>();
         for (int round = 0; round < 3; ++round) {
             play.run(3.5f);
             // Asked for anew in each round, as the game may have changed or ended since the last.
             // Without a find game, an answer or a target for it, the round passes without a tap.
             const auto* game = as<FindGame>(hub.game());
             const auto* entry =
                 game && !game->answers().empty()
                     ? play.film.gameplay->inspection->find_target(game->answers().front())
                     : nullptr;
             if (entry)
                 play.tap(play.seen(entry->node->to_global(entry->target.bounds_center)));
         }
     }},
    {"breathe",
     [](Play& play) {
         // Needs no finger: what follows is filmed by the last run in main().
         play.film.gameplay->first_below<PlayTogether>()->breathe->begin("calm", 1);
     }},
    {"bag",
     [](Play& play) {
         // The filming rests while the view goes to the beanbag, so the way there takes none of
         // the twelve pictures.
         play.films = false;
         play.film.room->find_below<Inspection>("Inspection")->activate("beanbag_01");
         play.film.run(60);
         play.films = true;
         const auto* bag = play.film.tree.first<SoftBeanbag>(SoftBeanbag::GROUP);
         const Vec2 seat = play.seen(bag->seat_point());
         play.run(0.1f);
         play.down(seat);
         // First a long press on the seat, then after the release a quick pull sideways from the
         // same point.
         play.run(1.4f);
         play.up();
         play.run(0.6f);
         play.down(seat);
         play.stroke(seat + Vec2{0.2f * play.height(), 0.0f}, 0.14f);
         play.up();
     }},
    {"clap",
     [](Play& play) {
         play.film.gameplay->first_below<PlayTogether>()->clap->start();
         for (int clap = 0; clap < 4; ++clap) {
             play.run(0.4f);
             // Both numbers are shares of the height: in a picture 432 high the tap lands at 86.4,
             // 259.2.
             play.tap({0.5f * play.height() * 0.4f, 0.6f * play.height()});
         }
     }},
};

}  // namespace

int main(int count, char** words) {
    const FilmWords given(count, words);
    if (given.names.size() < 2) {
        std::fprintf(stderr, "toys_played OUT.png TOY|GAME [shape=2.16] ...\n");
        return 2;
    }
    // Made before the room and so destroyed after it, which lets the room use the sound until its
    // own end.
    const SoundSystem sound(film_sound(given));
    FilmRoom film(phone(given, "toys_" + given.names[1], FRAME_S));  // several may run side by side
    film.lay_sheet(12, given.number("shape", 2.16f) < 1.0f ? 3 : 6);
    film.time_is(given.text("hour", "12:00"));
    film.run(45);
    // The inner braces fill the base FilmFinger. Filming is switched on later, once the
    // preparations of each case are done.
    Play play{{.film = film, .frame_s = FRAME_S, .every_s = given.number("every", 0.4f)}};

    if (const auto game = GAMES.find(given.names[1]); game != GAMES.end()) {
        play.films = true;
        game->second(play);
    } else if (const auto toy = TOYS.find(given.names[1]); toy != TOYS.end()) {
        const char* id = toy->second.first;
        // A toy that already stands in the room is left where it is. One that has to be brought
        // goes through the same placement as a player's, with confirm() as the last step, and gets
        // 40 frames to settle.
        if (!play.toys().toy(id) && play.toys().bring(id)) {
            RoomThings& things = *film.gameplay->things;
            things.begin_item_placement(id);
            std::printf("placed %d\n", film.gameplay->placement->confirm());
            film.run(40);
        }
        if (std::string_view(id) == "photo_stand") {
            CollectionService& photos = *film.gameplay->collection;
            // The frame needs a picture before it is looked at, and three seconds follow so that
            // its arrival isn't filmed.
            const auto first =
                photos.import_photo(data_path("assets/generated/paint/toy_photo.png"));
            std::printf("photo %d\n", photos.bind_frame("polaroid", first.id).ok);
            film.run(90);
        }
        // What is looked at mostly bears the toy's id, but the cushion and the photo stand go by
        // another target. The id points into TOYS, which lasts for the whole run.
        const std::string_view target = std::string_view(id) == "cushion"       ? "cushion_nest_01"
                                        : std::string_view(id) == "photo_stand" ? "polaroid"
                                                                                : id;
        if (given.options.contains("crow")) {
            ToyWatcher& watcher = *play.toys().watcher;
            const bool goes = watcher.start_own_play(play.toys().toy(id));
            std::printf("goes %d\n", goes);
            // Waits unfilmed until the crow uses the toy, for 600 frames or 20 s at most, so a
            // crow that doesn't come can't hang the run.
            for (int frame = 0; frame < 600 && watcher.phase() != ToyWatcher::Phase::USING; ++frame)
                film.run(1);
            // Here the view is turned to the toy directly and the finger's script is left out,
            // since the crow does the playing.
            film.look_at(play.toys().toy(id)->global_position() + UP * 0.08f, 0.6f);
            play.films = true;
        } else {
            play.look_at(id, target);
            play.films = true;
            toy->second.second(play);
        }
    }
    // Twelve pictures' worth of time, 4.8 s at the default spacing, so the sheet can be filled
    // even when the script itself was short.
    play.run(12.0f * play.every_s);
    return film.save(given.names[0]);
}
