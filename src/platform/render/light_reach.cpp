/*
 * Keeps, on a grid of cells seen from the lamp, how far light comes and where changed shadows lie,
 * so that they can be compared cell by cell. `measure` and `look` put questions to the GPU, and
 * `listen` takes the answers when they are there. `begin_shadows` must come before the first
 * `add_shadow`, as it makes and empties the grid that the `falls_` questions read.
 */
#include "platform/render/light_reach.h"

#include <cstring>
#include <utility>

void LightReach::measure(GLuint depth, int size, ProgramStore& programs) {
    map_size_ = size;
    // Until the answer comes, light reaches the far end everywhere, so no shadow is cut short by
    // an older map.
    std::ranges::fill(farthest_, 1.0f);
    const GLuint program = programs.post("light_reach");
    glUseProgram(program);
    glUniform1i(glGetUniformLocation(program, "cell"), size / SIDE);
    glActiveTexture(GL_TEXTURE0 + UNIT_SCRATCH);
    glBindTexture(GL_TEXTURE_2D, depth);
    light_.ask(program, SIDE, SIDE);
}

bool LightReach::looked(const Sight& sight) const {
    return sight_.still == sight.still && sight_.width == sight.width &&
           sight_.height == sight.height &&
           std::memcmp(&sight_.to_lamp, &sight.to_lamp, sizeof sight.to_lamp) == 0;
}

void LightReach::look(GLuint depth, const Sight& sight, ProgramStore& programs) {
    sight_ = sight;
    // With no squares, `each_seen` answers false until the new answer is there. `sight_` is set
    // already, so `looked` keeps the same question from being put twice.
    squares_.clear();
    rows_.clear();
    const GLuint program = programs.post("seen_places");
    glUseProgram(program);
    glUniform1i(glGetUniformLocation(program, "square"), SQUARE);
    glUniformMatrix4fv(glGetUniformLocation(program, "to_lamp"), 1, GL_FALSE, sight.to_lamp.data());
    glActiveTexture(GL_TEXTURE0 + UNIT_SCRATCH);
    glBindTexture(GL_TEXTURE_2D, depth);
    // Rounded up, so that the rim has squares too: 1001 pixels make 126.
    seen_.ask(program, (sight.width + SQUARE - 1) / SQUARE, (sight.height + SQUARE - 1) / SQUARE);
}

void LightReach::listen() {
    std::vector<LateAnswer::Cell> cells;
    if (light_.take(cells))
        find_farthest(cells);
    if (!seen_.take(cells))
        return;
    // The least and the greatest place on an axis.
    const auto ends = [](std::uint32_t both) {
        // Two ends share one number, the least in the low 16 bits: 0 becomes -1 and 65535 becomes
        // 1.
        const auto at = [](std::uint32_t end) {
            return static_cast<float>(end) / 65535.0f * 2.0f - 1.0f;
        };
        return std::pair(at(both & 0xFFFFu), at(both >> 16));
    };
    squares_.reserve(cells.size());
    for (const auto& [x, y, z, rest] : cells) {
        const auto [left, right] = ends(x);
        const auto [low, high] = ends(y);
        const auto [near, far] = ends(z);
        const auto number = [](float at) { return static_cast<std::uint8_t>(cell(at)); };
        if (squares_.size() % ROW == 0)
            rows_.emplace_back();
        squares_.push_back({number(left), number(low), number(right), number(high), near, far});
        rows_.back().add(Box{{left, low, near}, {right, high, far}});
    }
}

// A place at the soft edge of a still shadow is lit past that shadow's rim.
void LightReach::find_farthest(const std::vector<LateAnswer::Cell>& cells) {
    constexpr float OFF = 8.0f;  // texels that programs hold a place toward the lamp, and some more
    // Rounded up to whole cells: a map of 2048 has 8 texels to a cell, so 14 texels aside make 2
    // cells.
    const int texels = std::max(map_size_ / SIDE, 1), most_aside = (soft + texels - 1) / texels;
    std::vector<float> own(farthest_.size());
    for (std::size_t i = 0; i < cells.size(); ++i)
        own[i] = static_cast<float>(cells[i][0]) / 65535.0f * 2.0f - 1.0f +
                 2.0f * OFF / static_cast<float>(map_size_);
    const auto widen = [&](int step, int (*along)(int)) {
        for (int i = 0; i < SIDE * SIDE; ++i) {
            float most = -1.0f;
            // The bounds are checked along the axis, since a step past the end of a row would land
            // in the next one.
            for (int aside = -most_aside; aside <= most_aside; ++aside)
                if (const int at = along(i) + aside; at >= 0 && at < SIDE)
                    most = std::max(most, own[static_cast<std::size_t>(i + aside * step)]);
            farthest_[static_cast<std::size_t>(i)] = most;
        }
        own = farthest_;
    };
    // The second pass reads what the first has written, so a cell ends up with the greatest value
    // of the whole square round it: 5 by 5 cells when `most_aside` is 2.
    widen(1, [](int i) { return i % SIDE; });
    widen(SIDE, [](int i) { return i / SIDE; });
}

void LightReach::begin_shadows() {
    shadows_.resize(std::size_t{SIDE} * SIDE);
    // Only the rectangle that was written to is emptied. At first `dark_` is empty, and the loop
    // does not run.
    for (int y = dark_.low; y <= dark_.high; ++y)
        std::fill_n(shadows_.begin() + y * SIDE + dark_.left, dark_.right - dark_.left + 1, Box{});
    dark_ = {};
    all_shadows_ = {};
}

bool LightReach::falls_near(const Box& box) const {
    constexpr float FLAT = 1e-4f;
    return box.overlaps(all_shadows_, -FLAT);
}

bool LightReach::falls_on(const Box& box) const {
    return falls_near(box) && any_shadow_in(box, [](const Box&) { return true; });
}

void LightReach::add_shadow(const Box& caster) {
    // `cell` clamps, so a caster wholly beside the map would otherwise darken the cells at its
    // rim.
    if (caster.empty() || caster.max.x < -1.0f || caster.min.x > 1.0f || caster.max.y < -1.0f ||
        caster.min.y > 1.0f)
        return;
    all_shadows_.add(caster).add(Vec3{caster.max.x, caster.max.y, 1.0f});
    const Cells behind{cell(caster.min.x), cell(caster.min.y), cell(caster.max.x),
                       cell(caster.max.y)};
    dark_ = {std::min(dark_.left, behind.left), std::min(dark_.low, behind.low),
             std::max(dark_.right, behind.right), std::max(dark_.high, behind.high)};
    // Each cell gets only its own piece of the caster, drawn out to the far end. A caster from x =
    // 0 to 0.01 touches cells 128 and 129, which meet at 0.0078.
    for (int y = behind.low; y <= behind.high; ++y) {
        for (int x = behind.left; x <= behind.right; ++x) {
            const Vec3 from{corner(x), corner(y), caster.min.z},
                to{corner(x + 1), corner(y + 1), 1.0f};
            shadows_[static_cast<std::size_t>(y * SIDE + x)].add(
                Box{max(from, caster.min), min(to, Vec3{caster.max.x, caster.max.y, 1.0f})});
        }
    }
}
