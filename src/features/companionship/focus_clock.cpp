/*
 * Adds up the seconds it is given and divides them into segments and rests. The total grows during
 * rests too, while the segment's time stands still there and returns to 0 when the rest ends.
 */
#include "features/companionship/focus_clock.h"

#include <algorithm>
#include <cmath>

void FocusClock::begin(const FocusPlan& plan) {
    *this = {};
    was_count_up_ = plan.count_up;
}

FocusClock::Event FocusClock::advance(double seconds, const FocusPlan& plan) {
    elapsed_s_ += seconds;
    if (plan.count_up != was_count_up_) {
        was_count_up_ = plan.count_up;
        // A rest under way is dropped. When the turn is to counting down, the seconds of this call
        // already belong to the new segment.
        segment_s_ = 0.0;
        resting_ = false;
    }
    if (plan.count_up)
        return Event::NONE;
    if (resting_) {
        if ((rest_left_s_ -= seconds) > 0.0)
            return Event::NONE;
        resting_ = false;
        segment_s_ = 0.0;
        return Event::REST_DONE;
    }
    if ((segment_s_ += seconds) < plan.segment_s)
        return Event::NONE;
    // One step ends at most one segment, and the excess is lost: 1499.5 s plus 1 s ends a segment
    // of 1500 s, and the next begins at 0, not at 0.5.
    ++segments_done_;
    resting_ = plan.rest_s > 0.0;
    rest_left_s_ = plan.rest_s;
    if (!resting_)
        segment_s_ = 0.0;
    return Event::SEGMENT_DONE;
}

double FocusClock::segment_left_s(const FocusPlan& plan) const {
    return std::max(0.0, plan.segment_s - segment_s_);
}

Json FocusClock::to_json() const {
    return Json::object({{"elapsed_s", elapsed_s_},
                         {"segment_s", segment_s_},
                         {"rest_left_s", rest_left_s()},
                         {"segments_done", segments_done_},
                         {"count_up", was_count_up_}});
}

bool FocusClock::restore(const Json& json) {
    const auto seconds = [&](const char* key) { return json[key].to_real(NAN); };
    const double elapsed = seconds("elapsed_s"), segment = seconds("segment_s"),
                 rest = seconds("rest_left_s");
    // A number that cannot be read arrives as NAN and fails these tests. Nothing is assigned
    // before they pass, so a refused save leaves the clock as it was.
    if (!std::isfinite(elapsed) || !(segment >= 0.0 && segment <= elapsed) ||
        !(rest >= 0.0 && std::isfinite(rest)))
        return false;
    elapsed_s_ = elapsed;
    segment_s_ = segment;
    rest_left_s_ = rest;
    resting_ = rest > 0.0;
    segments_done_ = std::max(0, static_cast<int>(json["segments_done"].to_int()));
    was_count_up_ = json["count_up"].to_bool(true);
    return true;
}
