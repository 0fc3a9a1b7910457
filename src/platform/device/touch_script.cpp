/*
 * Turns a script into timed steps and plays them back as input. `read` takes the text line by
 * line, `read_line` lays each out as one or more steps, and at the end all are sorted by time.
 * `play` goes on from `next_` and turns what is due into events by way of `Fingers`, into notices,
 * or straight into new sizes of the device. Points stay as they were written until they are
 * played, so a percentage follows the viewport of that moment.
 */
#include "platform/device/touch_script.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <type_traits>

#include "platform/base/text.h"
#include "platform/device/device.h"

namespace {

// From going down to coming up, for taps and keys: a tap at 1.0 lifts at 1.08.
constexpr double TAP_S = 0.08;
constexpr double MOVE_S = 1.0 / 120.0;  // as often as a touch screen reports

const std::map<std::string_view, Key> KEYS{
    {"escape", Key::escape},       {"back", Key::back}, {"enter", Key::enter}, {"tab", Key::tab},
    {"backspace", Key::backspace}, {"left", Key::left}, {"right", Key::right}, {"up", Key::up},
    {"down", Key::down},           {"f9", Key::f9},     {"f10", Key::f10}};

const std::map<std::string_view, Notice> NOTICES{{"pause", Notice::paused},
                                                 {"resume", Notice::resumed},
                                                 {"unfocus", Notice::focus_lost},
                                                 {"focus", Notice::focus_gained},
                                                 {"close", Notice::close_request}};

// Takes one word after another off a line.
class Words {
public:
    // Trimmed here and after each word, so `rest_` starts with a word or is empty.
    explicit Words(std::string_view line) : rest_(trim(line)) {}

    std::string_view word() {
        // At the last word nothing is found, and the smaller of the two keeps the cut inside the
        // text. An empty word clears `fine`, which stays cleared, so callers may read on and ask
        // once at the end.
        const std::size_t end = std::min(rest_.find_first_of(" \t"), rest_.size());
        const std::string_view found = rest_.substr(0, end);
        rest_ = trim(rest_.substr(end));
        fine = fine && !found.empty();
        return found;
    }
    template <typename Number>
    Number number() {
        return number_in<Number>(word());
    }
    template <typename Number>
    Number number_in(std::string_view text) {
        double value = 0.0;
        // Below 1e9 the value fits an int, and a whole type refuses 1.5. What is not a number
        // fails the comparison too.
        fine = fine && is_number(text, value) && std::abs(value) < 1e9 &&
               (std::is_floating_point_v<Number> || value == std::floor(value));
        return fine ? static_cast<Number>(value) : Number{};
    }
    [[nodiscard]] std::string_view rest() const { return rest_; }

    bool fine = true;  // until something was missing or no number

private:
    std::string_view rest_;
};

}  // namespace

std::string TouchScript::read(std::string_view text) {
    int number = 0;
    for (std::string_view line : split(text, '\n')) {
        ++number;
        // The rest after `#` is a remark, in a `text` line as well, so a typed text cannot hold
        // that sign.
        line = trim(line.substr(0, line.find('#')));
        if (!line.empty() && !read_line(line))
            return "line " + std::to_string(number) + " cannot be read: " + std::string(line);
    }
    // Stable, because steps often share a moment: a drag's last move must stay ahead of its lift,
    // and lines with equal times keep the order of the file.
    std::ranges::stable_sort(steps_, {}, &Step::at_s);
    return {};
}

bool TouchScript::read_line(std::string_view line) {
    Words words(line);
    const auto coordinate = [&words] {
        std::string_view word = words.word();
        Coordinate c;
        // `50%` is kept as 50 with the mark; on a viewport 800 wide it later gives 400.
        c.percent = word.ends_with('%');
        if (c.percent)
            word.remove_suffix(1);
        c.value = words.number_in<float>(word);
        return c;
    };
    const auto point = [&] {
        Point p;
        // Two statements, since x stands first on the line and must be read first.
        p.x = coordinate();
        p.y = coordinate();
        return p;
    };
    // Takes its own copy, so the caller can change the same step and add it again.
    const auto add = [this](Step step, double at_s, Act act) {
        step.at_s = at_s;
        step.act = act;
        steps_.push_back(std::move(step));
    };

    Step step;
    const double at = words.number<double>();
    const std::string_view what = words.word();
    if (what == "tap") {
        step.from = step.to = point();
        add(step, at, Act::PRESS);
        add(step, at + TAP_S, Act::LIFT);
    } else if (what == "drag") {
        const double lasts = words.number<double>();
        step.from = point();
        step.to = point();
        add(step, at, Act::PRESS);
        // Checked before the loop, because the duration decides how many steps are made: under 600
        // s at 120 a second stays near 72,000. An unreadable number came back as 0 and fails here.
        if (!words.fine || !(lasts > 0.0 && lasts < 600.0))
            return false;
        // A drag of 0.02 s gets moves after 0.0083 and 0.0167 s, at shares of about 0.42 and 0.83.
        for (double passed = MOVE_S; passed < lasts; passed += MOVE_S) {
            step.share = static_cast<float>(passed / lasts);
            add(step, at + passed, Act::MOVE);
        }
        // The loop stops short of the end, and a lift carries no place of its own, so one last
        // move brings the finger exactly to its goal.
        step.share = 1.0f;
        add(step, at + lasts, Act::MOVE);
        add(step, at + lasts, Act::LIFT);
    } else if (what == "press" || what == "move") {
        step.finger = words.number<int>();
        step.from = step.to = point();
        add(step, at, what == "press" ? Act::PRESS : Act::MOVE);
    } else if (what == "lift" || what == "cancel") {
        step.finger = words.number<int>();
        add(step, at, what == "lift" ? Act::LIFT : Act::CANCEL);
    } else if (what == "wheel") {
        step.from = step.to = point();
        step.notches = words.number<float>();
        add(step, at, Act::WHEEL);
    } else if (what == "key") {
        const auto key = KEYS.find(words.word());
        if (key == KEYS.end())
            return false;
        step.key = key->second;
        step.pressed = true;
        add(step, at, Act::KEY);
        step.pressed = false;
        add(step, at + TAP_S, Act::KEY);
    } else if (what == "text") {
        // The remainder counts as it stands, spaces between words included. It is not taken off
        // the line, so the check for leftovers at the end would refuse it; hence the return of its
        // own.
        step.text = words.rest();
        add(step, at, Act::TEXT);
        return words.fine && !step.text.empty();
    } else if (what == "turn") {
        add(step, at, Act::TURN);
    } else if (what == "resize") {
        // Values in braces are read from left to right, so the width comes first.
        step.size = {words.number<float>(), words.number<float>()};
        if (!(step.size.x >= 1.0f && step.size.y >= 1.0f))
            return false;
        add(step, at, Act::RESIZE);
    } else if (const auto notice = NOTICES.find(what); notice != NOTICES.end()) {
        step.notice = notice->second;
        add(step, at, Act::NOTICE);
    } else {
        return false;
    }
    // One question for all branches that got here: was a word missing or no number, or is
    // something left over?
    return words.fine && words.rest().empty();
}

void TouchScript::play(double time_s, Vec2 viewport, std::vector<InputEvent>& input,
                       std::vector<Notice>& notices) {
    // `next_` outlasts the call, so a step is played once, and a late frame catches up on several
    // in order. `continue` still moves it on.
    for (; next_ < steps_.size() && steps_[next_].at_s <= time_s; ++next_) {
        const Step& step = steps_[next_];
        const Vec2 from = step.from.in(viewport), to = step.to.in(viewport);
        // From 100 to 300 at a share of 0.5 gives 200. Where both ends are the same point the
        // share does not matter.
        const Vec2 position = from + (to - from) * step.share;
        InputEvent event;
        event.position = position;
        switch (step.act) {
            case Act::PRESS:
                // The step's own time, not that of the frame: how long a tap took must not depend
                // on how often frames come.
                event = fingers_.press(step.finger, position, step.at_s);
                break;
            case Act::MOVE:
                event = fingers_.move(step.finger, position, step.at_s);
                break;
            case Act::LIFT:
            case Act::CANCEL:
                event = fingers_.lift(step.finger, step.at_s, step.act == Act::CANCEL);
                break;
            case Act::WHEEL:
                event.kind = InputEvent::Kind::wheel;
                event.relative = {0.0f, step.notches};
                break;
            case Act::KEY:
                event.kind = InputEvent::Kind::key;
                event.key = step.key;
                event.pressed = step.pressed;
                break;
            case Act::TEXT:
                event.kind = InputEvent::Kind::text;
                event.text = step.text;
                break;
            case Act::TURN: {
                // Both sizes are read before either is set, so that setting the window's cannot
                // disturb the second swap.
                const Vec2 window = device().screen().window, content = device().screen().content;
                device().set_window_size({window.y, window.x});
                device().set_content_size({content.y, content.x});
                continue;
            }
            case Act::RESIZE:
                device().set_window_size(step.size);
                continue;
            case Act::NOTICE:
                notices.push_back(step.notice);
                continue;
        }
        // A negative index marks an event that is not to be passed on; the window's `take` holds
        // to the same rule.
        if (event.index >= 0)
            input.push_back(event);
    }
}
