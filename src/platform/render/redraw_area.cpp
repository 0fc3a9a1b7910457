/*
 * Works out which rectangles of the picture have to be drawn again. `seen_in` projects a box in
 * space onto the screen, the `add` methods mark the tiles it touches in a grid of bits, and
 * `settle` turns the marks into a few rectangles of pixels, or the whole picture when they would
 * cover too much. `begin` has to come first, as it sizes and clears the grid; `round` and `pixels`
 * speak of what the last `settle` left. `has` looks at the tiles themselves, so it also answers
 * before that.
 */
#include "platform/render/redraw_area.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <limits>

#include "platform/render/four.h"

namespace {

constexpr int TILE = 16;  // pixels; GPUs that draw in tiles touch whole ones anyway
constexpr int BITS = 64;
constexpr std::size_t MOST = 12;  // each part is cleared and kept by itself
// A part draws all that reaches into it, however small it is: as much work as this share of all
// pixels.
constexpr long SHARE = 300;
constexpr long ALL_TENTHS = 8;  // more than so much of the picture is drawn in one go

// Of a word that begins at tile `first`: the bits from `left` on and before `right`.
std::uint64_t bits_between(int left, int right, int first) {
    // With `first` 64, the tiles 70 to 130 give bits 6 to 63. A full word is handled apart,
    // because shifting 64 bits by 64 is undefined.
    const auto before = [first](int end) {
        const int bits = std::clamp(end - first, 0, BITS);
        return bits == BITS ? ~std::uint64_t{0} : (std::uint64_t{1} << bits) - 1;
    };
    return before(right) & ~before(left);
}

}  // namespace

// The result is in screen coordinates from -1 to 1, and empty when nothing lies before the eye.
Box seen_in(const Mat4& view, const Box& box) {
    constexpr float NEAR = 0.01f;  // metres before the eye
    constexpr int AWAY = 3;
    if (box.empty())
        return {};
    const FourColumns eye(view);
    const Vec3 size = box.max - box.min;
    const Four x = eye.x * size.x, y = eye.y * size.y, z = eye.z * size.z, none{};
    // Each corner is `first` plus some of x, y and z. Adding up only the negative or only the
    // positive shares gives the extremes without visiting eight corners.
    const Four first = eye * box.min, nearest = least(x, none) + least(y, none) + least(z, none);
    const Four farthest = most(x, none) + most(y, none) + most(z, none);
    if (nearest[AWAY] == 0.0f && farthest[AWAY] == 0.0f) {  // equally far, or as the sun sees it
        if (first[AWAY] < NEAR)
            return {};
        return box_between((first + nearest) / first[AWAY], (first + farthest) / first[AWAY]);
    }

    // Bit 0 of a corner's index stands for x, bit 1 for y, bit 2 for z. Flipping one bit therefore
    // leads along an edge, which the loop below relies on.
    std::array<Four, 8> corners{first, first + x, first + y, first + x + y};
    for (std::size_t i = 0; i < 4; ++i)
        corners[i + 4] = corners[i] + z;
    if (first[AWAY] + nearest[AWAY] >= NEAR) {
        Four low = first / first[AWAY], high = low;
        for (const Four& corner : corners) {
            const Four at = corner / corner[AWAY];
            low = least(low, at), high = most(high, at);
        }
        return box_between(low, high);
    }
    // Dividing by a distance of zero or less would throw a corner to the wrong side, so only
    // corners before the eye count, along with the points where edges cross the near distance.
    Box seen;
    for (std::size_t i = 0; i < 8; ++i) {
        const Four p = corners[i];
        if (p[AWAY] < NEAR)
            continue;
        const Four at = p / p[AWAY];
        seen.add(box_between(at, at));
        // An edge that passes the eye is seen up to there.
        for (const std::size_t bit : {1u, 2u, 4u}) {
            const Four q = corners[i ^ bit];
            if (q[AWAY] >= NEAR)
                continue;
            // From 2.01 before the eye to 1.99 behind it, the share is 2 / 4, and the cut lies
            // halfway, at 0.01. That is why dividing by NEAR is the perspective division here. The
            // divisor is above zero, as `p` is at NEAR or beyond and `q` is not.
            const Four cut = (p + (q - p) * ((p[AWAY] - NEAR) / (p[AWAY] - q[AWAY]))) / NEAR;
            seen.add(box_between(cut, cut));
        }
    }
    return seen;
}

void RedrawArea::begin(int width, int height) {
    whole_ = {0, 0, width, height};
    // Rounded up: 1920 by 1080 pixels make 120 by 68 tiles and two words a row.
    across_ = (width + TILE - 1) / TILE;
    up_ = (height + TILE - 1) / TILE;
    words_ = (across_ + BITS - 1) / BITS;
    tiles_.assign(static_cast<std::size_t>(words_ * up_), 0);
    parts_.clear();
    all_ = marked_ = false;
}

RedrawArea::Part RedrawArea::tiles_of(const Box& seen) const {
    constexpr float EDGE = 2.0f;  // pixels: soft edges reach out a little
    if (seen.empty() || seen.max.x < -1.0f || seen.min.x > 1.0f || seen.max.y < -1.0f ||
        seen.min.y > 1.0f)
        return {};
    // At a width of 1920, a line at 0 lies on pixel 960, between two tiles: 958 gives tile 59 and
    // 962 tile 60, so both are marked. Clamping first keeps far values within an int; clamping
    // last keeps the right edge, pixel 1920, in the last tile.
    const auto tile = [](float at, int size, float edge, int tiles) {
        const float pixel = (std::clamp(at, -1.0f, 1.0f) * 0.5f + 0.5f) * static_cast<float>(size);
        return std::clamp(static_cast<int>((pixel + edge) / TILE), 0, tiles - 1);
    };
    // Right and high are one past the last tile.
    return {tile(seen.min.x, whole_.right, -EDGE, across_),
            tile(seen.min.y, whole_.high, -EDGE, up_),
            tile(seen.max.x, whole_.right, EDGE, across_) + 1,
            tile(seen.max.y, whole_.high, EDGE, up_) + 1};
}

// Hands over each word that the rectangle touches, with a mask of its tiles. A rectangle with its
// right before its left yields empty masks, so an empty overlap marks nothing.
template <typename Use>
void RedrawArea::each_word(const Part& tiles, const Use& use) const {
    for (int word = tiles.left / BITS; word * BITS < tiles.right; ++word) {
        const std::uint64_t bits = bits_between(tiles.left, tiles.right, word * BITS);
        for (int y = tiles.low; y < tiles.high; ++y)
            use(static_cast<std::size_t>(y * words_ + word), bits);
    }
}

void RedrawArea::add(const Box& seen) {
    const Part tiles = tiles_of(seen);
    marked_ |= tiles.pixels() > 0;
    each_word(tiles, [this](std::size_t at, std::uint64_t bits) { tiles_[at] |= bits; });
}

void RedrawArea::add(const Box& seen, const std::vector<Hole>& through) {
    const Part own = tiles_of(seen);
    for (const auto& [hole, tiles] : through) {
        // The boxes themselves are compared, not the tiles: two that lie apart can still share a
        // tile.
        if (own.pixels() == 0 || hole.min.x >= seen.max.x || hole.max.x <= seen.min.x ||
            hole.min.y >= seen.max.y || hole.max.y <= seen.min.y)
            continue;
        marked_ = true;
        each_word({std::max(own.left, tiles.left), std::max(own.low, tiles.low),
                   std::min(own.right, tiles.right), std::min(own.high, tiles.high)},
                  [this](std::size_t at, std::uint64_t bits) { tiles_[at] |= bits; });
    }
}

// Takes pixels and rounds outwards: 17 to 33 becomes tiles 1 to 3. Left and low must not be
// negative.
void RedrawArea::add(const Part& p) {
    marked_ = true;
    each_word({p.left / TILE, p.low / TILE, std::min((p.right + TILE - 1) / TILE, across_),
               std::min((p.high + TILE - 1) / TILE, up_)},
              [this](std::size_t at, std::uint64_t bits) { tiles_[at] |= bits; });
}

// There must be at least one part.
RedrawArea::Part RedrawArea::round() const {
    Part round = parts_.front();
    for (const Part& part : parts_)
        round = round.merged(part);
    return round;
}

long RedrawArea::pixels() const {
    long sum = 0;
    for (const Part& part : parts_)
        sum += part.pixels();
    return sum;
}

// As coarse as the tiles: a box that only comes near something marked counts too. Once the whole
// picture is drawn, the answer is yes for any box.
bool RedrawArea::has(const Box& seen) const {
    std::uint64_t some = 0;
    each_word(tiles_of(seen),
              [&](std::size_t at, std::uint64_t bits) { some |= tiles_[at] & bits; });
    return all_ || some != 0;
}

// Parts are counted in tiles up to the loop and in pixels after it.
void RedrawArea::settle() {
    parts_.clear();
    if (!all_ && marked_) {
        find_runs();
        join();
        long sum = 0;
        for (Part& p : parts_) {
            // The last tiles can reach past the picture: 68 rows end at 1088, and are cut back to
            // 1080.
            p = {p.left * TILE, p.low * TILE, std::min(p.right * TILE, whole_.right),
                 std::min(p.high * TILE, whole_.high)};
            sum += p.pixels();
        }
        all_ = sum * 10 > whole_.pixels() * ALL_TENTHS;
    }
    if (all_)
        parts_ = {whole_};
}

// The first tile from `x` on that is marked, or unmarked, as asked; `across_` if there is none.
// With tiles 5 to 7 marked, 0 leads to 5, and from there the first unmarked one is 8.
int RedrawArea::next(int x, int y, bool marked) const {
    while (x < across_) {
        const std::uint64_t word = tiles_[static_cast<std::size_t>(y * words_ + x / BITS)];
        // Inverted, the unused bits behind the last tile look like hits, hence the limit to
        // `across_`.
        if (const std::uint64_t rest = (marked ? word : ~word) >> x % BITS)
            return std::min(x + std::countr_zero(rest), across_);
        x += BITS - x % BITS;
    }
    return across_;
}

// Rectangles of marked tiles: each run in a row goes on from one of the same width below it.
void RedrawArea::find_runs() {
    for (int y = 0; y < up_; ++y) {
        for (int left = 0, right = 0; (left = next(right, y, true)) < across_;) {
            right = next(left, y, false);
            // Only a rectangle that ended with the row before can grow, so the rectangles never
            // overlap and cover just the marked tiles.
            const auto below = std::ranges::find_if(parts_, [&](const Part& p) {
                return p.high == y && p.left == left && p.right == right;
            });
            if (below != parts_.end())
                below->high = y + 1;
            else
                parts_.push_back({left, y, right, y + 1});
        }
    }
}

// The two that waste the least together become one, until there are few.
void RedrawArea::join() {
    struct Partner {  // the best of those behind a part
        long waste = 0;
        std::size_t number = 0;
    };
    const auto waste_of = [this](std::size_t i, std::size_t k) {
        // Tiles that neither part has by itself. Below zero when the two overlap.
        return parts_[i].merged(parts_[k]).pixels() - parts_[i].pixels() - parts_[k].pixels();
    };
    // Looks only at later parts, so each pair is weighed once. The last part has none and keeps
    // the largest waste, which never wins while there are two.
    const auto find_partner = [&](std::size_t i) {
        Partner best{std::numeric_limits<long>::max(), parts_.size()};
        for (std::size_t k = i + 1; k < parts_.size(); ++k)
            if (const long waste = waste_of(i, k); waste < best.waste)
                best = {waste, k};
        return best;
    };
    std::vector<Partner> partners(parts_.size());
    for (std::size_t i = 0; i < parts_.size(); ++i)
        partners[i] = find_partner(i);
    while (parts_.size() > 1) {
        const auto least = std::ranges::min_element(partners, {}, &Partner::waste);
        const auto first = static_cast<std::size_t>(least - partners.begin());
        const auto [waste, second] = *least;
        const Part both = parts_[first].merged(parts_[second]);
        // Up to MOST parts, joining goes on only while it is cheap: a waste of at most a 300th of
        // the grid, 27 of 8160 tiles, or at most a sixteenth of the joined part.
        if (parts_.size() <= MOST && waste * SHARE > across_ * up_ && waste * 16 > both.pixels())
            return;
        parts_[first] = both;
        parts_.erase(parts_.begin() + static_cast<std::ptrdiff_t>(second));
        partners.erase(partners.begin() + static_cast<std::ptrdiff_t>(second));
        // Only those whose partner was one of the two search anew. For the others a partner behind
        // the erased part moves up by one.
        for (std::size_t i = 0; i < second; ++i) {
            Partner& partner = partners[i];
            if (i == first || partner.number == first || partner.number == second)
                partner = find_partner(i);
            else if (partner.number > second)
                --partner.number;
            // Parts before the grown one may now prefer it. On equal waste the lower number wins,
            // as it would in a fresh search.
            if (i < first && partner.number != first)
                if (const long with_both = waste_of(i, first);
                    with_both < partner.waste ||
                    (with_both == partner.waste && first < partner.number))
                    partner = {with_both, first};
        }
        // Their partners all lie behind the erased part, so the waste stands and only the numbers
        // shift.
        for (std::size_t i = second; i < partners.size(); ++i)
            --partners[i].number;
    }
}
