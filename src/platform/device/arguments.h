#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

// The command line in two lists: the platform's own switches, read into fields, and everything
// else, which is the game's. docs/running.md explains each switch to its users.
struct Arguments {
    struct Size {
        int width = 0, height = 0;
    };

    bool headless = false;   // no window, no GPU
    bool offscreen = false;  // real pictures without a display server
    bool tool_run = false;   // a tool at work, no player
    bool released = false;   // as players get it, whatever build this is
    std::string user_dir;
    std::optional<Size> window;        // pixels
    std::optional<Size> content;       // logical size, when it differs from the window's
    int scale = 1;                     // pixels a point, of a screen that nobody sees
    float text_scale = 1.0f;           // how much larger the system writes there
    int fixed_fps = 0;                 // 0: real time
    std::optional<double> start_time;  // Unix time with the zone's offset still in it: local time
    std::optional<int> zone_minutes;   // east of UTC
    std::string frames_to;             // a folder for PNG files
    int every = 1;                     // each how many frames one is saved
    std::string sound_to;              // a WAV file of all that sounds
    std::string sound_log;             // a file with a line for each sound
    std::string touches;               // a file of touches to replay
    double quit_after_s = 0.0;         // 0: never

    std::vector<std::string> user;  // the game's own, as they were given

    // `--low`
    [[nodiscard]] bool has(std::string_view user_switch) const;
    // `--lookdev`, `--lookdev-request=x`
    [[nodiscard]] bool has_beginning(std::string_view start) const;
    // What `--weather` was set to, by `--weather=snow` or `--weather snow`; the last one holds.
    [[nodiscard]] std::optional<std::string> value(std::string_view user_switch) const;
};

// Returns what is wrong with them in one line, or nothing.
[[nodiscard]] std::string read_arguments(const std::vector<std::string>& words, Arguments& into);

[[nodiscard]] std::vector<std::string> switch_names();  // of the platform's own
// A line for each of them.
[[nodiscard]] std::string switches_help();

// Those of this run. Set once, before anything reads them; a test may set its own.
[[nodiscard]] const Arguments& arguments();
void set_arguments(Arguments arguments);
