#pragma once

#include "platform/base/json.h"

// How the player wants the time of a session counted.
struct FocusPlan {
    bool count_up = true;  // without segments and rests
    double segment_s = 25 * 60;
    double rest_s = 5 * 60;  // 0: the next segment follows at once
};

// The time of one session. It counts what it is given and knows no clock of the day, so midnight,
// another zone or a clock that was set do not concern it.
class FocusClock {
public:
    enum class Event { NONE, SEGMENT_DONE, REST_DONE };

    void begin(const FocusPlan& plan);
    // The plan may be another one each time. Turning to counting up or down begins the segment
    // anew.
    Event advance(double seconds, const FocusPlan& plan);

    [[nodiscard]] double elapsed_s() const { return elapsed_s_; }
    [[nodiscard]] double minutes() const { return elapsed_s_ / 60.0; }
    [[nodiscard]] bool resting() const { return resting_; }
    [[nodiscard]] double rest_left_s() const { return resting_ ? rest_left_s_ : 0.0; }
    [[nodiscard]] double segment_left_s(const FocusPlan& plan) const;
    [[nodiscard]] int segments_done() const { return segments_done_; }

    void skip(double seconds) { elapsed_s_ += seconds; }  // for developers

    [[nodiscard]] Json to_json() const;
    // False when that is no time that a session could have.
    bool restore(const Json& json);

private:
    double elapsed_s_ = 0.0;
    double segment_s_ = 0.0;  // of the segment that runs
    double rest_left_s_ = 0.0;
    bool resting_ = false;
    int segments_done_ = 0;
    bool was_count_up_ = true;
};
