/*
 * Finds out which triangles of a figure its own front covers. `begin` lays a grid of samples over
 * the part of the screen that is both seen and drawn, `add` writes into it how near the front
 * triangles are, `settle` condenses that into cells and squares of cells, and `shown` compares
 * patches and triangles with those squares. The calls must come in this order, since `shown` reads
 * only what `settle` has made. Nearness is one divided by the distance throughout, so a greater
 * number is nearer and zero is endlessly far.
 */
#include "platform/render/figure_cover.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <limits>

namespace {

constexpr int AT_ONCE = 4;           // samples that are worked on
constexpr std::size_t SQUARES = 3;   // of 1, 2 and 4 cells
constexpr float BEHIND_M = 0.0008f;  // what lies on the skin itself is not behind it
constexpr float RIM = 1.5f;          // samples round a triangle that must lie before it, too

}  // namespace

void FigureCover::begin(const View& view, const Box& seen, float line_px) {
    constexpr float FINEST_PX = 0.05f;
    constexpr int ASIDE = 4;  // samples: an ink line reaches past its figure
    const float cell_px = std::max(0.5f * line_px, FINEST_PX);
    const Vec2 half{0.5f * static_cast<float>(view.width), 0.5f * static_cast<float>(view.height)};
    // Without samples there is no grid: `any` answers false and `fill` finds nothing to write.
    across_ = up_ = 0;
    if (seen.empty() || view.drawn.empty())
        return;
    RedrawArea::Part drawn = view.drawn.front();
    for (const RedrawArea::Part& part : view.drawn)
        drawn = drawn.merged(part);
    const auto cell = [&](float px) { return static_cast<int>(std::floor(px / cell_px)); };
    // Clamped, so that a figure reaching far off the screen does not enlarge the grid.
    const auto pixel = [](float at, float half_size) {
        return (std::clamp(at, -1.0f, 1.0f) + 1.0f) * half_size;
    };
    const int left = std::max(cell(pixel(seen.min.x, half.x)) - ASIDE,
                              cell(static_cast<float>(drawn.left)) - 1),
              low = std::max(cell(pixel(seen.min.y, half.y)) - ASIDE,
                             cell(static_cast<float>(drawn.low)) - 1),
              right = std::min(cell(pixel(seen.max.x, half.x)) + ASIDE,
                               cell(static_cast<float>(drawn.right)) + 1),
              high = std::min(cell(pixel(seen.max.y, half.y)) + ASIDE,
                              cell(static_cast<float>(drawn.high)) + 1);
    if (left >= right || low >= high)
        return;
    // Cells have samples on all sides.
    across_ = (right - left) / 2 * 2 + 3;
    // An odd number, as across: if the edges are 7 apart, 7 / 2 * 2 + 3 gives 9 samples, which
    // make 4 cells of three that share their outer samples.
    up_ = (high - low) / 2 * 2 + 3;
    // Spare room ends each row: `fill` writes four samples from at most across_ - 1 on, so it may
    // touch across_ + 2.
    row_ = across_ + AT_ONCE;
    // Nearness passes unchanged. With 1000 pixels across and cells of one pixel, the middle of the
    // screen comes to 500 - left.
    scale_ = {half.x / cell_px, half.y / cell_px, 1.0f, 0.0f};
    shift_ = {scale_[0] - static_cast<float>(left), scale_[1] - static_cast<float>(low), 0.0f,
              0.0f};
    metre_cells_ = view.metre_px / cell_px;
    // Between the parts nothing is drawn, and so nothing shows.
    near_.assign(static_cast<std::size_t>(row_ * up_), std::numeric_limits<float>::max());
    // Drawn samples start at zero, where nothing covers anything. The others keep the greatest
    // number, because `fill` only ever raises a sample.
    for (const RedrawArea::Part& part : view.drawn) {
        const int from = std::max(cell(static_cast<float>(part.left)) - left, 0),
                  to = std::min(cell(static_cast<float>(part.right)) + 1 - left, across_ - 1);
        for (int y = std::max(cell(static_cast<float>(part.low)) - low, 0);
             y <= std::min(cell(static_cast<float>(part.high)) + 1 - low, up_ - 1) && from <= to;
             ++y)
            std::fill_n(near_.begin() + y * row_ + from, to - from + 1, 0.0f);
    }
}

void FigureCover::place(std::span<const Four> points, Points& on_grid) const {
    for (std::size_t i = 0; i < points.size(); ++i)
        on_grid[i] = points[i] * scale_ + shift_;
}

void FigureCover::add(const GpuMesh& mesh, const GpuMesh::Patch& patch,
                      std::span<const Four> points, std::uint32_t triangles) {
    Points at;
    place(points, at);
    const std::uint8_t* corners = &mesh.patch_corners[static_cast<std::size_t>(patch.first)];
    // Each round takes the lowest bit that is set, whose place is the triangle's number within the
    // patch, and clears it.
    for (; triangles != 0; triangles &= triangles - 1) {
        const std::uint8_t* corner = corners + 3 * std::countr_zero(triangles);
        fill(at[corner[0]], at[corner[1]], at[corner[2]]);
    }
}

void FigureCover::fill(Four a, Four b, Four c) {
    const Four least_at = least(a, least(b, c)), most_at = most(a, most(b, c));
    // A triangle with a corner that is not before the eye is left out whole; that can only make
    // the figure hide less.
    if (least_at[2] <= 0.0f || most_at[0] < 0.0f || most_at[1] < 0.0f)
        return;
    // A sample on a left or lower edge belongs to the neighbour.
    const int left = least_at[0] < 0.0f ? 0 : static_cast<int>(least_at[0]) + 1,
              low = least_at[1] < 0.0f ? 0 : static_cast<int>(least_at[1]) + 1,
              right = std::min(static_cast<int>(most_at[0]), across_ - 1),
              high = std::min(static_cast<int>(most_at[1]), up_ - 1);
    // From 2.3 to 2.9, left is 3 and right is 2: the triangle passes between two samples.
    if (left > right || low > high)
        return;
    const Four ab = b - a, ac = c - a;
    // Its sign depends on which way round the corners go, but dividing by it makes the shares
    // positive inside either way.
    const float area = ab[0] * ac[1] - ac[0] * ab[1];
    if (area == 0.0f)
        return;
    // The shares of `b` and `c`, and with them how near it is, grow evenly along a row.
    const float b_right = ac[1] / area, b_up = -ac[0] / area, c_right = -ab[1] / area,
                c_up = ab[0] / area;
    constexpr Four STEPS{0.0f, 1.0f, 2.0f, 3.0f};
    for (int x = left; x <= right; x += AT_ONCE) {
        const Four aside = STEPS + (static_cast<float>(x) - a[0]);
        for (int y = low; y <= high; ++y) {
            const float up = static_cast<float>(y) - a[1];
            const Four by_b = aside * b_right + up * b_up, by_c = aside * c_right + up * c_up;
            // The third share is that of `a`. Outside the triangle at least one of the three is
            // negative.
            const Four inside = least(least(by_b, by_c), 1.0f - by_b - by_c);
            float* samples = &near_[static_cast<std::size_t>(y * row_ + x)];
            Four known;
            // Copied, because a row may start at any float while a Four has to be aligned.
            std::memcpy(&known, samples, sizeof known);
            // One divided by the distance is linear on the screen, so plain shares give it
            // exactly. The nearest triangle wins, in whatever order they are added.
            const Four now = most(known, a[2] + by_b * ab[2] + by_c * ac[2]);
            known = inside >= 0.0f ? now : known;
            std::memcpy(samples, &known, sizeof known);
        }
    }
}

void FigureCover::settle() {
    const int across = across_ / 2, up = up_ / 2;  // cells
    hidden_.resize(SQUARES);
    for (std::vector<float>& squares : hidden_)
        squares.resize(static_cast<std::size_t>(across * up));
    for (int y = 0; y < up; ++y) {
        const float* low = &near_[static_cast<std::size_t>(2 * y * row_)];
        for (int x = 0; x < across; ++x, low += 2) {
            const float *middle = low + row_, *high = middle + row_;
            const auto least_of = [](const float* row) {
                return std::min(std::min(row[0], row[1]), row[2]);
            };
            const auto most_of = [](const float* row) {
                return std::max(std::max(row[0], row[1]), row[2]);
            };
            // If the nine samples range from 0.50 to 0.52, the cell counts as 0.48. At the
            // figure's rim one sample is zero, so the cell falls to zero or below and hides
            // nothing.
            const float farthest =
                            std::min(std::min(least_of(low), least_of(middle)), least_of(high)),
                        nearest = std::max(std::max(most_of(low), most_of(middle)), most_of(high));
            // Skin that falls away between two samples, as into the beak, may go on as steeply
            // before the next one.
            hidden_[0][static_cast<std::size_t>(y * across + x)] = farthest - (nearest - farthest);
        }
    }
    // Each size is made from the one before: four overlapping lookups, a step apart, give the
    // least of a square twice as wide.
    for (std::size_t i = 1; i < SQUARES; ++i) {
        const int step = 1 << (i - 1);
        const float* from = hidden_[i - 1].data();
        float* to = hidden_[i].data();
        // Past the end of a row nobody asks.
        for (int at = 0; at < across * (up - step) - step; ++at)
            to[at] = std::min(std::min(from[at], from[at + step]),
                              std::min(from[at + step * across], from[at + step * across + step]));
    }
}

// Whether nothing shows of what lies between these points.
bool FigureCover::hides(Four low, Four high, float reach_m) const {
    // The box grows by how far the points may move, and comes nearer by as much. At 2 m, with 1000
    // cells to a metre there and a reach of 0.01 m, `aside` is 0.01 * 0.5 * 1000 + 1.5 = 6.5
    // samples.
    const float aside = reach_m * high[2] * metre_cells_ + RIM,
                nearness = high[2] / (1.0f - (reach_m + BEHIND_M) * high[2]);
    const int across = across_ / 2, up = up_ / 2;
    const int left = std::max(static_cast<int>(low[0] - aside) / 2, 0),
              right = std::min(static_cast<int>(high[0] + aside) / 2, across - 1),
              lowest = std::max(static_cast<int>(low[1] - aside) / 2, 0),
              highest = std::min(static_cast<int>(high[1] + aside) / 2, up - 1);
    if (low[2] <= 0.0f)
        return false;
    if (left > right || lowest > highest)
        return true;  // that is not drawn
    // The largest square that fits is used, and the last one is pushed back to end at the edge.
    // Cells 0 to 6 by 0 to 2 take squares of 2, at x = 0, 2, 4, 5 and y = 0, 1; overlapping does
    // no harm to a least value.
    const int least_side = std::min(right - left, highest - lowest) + 1;
    const std::size_t square = least_side >= 4 ? 2 : least_side >= 2 ? 1 : 0;
    const int step = 1 << square;
    const float* near = hidden_[square].data();
    for (int y = lowest;; y = std::min(y + step, highest + 1 - step)) {
        for (int x = left;; x = std::min(x + step, right + 1 - step)) {
            if (near[y * across + x] <= nearness)
                return false;
            if (x + step > right)
                break;
        }
        if (y + step > highest)
            return true;
    }
}

// The whole patch is asked about first, which settles it at once if its box is hidden; only
// otherwise is each triangle tried. Some point must be given when any bit is set, as the box
// starts from the first.
std::uint32_t FigureCover::shown(const GpuMesh& mesh, const GpuMesh::Patch& patch,
                                 std::span<const Four> points, std::uint32_t triangles,
                                 float reach_m) const {
    if (triangles == 0)
        return 0;
    Points at;
    place(points, at);
    Four low = at[0], high = low;
    for (std::size_t i = 1; i < points.size(); ++i)
        low = least(low, at[i]), high = most(high, at[i]);
    if (hides(low, high, reach_m))
        return 0;
    const std::uint8_t* corners = &mesh.patch_corners[static_cast<std::size_t>(patch.first)];
    std::uint32_t shown = 0;
    for (std::uint32_t rest = triangles; rest != 0; rest &= rest - 1) {
        const std::uint8_t* corner = corners + 3 * std::countr_zero(rest);
        const Four a = at[corner[0]], b = at[corner[1]], c = at[corner[2]];
        if (!hides(least(a, least(b, c)), most(a, most(b, c)), reach_m))
            shown |= rest & (~rest + 1);
    }
    return shown;
}
