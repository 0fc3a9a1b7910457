/*
 * Plays somebody new to the app against the running game and measures how long they get to look at
 * things. The caller hands over tree, room and game through enter, then calls live once a frame
 * with the time. Each call first prints and measures what is shown, then carries on a touch
 * already begun, and only when hand and rest are done picks the next act from the dialogue step
 * or, between talks, from the room. Touches and keys go through the tree as input events; a few
 * acts call the game directly. The measurements gather in a Patience that the caller owns and that
 * must outlive the player.
 */
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <functional>
#include <map>
#include <string>
#include <utility>
#include <vector>

#include "core/arrival.h"
#include "core/input_coordinator.h"
#include "features/crow/crow_behavior.h"
#include "features/dialogue/reply_bubble.h"
#include "features/gameplay/gameplay.h"
#include "features/sparkle/sparkle_fx.h"
#include "features/talk_scenes/room_director.h"
#include "features/ui/world_ui.h"
#include "platform/base/text.h"
#include "platform/canvas/button.h"
#include "platform/space/camera.h"
#include "platform/space/space_world.h"
#include "platform/tree/scene_tree.h"
#include "room/inspection.h"
#include "room/placement.h"

// How long each of the texts stood that were shown one after the other.
class Stood {
public:
    static constexpr double SHORT_S = 1.0;

    // A time is booked only when the text changes, so one still standing at the end is missing
    // until a last call with another text, or an empty one, closes it. A text that returns keeps
    // its longest stand, not the sum.
    void watch(const std::string& shown, double now) {  // once a frame; "": nothing
        if (shown == shown_)
            return;
        if (!shown_.empty()) {
            double& longest = texts[shown_];
            longest = std::max(longest, now - since_);
        }
        shown_ = shown;
        since_ = now;
    }
    [[nodiscard]] double now_s(double now) const { return shown_.empty() ? 0.0 : now - since_; }
    [[nodiscard]] int short_ones() const {
        return static_cast<int>(
            std::ranges::count_if(texts, [](const auto& one) { return one.second < SHORT_S; }));
    }

    std::map<std::string, double> texts;  // seconds, at its longest

private:
    std::string shown_;
    double since_ = 0.0;
};

// How often the picture comes to rest nearer to the crow or farther off, by a fifth or more.
class Distances {
public:
    // A move of more than 1% between two calls restarts the clock; 0.4 s without one is a rest. It
    // is held against the last rest noted: from 0.20 to 0.23 is 15% and passes, to 0.25 is 25% and
    // counts. As rested_ stays at 0.20 meanwhile, small steps add up.
    void watch(float crow, double now) {  // its height in the picture
        if (std::abs(crow - last_) > 0.01f * last_)
            rests_since_ = now;
        last_ = crow;
        if (now - rests_since_ < 0.4 || (rested_ > 0.0f && std::abs(crow / rested_ - 1.0f) < 0.2f))
            return;
        // The first rest has nothing to be compared with, so it is written into way but adds no
        // change.
        changes += rested_ > 0.0f;
        rested_ = crow;
        way += format(" %.0f%% at %.0f s", crow * 100, now);
    }
    int changes = 0;
    std::string way;  // from rest to rest

private:
    float last_ = 0.0f, rested_ = 0.0f;
    double rests_since_ = 0.0;
};

// What the player had time for, and where they were taken.
struct Patience {
    Stood lines, questions;
    Distances distances;
};

// Somebody who opens the app for the first time. They read, tap on, answer, pull what is to be
// pulled and stroke the crow when it asks, each after a moment of looking. Between two talks they
// look around.
class NewPlayer {
public:
    struct Manner {
        bool idle = false;   // gives the last of all answers, and does not stay for a quiet hour
        bool hasty = false;  // leaves the planter before the first harvest, and looks for it again
        // Taps on each so many seconds, whatever is shown. 0: when a line has been read.
        double pace_s = 0.0;
        bool blind = false;  // the thumb stays where answers come up
        bool tells = true;
    };
    NewPlayer(const Manner& manner, Patience& patience) : manner_(manner), patience_(patience) {}

    // Must come before the first live, which uses these pointers unchecked. A touch half done is
    // dropped, as it belonged to the old tree. What the player has already tried stays known, so
    // after a restart they do not shop again.
    void enter(SceneTree& tree, Node& room, Gameplay& gameplay) {  // also after a restart
        tree_ = &tree;
        room_ = &room;
        gameplay_ = &gameplay;
        hand_ = nullptr;
        busy_until_ = now_ + 1.0;
    }

    // The first check that fits decides and returns, so at most one act begins in a frame. Moving
    // a check changes what wins when two fit.
    void live(double now) {
        now_ = now;
        if (manner_.tells)
            tell();
        // Comes before the early returns, so that times run on while a finger is down or the
        // player rests. The blind thumb below reads the question time set here.
        watch();
        if (hand_)
            return hand_();
        if (now_ < busy_until_)
            return;
        const dialogue::Runner& runner = *gameplay_->director->runner;
        const std::string step = runner.active ? runner.current["type"].to_text() : "";
        if (const auto* agree = room_->find_below<Button>("Agree");
            agree && agree->visible_in_tree())
            return tap(agree->screen_rect().center(), 1.0);
        const std::vector<const dialogue::ReplyBubble*> replies = answers();
        const double pace = manner_.pace_s;
        // The blind thumb hits one fixed spot whether or not an answer lies there. Once the same
        // question has stood for 6 s the player notices, and the next check picks an answer.
        // Waits, and an input without answers, are left to the checks below.
        if (pace > 0.0 && manner_.blind && (step != "input" || !replies.empty()) &&
            step != "wait" && runner.active && patience_.questions.now_s(now_) < NOTICES_S)
            return tap(middle({0.82f, 0.9f}), pace - TAP_S);
        // The tap itself takes TAP_S, so the rest is shortened by as much: a pace of 0.5 s is 0.08
        // s down and 0.42 s of rest.
        if (!replies.empty())
            return tap((manner_.idle ? replies.back() : replies.front())->screen_rect().center(),
                       pace > 0.0 ? pace - TAP_S : 2.0);
        if (step == "input")
            return write("小煤");
        if (step == "wait")
            return do_what_is_asked(runner.current["event"].to_text());
        if (step == "say" || (pace > 0.0 && runner.active))
            return tap(middle({0.5f, 0.6f}), pace > 0.0 ? pace - TAP_S : 2.4);
        if (!runner.active && !room_->find<Arrival>(Arrival::NODE)->active())
            look_around();
    }

private:
    static constexpr double TAP_S = 0.08;
    static constexpr double NOTICES_S = 6.0;  // that its thumb brings nothing about

    [[nodiscard]] Vec2 middle(Vec2 share) const { return tree_->content_size() * share; }
    [[nodiscard]] Vec2 seen(Vec3 point) const {
        return SpaceWorld::main(*tree_).camera()->project(point);
    }
    [[nodiscard]] Vec2 crow() const {
        return seen(gameplay_->behavior->position() + Vec3{0.0f, 0.2f, 0.0f});
    }
    [[nodiscard]] std::vector<const dialogue::ReplyBubble*> answers() const {
        std::vector<const dialogue::ReplyBubble*> replies;
        tree_->root().visit([&](Node& node) {
            if (const auto* reply = dynamic_cast<const dialogue::ReplyBubble*>(&node);
                reply && reply->visible_in_tree())
                replies.push_back(reply);
        });
        return replies;
    }

    void touch(Vec2 point, bool pressed) {
        InputEvent event{.kind = InputEvent::Kind::touch, .position = point, .pressed = pressed};
        tree_->dispatch(event);
        at_ = point;
    }
    // Presses now and leaves the lifting to hand_, which live calls from the next frame on. A tap
    // therefore spans at least two frames, and then_s begins only when the finger is up.
    void tap(Vec2 point, double then_s) {
        touch(point, true);
        const double until = now_ + TAP_S;
        hand_ = [this, until, point, then_s] {
            if (now_ < until)
                return;
            touch(point, false);
            rest(then_s);
        };
    }
    // Along a way that begins at 0 and ends at 1.
    void drag(double seconds, std::function<Vec2(float)> way, double then_s) {
        // Also sets at_ to the start of the way, from which the first relative move is reckoned.
        touch(way(0.0f), true);
        hand_ = [this, begun = now_, seconds, way = std::move(way), then_s] {
            // Passes 1 when a frame comes late: 0.9 s into a drag of 0.8 s gives 1.125. The move
            // is then held at the end of the way, and the finger lifts there.
            const float part = static_cast<float>((now_ - begun) / seconds);
            const Vec2 to = way(std::min(part, 1.0f));
            InputEvent event{.kind = InputEvent::Kind::drag, .position = to};
            event.relative = to - at_;
            tree_->dispatch(event);
            at_ = to;
            if (part < 1.0f)
                return;
            touch(to, false);
            rest(then_s);
        };
    }
    void rest(double seconds) {
        busy_until_ = now_ + seconds;
        hand_ = nullptr;
    }
    void write(const std::string& text) {
        InputEvent typed{.kind = InputEvent::Kind::text};
        typed.text = text;
        tree_->dispatch(typed);
        InputEvent enter{.kind = InputEvent::Kind::key, .pressed = true};
        enter.key = Key::enter;
        tree_->dispatch(enter);
        rest(2.0);
    }

    void do_what_is_asked(const std::string& event) {
        // A new wish costs 3 s of looking and no act. If the gesture does not bring the event
        // about, the same wish comes again and is tried without another look.
        if (event != asked_) {
            asked_ = event;
            return rest(3.0);  // looks first
        }
        if (manner_.tells)
            std::printf("%6.1f      does: %s\n", now_, event.c_str());
        if (event == "box_opened")
            return drag(0.8, [this](float part) { return middle({0.5f, 0.6f - 0.3f * part}); }, 2);
        if (event == "petted") {
            // Taken once, so the stroke does not follow a crow that moves. 15 radians make about
            // 2.4 swings in 1.6 s, 50 to each side.
            const Vec2 at = crow();
            return drag(
                1.6, [at](float part) { return at + Vec2{50.0f * std::sin(part * 15.0f), 0}; }, 2);
        }
        if (event == "plant_harvested") {
            auto* planter = gameplay_->inspection->find_target("peanut");
            // Projected anew at each try, since the view may have changed after the tap that opens
            // the planter. The room must have a target named peanut.
            const Vec2 at = seen(planter->node->to_global({0.0f, 0.16f, 0.0f}));
            if (gameplay_->inspection->active_id != "peanut")
                return tap(at, 3);
            // The exchange clears the flag, so they leave once. The event is still awaited, and
            // after the rest they open the planter again and pull.
            if (std::exchange(manner_.hasty, false)) {
                std::printf("%6.1f      goes back\n", now_);
                go_back();
                return rest(5.0);
            }
            return drag(0.9, [at](float part) { return at - Vec2{0, 420.0f * part}; }, 3);
        }
        if (event == "sparkle_collected")
            if (const auto* sparkles = room_->find<SparkleFX>("SparkleFX"))
                for (const int id : sparkles->ids())
                    return tap(sparkles->screen_position(id), 3);
        rest(1.0);
    }

    void go_back() {
        InputEvent back{.kind = InputEvent::Kind::key, .pressed = true};
        back.key = Key::escape;
        tree_->dispatch(back);
    }
    // True means that a tap has begun, and the caller must start nothing else, or hand_ would be
    // replaced before the finger lifts. False has changed nothing, so another beginning can be
    // tried.
    bool press(std::string_view begins) {  // the first button whose id begins so
        for (const auto& [id, button] : gameplay_->ui->buttons) {
            if (!id.starts_with(begins) || !button || !button->visible_in_tree())
                continue;
            if (manner_.tells)
                std::printf("%6.1f      presses: %s\n", now_, id.c_str());
            tap(button->screen_rect().center(), 4.0);
            return true;
        }
        return false;
    }

    void look_around() {
        constexpr double SHORT_HOUR_S = 100.0;
        Inspection& inspection = *gameplay_->inspection;
        const auto* input = room_->find<InputCoordinator>(InputCoordinator::NODE);
        if (std::ranges::count(input->active_overlays(), "breathe"))
            return rest(2.0);
        if (gameplay_->in_focus()) {
            // The first time, 100 s pass at work. works_ then stays set, so the next look ends the
            // hour, and a later hour ends as soon as it is met.
            if (!std::exchange(works_, true))
                return rest(SHORT_HOUR_S);
            if (manner_.tells)
                std::printf("%6.1f      ends the hour\n", now_);
            gameplay_->end_companion("user");
            return rest(12.0);
        }
        if (inspection.active_id == "tin" && !std::exchange(looked_in_, true))
            return tap(middle({0.5f, 0.5f}), 6.0);
        if (gameplay_->placement && gameplay_->placement->active && press("placement_confirm"))
            return;
        // reads_ is set when the shop button is pressed, so the first pass only goes back. Later
        // passes press a buy_ button or else a now_ one, never both, and leave if neither is
        // visible.
        if (!gameplay_->ui->page.empty()) {
            // The shop tells once what it is; then one looks, and takes something.
            if (std::exchange(reads_, false) || (!press("buy_") && !press("now_")))
                go_back(), rest(3.0);
            return;
        }
        if (!inspection.active_id.empty()) {
            inspection.return_to_room();
            return rest(6.0);
        }
        // Due after three things and before the fourth. looked_ is asked first so that shopped_ is
        // not used up early; without a visible shop button the chance is spent and the next thing
        // follows.
        if (looked_ == 3 && !std::exchange(shopped_, true) && press("shop")) {
            reads_ = true;
            return;
        }
        const char* things[] = {"crow", "lamp", "snow_globe", "peanut"};
        const char* thing = things[looked_++ % std::size(things)];
        if (manner_.tells)
            std::printf("%6.1f      touches: %s\n", now_, thing);
        const auto* target = inspection.find_target(thing);
        tap(thing == std::string_view("crow")
                ? crow()
                : seen(target->node->to_global(target->target.focus_point)),
            9.0);
    }

    void watch() {
        const RoomDirector& director = *gameplay_->director;
        const dialogue::Runner& runner = *director.runner;
        const Vec3 feet = gameplay_->behavior->position();
        const bool flies = gameplay_->behavior->locomotion->flying();  // nearer, by itself
        // The share of the picture's height that 0.25 of upright length takes up at the crow's
        // feet: 160 of 800 is 0.20.
        if (runner.active && !flies && !room_->find<Arrival>(Arrival::NODE)->active())
            patience_.distances.watch(
                distance(seen(feet), seen(feet + UP * 0.25f)) / tree_->content_size().y, now_);
        const bool asks = !answers().empty();
        const bool says = runner.active && director.bubble->is_showing();
        // The topic stands in front so that equal words in two talks are timed apart. Muttering
        // outside a talk passes as nothing.
        patience_.lines.watch(
            says ? runner.topic_id + " " + director.shown_line().text : std::string(), now_);
        patience_.questions.watch(
            asks ? runner.topic_id + " " + runner.current["id"].to_text() : std::string(), now_);
    }

    void tell() {
        const RoomDirector& director = *gameplay_->director;
        const bool mutters = director.bubble->is_showing() && !director.is_busy();
        if (std::exchange(mutters_, mutters) != mutters)
            std::printf("%6.1f   %s %s\n", now_, mutters ? "mutters:" : "... until now",
                        mutters ? director.shown_line().text.c_str() : "");
        const dialogue::Runner& runner = *gameplay_->director->runner;
        const std::string now = runner.active
                                    ? runner.topic_id + " " + runner.current["id"].to_text()
                                    : std::string("-");
        if (now == told_)
            return;
        told_ = now;
        std::printf("%6.1f %s  %s\n", now_, now.c_str(), director.shown_line().text.c_str());
    }

    SceneTree* tree_ = nullptr;
    Node* room_ = nullptr;
    Gameplay* gameplay_ = nullptr;
    Manner manner_;
    Patience& patience_;

    std::function<void()> hand_;  // a touch under way
    double now_ = 0.0, busy_until_ = 0.0;
    Vec2 at_;
    std::string asked_, told_;
    std::size_t looked_ = 0;
    // shopped_, looked_in_ and works_ are set once and stay; mutters_ and reads_ go back.
    bool mutters_ = false, shopped_ = false, looked_in_ = false, works_ = false, reads_ = false;
};
