// Plays as somebody who opens the app for the first time, and films it:
//
//     first_minutes [idle] [hasty] [tablet] [minutes=10] [every=10] [from=0] [hour=17] [columns=12]
//                   [size=450] [shape=2.16] [text=1] [sound=FILE.wav] [to=first_minutes.png]
//     first_minutes paces=0.4,1.6,2.4 [blind] [deaths=30]
//
// Somebody `idle` gives the last of all answers and does not stay for a quiet hour. Somebody
// `hasty` leaves the planter before the first harvest, and looks for the way back. `every` is in
// seconds; what was said, done and heard is printed with its time.
//
// With `paces` nothing is filmed: a player taps on each so many seconds, through the whole story,
// and it tells which lines and questions stood for less than a second, and how often the
// view came to rest nearer or farther. Who is `blind` leaves the
// thumb where the answers come up. With `deaths` the app is killed once in each story, each time at
// another moment.

#include <cstdio>

#include "core/game_session.h"
#include "core/privacy_consent.h"
#include "first_minutes/new_player.h"
#include "support/film_room.h"
#include "support/played_room.h"

namespace {

constexpr double MIDNIGHT = 1781020800.0;  // 10 June 2026, eight hours east
constexpr double LONGEST_S = 900.0;
constexpr int SHOWN_AFTER = 2;  // frames: the tin has a stage of its own
constexpr Vec2 PHONE{390.0f, 844.0f};

class Story : PlayedRoom {
public:
    Story(const NewPlayer::Manner& manner, Patience& patience)
        : PlayedRoom({.switches = {"--portrait"},
                      .screen = PHONE,
                      .frame_s = 1.0 / 30,
                      .start_unix = static_cast<std::int64_t>(MIDNIGHT) + 17 * 3600}),
          player_(manner, patience) {
        PrivacyConsent::accept();
        player_.enter(*tree, *room, *gameplay);
    }

    // How long it took; killed on the way when `dies_at_s` is not negative.
    double play(double dies_at_s = -1.0) {
        double now = 0.0;
        for (; now < LONGEST_S && !over(); now += 1.0 / 30) {
            if (dies_at_s >= 0.0 && now >= dies_at_s) {
                dies_at_s = -1.0;
                open_again(End::KILLED);
                player_.enter(*tree, *room, *gameplay);
            }
            player_.live(now);
            run(1.0 / 30);
        }
        return now;
    }

private:
    [[nodiscard]] bool over() const {
        return gameplay->session->view("events").contains("onboarding_done");
    }

    NewPlayer player_;
};

// How many texts nobody could read.
int tell(const Patience& patience, const std::string& who, double took_s) {
    const int lines = patience.lines.short_ones(), questions = patience.questions.short_ones();
    std::printf(
        "%s: %d of %zu lines and %d of %zu questions gone within a second; %d changes of "
        "distance in %.0f s%s:%s\n",
        who.c_str(), lines, patience.lines.texts.size(), questions, patience.questions.texts.size(),
        patience.distances.changes, took_s, took_s < LONGEST_S ? "" : ", AND NOT AT ITS END",
        patience.distances.way.c_str());
    for (const Stood* stood : {&patience.lines, &patience.questions})
        for (const auto& [text, seconds] : stood->texts)
            if (seconds < Stood::SHORT_S)
                std::printf("    %.2f s  %s\n", seconds, text.c_str());
    std::fflush(stdout);
    return lines + questions + (took_s >= LONGEST_S);
}

int measure(const FilmWords& given, NewPlayer::Manner manner) {
    manner.tells = false;
    const OwnFolder folder("first_minutes");  // each story begins by removing the player's own
    Arguments own = arguments();
    own.user_dir = folder.path;
    set_arguments(own);
    const std::string paces = given.text("paces", "");
    const int deaths = static_cast<int>(given.number("deaths", 0));
    int short_ones = 0;
    for (const std::string_view pace : split(paces, ',')) {
        manner.pace_s = std::stod(std::string(pace));
        Patience whole;
        const auto play = [&](double dies_at_s, const std::string& who) {
            Patience patience;
            const double took_s = Story(manner, patience).play(dies_at_s);
            short_ones += tell(patience, who, took_s);
            for (const auto& [text, seconds] : whole.lines.texts)
                if (!patience.lines.texts.contains(text))
                    std::printf("    never  %s\n", text.c_str());
            if (dies_at_s < 0.0)
                whole = patience;
            return took_s;
        };
        const std::string who = format("%.1f s", manner.pace_s);
        const double took_s = play(-1.0, who);
        for (int death = 0; death < deaths; ++death) {
            const double at = took_s * (death + 0.5) / deaths;
            play(at, format("%s, killed at %.0f s", who.c_str(), at));
        }
    }
    return std::min(short_ones, 100);
}

}  // namespace

int main(int count, char** words) {
    const FilmWords given(count, words);
    const auto said = [&](const char* word) { return std::ranges::count(given.names, word) > 0; };
    const NewPlayer::Manner manner{
        .idle = said("idle"), .hasty = said("hasty"), .blind = said("blind")};
    Screen screen = device().screen();
    screen.text_scale = given.number("text", 1);
    if (given.options.contains("paces")) {
        screen.window = PHONE;
        device().set_screen(screen);
        return measure(given, manner);
    }

    const double minutes = given.number("minutes", 10), every = given.number("every", 10),
                 from = given.number("from", 0);
    Clock::start({.by_frames = true,
                  .set_start = true,
                  .start_unix = MIDNIGHT + 3600.0 * given.number("hour", 17),
                  .set_zone = true,
                  .zone_minutes = 480});
    SoundSystem sound(film_sound(given));
    sound.keep_log(true);
    FilmRoom::Options options = phone(given, "first_minutes", 1.0 / 30);
    options.switches.clear();
    if (options.height > options.width)
        options.switches.emplace_back("--portrait");
    options.player = true;
    FilmRoom film(options);
    screen.window = device().screen().window;
    device().set_screen(screen);
    if (said("tablet")) {
        constexpr double TABLET_PT = 820.0;
        const Vec2 units = film.tree.content_size();
        film.tree.root().set_meta("qa_ui_scale",
                                  static_cast<double>(std::min(units.x, units.y)) / TABLET_PT);
        film.tree.resize(units, units);
    }
    film.lay_sheet(static_cast<int>((minutes * 60 - from) / every) + 1,
                   static_cast<int>(given.number("columns", 12)));

    Patience patience;
    NewPlayer player(manner, patience);
    player.enter(film.tree, *film.room, *film.gameplay);
    double next = from;
    std::size_t heard = 0;
    for (int frame = 0; frame <= minutes * 60 * 30; ++frame) {
        const double now = frame / 30.0;
        player.live(now);
        film.run(1);
        for (; heard < sound.log().size(); ++heard)
            std::printf("%6.1f         heard: %s\n", now, sound.log()[heard].name.c_str());
        if (now >= next) {
            film.shoot_app(SHOWN_AFTER);
            frame += SHOWN_AFTER;
            next += every;
        }
    }
    return film.save(given.text("to", "first_minutes.png"));
}
