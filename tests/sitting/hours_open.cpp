// Leaves the app open for hours, without a picture, and tells what somebody would notice who works
// beside it: what the crow says and does, what is said again within the hour, what sounds, and how
// much memory it takes.
//
//     hours_open [PROFILE.json] [hours=12] [from=19] [date=2026-06-10] [seed=0] [fps=15] [lies=1]
//                [touches=4] [study=20.5] [minutes=90] [asleep=21,30] [story=1]
//
// `touches` is how often somebody turns to it for a moment, in minutes: taps the crow or a thing,
// gathers what shines, answers. `study` begins a quiet hour at that time, with a timer of so many
// minutes; `asleep` lets the phone sleep then, for so many minutes.

#include <cstdio>
#include <fstream>
#include <map>
#include <set>

#include "core/device_settings.h"
#include "core/game_session.h"
#include "core/privacy_consent.h"
#include "features/companionship/companion_session.h"
#include "features/crow/crow_behavior.h"
#include "features/crow/crow_brain.h"
#include "features/crow_anim/crow_animator.h"
#include "features/dialogue/reply_bubble.h"
#include "features/sparkle/sparkle_fx.h"
#include "features/talk_scenes/room_director.h"
#include "features/ui/world_ui.h"
#include "platform/base/random.h"
#include "platform/canvas/label.h"
#include "platform/device/clock.h"
#include "platform/device/device.h"
#include "platform/sound/sound_system.h"
#include "room/inspection.h"
#include "support/film.h"
#include "support/own_folder.h"
#include "support/played_room.h"
#include "support/typing.h"

namespace {

// Minutes ahead of UTC: 480 / 60 = 8 hours. Hours given on the command line and times printed both
// go through it, so they agree.
constexpr int ZONE_MINUTES = 480;

double megabytes() {
    std::ifstream facts("/proc/self/statm");
    // The second number is the resident size in pages, taken as 4096 bytes each: 25000 pages give
    // 102.4 MB. Where the file cannot be read the result is 0.
    double all = 0.0, resident = 0.0;
    facts >> all >> resident;
    return resident * 4096.0 / 1e6;
}

class HoursOpen : PlayedRoom {
public:
    HoursOpen(const Options& options, const FilmWords& given)
        : PlayedRoom(options), given_(given), frame_s_(options.frame_s) {
        PrivacyConsent::accept();
        std::string profile;
        // A profile that cannot be read leads to the same fresh start as no profile at all.
        if (!given.names.empty() && Files().read(given.names[0], profile)) {
            // The file is put in place while a session is already running, so the room has to be
            // opened again to start from it.
            const std::string path = gameplay->session->storage->path;
            Files().make_folder(folder_of(path));
            Files().replace(path, profile);
            open_again(End::KILLED);
        } else {
            settle_in();
            open_again();
        }
    }

    // Steps the room until the simulated clock has gone on by so many hours. In each round a frame
    // runs first, then what is due begins, then somebody may turn to it, and look() comes last so
    // that it sees the outcome.
    void stay(double hours) {
        const double start = Clock::unix_time();
        double next_hour = start, study_at = at_hour("study"), asleep_at = at_hour("asleep");
        while (Clock::unix_time() < start + hours * 3600.0) {
            run(frame_s_);
            const double now = Clock::unix_time();
            if (study_at > 0.0 && now >= study_at) {
                // 0 stands for "no such time", so clearing it makes the hour begin only once.
                study_at = 0.0;
                begin_hour();
            }
            if (asleep_at > 0.0 && now >= asleep_at) {
                asleep_at = 0.0;
                sleep();
            }
            if (touches_ > 0.0)
                turn_to_it(now);
            look();
            if (now >= next_hour) {
                // Moves on by one hour per frame. The first report therefore comes right after the
                // first frame, and a sleep that jumps over several hours is followed by several
                // reports on successive frames.
                next_hour += 3600.0;
                int nodes = 0;
                tree->root().visit([&](Node&) { ++nodes; });
                std::printf("%s ---- %.1f MB, %d nodes, wallet %s, garden %s\n", clock().c_str(),
                            megabytes(), nodes, gameplay->session->view("wallet").dump().c_str(),
                            gameplay->session->view("garden").dump().c_str());
                tell_sounds();
            }
        }
        for (const auto& [text, count] : again_)
            std::printf("said %d times within an hour of the last: %s\n", count, text.c_str());
    }

private:
    // The next time that clocks show the hour given under this name; 0: none is.
    double at_hour(const std::string& name) const {
        if (!given_.options.contains(name))
            return 0.0;
        // Shifted to local time first, so that rounding down to whole days of 86400 s finds the
        // local midnight; the return takes the shift off again. Begun at 19:00, study=20.5 falls
        // an hour and a half later, while study=8 has already passed today and moves to tomorrow,
        // 13 hours ahead.
        const double now = Clock::unix_time() + ZONE_MINUTES * 60.0;
        const double midnight = std::floor(now / 86400.0) * 86400.0;
        const double then = midnight + 3600.0 * static_cast<double>(given_.number(name, 0.0f));
        return (then < now ? then + 86400.0 : then) - ZONE_MINUTES * 60.0;
    }
    void begin_hour() {
        // The wishes are committed before the hour is started, so the given minutes are in the
        // preferences when it begins.
        Json metadata = gameplay->session->section("metadata");
        Json& wishes = metadata.edit("preferences");
        wishes.set("companion_count_up", false);
        wishes.set("companion_segment_min", static_cast<int>(given_.number("minutes", 90)));
        gameplay->session->commit_sections({{"metadata", metadata}});
        std::printf("%s ---- the hour begins: %d\n", clock().c_str(),
                    gameplay->companion_from_star("study"));
        gameplay->companion_session->ended.connect(gameplay, [](const auto& result) {
            std::printf("%s ---- the hour ends: %s after %.1f min\n", clock().c_str(),
                        result.reason.c_str(), result.elapsed_s / 60.0);
        });
    }
    void sleep() {
        const std::string words = given_.text("asleep", "0,0");
        // What follows the comma: "21,30" gives 30 minutes, while the part before it is the hour
        // that at_hour() reads.
        const double minutes = std::stod(words.substr(words.find(',') + 1));
        std::printf("%s ---- the phone sleeps for %.0f minutes\n", clock().c_str(), minutes);
        tree->notify(Notice::paused);
        // No frame runs between the two notices, so the room meets the whole gap as one jump of
        // the clock.
        Clock::advance(60.0 * minutes);
        tree->notify(Notice::resumed);
    }

    // Does the first thing that applies: choose a reply, type an answer, move the talk on, leave a
    // close look or a page. Only when none of these is open does it gather sparkles and then tap
    // the crow or a thing.
    void turn_to_it(double now) {
        std::vector<Button*> answers;
        if (now < next_touch_)
            return;
        tree->root().visit([&](Node& node) {
            auto* reply = dynamic_cast<dialogue::ReplyBubble*>(&node);
            if (reply && reply->visible_in_tree() && !reply->disabled())
                answers.push_back(reply);
        });
        const dialogue::Runner& talk = *gameplay->director->runner;
        // While a talk is going on it comes back after 3 s. Otherwise the wait varies around
        // `touches`: with 4 it is 240 s times 0.5 to 1.5, so 2 to 6 minutes.
        next_touch_ = now + (talk.active ? 3.0 : 60.0 * touches_ * random_.range(0.5f, 1.5f));
        if (!answers.empty())
            return tap(random_.pick(answers)->screen_rect().center());
        if (talk.active && talk.current["type"].to_text() == "input") {
            type_text(*tree, "土豆");
            return void(press_key(*tree, Key::enter));
        }
        // A touch in the middle, a little below half height: on a screen of 390 by 844 that is
        // about (195, 523).
        if (talk.active)
            return tap(tree->content_size() * Vec2{0.5f, 0.62f});
        if (!gameplay->inspection->active_id.empty() || !gameplay->ui->page.empty())
            return void(press_key(*tree, Key::escape));
        const auto* sparkles = room->find<SparkleFX>("SparkleFX");
        // The ids are held in a list of their own, so gathering one sparkle does not disturb the
        // loop. There is no return here: a tap on the crow or a thing follows.
        if (const auto ids = sparkles->ids(); !ids.empty())
            for (const int id : ids)
                tap(sparkles->screen_position(id));
        const auto& things = gameplay->inspection->registry();
        // Needs at least one registered thing, since the index is drawn from 0 to size - 1.
        const auto& thing =
            things[static_cast<std::size_t>(random_.whole(0, static_cast<int>(things.size()) - 1))];
        // Four times in ten it is the crow, and also whenever the drawn thing has no node to aim
        // at.
        const bool crow = random_.chance(0.4f) || !thing.node;
        if (given_.number("story", 0) > 0)
            std::printf("%s      a tap on %s\n", clock().c_str(),
                        crow ? "the crow" : thing.target.target_id.c_str());
        tap(on_screen(crow ? gameplay->behavior->position() + UP * 0.1f
                           : thing.node->to_global(thing.target.focus_point)));
        // Replaces the wait set above. Half the time somebody stays and taps again after 4 to 16
        // s; otherwise the full `touches` minutes go by.
        next_touch_ = now + 8.0 * random_.range(0.5f, 2.0f);
        if (random_.chance(0.5f))
            next_touch_ = now + 60.0 * touches_;
    }

    static std::string clock() {
        const DateTime now = date_time(Clock::unix_time(), ZONE_MINUTES);
        return format("%02d-%02d %02d:%02d:%02d", now.month, now.day, now.hour, now.minute,
                      now.second);
    }
    void look() {
        const CrowBehavior& crow = *gameplay->behavior;
        const std::string clip = crow.animator->current();
        // Counts frames, not clock time, so the jump in sleep() does not make a clip look long.
        clip_s_ += frame_s_;
        if (clip != clip_) {
            // Told when the clip changes, for one that ran longer than 1800 s, half an hour; a
            // clip still running when the stay ends is not told.
            if (clip_s_ > 1800.0)
                std::printf("%s CROW: %s for %.0f min\n", clock().c_str(), clip_.c_str(),
                            clip_s_ / 60);
            clip_ = clip;
            clip_s_ = 0.0;
        }
        const std::string doing = crow.brain->activity + " at " + crow.brain->stay_info().spot_id +
                                  (crow.is_sleeping() ? ", asleep" : "");
        if (doing != doing_ && given_.number("story", 0) > 0)
            std::printf("%s      %s, %s\n", clock().c_str(), doing.c_str(), clip.c_str());
        // Kept up to date without `story` too, though the line above is printed only with it.
        doing_ = doing;
        const Vec3 at = crow.position();
        // Written as "not inside" because comparisons with NaN are false: a position that is no
        // number is reported too, which a plain test for "outside" would miss.
        if (!(std::abs(at.x) < 3 && at.y > -0.5f && at.y < 2.5f && std::abs(at.z) < 3))
            std::printf("%s CROW: at %.2f %.2f %.2f\n", clock().c_str(), at.x, at.y, at.z);
        // Walking the whole tree on each frame would be costly, so texts are read about every 0.4
        // s, roughly six frames at 15 fps. A text that comes and goes in between can be missed.
        if ((wait_s_ += frame_s_) < 0.4)
            return;
        wait_s_ = 0.0;
        read_texts();
    }
    void read_texts() {
        std::set<std::string> now;
        tree->root().visit([&](Node& node) {
            const auto* label = dynamic_cast<const Label*>(&node);
            if (!label || label->text().empty() || !label->visible_in_tree())
                return;
            // Climbs from the label through its parents: one nearly transparent ancestor hides the
            // text, and anything inside a button is left out because it is not something said.
            for (const Control* above = label; above; above = as<Control>(above->parent()))
                if (above->opacity() < 0.05f || dynamic_cast<const Button*>(above))
                    return;
            now.insert(label->text());
        });
        for (const std::string& text : now) {
            // Only a text that was absent from the last reading counts as said, so a line that
            // stays on screen is told once.
            if (shown_.contains(text))
                continue;
            std::printf("%s  \"%s\"\n", clock().c_str(), text.c_str());
            // A new text starts at 0, which means "never said". Said at 19:10 and again at 19:50,
            // it is 2400 s old and counts as one repeat; after 70 minutes it would not. The time
            // is renewed either way, so the hour runs from the latest saying.
            double& last = said_at_[text];
            if (last > 0.0 && Clock::unix_time() - last < 3600.0)
                ++again_[text];
            last = Clock::unix_time();
        }
        shown_ = std::move(now);
    }
    void tell_sounds() {
        std::map<std::string, std::pair<float, int>> sounds;  // the loudest, and how often
        const auto& log = SoundSystem::current()->log();
        // `heard_` stays where the last report stopped, so each report covers only the sounds
        // since then.
        for (; heard_ < log.size(); ++heard_) {
            auto& [loudest_heard, times] = sounds[file_name_of(log[heard_].name)];
            loudest_heard = std::max(loudest_heard, log[heard_].heard);
            ++times;
        }
        std::vector<std::pair<std::string, std::pair<float, int>>> loudest(sounds.begin(),
                                                                           sounds.end());
        // Compares the pairs downwards: the loudest first, and the more frequent one first where
        // the loudness is equal.
        std::ranges::sort(loudest, std::greater(), [](const auto& one) { return one.second; });
        // At most twelve are kept; the minimum stops resize() from padding a shorter list with
        // empty entries.
        loudest.resize(std::min<std::size_t>(loudest.size(), 12));
        std::printf("      heard");
        for (const auto& [name, how] : loudest)
            std::printf("  %d %s at %.2f", how.second, name.c_str(),
                        static_cast<double>(how.first));
        std::printf("\n");
    }

    // Only a reference, so the words must outlive this object. It also has to stay declared above
    // `touches_`, whose initializer reads it.
    const FilmWords& given_;
    const double frame_s_;
    const double touches_ = static_cast<double>(given_.number("touches", 0));  // minutes between
    double next_touch_ = 0.0;
    Random random_;
    std::string clip_, doing_;
    double clip_s_ = 0.0, wait_s_ = 0.0;
    std::size_t heard_ = 0;
    std::set<std::string> shown_;
    std::map<std::string, double> said_at_;
    std::map<std::string, int> again_;
};

}  // namespace

int main(int count, char** words) {
    const FilmWords given(count, words);
    // Writes out line by line even into a pipe or a file, so a run of hours can be followed while
    // it goes on.
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    // The folder and the arguments that point to it come before the room, so that its profile is
    // written there.
    const OwnFolder folder("hours_open");
    Arguments own;
    own.user_dir = folder.path;
    set_arguments(own);
    int year = 2026, month = 6, day = 10;
    // Parts that cannot be read keep the values set above: "2027" alone means 10 June 2027.
    std::sscanf(given.text("date", "2026-06-10").c_str(), "%d-%d-%d", &year, &month, &day);
    // Midnight in the zone, so with from=19 the room starts at 19:00 local time, which is 11:00
    // UTC.
    const double midnight = unix_time_of({.year = year, .month = month, .day = day}, ZONE_MINUTES);
    const bool lies = given.number("lies", 0) > 0;
    const Vec2 screen = lies ? Vec2{844, 390} : Vec2{390, 844};
    Screen phone = device().screen();
    phone.window = screen;
    device().set_screen(phone);
    // Must exist before the room and outlive it; tell_sounds() reads its log through
    // SoundSystem::current().
    SoundSystem sound({.pace = SoundOptions::Pace::FRAMES});
    sound.keep_log(true);
    HoursOpen hours(
        {.switches = lies ? std::vector<std::string>{} : std::vector<std::string>{"--portrait"},
         .screen = screen,
         .frame_s = 1.0 / static_cast<double>(given.number("fps", 15)),
         .start_unix = static_cast<std::int64_t>(
             midnight + 3600.0 * static_cast<double>(given.number("from", 19)))},
        given);
    // Set after the room is built, so what was drawn while building it does not depend on the
    // seed. With 0, or none given, nothing is fixed.
    if (given.number("seed", 0) > 0)
        Random::repeat(static_cast<std::uint64_t>(given.number("seed", 0)));
    hours.stay(static_cast<double>(given.number("hours", 12)));
}
