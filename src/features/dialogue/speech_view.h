#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "features/dialogue/dialogue_runner.h"
#include "platform/base/box.h"

namespace dialogue {

// Where the crow's head is on the screen, in the layout's units. Also of one behind the camera the
// point lies to the side on which it is.
struct HeadPoint {
    Vec2 point;
    bool on_screen = false;
    float face = 0.0f;  // how far down from there its face reaches
};

// So begin the names of drafts with the player's answers in a topic that has not ended yet.
inline std::string typed_in(std::string_view topic) {
    return "talk." + std::string(topic) + ".";
}

// Shows what is said and takes the player's answers. It keeps no talk of its own: the director
// tells it what to show and for how long.
class SpeechView {
public:
    struct Line {
        std::string text;
        bool ambient = false;  // takes no touches, floats by the crow
        double auto_s = 0.0;   // after typing, until `auto_elapsed`; 0 waits for a tap
        bool big = false;
        std::string tone = "say";
        bool small = false;
    };

    virtual ~SpeechView() = default;

    virtual void show_line(const Line& line) = 0;
    virtual void show_choice(const std::vector<Step::Option>& options, bool ambient) = 0;
    virtual void show_input(const Step& step) = 0;
    virtual void show_input_error(const std::string& message) = 0;
    virtual void hide_bubble(bool immediate = false) = 0;
    virtual void set_closable(bool on) = 0;
    virtual void set_hint_text(const std::string& text) = 0;
    [[nodiscard]] virtual bool is_showing() const = 0;
    // What floats by the crow, on the screen; empty while nothing does.
    [[nodiscard]] virtual Rect muttered() const { return {}; }
    // What line and field leave of the screen while the player writes; empty while nobody does.
    [[nodiscard]] virtual Rect beside_writing() const { return {}; }

    Signal<> continue_requested;
    Signal<const std::string&> option_chosen;
    Signal<const std::string&> input_submitted;
    Signal<> input_skipped;
    Signal<> close_requested;
    Signal<> auto_elapsed;
    Signal<Vec2> touched_beside;  // the room, while replies wait; in content units

    double typing_ms_per_char = 48.0;
    double typing_min_s = 0.2, typing_max_s = 4.0;
    double auto_after_tap_s = -1.0;  // what a tap while typing leaves of `auto_s`; below 0: all
    bool paused = false;
    bool reduce_motion = false;
    float lowest = 1.0f;  // share of the screen's height; what it mutters stays above it
    std::function<std::optional<HeadPoint>()> anchor_provider;
};

}  // namespace dialogue
