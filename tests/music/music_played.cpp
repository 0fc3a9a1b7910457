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
#include "room/camera_rig.h"
#include "room/inspection.h"
#include "sky/sky_clock.h"
#include "support/film_room.h"

namespace {

constexpr float FRAME_S = 1.0f / 30.0f;

struct Evening {
    FilmRoom& film;
    RecordPlayer& record = *film.room->find<RecordPlayer>(RecordPlayer::NODE);
    Vec2 finger;

    void run(float seconds) { film.run(static_cast<int>(std::lround(seconds / FRAME_S))); }
    void send(InputEvent::Kind kind, Vec2 at, bool pressed) {
        InputEvent event{.kind = kind, .position = at, .pressed = pressed};
        event.relative = at - std::exchange(finger, at);
        film.tree.dispatch(event);
    }
    void tap(Vec2 at) {
        send(InputEvent::Kind::touch, at, true);
        run(0.07f);
        send(InputEvent::Kind::touch, at, false);
    }
    void stroke(Vec2 from, Vec2 to, float seconds) {
        send(InputEvent::Kind::touch, from, true);
        const int steps = static_cast<int>(std::lround(seconds / FRAME_S));
        for (int i = 1; i <= steps; ++i) {
            const float way = static_cast<float>(i) / static_cast<float>(steps);
            send(InputEvent::Kind::drag, lerp(from, to, way), true);
            run(FRAME_S);
        }
    }
    void lift() { send(InputEvent::Kind::touch, finger, false); }
    [[nodiscard]] Vec2 seen(Vec3 place) const {
        return film.room->find<CameraRig>("CameraRig")->camera->project(place);
    }
    [[nodiscard]] Vec2 seen(const char* part) const {
        return seen(record.visual().anchor(part)->global_position());
    }
    void time_is(float hour, Weather weather) const {
        auto& clock = *film.room->find<SkyClock>("SkyClock");
        clock.set_preview(hour * 60.0f, {2026, 6, 10});
        clock.set_wish(weather, true);
    }
    void say(const char* what) const { std::printf("%6.1f s  %s\n", film.tree.time(), what); }
};

void turntable(Evening& room) {
    FilmRoom& film = room.film;
    const auto pictures = [&](int count, float every_s) {
        for (int i = 0; i < count; ++i) {
            room.run(every_s);
            film.shoot(true);
        }
    };
    film.room->find_below<Inspection>("Inspection")->activate(RecordPlayer::TARGET);
    pictures(1, 1.5f);
    auto& sleeve = *film.tree.root().find_below<Control>("Cover_lounge_jazz");
    room.tap(sleeve.to_screen() * (sleeve.size() / 2.0f));
    pictures(6, 0.28f);  // out, in, and the arm on its way
    pictures(2, 1.0f);
    const Vec2 knob = room.seen("VolumeKnob"), slot = room.seen("VolumeSlider");
    room.stroke(knob, slot, 0.3f);
    room.lift();
    pictures(1, 0.2f);
    room.tap(room.seen("PlayKey"));
    pictures(1, 0.4f);
    room.tap(room.seen("PlayKey"));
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
        const std::string dance = crow.has_clip(own) ? own : "dance";
        float waited_s = 0.0f;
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
            room.run(beat ? 0.5f / static_cast<float>(beat->per_second) : 0.3f);
            film.shoot();
            const float round_s = film.gameplay->behavior->locomotion->seconds(dance);
            if (const auto now = room.record.beat(); now && crow.current() == dance) {
                const float beats = dance == "dance_old_waltz" ? 12.0f : 8.0f;
                const float step = crow.clip_position() / round_s * beats;
                const auto heard = static_cast<float>(now->at);
                for (int way = 0; way < 3; ++way)
                    off[way] = std::max(off[way],
                                        std::abs(std::remainder(heard * STEPS[way] - step, 1.0f)));
                ++danced;
            }
        }
        std::printf("%-16s after %5.1f s, in %d of 8 pictures, at most %.2f beats off\n",
                    style.id.c_str(), waited_s, danced, *std::ranges::min_element(off));
        room.record.stop();
        room.run(1.5f);
    }
}

void pour(Evening& room, TeaTime& tea, TeaCup cup) {
    room.stroke(room.seen(tea.stage->pot_centre()),
                room.seen(tea.stage->cup_place(cup) + UP * 0.06f), 0.5f);
    for (int frame = 0; frame < 300 && tea.level(cup) < 0.99f; ++frame)
        room.film.run(1);
    room.lift();
    room.run(1.3f);
}

void evening(Evening& room) {
    Gameplay& gameplay = *room.film.gameplay;
    room.film.shoot(true);
    room.say("a record");
    room.record.select_style("lounge_jazz");
    room.run(14.0f);
    room.say("rain");
    room.time_is(20.0f, Weather::RAIN);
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
    room.run(6.0f);

    room.say("tea");
    auto& tea = *gameplay.find<TeaTime>(TeaTime::NODE);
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
    room.send(InputEvent::Kind::touch, room.seen(tea.stage->cup_place(TeaCup::PLAYER) + UP * 0.06f),
              true);
    room.run(8.0f);
    room.lift();
    tea.leave();
    room.run(4.0f);
    room.say("the arm goes home");
    room.record.stop();
    room.run(4.0f);
}

}  // namespace

int main(int count, char** words) {
    FilmWords given(count, words);
    if (given.names.size() < 2) {
        std::fprintf(stderr, "music_played OUT.png turntable|dances|evening [shape=2.16] ...\n");
        return 2;
    }
    const std::string& what = given.names[1];
    const bool close = what == "dances";
    const float width = given.number("size", 200.0f);
    const float shape = given.number("shape", close ? 1.0f : 2.16f);
    const std::string wav = given.options["sound"];
    const std::string folder = "music_" + what + std::to_string(static_cast<int>(width));
    const SoundSystem sound({.pace = SoundOptions::Pace::FRAMES,
                             .wav_file = wav,
                             .log_file = wav.empty() ? wav : wav + ".txt"});
    FilmRoom film({.name = folder.c_str(),
                   .width = static_cast<int>(width),
                   .height = static_cast<int>(width * shape),
                   .switches = {"--qa", "--gameplay-qa", "--portrait"},
                   .units = 390.0f / (shape < 1.0f ? width * shape : width),
                   .frame_s = FRAME_S});
    Evening room{.film = film};
    Json events = film.gameplay->session->section("events");
    events.set("met", Json::object({{"at", 1}}));
    film.gameplay->session->commit_sections({{"events", events}});
    room.time_is(what == "evening" ? 20.0f : 15.0f, Weather::CLEAR_SKY);
    room.run(1.5f);
    if (what == "turntable") {
        film.lay_sheet(12, shape < 1.0f ? 3 : 6);
        turntable(room);
    } else if (what == "dances") {
        const auto styles = static_cast<int>(room.record.catalog().styles.size());
        film.lay_sheet(8 * (given.options.contains("only") ? 1 : styles), 8);
        dances(room, given.options["only"]);
    } else {
        film.lay_sheet(2, 2);
        evening(room);
    }
    return film.save(given.names[0]);
}
