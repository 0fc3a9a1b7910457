/*
 * Holds the table of the game's own switches and answers two questions from it: what --help
 * prints, and whether a given word is a switch at all. Both functions read the same table, so a
 * new entry is listed and accepted at once. The platform's switches come from switch_names() and
 * serve here only as further suggestions for a mistyped word.
 */
#include "app/game_switches.h"

#include <algorithm>
#include <numeric>
#include <utility>
#include <vector>

#include "platform/base/text.h"

namespace {

// A name that ends in '=' takes a value. An empty `does` prints the name alone.
struct GameSwitch {
    std::string_view name, does;
};

// The help keeps this order, and it carries meaning: a text that begins with "..." continues the
// entry above it, and the entries without text belong to --no-grass. Do not sort them.
constexpr GameSwitch ALL[]{
    {"--portrait", "a window the size of a phone"},
    {"--tablet", "... or of a tablet"},
    {"--low", "as on a weak phone"},
    {"--scene=", "another scene than scenes/boot, such as scenes/tea_play"},
    {"--view=", "the view to begin with: room, lamp, cup ..."},
    {"--pan-left", "begins with the gaze at one side"},
    {"--pan-right", "... or at the other"},
    {"--clock=", "the room's time, which then stands still: 7:30"},
    {"--weather=", "Sunny, Rain ... whatever the clock says"},
    {"--heavy-rain", "when it rains, it pours"},
    {"--rain-heavy", "... also on the panes"},
    {"--sun-hour=", "the sun of another hour"},
    {"--graphic=", "the outside with so much of its brush strokes"},
    {"--fog", "breath on the window, for a finger"},
    {"--fog-auto", "... as the weather has it"},
    {"--curtain=", "curtains of this style"},
    {"--lens=", "begins with this photographic look"},
    {"--mood", "... or its light"},
    {"--wonder", "a crowd of sparkles wakes small marvels outside; =1: without one"},
    {"--boost=", "the pot has been watered for so many more peanuts"},
    {"--watch", "the crow sits down at the window, and the player beside it"},
    {"--companion-speed=", "quiet hours pass so many times faster"},
    {"--player", "the player's own profile, from now on"},
    {"--demo", "a profile to show things with, from now on"},
    {"--dev-tools", "the developers' panel also in a release build"},
    {"--economy", "what is sold has its price, also for tools"},
    {"--no-unlock", "... also for developers"},
    {"--no-showcase", "nothing is set out to be looked at"},
    {"--no-grass", "leaves it out, as do the next"},
    {"--freeze-wind", ""},
    {"--no-back-portal", ""},
    {"--no-flare", ""},
    {"--no-warm-glow", ""},
    {"--no-weather-doll", ""},
    {"--no-weather-ui", ""},
    {"--no-toy-look", ""},
    {"--qa", "a picture of one view with its report, in a profile of its own"},
    {"--qa-dir=", "... where both go"},
    {"--qa-landscape", "... of a phone that lies"},
    {"--qa-checks", "... and tries views, gestures, light and placing first"},
    {"--qa-no-cups", "... in a room whose cups stand where the player has them"},
    {"--gameplay-qa", "with --qa: the game plays itself"},
    {"--gameplay-resume", "... and finds all of it after a restart"},
    {"--native-picker-qa", "... with the phone's own choice of photos"},
    {"--recover-selected-photo", "keeps the photos that somebody chose in such a run"},
    {"--lookdev", "one room in many looks"},
    {"--lookdev-request=", "... as this file asks"},
    {"--show-places=", "colours where this thing may stand"},
    {"--show-redrawn", "frames what is drawn again"},
    {"--redraw-all", "draws everything each time"},
    {"--half-colors", "reckons colours as phones do"},
    {"--without=", "leaves out rules of redrawing: beats,outline"},
    {"--count-pictures", "tells at the end how much was drawn, and for what"},
    {"--count-only", "... without drawing it"},
    {"--compare-pictures", "draws twice, what changed and then all of it; =20: from second 20 on"},
    {"--compare-every=", "... each so many pictures"},
    {"--differences-to=", "... and saves there those that differ"},
    {"--note-first-uses=", "adds to this list what programs are drawn with"},
    {"--footprint-cache", "keeps the outlines of things, as players' builds do"},
    {"--capture-preview", "saves the picture of a preview scene"},
};

// "--clock=7:30" gives "--clock". Without a '=' find() returns npos, and substr() then keeps the
// whole word.
std::string_view bare(std::string_view word) {
    return word.substr(0, word.find('='));
}

// How many letters have to change, come or go.
std::size_t typing_errors(std::string_view wrong, std::string_view right) {
    // row[j] is the number of changes that turn the letters of `wrong` read so far into the first
    // j letters of `right`. It starts with none read, where j letters have to be added. Two
    // swapped letters count as two: "--fgo" is 2 away from "--fog".
    std::vector<std::size_t> row(right.size() + 1);
    std::iota(row.begin(), row.end(), std::size_t{0});
    for (std::size_t i = 1; i <= wrong.size(); ++i) {
        // `before` keeps the value diagonally above, which the single row would otherwise have
        // overwritten.
        std::size_t before = std::exchange(row[0], i);
        for (std::size_t j = 1; j <= right.size(); ++j) {
            const std::size_t same = before + (wrong[i - 1] != right[j - 1]);
            before = row[j];
            // The cheapest of three: keep or replace the letter, drop one from `wrong`, or add one
            // from `right`.
            row[j] = std::min({same, row[j] + 1, row[j - 1] + 1});
        }
    }
    return row.back();
}

}  // namespace

std::string game_switches_help() {
    constexpr std::size_t COLUMN = 27;
    std::string text;
    for (const GameSwitch& known : ALL) {
        std::string line = "  " + std::string(known.name);
        // Texts begin at column 27: "  --fog" has 7 letters and gets 20 spaces. A name too long
        // for the column still gets one space.
        if (!known.does.empty())
            line.append(COLUMN - std::min(COLUMN - 1, line.size()), ' ').append(known.does);
        text += line + "\n";
    }
    return text;
}

// Stops at the first word that is not known and returns the message for it; empty means that all
// words passed.
std::string unknown_switch(const Arguments& given) {
    bool may_be_value = false;  // "--weather snow"
    for (const std::string& word : given.user) {
        const std::string_view name = bare(word);
        // Both sides are cut at the '=', so a value that is missing or not wanted goes unnoticed
        // here: "--fog=1" passes as "--fog".
        const bool known =
            std::ranges::count(ALL, name, [](const GameSwitch& one) { return bare(one.name); }) > 0;
        // A word without a dash passes only directly after a known switch that had no '='. In
        // "--weather snow rain" the second value is refused.
        if (!known && !(may_be_value && !word.starts_with("-"))) {
            std::string_view nearest;
            std::size_t errors = 4;  // more are no slip of the finger
            const auto compare = [&](std::string_view other) {
                // Strictly fewer errors are needed, so at most 3 count as a slip, and the first of
                // equals stays. The game's switches are compared first and win a tie with the
                // platform's.
                if (const std::size_t now = typing_errors(name, other); now < errors) {
                    errors = now;
                    nearest = other;
                }
            };
            for (const GameSwitch& one : ALL)
                compare(bare(one.name));
            // Kept in a variable, because `nearest` may point into these strings until the message
            // is built.
            const std::vector<std::string> platform = switch_names();
            std::ranges::for_each(platform, compare);
            return "there is no switch " + std::string(name) +
                   (nearest.empty() ? "; --help lists them"
                                    : "; is it " + std::string(nearest) + "?");
        }
        // A value is not itself a known switch, so this turns false again after it.
        may_be_value = known && word.find('=') == std::string::npos;
    }
    return {};
}
