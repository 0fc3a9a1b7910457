// Draws what the crow wears, holds, thinks and feels, in its room:
//
//     crow_things OUT.png think|pull|read|page|sleep|dance|cry|stand|hop|dark|beanbag|look_back
//     [every=10] [count=16] [skip=0]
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
#include "features/room_set/open_book.h"
#include "features/room_set/soft_beanbag.h"
#include "features/talk_scenes/dark_room.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"
#include "sky/outside_vista.h"
#include "support/film_room.h"

namespace {

// The page act turns its book towards this point.
constexpr Vec3 SEAT{0.0f, 1.46f, 1.8f};

// What an act can work on. It only refers to the room and the crow, so its const methods still
// change them.
struct Act {
    Node& room;
    CrowBehavior& crow;
    CrowAnimator& body;

    // Makes a new book in the room at each call, so an act that needs it twice keeps the
    // reference.
    OpenBook& book() const { return room.make<OpenBook>("Book"); }
    // Before the crow, a little to the side, so that the player sees its face and the pages.
    [[nodiscard]] Vec3 book_place() const { return crow.anchor->to_global({0.0f, 0.0f, 0.24f}); }
    // The crow's front is its z axis, along which book_place() lies, so the reverse points from
    // the book back to the crow.
    [[nodiscard]] Vec3 to_crow() const { return -crow.anchor->global_transform().basis.z; }

    void pull() const { body.book_from_bag()->pull_out(book(), book_place(), to_crow()); }
    void read() const {
        OpenBook& open = book();
        open.stand_on(book_place(), to_crow());
        body.reader()->start(open, 1, 8);
    }
};

// main takes its second word from these keys, so a new act needs an entry here to be accepted.
// Each runs once, after the crow is dressed and posed, and the frames that follow are filmed.
const std::map<std::string, std::function<void(const Act&)>> ACTS{
    {"think", [](const Act& act) { act.body.think({"star", "peanut", "heart"}, 8.0f); }},
    {"pull", [](const Act& act) { act.pull(); }},
    {"read", [](const Act& act) { act.read(); }},
    {"page",
     [](const Act& act) {
         OpenBook& open = act.book();
         // The offset is along the room's axes, not the crow's, so the book's place does not
         // depend on yaw.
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
         // Replaces the pose that main gave, so yaw has no effect on this act. The crow is on the
         // seat before either clip starts.
         act.crow.locomotion->restore_pose(bag.seat_point(), radians(-60.0f));
         act.body.play("beanbag_settle");
         // Crow and bag start the clip of the same name in the same frame, so that they move
         // together.
         bag.play("beanbag_settle");
         // main aimed at where the crow stood before, so a close camera, if there is one, has to
         // follow it to the seat.
         if (auto* close = act.room.find<Camera>("Close"))
             close->set_transform(Transform::looking_at(bag.seat_point() + Vec3{-0.9f, 0.5f, 1.1f},
                                                        bag.seat_point() + UP * 0.08f));
     }},
    {"hop", [](const Act& act) { act.body.play("happy_hop"); }},
    {"look_back",  // how what it wears stands a head that comes all the way round
     [](const Act& act) {
         // Turns it almost away from where it would face at 0 degrees, whatever yaw says.
         act.crow.locomotion->restore_pose(act.crow.position(), radians(175.0f));
         act.body.play("sill_back_R");
     }},
    {"dark", [](const Act& act) { act.room.make<DarkRoom>("Dark").enter(); }},
};

}  // namespace

int main(int count, char** words) {
    FilmWords film(count, words);
    auto& [names, options] = film;
    const auto number = [&](const char* key, float otherwise) {
        return film.number(key, otherwise);
    };
    // Checked before the room is built, so a wrong word ends at once; it also lets ACTS.at() below
    // find its entry.
    if (names.size() < 2 || !ACTS.contains(names[1])) {
        std::fprintf(
            stderr,
            "crow_things OUT.png think|pull|read|page|sleep|dance|cry|stand|hop|dark|beanbag "
            "[wide=0.5 ...]\n");
        return 2;
    }
    const bool close = options.contains("wide");
    // Multiplies before it divides: 260 * 844 / 390 is 562, while 844 / 390 alone would be cut to
    // 2 and give 520. A close picture is square.
    const int width = static_cast<int>(number("size", 260.0f)),
              height = close ? width : width * 844 / 390;
    FilmRoom stage({.name = "things", .width = width, .height = height});
    Node& room = *stage.room;
    if (options["hour"] == "night")
        room.find<OutsideVista>("OutsideVista")->set_weather("Night", true);
    CrowBehavior& crow = *stage.gameplay->behavior;
    crow.claim("things", 100, CrowClaims::Kind::STAGED, true);
    crow.locomotion->restore_pose(crow.position(), radians(number("yaw", 40.0f)));
    if (close)
        stage.look_at(crow.position() + UP * number("up", 0.16f), number("wide", 0.5f));
    const auto outfit = split(options["wear"], ',');
    crow.animator->parent()
        ->find<CrowWardrobe>("CrowWardrobe")
        ->set_outfit({outfit.begin(), outfit.end()});
    // A second passes in the new clothes and pose before the act begins.
    stage.run(60);
    ACTS.at(names[1])({room, crow, *crow.animator});
    stage.run(static_cast<int>(number("skip", 0.0f)));

    const int pictures = static_cast<int>(number("count", 16.0f));
    // At most eight pictures stand side by side; with count=5 the sheet is just five wide.
    stage.lay_sheet(pictures, std::min(pictures, 8));
    for (int picture = 0; picture < pictures; ++picture) {
        // Time passes before each picture, so the first comes at skip + every: with skip=20 and
        // every=10 at frame 30, the sixteenth at frame 180.
        stage.run(static_cast<int>(number("every", 10.0f)));
        stage.shoot(true);
    }
    return stage.save(names[0]);
}
