// Spends an evening with the crow, without a picture, and writes what is heard of it.
//
//     evening_heard OUT.wav [talks=60] [quiet=60] [fps=30]
//
// It begins with so many quiet seconds; without talks that is all.
// A quiet room, a harvest, talks, talks over a record, talks in the rain. OUT.wav.txt tells which
// sounds those were; art/sound/heard.py OUT.wav measures both.

#include <cstdio>

#include "core/game_session.h"
#include "features/crow/crow_behavior.h"
#include "features/dialogue/dialogue_bubble.h"
#include "features/garden/garden_service.h"
#include "features/garden/harvest_pop.h"
#include "features/record_player/record_player.h"
#include "features/talk_scenes/room_director.h"
#include "platform/base/random.h"
#include "sky/sky_clock.h"
#include "support/film_room.h"
#include "support/played_room.h"

namespace {

// Plays a scripted evening frame by frame while the sound system writes it to a file. Main gives
// the run its own user folder and opens the sound before the room exists; live then goes through
// the parts, and say prints the room's time at the start of each. The talks are drawn at random
// from the topics gathered at the start: talk begins and ends them, and go_on answers each step as
// a player would.
class Evening : public PlayedRoom {
public:
    explicit Evening(double frame_s)
        : PlayedRoom({.switches = {"--portrait"},
                      .tool_run = true,
                      .frame_s = frame_s,
                      .start_unix = 1'780'228'800}) {
        settle_in();
        open_again();
        for (const auto& [id, topic] : gameplay->director->content->topics.entries())
            topics_.push_back(id);
    }

    void say(const char* what) const { std::printf("%.1f\t%s\n", tree->time(), what); }
    void it_rains() {
        room->find<SkyClock>("SkyClock")->set_manual(DayPhase::NIGHT, Weather::RAIN);
        run(8.0);
    }

    // The talks are shared out as a half, a quarter and the rest, so none is lost in the division:
    // 60 gives 30, 15 and 15, and 7 gives 3, 1 and 3.
    void live(double quiet_s, int talks) {
        auto& record = *room->find<RecordPlayer>(RecordPlayer::NODE);
        say("quiet");
        run(quiet_s);
        if (talks == 0)
            return say("end");
        say("harvest");
        gameplay->garden->ripen_for_first_harvest();
        run(0.5);
        gameplay->harvest->pull();
        run(6.0);
        say("talk");
        talk(talks / 2);
        record.select_style("lounge_jazz");
        run(10.0);
        say("record");
        run(20.0);
        say("talk over the record");
        talk(talks / 4);
        record.stop();
        run(4.0);
        it_rains();
        say("rain");
        run(20.0);
        say("talk in the rain");
        talk(talks - talks / 2 - talks / 4);
        say("end");
    }

private:
    void talk(int times) {
        constexpr int MOST_LINES = 12;
        RoomDirector& director = *gameplay->director;
        for (int time = 0; time < times; ++time) {
            // Both switches are on only while the topic is started and go off at once, so they do
            // not reach into the steps that follow.
            director.runner->trial_next = director.dev_play = true;
            director.start_topic(random_.pick(topics_));
            director.runner->trial_next = director.dev_play = false;
            // A topic may lead back into itself, so after 12 lines it is cut off; close() below
            // then ends what is still open.
            for (int line = 0; line < MOST_LINES && director.is_busy(); ++line) {
                run(random_.range(2.5f, 5.0f));
                go_on();
            }
            director.close();
            run(3.0);
        }
    }
    void go_on() {
        RoomDirector& director = *gameplay->director;
        // The talk may have ended during the wait before this call, so the current step is read
        // only while the director is busy. It is a copy, which stays whole when an answer moves
        // the runner on.
        const Json step = director.is_busy() ? director.runner->current : Json();
        const std::string type = step["type"].to_text();
        // Options come before the type: a step that has them is answered by one of them, whatever
        // it is called. A "wait" gets no answer and has to pass by itself.
        if (const auto options = step["options"].items(); !options.empty())
            director.runner->choose(random_.pick(options)["id"].to_text());
        else if (type == "input")
            director.runner->submit_input("豆");
        else if (type != "wait")
            director.bubble->continue_requested.emit();
    }

    std::vector<std::string> topics_;
    Random random_;
};

}  // namespace

int main(int count, char** words) {
    const FilmWords given(count, words);
    if (given.names.empty())
        return std::fprintf(stderr, "evening_heard OUT.wav [talks=60] ...\n"), 2;
    const OwnFolder folder("evening_heard");
    Arguments own;
    // The arguments must be set before Evening is made, so that the room starts with this folder.
    own.user_dir = folder.path;
    set_arguments(own);
    const SoundSystem sound({.pace = SoundOptions::Pace::FRAMES,
                             .wav_file = given.names[0],
                             .log_file = given.names[0] + ".txt"});
    const auto talks = static_cast<int>(given.number("talks", 60.0f));
    // The Evening lives only for this statement, so it is gone before the sound system and the
    // folder are taken down.
    Evening(1.0 / given.number("fps", 30.0f)).live(given.number("quiet", 60.0f), talks);
    return 0;
}
