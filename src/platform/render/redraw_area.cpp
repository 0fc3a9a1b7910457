#include "platform/render/redraw_area.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

constexpr int TILE = 16;         // pixels; GPUs that draw in tiles touch whole ones anyway
constexpr std::size_t MOST = 8;  // each part asks for draw calls of its own
// A part draws all that reaches into it, however small it is: as much work as this share of all
// pixels.
constexpr long SHARE = 75;
constexpr long ALL_TENTHS = 8;  // more than so much of the picture is drawn in one go

}  // namespace

Box seen_in(const Mat4& view, const Box& box) {
    constexpr float NEAR = 0.01f;  // metres before the eye
    Box seen;
    std::array<Vec4, 8> corners;
    for (int i = 0; i < 8; ++i) {
        const Vec3 corner = box.corner(i);
        corners[static_cast<std::size_t>(i)] = view * Vec4{corner.x, corner.y, corner.z, 1.0f};
    }
    for (std::size_t i = 0; i < 8 && !box.empty(); ++i) {
        const Vec4 p = corners[i];
        if (p.w >= NEAR)
            seen.add(Vec3{p.x, p.y, p.z} / p.w);
        // An edge that passes the eye is seen up to there.
        for (const std::size_t bit : {1u, 2u, 4u}) {
            const Vec4 q = corners[i ^ bit];
            if (p.w >= NEAR && q.w < NEAR) {
                const Vec4 cut = p + (q - p) * ((p.w - NEAR) / (p.w - q.w));
                seen.add(Vec3{cut.x, cut.y, cut.z} / NEAR);
            }
        }
    }
    return seen;
}

RedrawArea::Part RedrawArea::Part::merged(const Part& with) const {
    return {std::min(left, with.left), std::min(low, with.low), std::max(right, with.right),
            std::max(high, with.high)};
}

void RedrawArea::begin(int width, int height) {
    whole_ = {0, 0, width, height};
    across_ = (width + TILE - 1) / TILE;
    up_ = (height + TILE - 1) / TILE;
    tiles_.assign(static_cast<std::size_t>(across_ * up_), 0);
    parts_.clear();
    all_ = marked_ = false;
}

RedrawArea::Part RedrawArea::tiles_of(const Box& seen) const {
    constexpr float EDGE = 2.0f;  // pixels: soft edges reach out a little
    if (seen.empty() || seen.max.x < -1.0f || seen.min.x > 1.0f || seen.max.y < -1.0f ||
        seen.min.y > 1.0f)
        return {};
    const auto tile = [](float at, int size, float edge, int tiles) {
        const float pixel = (std::clamp(at, -1.0f, 1.0f) * 0.5f + 0.5f) * static_cast<float>(size);
        return std::clamp(static_cast<int>((pixel + edge) / TILE), 0, tiles - 1);
    };
    return {tile(seen.min.x, whole_.right, -EDGE, across_),
            tile(seen.min.y, whole_.high, -EDGE, up_),
            tile(seen.max.x, whole_.right, EDGE, across_) + 1,
            tile(seen.max.y, whole_.high, EDGE, up_) + 1};
}

void RedrawArea::add(const Box& seen) {
    if (const Part tiles = tiles_of(seen); !all_ && tiles.pixels() > 0)
        mark(tiles);
}

void RedrawArea::add(const Part& p) {
    mark({p.left / TILE, p.low / TILE, std::min((p.right + TILE - 1) / TILE, across_),
          std::min((p.high + TILE - 1) / TILE, up_)});
}

void RedrawArea::mark(const Part& tiles, char as) {
    for (int y = tiles.low; y < tiles.high; ++y)
        std::fill_n(tiles_.begin() + y * across_ + tiles.left, tiles.width(), as);
    marked_ = true;
}

long RedrawArea::pixels() const {
    long sum = 0;
    for (const Part& part : parts_)
        sum += part.pixels();
    return sum;
}

void RedrawArea::settle(const std::vector<Box>& last) {
    parts_.clear();
    Part end;
    for (const Box& seen : last)
        if (const Part tiles = tiles_of(seen); tiles.pixels() > 0)
            end = end.pixels() > 0 ? end.merged(tiles) : tiles;
    if (!all_ && end.pixels() > 0)
        mark(end, 0);
    if (!all_ && marked_) {
        find_runs();
        join();
        if (end.pixels() > 0)
            parts_.push_back(end);
        long sum = 0;
        for (Part& p : parts_) {
            p = {p.left * TILE, p.low * TILE, std::min(p.right * TILE, whole_.right),
                 std::min(p.high * TILE, whole_.high)};
            sum += p.pixels();
        }
        all_ = sum * 10 > whole_.pixels() * ALL_TENTHS;
    }
    if (all_)
        parts_ = {whole_};
}

// Rectangles of marked tiles: each run in a row goes on from one of the same width below it.
void RedrawArea::find_runs() {
    for (int y = 0; y < up_; ++y) {
        const char* row = &tiles_[static_cast<std::size_t>(y * across_)];
        for (int x = 0; x < across_; ++x) {
            if (!row[x])
                continue;
            const int left = x;
            while (x < across_ && row[x])
                ++x;
            const auto below = std::ranges::find_if(parts_, [&](const Part& p) {
                return p.high == y && p.left == left && p.right == x;
            });
            if (below != parts_.end())
                below->high = y + 1;
            else
                parts_.push_back({left, y, x, y + 1});
        }
    }
}

// The two that waste the least together become one, until there are few.
void RedrawArea::join() {
    while (parts_.size() > 1) {
        std::size_t first = 0, second = 0;
        long least = 0;
        for (std::size_t i = 0; i < parts_.size(); ++i) {
            for (std::size_t k = i + 1; k < parts_.size(); ++k) {
                const long waste =
                    parts_[i].merged(parts_[k]).pixels() - parts_[i].pixels() - parts_[k].pixels();
                if (second == 0 || waste < least)
                    least = waste, first = i, second = k;
            }
        }
        const Part both = parts_[first].merged(parts_[second]);
        if (parts_.size() <= MOST && least * SHARE > across_ * up_ && least * 16 > both.pixels())
            return;
        parts_.erase(parts_.begin() + static_cast<std::ptrdiff_t>(second));
        parts_[first] = both;
    }
}
