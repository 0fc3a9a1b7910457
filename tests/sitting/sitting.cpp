// Sits in the room as long as you like, and does what it is told, line by line:
//
//     sitting FOLDER [hour=8] [day=0] [size=390] [shape=2.16] [text=1] [new=1] < WORDS.txt
//
// A screen narrower than 600 is a phone, others a desktop's, unless it says `on=phone` or
// `on=tablet`. It prints each text that comes up, which words cannot be read, how long the crow was
// out of sight, and where the view leaped. `day` counts from a Wednesday in June. With `new` the
// player has never been here before; `room=FOLDER` begins with a copy of another player's, such as
// the one that `moved_things goods year` leaves. A line of WORDS is one of these:
//
//     wait 600 60          seconds; every minute a picture goes to the sheet
//     look NAME            a picture by itself: FOLDER/NAME.png
//     shoot                one more for the sheet; sheet NAME saves what has gathered
//     tap crow             also: tap record_stand_01, tap 50% 40%
//     press shop           a button by its id, name, or the beginning of its text; twice shop
//     both shop crow       two fingers at once; also crow: another one taps while the first is
//                          down; also 20% 30% 60% 30%: it moves there
//     hold 50% 40% 2       drag crow 80% 50% 0.4      stroke crow
//     down teapot_01       move 50% 60% 1      up         the same, step by step
//     live 600             somebody new plays for so many seconds
//     reply 2              gives the second answer; talk 1 reads on to its end, always so
//     topic chat_hub       the crow begins this talk, whatever it was about to say
//     back                 write TEXT         pinch 0.5   turn        turn 720 720: unfolded
//     call 300             away for so many seconds; kill 3600 or close 3600 also ends the app
//     clock -7200          the device's clock is set; zone -300 takes it elsewhere, in minutes
//     disk full            until "disk fine" nothing can be written
//     own ITEM  ripe  peanuts 300          things that take days
//     crow window.perch    it stands there now; send desk.home: it sets out
//     buttons  state  heard                   what there is to press, what goes on, what sounded
//     story                                   from now on also what the crow does; again: no more

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <iostream>
#include <map>
#include <optional>
#include <set>
#include <sstream>

#include "core/device_settings.h"
#include "core/game_session.h"
#include "core/input_coordinator.h"
#include "core/privacy_consent.h"
#include "features/crow/crow_behavior.h"
#include "features/crow/crow_brain.h"
#include "features/crow/crow_spot.h"
#include "features/crow/crow_station_resolver.h"
#include "features/crow_anim/crow_animator.h"
#include "features/dialogue/reply_bubble.h"
#include "features/garden/garden_service.h"
#include "features/sparkle/sparkle_fx.h"
#include "features/talk_scenes/room_director.h"
#include "features/ui/world_ui.h"
#include "first_minutes/new_player.h"
#include "platform/base/text.h"
#include "platform/canvas/label.h"
#include "platform/device/clock.h"
#include "platform/device/device.h"
#include "platform/device/window.h"
#include "platform/render/frame_renderer.h"
#include "platform/render/screen_image.h"
#include "platform/sound/sound_system.h"
#include "platform/space/camera.h"
#include "room/camera_rig.h"
#include "room/inspection.h"
#include "sky/sky_clock.h"
#include "support/camera_log.h"
#include "support/covered_words.h"
#include "support/faulty_disk.h"
#include "support/film.h"
#include "support/own_folder.h"
#include "support/played_room.h"
#include "support/typing.h"

namespace {

// The unix time `hour` and `day` are counted from: `hour=8 day=0` starts at 1781020800 + 28800 =
// 1781049600, and `day=1` adds 86400 to that.
constexpr double MIDNIGHT = 1'781'020'800.0;  // 10 June 2026, eight hours east
constexpr double FRAME_S = 1.0 / 30;

// Turns each line of WORDS into touches, keys and passing time. The actions run frames through the
// PlayedRoom base, and `watch` is called after a frame to print what came up or went wrong, so one
// command may print lines long after it was given. A command draws before it acts, because places
// and buttons are found by their layout. Commands share `finger_`, the gathered `shots_` and
// `pixels_`, the current size of the screen.
class Sitting : PlayedRoom {
public:
    // `kind` is static because it is needed here for the base, before any member of Sitting
    // exists. Only a phone gets --portrait.
    Sitting(const FilmWords& given, Vec2 pixels)
        : PlayedRoom({.switches = kind(given, pixels) == "phone"
                                      ? std::vector<std::string>{"--portrait"}
                                      : std::vector<std::string>{},
                      .screen = pixels,
                      .frame_s = FRAME_S,
                      .start_unix =
                          static_cast<std::int64_t>(MIDNIGHT + 3600.0 * given.number("hour", 8.0f) +
                                                    86400.0 * given.number("day", 0.0f))}),
          folder_(given.names[0]),
          has_keyboard_(kind(given, pixels) == "desktop"),
          pixels_(pixels) {
        PrivacyConsent::accept();
        // With `room` given, `new` is not looked at: the copied player brings its own past.
        // Otherwise `new=0` opens the room with the first minutes skipped and gives it ten days of
        // memories, and `new=1` leaves it untouched.
        if (const std::string player = given.text("room", ""); !player.empty()) {
            tree.reset();  // it may still save
            std::filesystem::copy(player, arguments().user_dir,
                                  std::filesystem::copy_options::recursive |
                                      std::filesystem::copy_options::overwrite_existing);
        } else if (given.number("new", 0) == 0) {
            DeviceSettings::shared().set_value("onboarding", "skip", true);
            open_again();
            run(1);
            remember_days();
        }
        // A copied room has had its tree dropped above, so it counts as killed. In the other cases
        // the tree is still there and is closed in the ordinary way. Either way the room starts
        // from what now lies in the user folder.
        open_again(tree ? End::CLOSED : End::KILLED);
        if (const std::string problem = window_.open("sitting", pixels, true); !problem.empty()) {
            std::fprintf(stderr, "%s\n", problem.c_str());
            std::exit(1);
        }
        pictures_.emplace();
        // Set last, so the frames of the preparation are not watched and none of their texts are
        // printed.
        after_frame = [this] { watch(); };
    }
    // The tree belongs to the base, which C++ destroys after the members of Sitting. Dropping it
    // here lets it close while the window, the disk and what `watch` uses still exist. The
    // renderer goes first, while the tree it drew is there.
    ~Sitting() {
        pictures_.reset();
        tree.reset();
    }

    void obey(const std::string& line) {
        pictures_->draw(*tree, pixels_);  // a page is laid out once somebody sees it
        std::istringstream words(line);
        std::string what;
        words >> what;
        std::vector<std::string> rest;
        for (std::string word; words >> word;)
            rest.push_back(word);
        // The word as a number, or `otherwise` when the line is too short. For `rest.size() - 1`
        // with no words at all, the index wraps to the largest size_t, which is past the end too
        // and gives `otherwise`.
        const auto number = [&](std::size_t i, double otherwise) {
            return i < rest.size() ? std::stod(rest[i]) : otherwise;
        };
        // Everything after the command and one blank, with its inner spaces kept, for names of
        // buttons and texts to write. The words must therefore stand at the very beginning of the
        // line with a single space after the command.
        const std::string name = line.size() > what.size() ? line.substr(what.size() + 1) : "";
        // `hold`, `drag` and `move` read their last word as the seconds, so these must be written
        // whenever a place is: `hold 50% 40%` would take 40 for them. `drag` looks for its second
        // place at word 2 after a percent pair and at word 1 after a name. `turn` without numbers
        // swaps the sides, 390 x 842 to 842 x 390. Empty lines and those with a leading # do
        // nothing, and an unknown command is printed back with a question mark.
        if (what == "wait")
            stay(number(0, 1.0), number(1, 0.0));
        else if (what == "look")
            save_png(picture(), join_path(folder_, name + ".png"));
        else if (what == "shoot")
            shots_.push_back(picture());
        else if (what == "sheet")
            save_sheet(name);
        else if (what == "tap")
            tap(place(rest, 0)), run(0.3);
        else if (what == "press")
            press(name);
        else if (what == "twice")
            press(name, 2);
        else if (what == "both")
            press_both(rest);
        else if (what == "also")
            tap_also(name, rest);
        else if (what == "clock")
            set_clock(number(0, 0), Clock::zone_minutes());
        else if (what == "zone")
            set_clock(0, static_cast<int>(number(0, 480)));
        else if (what == "disk")
            disk_.full = name == "full";
        else if (what == "hold")
            hold(place(rest, 0), number(rest.size() - 1, 1.0));
        else if (what == "drag")
            drag(place(rest, 0), place(rest, rest[0].ends_with('%') ? 2 : 1),
                 number(rest.size() - 1, 0.4));
        else if (what == "down")
            touch(finger_ = place(rest, 0), true), run(0.1);
        else if (what == "move")
            lead(place(rest, 0), number(rest.size() - 1, 0.5));
        else if (what == "up")
            touch(finger_, false), run(0.1);
        else if (what == "stroke")
            stroke(place(rest, 0));
        else if (what == "reply")
            reply(static_cast<int>(number(0, 1)));
        else if (what == "topic")
            begin_topic(name);
        else if (what == "talk")
            talk(static_cast<int>(number(0, 1)));
        else if (what == "live")
            live(number(0, 60));
        else if (what == "back")
            go_back();
        else if (what == "write")
            write(name);
        else if (what == "pinch")
            pinch(static_cast<float>(number(0, 0.5)));
        else if (what == "turn")
            turn({static_cast<float>(number(0, pixels_.y)),
                  static_cast<float>(number(1, pixels_.x))});
        else if (what == "call")
            call(number(0, 60));
        else if (what == "kill" || what == "close")
            leave(what == "kill" ? End::KILLED : End::CLOSED, number(0, 0));
        else if (what == "crow" || what == "send")
            put_crow(name, what == "send");
        else if (what == "own")
            own(name), run(1);
        else if (what == "peanuts")
            earn(static_cast<int>(number(0, 300)));
        else if (what == "ripe")
            gameplay->garden->ripen_for_first_harvest(), run(1);
        else if (what == "story")
            story_ = !story_;
        else if (what == "buttons")
            tell_buttons();
        else if (what == "state")
            tell_state();
        else if (what == "heard")
            tell_heard();
        else if (!what.empty() && what[0] != '#')
            std::printf("? %s\n", line.c_str());
    }

private:
    static std::string kind(const FilmWords& given, Vec2 pixels) {
        // The shorter side decides, so 842 x 390 is a phone as well. `tablet` comes only from
        // `on=` and is neither of the two others: it gets no --portrait, but it does get a
        // keyboard on the screen.
        return given.text("on", std::min(pixels.x, pixels.y) < 600.0f ? "phone" : "desktop");
    }

    // Both have known each other for ten days.
    void remember_days() {
        const Json then =
            Json::object({{"at", gameplay->session->clock.now_unix() - std::int64_t{864'000}}});
        // All changes gather in one profile and go back in a single commit at the end.
        Json profile = gameplay->session->snapshot();
        for (const char* event : {"met", "box_opened", "onboarding_done", "first_petted",
                                  "plant_harvested", "breath_learned", "tea_learned"})
            profile.edit("events").set(event, then);
        profile.edit("identity").set("crow_name", "豆豆");
        profile.edit("identity").set("player_name", "阿文");
        profile.edit("wallet").set("peanuts", 60);
        profile.edit("wallet").set("golden_drops", 1);
        profile.edit("garden").set("last_growth_at",
                                   gameplay->session->clock.now_unix() - std::int64_t{86'400});
        gameplay->session->commit_snapshot(profile);
    }

    // Sets the number and does not add to it: `peanuts 300` leaves 300 whatever was there. The
    // rest of the wallet is read first and written back with it.
    void earn(int peanuts) {
        Json wallet = gameplay->session->section("wallet");
        wallet.set("peanuts", peanuts);
        gameplay->session->commit_sections({{"wallet", wallet}});
    }

    // --- What it does ---

    void stay(double seconds, double every_s) {
        double next = every_s;
        // The sum of many thirtieths is not exact. The 0.01, less than a third of a frame, keeps
        // that error from adding a frame: `wait 1` runs 30 of them, the last beginning at about
        // 0.967.
        for (double passed = 0.0; passed < seconds - 0.01; passed += FRAME_S) {
            run(FRAME_S);
            if (every_s > 0.0 && passed + FRAME_S >= next) {
                // `next` moves on by the interval and not from the moment of the picture, so
                // lateness does not add up. The three frames that `picture` itself runs are not in
                // `passed`; each picture makes the wait 0.1 s longer.
                next += every_s;
                shots_.push_back(picture());
                std::printf("%s picture %zu\n", clock().c_str(), shots_.size());
            }
        }
    }
    Image picture() {
        // A page gets its layout from being drawn, so one drawing may still show it unsettled.
        // Running and drawing go in turns for this reason, and time in the room passes with every
        // picture.
        for (int frame = 0; frame < 3; ++frame) {
            run(FRAME_S);
            pictures_->draw(*tree, pixels_);
        }
        Image seen = read_screen(static_cast<int>(pixels_.x), static_cast<int>(pixels_.y));
        const int keys = static_cast<int>(device().screen().keyboard_height);
        // The keyboard is no part of the room, so its place is painted grey: the last rows of the
        // image, at four bytes a pixel. For 390 wide and a keyboard of 300 that is 4 * 390 * 300 =
        // 468000 bytes. `show_keyboard` keeps the height to about half the screen, so the range
        // stays inside the image.
        std::fill(seen.pixels.end() - std::ptrdiff_t{4} * seen.width * keys, seen.pixels.end(),
                  std::uint8_t{200});
        return seen;
    }
    void save_sheet(const std::string& name) {
        // Below, both the division by `width` and the clamp up to `count` need at least one
        // picture.
        if (shots_.empty())
            return;
        const int count = static_cast<int>(shots_.size());
        int width = 0, height = 0;
        for (const Image& shot : shots_) {  // the phone may have been turned
            width = std::max(width, shot.width);
            height = std::max(height, shot.height);
        }
        // Six pictures of 390 x 842 give 1800 / 390 = 4 columns and (6 + 3) / 4 = 2 rows, a sheet
        // of 1560 x 1684. Every cell has the greatest width and height of them all.
        const int columns = std::clamp(1800 / width, 1, count);  // so that one can see it
        Image sheet(width * columns, height * ((count + columns - 1) / columns));
        for (int i = 0; i < count; ++i)
            paste(shots_[i], sheet, i % columns * width, i / columns * height);
        save_png(sheet, join_path(folder_, name + ".png"));
        // The next sheet begins empty, and the numbers that `stay` prints begin again at 1.
        shots_.clear();
    }
    // Reads one place beginning at word `from`: two words if it is in percent, otherwise one, and
    // callers have to step over them accordingly. No word there means the middle of the screen.
    [[nodiscard]] Vec2 place(const std::vector<std::string>& words, std::size_t from) const {
        const Vec2 screen = tree->content_size();
        if (words.size() <= from)
            return screen * 0.5f;
        // stof stops at the percent sign. On a screen of 390 x 842, `50% 40%` is (195, 336.8).
        // Both numbers must be there.
        if (words[from].ends_with('%'))
            return screen * Vec2{std::stof(words[from]), std::stof(words[from + 1])} * 0.01f;
        if (words[from] == "crow")
            return on_screen(gameplay->behavior->position() + UP * 0.1f);
        if (words[from] == "sparkle") {
            const auto* sparkles = room->find<SparkleFX>("SparkleFX");
            // Returns at the first sparkle. When there is none, the word is looked up below like
            // the name of a thing.
            for (const int id : sparkles->ids())
                return sparkles->screen_position(id);
        }
        if (!gameplay->inspection->find_target(words[from])) {
            std::printf("? no %s\n", words[from].c_str());
            // A point off the screen, so that the command still has a place to touch and runs to
            // its end.
            return {-10, -10};
        }
        return point_of(words[from]);
    }
    // Gives the centre of the first match. Buttons go before labels, so a label is taken only if
    // no button fits. The frame and the drawing come first because the rectangles must be those of
    // the present layout.
    [[nodiscard]] std::optional<Vec2> find(const std::string& wanted) {
        run(FRAME_S);
        pictures_->draw(*tree, pixels_);
        for (Button* button : buttons())
            if (name_of(*button) == wanted || button->name() == wanted ||
                button->text().starts_with(wanted))
                return button->screen_rect().center();
        for (const Label* label : labels())
            if (label->text().starts_with(wanted))
                return label->screen_rect().center();
        return {};
    }
    void press(const std::string& wanted, int times = 1) {
        const std::optional<Vec2> at = find(wanted);
        if (!at)
            return void(std::printf("? nothing says %s\n", wanted.c_str()));
        // The place is looked up once, so a second tap lands on the same point even if the first
        // has moved the button or taken it away.
        for (int i = 0; i < times; ++i)
            tap(*at);
        run(0.5);
    }
    void press_both(const std::vector<std::string>& names) {
        std::vector<Vec2> places;
        // All places are found before a finger goes down, since `find` lets a frame pass. Of a
        // percent pair the second word is skipped: `both shop 20% 30%` makes two places out of
        // three words.
        for (std::size_t i = 0; i < names.size(); ++i) {
            const std::optional<Vec2> button = find(names[i]);
            places.push_back(button ? *button : place(names, i));
            i += names[i].ends_with('%');
        }
        // Every finger goes down before time passes, and they are lifted together 0.1 s later.
        // Each has its own index, which is how the tree tells them apart.
        for (const bool pressed : {true, false}) {
            for (std::size_t i = 0; i < places.size(); ++i)
                touch(places[i], pressed, static_cast<int>(i));
            run(0.1);
        }
        run(0.5);
    }
    // Uses finger 1, so the finger that `down` has left on the screen, number 0, stays where it
    // is. `name` is the whole line after the command and `words` the same in pieces: if no button
    // or label fits the first, the second is read as a place.
    void tap_also(const std::string& name, const std::vector<std::string>& words) {
        const std::optional<Vec2> button = find(name);
        const Vec2 at = button ? *button : place(words, 0);
        // Four words are two percent pairs, from and to. With anything else both ends are the same
        // and the loop below does not run.
        const Vec2 to = words.size() == 4 ? place(words, 2) : at;
        touch(at, true, 1);
        run(0.1);
        constexpr int STEPS = 6;
        for (int i = 1; i <= STEPS && to != at; ++i) {
            move(lerp(at, to, static_cast<float>(i - 1) / STEPS),
                 lerp(at, to, static_cast<float>(i) / STEPS), 1);
            run(FRAME_S);
        }
        touch(to, false, 1);
        run(0.1);
    }
    static void set_clock(double forward_s, int zone_minutes) {
        // The seconds that the frames have counted so far. The clock is started that much earlier
        // and then advanced by it, so the ticks go on while only the date jumps. 100 s into a
        // sitting begun at 08:00:00, `clock -7200` starts at 06:00:00 and advances to 06:01:40.
        const double framed_s = static_cast<double>(Clock::ticks_us()) * 1e-6;
        Clock::start({.by_frames = true,
                      .set_start = true,
                      .start_unix = Clock::unix_time() + forward_s - framed_s,
                      .set_zone = true,
                      .zone_minutes = zone_minutes});
        Clock::advance(framed_s);
    }
    void hold(Vec2 at, double seconds) {
        touch(at, true);
        run(seconds);
        touch(at, false);
        run(0.3);
    }
    // One step of a finger that is already down. `relative` is the step alone, so `from` must be
    // where the last step ended, or the steps will not add up to the way.
    void move(Vec2 from, Vec2 to, int finger = 0) {
        InputEvent event{.kind = InputEvent::Kind::drag, .position = to};
        event.relative = to - from;
        event.index = finger;
        tree->dispatch(event);
        // Tells the next `watch` that a finger was moving, so that the camera log can take this
        // into account.
        led_ = true;
    }
    // Moves finger 0 from where it was left to `to`, one step a frame. `finger_` goes along, which
    // lets a later `move` or `up` continue from there. However short the time, it takes two steps.
    void lead(Vec2 to, double seconds) {
        const int steps = std::max(2, static_cast<int>(seconds / FRAME_S));
        const Vec2 from = finger_;
        for (int i = 1; i <= steps; ++i) {
            const Vec2 next = lerp(from, to, static_cast<float>(i) / static_cast<float>(steps));
            move(std::exchange(finger_, next), next);
            run(FRAME_S);
        }
    }
    void drag(Vec2 from, Vec2 to, double seconds) {
        // `lead` starts from `finger_`, so it has to be set before the way begins.
        touch(finger_ = from, true);
        run(0.05);
        lead(to, seconds);
        touch(to, false);
        run(0.3);
    }
    void stroke(Vec2 at) {
        touch(at, true);
        Vec2 now = at;
        for (int i = 1; i <= 60; ++i) {
            // Swings up to 30 to either side of `at`. Sixty frames of 0.3 radians are 18 radians,
            // nearly three swings in two seconds. It ends off the middle, which is why the finger
            // is lifted at `now`.
            const Vec2 next = at + Vec2{30.0f * std::sin(static_cast<float>(i) * 0.3f), 0.0f};
            move(now, next);
            now = next;
            run(FRAME_S);
        }
        touch(now, false);
        run(0.3);
    }
    void pinch(float times) {  // below 1: together
        const Vec2 middle = tree->content_size() * 0.5f;
        const float wide = 80.0f;
        // Where a finger is after the part `way` of the pinch, on the left for side -1 and on the
        // right for 1. With `times` 0.5 each goes from 80 to 40 off the middle, and their distance
        // shrinks from 160 to 80.
        const auto at = [&](float way, float side) {
            return middle + Vec2{side * wide * lerp(1.0f, times, way), 0};
        };
        for (const int finger : {0, 1})
            touch(at(0, finger ? 1.0f : -1.0f), true, finger);
        for (int i = 1; i <= 12; ++i) {
            // Both fingers move before the frame runs, so no frame sees one ahead of the other.
            for (const int finger : {0, 1}) {
                const float side = finger ? 1.0f : -1.0f;
                move(at(static_cast<float>(i - 1) / 12, side), at(static_cast<float>(i) / 12, side),
                     finger);
            }
            run(FRAME_S);
        }
        for (const int finger : {0, 1})
            touch(at(1, finger ? 1.0f : -1.0f), false, finger);
        run(0.3);
    }
    void go_back() {
        // False means that nothing in the room took the key. The sitting merely says so and the
        // room stays open.
        if (!press_key(*tree, Key::back))
            std::printf("%s      the phone puts the app away\n", clock().c_str());
        run(0.5);
    }
    void write(const std::string& text) {
        type_text(*tree, text);
        run(0.3);
    }
    void turn(Vec2 pixels) {
        pixels_ = pixels;
        window_.set_window_size(pixels_);
        // Changed in a copy of the present screen, so the text scale and the rest stay as they
        // were.
        Screen screen = device().screen();
        screen.window = pixels_;
        device().set_screen(screen);
        tree->resize(pixels_, pixels_);
        // The picture changes at once here, as it does after a call or a new start. The log is
        // told, so that this is not reported as a leap of the view.
        camera_.look_away();
        run(1);
    }
    void reply(int which) {
        std::vector<Button*> there;
        for (Button* button : buttons())
            if (dynamic_cast<dialogue::ReplyBubble*>(button))
                there.push_back(button);
        if (there.empty())
            return void(std::printf("? nothing to answer\n"));
        // Answers count from 1, and a number past the end gives the last: with three of them,
        // `reply 5` gives the third.
        Button& chosen = *there[std::min<std::size_t>(which, there.size()) - 1];
        std::printf("%s      I: %s\n", clock().c_str(), chosen.text().c_str());
        tap(chosen.screen_rect().center());
        run(0.5);
    }
    void talk(int which) {
        const dialogue::Runner& runner = *gameplay->director->runner;
        // At most 60 rounds, so a talk that goes in circles comes to an end here. A step that is
        // neither answered, tapped nor waited for simply gets another round.
        for (int steps = 0; steps < 60 && runner.active; ++steps) {
            run(2.2);
            const bool asks = std::ranges::any_of(buttons(), [](Button* button) {
                return dynamic_cast<dialogue::ReplyBubble*>(button) != nullptr;
            });
            // The talk may have ended during the 2.2 s, and then there is no step to read.
            if (!runner.active)
                break;
            const std::string step = runner.current["type"].to_text();
            if (asks)
                reply(which);
            else if (step == "say")
                tap(tree->content_size() * Vec2{0.5f, 0.62f});
            else if (step == "input" || step == "wait")
                return void(std::printf("it waits: %s\n", runner.current.dump().c_str()));
        }
    }
    void live(double seconds) {
        Patience patience;
        NewPlayer player({.tells = false}, patience);
        player.enter(*tree, *room, *gameplay);
        for (double now = 0.0; now < seconds; now += FRAME_S) {
            player.live(now);
            run(FRAME_S);
            // True about once a second. Pages must be drawn to be laid out, and the new player
            // needs them so, but drawing every frame would be slow work for nothing.
            if (std::fmod(now, 1.0) < FRAME_S)
                pictures_->draw(*tree, pixels_);
        }
    }
    void begin_topic(const std::string& id) {
        // The old talk is closed first and given two seconds to go. The new one may still be
        // refused, and then a line says so.
        gameplay->director->close();
        run(2);
        if (!gameplay->director->start_topic(id))
            std::printf("? %s does not begin now\n", id.c_str());
        run(0.5);
    }
    void put_crow(const std::string& spot_id, bool by_itself) {
        CrowBehavior& crow = *gameplay->behavior;
        const CrowSpot* spot = crow.spots->get_spot(spot_id);
        if (!spot)
            return void(std::printf("? no %s\n", spot_id.c_str()));
        // `send` lets it travel, so it is still on its way when the command ends after half a
        // second. `crow` puts it there at once.
        if (by_itself)
            crow.move_to(spot->global_position());
        else
            crow.locomotion->restore_pose(spot->global_position(), 0.5f);
        run(0.5);
    }
    void call(double seconds) {
        tree->notify(Notice::paused);
        // The clock jumps while no frame runs, so the room finds the whole absence at once when it
        // is resumed.
        Clock::advance(seconds);
        tree->notify(Notice::resumed);
        camera_.look_away();
        run(1);
    }
    void leave(End how, double away_s) {
        // Forgotten so that texts which are up again after the start are printed again.
        shown_.clear();
        open_again(how, away_s);
        tree->resize(pixels_, pixels_);  // it may have been turned
        camera_.look_away();
        for (int frame = 0; frame < 4; ++frame)
            pictures_->draw(*tree, pixels_);
        run(1);
    }

    // --- What it sees ---

    [[nodiscard]] static std::string clock() {
        // Eight hours east whatever `zone` has set, so the printed times stay comparable through a
        // whole sitting.
        const auto s = static_cast<long>(Clock::unix_time() + 8 * 3600) % 86400;
        return format("%02ld:%02ld:%02ld", s / 3600, s / 60 % 60, s % 60);
    }
    [[nodiscard]] std::vector<Button*> buttons() const {
        std::vector<Button*> found;
        const Vec2 screen = tree->content_size();
        tree->root().visit([&](Node& node) {
            auto* button = dynamic_cast<Button*>(&node);
            if (!button || !button->visible_in_tree() || button->name() == "DevEntry")
                return;
            // A button counts if its centre lies on the screen, so one scrolled out of it cannot
            // be pressed. Disabled and faint ones do count; `tell_buttons` marks them.
            const Vec2 at = button->screen_rect().center();
            if (at.x > 0 && at.y > 0 && at.x < screen.x && at.y < screen.y)
                found.push_back(button);
        });
        return found;
    }
    // The id under which the UI keeps the button goes before the name of its node.
    [[nodiscard]] std::string name_of(const Button& button) const {
        for (const auto& [id, known] : gameplay->ui->buttons)
            if (known == &button)
                return id;
        return button.name();
    }
    [[nodiscard]] std::vector<const Label*> labels() const {
        std::vector<const Label*> found;
        tree->root().visit([&](Node& node) {
            const auto* label = dynamic_cast<const Label*>(&node);
            if (!label || label->text().empty() || !label->visible_in_tree())
                return;
            // A label is hidden if it or a control above it is nearly transparent. Each is tested
            // by itself and they are not multiplied: 0.2 within 0.2 still counts as seen.
            for (const Control* above = label; above; above = as<Control>(above->parent()))
                if (above->opacity() < 0.05f)
                    return;
            found.push_back(label);
        });
        return found;
    }
    void tell_buttons() const {
        for (Button* button : buttons()) {
            const Rect at = button->screen_rect();
            std::printf("    %-26s %-20s %4.0f %4.0f  %3.0f x %3.0f%s%s\n",
                        name_of(*button).c_str(), button->text().c_str(), at.center().x,
                        at.center().y, at.size.x, at.size.y, button->disabled() ? " off" : "",
                        button->opacity() < 1.0f ? " faint" : "");
        }
    }
    void tell_state() const {
        const Json profile = gameplay->session->snapshot();
        const CrowBehavior& crow = *gameplay->behavior;
        const Vec3 at = crow.position();
        std::printf(
            "%s page '%s', close '%s', leases '%s', talk '%s', crow %s at %s (%.2f %.2f "
            "%.2f)%s, focus %d, wallet %s, waiting drops %lld, garden %s\n",
            clock().c_str(), gameplay->ui->page.c_str(), gameplay->inspection->active_id.c_str(),
            join(room->find<InputCoordinator>(InputCoordinator::NODE)->active_overlays(), " ")
                .c_str(),
            gameplay->director->current_topic().c_str(), crow.animator->current().c_str(),
            crow.brain->stay_info().spot_id.c_str(), at.x, at.y, at.z,
            crow.is_sleeping() ? " asleep" : "", gameplay->in_focus(),
            profile["wallet"].dump().c_str(),
            static_cast<long long>(profile["metadata"]["unformed_drops"].to_int()),
            profile["garden"].dump().c_str());
    }
    void tell_heard() {
        std::map<std::string, int> times;
        const auto& log = SoundSystem::current()->log();
        // `heard_` stays at the end of the log, so the next `heard` counts only what has sounded
        // since. The log lives in `main` and outlasts a new start of the room.
        for (; heard_ < log.size(); ++heard_)
            ++times[log[heard_].name];
        for (const auto& [name, count] : times)
            std::printf("    %4d %s\n", count, name.c_str());
    }
    void show_keyboard() {
        Screen screen = device().screen();
        // Up only while something is being typed, on a device without keys of its own. A phone of
        // 842 gets 300; turned, with a height of 390, it gets 202.8.
        screen.keyboard_height =
            device().typing() && !has_keyboard_ ? std::min(300.0f, pixels_.y * 0.52f) : 0.0f;
        device().set_screen(screen);
    }
    void watch() {
        show_keyboard();
        CameraRig& rig = gameplay->inspection->rig();
        // The view is followed in every frame, since a leap lasts no longer than one. The exchange
        // clears `led_`, so a movement of the finger excuses a single frame.
        camera_.see(rig, tree->time(), FRAME_S, std::exchange(led_, false));
        if (const std::string wrong = camera_.take_fault(); !wrong.empty())
            std::printf("%s   VIEW: %s\n", clock().c_str(), wrong.c_str());
        // The rest is looked at in every sixth frame, five times a second, so whatever comes and
        // goes within 0.2 s can be missed.
        if (++frame_ % 6 != 0)
            return;
        read_texts();
        for (const std::string& fault : covered_.look(*tree))
            std::printf("%s   WORDS: %s\n", clock().c_str(), fault.c_str());
        const Camera& camera = *SpaceWorld::main(*tree).camera();
        const Vec3 feet = gameplay->behavior->position();
        // Two heights, 0.05 and 0.15 above its position, and both must be in view: a crow cut off
        // by the edge counts as away.
        const bool there = camera.in_view(feet + UP * 0.05f) && camera.in_view(feet + UP * 0.15f);
        // Printed when it comes back, before the count is cleared, so an absence that lasts to the
        // end of the sitting is not told.
        if (there && away_s_ > 15.0)
            std::printf("%s   CROW: out of the picture for %.0f s\n", clock().c_str(), away_s_);
        away_s_ = there ? 0.0 : away_s_ + 6 * FRAME_S;
        const std::string clip = gameplay->behavior->animator->current();
        clip_s_ += 6 * FRAME_S;
        // `clip_` and `clip_s_` still belong to the old clip until the end of this block, which
        // lets a clip of more than 240 s be reported once it has given way to another.
        if (clip != clip_) {
            if (story_)
                std::printf("%s      crow: %s, %s %s\n", clock().c_str(), clip.c_str(),
                            gameplay->behavior->brain->activity.c_str(),
                            gameplay->behavior->brain->stay_info().spot_id.c_str());
            if (clip_s_ > 240.0)
                std::printf("%s   CROW: %s for %.0f s\n", clock().c_str(), clip_.c_str(), clip_s_);
            clip_ = clip;
            clip_s_ = 0.0;
        }
    }
    void read_texts() {
        std::set<std::string> now;
        // While a page is open nothing is gathered. `shown_` is then emptied, and the texts of the
        // room are printed anew once the page has closed.
        for (const Label* label : labels())
            if (gameplay->ui->page.empty())
                now.insert(label->text());
        for (const std::string& text : now) {
            // Skips what was there at the last look, and short texts with a colon such as
            // \"08:15\", which would otherwise print a line at every change. Size is in bytes.
            if (shown_.contains(text) || (text.size() < 9 && text.find(':') != std::string::npos))
                continue;
            std::printf("%s  \"%s\"\n", clock().c_str(), text.c_str());
        }
        shown_ = std::move(now);
    }

    const std::string folder_;
    const bool has_keyboard_;
    FaultyDisk disk_{1};
    // `finger_` is where finger 0 was last led; `down` and `drag` set it, `move` takes it along
    // and `up` lifts it there.
    Vec2 pixels_, finger_;
    Window window_;
    std::optional<FrameRenderer> pictures_;
    std::vector<Image> shots_;
    CameraLog camera_;
    CoveredWords covered_;
    std::set<std::string> shown_;
    std::string clip_;
    double away_s_ = 0.0, clip_s_ = 0.0;
    std::size_t heard_ = 0;
    int frame_ = 0;
    bool led_ = false, story_ = false;
};

}  // namespace

int main(int count, char** words) {
    const FilmWords given(count, words);
    if (given.names.empty())
        return std::fprintf(stderr, "sitting FOLDER < WORDS.txt\n"), 2;
    // Line by line even into a pipe or a file, so the output can be followed while the sitting
    // goes on. This has to come before anything is printed.
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    const float width = given.number("size", 390.0f);
    // 390 * 2.16 = 842.4 becomes 842, since the window and the pictures need whole pixels.
    const Vec2 pixels{width, std::round(width * given.number("shape", 2.16f))};
    const OwnFolder folder("sitting");
    Arguments own;
    own.user_dir = folder.path;
    own.window = {static_cast<int>(pixels.x), static_cast<int>(pixels.y)};
    // Folder, window, screen and sound must be in place before `Sitting`, whose constructor
    // already opens the room. As locals they go in reverse order, so the room closes while its
    // folder and the sound are still there.
    set_arguments(own);
    Screen screen = device().screen();
    screen.window = pixels;
    screen.text_scale = given.number("text", 1.0f);
    device().set_screen(screen);
    SoundSystem sound({.pace = SoundOptions::Pace::FRAMES});
    sound.keep_log(true);
    Sitting sitting(given, pixels);
    for (std::string line; std::getline(std::cin, line);) {
        std::printf("> %s\n", line.c_str());
        sitting.obey(line);
    }
    return 0;
}
