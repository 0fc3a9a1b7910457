/*
 * Turns the words of a command line into the fields of an Arguments, guided by one table of
 * switches. read_arguments() cuts each word at its first '=', looks the front part up in the table
 * and lets the entry's reader check and store the rest. Words that the table does not know go to
 * `user` as they are, where has(), has_beginning() and value() search them later. The list of
 * names and the help text come from the same table, so a new entry there shows up in both. One
 * static Arguments holds the result that set_arguments() hands in.
 */
#include "platform/device/arguments.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <map>
#include <type_traits>
#include <utility>

#include "platform/base/text.h"
#include "platform/device/clock.h"

namespace {

// The text is read as a double and then narrowed, so one function serves whole and broken numbers:
// "2.5" is refused for an int and taken for a float. Both limits are allowed values. `to` changes
// only on success.
template <typename Number>
bool read_between(std::string_view text, Number low, Number high, Number& to) {
    double number = 0.0;
    if (!is_number(text, number) || number < low || number > high ||
        (std::is_integral_v<Number> && number != std::floor(number)))
        return false;
    to = static_cast<Number>(number);
    return true;
}

// "900x1950" is cut at index 3 into 900 and 1950. Both go into a local first, so a bad height does
// not leave a half-read size in `to`.
bool read_size(std::string_view text, std::optional<Arguments::Size>& to) {
    const std::size_t cross = text.find('x');
    Arguments::Size size;
    if (cross == std::string_view::npos ||
        !read_between(text.substr(0, cross), 16, 16384, size.width) ||
        !read_between(text.substr(cross + 1), 16, 16384, size.height))
        return false;
    to = size;
    return true;
}

// Takes exactly the form 2026-05-31T18:30. The length is tested first, because the fixed positions
// after it may only be read in a text of 16 characters.
bool read_time(std::string_view text, std::optional<double>& to) {
    DateTime t;
    if (text.size() != 16 || text[4] != '-' || text[7] != '-' || text[10] != 'T' || text[13] != ':')
        return false;
    if (!read_between(text.substr(0, 4), 1970, 9999, t.year) ||
        !read_between(text.substr(5, 2), 1, 12, t.month) ||
        !read_between(text.substr(8, 2), 1, 31, t.day) ||
        !read_between(text.substr(11, 2), 0, 23, t.hour) ||
        !read_between(text.substr(14, 2), 0, 59, t.minute))
        return false;
    // A day of 31 passes the range check in every month, so the date goes to Unix time and back:
    // 31 February 2026 comes back as 3 March, and 3 is not 31. The offset is 0 both ways, which
    // leaves the result in local time.
    const double unix = unix_time_of(t, 0);
    if (date_time(unix, 0).day != t.day)  // 31 February
        return false;
    to = unix;
    return true;
}

// `wants` decides how a switch is treated: with null, a value is an error; otherwise it needs one
// after '='.
struct Switch {
    const char* does;
    const char* wants;  // what its value looks like; nothing when it takes none
    // False means that the value was refused; the message is then built from `wants`.
    std::function<bool(std::string_view, Arguments&)> read;
};

// std::less<> lets find() take a string_view without building a string. The map is sorted, so
// names and help come out in alphabetical order, whatever the order here.
const std::map<std::string, Switch, std::less<>>& switches() {
    // Makes the reader for a text field. An empty value counts as refused, so "--user-dir=" ends
    // in an error.
    const auto text = [](std::string Arguments::* field) {
        return [field](std::string_view value, Arguments& a) {
            a.*field = value;
            return !value.empty();
        };
    };
    const auto flag = [](bool Arguments::* field) {
        // An assignment, not a comparison: its result is the true that a reader has to return.
        return [field](std::string_view, Arguments& a) { return a.*field = true; };
    };
    static const std::map<std::string, Switch, std::less<>> all{
        {"--headless",
         {"no window and no GPU, as fast as the machine can", nullptr, flag(&Arguments::headless)}},
        {"--offscreen",
         {"draws real pictures without a display", nullptr, flag(&Arguments::offscreen)}},
        {"--tool-run",
         {"a tool is at work: nobody is asked for anything", nullptr, flag(&Arguments::tool_run)}},
        {"--released",
         {"as players get it, without what developers have", nullptr, flag(&Arguments::released)}},
        {"--user-dir", {"where the player's data lies", "a folder", text(&Arguments::user_dir)}},
        {"--frames-to", {"saves pictures there", "a folder", text(&Arguments::frames_to)}},
        {"--touches", {"plays a file of touches", "a file", text(&Arguments::touches)}},
        {"--sound-to",
         {"writes what a player would hear as a WAV file", "a file", text(&Arguments::sound_to)}},
        {"--sound-log", {"writes a line for each sound", "a file", text(&Arguments::sound_log)}},
        {"--window",
         {"the window's size in pixels", "a size like 900x1950",
          [](std::string_view value, Arguments& a) { return read_size(value, a.window); }}},
        {"--content",
         {"the least room that the layout gets, in its own units", "a size like 900x1950",
          [](std::string_view value, Arguments& a) { return read_size(value, a.content); }}},
        {"--scale",
         {"pixels that make a point on a screen that nobody sees", "pixels a point, 1 to 4",
          [](std::string_view value, Arguments& a) { return read_between(value, 1, 4, a.scale); }}},
        {"--text-scale",
         {"how much larger the system writes on a screen that nobody sees", "a number, 1 to 3",
          [](std::string_view value, Arguments& a) {
              // The limits are written as floats because Number is deduced from them and from the
              // field, and all three must agree.
              return read_between(value, 1.0f, 3.0f, a.text_scale);
          }}},
        {"--fixed-fps",
         {"every frame lasts exactly so long", "frames per second, 1 to 1000",
          [](std::string_view value, Arguments& a) {
              // 0 is out of range here, since in the field it stands for real time.
              return read_between(value, 1, 1000, a.fixed_fps);
          }}},
        {"--every",
         {"saves only every so many pictures", "a number of frames",
          [](std::string_view value, Arguments& a) {
              return read_between(value, 1, 1'000'000, a.every);
          }}},
        {"--start-time",
         {"when the app believes to start", "a local time like 2026-05-31T18:30",
          [](std::string_view value, Arguments& a) { return read_time(value, a.start_time); }}},
        {"--zone",
         {"its time zone", "minutes east of UTC, -840 to 840",
          [](std::string_view value, Arguments& a) {
              // The field is an optional, which read_between() cannot fill, so the number takes a
              // detour through an int.
              int minutes = 0;
              if (!read_between(value, -840, 840, minutes))
                  return false;
              a.zone_minutes = minutes;
              return true;
          }}},
        {"--quit-after",
         {"ends the run after so much time of its own", "seconds",
          [](std::string_view value, Arguments& a) {
              // Starts above 0, because 0 in the field means that the run never ends by itself.
              return read_between(value, 0.001, 1e9, a.quit_after_s);
          }}},
    };
    return all;
}

Arguments& current() {
    static Arguments arguments;
    return arguments;
}

}  // namespace

// Compares whole words: "--low" is not found in "--low=1".
bool Arguments::has(std::string_view user_switch) const {
    for (const std::string& word : user) {
        if (word == user_switch)
            return true;
    }
    return false;
}

bool Arguments::has_beginning(std::string_view start) const {
    for (const std::string& word : user) {
        if (word.starts_with(start))
            return true;
    }
    return false;
}

// Runs through all words without stopping, so a later setting replaces an earlier one. A switch
// without a usable value leaves the earlier one in place.
std::optional<std::string> Arguments::value(std::string_view user_switch) const {
    std::optional<std::string> found;
    for (std::size_t i = 0; i < user.size(); ++i) {
        const std::string& word = user[i];
        if (!word.starts_with(user_switch))
            continue;
        // In "--weather=snow" the character at index 9 is '=', and the value begins at 10. A
        // longer name such as "--weathers=1" has an 's' there and matches neither branch.
        // "--weather=" gives an empty text, which differs from nothing.
        if (word.size() > user_switch.size() && word[user_switch.size()] == '=')
            found = word.substr(user_switch.size() + 1);
        else if (word == user_switch && i + 1 < user.size() && !user[i + 1].starts_with("--"))
            found = user[i + 1];
    }
    return found;
}

// Stops at the first error, and what was read before it stays in `into`. Fields without a switch
// in `words` keep the values they came with.
std::string read_arguments(const std::vector<std::string>& words, Arguments& into) {
    for (const std::string& word : words) {
        const std::string_view given(word);
        // Only the first '=' separates, so a path may contain more of them. Without one, substr()
        // gets npos and yields the whole word.
        const std::size_t equals = given.find('=');
        const bool valued = equals != std::string_view::npos;
        const auto found = switches().find(given.substr(0, equals));
        if (found == switches().end()) {
            // Not an error: a mistyped platform switch lands here too.
            into.user.push_back(word);
            continue;
        }
        const auto& [name, known] = *found;
        if (!known.wants && valued)
            return name + " takes no value";
        const std::string_view value = valued ? given.substr(equals + 1) : std::string_view();
        // A missing value is caught before the reader runs. These switches have no form with a
        // space: "--window 900x1950" fails at "--window".
        if (known.wants && (!valued || !known.read(value, into)))
            return name + "= wants " + known.wants +
                   (valued ? ", not \"" + std::string(value) + "\"" : "");
        if (!known.wants)
            known.read(value, into);
    }
    // Tested after the loop, since the switches may come in either order.
    if (into.headless && (into.offscreen || !into.frames_to.empty()))
        return "--headless draws nothing: leave out --offscreen and --frames-to";
    return {};
}

std::vector<std::string> switch_names() {
    std::vector<std::string> names;
    for (const auto& [name, known] : switches())
        names.push_back(name);
    return names;
}

std::string switches_help() {
    constexpr std::size_t COLUMN = 16;
    std::string text;
    for (const auto& [name, known] : switches()) {
        text += "  " + name + (known.wants ? "=" : "");
        // "--zone=" has 7 characters and gets 9 blanks. The min() keeps the subtraction from
        // wrapping below zero and leaves at least one blank after a long name.
        text.append(COLUMN - std::min(COLUMN - 1, name.size() + (known.wants ? 1 : 0)), ' ');
        text += known.does;
        if (known.wants)
            text += std::string("; wants ") + known.wants;
        text += "\n";
    }
    return text;
}

const Arguments& arguments() {
    return current();
}

// Replaces the contents in place, so a reference from arguments() stays valid and shows the new
// values.
void set_arguments(Arguments arguments) {
    current() = std::move(arguments);
}
