// Opens the app anew each half hour of a day, and tells how much of the crow the player sees:
//
//     crow_visits [OUT.png] [from=8.5] [to=23.5] [every=0.5] [days=1] [minutes=8] [size=150]
//                 [shape=2.16] [points=390] [clear] [moved] [call] [back] [greeted] [close] [tell]
//
// The sheet shows each visit a second after the launch page has left. `shape` is the picture's
// height beside its width: 0.46 is a phone that lies. Its shorter side has so many `points`.
// `clear` has fine weather all day, `moved` a player who has put the crow's bed and its lamp
// elsewhere. With `call` the app was only paused meanwhile, with `back` they first look at
// something closely and go back, with `greeted` the crow talks. With `close` they tap the crow
// first and sit down beside it. `tell` prints a line for each visit; its last number says how far
// from the player the beak points: 43 degrees show it best.

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <optional>

#include "features/crow/crow_behavior.h"
#include "features/crow/crow_station_resolver.h"
#include "features/crow_anim/crow_animator.h"
#include "platform/base/numbers.h"
#include "platform/device/clock.h"
#include "platform/device/device.h"
#include "platform/device/window.h"
#include "platform/render/frame_renderer.h"
#include "platform/render/screen_image.h"
#include "platform/space/camera.h"
#include "room/camera_rig.h"
#include "room/inspection.h"
#include "room/placement.h"
#include "sky/sky_clock.h"
#include "support/film.h"
#include "support/own_folder.h"
#include "support/played_room.h"

namespace {

constexpr double MIDNIGHT = 1'781'020'800.0;  // 10 June 2026, eight hours east
constexpr double LOOK_S = 0.5;

struct Seen {
    int looks = 0, inside = 0, hidden = 0, backs = 0;
    double away_s = 0.0, longest_s = 0.0;
    void add(const Seen& other) {
        looks += other.looks;
        inside += other.inside;
        hidden += other.hidden;
        backs += other.backs;
        longest_s = std::max(longest_s, other.longest_s);
    }
    [[nodiscard]] double share(int of) const { return 100.0 * of / std::max(looks, 1); }
};

class Visits : PlayedRoom {
public:
    Visits(const FilmWords& given, Vec2 pixels)
        : PlayedRoom({.switches = {"--portrait"},
                      .tool_run = std::ranges::count(given.names, "greeted") == 0,
                      .screen = device().screen().window,
                      .frame_s = 1.0 / 15,
                      .start_unix = static_cast<std::int64_t>(MIDNIGHT) + 6 * 3600}),
          given_(given),
          pixels_(pixels),
          tells_(std::ranges::count(given.names, "tell") > 0) {
        know_player();
        if (std::ranges::count(given.names, "moved") > 0) {
            put("lamp", {0.75f, 0.703f, 0.05f});
            put("cushion_nest_01", {1.1f, 0.703f, 0.25f});
        }
    }
    ~Visits() { tree.reset(); }  // before what it was drawn with

    int all(const std::string& file) {
        const double from = given_.number("from", 8.5f), to = given_.number("to", 23.5f);
        const double every = given_.number("every", 0.5f);
        const int days = static_cast<int>(given_.number("days", 1.0f));
        const int count = static_cast<int>(std::lround((to - from) / every)) + 1;
        constexpr int COLUMNS = 8;
        const int width = static_cast<int>(pixels_.x), height = static_cast<int>(pixels_.y);
        Image sheet;
        if (!file.empty()) {
            sheet = Image(width * COLUMNS, height * ((count * days + COLUMNS - 1) / COLUMNS));
            if (const std::string problem = window_.open("visits", pixels_, true); !problem.empty())
                return std::fprintf(stderr, "%s\n", problem.c_str()), 1;
        }
        Seen whole;
        int met = 0;
        for (int visit = 0; visit < count * days; ++visit) {
            const double hour = from + every * (visit % count);
            const double now = MIDNIGHT + 3600.0 * (24.0 * (visit / count) + hour);
            tree->notify(Notice::paused);  // the player leaves, and comes back later
            Clock::advance(std::max(0.0, now - Clock::unix_time()));
            if (visit > 0 && asked("call"))
                tree->notify(Notice::resumed);
            else
                open_again(End::KILLED);
            if (asked("clear"))
                room->find<SkyClock>("SkyClock")->set_wish(Weather::CLEAR_SKY, true);
            run(1.0);
            if (asked("back")) {
                gameplay->inspection->activate(visit % 2 ? "shop_wall_clock_01"
                                                         : "record_stand_01");
                run(4.0);
                gameplay->inspection->return_to_room();
                run(2.5);
            }
            const bool there = in_picture();
            met += there;
            if (asked("close")) {
                tap(on_screen(crow().position() + UP * 0.08f));
                run(3.0);
            }
            const Transform beak = crow().animator->beak_tip();
            const float aside =
                degrees(std::acos(dot(beak.basis.z, (crow().viewer() - beak.origin).normalized())));
            if (!file.empty()) {
                if (!pictures_)
                    pictures_.emplace();
                for (int frame = 0; frame < 4; ++frame)
                    pictures_->draw(*tree, pixels_);
                paste(read_screen(width, height), sheet, visit % COLUMNS * width,
                      visit / COLUMNS * height);
            }
            const std::string first = crow().animator->current();
            const Seen seen = stay(60.0 * given_.number("minutes", 8.0f));
            whole.add(seen);
            if (tells_)
                std::printf(
                    "%05.2f %-9s %-18s in the picture %3.0f %%, hidden %3.0f %%, from "
                    "behind %3.0f %%, away %3.0f s; its beak %3.0f deg aside\n",
                    hour, there ? "there" : "NOT THERE", first.c_str(), seen.share(seen.inside),
                    seen.share(seen.hidden), seen.share(seen.backs), seen.longest_s, aside);
        }
        std::printf(
            "%d of %d visits begin with it; after that in the picture %.1f %%, half hidden "
            "%.1f %%, from behind %.1f %% of the time; longest away %.0f s\n",
            met, count * days, whole.share(whole.inside), whole.share(whole.hidden),
            whole.share(whole.backs), whole.longest_s);
        return file.empty() || save_png(sheet, file) ? 0 : 1;
    }

private:
    [[nodiscard]] bool asked(std::string_view word) const {
        return std::ranges::count(given_.names, word) > 0;
    }
    [[nodiscard]] CrowBehavior& crow() const { return *gameplay->behavior; }
    [[nodiscard]] bool in_picture() const {
        const Camera& camera = *SpaceWorld::main(*tree).camera();
        return camera.in_view(crow().position() + UP * 0.05f) &&
               camera.in_view(crow().position() + UP * 0.15f);
    }
    void put(const std::string& id, Vec3 at) {
        Placement& placement = *gameplay->placement;
        const Vec2 uv = placement.surface("desk")->frame(*room).uv_of(at);
        const Json stored =
            Json::object({{"surface_id", "desk"}, {"uv", Json::array({uv.x, uv.y})}});
        placement.begin(id);
        placement.set_candidate(placement.evaluate(Placement::question_for(id, stored)));
        if (!placement.confirm())
            std::fprintf(stderr, "%s does not fit there\n", id.c_str());
    }
    Seen stay(double seconds) {
        Seen seen;
        for (double passed = 0.0; passed < seconds; passed += LOOK_S) {
            run(LOOK_S);
            ++seen.looks;
            const bool inside = in_picture();
            seen.inside += inside;
            seen.away_s = inside ? 0.0 : seen.away_s + LOOK_S;
            seen.longest_s = std::max(seen.longest_s, seen.away_s);
            seen.hidden += !crow().animator->current().starts_with("beanbag_") &&
                           StationResolver(*room, crow()).hidden(crow().position()) > 0.5f;
            const Vec3 way = crow().viewer() - crow().position();
            const float aside = wrap_angle(std::atan2(way.x, way.z) - crow().anchor->rotation().y);
            seen.backs += std::abs(aside) > radians(120.0f);
        }
        return seen;
    }

    const FilmWords& given_;
    const Vec2 pixels_;
    const bool tells_;
    Window window_;
    std::optional<FrameRenderer> pictures_;
};

}  // namespace

int main(int count, char** words) {
    const FilmWords given(count, words);
    const float width = given.number("size", 150.0f);
    const Vec2 pixels{width, std::round(width * given.number("shape", 2.16f))};
    const Vec2 points = pixels * (given.number("points", 390.0f) / std::min(pixels.x, pixels.y));
    Arguments own;
    const OwnFolder folder("crow_visits");
    own.user_dir = folder.path;
    own.window = {static_cast<int>(points.x), static_cast<int>(points.y)};
    set_arguments(own);
    Screen screen = device().screen();
    screen.window = points;
    device().set_screen(screen);
    const auto file = std::ranges::find_if(
        given.names, [](const std::string& word) { return word.ends_with(".png"); });
    Visits visits(given, pixels);
    return visits.all(file == given.names.end() ? "" : *file);
}
