#include "platform/render/light_reach.h"

#include <cstring>

LightReach::~LightReach() {
    if (asked_)
        glDeleteSync(asked_);
}

void LightReach::measure(GLuint depth, int size, float near_share, ProgramStore& programs) {
    near_share_ = near_share;
    std::ranges::fill(cells_, ANYWHERE);
    std::ranges::fill(farthest_, 1.0f);
    constexpr GLsizeiptr BYTES = GLsizeiptr{SIDE} * SIDE * sizeof(Stretches);
    if (!texture_) {
        texture_ = GlTexture::make();
        framebuffer_ = GlFramebuffer::make();
        answer_ = GlBuffer::make();
        nothing_ = GlVertexArray::make();
        glActiveTexture(GL_TEXTURE0 + UNIT_SCRATCH);
        glBindTexture(GL_TEXTURE_2D, texture_);
        glTexStorage2D(GL_TEXTURE_2D, 1, GL_RGBA32UI, SIDE, SIDE);
        glBindFramebuffer(GL_FRAMEBUFFER, framebuffer_);
        glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, texture_, 0);
        glBindBuffer(GL_PIXEL_PACK_BUFFER, answer_);
        glBufferData(GL_PIXEL_PACK_BUFFER, BYTES, nullptr, GL_STREAM_READ);
    }
    const GLuint program = programs.post("light_reach");
    glUseProgram(program);
    glUniform1i(glGetUniformLocation(program, "cell"), size / SIDE);
    glUniform1f(glGetUniformLocation(program, "near_share"), near_share);
    glActiveTexture(GL_TEXTURE0 + UNIT_SCRATCH);
    glBindTexture(GL_TEXTURE_2D, depth);
    glBindFramebuffer(GL_FRAMEBUFFER, framebuffer_);
    glViewport(0, 0, SIDE, SIDE);
    glDisable(GL_DEPTH_TEST);
    glBindVertexArray(nothing_);
    glDrawArrays(GL_TRIANGLES, 0, 3);
    glBindVertexArray(0);

    glBindBuffer(GL_PIXEL_PACK_BUFFER, answer_);
    glPixelStorei(GL_PACK_ALIGNMENT, 1);
    glReadPixels(0, 0, SIDE, SIDE, GL_RGBA_INTEGER, GL_UNSIGNED_INT, nullptr);
    glBindBuffer(GL_PIXEL_PACK_BUFFER, 0);
    if (asked_)
        glDeleteSync(asked_);
    asked_ = glFenceSync(GL_SYNC_GPU_COMMANDS_COMPLETE, 0);
}

void LightReach::listen() {
    constexpr GLsizeiptr BYTES = GLsizeiptr{SIDE} * SIDE * sizeof(Stretches);
    if (!asked_ || glClientWaitSync(asked_, GL_SYNC_FLUSH_COMMANDS_BIT, 0) == GL_TIMEOUT_EXPIRED)
        return;
    glDeleteSync(asked_);
    asked_ = nullptr;
    glBindBuffer(GL_PIXEL_PACK_BUFFER, answer_);
    const auto* read = static_cast<const std::uint32_t*>(
        glMapBufferRange(GL_PIXEL_PACK_BUFFER, 0, BYTES, GL_MAP_READ_BIT));
    if (read) {
        std::memcpy(cells_.data(), read, BYTES);
        glUnmapBuffer(GL_PIXEL_PACK_BUFFER);
        find_farthest();
    }
    glBindBuffer(GL_PIXEL_PACK_BUFFER, 0);
}

void LightReach::find_farthest() {
    constexpr int ASIDE = 2;  // cells: programs look there for the shadow's soft edge
    std::vector<float> own(farthest_.size());
    for (std::size_t i = 0; i < cells_.size(); ++i) {
        float last = 0.0f;
        each(cells_[i], [&](const Stretch& part) { last = std::max(last, part.to); });
        own[i] = last == 1.0f ? 1.0f : depth_at(last) + CELL;
    }
    const auto widen = [&own, this](int step, int (*along)(int)) {
        for (int i = 0; i < SIDE * SIDE; ++i) {
            float most = -1.0f;
            for (int aside = -ASIDE; aside <= ASIDE; ++aside)
                if (const int at = along(i) + aside; at >= 0 && at < SIDE)
                    most = std::max(most, own[static_cast<std::size_t>(i + aside * step)]);
            farthest_[static_cast<std::size_t>(i)] = most;
        }
        own = farthest_;
    };
    widen(1, [](int i) { return i % SIDE; });
    widen(SIDE, [](int i) { return i / SIDE; });
}

// A place at the soft edge of a still shadow is lit past that shadow's rim: the next cell knows it,
// and a surface that shows only there may slant on the way. Where all is one surface, no rim is
// near.
void LightReach::find_lit(int cell, std::vector<Stretch>& lit) const {
    constexpr float THIN = 0.001f, APART = 0.004f;
    constexpr float BETWEEN = 0.35f;  // of what it slants in a cell: points between those measured
    lit.clear();
    const auto grown = [](Stretch s, float share, float by) {
        const float more = (s.to - s.from) * share + by;
        return Stretch{s.from - more, s.to + more};
    };
    const auto add = [&](const Stretch& s) {
        if (s.from < 1.0f)  // else nothing is there
            lit.push_back(s);
    };
    each(cells_[static_cast<std::size_t>(cell)], add);
    bool smooth = lit.size() == 1 && lit[0].to < 1.0f;
    const std::size_t own = lit.size();
    const int column = cell % SIDE, row = cell / SIDE;
    for (int y = std::max(row - 1, 0); y <= std::min(row + 1, SIDE - 1); ++y) {
        for (int x = std::max(column - 1, 0); x <= std::min(column + 1, SIDE - 1); ++x) {
            if (y * SIDE + x == cell)
                continue;
            each(cells_[static_cast<std::size_t>(y * SIDE + x)], [&](const Stretch& s) {
                const Stretch near = grown(s, 0.6f, APART);
                smooth = smooth && near.from <= lit[0].to && near.to >= lit[0].from;
                add(grown(s, 1.0f, APART));
            });
        }
    }
    if (smooth)
        lit.resize(1);
    for (std::size_t i = 0; i < std::min(own, lit.size()); ++i)
        lit[i] = grown(lit[i], BETWEEN, THIN);
    std::ranges::sort(lit, {}, &Stretch::from);
    std::size_t last = 0;
    for (const Stretch& s : lit) {
        if (s.from <= lit[last].to)
            lit[last].to = std::max(lit[last].to, s.to);
        else
            lit[++last] = s;
    }
    lit.resize(std::min(lit.size(), last + 1));
    for (Stretch& s : lit)
        s = {std::max(s.from, 0.0f), std::min(s.to, 1.0f)};
}

void LightReach::begin_shadows() {
    shadows_.resize(std::size_t{SIDE} * SIDE);
    for (int i = first_row_ * SIDE; i < (last_row_ + 1) * SIDE; ++i)  // nearly all are empty still
        shadows_[static_cast<std::size_t>(i)] = {};
    first_row_ = SIDE;
    last_row_ = -1;
}

void LightReach::add_caster(const Box& seen) {
    if (!(seen.max.x >= -1.0f && seen.min.x <= 1.0f && seen.max.y >= -1.0f && seen.min.y <= 1.0f))
        return;
    const int left = cell(seen.min.x), right = cell(seen.max.x), low = cell(seen.min.y),
              high = cell(seen.max.y);
    casters_.resize(std::size_t{SIDE} * SIDE);
    first_caster_ = std::min(first_caster_, low);
    last_caster_ = std::max(last_caster_, high);
    for (int y = low; y <= high; ++y)
        for (int x = left; x <= right; ++x)
            casters_[static_cast<std::size_t>(y * SIDE + x)].add(
                Box{max(seen.min, {corner(x), corner(y), seen.min.z}),
                    min(seen.max, {corner(x + 1), corner(y + 1), seen.max.z})});
}

void LightReach::spread(float aside) {
    for (int i = first_caster_ * SIDE; i < (last_caster_ + 1) * SIDE; ++i) {
        Box& caster = casters_[static_cast<std::size_t>(i)];
        if (!caster.empty())
            add_shadow(
                {caster.min - Vec3{aside, aside, 0.01f}, caster.max + Vec3{aside, aside, 0.0f}});
        caster = {};
    }
    first_caster_ = SIDE;
    last_caster_ = -1;
}

bool LightReach::falls_on(const Box& box) const {
    bool falls = false;
    each_shadow_in(box, [&](const Box&) { falls = true; });
    return falls;
}

void LightReach::add_shadow(const Box& caster) {
    if (caster.empty() || caster.max.x < -1.0f || caster.min.x > 1.0f || caster.max.y < -1.0f ||
        caster.min.y > 1.0f)
        return;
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
