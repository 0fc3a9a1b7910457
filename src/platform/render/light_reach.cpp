#include "platform/render/light_reach.h"

#include <cstring>

void LightReach::measure(GLuint depth, int size, ProgramStore& programs) {
    map_size_ = size;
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
    places_.clear();
    const GLuint program = programs.post("seen_places");
    glUseProgram(program);
    glUniform1i(glGetUniformLocation(program, "square"), SQUARE);
    glUniformMatrix4fv(glGetUniformLocation(program, "to_lamp"), 1, GL_FALSE, sight.to_lamp.data());
    glActiveTexture(GL_TEXTURE0 + UNIT_SCRATCH);
    glBindTexture(GL_TEXTURE_2D, depth);
    seen_.ask(program, (sight.width + SQUARE - 1) / SQUARE, (sight.height + SQUARE - 1) / SQUARE);
}

void LightReach::listen() {
    std::vector<LateAnswer::Cell> cells;
    if (light_.take(cells))
        find_farthest(cells);
    if (!seen_.take(cells))
        return;
    const auto least = [](std::uint32_t both) {
        return static_cast<float>(both & 0xFFFFu) / 65535.0f * 2.0f - 1.0f;
    };
    for (const auto& [x, y, z, rest] : cells)
        places_.push_back(
            {{least(x), least(y), least(z)}, {least(x >> 16), least(y >> 16), least(z >> 16)}});
}

// A place at the soft edge of a still shadow is lit past that shadow's rim.
void LightReach::find_farthest(const std::vector<LateAnswer::Cell>& cells) {
    constexpr float OFF = 8.0f;  // texels that programs hold a place toward the lamp, and some more
    const int texels = std::max(map_size_ / SIDE, 1), most_aside = (soft + texels - 1) / texels;
    std::vector<float> own(farthest_.size());
    for (std::size_t i = 0; i < cells.size(); ++i)
        own[i] = static_cast<float>(cells[i][0]) / 65535.0f * 2.0f - 1.0f +
                 2.0f * OFF / static_cast<float>(map_size_);
    const auto widen = [&](int step, int (*along)(int)) {
        for (int i = 0; i < SIDE * SIDE; ++i) {
            float most = -1.0f;
            for (int aside = -most_aside; aside <= most_aside; ++aside)
                if (const int at = along(i) + aside; at >= 0 && at < SIDE)
                    most = std::max(most, own[static_cast<std::size_t>(i + aside * step)]);
            farthest_[static_cast<std::size_t>(i)] = most;
        }
        own = farthest_;
    };
    widen(1, [](int i) { return i % SIDE; });
    widen(SIDE, [](int i) { return i / SIDE; });
}

bool LightReach::comes_to(const Box& place) const {
    for (int y = cell(place.min.y); y <= cell(place.max.y); ++y)
        for (int x = cell(place.min.x); x <= cell(place.max.x); ++x)
            if (place.min.z <= farthest_[static_cast<std::size_t>(y * SIDE + x)])
                return true;
    return false;
}

void LightReach::begin_shadows() {
    shadows_.resize(std::size_t{SIDE} * SIDE);
    for (int i = first_row_ * SIDE; i < (last_row_ + 1) * SIDE; ++i)  // nearly all are empty still
        shadows_[static_cast<std::size_t>(i)] = {};
    first_row_ = SIDE;
    last_row_ = -1;
    all_shadows_ = {};
}

bool LightReach::falls_on(const Box& box) const {
    constexpr float FLAT = 1e-4f;
    bool falls = false;
    if (!box.overlaps(all_shadows_, -FLAT))
        return false;
    each_shadow_in(box, [&](const Box&) { falls = true; });
    return falls;
}

void LightReach::add_shadow(const Box& caster) {
    if (caster.empty() || caster.max.x < -1.0f || caster.min.x > 1.0f || caster.max.y < -1.0f ||
        caster.min.y > 1.0f)
        return;
    all_shadows_.add(caster).add(Vec3{caster.max.x, caster.max.y, 1.0f});
    first_row_ = std::min(first_row_, cell(caster.min.y));
    last_row_ = std::max(last_row_, cell(caster.max.y));
    for (int y = cell(caster.min.y); y <= cell(caster.max.y); ++y) {
        for (int x = cell(caster.min.x); x <= cell(caster.max.x); ++x) {
            const Vec3 from{corner(x), corner(y), caster.min.z},
                to{corner(x + 1), corner(y + 1), 1.0f};
            shadows_[static_cast<std::size_t>(y * SIDE + x)].add(
                Box{max(from, caster.min), min(to, Vec3{caster.max.x, caster.max.y, 1.0f})});
        }
    }
}
