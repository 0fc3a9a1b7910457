// Earns the rewards of a day as a finger would, and draws a strip of it:
//
//     rewards_played OUT.png sparkles|crowd|taken|stone|stones|drop|can|water|harvest|swipe|across
//     |cheer|peanut [shape=2.16] [size=200] [hour=12:00] [every=0.2] [pictures=12] [columns=6]
//     [wait=0] [calm=1] [low=1] [close=0.6]
//
// shape is the picture's height beside its width: 0.46 is a phone that lies. every is the seconds
// between two pictures, wait those before the first. close looks from the seat at so many metres.

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <map>

#include "core/game_session.h"
#include "features/crow/crow_behavior.h"
#include "features/garden/garden_service.h"
#include "features/garden/harvest_pop.h"
#include "features/garden/harvest_reaction.h"
#include "features/garden/peanut_planter.h"
#include "features/garden/plant_care.h"
#include "features/garden/pot_boosts.h"
#include "features/garden/watering_can.h"
#include "features/garden/watering_mode.h"
#include "features/play/hidden_peanut.h"
#include "features/sparkle/sparkle_integration.h"
#include "features/sparkle/stone_counter.h"
#include "features/talk_scenes/room_director.h"
#include "room/inspection.h"
#include "support/film_finger.h"
#include "ui/stone_widget.h"

namespace {

constexpr float FRAME_S = 1.0f / 60.0f;

// The finger together with what the moments share: changing the profile, finding points on the
// plant, choosing the view. A moment sets `films` when its pictures may begin, and main() runs on
// until the strip is full.
struct Day : FilmFinger {
    // main() fills these two by position after the base, so their order matters.
    float wait_s = 0.0f, close_m = 0.0f;

    [[nodiscard]] Gameplay& game() const { return *film.gameplay; }
    // Edits a copy of the whole profile and commits it in one go. A refused commit is only
    // printed; the film then goes on with the profile as it was.
    void change(const std::function<void(Json&)>& how) const {
        Json profile = game().session->snapshot();
        how(profile);
        if (!game().session->commit_snapshot(profile))
            std::printf("the profile could not be changed\n");
    }
    // The wait runs before `films` is set, so a moment that set it earlier has its wait in the
    // pictures too.
    void roll() {
        run(wait_s);
        films = true;
    }
    void look_at_plant() {
        game().inspection->activate("peanut");
        run(1.5f);
    }
    void grown_to(int stage) {
        change([stage](Json& profile) { profile.edit("garden").set("stage", stage); });
        run(0.3f);
    }
    // A point in the planter's own space, worked out anew at each call. Ask for it after the view
    // has changed, not before.
    [[nodiscard]] Vec2 plant(float along, float high = 0.08f) const {
        return seen(game().planter->to_global({along, high, 0.0f}));
    }
    // One stroke across the plant, from 0.14 on one side to 0.14 on the other. roll() comes after
    // the finger is lifted, so the strip begins with what the pull has set off.
    void pull_all() {
        down(plant(-0.14f));  // beside the arrow that leafs
        stroke(plant(0.14f), 0.35f);
        up();
        roll();
    }
    // Without close= the view stays as it is.
    void see_crow_closely() const {
        if (close_m > 0.0f)
            film.look_at(game().behavior->position() + UP * 0.28f, close_m);
    }
};

void gather(Day& day, int count) {
    day.change([count](Json& profile) { profile.edit("metadata").set("pending_sparkles", count); });
}

// The second word on the command line picks the entry. An entry need not fill the strip: main()
// takes the pictures that are still missing.
const std::map<std::string, std::function<void(Day&)>> MOMENTS{
    {"sparkles",
     [](Day& day) {
         day.see_crow_closely();
         // Set before the sparkles are asked for, so that their coming is in the strip; wait= has
         // no effect here, as roll() is not used.
         day.films = true;
         gather(day, 8);
     }},
    {"crowd",
     [](Day& day) {
         gather(day, 24);
         day.roll();
     }},
    {"rest", [](Day&) {}},  // to compare what the others cost
    {"taken",
     [](Day& day) {
         gather(day, 6);
         day.run(2.0f);
         day.roll();
         SparkleFX& lights = *day.game().sparkles->fx;
         // Three taps, each on the first light that is not too near the edge of the screen. The
         // ids are asked for again each time, and the loop is left after a tap, because a tap may
         // change which lights there are. A round without a fitting light just lets 0.18 s pass.
         for (int i = 0; i < 3; ++i) {
             for (const int id : lights.ids()) {
                 const Vec2 at = lights.screen_position(id);
                 if (!Rect{{20, 20}, day.film.tree.content_size() - Vec2{40, 40}}.contains(at))
                     continue;
                 day.tap(at);
                 break;
             }
             day.run(0.18f);
         }
     }},
    {"stone",
     [](Day& day) {
         day.change([](Json& profile) {
             profile.edit("wallet").set("golden_drops", 3);
             profile.edit("metadata").set("unformed_drops", 1);
         });
         day.run(1.5f);
         day.see_crow_closely();
         // Asks in the widget's place, without a touch on it.
         day.game().stone_counter->widget->form_requested.emit();
         day.roll();
     }},
    {"stones",
     [](Day& day) {
         day.change([](Json& profile) {
             profile.edit("wallet").set("golden_drops", 4);
             profile.edit("metadata").set("unformed_drops", 3);
         });
         day.run(1.5f);
         day.see_crow_closely();
         day.game().stone_counter->widget->form_requested.emit();
         day.roll();
     }},
    {"drop",
     [](Day& day) {
         day.run(1.5f);
         day.see_crow_closely();
         day.game().stone_counter->show_drop();
         day.roll();
     }},
    {"can",
     [](Day& day) {  // with nothing to water yet
         day.change([](Json& profile) {
             profile.edit("garden").set("buffs", Json::object({{"yield", 2}, {"last", "yield"}}));
         });
         // The buffs were written straight into the profile, so the signal is sent by hand to
         // those who listen for it.
         day.game().garden->buffs_changed.emit(day.game().garden->pot_buffs());
         day.grown_to(2);
         day.run(1.0f);
         day.films = true;
         day.run(day.every_s * 2);
         const auto& can = *day.game().world->find<WateringCan>("WateringCan");
         // Looks for the can on the screen at each call: the view is another one at the second
         // touch.
         const auto touch_can = [&] { day.tap(day.seen(can.global_position() + UP * 0.05f)); };
         touch_can();
         day.run(1.5f);
         std::printf("close to %s\n", day.game().inspection->active_id.c_str());
         day.look_at_plant();
         touch_can();
         day.game().first_below<PotBoosts>()->toggle_tip();
     }},
    {"water",
     [](Day& day) {
         day.grown_to(2);
         day.change([](Json& profile) { profile.edit("wallet").set("golden_drops", 2); });
         day.look_at_plant();
         day.game().plant_care->run("peanut");
         auto& watering = *day.game().first_below<WateringMode>();
         constexpr float BEGINS_WITHIN_S = 5.0f;
         // Counts played time, not real time. Without the limit a watering that never begins would
         // keep the program running for good.
         for (float waited = 0.0f; !watering.waters(); waited += FRAME_S) {
             if (waited > BEGINS_WITHIN_S) {
                 std::fprintf(stderr, "the watering does not begin\n");
                 std::exit(1);
             }
             day.run(FRAME_S);
         }
         day.films = true;
         // Both numbers are shares of the bed, so t from 0 to 1 goes along its whole length.
         const auto on = [&](float along, float down) {
             return day.seen(day.game().planter->to_global(watering.bed().at({along, down})));
         };
         day.down(on(0.02f, 0.5f));
         // Goes to and fro: even ways run forward at 0.25, odd ones back at 0.75. The finger stays
         // down throughout, and 20 ways of 0.9 s, 18 s in all, are the most it tries.
         for (int way = 0; watering.waters() && way < 20; ++way) {
             const float down = way % 2 == 0 ? 0.25f : 0.75f;
             day.follow(0.9f, [&](float t) { return on(way % 2 == 0 ? t : 1.0f - t, down); });
         }
         // Counted in pictures, so no finer than every_s: 15 pictures at 0.2 s make 3.0 s.
         std::printf("watered in %.1f s\n", static_cast<double>(day.shot * day.every_s));
         day.up();
     }},
    {"harvest",
     [](Day& day) {
         day.grown_to(4);
         day.look_at_plant();
         day.roll();
         // Three separate presses, the middle first, each taking 0.92 s with its pauses.
         for (const float along : {0.0f, -0.12f, 0.12f}) {
             day.run(0.1f);
             day.down(day.plant(along));
             day.run(0.12f);
             day.up();
             day.run(0.7f);
         }
     }},
    {"swipe",
     [](Day& day) {
         day.grown_to(4);
         day.look_at_plant();
         day.pull_all();
     }},
    {"across",  // from the seat
     [](Day& day) {
         day.grown_to(4);
         day.pull_all();
     }},
    {"cheer",
     [](Day& day) {
         day.change([](Json& profile) {
             profile.edit("garden").set("buffs", Json::object({{"yield", 2}, {"last", "yield"}}));
         });
         day.grown_to(4);
         auto& crow = *day.game().first_below<HarvestReaction>();
         // Connected before the pull, which may already set it off.
         crow.celebrated.connect(&day.game(), [&day](int how, const auto&) {
             std::printf("glad %d at picture %d\n", how, day.shot);
         });
         day.look_at_plant();
         day.pull_all();
     }},
    {"peanut",
     [](Day& day) {
         day.game().director->hide_peanut_now();
         day.run(2.5f);
         auto& peanut = *day.game().first_below<HiddenPeanut>();
         std::printf("hidden at %s\n", peanut.spot().c_str());
         if (day.close_m > 0.0f)
             day.film.look_at(peanut.place(), day.close_m);
         day.roll();
         // Five pictures' time of the peanut lying there, 1 s at every=0.2, before the finger
         // takes it.
         day.run(day.every_s * 5);
         day.tap(day.seen(peanut.place()));
     }},
};

}  // namespace

int main(int count, char** words) {
    const FilmWords given(count, words);
    // Too few words end up like an unknown moment, and names[1] is not read then.
    const auto moment = given.names.size() < 2 ? MOMENTS.end() : MOMENTS.find(given.names[1]);
    if (moment == MOMENTS.end()) {
        std::fprintf(stderr, "rewards_played OUT.png");
        for (const auto& [name, play] : MOMENTS)
            std::fprintf(stderr, " %s", name.c_str());
        std::fprintf(stderr, "\n");
        return 2;
    }
    // The name comes from the picture's file: can.png gives rewards_can. Runs side by side need
    // different file names, as the folder does not count.
    FilmRoom::Options options =  // several may run side by side
        phone(given, "rewards_" + std::filesystem::path(given.names[0]).stem().string(), FRAME_S);
    // Has to be added before the room is built from these options.
    if (given.options.contains("low"))
        options.switches.emplace_back("--low");
    FilmRoom film(options);
    const int pictures = static_cast<int>(given.number("pictures", 12.0f));
    const bool lies = options.width > options.height;
    film.lay_sheet(pictures, static_cast<int>(given.number("columns", lies ? 4.0f : 12.0f)));
    film.time_is(given.text("hour", "12:00"));
    if (given.options.contains("calm"))
        film.gameplay->set_preference("reduce_motion", true);
    // Frames here, 1.5 s of them, while Day's run() takes seconds.
    film.run(90);
    film.gameplay->garden->sync_growth();
    Day day{{.film = film,
             .frame_s = FRAME_S,
             .every_s = given.number("every", 0.2f),
             .pictures = pictures},
            given.number("wait", 0.0f),
            given.number("close", 0.0f)};
    day.change([](Json& profile) {  // they know each other
        profile.edit("events").set("met", Json::object({{"at", 1}}));
    });
    day.run(0.5f);
    moment->second(day);
    // "rest" never sets it, so its pictures begin here.
    day.films = true;
    while (day.shot < pictures)
        day.run(FRAME_S);
    return film.save(given.names[0]);
}
