// Plays the crow's talks in the real room, and saves nothing of them.
//
//     stories OUT.png TOPIC [hour=20:00] [size=300] [shape=2.16] [choose=0] [pictures=24] [way=0.5]
//     stories walk [TOPIC...] [part=0] [parts=1]
//
// The first draws a strip: each line once the crow has begun to act, and the way between them.
// shape is the picture's height beside its width: 0.46 is a phone that lies. choose picks the
// answers, way is how often the crow is seen under way. The second takes every answer of every
// talk, closes some talks halfway, and tells which one got stuck or left something behind.
#include <algorithm>
#include <set>

#include "core/game_session.h"
#include "core/input_coordinator.h"
#include "features/crow/crow_behavior.h"
#include "features/dialogue/dialogue_bubble.h"
#include "features/talk_scenes/room_director.h"
#include "features/talk_scenes/scene_moments.h"
#include "platform/base/random.h"
#include "platform/base/text.h"
#include "room/lamp_switch.h"
#include "sky/sky_clock.h"
#include "support/film_room.h"
#include "support/played_room.h"

namespace {

// Writes the same past into both tools' rooms: seven events, all dated 40 days back by the game's
// own clock (40 * 86,400 = 3,456,000 seconds), and the two names. The edits are made on a snapshot
// and reach the session only with the commit at the end.
void know_player(GameSession& session) {
    constexpr int DAYS = 40;
    const Json then =
        Json::object({{"at", session.clock.now_unix() - std::int64_t{DAYS} * 86'400}});
    Json profile = session.snapshot();
    for (const char* event : {"met", "box_opened", "onboarding_done", "first_petted",
                              "plant_harvested", "breath_learned", "tea_learned"})
        profile.edit("events").set(event, then);
    profile.edit("identity").set("crow_name", "豆豆");
    profile.edit("identity").set("player_name", "阿文");
    session.commit_snapshot(profile);
}

// Both flags stand only while the talk is being started and drop again whether it began or not, so
// talks that follow from it start without them. The two menu topics are opened by another call
// than the rest. False means that nothing began.
bool begin(RoomDirector& director, const std::string& topic) {
    director.runner->trial_next = director.dev_play = true;
    const bool menu = topic == "chat_hub" || topic == "companion_check";
    const bool begun = menu ? director.open_menu(topic) : director.start_topic(topic);
    director.runner->trial_next = director.dev_play = false;
    return begun;
}

// One press and one release, since a key event carries only one of the two.
void go_back(SceneTree& tree) {
    for (const bool pressed : {true, false}) {
        InputEvent event{.kind = InputEvent::Kind::key, .pressed = pressed};
        event.key = Key::back;
        tree.dispatch(event);
    }
}

// What the player does while a talk waits for it.
void do_what_it_waits_for(Gameplay& gameplay, const std::string& event) {
    // A lamp that is missing or already burning cannot be switched on, so "lamp_on" then falls
    // through to the last branch and is reported by name, like an event that has no gesture here.
    auto* lamp = gameplay.world->find<LampSwitch>("Lamp/Controller");
    if (event == "petted")
        gameplay.director->on_touch();
    else if (event == "breathe_done" || event == "activity_over" || event == "tea_done")
        return go_back(*gameplay.tree());  // a card or a game has opened: not today
    else if (event == "lamp_on" && lamp && !lamp->is_on)
        lamp->toggle();
    else
        gameplay.director->report_scene_event(event);
}

// --- A strip ---

int film(FilmWords& given) {
    // With the defaults the picture is 300 wide and 300 * 2.16 = 648 high; with shape 0.46 it is
    // 138 high.
    const float width = given.number("size", 300.0f), shape = given.number("shape", 2.16f);
    const int pictures = static_cast<int>(given.number("pictures", 24.0f));
    const auto choice = static_cast<std::size_t>(given.number("choose", 0.0f));
    constexpr int FPS = 30;
    FilmRoom room({.name = "stories",
                   .width = static_cast<int>(width),
                   .height = static_cast<int>(width * shape),
                   .switches = {"--qa", "--gameplay-qa"},
                   .frame_s = 1.0 / FPS});
    room.lay_sheet(pictures, shape < 1.0f ? 4 : 8);
    Gameplay& gameplay = *room.gameplay;
    RoomDirector& director = *gameplay.director;
    // The past has to be there before the topic is asked for. The 90 frames that follow let the
    // room run for three seconds before the first line.
    know_player(*gameplay.session);
    room.time_is(given.text("hour", "20:00"));
    room.run(3 * FPS);
    if (!begin(director, given.names[1]))
        return std::fprintf(stderr, "%s does not begin\n", given.names[1].c_str()), 1;

    // A node is pictured 1.1 s after it came up and answered from 2.2 s on, so the picture comes
    // before the answer. What a wait step waits for is done only after 3 s.
    constexpr double ACTS_S = 1.1, WAITS_S = 3.0;
    const double way_s = given.number("way", 0.5f);
    std::string node;
    double here_s = 0.0, shot_s = 0.0;
    bool shown = false;
    int left = pictures;
    // Ends after three minutes of game time (5,400 frames) if neither the pictures run out nor the
    // talk ends first.
    for (int frame = 0; frame < 180 * FPS && left > 0; ++frame) {
        room.run(1);
        here_s += 1.0 / FPS;
        shot_s += 1.0 / FPS;
        const bool busy = director.is_busy();
        // The end is a talk that is over, no place pending and a crow at rest. The node is not
        // reset here, so here_s still counts from the last change: after a long last line the loop
        // breaks at once, after a short one it runs on to 2.2 s.
        if (!busy && director.place_pending.empty() && !gameplay.behavior->is_moving()) {
            if (here_s > 2.0 * ACTS_S)
                break;
        } else if (const std::string now = busy ? director.runner->current["id"].to_text() : "";
                   now != node) {
            node = now;
            here_s = 0.0;
            shown = false;
        }
        // Without a talk the step is empty, so none of the answers at the end of the loop applies
        // while the crow is still walking.
        const Json step = busy ? director.runner->current : Json();
        // Counted from the last picture of either kind, so a line's picture also puts off the next
        // one under way.
        const bool way = gameplay.behavior->is_moving() && shot_s > way_s;
        if (way || (!shown && here_s > ACTS_S)) {
            room.shoot(true);
            // A picture taken under way after 1.1 s serves as the line's picture too; an earlier
            // one does not, and the line still gets its own.
            shown |= here_s > ACTS_S;
            shot_s = 0.0;
            --left;
        }
        if (here_s < 2.0 * ACTS_S)
            continue;
        // A number beyond the last option takes the last: choose=5 with three options gives index
        // 2. A plain line matches none of these branches and is left to move on by itself.
        if (const auto options = step["options"].items(); !options.empty())
            director.runner->choose(options[std::min(choice, options.size() - 1)]["id"].to_text());
        else if (step["type"] == "input")
            director.runner->submit_input("豆");
        else if (step["type"] == "wait" && here_s > WAITS_S)
            do_what_it_waits_for(gameplay, step["event"].to_text());
    }
    return room.save(given.names[0]);
}

// --- Every way ---

class Walk : public PlayedRoom {
public:
    // Steps of a tenth of a second keep long waits cheap: half an hour is 18,000 frames. The clock
    // starts at a fixed moment, so the hour of the day does not depend on when the tool is run.
    Walk() : PlayedRoom({.tool_run = true, .frame_s = 0.1, .start_unix = 1'778'500'000}) {
        run(1.0);
        ::know_player(*gameplay->session);
        run(3.0);
    }

    [[nodiscard]] std::vector<std::string> topics() const {
        std::vector<std::string> ids;
        for (const auto& [id, topic] : gameplay->director->content->topics.entries())
            ids.push_back(id);
        return ids;
    }

    // Until no answer is new.
    void take(const std::string& topic) {
        // Even rounds answer everything, odd ones let the talk wait, and every fourth closes it
        // early. Rounds 0, 1 and 2 are therefore always played; after that the first unclosed
        // round without a new answer ends the topic. A closed round proves nothing, as it may stop
        // before an untried question.
        constexpr int MOST = 24;
        for (int time = 0; time < MOST; ++time) {
            const std::size_t before = taken_.size();
            const bool closes = time % 4 == 3;  // in the middle
            play(topic, time % 2 == 1, closes);
            if (time > 1 && taken_.size() == before && !closes)
                break;
        }
    }
    // The result becomes the program's exit code: 1 as soon as one talk went wrong.
    int tell() const {
        std::printf("%d talks, %zu answers, %d closed, %d wrong; the longest took %.0f s: %s\n",
                    talks_, taken_.size(), closed_, wrong_, longest_s_, longest_.c_str());
        return wrong_ > 0 ? 1 : 0;
    }

private:
    // Flushed at once, so that a finding is already out if a later talk hangs or crashes.
    void fail(const std::string& topic, const std::string& what) {
        ++wrong_;
        std::printf("%s: %s\n", topic.c_str(), what.c_str());
        std::fflush(stdout);
    }
    void play(const std::string& topic, bool lets_it_wait, bool closes) {
        constexpr double MOST_S = 1900.0, READ_S = 0.6;  // tea waits for half an hour
        RoomDirector& director = *gameplay->director;
        const auto* lamp = room->find<LampSwitch>("Lamp/Controller");
        // Remembered before anything is played: the talk may have the lamp switched, but must
        // leave it as it was.
        const bool lit = lamp->is_on;
        // What the last one has led to may have words of its own.
        for (int steps = 0; steps < 200 && director.is_busy(); ++steps) {
            // At most 200 steps of 0.6 s, two minutes, to finish a talk that is still running. Its
            // answers count as taken too.
            run(READ_S);
            go_on(false);
        }
        if (!begin(director, topic))
            return fail(topic, "does not begin");
        ++talks_;
        const int end = closes ? random_.whole(1, 8) : 1000;
        double passed = 0.0;
        for (int steps = 0; director.is_busy() || !director.place_pending.empty(); ++steps) {
            run(READ_S);
            passed += READ_S;
            if (passed > MOST_S) {
                fail(topic, "is stuck at " + director.runner->current["id"].to_text());
                director.close();
                break;
            }
            // Closing does not leave the loop: its condition is asked again, so a place that is
            // still pending gets its time.
            if (steps == end) {
                ++closed_;
                director.close();
                continue;
            }
            go_on(lets_it_wait);
        }
        // Game time, not the time the tool needed.
        if (passed > longest_s_) {
            longest_s_ = passed;
            longest_ = topic;
        }
        const auto* input = room->find<InputCoordinator>(InputCoordinator::NODE);
        const auto* moments = gameplay->first_below<SceneMoments>();
        // What has to hold after a talk, closed or not: the room takes touches, the picture is not
        // dark, the lamp is as before, nobody listens and the crow stands still.
        const auto tidy = [&] {
            return input->allows_world_input() && !moments->dark() && lamp->is_on == lit &&
                   !director.is_listening() && !gameplay->behavior->is_moving();
        };
        // Up to 20 seconds of grace, because the crow may still be walking home or a fade may be
        // running.
        for (int times = 0; times < 20 && !tidy(); ++times) {
            run(1.0);
            if (!input->allows_world_input())  // a card, a game or a tea that the talk led to
                go_back(*tree);
        }
        if (!tidy())
            fail(topic, format("leaves something: leases %s, talk %s, dark %d, lamp %d before %d, "
                               "crow %d",
                               join(input->active_overlays(), " ").c_str(),
                               director.current_topic().c_str(), moments->dark(), lamp->is_on, lit,
                               gameplay->behavior->is_moving()));
    }
    // Makes one move for the player, fitting the step at hand. The step is kept as a local value,
    // so it can still be read while the runner moves on.
    void go_on(bool lets_it_wait) {
        RoomDirector& director = *gameplay->director;
        const Json step = director.is_busy() ? director.runner->current : Json();
        const std::string& type = step["type"].to_text();
        if (type == "choice") {
            std::vector<std::string> open;
            // Topic, step and option together make the key, so a "yes" in one question does not
            // count for a "yes" in another.
            const std::string here = director.runner->topic_id + "." + step["id"].to_text() + ".";
            for (const Json& option : step["options"].items()) {
                if (dialogue::Conditions::evaluate(option["when"], director.runner->context()))
                    open.push_back(option["id"].to_text());
            }
            // The first open answer not yet taken goes first. When all are known, chance picks
            // one, so later rounds can still reach untried questions further down.
            const auto fresh = std::ranges::find_if(
                open, [&](const std::string& id) { return !taken_.contains(here + id); });
            const std::string id = fresh != open.end() ? *fresh : random_.pick(open);
            taken_.insert(here + id);
            director.runner->choose(id);
        } else if (type == "input") {
            // Only a step with a skip label can be passed over; any other input is answered even
            // in a waiting round.
            if (!lets_it_wait || !step.contains("skip_label"))
                director.runner->submit_input("豆");
            else
                director.runner->skip_input();
        } else if (type == "wait") {
            // In a waiting round nothing is done, so the step has to end by itself as time passes.
            if (!lets_it_wait)
                do_what_it_waits_for(*gameplay, step["event"].to_text());
        } else {
            // Plain lines, and the moments when no talk runs, get the signal to continue.
            director.bubble->continue_requested.emit();
        }
    }

    std::set<std::string> taken_;
    int talks_ = 0, closed_ = 0, wrong_ = 0;
    double longest_s_ = 0.0;
    std::string longest_;
    Random random_;
};

int walk(FilmWords& given) {
    // Declared before the room, so the folder is there first and goes last. The arguments must
    // also be set before the room is built.
    const OwnFolder folder("stories");
    Arguments own;
    own.user_dir = folder.path;
    set_arguments(own);
    Walk all;
    std::vector<std::string> topics(given.names.begin() + 1, given.names.end());
    if (topics.empty()) {
        // Deals the topics out in turn: with parts=3 and part=1 it takes places 1, 4, 7 and so on.
        // Part counts from 0, and topics named by hand are not divided.
        const auto part = static_cast<std::size_t>(given.number("part", 0.0f)),
                   parts = static_cast<std::size_t>(given.number("parts", 1.0f));
        std::size_t place = 0;
        for (const std::string& id : all.topics()) {
            if (place++ % parts == part)
                topics.push_back(id);
        }
    }
    for (const std::string& topic : topics)
        all.take(topic);
    return all.tell();
}

}  // namespace

int main(int count, char** words) {
    FilmWords given(count, words);
    // Asked first, because "walk" with one topic also makes two names and would otherwise be
    // filmed.
    if (!given.names.empty() && given.names[0] == "walk")
        return walk(given);
    if (given.names.size() == 2)
        return film(given);
    std::fprintf(stderr, "stories OUT.png TOPIC, or stories walk; its source tells more\n");
    return 2;
}
