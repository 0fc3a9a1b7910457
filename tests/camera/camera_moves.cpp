// Tells how the camera moves by itself: how often, how long, how fast, and whether it is ever
// inside a thing.
//
//     camera_moves hour [view=tap|along|room] [minutes=60] [hour=10]
//     camera_moves visits [count=150] [seed=1]
//     camera_moves carry [columns=9] [rows=14]
//     camera_moves turns [count=200] [seed=1] [only=flight]
//                         all: [screen=upright|lying|tablet] [worst=5]
//
// `hour` watches the crow's own life from beside it. `visits` goes to the crow, into talks and
// close-ups with careless fingers, and home by the ways out that the screen shows; its exit code is
// the number of visits that did not come home. `carry` takes the crow to places all over the
// picture, lets go, and tells where it did not land below its place in the air, and what it went
// through on the way. `turns` turns the phone in the middle of each: flight tap round close_up
// orbit carry talk page hour window sashes. Its exit code is the number of faults.

#include <cstdio>
#include <filesystem>

#include "features/at_window/window_interaction.h"
#include "features/companionship/companion_session.h"
#include "features/crow/crow_brain.h"
#include "features/crow/crow_landing.h"
#include "features/crow/crow_spot.h"
#include "features/crow_interaction/crow_carry.h"
#include "features/crow_views/view_room.h"
#include "platform/device/device.h"
#include "platform/device/folders.h"
#include "support/film.h"
#include "support/random_visits.h"

namespace {

// Plays the room without any fingers and keeps statistics on the camera. The inheritance is
// private, so Options is passed on by name for main to fill in.
class Hour : PlayedRoom {
public:
    using PlayedRoom::Options;

    explicit Hour(const Options& options) : PlayedRoom(options) { know_player(); }

    // Sets a hook that counts after each frame, then lets run() play the time. The hook refers to
    // the locals here, so frames may be run only while this call lasts. A view other than `along`
    // or `tap` leaves the camera as it starts.
    void watch(const std::string& view, double minutes, std::size_t worst) {
        run(3.0);
        auto& camera = *gameplay->first_below<CrowCameraAdapter>();
        CameraRig& rig = gameplay->inspection->rig();
        CameraLog log;
        int frames = 0, out = 0, hidden = 0, flights = 0;
        bool flies = false;
        after_frame = [&] {
            log.see(rig, tree->time(), 1.0f / 60, false);
            const CrowBehavior& crow = *gameplay->behavior;
            // Counts take-offs, not frames in the air: exchange() gives the state of the frame
            // before, and the sum grows by one where that was false and the new one is true.
            flights += !std::exchange(flies, crow.locomotion->flying()) && flies;
            ++frames;
            out += !rig.camera->in_view(crow.position() + UP * 0.1f);
            // The look past things is done on one frame in 15 and counted for 15, so that `hidden`
            // can be divided by `frames` like `out`. In 3600 frames there are 240 looks; 24 hidden
            // ones count as 360 frames, or 10 %.
            if (frames % 15 == 0)
                hidden +=
                    15 * !ViewRoom::shows_crow(*gameplay->world, rig.camera->global_position(),
                                               crow.position(), 0.6f);
        };
        if (view == "along")
            camera.enter_follow_view();
        else if (view == "tap")
            camera.start_follow();
        run(minutes * 60.0);
        log.print(view.c_str(), worst);
        std::printf(
            "    %d flights; the crow outside the picture for %.1f %% of the time, behind "
            "things for %.1f %%\n",
            flights, 100.0 * out / frames, 100.0 * hidden / frames);
    }
};

// Carries the crow to a grid of places in the picture and compares three points of each trip:
// where the finger held it, where it hung, and where it landed.
class Hand : PlayedRoom {
public:
    using PlayedRoom::Options;

    explicit Hand(const Options& options) : PlayedRoom(options) { settle_in(); }

    void carry_everywhere(int columns, int rows) {
        run(3.0);
        CrowBehavior& crow = *gameplay->behavior;
        const Vec3 home = crow.spots->get_spot("desk.home")->global_position();
        CameraRig& rig = gameplay->inspection->rig();
        int carried = 0, thrown = 0, stuck = 0, through = 0;
        for (int i = 0; i < columns * rows; ++i) {
            // The crow's own will is switched off and crow and view are put back, so that no trip
            // depends on how the one before it ended.
            crow.brain->enabled = false;
            crow.stop_for_user();
            crow.locomotion->restore_pose(home, 0.5f);
            rig.room_angles = {};
            run(1.0);
            // Aims at the middle of a grid field. With 9 columns and 14 rows, i = 10 is column 1
            // of row 1: 1.5 / 9 = 17 % across and 1.5 / 14 = 11 % down.
            const Vec2 share{(static_cast<float>(i % columns) + 0.5f) / static_cast<float>(columns),
                             (static_cast<float>(i / columns) + 0.5f) / static_cast<float>(rows)};
            const Trip trip = carry(on_screen(home + UP * 0.1f), tree->content_size() * share);
            // A trip on which the crow was not taken up is printed but enters none of the sums.
            if (!trip.held) {
                std::printf("    %2.0f %2.0f %%: not taken up\n", 100 * share.x, 100 * share.y);
                continue;
            }
            ++carried;
            // Two different misses: `off` is how far the fall went sideways, `behind` how far the
            // crow hung from the finger's goal before it was let go.
            const float off = distance(trip.hung.flat(), trip.landed.flat());
            const float behind = distance(trip.hung.flat(), trip.pointed.flat());
            // With nothing below, the crow has to land somewhere else, so such a trip is printed
            // but not counted as thrown aside.
            thrown += off > OFF_M && trip.over_something;
            stuck += behind > OFF_M;
            through += trip.inside > 0;
            if (off > OFF_M || behind > OFF_M || trip.inside > 0)
                std::printf(
                    "    %2.0f %2.0f %%: hung at %.2f %.2f %.2f%s, landed %.2f m aside at %.2f "
                    "%.2f %.2f%s%s\n",
                    100 * share.x, 100 * share.y, trip.hung.x, trip.hung.y, trip.hung.z,
                    trip.over_something ? "" : " over nothing", off, trip.landed.x, trip.landed.y,
                    trip.landed.z,
                    behind > OFF_M ? format(", %.2f m from the finger's place", behind).c_str()
                                   : "",
                    trip.inside > 0 ? format(", through things for %d frames", trip.inside).c_str()
                                    : "");
        }
        std::printf(
            "%d times carried: %d landed more than %.2f m aside though they hung over something, "
            "%d hung back behind the finger, %d went through things\n",
            carried, thrown, OFF_M, stuck, through);
    }

private:
    static constexpr float OFF_M = 0.15f;

    struct Trip {
        bool held = false, over_something = false;
        Vec3 hung, pointed, landed;
        int inside = 0;  // frames
    };
    // One whole trip: press and hold, drag, hang still, let go, wait for the landing. If the hold
    // did not take, the gesture still runs to its end and finger and hook are tidied up as usual;
    // the caller then drops the result.
    Trip carry(Vec2 from, Vec2 to) {
        CrowBehavior& crow = *gameplay->behavior;
        CrowCarry& hand = *gameplay->first_below<CrowCarry>();
        Trip trip;
        touch(from, true);
        run(0.8);
        trip.held = hand.active();
        // Frames are counted while the crow is held or dropping. In the other phases it may well
        // touch things, as when it stands.
        after_frame = [&] {
            const auto phase = hand.phase();
            trip.inside +=
                (phase == CrowCarry::Phase::HELD || phase == CrowCarry::Phase::DROPPING) &&
                !CrowLanding::clear(*gameplay->world, crow, crow.position());
        };
        constexpr int STEPS = 50;
        for (int i = 1; i <= STEPS; ++i) {
            // The finger starts and stops gently: after 5 of the 50 steps it has gone 2.8 % of the
            // way, after 25 steps half of it.
            InputEvent event{
                .kind = InputEvent::Kind::drag,
                .position = lerp(from, to, smoothstep(0.0f, 1.0f, static_cast<float>(i) / STEPS)),
                .pressed = true};
            tree->dispatch(event);
            run(1.0 / 60);
        }
        // The finger rests so that the crow can catch up. All that describes the hanging has to be
        // read before the release below, as the drop changes it.
        run(1.2);
        trip.hung = crow.position();
        trip.pointed = hand.goal();
        trip.over_something = CrowLanding::below(*gameplay->world, crow, trip.hung).hit;
        touch(to, false);
        // Waits at most 8 seconds; after that the landing place is read even if the hand is not
        // idle yet.
        until([&] { return hand.phase() == CrowCarry::Phase::IDLE; }, 8.0);
        // The hook writes to the local `trip`, so it must be gone before this returns and further
        // frames are run.
        after_frame = nullptr;
        trip.landed = crow.position();
        return trip;
    }
};

// The phone lies down, or stands up again, in the middle of something.
class Turns : PlayedRoom {
public:
    using PlayedRoom::Options;

    // The hook is set after the room has settled, so nothing of the first seconds is logged. From
    // then on it checks each frame of any way being played, including set_out() and go_home().
    Turns(const Options& options, unsigned seed) : PlayedRoom(options), random_(seed) {
        settle_in();
        run(3.0);
        spots_ = gameplay->behavior->spots->spots();
        after_frame = [this] {
            CameraRig& rig = gameplay->inspection->rig();
            // `led_` marks the frame that follows a drag event. Taking it with exchange() clears
            // it, so the mark does not spill over to frames in which the camera moves by itself.
            log_.see(rig, tree->time(), 1.0f / 60, std::exchange(led_, false));
            if (const std::string wrong = log_.take_fault(); !wrong.empty()) {
                ++faults_;
                std::printf("    %s: %s\n", done_.c_str(), wrong.c_str());
            }
            look_at_speaker();
        };
    }

    // Plays each way `count` times, or just the one called `only`; a name that is not in the table
    // plays nothing and gives 0. All ways draw from the same random numbers, so a way played alone
    // meets other cases than it does in the full run with that seed.
    int play(int count, const std::string& only) {
        const std::pair<const char*, void (Turns::*)()> ways[]{
            {"flight", &Turns::flight},     {"tap", &Turns::beside},    {"round", &Turns::round},
            {"close_up", &Turns::close_up}, {"orbit", &Turns::orbit},   {"carry", &Turns::carry},
            {"talk", &Turns::talk},         {"page", &Turns::page},     {"hour", &Turns::hour},
            {"window", &Turns::window},     {"sashes", &Turns::sashes},
        };
        for (const auto& [name, way] : ways) {
            if (!only.empty() && only != name)
                continue;
            // `faults_` runs on over all ways, so the share of this one is the difference.
            const int before = faults_;
            for (int i = 0; i < count; ++i) {
                // Starts the trail anew. somewhere(), turn() and the choice of a thing add to it,
                // so a printed fault carries the steps that led to it.
                done_ = name;
                set_out();
                (this->*way)();
                go_home();
            }
            std::printf("%s: %d faults\n", name, faults_ - before);
        }
        log_.print("turns", 5);
        return faults_;
    }

private:
    // Gives 0 to below - 1. `below` must be greater than zero, so the lists picked from may not be
    // empty.
    int pick(int below) { return static_cast<int>(random_() % static_cast<unsigned>(below)); }
    CrowBehavior& crow() { return *gameplay->behavior; }
    CrowCameraAdapter& camera() { return *gameplay->first_below<CrowCameraAdapter>(); }

    // Once the view has come to rest, both its wings are in the picture.
    void look_at_speaker() {
        constexpr float WING_M = 0.1f, HIGH_M = 0.1f;
        const Camera& eye = *gameplay->inspection->rig().camera;
        const Vec3 body = crow().position() + UP * HIGH_M;
        // The camera's own sideways axis is used, so the two points are the crow's left and right
        // edge in the picture whichever way it faces.
        const Vec3 wing = eye.global_transform().basis.x * WING_M;
        const bool whole = eye.in_view(body + wing) && eye.in_view(body - wing);
        const bool speaks = camera().listening() && gameplay->director->is_busy();
        // Grows by a sixtieth of a second per frame and falls to zero at the first good frame, so
        // brief cuts, as during a turn, do not add up.
        cut_off_s_ = speaks && !whole ? cut_off_s_ + 1.0f / 60 : 0.0f;
        // One long cut is one fault: it is told on the frame that passes 1.5 seconds, and again
        // only after the crow has been whole or silent in between.
        if (std::exchange(was_cut_off_, cut_off_s_ > 1.5f) || !was_cut_off_)
            return;
        ++faults_;
        std::printf("    %s: the crow is cut off while it speaks\n", done_.c_str());
    }
    Vec3 somewhere() {
        const CrowSpot& spot =
            *spots_[static_cast<std::size_t>(pick(static_cast<int>(spots_.size())))];
        done_ += " " + spot.spot_id;
        return spot.global_position();
    }
    // Each sash and each curtain gets its own amount in quarters, from 0 to 1; a pick of 3 gives
    // 0.75.
    void move_window() {
        auto& window = *gameplay->find<WindowInteraction>("WindowInteraction");
        using enum WindowInteraction::Kind;
        for (const auto kind : {SASH, CURTAIN})
            for (const bool left : {true, false})
                window.save_amount({kind, left}, 0.25f * static_cast<float>(pick(5)));
    }
    // Gives each play a random window and a random place for the crow. The log is told to look
    // away before the crow is put elsewhere in one go, as turn() does before the picture changes
    // its shape.
    void set_out() {
        move_window();
        crow().brain->left = 1e6f;
        crow().stop_for_user();
        log_.look_away();
        crow().locomotion->restore_pose(somewhere(), 0.1f * static_cast<float>(pick(60)));
        run(0.5);
    }
    // Swaps width and height: 390 by 844 becomes 844 by 390, and the next turn brings it back. The
    // device learns of the new shape before the tree does, so whatever asks for it during the
    // resize gets the new one.
    void turn() {
        done_ += format(" turns@%.2f", tree->time());
        const Vec2 size{tree->content_size().y, tree->content_size().x};
        Screen screen = device().screen();
        screen.window = size;
        device().set_screen(screen);
        log_.look_away();
        tree->resize(size, size);
    }
    // Turns at least once, with pauses of 0.05 to 1.24 seconds. The last pause may run over
    // `seconds`: at the longest pauses, 3 seconds hold 3 turns and last 3.72. The second at the
    // end lets the view come to rest. An odd number of turns leaves the phone the other way up for
    // what follows.
    void turn_now_and_then(double seconds) {
        for (double left = seconds; left > 0.0;) {
            const double wait = 0.05 + 0.01 * pick(120);
            run(wait);
            left -= wait;
            turn();
        }
        run(1.0);
    }
    // `way` is in shares of the screen, so a drag means the same on each shape. On a screen 390
    // wide, 0.3 across is 117 in all and 9.75 for each of the 12 events.
    void drag(Vec2 way) {
        const Vec2 screen = tree->content_size();
        const Vec2 from = screen * Vec2{0.5f, 0.25f};
        touch(from, true);
        Vec2 at = from;
        for (int i = 1; i <= 12; ++i) {
            InputEvent event{.kind = InputEvent::Kind::drag,
                             .position = from + way * screen * (static_cast<float>(i) / 12.0f),
                             .pressed = true};
            // The step is the difference to the position before; exchange() hands that out and
            // stores the new one, which is also where the finger lifts at the end.
            event.relative = event.position - std::exchange(at, event.position);
            tree->dispatch(event);
            led_ = true;
            run(1.0 / 60);
        }
        touch(at, false);
    }
    // From -0.60 to 0.59 of the width and from -0.30 to 0.29 of the height.
    Vec2 any_way() {
        return {0.01f * static_cast<float>(pick(120) - 60),
                0.01f * static_cast<float>(pick(60) - 30)};
    }

    void flight() {
        camera().enter_follow_view();
        run(1.5);
        crow().move_to(somewhere());
        turn_now_and_then(3.0);
    }
    void beside() {
        camera().start_follow();
        run(1.5);
        // Between none and three drags, so the view is also tried just as it came. The loops in
        // round() and orbit() run down to zero and make one to four.
        for (int i = pick(4); i > 0; --i)
            drag(any_way());
        crow().move_to(somewhere());
        turn_now_and_then(3.0);
    }
    void round() {
        camera().enter_follow_view();
        run(0.1 * pick(15));  // also on its way there
        for (int i = pick(4); i >= 0; --i)
            drag(any_way());
        crow().move_to(somewhere());
        turn_now_and_then(3.0);
    }
    void look_closely() {
        const auto& things = gameplay->inspection->registry();
        const auto& thing = things[static_cast<std::size_t>(pick(static_cast<int>(things.size())))];
        done_ += " " + thing.target.target_id;
        gameplay->inspection->activate(thing.target.target_id);
    }
    void close_up() {
        look_closely();
        // Waits less than a second, so the first turn can fall into the camera's approach as well
        // as after it.
        run(0.01 * pick(100));
        turn_now_and_then(2.0);
    }
    void orbit() {
        const auto& things = gameplay->inspection->registry();
        const auto& thing = things[static_cast<std::size_t>(pick(static_cast<int>(things.size())))];
        done_ += " " + thing.target.target_id;
        gameplay->inspection->activate(thing.target.target_id);
        run(0.6);
        // After about half the drags the phone turns at once, before the view has had a frame to
        // settle.
        for (int i = pick(4); i >= 0; --i) {
            drag(any_way());
            if (pick(2) == 0)
                turn();
        }
        turn_now_and_then(1.0);
    }
    void carry() {
        const Vec2 from = on_screen(crow().position() + UP * 0.1f);
        touch(from, true);
        run(0.8);
        for (int i = 0; i < 60; ++i) {
            InputEvent event{
                .kind = InputEvent::Kind::drag,
                .position = lerp(from, tree->content_size() * 0.5f, static_cast<float>(i) / 60.0f),
                .pressed = true};
            tree->dispatch(event);
            run(1.0 / 60);
            // A chance of one in 30 per frame, so about two turns in the 60 frames; some carries
            // have none.
            if (pick(30) == 0)
                turn();
        }
        touch(tree->content_size() * 0.5f, false);
        run(2.0);
    }
    // It has stepped aside at its work when it is called.
    void talk() {
        if (pick(2) == 0)
            camera().enter_follow_view();
        else
            camera().start_follow();
        run(0.01 * pick(200));
        // Up to 11 cm to either side, so the talk has to find the crow away from its exact place.
        const float aside = 0.001f * static_cast<float>(pick(220) - 110);
        crow().locomotion->restore_pose(crow().position() + Vec3{aside, 0.0f, 0.0f}, 0.5f);
        run(0.2);
        gameplay->director->start_topic("chat_hub");
        run(3.0);
        // The phone is turned during the talk and again after it closes, since the camera's way
        // back is to be tried too.
        turn_now_and_then(3.0);
        gameplay->director->close();
        turn_now_and_then(2.0);
    }
    void page() {
        static constexpr const char* PAGES[]{"shop", "collection", "settings"};
        // Half the time the page opens over the follow view, otherwise over the room, so closing
        // it has to lead back to different views.
        if (pick(2) == 0)
            camera().enter_follow_view();
        run(1.5);
        gameplay->ui->open_panel(PAGES[pick(3)]);
        turn_now_and_then(1.0);
        gameplay->ui->close_panel();
        turn_now_and_then(1.0);
    }
    void hour() {
        gameplay->companion_from_star(pick(2) == 0 ? "study" : "relax");
        run(0.1 * pick(60));
        for (int i = pick(4); i > 0; --i)
            drag(any_way());
        turn_now_and_then(6.0);
        gameplay->companion_session->finish();
        turn_now_and_then(2.0);
    }
    void window() {
        gameplay->inspection->activate("window");
        run(0.01 * pick(100));
        turn_now_and_then(1.0);
        // Goes from the window straight to the crow, without passing through the room's view.
        camera().start_follow();
        turn_now_and_then(2.0);
    }
    // A thing is looked at while the window opens or shuts.
    void sashes() {
        look_closely();
        run(0.1 * pick(20));
        for (int i = pick(8); i > 0; --i)
            drag(any_way());
        move_window();
        turn_now_and_then(2.0);
    }
    // Tries the three ways out once a second, up to 20 times, because leaving one view may first
    // lead into another. Home means the room mode, nothing in focus and no held pose, all at once.
    void go_home() {
        for (int i = 0; i < 20; ++i) {
            gameplay->director->close();
            camera().exit_follow();
            gameplay->inspection->return_to_room();
            run(1.0);
            if (gameplay->inspection->rig().mode == CameraRig::Mode::ROOM &&
                !gameplay->in_focus() && !gameplay->inspection->rig().hold_pose)
                return;
        }
        std::printf("    %s: does not come home\n", done_.c_str());
    }

    std::mt19937 random_;
    std::vector<CrowSpot*> spots_;
    CameraLog log_;
    std::string done_;
    bool led_ = false, was_cut_off_ = false;
    float cut_off_s_ = 0.0f;
    int faults_ = 0;
};

}  // namespace

int main(int count, char** words) {
    const FilmWords given(count, words);
    const std::string screen = given.text("screen", "upright");
    const Vec2 size = screen == "lying"    ? Vec2{844, 390}
                      : screen == "tablet" ? Vec2{1024, 768}
                                           : Vec2{390, 844};
    Arguments own = arguments();
    // Screen, view and seed are part of the folder's name, so runs that differ in them do not
    // share saved state. Arguments and screen are set before any room is built, as a room may read
    // them while it starts.
    own.user_dir =
        join_path(std::filesystem::temp_directory_path().string(),
                  "mossglade_camera_" + screen + given.text("view", "") + given.text("seed", ""));
    set_arguments(own);
    Screen shown;
    shown.window = size;
    device().set_screen(shown);
    constexpr double MIDNIGHT = 1781020800.0;  // 10 June 2026, eight hours east
    Hour::Options options;
    options.switches = {};
    if (screen == "upright")
        options.switches.emplace_back("--portrait");
    options.screen = size;
    // Hour 10 adds 36000 seconds, which gives 1781056800.
    options.start_unix = static_cast<std::int64_t>(
        MIDNIGHT + 3600.0 * static_cast<double>(given.number("hour", 10)));
    const auto worst = static_cast<std::size_t>(given.number("worst", 5));
    // Without a word the tool acts as `hour`. A word that is none of `hour`, `carry` and `turns`
    // falls through to the visits below.
    if (given.names.empty() || given.names[0] == "hour") {
        options.tool_run = true;
        Hour(options).watch(given.text("view", "tap"), given.number("minutes", 60), worst);
        return 0;
    }
    if (given.names[0] == "carry") {
        options.tool_run = true;
        Hand(options).carry_everywhere(static_cast<int>(given.number("columns", 9)),
                                       static_cast<int>(given.number("rows", 14)));
        return 0;
    }
    if (given.names[0] == "turns") {
        options.tool_run = true;
        Turns turns(options, static_cast<unsigned>(given.number("seed", 1)));
        // Held to 100 because many systems keep just the low eight bits of an exit code: 256
        // faults would read as 0.
        return std::min(
            100, turns.play(static_cast<int>(given.number("count", 200)), given.text("only", "")));
    }
    RandomVisits player(options, static_cast<unsigned>(given.number("seed", 1)));
    int lost = 0;
    const int visits = static_cast<int>(given.number("count", 150));
    for (int i = 0; i < visits; ++i) {
        // `tell` counts visits from 1, so its default of 0 picks none. `from` makes the player
        // talkative once its clock has passed that time.
        player.tells = i + 1 == static_cast<int>(given.number("tell", 0)) ||
                       player.now() > given.number("from", 1e9f);
        const std::string wrong = player.visit();
        if (wrong.empty())
            continue;
        ++lost;
        std::printf("visit %d: %s\n", i + 1, wrong.c_str());
    }
    std::printf("%d visits, %d did not come home\n", visits, lost);
    player.log.print("on the way", worst);
    return std::min(lost, 100);
}
