// Plays as the most impatient player there is, and tells where the game did not come back:
//
//     hasty [seed=1] [minutes=30] [width=390] [height=844] [text=1] [hour=17] [new=1] [tell=1]
//           [dir=/tmp] [again=1] [both_ways=6] [--low] [--half-colors]
//           [days=365] [deaths=1000] [faults=5]
//
// Buttons are pressed twice, pages left half-way, fingers come down in pairs, the phone turns, a
// call comes in, the app is killed. After each bout the player calms down and goes Back: within two
// minutes the room has to lie free again, with its menu. After a kill, what was bought, earned and
// placed has to be as it was. The view never leaps, nor stands in a thing. Each fault prints the
// last things done; the exit code is their number. With `both_ways` every sixth frame is drawn,
// what changed and then all of it: pictures that differ are told with the last things done.
//
// With `days` the player comes back each morning and evening for so long, a few minutes each time,
// waters and harvests, makes stones, takes and picks photos.
// With `deaths` copies of the running game play on and are killed at random moments: what had been
// reported as saved must be there. With `faults` so many of a thousand calls on files fail,
// and at some starts every tenth on the player's own.

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <deque>
#include <filesystem>
#include <map>
#include <random>

#include "core/arrival.h"
#include "core/device_settings.h"
#include "core/game_session.h"
#include "core/input_coordinator.h"
#include "core/privacy_consent.h"
#include "core/usage_log.h"
#include "features/collection/photo_import_queue.h"
#include "features/crow/crow_behavior.h"
#include "features/dialogue/reply_bubble.h"
#include "features/garden/garden_service.h"
#include "features/garden/harvest_pop.h"
#include "features/garden/peanut_planter.h"
#include "features/garden/plant_care.h"
#include "features/garden/watering_mode.h"
#include "features/sparkle/companionship.h"
#include "features/sparkle/sparkle_fx.h"
#include "features/sparkle/stone_counter.h"
#include "features/talk_scenes/room_director.h"
#include "features/ui/photo/room_photo.h"
#include "features/ui/world_ui.h"
#include "platform/base/random.h"
#include "platform/base/text.h"
#include "platform/canvas/canvas_stage.h"
#include "platform/canvas/text_field.h"
#include "platform/device/device.h"
#include "platform/device/files.h"
#include "platform/device/folders.h"
#include "platform/device/window.h"
#include "platform/render/frame_renderer.h"
#include "platform/space/picture_taker.h"
#include "room/camera_rig.h"
#include "room/inspection.h"
#include "room/placement.h"
#include "save/deaths_in_play.h"
#include "support/camera_log.h"
#include "support/faulty_disk.h"
#include "support/film.h"
#include "support/own_folder.h"
#include "support/played_room.h"
#include "support/typing.h"
#include "ui/stone_widget.h"

namespace {

// Plays the game through touches, keys and notices drawn from one seeded generator, and judges it
// from outside by what the room, the camera and the saved profile show. A run is a chain of bouts:
// random acts, then calming down until nothing is left open, then a check of the free room, with
// kills between that compare the profile before and after. The camera is watched after each frame,
// whatever is being played. Time, counts and the list of recent acts live here and outlast each
// reopening of the game, so a fault can be told with what led to it.
class Hasty : PlayedRoom {
public:
    using PlayedRoom::Options;

    // Begins in one of three ways: with the profile that an earlier run left behind, with
    // onboarding skipped and a filled wallet, or, when fresh, with the first meeting still to be
    // played.
    Hasty(const Options& options, unsigned seed, bool fresh, bool tells)
        : PlayedRoom(options), random_(seed), tells_(tells) {
        PrivacyConsent::accept();
        if (Files().exists(user_path("before"))) {
            // The base class has opened the game by now and may have made a new profile; a
            // directory cannot be renamed onto one that has something in it.
            Files().remove_all(user_path("profiles"));
            std::filesystem::rename(user_path("before"), user_path("profiles"));
            open_again(End::KILLED);
        } else if (!fresh) {
            // Has to be set before the game is opened again, since the first opening came before
            // it.
            DeviceSettings::shared().set_value("onboarding", "skip", true);
            open_again();
            Json wallet = gameplay->session->section("wallet");
            wallet.set("peanuts", 300);
            wallet.set("golden_drops", 3);
            gameplay->session->commit_sections({{"wallet", wallet}});
        }
        // Hooked in last, so that the reopenings above are not judged as leaps of the camera.
        // Drawing both ways replaces this hook with one that watches the camera as well.
        after_frame = [this] { watch_camera(); };
        if (FilmWords::both_ways)
            draw_both_ways();
    }
    // Members of this class are destroyed before those of the base, which holds the tree. Without
    // the reset the tree would outlive the renderer that drew it.
    ~Hasty() {
        if (!pictures_)
            return;
        pictures_->print_logs();
        tree.reset();  // what it was drawn with goes first
    }

    void tell_what_is_owned() const {
        const Json profile = gameplay->session->snapshot();
        std::string owned;
        for (const auto& [id, item] : profile["inventory"].entries())
            if (item["owned"].to_bool())
                owned += " " + id;
        std::printf("%s revision %lld, wallet %s, layout of %zu, %zu photos, owns%s\n",
                    gameplay->session->load_status.c_str(),
                    static_cast<long long>(profile["revision"].to_int()),
                    profile["wallet"].dump().c_str(), profile["layout"]["items"].size(),
                    profile["collection"]["photos"].size(), owned.c_str());
        std::fflush(stdout);
    }

    // Minutes are those of the game's clock and are looked at between bouts only, so the last bout
    // runs past the limit. About one bout in four ends with a kill.
    int play(double minutes) {
        tell_what_is_owned();
        while (now() < minutes * 60) {
            play_for_a_while();
            if (pick(4) == 0)
                kill();
        }
        return sum_up();
    }

    // Two visits make a day. After an even visit the player is away 11 to 13 hours, after an odd
    // one 9 to 11, so the times of day wander a little.
    int live(int days) {
        constexpr double HOUR_S = 3600.0;
        for (int visit = 0; visit < 2 * days; ++visit) {
            do_the_chores(visit);
            play_for_a_while();
            kill(HOUR_S * (visit % 2 == 0 ? 11 + pick(3) : 11 - pick(3)));
            // Sixty visits are thirty days, so the holdings are printed once a month.
            if (visit % 60 == 59)
                tell_what_is_owned();
        }
        tell_what_was_done();
        return sum_up();
    }

    // Kills in lots of up to a hundred: times=250 gives lots of 100, 100 and 50. Each lot has its
    // own watcher, tied to the game that is open at that moment, and ends with an ordinary kill.
    int die(int times, Random random) {
        constexpr int IN_ONE_VISIT = 100;
        std::int64_t saves = 0, late = 0;
        for (int i = 0; i < times; i += IN_ONE_VISIT) {
            DeathsInPlay deaths(*gameplay, random);
            // Keeps act() from its own random kill, which would put another game in place of the
            // one the watcher refers to.
            stays_ = true;
            for (int k = 0; k < std::min(IN_ONE_VISIT, times - i); ++k) {
                deaths.die([this] { act(); });
                act();
                // After every twentieth death the room is cleared, so that play does not stay
                // stuck in one page or talk for the whole lot.
                if (k % 20 == 19)
                    calm_down();
            }
            stays_ = false;
            saves += deaths.saves;
            late += deaths.late;
            kill();
        }
        std::printf("killed %d times in play during %lld saves, %lld of them not yet reported\n",
                    times, static_cast<long long>(saves), static_cast<long long>(late));
        return sum_up();
    }

    void use(FaultyDisk& disk, float chance) {
        disk_ = &disk;
        // Written before calls begin to fail: this is the section that start_on_bad_disk() expects
        // to find again after each kill.
        DeviceSettings::shared().set_value("hasty", "plays", true);
        fails_ = chance;
        let_calls_fail();
    }

private:
    // Puts the chosen rate back after a start, which sets the rate to zero for its checks. Does
    // nothing when no faulty disk was given.
    void let_calls_fail() {
        if (disk_)
            disk_->chance = fails_;
    }
    void play_for_a_while() {
        // Between 15 and 54 acts.
        const int things = 15 + pick(40);
        for (int i = 0; i < things; ++i)
            act();
        calm_down();
        look_at_the_free_room();
    }
    // What a careless finger hardly ever finishes.
    void do_the_chores(int visit) {
        GameSession& session = *gameplay->session;
        // Before the first meeting is over there is nothing to do here, and the visit consists of
        // random play alone.
        if (!session.view("events").contains("onboarding_done"))
            return;
        run(3.0);
        calm_down();
        note("does the chores");
        // The four chores take turns: stones, watering, taking a photo, picking one. At two visits
        // a day each comes round every second day.
        if (visit % 4 == 0) {
            // The new drop is entered in both sections and committed in one go, so no saved state
            // has the one without the other.
            Json metadata = session.section("metadata");
            metadata.set("unformed_drops", metadata["unformed_drops"].to_int() + 1);
            Json wallet = session.section("wallet");
            wallet.set("golden_drops", wallet["golden_drops"].to_int() + 1);
            session.commit_sections({{"metadata", metadata}, {"wallet", wallet}});
            gameplay->stone_counter->widget->form_requested.emit();
            const bool formed = until(
                [&] {
                    return !gameplay->world->find("StoneRitual") &&
                           gameplay->companionship->unformed_drops() == 0;
                },
                60);
            // Adds one for success and nothing for a timeout. A chore that never succeeds is no
            // fault, but shows in the summary with a count of 0.
            done_chores_["stones"] += formed;
        } else if (visit % 4 == 1) {
            const auto drops = [&] { return session.view("wallet")["golden_drops"].to_int(); };
            const std::int64_t before = drops();
            // Asks again each time it is polled, so a request that is not taken up at once is
            // repeated until the close-up stands or the time is over.
            const auto close = [&] {
                gameplay->inspection->activate("peanut");
                return gameplay->inspection->in_close_up("peanut");
            };
            until(close, 10);
            if (gameplay->harvest->harvestable()) {
                gameplay->harvest->pull();
                run(4.0);
                calm_down();  // the crow has cheered
                // Calming down goes on until no close-up is open, so the way to the plant has to
                // be gone a second time.
                until(close, 10);
            }
            if (gameplay->plant_care->enabled("peanut"))
                gameplay->plant_care->run("peanut");
            auto& watering = *gameplay->first_below<WateringMode>();
            until([&] { return watering.waters(); }, 20);
            run(2.0);
            for (int line = 0; line < 12 && watering.waters(); ++line) {
                // The strokes go round at 0.2, 0.5 and 0.8 of the bed, at most four times each,
                // and stop as soon as watering no longer takes water.
                const float down = 0.2f + 0.3f * static_cast<float>(line % 3);
                const auto finger = [&](float x) {
                    return on_screen(gameplay->planter->to_global(watering.bed().at({x, down}))) +
                           Vec2{0, 24 * watering.first_below<CanvasLayer>()->scale()};
                };
                drag(finger(0.0f), finger(1.0f), 2.0, 0.0);
            }
            until([&] { return !watering.active(); }, 20);
            // Counted by the golden drop it costs: fewer drops than before the harvest and the
            // strokes means that the watering went through.
            done_chores_["waterings"] += drops() < before;
            gameplay->inspection->return_to_room();
        } else if (visit % 4 == 2) {
            const std::size_t before = photos();
            (void)room->first_below<RoomPhoto>()->take();
            // Success is read from the saved collection and not from the call's result, so a photo
            // that was taken but never stored does not count.
            until([&] { return photos() > before; }, 5);
            done_chores_["photos taken"] += photos() > before;
        } else {
            const std::size_t before = photos();
            const std::string picked = user_path("picked.png");
            // A blank picture is enough, since only its way into the collection matters.
            save_png(Image(320, 240), picked);
            gameplay->first_below<PhotoImportQueue>()->import_selected(picked, "",
                                                                       [](const auto&) {});
            until([&] { return photos() > before; }, 5);
            done_chores_["photos picked"] += photos() > before;
        }
        run(2.0);
    }
    [[nodiscard]] std::size_t photos() const {
        return gameplay->session->view("collection")["photos"].size();
    }
    // Prints the totals and hands back the number of faults, which main turns into the exit code.
    int sum_up() const {
        for (const auto& [what, times] : done_chores_)
            std::printf("%6d %s\n", times, what.c_str());
        std::printf("%d faults in %.0f minutes, %d taps, %d kills\n", faults_, now() / 60, taps_,
                    kills_);
        camera_.print("the camera by itself");
        if (disk_)
            std::printf("%d of %d calls on files failed\n", disk_->failed, disk_->calls);
        return faults_;
    }
    static void tell_what_was_done() {
        std::map<std::string, int> done;
        for (const Json& event : UsageLog::shared().events())
            ++done[event["e"].to_text()];
        for (const auto& [what, times] : done)
            std::printf("%6d %s\n", times, what.c_str());
    }

    void draw_both_ways() {
        constexpr float PIXELS = 0.6f;  // a point
        // The window is a square on the longer side, so it holds the picture however the phone is
        // turned. For 390 by 844 points the side is round(506.4) = 506 pixels.
        const float side =
            std::round(PIXELS * std::max(tree->content_size().x, tree->content_size().y));
        if (const std::string problem = window_.open("hasty", {side, side}, true);
            !problem.empty()) {
            std::fprintf(stderr, "%s\n", problem.c_str());
            std::exit(1);
        }
        // Made only now, once the window is open; until then the empty optional tells the
        // destructor that nothing was drawn.
        pictures_.emplace();
        after_frame = [this, frame = 0]() mutable {
            watch_camera();
            // The count lives in the lambda and goes on over kills. With both_ways=6 the frames 6,
            // 12, 18 and so on are drawn.
            if (++frame % FilmWords::both_ways != 0)
                return;
            pictures_->draw(*tree, tree->content_size() * PIXELS, false);
            // The last number is remembered, so a fault is told when the number changes and not
            // again for each later picture.
            if (const int different = pictures_->different(); different != different_) {
                different_ = different;
                fault("a picture differs");
            }
        };
    }
    void watch_camera() {
        if (gameplay->inspection->rig().less_motion)
            camera_.look_away();  // each new view is there at once
        // Through the tin one sees the room when it is opened, not how its camera is set up behind
        // it.
        if (const auto* arrival = room->find<Arrival>(Arrival::NODE); arrival && arrival->active())
            camera_.look_away();
        // The mark of a finger's lead is taken and cleared in one step, so it holds for a single
        // frame. drag() therefore sets it anew before each frame it runs.
        camera_.see(gameplay->inspection->rig(), now(), 1.0f / 60, std::exchange(led_, false));
        if (const std::string wrong = camera_.take_fault(); !wrong.empty())
            fault(wrong);
    }
    // Seconds of play over all openings. Killed at 100 s, the player is at 105 s when the next
    // tree has run for 5.
    [[nodiscard]] double now() const { return before_s_ + tree->time(); }
    // From 0 to below - 1; below must be more than zero. Each call moves the generator on, so one
    // added anywhere changes the rest of the run for a given seed.
    int pick(int below) { return static_cast<int>(random_() % static_cast<unsigned>(below)); }
    void note(const std::string& what) {
        if (tells_)
            std::printf("%7.1f %s\n", now(), what.c_str());
        // Keeps the last thirty acts whether or not they are printed, as fault() needs them.
        done_.push_back(format("%7.1f %s", now(), what.c_str()));
        if (done_.size() > 30)
            done_.pop_front();
    }
    void fault(const std::string& what) {
        ++faults_;
        std::printf("FAULT at %.1f: %s\n", now(), what.c_str());
        for (const std::string& line : done_)
            std::printf("    %s\n", line.c_str());
        // The next fault then lists only what was done since this one.
        done_.clear();
        std::fflush(stdout);
    }

    // Gathers what a finger could press now: shown, enabled and with its centre on the screen. The
    // pointers are good only until the tree changes, so callers take what they need from them
    // before they run a frame.
    [[nodiscard]] std::vector<Button*> buttons() const {
        std::vector<Button*> found;
        const Vec2 screen = tree->content_size();
        tree->root().visit([&](Node& node) {
            auto* button = dynamic_cast<Button*>(&node);
            if (!button || !button->visible_in_tree() || button->disabled() ||
                button->name() == "DevEntry")
                return;
            const Vec2 at = button->screen_rect().center();
            if (at.x > 0 && at.y > 0 && at.x < screen.x && at.y < screen.y)
                found.push_back(button);
        });
        return found;
    }
    // Prefers the id under which the interface knows the button; others are told by node name and
    // label.
    [[nodiscard]] std::string name_of(const Button& button) const {
        for (const auto& [id, known] : gameplay->ui->buttons)
            if (known == &button)
                return id;
        return button.name() + " " + button.text();
    }
    // Goes in thousandths of the screen, from 0 to 0.999, so a point never falls on the right or
    // lower edge: at a width of 390 the furthest is 389.61.
    [[nodiscard]] Vec2 anywhere() {
        const Vec2 screen = tree->content_size();
        return {screen.x * static_cast<float>(pick(1000)) / 1000.0f,
                screen.y * static_cast<float>(pick(1000)) / 1000.0f};
    }

    void key(Key which) { press_key(*tree, which); }
    void write(const std::string& text) { type_text(*tree, text); }
    void short_tap(Vec2 at) {
        ++taps_;
        touch(at, true);
        // About two frames at 60 a second, so that the press is seen by a frame before the release
        // comes.
        run(0.034);
        touch(at, false);
        run(0.05);
    }
    void drag(Vec2 from, Vec2 to, double seconds, double held, int finger = 0) {
        touch(from, true, finger);
        run(held);
        // One step for each frame, so 0.8 s makes 48; at least two, so that even the shortest drag
        // has a move between its ends.
        const int steps = std::max(2, static_cast<int>(seconds * 60));
        Vec2 at = from;
        for (int i = 1; i <= steps; ++i) {
            // Reckoned from the start each time and not added up, so rounding does not gather and
            // the last step lands on the goal.
            const Vec2 next =
                from + (to - from) * (static_cast<float>(i) / static_cast<float>(steps));
            InputEvent event{.kind = InputEvent::Kind::drag, .position = next};
            event.relative = next - at;
            event.index = finger;
            tree->dispatch(event);
            led_ = true;
            at = next;
            run(1.0 / 60);
        }
        touch(to, false, finger);
    }

    void act() {
        // Out of a hundred acts about 52 press a button, 14 tap and 10 drag somewhere, 8 go back,
        // 3 use two fingers, 3 turn the phone, 2 are calls, 2 write a name, and 6 only wait.
        const int what = pick(100);
        if (what < 52) {
            const std::vector<Button*> there = buttons();
            if (!there.empty()) {
                Button& button =
                    *there[static_cast<std::size_t>(pick(static_cast<int>(there.size())))];
                // Taken before the first tap, since that tap may remove the button. The second tap
                // then hits whatever has come up in its place.
                const Vec2 at = button.screen_rect().center();
                const int times = pick(4) == 0 ? 2 : 1;
                note(format("presses %s%s [%s]", name_of(button).c_str(),
                            times == 2 ? " twice" : "", gameplay->ui->page.c_str()));
                for (int i = 0; i < times; ++i)
                    short_tap(at);
            }
        } else if (what < 66) {
            const Vec2 at = anywhere();
            note(format("taps %.0f %.0f", at.x, at.y));
            short_tap(at);
            if (pick(3) == 0)
                short_tap(at);
        } else if (what < 76) {
            const Vec2 from = anywhere(), to = anywhere();
            const double held = pick(3) == 0 ? 0.7 : 0.0;
            note(format("drags %.0f %.0f to %.0f %.0f%s", from.x, from.y, to.x, to.y,
                        held > 0 ? " after a hold" : ""));
            drag(from, to, 0.1 + pick(6) * 0.1, held);
        } else if (what < 84) {
            note("goes back");
            key(pick(2) ? Key::escape : Key::back);
        } else if (what < 87) {
            note("two fingers");
            const Vec2 first = anywhere();
            // Finger 1 stays down during the whole drag of finger 2, so the game sees both at
            // once.
            touch(first, true, 1);
            drag(anywhere(), anywhere(), 0.3, 0.0, 2);
            touch(first, false, 1);
        } else if (what < 90) {
            note("turns the phone");
            const Vec2 size = tree->content_size();
            resize({size.y, size.x});
        } else if (what < 92) {
            note("a call");
            tree->notify(Notice::paused);
            // Half of the calls let frames run while paused; the other half resume before a single
            // frame has passed.
            if (pick(2))
                run(0.1);
            tree->notify(Notice::resumed);
            camera_.look_away();
        } else if (what < 94) {
            write("小煤");
            key(Key::enter);
        } else {
            run(pick(60) * 0.1);
        }
        run(pick(3) == 0 ? 0.8 : 0.1);
        look();
        // The draw comes first, so the generator moves on equally whether or not kills are held
        // back by stays_.
        if (pick(250) == 0 && !stays_)
            kill();
    }

    void resize(Vec2 size) {
        Screen screen = device().screen();
        // The device learns its new window before the tree is laid out for it, and the camera log
        // is told to expect a jump.
        screen.window = size;
        device().set_screen(screen);
        camera_.look_away();
        tree->resize(size, size);
    }

    void look() {
        const Vec3 crow = gameplay->behavior->position();
        // Written as "not within" so that a position that is not a number counts as lost too: each
        // comparison with NaN is false.
        const bool lost = !(std::abs(crow.x) < 4 && std::abs(crow.y) < 4 && std::abs(crow.z) < 4);
        // Told once when the crow gets lost, and again only after it has been back within 4 of the
        // origin.
        if (lost && !lost_)
            fault(format("the crow is at %.2f %.2f %.2f", crow.x, crow.y, crow.z));
        lost_ = lost;
        if (tree->quitting())
            fault("the app ended");
    }

    [[nodiscard]] std::string at_rest() const {
        const WorldUi& ui = *gameplay->ui;
        // Collects whatever still stands in the way. An empty string means the room is free;
        // otherwise the words go into the notes and into the fault.
        std::string left;
        if (!ui.page.empty())
            left += " page:" + ui.page;
        for (const std::string& lease :
             room->find<InputCoordinator>(InputCoordinator::NODE)->active_overlays())
            left += " lease:" + lease;
        // A missing menu has several possible causes, so those that apply are added to it.
        if (!ui.shows(room_hud::Piece::MENU))
            left += std::string(" no_menu") + (ui.chrome_expanded ? "" : " put_away") +
                    (ui.shows(room_hud::Piece::END_VIEW) ? " follows" : "") +
                    (ui.shows(room_hud::Piece::EDIT_BAR) ? " edits" : "") +
                    (ui.world_hud_available() ? "" : " not_met") +
                    (gameplay->placement->active ? " places" : "");
        if (gameplay->in_focus())
            left += format(" focus view:%d%s", static_cast<int>(gameplay->inspection->rig().mode),
                           ui.shows(room_hud::Piece::HOLD_TO_END) ? "" : " no_end");
        if (!gameplay->inspection->active_id.empty())
            left += " close:" + gameplay->inspection->active_id;
        const dialogue::Runner& runner = *gameplay->director->runner;
        if (runner.active)
            left += " talk:" + runner.topic_id + "/" + runner.current["type"].to_text() + "/" +
                    runner.current["event"].to_text();
        return left;
    }

    // Nothing is left over from what was played.
    void look_at_the_free_room() {
        run(4);
        // In the four seconds something may have begun by itself, such as a talk. Then the room is
        // not free and nothing is judged.
        if (!at_rest().empty())
            return;
        const Node* crow = gameplay->world->find("CrowAnchor/Crow");
        if (!crow || !crow->visible_in_tree())
            fault("the crow is gone");
        int nodes = 0;
        tree->root().visit([&](Node&) { ++nodes; });
        if (auto* developers = gameplay->ui->find_below<Node>("DevPanel"))  // keeps all its pages
            developers->visit([&](Node&) { --nodes; });
        // The first count after a start is the measure for later ones; kill() sets it back to zero
        // because the next room is a new one.
        if (nodes_ == 0)
            nodes_ = nodes;
        if (tells_)
            std::printf("%7.1f %d nodes\n", now(), nodes);
        // The last page's controls stay until the next one opens.
        if (nodes > nodes_ + 1000) {
            fault(format("%d nodes have become %d", nodes_, nodes));
            // Growth is measured from here on, so one leak is told once for each further thousand.
            // From 5000 nodes, 6000 passes and 6001 is a fault.
            nodes_ = nodes;
        }
    }

    // As somebody who wants the room back, and does what the screen offers for it.
    void calm_down() {
        note("calms down" + at_rest());
        // The first meeting takes its time.
        const double patience_s =
            gameplay->session->view("events").contains("onboarding_done") ? 90 : 400;
        const double begun = now();
        std::string left;
        int turn = 0;
        // Each turn waits a second, looks again and tries one thing. The turn number mixes the
        // ways, so that one which does not help is not repeated for ever.
        while (now() - begun < patience_s) {
            run(1.0);
            left = at_rest();
            if (left.empty())
                return;
            std::vector<Button*> there = buttons();
            // Shuffled so that the first reply found is not the same one each time, and talks take
            // different branches.
            std::ranges::shuffle(there, random_);
            const auto reply = std::ranges::find_if(there, [](Button* button) {
                return dynamic_cast<dialogue::ReplyBubble*>(button) != nullptr;
            });
            const dialogue::Runner& runner = *gameplay->director->runner;
            const std::string step = runner.active ? runner.current["type"].to_text() : "";
            const Vec2 size = tree->content_size();
            if (reply != there.end()) {
                short_tap((*reply)->screen_rect().center());
            } else if (step == "wait" && turn % 5 != 4) {
                // Every fifth turn leaves this out and tries the ways below, in case the gesture
                // asked for does not work.
                do_what_is_asked(runner.current["event"].to_text());
            } else if (step == "input") {
                write("小煤");
                key(Key::enter);
            } else if (!step.empty() && turn % 2) {
                short_tap(size * Vec2{0.5f, 0.62f});
            } else if (gameplay->in_focus() && turn % 3) {
                // Holds for 2.2 s at a point of a grid, 0.1 to 0.9 across and 0.1 to 0.6 down. The
                // spot changes because something may cover any one place.
                const Vec2 at = size * Vec2{0.1f + 0.1f * static_cast<float>(pick(9)),
                                            0.1f + 0.1f * static_cast<float>(pick(6))};
                touch(at, true);
                run(2.2);
                touch(at, false);
            } else if (turn % 7 == 6) {
                short_tap(size * Vec2{0.5f, 0.3f});
            } else {
                key(Key::escape);
            }
            ++turn;
        }
        fault("the room does not come back:" + left +
              (gameplay->director->runner->active
                   ? " " + gameplay->director->runner->current["id"].to_text()
                   : ""));
        // Starts the game anew, so the next bout does not begin in the state that could not be
        // left.
        kill();
    }

    void do_what_is_asked(const std::string& event) {
        const Vec2 size = tree->content_size();
        const Vec2 crow = on_screen(gameplay->behavior->position() + Vec3{0.0f, 0.2f, 0.0f});
        // Comes before any gesture: while this button is shown the step waits for the save and not
        // for the finger.
        for (const Button* button : buttons())
            if (button->name() == "Retry")  // it could not be saved
                return short_tap(button->screen_rect().center());
        if (event == "box_opened") {
            // Makes the gesture that the waiting step names; an event that is not listed here gets
            // none, and calm_down() goes on to its next turn.
            drag(size * Vec2{0.5f, 0.6f}, size * Vec2{0.5f, 0.3f}, 0.8, 0.0);
        } else if (event == "petted") {
            drag(crow - Vec2{40, 0}, crow + Vec2{40, 0}, 0.8, 0.0);
        } else if (event == "plant_harvested") {
            const auto* planter = gameplay->inspection->find_target("peanut");
            const Vec2 at = on_screen(planter->node->to_global({0.0f, 0.16f, 0.0f}));
            // Takes two turns: the first tap opens the close-up, and once that is open the next
            // turn pulls upwards by a third of the screen.
            if (gameplay->inspection->active_id != "peanut")
                short_tap(at);
            else
                drag(at, at - Vec2{0, size.y / 3}, 0.8, 0.0);
            run(2);
        } else if (event == "sparkle_collected") {
            // Taps the first sparkle only and returns, since the tap runs frames that may change
            // the list. The others wait for later turns.
            if (const auto* sparkles = room->find<SparkleFX>("SparkleFX"))
                for (const int id : sparkles->ids())
                    return short_tap(sparkles->screen_position(id));
        }
    }

    // What cannot be read for a moment is still there at the next start.
    void start_on_bad_disk() {
        const Json settings = DeviceSettings::shared().section("hasty");
        // Limits the failures to the player's own folder and lets a tenth of the calls there fail
        // while settings and game are read in.
        disk_->below = user_path("");
        disk_->chance = 0.1f;
        DeviceSettings::use_path(DeviceSettings::default_path());
        open_again(End::KILLED);
        run(5);
        DeviceSettings::shared().set_value("window", "hasty", kills_);
        disk_->below.clear();
        disk_->chance = 0.0f;
        // Set once more with the disk sound again, then read back from the file: had the bad start
        // taken unreadable settings for empty ones, the section would be missing now.
        DeviceSettings::shared().set_value("window", "hasty", kills_);
        DeviceSettings::use_path(DeviceSettings::default_path());
        if (!(DeviceSettings::shared().section("hasty") == settings))
            fault("the settings are gone");
        // Nothing was damaged, calls merely failed, so a file put aside was misjudged. It is
        // removed after the report, or each later kill would report it again.
        for (const std::string& folder : {user_path(""), user_path("profiles/player")})
            for (const std::string& name : Files().list(folder))
                if (name.find(Files::ASIDE) != std::string::npos) {
                    fault(name + " was sound");
                    Files().remove(join_path(folder, name));
                }
    }
    // Photos that the disk refused come with the next start; those that were there stay.
    static Json without_late_ones(const Json& before, Json collection) {
        // With photos a and b before and a, b, c after, c is dropped and the two agree. With a and
        // c after, only a is left, and the lost b still shows.
        for (const char* part : {"photos", "entries"}) {
            // Goes over a copy, because entries are erased from the collection on the way.
            for (const auto& [id, one] : Json(collection[part]).entries())
                if (!before[part].contains(id))
                    collection.edit(part).erase(id);
            // A part that did not exist before would otherwise stay behind empty and count as a
            // change.
            if (!before.contains(part))
                collection.erase(part);
        }
        return collection;
    }
    void kill(double away_s = 0.0) {
        note("is killed");
        ++kills_;
        // Has to be read before the game opens again, because the new tree counts its time from
        // the start.
        before_s_ = now();
        nodes_ = 0;
        const Json before = gameplay->session->snapshot();
        led_ = true;  // the next picture is another room's
        // An extra start on the failing disk comes first; the ordinary one after it runs with no
        // failures and is the one that gets compared.
        if (disk_)
            start_on_bad_disk();
        open_again(pick(3) == 0 ? End::CLOSED : End::KILLED, away_s);
        // Only after the start, so the comparison below is about what was saved and not about a
        // start that could not read.
        let_calls_fail();
        Json after = gameplay->session->snapshot();
        if (disk_)
            after.set("collection", without_late_ones(before["collection"], after["collection"]));
        // Only a name that was empty before may change; one that had been given has to survive
        // like the rest.
        if (disk_ && before["identity"]["player_name"].to_text().empty())
            after.set("identity", before["identity"]);  // each start tries again to give one
        // These five must be equal to the last detail. Other sections, such as events, may move on
        // with a start and are not compared.
        for (const char* section : {"wallet", "inventory", "layout", "collection", "identity"})
            if (!(before[section] == after[section]))
                fault(format("%s changed over a kill: %s -> %s", section,
                             before[section].dump().c_str(), after[section].dump().c_str()));
        run(2);
    }

    // Stands in as picture taker for as long as the player lives and returns blank images of a
    // fixed size, so photos can be taken and stored without a renderer.
    struct Painter final : PictureTaker {
        Painter() { use_picture_taker(this); }
        ~Painter() override { use_picture_taker(nullptr); }
        Image take(SceneTree&) override { return Image(450, 975); }
        Image take_world(SceneTree&) override { return Image(450, 975); }
        [[nodiscard]] Facts facts(SceneTree&) const override { return {}; }
    };

    Painter painter_;
    std::map<std::string, int> done_chores_;
    Window window_;
    // Declared after the window, so it is destroyed before it. Empty unless pictures are drawn
    // both ways.
    std::optional<FrameRenderer> pictures_;
    int different_ = 0;
    // Source of all the player's choices. With the same seed and options they come in the same
    // order, which is what makes a fault repeatable.
    std::mt19937 random_;
    const bool tells_;
    std::deque<std::string> done_;
    double before_s_ = 0.0;
    int nodes_ = 0;  // of the room as it was found
    CameraLog camera_;
    bool led_ = false;  // by a finger, in this frame
    int faults_ = 0, taps_ = 0, kills_ = 0;
    bool lost_ = false, stays_ = false;
    // Not owned: main keeps the disk and declares it before the player, so it lives longer. Null
    // when no faults were asked for.
    FaultyDisk* disk_ = nullptr;
    float fails_ = 0.0f;
};

}  // namespace

int main(int count, char** words) {
    const FilmWords given(count, words);
    auto seed = static_cast<unsigned>(given.number("seed", 1));
    Arguments own = arguments();
    const auto dir = given.options.find("dir");
    const float again = given.number("again", 0);
    using enum OwnFolder::Begins;
    // Named after the seed as given, so a run with again finds the folder of the one before it.
    // Without again the folder begins empty.
    const OwnFolder folder(format("hasty_%u", seed), again > 0 ? WITH_WHAT_WAS_LEFT : ANEW,
                           dir != given.options.end() ? dir->second : OwnFolder::temporary());
    own.user_dir = folder.path;
    // Has to come before user_path() is used and before the player is made, as both go by this
    // folder.
    set_arguments(own);
    std::optional<FaultyDisk> disk;
    if (given.number("faults", 0) > 0)
        disk.emplace(seed);
    // Put out of the way of the constructor's first opening; the constructor then moves it back
    // and opens it as after a kill.
    if (again > 0)  // the last run of this seed, perhaps killed, had it
        std::filesystem::rename(user_path("profiles"), user_path("before"));
    // Changed only after the folder has its name: seed=1 again=2 plays as 2001 in the folder of
    // seed 1, so each round does other things with the same profile.
    seed += static_cast<unsigned>(again) * 1000;
    Random::repeat(seed);
    const float width = given.number("width", 390), height = given.number("height", 844);
    Screen screen;
    screen.window = {width, height};
    screen.text_scale = given.number("text", 1);
    device().set_screen(screen);
    std::vector<std::string> switches = FilmWords::switches;
    if (height > width)
        switches.emplace_back("--portrait");
    constexpr double MIDNIGHT = 1781020800.0;  // 10 June 2026, eight hours east
    Hasty player(
        {.switches = switches,
         .screen = {width, height},
         .start_unix = static_cast<std::int64_t>(MIDNIGHT + 3600.0 * given.number("hour", 17))},
        seed, given.number("new", 0) > 0, given.number("tell", 0) > 0);
    // Given only now, so the set-up in the constructor runs without failures. faults=5 is a chance
    // of 0.005 for each call.
    if (disk)
        player.use(*disk, given.number("faults", 0) / 1000.0f);
    if (given.number("deaths", 0) > 0)
        return player.die(static_cast<int>(given.number("deaths", 0)), Random(seed));
    if (given.number("days", 0) > 0)
        return std::min(player.live(static_cast<int>(given.number("days", 0))), 100);
    // An exit status keeps only eight bits on POSIX systems, where 256 faults would read as none;
    // hence the limit of 100.
    return std::min(player.play(given.number("minutes", 30)), 100);
}
