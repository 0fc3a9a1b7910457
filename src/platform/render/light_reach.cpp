#include "platform/render/light_reach.h"

LightReach::~LightReach() {
    if (asked_)
        glDeleteSync(asked_);
}

void LightReach::measure(GLuint depth, int size, float near_share, ProgramStore& programs) {
    near_share_ = near_share;
    std::ranges::fill(cells_, Ends().set());
    std::ranges::fill(farthest_, 1.0f);
    constexpr GLsizeiptr BYTES = GLsizeiptr{SIDE} * SIDE * SLICES / 8;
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
    constexpr GLsizeiptr BYTES = GLsizeiptr{SIDE} * SIDE * SLICES / 8;
    if (!asked_ || glClientWaitSync(asked_, GL_SYNC_FLUSH_COMMANDS_BIT, 0) == GL_TIMEOUT_EXPIRED)
        return;
    glDeleteSync(asked_);
    asked_ = nullptr;
    glBindBuffer(GL_PIXEL_PACK_BUFFER, answer_);
    const auto* read = static_cast<const std::uint32_t*>(
        glMapBufferRange(GL_PIXEL_PACK_BUFFER, 0, BYTES, GL_MAP_READ_BIT));
    if (read) {
        for (std::size_t i = 0; i < cells_.size(); ++i) {
            cells_[i].reset();
            for (std::size_t part = 0; part < 4; ++part)
                cells_[i] |= Ends(read[i * 4 + part]) << part * 32;
        }
        glUnmapBuffer(GL_PIXEL_PACK_BUFFER);
        find_farthest();
        widen_ends();
    }
    glBindBuffer(GL_PIXEL_PACK_BUFFER, 0);
}

void LightReach::find_farthest() {
    constexpr int ASIDE = 2;  // cells: programs look there for the shadow's soft edge
    std::vector<float> own(farthest_.size());
    for (std::size_t i = 0; i < cells_.size(); ++i) {
        std::size_t last = SLICES;
        while (last > 0 && !cells_[i][last - 1])
            --last;
        own[i] = last == SLICES ? 1.0f : slice_at(last) + CELL;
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

// A place at the soft edge of a still shadow is lit past that shadow's rim: the next cell knows it.
// A surface that shows only there may slant on the way.
void LightReach::widen_ends() {
    const auto near = [](const Ends& ends) { return ends | ends << 1 | ends >> 1; };
    for (const int step : {1, SIDE}) {
        const std::vector<Ends> own = cells_;
        const auto widen = [&](int at, int next) {
            const Ends &here = own[static_cast<std::size_t>(at)],
                       &there = own[static_cast<std::size_t>(next)];
            cells_[static_cast<std::size_t>(at)] |= there | near(there & ~near(here));
        };
        for (int i = 0; i < SIDE * SIDE; ++i) {
            const int along = step == 1 ? i % SIDE : i / SIDE;
            if (along > 0)
                widen(i, i - step);
            if (along < SIDE - 1)
                widen(i, i + step);
        }
    }
}

void LightReach::begin_shadows() {
    shadows_.resize(std::size_t{SIDE} * SIDE);
    for (int i = first_row_ * SIDE; i < (last_row_ + 1) * SIDE; ++i)  // nearly all are empty still
        shadows_[static_cast<std::size_t>(i)] = {};
    first_row_ = SIDE;
    last_row_ = -1;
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
