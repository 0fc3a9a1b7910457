// Plays records in the real room and shows what comes of it:
//
//     music_played OUT.png turntable [shape=2.16] [size=200]   from a touched sleeve to the song
//     music_played OUT.png dances [only=old_waltz]             a row of the crow for each style
//     music_played OUT.png evening                             a record, rain, talk, harvest, tea
//
// shape is the picture's height beside its width: 0.46 is a phone that lies. sound=OUT.wav writes
// what is heard meanwhile, and OUT.wav.txt which sounds those were.

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "core/game_session.h"
#include "features/crow/crow_behavior.h"
#include "features/crow_anim/crow_animator.h"
#include "features/garden/garden_service.h"
#include "features/garden/harvest_pop.h"
#include "features/record_player/crow_music_reaction.h"
#include "features/record_player/record_player.h"
#include "features/record_player/record_visual.h"
#include "features/talk_scenes/room_director.h"
#include "features/tea_time/tea_time.h"
#include "features/tea_time/tea_time_stage.h"
#include "platform/canvas/control.h"
#include "room/inspection.h"
#include "support/film_finger.h"

namespace {

// Acts out one of three scenes with records and gathers pictures of it on one sheet. Main opens
// the sound, the room and a sheet with as many places as the scene takes pictures; the scene then
// moves a finger or calls the game directly, lets time run and shoots. The sheet must be laid
// before the first picture, and a scene that takes more or fewer needs its number changed in main.
// Waits for the game have a limit, after which the scene goes on all the same.
constexpr float FRAME_S = 1.0f / 30.0f;

struct Evening : FilmFinger {
    // Found when the struct is made, so the film's room must be complete by then and outlive it.
    RecordPlayer& record = *film.room->find<RecordPlayer>(RecordPlayer::NODE);

    // The name must be one of the record player's anchors, as the result is used without a check.
    [[nodiscard]] Vec2 part(const char* name) const {
        return seen(record.visual().anchor(name)->global_position());
    }
    void say(const char* what) const { std::printf("%6.1f s  %s\n", film.tree.time(), what); }
};

void turntable(Evening& room) {
    FilmRoom& film = room.film;
    // The wait comes before each picture: 6 at 0.28 s cover the 1.68 s after the tap.
    const auto pictures = [&](int count, float every_s) {
        for (int i = 0; i < count; ++i) {
            room.run(every_s);
            film.shoot(true);
        }
    };
    film.room->find_below<Inspection>("Inspection")->activate(RecordPlayer::TARGET);
    pictures(1, 1.5f);
    auto& sleeve = *film.tree.root().find_below<Control>("Cover_lounge_jazz");
    // The middle is taken in the sleeve's own measure and then brought to the screen, so the tap
    // lands right wherever the sleeve lies and however large it is shown.
    room.tap(sleeve.to_screen() * (sleeve.size() / 2.0f));
    pictures(6, 0.28f);  // out, in, and the arm on its way
    pictures(2, 1.0f);
    const Vec2 slot = room.part("VolumeSlider");
    room.down(room.part("VolumeKnob"));
    room.stroke(slot, 0.3f);
    room.up();
    pictures(1, 0.2f);
    room.tap(room.part("PlayKey"));
    pictures(1, 0.4f);
    room.tap(room.part("PlayKey"));
    pictures(1, 6.0f);
}

void dances(Evening& room, const std::string& only) {
    FilmRoom& film = room.film;
    const CrowAnimator& crow = *film.gameplay->animator;
    for (const RecordCatalog::Style& style : room.record.catalog().styles) {
        if (!only.empty() && style.id != only)
            continue;
        room.record.select_style(style.id);
        const std::string own = "dance_" + style.id;
        // A style without a clip of its own is danced with the common one; the waiting and
        // measuring below must use the same name.
        const std::string dance = crow.has_clip(own) ? own : "dance";
        float waited_s = 0.0f;
        // Gives up after 240 s of room time, or 7200 frames. The pictures are taken even then, and
        // the count of danced ones tells that it failed.
        for (; waited_s < 240.0f && crow.current() != dance; waited_s += FRAME_S)
            film.run(1);
        room.run(0.4f);
        film.look_at(film.gameplay->behavior->position() + UP * 0.1f, 0.42f);
        // It steps once, twice or half as often as the music beats.
        constexpr float STEPS[]{0.5f, 1.0f, 2.0f};
        float off[3]{};
        int danced = 0;
        for (int i = 0; i < 8; ++i) {
            // Half a beat of the music between two pictures.
            const auto beat = room.record.beat();
            // At two beats a second this waits 0.25 s. Without a beat to go by it waits 0.3 s.
            room.run(beat ? 0.5f / static_cast<float>(beat->per_second) : 0.3f);
            film.shoot();
            const float round_s = film.gameplay->behavior->locomotion->seconds(dance);
            // The beat is asked for again, since time has passed since the one that set the wait.
            // Pictures without music or in another clip are left out of the measure.
            if (const auto now = room.record.beat(); now && crow.current() == dance) {
                const float beats = dance == "dance_old_waltz" ? 12.0f : 8.0f;
                // The place in the clip, counted in steps: 1.5 s into a round of 4 s with 8 steps
                // is step 3.
                const float step = crow.clip_position() / round_s * beats;
                const auto heard = static_cast<float>(now->at);
                // The remainder is the distance to the nearest whole step, at most 0.5. With beat
                // 6.2 and step 3 the three paces are off by 0.1, 0.2 and 0.4. Each keeps its worst
                // over all pictures, and the smallest of these worsts is printed, as the crow
                // keeps to one pace.
                for (int way = 0; way < 3; ++way)
                    off[way] = std::max(off[way],
                                        std::abs(std::remainder(heard * STEPS[way] - step, 1.0f)));
                ++danced;
            }
        }
        // With 0 of 8 pictures danced nothing was measured, and the 0.00 beats say nothing.
        std::printf("%-16s after %5.1f s, in %d of 8 pictures, at most %.2f beats off\n",
                    style.id.c_str(), waited_s, danced, *std::ranges::min_element(off));
        room.record.stop();
        room.run(1.5f);
    }
}

void pour(Evening& room, TeaTime& tea, TeaCup cup) {
    const Vec2 over_cup = room.seen(tea.stage->cup_place(cup) + UP * 0.06f);
    room.down(room.seen(tea.stage->pot_centre()));
    room.stroke(over_cup, 0.5f);
    // Holds the pot over the cup until it is nearly full, but for 300 frames at most, which is 10
    // s.
    for (int frame = 0; frame < 300 && tea.level(cup) < 0.99f; ++frame)
        room.film.run(1);
    room.up();
    room.run(1.3f);
}

void evening(Evening& room) {
    Gameplay& gameplay = *room.film.gameplay;
    room.film.shoot(true);
    room.say("a record");
    room.record.select_style("lounge_jazz");
    room.run(14.0f);
    room.say("rain");
    room.film.time_is("20", Weather::RAIN);
    room.run(12.0f);
    room.say("talk");
    gameplay.director->start_topic("chat_hub");
    for (int line = 0; line < 6; ++line) {
        room.run(2.5f);
        room.tap(room.film.tree.content_size() * 0.45f);
    }
    gameplay.director->close();
    room.run(3.0f);
    room.say("a harvest");
    gameplay.garden->ripen_for_first_harvest();
    room.run(0.3f);
    gameplay.harvest->pull();
    room.run(4.0f);
    auto& tea = *gameplay.find<TeaTime>(TeaTime::NODE);
    // Waits up to 600 frames, or 20 s, until tea is allowed; the line printed below tells how that
    // ended.
    for (int frame = 0; frame < 600 && !tea.can_run(); ++frame)  // the crow has a word on it
        room.film.run(1);

    room.say("tea");
    // Looks for exactly this phase, for 1800 frames or 60 s at most, so it must be called before
    // the phase has passed.
    const auto reach = [&](TeaTime::Phase phase) {
        for (int frame = 0; frame < 1800 && tea.phase() != phase; ++frame)
            room.film.run(1);
    };
    std::printf("          %s\n", tea.can_run() ? "may begin" : "is refused");
    tea.start(TeaTime::Source::USER);
    reach(TeaTime::Phase::POUR);
    room.run(2.0f);
    room.say("poured");
    pour(room, tea, TeaCup::PLAYER);
    pour(room, tea, TeaCup::CROW);
    room.film.shoot(true);
    reach(TeaTime::Phase::SIP);
    room.run(1.0f);
    room.say("drunk");
    // The finger stays down on the player's cup for 8 s, beginning one second into the sipping.
    room.down(room.seen(tea.stage->cup_place(TeaCup::PLAYER) + UP * 0.06f));
    room.run(8.0f);
    room.up();
    tea.leave();
    room.run(4.0f);
    room.say("the arm goes home");
    room.record.stop();
    room.run(4.0f);
}

}  // namespace

int main(int count, char** words) {
    const FilmWords given(count, words);
    if (given.names.size() < 2) {
        std::fprintf(stderr, "music_played OUT.png turntable|dances|evening [shape=2.16] ...\n");
        return 2;
    }
    const std::string& what = given.names[1];
    // Declared before the room, so it is there first and outlasts it.
    const SoundSystem sound(film_sound(given));
    const FilmRoom::Options options =
        phone(given, "music_" + what, FRAME_S, what == "dances" ? 1.0f : 2.16f);
    FilmRoom film(options);
    // The inner braces fill the FilmFinger part; `record` then finds itself through the film given
    // there.
    Evening room{{.film = film, .frame_s = FRAME_S}};
    // The section is copied, given its entry and put back whole, so what else it holds is kept.
    Json events = film.gameplay->session->section("events");
    events.set("met", Json::object({{"at", 1}}));
    film.gameplay->session->commit_sections({{"events", events}});
    film.time_is(what == "evening" ? "20" : "15");
    room.run(1.5f);
    if (what == "turntable") {
        // The scene takes 1 + 6 + 2 + 1 + 1 + 1 = 12 pictures; lying ones are wide, so only 3
        // stand in a row.
        film.lay_sheet(12, options.width > options.height ? 3 : 6);
        turntable(room);
    } else if (what == "dances") {
        const auto styles = static_cast<int>(room.record.catalog().styles.size());
        // Eight pictures for each style, a row apiece: five styles would need 40 places, and
        // `only` needs 8.
        film.lay_sheet(8 * (given.options.contains("only") ? 1 : styles), 8);
        dances(room, given.text("only", ""));
    } else {
        film.lay_sheet(2, 2);
        evening(room);
    }
    return film.save(given.names[0]);
}
