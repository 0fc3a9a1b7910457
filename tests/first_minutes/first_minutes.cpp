// Plays as somebody who opens the app for the first time, and films it:
//
//     first_minutes [idle] [hasty] [minutes=10] [every=10] [from=0] [hour=17] [columns=12]
//     [to=first_minutes.png]
//
// The player reads, taps on, answers, pulls what is to be pulled and strokes the crow when it asks,
// each after a moment of looking. Between two talks they look around. Somebody `idle` gives the
// last of all answers and does not stay for a quiet hour. Somebody `hasty` leaves the planter
// before the first harvest, and looks for the way back. `every` is in seconds; what was said and
// done is printed with its time.

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "core/arrival.h"
#include "features/crow/crow_behavior.h"
#include "features/dialogue/reply_bubble.h"
#include "features/sparkle/sparkle_fx.h"
#include "features/talk_scenes/room_director.h"
#include "room/inspection.h"
#include "support/film_room.h"

namespace {

class NewPlayer {
public:
    NewPlayer(FilmRoom& film, bool idle, bool hasty)
        : film_(film), idle_(idle), goes_back_(hasty) {}

    void live(double now) {
        now_ = now;
        tell();
        if (hand_)
            return hand_();
        if (now_ < busy_until_)
            return;
        dialogue::Runner& runner = *film_.gameplay->director->runner;
        const std::string step = runner.active ? runner.current["type"].to_text() : "";
        if (const auto* agree = film_.room->find_below<Button>("Agree");
            agree && agree->visible_in_tree())
            return tap(agree->screen_rect().center(), 1.0);
        std::vector<const dialogue::ReplyBubble*> replies;
        film_.tree.root().visit([&](Node& node) {
            if (const auto* reply = dynamic_cast<const dialogue::ReplyBubble*>(&node);
                reply && reply->visible_in_tree())
                replies.push_back(reply);
        });
        if (!replies.empty())
            return tap((idle_ ? replies.back() : replies.front())->screen_rect().center(), 2.0);
        if (step == "input")
            return write("小煤");
        if (step == "wait")
            return do_what_is_asked(runner.current["event"].to_text());
        if (step == "say")
            return tap(middle({0.5f, 0.6f}), 2.4);
        if (!runner.active && !film_.room->find<Arrival>(Arrival::NODE)->active())
            look_around();
    }

private:
    [[nodiscard]] Vec2 middle(Vec2 share) const { return film_.tree.content_size() * share; }
    [[nodiscard]] Vec2 seen(Vec3 point) const {
        return SpaceWorld::main(film_.tree).camera()->project(point);
    }
    [[nodiscard]] Vec2 crow() const {
        return seen(film_.gameplay->behavior->position() + Vec3{0.0f, 0.2f, 0.0f});
    }

    void touch(Vec2 point, bool pressed) {
        InputEvent event{.kind = InputEvent::Kind::touch, .position = point, .pressed = pressed};
        film_.tree.dispatch(event);
        at_ = point;
    }
    void tap(Vec2 point, double then_s) {
        touch(point, true);
        const double until = now_ + 0.08;
        hand_ = [this, until, point, then_s] {
            if (now_ < until)
                return;
            touch(point, false);
            rest(then_s);
        };
    }
    // Along a way that begins at 0 and ends at 1.
    void drag(double seconds, std::function<Vec2(float)> way, double then_s) {
        touch(way(0.0f), true);
        hand_ = [this, begun = now_, seconds, way = std::move(way), then_s] {
            const float part = static_cast<float>((now_ - begun) / seconds);
            const Vec2 to = way(std::min(part, 1.0f));
            InputEvent event{.kind = InputEvent::Kind::drag, .position = to};
            event.relative = to - at_;
            film_.tree.dispatch(event);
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
        film_.tree.dispatch(typed);
        InputEvent enter{.kind = InputEvent::Kind::key, .pressed = true};
        enter.key = Key::enter;
        film_.tree.dispatch(enter);
        rest(2.0);
    }

    void do_what_is_asked(const std::string& event) {
        if (event != asked_) {
            asked_ = event;
            return rest(3.0);  // looks first
        }
        std::printf("%6.1f      does: %s\n", now_, event.c_str());
        if (event == "box_opened")
            return drag(
                0.8,
                [this](float part) {
                    return middle({0.5f, 0.6f - 0.3f * part});
                },
                2);
        if (event == "petted") {
            const Vec2 at = crow();
            return drag(
                1.6,
                [at](float part) {
                    return at + Vec2{50.0f * std::sin(part * 15.0f), 0};
                },
                2);
        }
        if (event == "plant_harvested") {
            auto* planter = film_.gameplay->inspection->find_target("peanut");
            const Vec2 at = seen(planter->node->to_global({0.0f, 0.16f, 0.0f}));
            if (film_.gameplay->inspection->active_id != "peanut")
                return tap(at, 3);
            if (std::exchange(goes_back_, false)) {
                std::printf("%6.1f      goes back\n", now_);
                InputEvent back{.kind = InputEvent::Kind::key, .pressed = true};
                back.key = Key::escape;
                film_.tree.dispatch(back);
                return rest(5.0);
            }
            return drag(
                0.9,
                [at](float part) {
                    return at - Vec2{0, 420.0f * part};
                },
                3);
        }
        if (event == "sparkle_collected")
            if (const auto* sparkles = film_.room->find<SparkleFX>("SparkleFX"))
                for (const int id : sparkles->ids())
                    return tap(sparkles->screen_position(id), 3);
        rest(1.0);
    }

    void look_around() {
        Inspection& inspection = *film_.gameplay->inspection;
        if (!inspection.active_id.empty()) {
            inspection.return_to_room();
            return rest(6.0);
        }
        const char* things[] = {"crow", "lamp", "snow_globe", "peanut"};
        const char* thing = things[looked_++ % std::size(things)];
        std::printf("%6.1f      touches: %s\n", now_, thing);
        const auto* target = inspection.find_target(thing);
        tap(thing == std::string_view("crow")
                ? crow()
                : seen(target->node->to_global(target->target.focus_point)),
            9.0);
    }

    void tell() {
        const RoomDirector& director = *film_.gameplay->director;
        const bool mutters = director.bubble->is_showing() && !director.is_busy();
        if (std::exchange(mutters_, mutters) != mutters)
            std::printf("%6.1f   %s %s\n", now_, mutters ? "mutters:" : "... until now",
                        mutters ? director.shown_line().text.c_str() : "");
        const dialogue::Runner& runner = *film_.gameplay->director->runner;
        const std::string now = runner.active
                                    ? runner.topic_id + " " + runner.current["id"].to_text()
                                    : std::string("-");
        if (now == told_)
            return;
        told_ = now;
        std::printf("%6.1f %s  %s\n", now_, now.c_str(),
                    film_.gameplay->director->shown_line().text.c_str());
    }

    FilmRoom& film_;
    const bool idle_;
    bool goes_back_;
    std::function<void()> hand_;  // a touch under way
    double now_ = 0.0, busy_until_ = 3.0;
    Vec2 at_;
    std::string asked_, told_;
    std::size_t looked_ = 0;
    bool mutters_ = false;
};

}  // namespace

int main(int count, char** words) {
    const FilmWords given(count, words);
    const double minutes = given.number("minutes", 10), every = given.number("every", 10),
                 from = given.number("from", 0);
    const auto file = given.options.find("to");
    constexpr double MIDNIGHT = 1781020800.0;  // 10 June 2026, eight hours east
    Clock::start({.by_frames = true,
                  .set_start = true,
                  .start_unix = MIDNIGHT + 3600.0 * given.number("hour", 17),
                  .set_zone = true,
                  .zone_minutes = 480});
    FilmRoom film({.name = "first_minutes",
                   .width = 450,
                   .height = 975,
                   .switches = {"--portrait"},
                   .units = 2.0f,
                   .frame_s = 1.0 / 30,
                   .player = true});
    film.lay_sheet(static_cast<int>((minutes * 60 - from) / every) + 1,
                   static_cast<int>(given.number("columns", 12)));
    const auto said = [&](const char* word) { return std::ranges::count(given.names, word) > 0; };
    NewPlayer player(film, said("idle"), said("hasty"));
    double next = from;
    for (int frame = 0; frame <= minutes * 60 * 30; ++frame) {
        const double now = frame / 30.0;
        player.live(now);
        film.run(1);
        if (now >= next) {
            film.shoot(true);
            next += every;
        }
    }
    return film.save(file != given.options.end() ? file->second : "first_minutes.png");
}
