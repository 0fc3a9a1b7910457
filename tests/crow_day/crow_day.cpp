// Lets the crow live by itself in its room and tells what it did:
//
//     crow_day [hours=24] [from=6] [seed=0] [diary] [story] [touch] [toys]
//
// It names each flight through something. `diary` also prints each change of place, with the time
// of day, `story` all that it did, as somebody would who watched. `touch` sits down beside it and
// taps and strokes it by turns, each 20 seconds, and tells how many of them it felt at once. `toys`
// prints what it plays with by itself, and when.

#include <algorithm>
#include <cstdio>
#include <map>
#include <optional>
#include <vector>

#include "core/game_session.h"
#include "features/crow/crow_behavior.h"
#include "features/crow/crow_brain.h"
#include "features/crow/crow_tend.h"
#include "features/crow_anim/crow_animator.h"
#include "features/crow_anim/crow_give_modifier.h"
#include "features/gameplay/gameplay.h"
#include "features/play/play_toys.h"
#include "features/play/toy_watcher.h"
#include "features/touch/world_interactions.h"
#include "platform/base/random.h"
#include "platform/base/text.h"
#include "platform/canvas/canvas_stage.h"
#include "platform/device/arguments.h"
#include "platform/device/clock.h"
#include "platform/space/camera.h"
#include "platform/tree/scene_tree.h"
#include "room/camera_rig.h"
#include "scenes/main_scene.h"
#include "sky/sky_clock.h"
#include "support/film.h"
#include "support/own_folder.h"

namespace {

// Writes down what it does, one line for each thing, with how long that took.
class Story {
public:
    // Keeps references and looks up the parts without asking whether they exist, so the room must
    // be complete before a Story is made and must outlive it.
    explicit Story(Node& room, CrowBehavior& crow)
        : crow_(crow),
          tend_(*crow.brain->find<CrowTend>("CrowTend")),
          toys_(room.find<Gameplay>("Gameplay")->first_below<PlayToys>()->watcher) {}

    // Expects one call for each step. A line is printed when the next thing begins, and an empty
    // answer does not count as one, so the way there is added to what came before: 60 s at the
    // desk and 3 s of flight are told as 63 s. If it comes back to the same thing, the line simply
    // goes on.
    void look(double hour, double dt) {
        const std::string now = doing();
        if (now != doing_ && !now.empty()) {
            if (!doing_.empty())
                tell();
            doing_ = now;
            since_ = hour;
            seconds_ = 0.0;
        }
        seconds_ += dt;
    }
    // Hours run on past midnight, so they are brought back into one day first: 25.5 becomes 01:30.
    void tell() const {
        const int minutes = static_cast<int>(std::fmod(since_, 24.0) * 60.0 + 0.5);
        std::printf("%02d:%02d %6.1f min  %s\n", minutes / 60, minutes % 60, seconds_ / 60.0,
                    doing_.c_str());
    }

private:
    // "" for what is only the way to something.
    [[nodiscard]] std::string doing() const {
        // The order of the questions matters. Play comes first because it counts even while the
        // crow moves; the tests for a place come after those for moving and waking, so that no
        // place is named while it is under way.
        const std::string& clip = crow_.animator->current();
        if (toys_->phase() == ToyWatcher::Phase::USING)
            return "plays with the " + toys_->target()->toy_id;
        if (crow_.is_moving() || crow_.is_waking())
            return "";
        const std::string at = crow_.brain->stay_info().spot_id;
        // In this phase it is at the station itself; any other active phase is told as "", like a
        // way. The beanbag clip is asked for by name, so that it counts as sleep even when
        // is_sleeping says no.
        if (tend_.phase == CrowTend::Phase::STEP)
            return tend_.station_id + (crow_.is_sleeping() || clip == "beanbag_sleep" ? ", asleep"
                                       : crow_.seated()                               ? ""
                                                        : ", on its feet");
        if (tend_.active())
            return "";
        if (crow_.nest && crow_.nest->controls_pose())
            return crow_.is_sleeping() ? "asleep in its bed" : "sits in its bed";
        if (crow_.is_sleeping())
            return "naps at " + at;
        if (crow_.seated())
            return "sits down at " + at;
        // Any clip but the default one is told by its own name, set in by two blanks to tell it
        // from the places.
        return clip == crow_.animator->default_clip() ? "stands at " + at : "  " + clip;
    }

    CrowBehavior& crow_;
    CrowTend& tend_;
    ToyWatcher* toys_;
    std::string doing_;
    double since_ = 0.0, seconds_ = 0.0;
};

}  // namespace

int main(int count, char** words) {
    FilmWords film(count, words);
    const bool diary = std::ranges::count(film.names, "diary") > 0;
    const int from = static_cast<int>(film.number("from", 6.0f));
    const float hours = film.number("hours", 24.0f);
    constexpr double DT = 0.1;

    Arguments given;
    given.tool_run = true;
    const OwnFolder folder("crow_day");
    given.user_dir = folder.path;
    // The arguments, the clock and the seed are set before the scene is made, so that its parts
    // find them in force from their first moment.
    set_arguments(given);
    constexpr double MIDNIGHT = 1781049600.0;  // 10 June 2026
    // The time moves only with Clock::advance, so a day passes as fast as it can be computed.
    // from=21 starts 75600 s after midnight.
    Clock::start({.by_frames = true,
                  .set_start = true,
                  .start_unix = MIDNIGHT + 3600.0 * from,
                  .set_zone = true});
    // Without a seed above 0 the generator is left alone; the same seed gives the same sequence of
    // random numbers, which helps to compare two runs.
    if (film.number("seed", 0.0f) > 0.0f)
        Random::repeat(static_cast<unsigned>(film.number("seed", 0.0f)));
    SceneTree tree;
    tree.root().make<CanvasStage>("CanvasStage");
    tree.resize({900, 1950}, {900, 1950});
    Node& room = tree.root().add(make_main_scene());
    // The clock goes first, so that the frame already sees the new time.
    const auto run = [&] {
        Clock::advance(DT);
        tree.frame(DT);
    };
    // Three seconds for the room to settle, before anything is counted.
    for (int frame = 0; frame < 30; ++frame)
        run();
    CrowBehavior& crow = *room.find<Gameplay>("Gameplay")->behavior;
    const auto* sky = room.find<SkyClock>("SkyClock");

    const bool touches = std::ranges::count(film.names, "touch") > 0;
    WorldInteractions& fingers = *room.find<Gameplay>("Gameplay")->interactions;
    // A touch counts as felt when the crow gives way by more than 2 degrees.
    const auto felt = [&] { return crow.animator->give()->tilt_degrees() > 2.0f; };
    Random random;
    int taps = 0, taps_felt = 0, answered = 0, strokes = 0, strokes_felt = 0, petted = 0;
    // Does one tap or one stroke from beginning to end, running its own frames meanwhile. They
    // last 1/60 s rather than DT, since a single step of 0.1 s would be too coarse to tell whether
    // the touch was felt within that time.
    const auto touch = [&](bool stroke) {
        if (!fingers.camera->following())
            fingers.camera->start_follow();
        const Camera& camera = *crow.rig()->camera;
        // Aims at a point up to 4 cm to either side of the crow and 4 to 20 cm above its position,
        // then finds where the camera shows it on the screen.
        const Vec2 at = camera.project(
            crow.position() + Vec3{random.range(-0.04f, 0.04f), random.range(0.04f, 0.2f), 0.0f});
        // Something else may lie in front of the crow there. Such a touch is given up before the
        // pointer goes down, so it is not in any of the counts.
        if (fingers.target_at(at) != "crow")
            return;
        const std::string before = crow.animator->current();
        fingers.begin_pointer(at);
        bool at_once = false, pets = false;
        // 90 frames are a stroke of 1.5 s, 6 a tap of 0.1 s. The first 6 are also the time within
        // which a touch has to be felt to count as felt at once.
        for (int frame = 0; frame < (stroke ? 90 : 6); ++frame) {
            // The finger swings 60 pixels to each side of its start. One swing to and fro takes
            // about 50 frames, so a stroke has almost two.
            if (stroke)
                fingers.drag_pointer(at + Vec2{60.0f * std::sin(static_cast<float>(frame) / 8), 0});
            Clock::advance(1.0 / 60);
            tree.frame(1.0 / 60);
            at_once |= frame < 6 && felt();
            pets |= crow.petting;
        }
        const bool used = fingers.end_pointer(false, at);
        if (diary && !at_once)
            std::printf("not felt at once: a %s during %s, %s\n", stroke ? "stroke" : "tap",
                        before.c_str(), crow.is_moving() ? "on its way" : "in its place");
        if (stroke) {
            ++strokes, strokes_felt += at_once, petted += pets;
            return;
        }
        // Only a tap that end_pointer has not used is passed on, otherwise the same tap would act
        // twice.
        if (!used)
            fingers.handle_tap(at);
        // Half a second for an answer to begin. A tap counts as answered if another clip is
        // running after that than before the touch.
        for (int frame = 0; frame < 30; ++frame) {
            Clock::advance(1.0 / 60);
            tree.frame(1.0 / 60);
        }
        ++taps, taps_felt += at_once, answered += crow.animator->current() != before;
    };

    struct Stay {
        std::string where;
        float seconds;
    };
    std::vector<Stay> stays;
    std::map<std::string, int> activities, clips;
    std::map<std::string, std::map<std::string, float>> places;  // by time of day
    std::map<std::string, float> asleep, awake;
    const auto* toys = room.find<Gameplay>("Gameplay")->first_below<PlayToys>();
    const bool toy_log = std::ranges::count(film.names, "toys") > 0;
    std::map<std::string, int> played;
    bool plays = false;
    std::optional<Story> story;
    // Made only now, as it needs the finished room.
    if (std::ranges::count(film.names, "story") > 0)
        story.emplace(room, crow);
    std::string activity, clip;
    float still_s = 0.0f;
    Vec3 rests = crow.position();
    int flights = 0, through = 0;
    bool flies = false;
    // A whole day takes 864,000 steps of 0.1 s.
    for (double t = 0.0; t < hours * 3600.0; t += DT) {
        run();
        if (story)
            story->look(from + t / 3600.0, DT);
        // True for one step in every 20 s. The rest by 40 tells the two kinds apart: a tap at 0, a
        // stroke at 20, a tap again at 40.
        if (touches && std::fmod(t, 20.0) < DT)
            touch(std::fmod(t, 40.0) > 20.0);
        if (const ToyWatcher& watcher = *toys->watcher;
            std::exchange(plays, watcher.phase() == ToyWatcher::Phase::USING) != plays && plays) {
            ++played[watcher.target()->toy_id];
            if (toy_log)
                std::printf("%05.2f plays with %s: %s\n", std::fmod(from + t / 3600.0, 24.0),
                            watcher.target()->toy_id.c_str(), crow.animator->current().c_str());
        }
        const CrowLocomotion& way = *crow.locomotion;
        if (std::exchange(flies, way.flying()) != flies && flies) {
            ++flights;
            if (way.is_through(way.kind)) {
                ++through;
                const Vec3 from_here = crow.position(), to = way.destination;
                std::printf(
                    "%05.2f flies through something: (%.2f, %.2f, %.2f) to "
                    "(%.2f, %.2f, %.2f), %s %s\n",
                    std::fmod(from + t / 3600.0, 24.0), from_here.x, from_here.y, from_here.z, to.x,
                    to.y, to.z, crow.brain->activity.c_str(),
                    crow.brain->stay_info().spot_id.c_str());
            }
        }
        // Without a sky clock in the room the whole run is booked as "day".
        const std::string phase(sky ? name_of(sky->state().time) : "day");
        const CrowBrain::Stay stay = crow.brain->stay_info();
        // The spot is the most exact answer; the object near by and "elsewhere" are used only when
        // it is missing.
        const std::string where = !stay.spot_id.empty()       ? stay.spot_id
                                  : !stay.near_object.empty() ? "by " + stay.near_object
                                                              : "elsewhere";
        // `rests` is where the present stay began. On the way to another place nothing happens
        // here; the stay is closed once the crow is still again, more than 5 cm off. Stays of 5 s
        // or less don't enter the median, but their time remains in `places`.
        if (distance(crow.position(), rests) > 0.05f) {  // a turn on the spot is none
            if (!crow.is_moving()) {
                if (still_s > 5.0f)
                    stays.push_back({where, still_s});
                still_s = 0.0f;
                rests = crow.position();
            }
        } else if (!crow.is_moving()) {
            // still_s is 0 only in the first step of a stay, so each stay gets a single line.
            if (diary && still_s == 0.0f)
                std::printf("%05.2f %-8s %-22s %s\n", std::fmod(from + t / 3600.0, 24.0),
                            phase.c_str(), where.c_str(), crow.brain->activity.c_str());
            still_s += static_cast<float>(DT);
            // Counts only time at rest, while the sleeping and waking time below also takes in the
            // ways between.
            places[phase][where] += static_cast<float>(DT);
        }
        (crow.is_sleeping() ? asleep : awake)[phase] += static_cast<float>(DT);
        // Notes the new activity while counting it, so a long one is counted once, when it begins,
        // and not in every step.
        if (crow.brain->activity != activity)
            ++activities[activity = crow.brain->activity];
        if (crow.animator->current() != clip)
            ++clips[clip = crow.animator->current()];
    }
    std::vector<float> lengths;
    for (const Stay& stay : stays)
        lengths.push_back(stay.seconds);
    std::ranges::sort(lengths);
    // If it never changed its place, the stay still going on is used, so that the median and the
    // longest have a value to show.
    if (lengths.empty())
        lengths.push_back(still_s);
    std::printf("%.1f changes of place an hour; median stay %.0f s, longest %.1f min\n",
                static_cast<float>(stays.size()) / hours, lengths[lengths.size() / 2],
                lengths.back() / 60.0f);
    for (const auto& [phase, there] : places) {
        float total = 0.0f;
        for (const auto& [where, seconds] : there)
            total += seconds;
        // The sum can't be 0: a phase gets into `places` only in a step that is also booked as
        // asleep or awake.
        std::printf("%-8s asleep %2.0f %%:", phase.c_str(),
                    100.0f * asleep[phase] / (asleep[phase] + awake[phase]));
        std::vector<std::pair<float, std::string>> order;
        // The seconds stand first in the pair, so sorting puts the longest stay on top, and the
        // name decides only between equal times.
        for (const auto& [where, seconds] : there)
            order.emplace_back(seconds, where);
        std::ranges::sort(order, std::greater{});
        // Six places at most are printed, but `total` holds them all, so the shares in a line may
        // add up to less than 100 %.
        for (std::size_t i = 0; i < std::min<std::size_t>(order.size(), 6); ++i)
            std::printf("  %s %.0f %%", order[i].second.c_str(), 100.0f * order[i].first / total);
        std::printf("\n");
    }
    std::printf("%d flights, %d through something\n", flights, through);
    std::printf("own play:");
    for (const auto& [id, times] : played)
        std::printf(" %s %d", id.c_str(), times);
    std::printf("\nactivities:");
    // The brain may have no activity set; that is shown as "-" so that its number does not stand
    // without a name.
    for (const auto& [id, times] : activities)
        std::printf(" %s %d", id.empty() ? "-" : id.c_str(), times);
    std::printf("\nclips: %zu different\n", clips.size());
    if (touches)
        std::printf(
            "%d taps, %d felt within 0.1 s, %d answered by another clip\n"
            "%d strokes of 1.5 s, %d felt within 0.1 s, %d became petting\n",
            taps, taps_felt, answered, strokes, strokes_felt, petted);
    return 0;
}
