#pragma once

#include <algorithm>

// How long the view stays with what is new: until the crow has had its word about it, or a little
// while when it has none.
class WordOfNew {
public:
    void expect(double within_s) { left_s_ = within_s; }
    void drop() { left_s_ = 0.0; }
    [[nodiscard]] bool expected() const { return left_s_ > 0.0; }

    // True once it is over.
    bool over(double dt, bool speaks) {
        constexpr double RINGS_OUT_S = 0.8;
        left_s_ = speaks ? std::max(left_s_, RINGS_OUT_S) : left_s_ - dt;
        return left_s_ <= 0.0;
    }

private:
    double left_s_ = 0.0;
};
