#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/device/fingers.h"
#include "platform/tree/node.h"

// Plays a text file of touches, keys and notices as a player would make them.
// docs/running.md describes the file.
class TouchScript {
public:
    // Empty, or what is wrong, with its line.
    [[nodiscard]] std::string read(std::string_view text);

    // Everything that is due by `time_s`, in order.
    void play(double time_s, Vec2 viewport, std::vector<InputEvent>& input,
              std::vector<Notice>& notices);

    [[nodiscard]] double length_s() const { return steps_.empty() ? 0.0 : steps_.back().at_s; }

private:
    enum class Act { PRESS, MOVE, LIFT, CANCEL, WHEEL, KEY, TEXT, TURN, RESIZE, NOTICE };
    struct Coordinate {
        float value = 0.0f;
        bool percent = false;  // of the screen
        [[nodiscard]] float in(float whole) const {
            return percent ? value * 0.01f * whole : value;
        }
    };
    struct Point {
        Coordinate x, y;
        [[nodiscard]] Vec2 in(Vec2 viewport) const { return {x.in(viewport.x), y.in(viewport.y)}; }
    };
    struct Step {
        double at_s = 0.0;
        Act act = Act::PRESS;
        int finger = 0;
        Point from, to;  // a move stands `share` of the way between them
        float share = 0.0f;
        float notches = 0.0f;
        Key key = Key::none;
        bool pressed = false;
        std::string text;
        Vec2 size;  // pixels
        Notice notice = Notice::paused;
    };
    bool read_line(std::string_view line);

    std::vector<Step> steps_;
    std::size_t next_ = 0;
    Fingers fingers_;
};
