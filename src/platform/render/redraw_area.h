#pragma once

#include <cstdint>
#include <vector>

#include "platform/base/box.h"

// Where a box lies in a view: what is on the screen is between -1 and 1 on each axis. Empty when it
// is behind the eye.
Box seen_in(const Mat4& view, const Box& box);

// Which pixels must be drawn again. They are noted in square tiles, then covered by a few
// rectangles.
class RedrawArea {
public:
    struct Part {  // from the lower left, the far edges excluded
        int left = 0, low = 0, right = 0, high = 0;

        [[nodiscard]] int width() const { return right - left; }
        [[nodiscard]] int height() const { return high - low; }
        [[nodiscard]] long pixels() const { return long{width()} * height(); }
        [[nodiscard]] Part grown(int by) const {
            return {left - by, low - by, right + by, high + by};
        }
        [[nodiscard]] Part merged(const Part& with) const {
            return {std::min(left, with.left), std::min(low, with.low), std::max(right, with.right),
                    std::max(high, with.high)};
        }
    };

    void begin(int width, int height);  // with nothing to draw
    void add(const Box& seen);          // as `seen_in` tells
    struct Hole {
        Box seen;
        Part tiles;
    };
    [[nodiscard]] Hole hole(const Box& seen) const { return {seen, tiles_of(seen)}; }
    void add(const Box& seen, const std::vector<Hole>& through);  // only what shows there
    void add(const Part& pixels);  // at least one, within the picture
    void add_all() { all_ = true; }
    void settle();  // all is known: makes the parts

    [[nodiscard]] bool all() const { return all_; }
    [[nodiscard]] bool empty() const { return !all_ && !marked_; }
    [[nodiscard]] bool has(const Box& seen) const;  // some of it
    [[nodiscard]] const std::vector<Part>& parts() const { return parts_; }
    [[nodiscard]] Part round() const;  // all of them; there is at least one
    [[nodiscard]] long pixels() const;
    [[nodiscard]] const Part& whole() const { return whole_; }

private:
    [[nodiscard]] Part tiles_of(const Box& seen) const;
    template <typename Use>  // (word of `tiles_`, its bits that lie there)
    void each_word(const Part& tiles, const Use& use) const;
    // The first tile from `x` on that is marked, or is not.
    [[nodiscard]] int next(int x, int y, bool marked) const;
    void find_runs();
    void join();

    Part whole_;
    int across_ = 0, up_ = 0;           // tiles
    int words_ = 0;                     // in a row
    std::vector<std::uint64_t> tiles_;  // a bit each
    std::vector<Part> parts_;
    bool all_ = false, marked_ = false;
};
