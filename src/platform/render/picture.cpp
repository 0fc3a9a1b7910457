/*
 * Holds the buffers of a 3D picture and turns what was drawn into the finished image. begin makes
 * the buffers and binds scene_; after the drawing, keep and keep_far move the changed parts into
 * near_ and far_ and note them in fresh_. finish then runs its steps in order: smooth edges,
 * spread the glow, mark the tiles that changed, grade them into finished_, and show that. Since
 * finished_ lasts from one picture to the next, fresh_ has to name whatever changed. prepare runs
 * the same steps one at a time ahead of need.
 */
#include "platform/render/picture.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <utility>

#include "platform/base/log.h"

namespace {

constexpr int GLOW_STEPS[3] = {4, 8, 32};  // how much smaller each layer of the glow is
constexpr float GLOW_SIGMA[3] = {1.25f, 2.25f, 1.9f};
constexpr int TILE = 32;        // pixels; each takes two triangles, marked or not
constexpr int EDGES_REACH = 5;  // pixels that soft edges look aside

// Leaves this unit active, so the glTex calls and glGenerateMipmap that follow a bind act on this
// texture.
void bind(int unit, GLuint texture) {
    glActiveTexture(GL_TEXTURE0 + static_cast<GLenum>(unit));
    glBindTexture(GL_TEXTURE_2D, texture);
}

// These act on the program in use, so glUseProgram comes first. A name the program does not have
// gives location -1, which OpenGL ignores.
void set(GLuint program, const char* name, float v) {
    glUniform1f(glGetUniformLocation(program, name), v);
}
void set(GLuint program, const char* name, int v) {
    glUniform1i(glGetUniformLocation(program, name), v);
}
void set(GLuint program, const char* name, Vec2 v) {
    glUniform2f(glGetUniformLocation(program, name), v.x, v.y);
}
void set(GLuint program, const char* name, Vec3 v) {
    glUniform3f(glGetUniformLocation(program, name), v.x, v.y, v.z);
}

// The scissor would cut the blit as well, so it goes off here, and copy() turns it on again if it
// was. Source and target are the same rectangle, as OpenGL ES demands when it resolves samples.
void blit(const RedrawArea::Part& p, GLbitfield what) {
    glDisable(GL_SCISSOR_TEST);
    glBlitFramebuffer(p.left, p.low, p.right, p.high, p.left, p.low, p.right, p.high, what,
                      GL_NEAREST);
}

// Blurs keep their size on every screen: they were tuned at these heights.
float unit_pixels(int width, int height) {
    // A landscape picture 1080 high gives 1080 / 540 * 0.75 = 1.5, an upright one 2340 high gives
    // 2. A square counts as landscape.
    return height > width ? static_cast<float>(height) / 1170.0f
                          : static_cast<float>(height) / 540.0f * 0.75f;
}

bool glows(const Environment& look) {
    return look.glow && look.glow_intensity > 0.0f;
}

float far_blur_pixels(const Environment& look, const ScenePicture::Size& size) {
    return look.far_blur * 1.2f * unit_pixels(size.width, size.height);
}

}  // namespace

ScenePicture::Size ScenePicture::Size::small() const {
    const auto like = [](int side) {
        return std::has_single_bit(static_cast<unsigned>(side)) ? 32 : 37;
    };
    return {like(width), like(height), samples, half_float};
}

// Leaves the layer's framebuffer bound, so callers bind scene_ again before they draw the scene.
// With more than one level the filter reads the smaller ones too, which must then be filled, as
// bind_copy does. Clamping keeps blurs from reading the opposite edge.
void ScenePicture::make_layer(Layer& layer, int width, int height, int levels) const {
    layer = {GlTexture::make(), GlFramebuffer::make(), width, height};
    bind(UNIT_SCRATCH, layer.texture);
    glTexStorage2D(GL_TEXTURE_2D, levels, size_.half_float ? GL_RGBA16F : GL_RGBA8, width, height);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER,
                    levels > 1 ? GL_LINEAR_MIPMAP_LINEAR : GL_LINEAR);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
    glBindFramebuffer(GL_FRAMEBUFFER, layer.framebuffer);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, layer.texture, 0);
}

// Needed again whenever drawn_ changes, because the framebuffer holds on to the texture it was
// given, not to the member.
void ScenePicture::attach_drawn() const {
    glBindFramebuffer(GL_FRAMEBUFFER, scene_);
    glFramebufferTexture2DMultisampleEXT(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D,
                                         drawn_.texture, 0, size_.samples);
}

// `inside`: only the depth is needed, and the GPU keeps its samples to itself.
std::shared_ptr<ScenePicture::Samples> ScenePicture::samples_for(const Size& size, bool inside) {
    // Each thread that draws has a context of its own.
    static thread_local std::vector<std::pair<Size, std::weak_ptr<Samples>>> all;
    std::erase_if(all, [](const auto& known) { return known.second.expired(); });
    for (const auto& [like, known] : all)
        if (like == size)
            return known.lock();
    // One sample is asked for as 0, which gives a plain buffer.
    const auto make = [&](GLenum format) {
        GlRenderbuffer buffer = GlRenderbuffer::make();
        glBindRenderbuffer(GL_RENDERBUFFER, buffer);
        (inside ? glRenderbufferStorageMultisampleEXT : glRenderbufferStorageMultisample)(
            GL_RENDERBUFFER, size.samples > 1 ? size.samples : 0, format, size.width, size.height);
        return buffer;
    };
    // An iPhone shows the buffer that is bound: its own must be again.
    GLint shown = 0;
    glGetIntegerv(GL_RENDERBUFFER_BINDING, &shown);
    auto samples = std::make_shared<Samples>();
    // When the samples stay inside the GPU, the colour goes to the texture of drawn_ instead.
    if (!inside)
        samples->color = make(size.half_float ? GL_RGBA16F : GL_RGBA8);
    samples->depth = make(GL_DEPTH_COMPONENT24);
    glBindRenderbuffer(GL_RENDERBUFFER, static_cast<GLuint>(shown));
    all.emplace_back(size, samples);
    return samples;
}

// Has to come before the scene is drawn, and leaves scene_ bound with a viewport of its full size.
// Buffers are made anew when the size, the samples or the format differ from the last call;
// otherwise the earlier picture stays, so that parts of it can be replaced.
void ScenePicture::begin(const Size& size) {
    if (size_ != size) {
        size_ = size;
        static const bool tiled = has_gl_extension("GL_EXT_multisampled_render_to_texture");
        const bool inside = tiled && size.samples > 1;
        scene_ = GlFramebuffer::make();
        drawn_ = {};
        // Let go first, so that the old buffers need not exist beside the new ones if nobody else
        // uses them.
        samples_.reset();
        samples_ = samples_for(size, inside);
        if (inside) {
            make_layer(drawn_, size.width, size.height);
            attach_drawn();
        }
        glBindFramebuffer(GL_FRAMEBUFFER, scene_);
        if (!inside)
            glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_RENDERBUFFER,
                                      samples_->color);
        glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_RENDERBUFFER,
                                  samples_->depth);
        if (glCheckFramebufferStatus(GL_FRAMEBUFFER) != GL_FRAMEBUFFER_COMPLETE)
            log_error("The GPU refuses the picture's buffers");
        make_layer(near_, size.width, size.height);
        // These have the old size. They are made again when they are next needed.
        forget_copy();
        forget_far();
        smooth_ = {};
        const float unit = unit_pixels(size.width, size.height);
        for (std::size_t i = 0; i < glow_.size(); ++i) {
            // Sides of a glow layer: for 1920x1080 the unit is 1.5, so the first is 1920 / 1.5 / 4
            // = 320 by 180, the second 160 by 90 and the last 40 by 22. None gets below 8.
            const auto part = [&](int pixels) {
                return std::max(8, static_cast<int>(static_cast<float>(pixels) / unit /
                                                    static_cast<float>(GLOW_STEPS[i])));
            };
            for (Layer* layer : {&glow_[i].now, &glow_[i].before, &glow_[i].half_done})
                make_layer(*layer, part(size.width), part(size.height));
        }
        make_layer(hot_, glow_[0].now.width, glow_[0].now.height);
        // One pixel for each tile, rounded up so that a cut tile at the edge counts: 1080 / 32
        // gives 34 rows.
        make_layer(tiles_, (size.width + TILE - 1) / TILE, (size.height + TILE - 1) / TILE);
        // Without finished_, finish treats the whole picture as changed.
        finished_ = {};
        fresh_.clear();
    }
    // Made once, whatever the size. nothing_ is a vertex array without any data, for passes whose
    // programs get none. nothing_far_ is a black pixel at the farthest distance, which takes the
    // place of a far picture when there is none.
    if (!nothing_) {
        nothing_ = GlVertexArray::make();
        nothing_far_ = GlTexture::make();
        constexpr std::uint8_t NOTHING[4] = {0, 0, 0, 255};
        bind(UNIT_SCRATCH, nothing_far_);
        glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA, 1, 1, 0, GL_RGBA, GL_UNSIGNED_BYTE, NOTHING);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
    }
    glBindFramebuffer(GL_FRAMEBUFFER, scene_);
    glViewport(0, 0, size.width, size.height);
}

// Eight bits hold light as the root of a third of it, which leaves room for light up to 3 and
// gives dark tones finer steps. Light of 0.75 is kept as sqrt(0.25) = 0.5, white as 0.577, and
// anything above 3 as 1. Half floats keep it unchanged.
Color ScenePicture::stored(Color color) const {
    const Color c = color.to_linear();
    const auto as_kept = [&](float v) {
        return size_.half_float ? v : std::sqrt(std::clamp(v / 3.0f, 0.0f, 1.0f));
    };
    return {as_kept(c.r), as_kept(c.g), as_kept(c.b), 0.0f};
}

void ScenePicture::clear(Color background, bool transparent) const {
    const Color c = stored(background);
    if (transparent)  // alpha is the distance: nothing lies farthest away
        glClearColor(0.0f, 0.0f, 0.0f, 1.0f);
    else
        glClearColor(c.r, c.g, c.b, 0.0f);
    glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
}

// Sets the depth to the nearest value, so under the usual test for nearer things nothing drawn
// later gets through. Like any clear it keeps to the scissor. The clear value goes back to 1
// because clear() relies on it.
void ScenePicture::cover() {
    glClearDepthf(0.0f);
    glClear(GL_DEPTH_BUFFER_BIT);
    glClearDepthf(1.0f);
}

// Takes what is drawn so far out of scene_, so that later draws can read it. With `apart` the
// colour goes to near_copy_, which join_copy then lays together with the far picture into copy_;
// that is why copy_ is made in both cases. Afterwards scene_ is bound again and the drawing can go
// on.
void ScenePicture::copy(Parts parts, bool depth, bool apart) {
    if (!copy_.texture) {
        // Enough levels to get down to one pixel: for 1920x1080, log2 is 10.9, so 11.
        const int levels = 1 + static_cast<int>(std::log2(std::max(size_.width, size_.height)));
        make_layer(copy_, size_.width, size_.height, levels);
    }
    if (apart && !near_copy_.texture)
        make_layer(near_copy_, size_.width, size_.height);
    if (depth && !depth_copy_) {
        depth_copy_ = GlTexture::make();
        bind(UNIT_SCRATCH, depth_copy_);
        // The same format as the depth of scene_, without which OpenGL refuses to blit it.
        glTexStorage2D(GL_TEXTURE_2D, 1, GL_DEPTH_COMPONENT24, size_.width, size_.height);
        // Depth read as plain numbers cannot be filtered linearly in OpenGL ES: the texture would
        // count as incomplete.
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
    }
    glBindFramebuffer(GL_READ_FRAMEBUFFER, scene_);
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, apart ? near_copy_.framebuffer : copy_.framebuffer);
    // Attached at each copy, because one depth texture serves both framebuffers.
    if (depth)
        glFramebufferTexture2D(GL_DRAW_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_TEXTURE_2D, depth_copy_,
                               0);
    const GLboolean cut = glIsEnabled(GL_SCISSOR_TEST);
    for (const RedrawArea::Part& part : parts)
        blit(part, GL_COLOR_BUFFER_BIT | (depth ? GL_DEPTH_BUFFER_BIT : 0u));
    glBindFramebuffer(GL_FRAMEBUFFER, scene_);
    if (cut)
        glEnable(GL_SCISSOR_TEST);
}

// One pixel is enough to make the textures and go through the calls of a real copy once.
void ScenePicture::try_copy(bool depth) {
    constexpr RedrawArea::Part PIXEL{0, 0, 1, 1};
    copy({&PIXEL, 1}, depth, false);
    bind_copy();
}

void ScenePicture::forget_copy() {
    copy_ = {};
    near_copy_ = {};
    depth_copy_ = {};
}

// join() draws the parts in fresh_, so these are added for the call and then taken off, lest
// finish take them for changes. It leaves the framebuffer of copy_ bound, and the scissor,
// blending and depth test off.
void ScenePicture::join_copy(Parts parts, ProgramStore& programs) {
    const std::size_t far = fresh_.size();
    fresh_.insert(fresh_.end(), parts.begin(), parts.end());
    join(near_copy_, copy_, programs);
    fresh_.resize(far);
}

// The blits write just the largest level, so the smaller ones are made again here. That must come
// before the depth is bound, which makes another unit active.
void ScenePicture::bind_copy() const {
    bind(UNIT_SCENE, copy_.texture);
    glGenerateMipmap(GL_TEXTURE_2D);
    bind(UNIT_DEPTH, depth_copy_);
}

// Draws one triangle over the whole layer. Program, textures and nothing_ must be bound already,
// and the scissor off.
void ScenePicture::fill(const Layer& layer) {
    glBindFramebuffer(GL_FRAMEBUFFER, layer.framebuffer);
    const GLenum old = GL_COLOR_ATTACHMENT0;
    glInvalidateFramebuffer(GL_FRAMEBUFFER, 1, &old);  // all of it is drawn anew
    glViewport(0, 0, layer.width, layer.height);
    glDrawArrays(GL_TRIANGLES, 0, 3);
    ++draw_calls_;
}

// Only in the parts that changed: to read all of a picture costs as much as to draw it.
void ScenePicture::find_hot(const Environment& look, ProgramStore& programs) {
    const float unit = unit_pixels(size_.width, size_.height);
    const GLuint hot = programs.post("hot");
    glUseProgram(hot);
    bind(UNIT_SCRATCH, near_.texture);
    bind_far(UNIT_OWN);
    set(hot, "far_picture", UNIT_OWN);
    set(hot, "pixel",
        Vec2{unit / static_cast<float>(size_.width), unit / static_cast<float>(size_.height)});
    set(hot, "threshold", look.glow_threshold);
    set(hot, "bloom", look.glow_bloom);
    set(hot, "exposure", look.exposure);
    glBindFramebuffer(GL_FRAMEBUFFER, hot_.framebuffer);
    glViewport(0, 0, hot_.width, hot_.height);
    glEnable(GL_SCISSOR_TEST);
    for (const RedrawArea::Part& part : fresh_) {
        // The program is told a step of one unit, so a changed pixel can matter to neighbours that
        // far away. At a unit of 1.5 the part grows by 2 + 1 = 3 pixels.
        const RedrawArea::Part wide = part.grown(static_cast<int>(std::ceil(unit)) + 1);
        // Scaled down to hot_, rounding outwards. From 1920 to 320 wide, pixels 100 to 130 become
        // 16 to 21 + 1 = 22, a width of 6. The rest of hot_ keeps what earlier pictures left
        // there, which is why this does not go through fill().
        const int left = std::max(wide.left, 0) * hot_.width / size_.width,
                  low = std::max(wide.low, 0) * hot_.height / size_.height;
        glScissor(left, low, wide.right * hot_.width / size_.width + 1 - left,
                  wide.high * hot_.height / size_.height + 1 - low);
        glDrawArrays(GL_TRIANGLES, 0, 3);
        ++draw_calls_;
    }
    glDisable(GL_SCISSOR_TEST);
}

// Blurs each layer in two passes, across into half_done and then down into now. The first layer
// reads hot_, each later one the layer just finished, so the order matters. These passes cover
// whole layers, since a blur carries a change beyond its part.
void ScenePicture::spread_glow(ProgramStore& programs) {
    const GLuint blur = programs.post("blur");
    glUseProgram(blur);
    for (std::size_t i = 0; i < glow_.size(); ++i) {
        Glow& layer = glow_[i];
        // The last glow becomes `before`, for mark_glow to compare with.
        std::swap(layer.now, layer.before);
        set(blur, "sigma", GLOW_SIGMA[i]);
        bind(UNIT_SCRATCH, i ? glow_[i - 1].now.texture : hot_.texture);
        set(blur, "pixel", Vec2{1.0f / static_cast<float>(layer.now.width), 0.0f});
        fill(layer.half_done);
        bind(UNIT_SCRATCH, layer.half_done.texture);
        set(blur, "pixel", Vec2{0.0f, 1.0f / static_cast<float>(layer.now.height)});
        fill(layer.now);
    }
}

void ScenePicture::keep(Parts parts) {
    keep(parts, near_);
}

// make_far has to come first: keep() copies into the layer or swaps with it, and does not make it.
void ScenePicture::keep_far(Parts parts) {
    keep(parts, far_);
}

// joined_ is used just while there is a far picture, so it goes too. From then on bind_far gives
// nothing_far_.
void ScenePicture::forget_far() {
    far_ = {};
    joined_ = {};
}

// An existing far picture is left alone. A new one starts as background, which shows wherever no
// part has been kept yet.
void ScenePicture::make_far(Color background) {
    if (far_.texture)
        return;
    make_layer(far_, size_.width, size_.height);
    const Color c = stored(background);
    glBindFramebuffer(GL_FRAMEBUFFER, far_.framebuffer);
    glClearColor(c.r, c.g, c.b, 0.0f);
    glClear(GL_COLOR_BUFFER_BIT);
}

// Lays the near and the far picture together into `in`, in the parts of fresh_ alone; elsewhere
// `in` keeps its content. It ends with no vertex array bound and does not add to draw_calls_.
void ScenePicture::join(const Layer& near, const Layer& in, ProgramStore& programs) const {
    glDisable(GL_BLEND);
    glDisable(GL_DEPTH_TEST);
    glDisable(GL_CULL_FACE);
    glBindVertexArray(nothing_);
    const GLuint join = programs.post("join");
    glUseProgram(join);
    bind(UNIT_OWN, near.texture);
    bind(UNIT_OWN + 1, far_.texture);
    set(join, "near_picture", UNIT_OWN);
    set(join, "far_picture", UNIT_OWN + 1);
    glBindFramebuffer(GL_FRAMEBUFFER, in.framebuffer);
    glViewport(0, 0, size_.width, size_.height);
    glEnable(GL_SCISSOR_TEST);
    for (const RedrawArea::Part& part : fresh_) {
        glScissor(part.left, part.low, part.width(), part.height());
        glDrawArrays(GL_TRIANGLES, 0, 3);
    }
    glDisable(GL_SCISSOR_TEST);
    glBindVertexArray(0);
}

// Gives near_ to the unit where bind_copy puts the copy, so the one that is called last counts.
void ScenePicture::bind_near() {
    bind(UNIT_SCENE, near_.texture);
}

void ScenePicture::bind_far(int unit) const {
    bind(unit, far_.texture ? far_.texture : nothing_far_);
}

// `parts` must not be empty, as the first one is read. If that one is as large as the picture, it
// is taken to be all of it. Parts add up in fresh_ over several calls until finish or prepare
// clears them.
void ScenePicture::keep(Parts parts, Layer& in) {
    fresh_.insert(fresh_.end(), parts.begin(), parts.end());
    const RedrawArea::Part& first = parts.front();
    const bool whole = first.width() == size_.width && first.height() == size_.height;
    if (drawn_.texture && whole) {  // nothing need be copied: the two change places
        const GLenum depth = GL_DEPTH_ATTACHMENT;
        // Acts on the framebuffer that is bound, so scene_ must still be bound here.
        glInvalidateFramebuffer(GL_FRAMEBUFFER, 1, &depth);
        std::swap(drawn_, in);
        // drawn_ is now the texture that `in` had, with its older content, and scene_ still points
        // to the other.
        attach_drawn();
        return;
    }
    glBindFramebuffer(GL_READ_FRAMEBUFFER, scene_);
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, in.framebuffer);
    // The blit ends the pass: what a phone need not write out must be given up before it.
    const GLenum done[2] = {GL_DEPTH_ATTACHMENT, GL_COLOR_ATTACHMENT0};
    glInvalidateFramebuffer(GL_READ_FRAMEBUFFER, 1, done);
    for (const RedrawArea::Part& part : parts)
        blit(part, GL_COLOR_BUFFER_BIT);
    // The blits have read the colour, so now it can go as well. After this the content of scene_
    // is undefined.
    glInvalidateFramebuffer(GL_READ_FRAMEBUFFER, 1, done + 1);
}

void ScenePicture::smooth_edges(ProgramStore& programs) {
    if (!smooth_.texture)
        make_layer(smooth_, size_.width, size_.height);
    if (far_.texture) {
        if (!joined_.texture)
            make_layer(joined_, size_.width, size_.height);
        // The edge pass reads a single texture, so near and far must be one picture before it.
        join(near_, joined_, programs);
        // join() has unbound it, and the draws below need it.
        glBindVertexArray(nothing_);
    }
    const GLuint edges = programs.post("edges");
    glUseProgram(edges);
    bind(UNIT_SCRATCH, far_.texture ? joined_.texture : near_.texture);
    set(edges, "pixel",
        Vec2{1.0f / static_cast<float>(size_.width), 1.0f / static_cast<float>(size_.height)});
    glBindFramebuffer(GL_FRAMEBUFFER, smooth_.framebuffer);
    glViewport(0, 0, size_.width, size_.height);
    glEnable(GL_SCISSOR_TEST);
    for (const RedrawArea::Part& part : fresh_) {
        // A changed pixel alters the result for neighbours up to that many pixels away, so they
        // are smoothed again too.
        const RedrawArea::Part wide = part.grown(EDGES_REACH);
        glScissor(wide.left, wide.low, wide.width(), wide.height());
        glDrawArrays(GL_TRIANGLES, 0, 3);
        ++draw_calls_;
    }
    glDisable(GL_SCISSOR_TEST);
}

// Clears all tiles to 0 and then those that a changed part touches to 1, with the scissor as the
// brush, so no program is needed. `reach` is how far later passes carry a change, in pixels of the
// picture.
void ScenePicture::mark_parts(int reach) {
    glBindFramebuffer(GL_FRAMEBUFFER, tiles_.framebuffer);
    glClearColor(0.0f, 0.0f, 0.0f, 0.0f);
    glClear(GL_COLOR_BUFFER_BIT);
    glClearColor(1.0f, 1.0f, 1.0f, 1.0f);
    glEnable(GL_SCISSOR_TEST);
    for (const RedrawArea::Part& part : fresh_) {
        const RedrawArea::Part wide = part.grown(reach);
        // Rounds outwards to whole tiles: pixels 100 to 130 give 100 / 32 = 3 and (130 + 31) / 32
        // = 5, so tiles 3 and 4 are marked.
        const int left = std::max(wide.left, 0) / TILE, low = std::max(wide.low, 0) / TILE;
        glScissor(left, low, (wide.right + TILE - 1) / TILE - left,
                  (wide.high + TILE - 1) / TILE - low);
        glClear(GL_COLOR_BUFFER_BIT);
    }
    glDisable(GL_SCISSOR_TEST);
}

// Light that spreads may reach anywhere, and nearly always does not. Only the GPU can know: nobody
// waits for its answer but the next draw.
void ScenePicture::mark_glow(ProgramStore& programs) {
    // Has to run after mark_parts, whose clear would wipe these marks, and after spread_glow,
    // which has put the last glow into `before`.
    const GLuint moved = programs.post("glow_moved");
    glUseProgram(moved);
    constexpr const char* NOW[3] = {"small", "middle", "wide"};
    constexpr const char* BEFORE[3] = {"small_before", "middle_before", "wide_before"};
    for (int i = 0; i < 3; ++i) {
        const Glow& layer = glow_[static_cast<std::size_t>(i)];
        // Takes six units in a row: the new glow on the even steps from UNIT_OWN, the one before
        // on the odd.
        bind(UNIT_OWN + 2 * i, layer.now.texture);
        bind(UNIT_OWN + 2 * i + 1, layer.before.texture);
        set(moved, NOW[i], UNIT_OWN + 2 * i);
        set(moved, BEFORE[i], UNIT_OWN + 2 * i + 1);
    }
    set(moved, "tile",
        Vec2{static_cast<float>(TILE) / static_cast<float>(size_.width),
             static_cast<float>(TILE) / static_cast<float>(size_.height)});
    glBindFramebuffer(GL_FRAMEBUFFER, tiles_.framebuffer);
    glViewport(0, 0, tiles_.width, tiles_.height);
    glDrawArrays(GL_TRIANGLES, 0, 3);
    ++draw_calls_;
}

void ScenePicture::grade(const Environment& look, ProgramStore& programs, const Output& output) {
    // Mixes picture, glow, blur and colour settings into the output. The target is not cleared
    // first, so where a tile is not drawn it keeps what it had.
    const GLuint grade = programs.post("grade");
    glUseProgram(grade);
    const bool rough = size_.samples <= 1;
    bind(UNIT_SCRATCH, rough ? smooth_.texture : near_.texture);
    constexpr const char* GLOW[3] = {"glow_small", "glow_middle", "glow_wide"};
    for (int i = 0; i < 3; ++i) {
        bind(UNIT_OWN + i, glow_[static_cast<std::size_t>(i)].now.texture);
        set(grade, GLOW[i], UNIT_OWN + i);
    }
    bind(UNIT_OWN + 3, tiles_.texture);
    set(grade, "tiles", UNIT_OWN + 3);
    // smooth_ already contains the far picture. Binding it here as well would lay it in twice.
    if (rough)
        bind(UNIT_OWN + 4, nothing_far_);
    else
        bind_far(UNIT_OWN + 4);
    set(grade, "far_picture", UNIT_OWN + 4);
    set(grade, "tile",
        Vec2{static_cast<float>(TILE) / static_cast<float>(size_.width),
             static_cast<float>(TILE) / static_cast<float>(size_.height)});
    set(grade, "pixel",
        Vec2{1.0f / static_cast<float>(size_.width), 1.0f / static_cast<float>(size_.height)});
    set(grade, "upside_down", output.upside_down ? 1 : 0);
    set(grade, "clear", output.clear ? 1 : 0);
    set(grade, "blur_pixels", output.clear ? 0.0f : far_blur_pixels(look, size_));
    set(grade, "exposure", look.exposure);
    set(grade, "glow", glows(look) ? look.glow_intensity : 0.0f);
    set(grade, "curve", static_cast<int>(look.curve));
    set(grade, "dark_tint", look.dark_tint);
    set(grade, "light_tint", look.light_tint);
    set(grade, "adjust",
        look.adjust ? Vec3{look.brightness, look.contrast, look.saturation} : Vec3{1, 1, 1});
    glBindFramebuffer(GL_FRAMEBUFFER, output.framebuffer);
    glViewport(0, 0, output.width, output.height);
    // Six vertices for each tile: 60 by 34 tiles make 12240.
    glDrawArrays(GL_TRIANGLES, 0, 6 * tiles_.width * tiles_.height);
    ++draw_calls_;
}

// Relies on Step being declared in the order the steps run, with SHOW last.
ScenePicture::Step ScenePicture::after(Step step) {
    return static_cast<Step>(static_cast<int>(step) + 1);
}

// An output that is upside down is a texture: it gets the whole graded picture directly, without
// finished_ and SHOW. Otherwise, if nothing changed, SHOW alone runs and repeats finished_ with
// one draw.
void ScenePicture::finish(const Environment& look, ProgramStore& programs, const Output& output) {
    draw_calls_ = 0;
    const bool texture = output.upside_down;
    if (texture || !finished_.texture)
        fresh_ = {{0, 0, size_.width, size_.height}};
    if (!fresh_.empty())
        for (Step step = Step::SMOOTH; step != Step::SHOW; step = after(step))
            finish(step, look, programs, output);
    if (!texture)
        finish(Step::SHOW, look, programs, output);
    // The changes are used up; the next picture gathers its own.
    fresh_.clear();
}

// Runs one step a call over the whole picture, so that the work of a first use, such as getting
// programs, is spread over several calls. Returns true once SHOW has run. Parts noted in fresh_
// before are dropped.
bool ScenePicture::prepare(const Environment& look, ProgramStore& programs, const Output& output) {
    // Fetched by itself, because the steps use it just for a picture with a far part and no
    // samples.
    if (next_ == Step::SMOOTH)
        programs.post("join");
    fresh_ = {{0, 0, size_.width, size_.height}};
    finish(next_, look, programs, output);
    fresh_.clear();
    // exchange returns the step that has just run, while next_ already moves on.
    return std::exchange(next_, after(next_)) == Step::SHOW;
}

// Drawing the scene may have left blending, depth test or culling on, any of which could spoil a
// pass over the picture. `rough` means there are no extra samples, so edges need smoothing.
void ScenePicture::finish(Step step, const Environment& look, ProgramStore& programs,
                          const Output& output) {
    glDisable(GL_BLEND);
    glDisable(GL_DEPTH_TEST);
    glDisable(GL_CULL_FACE);
    glBindVertexArray(nothing_);
    const bool rough = size_.samples <= 1;
    switch (step) {
        case Step::SMOOTH:
            if (rough)
                smooth_edges(programs);
            break;
        case Step::SPREAD:
            // Without glow the layers keep old content, which does no harm: grade then sets the
            // strength of the glow to 0.
            if (glows(look)) {
                find_hot(look, programs);
                spread_glow(programs);
            }
            break;
        case Step::MARK:
            // How far a change shows: edges, blur and one pixel for rounding. A blur of 2.4 pixels
            // gives ceil(2.55) + 1 = 4, and with soft edges 9.
            mark_parts((rough ? EDGES_REACH : 0) +
                       static_cast<int>(std::ceil(1.0607f * far_blur_pixels(look, size_))) + 1);
            if (glows(look))
                mark_glow(programs);
            break;
        case Step::GRADE:
            if (!output.upside_down && !finished_.texture)
                make_layer(finished_, size_.width, size_.height);
            // finished_ has the size of the picture, not of the output; SHOW does the scaling.
            // `clear` is passed on because it changes the grading.
            grade(look, programs,
                  output.upside_down ? output
                                     : Output{.framebuffer = finished_.framebuffer,
                                              .width = size_.width,
                                              .height = size_.height,
                                              .clear = output.clear});
            break;
        case Step::SHOW:
            show(programs, output);
            break;
    }
    glBindVertexArray(0);
}

void ScenePicture::show(ProgramStore& programs, const Output& output) {
    glUseProgram(programs.post("show"));
    bind(UNIT_SCRATCH, finished_.texture);
    // At equal size each pixel is taken over exactly; otherwise they are blended. It is set on
    // each call because the output may change its size while finished_ stays.
    const GLint filter =
        size_.width == output.width && size_.height == output.height ? GL_NEAREST : GL_LINEAR;
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, filter);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, filter);
    glBindFramebuffer(GL_FRAMEBUFFER, output.framebuffer);
    glViewport(0, 0, output.width, output.height);
    glDrawArrays(GL_TRIANGLES, 0, 3);
    ++draw_calls_;
}
