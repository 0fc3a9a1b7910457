/*
 * Draws the triangles of moving things into a small depth picture on the CPU and compares it with
 * the one from the call before. follow keeps the outcome for a window round both: tables that
 * count changed texels in any rectangle, and a range of depths for each cell. falls_on and where
 * answer from these, so follow has to run first. Called twice with the same shapes, it finds that
 * nothing moved.
 */
#include "platform/render/shadow_rim.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

constexpr float OFF = 0.01f;  // programs hold a place toward the lamp

// Texels that are set.
class Mask {
public:
    Mask(int width, int height)
        : width_(width), height_(height), set_(static_cast<std::size_t>(width * height)) {}

    std::uint8_t& at(int x, int y) { return set_[static_cast<std::size_t>(y * width_ + x)]; }

    // And all that lie so near to one.
    void grow(int by) {
        grow_lines(by, width_, height_, 1, width_);
        grow_lines(by, height_, width_, width_, 1);
    }

private:
    void grow_lines(int by, int length, int lines, int step, int next) {
        std::vector<std::uint8_t> line(static_cast<std::size_t>(length));
        for (int k = 0; k < lines; ++k) {
            std::uint8_t* first = &set_[static_cast<std::size_t>(k * next)];
            for (int i = 0; i < length; ++i)
                line[static_cast<std::size_t>(i)] = first[i * step];
            int last = -by - 1;  // that was set
            for (int i = -by; i < length; ++i) {
                if (i + by < length && line[static_cast<std::size_t>(i + by)])
                    last = i + by;
                if (i >= 0)
                    first[i * step] = i - last <= by;
            }
        }
    }

    int width_, height_;
    std::vector<std::uint8_t> set_;
};

// The first one whose middle lies there or beyond.
int texel_from(float at, int map_size) {
    // On a map of 8 texels, 0 gives 3.5 and so texel 4, and 1 gives 8, one past the last. The same
    // call thus serves for near edges and for excluded far ones.
    const auto size = static_cast<float>(map_size);
    return static_cast<int>(std::ceil(std::clamp((at + 1.0f) * 0.5f * size - 0.5f, 0.0f, size)));
}

}  // namespace

float ShadowRim::Picture::at(int x, int y) const {
    if (x < left || x >= right || y < low || y >= high)
        return 1.0f;
    return depth[static_cast<std::size_t>((y - low) * (right - left) + x - left)];
}

template <typename Set>
void ShadowRim::Count::count(int across, int up, const Set& set) {
    // One more column and row than texels, left at 0, so that in() needs no special case at the
    // edges. Each entry counts what is set to the left of it and below.
    width = across + 1;
    sums.assign(static_cast<std::size_t>(width * (up + 1)), 0);
    for (int y = 0; y < up; ++y) {
        int row = 0;
        for (int x = 0; x < across; ++x) {
            const auto below = static_cast<std::size_t>(y * width + x + 1);
            row += set(x, y) ? 1 : 0;
            sums[below + static_cast<std::size_t>(width)] = sums[below] + row;
        }
    }
}

int ShadowRim::Count::in(int left, int low, int right, int high) const {
    const auto at = [&](int x, int y) { return sums[static_cast<std::size_t>(y * width + x)]; };
    // The near corner is taken away twice and so added again. With 2 by 2 texels all set, in(1, 1,
    // 2, 2) is 4 - 2 - 2 + 1 = 1.
    return at(right, high) - at(left, high) - at(right, low) + at(left, low);
}

ShadowRim::Picture ShadowRim::draw(int map_size, std::span<const Shape> shapes) {
    const auto is_seen = [](Vec3 point) { return std::abs(point.z) <= 1.0f; };
    Picture picture;
    Box all;
    // The bounds have to hold all points that are drawn, since the triangles are written without a
    // check.
    for (const Shape& shape : shapes)
        for (const Vec3 point : shape.points)
            if (is_seen(point))
                all.add(point);
    if (all.empty())
        return picture;
    picture.left = texel_from(all.min.x, map_size);
    picture.low = texel_from(all.min.y, map_size);
    picture.right = texel_from(all.max.x, map_size);
    picture.high = texel_from(all.max.y, map_size);
    picture.depth.assign(
        static_cast<std::size_t>((picture.right - picture.left) * (picture.high - picture.low)),
        1.0f);
    for (const Shape& shape : shapes) {
        for (std::size_t i = 0; i < shape.triangles.size(); i += 3) {
            const Vec3 a = shape.points[shape.triangles[i]],
                       b = shape.points[shape.triangles[i + 1]],
                       c = shape.points[shape.triangles[i + 2]];
            // A triangle with no corner in the depth range is left out. One partly in it has no
            // known outline, and cut_off then makes every place count as changed.
            if (is_seen(a) && is_seen(b) && is_seen(c))
                draw(map_size, a, b, c, picture);
            else
                picture.cut_off |= is_seen(a) || is_seen(b) || is_seen(c);
        }
    }
    return picture;
}

// As the GPU does: a triangle fills the texels whose middle it holds.
void ShadowRim::draw(int map_size, Vec3 a, Vec3 b, Vec3 c, Picture& picture) {
    constexpr float EDGE = 1e-4f;  // neighbours leave no gap
    const Vec3 least = min(min(a, b), c), most = max(max(a, b), c), ab = b - a, ac = c - a;
    const int left = texel_from(least.x, map_size), right = texel_from(most.x, map_size),
              low = texel_from(least.y, map_size), high = texel_from(most.y, map_size);
    // Twice the signed area. Its sign cancels in the divisions below, so either winding fills; a
    // triangle seen edge-on has 0 and is skipped.
    const float area = ab.x * ac.y - ab.y * ac.x, texel = 2.0f / static_cast<float>(map_size);
    for (int y = low; y < high && area != 0.0f; ++y) {
        for (int x = left; x < right; ++x) {
            const float px = (static_cast<float>(x) + 0.5f) * texel - 1.0f - a.x,
                        py = (static_cast<float>(y) + 0.5f) * texel - 1.0f - a.y;
            // Weights of b and c. With a at (0, 0), b at (1, 0), c at (0, 1) and the texel's
            // middle at (0.25, 0.5) they are 0.25 and 0.5, which leaves 0.25 for a.
            const float of_b = (px * ac.y - py * ac.x) / area,
                        of_c = (ab.x * py - ab.y * px) / area;
            if (of_b < -EDGE || of_c < -EDGE || of_b + of_c > 1.0f + EDGE)
                continue;
            float& depth = picture.depth[static_cast<std::size_t>(
                (y - picture.low) * (picture.right - picture.left) + x - picture.left)];
            depth = std::min(depth, a.z + of_b * ab.z + of_c * ac.z);
        }
    }
}

void ShadowRim::follow(int map_size, int soft, std::span<const Shape> shapes) {
    map_size_ = map_size;
    before_ = std::exchange(now_, draw(map_size, shapes));
    // Starts on a cell's edge: 21 with soft = 3 gives 18, then 16. A far edge of 40 makes the
    // width 27, which is 4 cells. NOWHERE lets the other picture decide; with both empty the sizes
    // are 0.
    left_ = std::max(std::min(before_.left, now_.left) - soft, 0) / CELL * CELL;
    low_ = std::max(std::min(before_.low, now_.low) - soft, 0) / CELL * CELL;
    width_ = std::max(std::min(std::max(before_.right, now_.right) + soft, map_size) - left_, 0);
    height_ = std::max(std::min(std::max(before_.high, now_.high) + soft, map_size) - low_, 0);
    across_ = (width_ + CELL - 1) / CELL;

    Mask moved(width_, height_), open = moved;
    std::vector<Depths> own(static_cast<std::size_t>(across_ * ((height_ + CELL - 1) / CELL)));
    for (int y = 0; y < height_; ++y) {
        for (int x = 0; x < width_; ++x) {
            const float then = before_.at(left_ + x, low_ + y), now = now_.at(left_ + x, low_ + y);
            moved.at(x, y) = then != now;
            open.at(x, y) = then == 1.0f || now == 1.0f;
            Depths& cell = own[static_cast<std::size_t>(y / CELL * across_ + x / CELL)];
            for (const float depth : {then, now})
                if (depth < 1.0f)
                    cell.add({depth, depth});
        }
    }
    moved.grow(soft);
    open.grow(soft);
    moved_.count(width_, height_, [&](int x, int y) { return moved.at(x, y); });
    rim_.count(width_, height_, [&](int x, int y) { return moved.at(x, y) && open.at(x, y); });

    depths_.assign(own.size(), {});
    // Cells that soft reaches, rounded up: 3 gives 1, 9 gives 2. The test of i % across_ + x keeps
    // a step aside from wrapping into another row.
    const int aside = (soft + CELL - 1) / CELL;
    for (int i = 0; i < static_cast<int>(own.size()); ++i)
        for (int y = -aside; y <= aside; ++y)
            for (int x = -aside; x <= aside; ++x)
                if (const int there = i + y * across_ + x;
                    i % across_ + x >= 0 && i % across_ + x < across_ && there >= 0 &&
                    there < static_cast<int>(own.size()))
                    depths_[static_cast<std::size_t>(i)].add(own[static_cast<std::size_t>(there)]);
}

bool ShadowRim::falls_on(const Box& place) const {
    if (before_.cut_off || now_.cut_off)
        return true;
    const float half = static_cast<float>(map_size_) * 0.5f;
    const auto texel = [&](float at, int from, int size) {
        return std::clamp(static_cast<int>((at + 1.0f) * half) - from, 0, size);
    };
    // One texel more on the far side makes the end excluded, so a flat box still covers one texel.
    const int left = texel(place.min.x, left_, width_), low = texel(place.min.y, low_, height_),
              right = texel(place.max.x + 1.0f / half, left_, width_),
              high = texel(place.max.y + 1.0f / half, low_, height_);
    if (left >= right || low >= high || moved_.in(left, low, right, high) == 0)
        return false;
    Depths behind;
    for (int y = low / CELL; y <= (high - 1) / CELL; ++y)
        for (int x = left / CELL; x <= (right - 1) / CELL; ++x)
            behind.add(depths_[static_cast<std::size_t>(y * across_ + x)]);
    // Nothing changes for a place in front of all that throws. One behind it all was dark and
    // stays so, unless a rim lies there: with depths from -0.2 to 0.1, a place from 0.3 to 0.5
    // needs the rim, one from 0 to 0.5 does not.
    return place.max.z >= behind.near - OFF &&
           (place.min.z <= behind.far + OFF || rim_.in(left, low, right, high) > 0);
}

std::vector<Box> ShadowRim::where() const {
    if (before_.cut_off || now_.cut_off)
        return {{-Vec3::all(1.0f), Vec3::all(1.0f)}};
    std::vector<Box> cells;
    const float texel = 2.0f / static_cast<float>(map_size_);
    for (int y = 0; y < height_; y += CELL) {
        for (int x = 0; x < width_; x += CELL) {
            const Depths& behind = depths_[static_cast<std::size_t>(y / CELL * across_ + x / CELL)];
            // Reaches from the nearest depth to the far end of the map, since a shadow goes on
            // behind its thing.
            const Vec3 at{static_cast<float>(left_ + x) * texel - 1.0f,
                          static_cast<float>(low_ + y) * texel - 1.0f, behind.near - OFF};
            if (moved_.in(x, y, std::min(x + CELL, width_), std::min(y + CELL, height_)) > 0)
                cells.push_back({at, {at.x + CELL * texel, at.y + CELL * texel, 1.0f}});
        }
    }
    return cells;
}
