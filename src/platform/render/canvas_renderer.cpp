/*
 * Draws a canvas batch by batch onto a target, after whatever needs a picture of its own has been
 * painted. prepare uploads atlas, vertices and indices; paint_apart then fills apart_, one entry
 * per batch, with the small pictures of frost and the pictures of groups, and draw reads them from
 * there. Both calls must get the same canvas and target. draw prepares by itself if that has not
 * been done. Programs and parameter blocks are made at first use and kept, and patience can put
 * batches off whose program or texture is still missing.
 */
#include "platform/render/canvas_renderer.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>

#include "platform/canvas/glyph_atlas.h"
#include "platform/device/clock.h"
#include "platform/render/mipmaps.h"

namespace {

void set_matrix(GLint at, const Transform2D& t) {
    // GL reads matrices column by column: the two axes, then the origin, with 0, 0 and 1 as the
    // last row.
    const float m[9] = {t.x.x, t.x.y, 0, t.y.x, t.y.y, 0, t.origin.x, t.origin.y, 1};
    glUniformMatrix3fv(at, 1, GL_FALSE, m);
}

constexpr int BLURRED_LEVEL = 2;  // a quarter of the screen's width

void bind(int unit, GLenum kind, GLuint texture) {
    glActiveTexture(GL_TEXTURE0 + static_cast<GLenum>(unit));
    glBindTexture(kind, texture);
}

// Pixels of a target, from above.
struct Cut {
    int left, top, right, end;
    [[nodiscard]] bool empty() const { return right <= left || end <= top; }
};

// Brings a rectangle from the canvas's pixels to those of the target, which may be smaller. Edges
// are rounded and not sizes, so rectangles that touch on the canvas still touch here. With a
// canvas 400 wide on a target of 200, an edge at 101 lands on 50.5 and becomes 51. The lower bound
// of 1 keeps an empty canvas from dividing by zero.
Cut cut_of(const Rect& seen, const Canvas& canvas, int width, int height) {
    const Vec2 zoom = Vec2{static_cast<float>(width), static_cast<float>(height)} /
                      max(canvas.pixels(), Vec2{1.0f, 1.0f});
    const auto pixel = [](float at) { return static_cast<int>(std::floor(at + 0.5f)); };
    const Vec2 low = seen.position * zoom, high = seen.end() * zoom;
    return {pixel(low.x), pixel(low.y), pixel(high.x), pixel(high.y)};
}

// In the canvas's pixels.
Rect bounds_of(const Canvas::Batch& batch, const Canvas& canvas) {
    // Starts inside out, so that the first vertex sets both corners. A batch without indices ends
    // with a size of zero, as negative sizes are raised to it.
    Vec2 low = canvas.pixels(), high;
    for (std::uint32_t i = batch.first; i < batch.first + batch.count; ++i) {
        const Canvas::Vertex& at = canvas.vertices()[canvas.indices()[i]];
        low = min(low, {at.x, at.y});
        high = max(high, {at.x, at.y});
    }
    low = max(low, {});
    return {low, max(min(high, canvas.pixels()) - low, {})};
}

}  // namespace

void CanvasRenderer::make_picture(Picture& picture, int width, int height, int levels,
                                  GLint filter) {
    // Only the size is compared, so a picture must be asked for with the same levels and filter
    // each time. What it held stays if the size is the same. Storage from glTexStorage2D cannot be
    // resized, hence a new texture and framebuffer otherwise; these are left bound, and callers
    // bind their own target afterwards.
    if (picture.width == width && picture.height == height)
        return;
    picture.width = width, picture.height = height;
    picture.texture = GlTexture::make();
    glActiveTexture(GL_TEXTURE0 + UNIT_PICTURE);
    glBindTexture(GL_TEXTURE_2D, picture.texture);
    glTexStorage2D(GL_TEXTURE_2D, levels, GL_RGBA8, width, height);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER,
                    levels > 1 ? GL_LINEAR_MIPMAP_NEAREST : filter);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, filter);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
    picture.framebuffer = GlFramebuffer::make();
    glBindFramebuffer(GL_FRAMEBUFFER, picture.framebuffer);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, picture.texture, 0);
}

CanvasRenderer::CanvasRenderer(TextureStore& textures) : textures_(textures) {
    array_ = GlVertexArray::make();
    vertices_ = GlBuffer::make();
    indices_ = GlBuffer::make();
    // The vertex array remembers the index buffer, and for each attribute the vertex buffer bound
    // while its pointer is set. So both are bound before the pointers, and drawing later needs
    // only the array.
    glBindVertexArray(array_);
    glBindBuffer(GL_ARRAY_BUFFER, vertices_);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, indices_);
    constexpr GLsizei STRIDE = sizeof(Canvas::Vertex);
    const auto offset = [](std::size_t bytes) { return reinterpret_cast<const void*>(bytes); };
    for (GLuint i = 0; i < 4; ++i)
        glEnableVertexAttribArray(i);
    glVertexAttribPointer(0, 2, GL_FLOAT, GL_FALSE, STRIDE, offset(offsetof(Canvas::Vertex, x)));
    glVertexAttribPointer(1, 2, GL_FLOAT, GL_FALSE, STRIDE, offset(offsetof(Canvas::Vertex, u)));
    // Colours are 16-bit whole numbers that GL brings to 0 to 1; the vertex shader multiplies them
    // by 4.
    glVertexAttribPointer(2, 4, GL_UNSIGNED_SHORT, GL_TRUE, STRIDE,
                          offset(offsetof(Canvas::Vertex, color)));
    glVertexAttribIPointer(3, 4, GL_UNSIGNED_BYTE, STRIDE, offset(offsetof(Canvas::Vertex, layer)));
    glBindVertexArray(0);
}

// Whether a batch is left out of this picture because its program or texture would first have to
// be made. Without patience nothing waits. If one is free, the first batch with something missing
// takes that turn, even when time is left; later ones wait once until_us has passed. left_out_
// remembers that something is missing from the picture. Textures among a material's parameters are
// not asked about.
bool CanvasRenderer::must_wait(const Canvas::Batch& batch) {
    if (!patience ||
        (programs_.contains(batch.material ? batch.material->program() : std::string()) &&
         textures_.has(batch.texture)))
        return false;
    const bool waits =
        !std::exchange(one_is_free_, false) && Clock::real_us() >= patience->until_us;
    left_out_ |= waits;
    return waits;
}

CanvasProgram& CanvasRenderer::program_for(const Material* material) {
    // The map holds pointers, so a program stays where it is when others are added, and draw can
    // hold two at once. A program that failed is kept as well and not tried again.
    std::unique_ptr<CanvasProgram>& program =
        programs_[material ? material->program() : std::string()];
    if (!program)
        program = build_canvas_program(material ? material->program() : std::string());
    return *program;
}

void CanvasRenderer::upload_atlas() {
    auto& layers = GlyphAtlas::shared().layers();
    glActiveTexture(GL_TEXTURE0 + UNIT_ATLAS);
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    const int count = static_cast<int>(layers.size());
    constexpr int SIDE = GlyphAtlas::SIDE;
    // One layer more than needed is made, so that the next new one fits: two layers make room for
    // three, and only the fourth makes a new texture, then for five. A new texture is empty, so
    // all rows of all layers are marked as changed.
    if (count > atlas_layers_) {
        atlas_layers_ = count + 1;
        atlas_ = GlTexture::make();
        glBindTexture(GL_TEXTURE_2D_ARRAY, atlas_);
        glTexImage3D(GL_TEXTURE_2D_ARRAY, 0, GL_R8, SIDE, SIDE, atlas_layers_, 0, GL_RED,
                     GL_UNSIGNED_BYTE, nullptr);
        glTexParameteri(GL_TEXTURE_2D_ARRAY, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
        glTexParameteri(GL_TEXTURE_2D_ARRAY, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
        glTexParameteri(GL_TEXTURE_2D_ARRAY, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
        glTexParameteri(GL_TEXTURE_2D_ARRAY, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
        for (GlyphAtlas::Layer& layer : layers)
            layer.changed_from = 0, layer.changed_to = SIDE;
    }
    glBindTexture(GL_TEXTURE_2D_ARRAY, atlas_);
    for (int i = 0; i < count; ++i) {
        GlyphAtlas::Layer& layer = layers[i];
        // Only the band of rows that changed is sent, over the full width. The pixels of a layer
        // lie row by row without gaps, one byte each, which is why the unpack alignment is set to
        // 1 above.
        const int rows = layer.changed_to - layer.changed_from;
        if (rows > 0)
            glTexSubImage3D(GL_TEXTURE_2D_ARRAY, 0, 0, layer.changed_from, i, SIDE, rows, 1, GL_RED,
                            GL_UNSIGNED_BYTE,
                            &layer.pixels[static_cast<std::size_t>(layer.changed_from) * SIDE]);
        layer.changed_from = layer.changed_to = 0;
    }
}

void CanvasRenderer::note_use(const CanvasProgram& program, const Canvas::Batch& batch) {
    FirstUse use{.at_once = notes_at_once, .on_screen = true};
    // The batch's own picture comes first, then those of the material in the order of its
    // parameters.
    use.pictures.push_back(FirstUse::kind_of(batch.texture));
    if (batch.material) {
        use.program = batch.material->program();
        for (const ProgramParameter& parameter : program.source.parameters)
            if (parameter.type == ParameterType::TEXTURE)
                use.pictures.push_back(
                    FirstUse::kind_of(batch.material->parameters().texture(parameter.name)));
    }
    notes->add(use);
}

// Sets what stays the same for all batches that a program draws in one run; draw sets the rest for
// each batch. On a canvas 400 high, y = 0 goes to 1 in a window, whose rows count from below, but
// to -1 elsewhere, so that the first row of such a picture is the top of the canvas. The time is
// taken modulo PROGRAM_TIME_S, as a float loses its fine steps when it grows.
void CanvasRenderer::use(const CanvasProgram& program, const Canvas& canvas, const Target& target) {
    glUseProgram(program.gl);
    const Vec2 step = Vec2{2.0f, 2.0f} / canvas.pixels();
    if (target.window)
        glUniform4f(program.to_clip, step.x, -step.y, -1.0f, 1.0f);
    else
        glUniform4f(program.to_clip, step.x, step.y, -1.0f, -1.0f);
    glUniform2f(program.target_size, canvas.pixels().x, canvas.pixels().y);
    glUniform1f(program.time, static_cast<float>(std::fmod(time_s_, PROGRAM_TIME_S)));
    glUniform1i(program.screen_up, target.window);
    glUniform1f(program.copy_level, program.source.reads_blurred ? BLURRED_LEVEL : 0.0f);
    glUniform1i(program.coarse, false);
}

void CanvasRenderer::set_values(CanvasProgram& program, const Material& material) {
    const Parameters& values = material.parameters();
    if (program.block != GL_INVALID_INDEX) {
        Block& block = blocks_[material.id()];
        // A block is packed and sent again only when the material's values have a new revision;
        // otherwise binding its buffer is enough.
        if (block.revision != values.revision()) {
            block.revision = values.revision();
            if (!block.buffer)
                block.buffer = GlBuffer::make();
            std::vector<float> floats;
            program.source.pack(values, floats);
            // The canvas blends colours as authored.
            for (const ProgramParameter& p : program.source.parameters) {
                if (p.type != ParameterType::COLOR || p.offset < 0)
                    continue;
                // Only red, green and blue are converted; alpha is no light and stays as it is.
                float* c = &floats[static_cast<std::size_t>(p.offset)];
                const Color color = Color{c[0], c[1], c[2], c[3]}.to_srgb();
                c[0] = color.r, c[1] = color.g, c[2] = color.b;
            }
            glBindBuffer(GL_UNIFORM_BUFFER, block.buffer);
            glBufferData(GL_UNIFORM_BUFFER, static_cast<GLsizeiptr>(floats.size() * sizeof(float)),
                         floats.data(), GL_DYNAMIC_DRAW);
        }
        glBindBufferBase(GL_UNIFORM_BUFFER, 0, block.buffer);
    }
    int unit = UNIT_OWN_FIRST;
    for (const ProgramParameter& parameter : program.source.parameters) {
        if (parameter.type != ParameterType::TEXTURE)
            continue;
        const GLuint texture = textures_.get(values.texture(parameter.name));
        glActiveTexture(GL_TEXTURE0 + unit++);
        glBindTexture(GL_TEXTURE_2D, texture);
    }
}

// A number for what the canvas would show, so that an unchanged canvas can be told by an equal
// mark. It mixes in geometry, clips, and the ids and revisions of textures and materials. It may
// have to build programs, so it needs a current GL context.
std::uint64_t CanvasRenderer::mark(const Canvas& canvas) {
    std::uint64_t mark = 14695981039346656037u;
    const auto mix = [&](std::uint64_t value) {
        mark = (mark ^ value) * 0x9e3779b97f4a7c15u;
        mark ^= mark >> 32;
    };
    const auto mix_all = [&](const auto& values) {
        const auto* bytes = reinterpret_cast<const char*>(std::data(values));
        const std::size_t size = std::size(values) * sizeof(*std::data(values));
        // Takes eight bytes at a time and fills up a last piece of four with zeros: one vertex of
        // 28 bytes gives 8, 8, 8 and 4. A rest of less than four would be passed over, so the
        // elements must be made of four-byte units.
        for (std::size_t at = 0; at + 4 <= size; at += 8) {
            std::uint64_t piece = 0;
            std::memcpy(&piece, bytes + at, std::min<std::size_t>(8, size - at));
            mix(piece);
        }
    };
    static_assert(sizeof(Canvas::Vertex) == 28, "no gaps, or the same picture had many marks");
    mix_all(canvas.vertices());
    mix_all(canvas.indices());
    for (const Canvas::Batch& batch : canvas.batches()) {
        const Rect& clip = batch.clip.pixels;
        mix_all(std::array{clip.position.x, clip.position.y, clip.size.x, clip.size.y,
                           batch.clip.half.x, batch.clip.half.y, batch.control_size.x,
                           batch.control_size.y, batch.clip.pixel});
        mix_all(batch.clip.radius);
        mix(std::uint64_t{batch.count} << 8 | static_cast<std::uint64_t>(batch.step));
        mix(batch.texture ? batch.texture->id() : 0);
        mix(textures_.revision(batch.texture));
        if (!batch.material)
            continue;
        const Parameters& values = batch.material->parameters();
        mix(batch.material->id());
        mix(values.revision());
        // A program that reads the time looks different at each moment. The running number gives
        // its canvas a new mark at each call, even if nothing else has changed.
        const CanvasProgram& program = program_for(batch.material.get());
        if (program.time >= 0)
            mix(++marks_);
        for (const ProgramParameter& parameter : program.source.parameters)
            if (parameter.type == ParameterType::TEXTURE)
                mix(textures_.revision(values.texture(parameter.name)));
    }
    return mark;
}

// Does all the work that leaves the target's framebuffer, so it belongs before the pass in which
// draw is called. behind may paint what lies under the canvas into a small framebuffer; without it
// that is copied from the target. With no batches or no area it only resets the state, and draw
// returns on the same test.
void CanvasRenderer::prepare(const Canvas& canvas, const Target& target, double time_s,
                             const Behind& behind) {
    one_is_free_ = patience && patience->own_turn;
    left_out_ = false;
    draw_calls_ = 0;
    time_s_ = time_s;
    prepared_ = true;
    if (canvas.batches().empty() || target.width <= 0 || target.height <= 0)
        return;
    upload_atlas();
    glBindVertexArray(array_);
    glBindBuffer(GL_ARRAY_BUFFER, vertices_);
    glBufferData(GL_ARRAY_BUFFER,
                 static_cast<GLsizeiptr>(canvas.vertices().size() * sizeof(Canvas::Vertex)),
                 canvas.vertices().data(), GL_STREAM_DRAW);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, indices_);
    glBufferData(GL_ELEMENT_ARRAY_BUFFER,
                 static_cast<GLsizeiptr>(canvas.indices().size() * sizeof(std::uint32_t)),
                 canvas.indices().data(), GL_STREAM_DRAW);
    paint_apart(canvas, target, behind);
    end();
}

void CanvasRenderer::draw(const Canvas& canvas, const Target& target, double time_s) {
    // The flag serves for one draw only. prepare sets it, so it is taken back here, or the next
    // draw would use old buffers and pictures.
    if (!std::exchange(prepared_, false)) {
        prepare(canvas, target, time_s, {});
        prepared_ = false;
    }
    if (canvas.batches().empty() || target.width <= 0 || target.height <= 0)
        return;
    begin(target);
    draw(0, canvas.batches().size(), canvas, target);
    end();
}

void CanvasRenderer::end() {
    glBindVertexArray(0);
    glDisable(GL_SCISSOR_TEST);
    glDisable(GL_BLEND);
    // Clearing depth obeys this mask, so leaving it off would make later depth clears do nothing.
    glDepthMask(GL_TRUE);
}

void CanvasRenderer::begin(const Target& target) const {
    glBindFramebuffer(GL_FRAMEBUFFER, target.framebuffer);
    glViewport(0, 0, target.width, target.height);
    glDisable(GL_DEPTH_TEST);
    glDisable(GL_CULL_FACE);
    glDepthMask(GL_FALSE);
    glEnable(GL_BLEND);
    glBlendEquation(GL_FUNC_ADD);
    // Colours come already multiplied by their alpha, so they are added as they are. An alpha of 0
    // leaves all of what lies below and just adds light.
    glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
    glEnable(GL_SCISSOR_TEST);
    glBindVertexArray(array_);
}

void CanvasRenderer::draw(std::size_t first, std::size_t last, const Canvas& canvas,
                          const Target& target) {
    const CanvasProgram* used = nullptr;
    // Draws what stands outside of groups; the inside of a group has gone into its picture, which
    // the closing batch draws. Of A, OPEN, B, CLOSE, C it draws A, CLOSE and C. The depth falls
    // before the test and rises after it, and as it is unsigned, groups must be balanced within
    // the range.
    for (std::size_t i = first, depth = 0; i < last; ++i) {
        const Canvas::Batch::Step step = canvas.batches()[i].step;
        depth -= step == Canvas::Batch::Step::CLOSE_GROUP;
        if (depth == 0 && step != Canvas::Batch::Step::OPEN_GROUP)
            draw(i, canvas, target, used);
        depth += step == Canvas::Batch::Step::OPEN_GROUP;
    }
}

void CanvasRenderer::draw(std::size_t index, const Canvas& canvas, const Target& target,
                          const CanvasProgram*& used) {
    const Canvas::Batch& batch = canvas.batches()[index];
    const Apart& apart = apart_[index];
    const bool closes = batch.step == Canvas::Batch::Step::CLOSE_GROUP;
    const Rect seen = closes ? apart.place : batch.clip.pixels;
    const Cut cut = cut_of(seen, canvas, target.width, target.height);
    if (batch.count == 0 || apart.waits || cut.empty())
        return;
    CanvasProgram& own = program_for(batch.material.get());
    const bool frost = own.source.reads_blurred;
    // Frost has been painted small by its own program, so here the common one stretches that
    // picture. The material's values belong to the own program and are not set in this case.
    CanvasProgram& program = frost ? program_for(nullptr) : own;
    // Without its picture a frosted batch or a group is left out, as is a batch whose program
    // could not be built.
    if (!own.gl || !program.gl || ((frost || closes) && !apart.in))
        return;
    if (notes)
        note_use(own, batch);
    // Drivers finish a program anew for other kinds of pictures: most read none.
    bind(UNIT_SCREEN, GL_TEXTURE_2D, frost ? apart.in->picture.texture : textures_.get(nullptr));
    // The scissor counts rows from below in a window. With a target 800 high, a cut from 100 to
    // 300 starts at 500 and is 200 high.
    glScissor(cut.left, target.window ? target.height - cut.end : cut.top, cut.right - cut.left,
              cut.end - cut.top);
    if (used != &program) {
        used = &program;
        use(program, canvas, target);
    }
    // Set for each batch, since the common program draws frost and plain batches in one run
    // without use being called between them.
    glUniform1i(program.coarse, frost);
    glUniform1i(program.rounded, batch.clip.rounded);
    if (batch.clip.rounded) {
        const auto& radius = batch.clip.radius;
        set_matrix(program.box, batch.clip.to_box);
        glUniform2f(program.half, batch.clip.half.x, batch.clip.half.y);
        glUniform4f(program.radius, radius[0], radius[1], radius[2], radius[3]);
        glUniform1f(program.pixel, batch.clip.pixel);
    }
    if (batch.material && !frost) {
        set_matrix(program.to_control, batch.to_control);
        glUniform2f(program.control_size, batch.control_size.x, batch.control_size.y);
        set_values(program, *batch.material);
    }
    bind(UNIT_PICTURE, GL_TEXTURE_2D,
         closes ? GLuint{apart.in->picture.texture} : textures_.get(batch.texture));
    // Such a texture gives linear light when read, and the shader turns it back into sRGB, in
    // which the canvas blends.
    glUniform1i(program.picture_linear, batch.texture && batch.texture->options().to_linear &&
                                            batch.texture->format() != Image::Format::GRAY);
    bind(UNIT_ATLAS, GL_TEXTURE_2D_ARRAY, atlas_);
    glDrawElements(GL_TRIANGLES, static_cast<GLsizei>(batch.count), GL_UNSIGNED_INT,
                   reinterpret_cast<const void*>(static_cast<std::size_t>(batch.first) *
                                                 sizeof(std::uint32_t)));
    ++draw_calls_;
}

// Pieces may share a picture only where they do not overlap, or one would paint over the other.
// The places are in pixels of the small picture for frost and in those of the canvas for groups.
bool CanvasRenderer::Shared::free(const Rect& place) const {
    return std::ranges::none_of(places, [&](const Rect& p) { return p.overlaps(place); });
}

// Whoever leaves the window's picture for a moment has a phone write all of it out and read it in
// again. So all that needs a picture of its own is painted before, in as few as will do.
void CanvasRenderer::paint_apart(const Canvas& canvas, const Target& target, const Behind& behind) {
    const std::vector<Canvas::Batch>& batches = canvas.batches();
    apart_.assign(batches.size(), {});
    waiting_.clear();
    shown_behind_ = 0;
    // Pictures stay from one frame to the next; only their places are given back.
    for (auto* shared : {&frost_, &groups_})
        for (const auto& each : *shared) {
            each->places.clear();
            each->begun = false;
        }
    int layer = -1;  // that knows what lies behind it
    std::vector<std::size_t> open;
    for (std::size_t i = 0; i < batches.size(); ++i) {
        const Canvas::Batch& batch = batches[i];
        if (batch.step == Canvas::Batch::Step::OPEN_GROUP) {
            open.push_back(i);
            continue;
        }
        if (batch.step == Canvas::Batch::Step::CLOSE_GROUP) {
            // The inside starts right after the opening batch. As that makes it at least 1, a
            // first above 0 also marks a closing batch in paint_groups.
            apart_[i].first = open.back() + 1;
            waiting_.push_back(i);
            open.pop_back();
            continue;
        }
        // What cannot be seen is passed over before must_wait, so it neither uses up the free turn
        // nor has a program built.
        if (batch.count == 0 ||
            cut_of(batch.clip.pixels, canvas, target.width, target.height).empty())
            continue;
        apart_[i].waits = must_wait(batch);
        if (apart_[i].waits || apart_[i].in || !batch.material ||
            !program_for(batch.material.get()).source.reads_blurred)
            continue;
        // All frost of a layer sees the same background, so it is brought up to date only when the
        // layer changes. Frost within a group sees what lies before the outermost open group,
        // because the group itself is not finished yet.
        if (std::exchange(layer, batch.layer) != batch.layer)
            show_behind(open.empty() ? i : open.front(), canvas, target, behind);
        paint_frost(i, canvas, target);
    }
    paint_groups(canvas, target);
}

// So far only each four pixels: it is for those who blur it.
void CanvasRenderer::show_behind(std::size_t last, const Canvas& canvas, const Target& target,
                                 const Behind& behind) {
    // Groups closed so far are drawn into the background as finished pictures, so they have to be
    // painted first.
    paint_groups(canvas, target);
    const int width = std::max(1, target.width >> BLURRED_LEVEL),
              height = std::max(1, target.height >> BLURRED_LEVEL);
    // Room for all levels down to one pixel: a width of 292 has log2 of about 8.2, which gives 9
    // levels.
    make_picture(behind_, width, height, 1 + static_cast<int>(std::log2(std::max(width, height))),
                 GL_LINEAR);
    if (shown_behind_ == 0 && behind) {
        behind(behind_.framebuffer, width, height);
    } else if (shown_behind_ == 0) {
        // A blit obeys the scissor, and one left from an earlier pass would cut the copy.
        glDisable(GL_SCISSOR_TEST);
        glBindFramebuffer(GL_READ_FRAMEBUFFER, target.framebuffer);
        glBindFramebuffer(GL_DRAW_FRAMEBUFFER, behind_.framebuffer);
        glBlitFramebuffer(0, 0, target.width, target.height, 0, 0, width, height,
                          GL_COLOR_BUFFER_BIT, GL_LINEAR);
    }
    const Target small{behind_.framebuffer, width, height, target.window};
    begin(small);
    // The background grows: only batches since the last call are added. With frost at batch 10 and
    // then, in another layer, at 25, the first call draws 0 to 9 and the second 10 to 24, the
    // first frost included.
    draw(std::exchange(shown_behind_, last), last, canvas, small);
    glDisable(GL_SCISSOR_TEST);
    bind(UNIT_SCREEN, GL_TEXTURE_2D, behind_.texture);
    make_mipmaps(width, height, false);
}

// Frost covers most of a phone's screen, and so soft a picture looks the same when only one pixel
// in 64 is worked out. The common program then stretches it and cuts it to shape. Whatever of a
// layer lies apart is painted with the first piece.
void CanvasRenderer::paint_frost(std::size_t first, const Canvas& canvas, const Target& target) {
    // Rounded up, so that the last columns and rows are covered: 1170 gives 147.
    const int width = (target.width + 7) / 8, height = (target.height + 7) / 8;
    // Each call takes a picture without places, as the old content is given up below and pieces
    // already painted this time would be lost. Pieces that overlap thus end in different pictures.
    const auto unused = std::ranges::find_if(
        frost_, [](const std::unique_ptr<Shared>& each) { return each->places.empty(); });
    Shared& shared =
        unused == frost_.end() ? *frost_.emplace_back(std::make_unique<Shared>()) : **unused;
    make_picture(shared.picture, width, height, 1, GL_LINEAR);
    begin({shared.picture.framebuffer, width, height, target.window});
    const GLenum old = GL_COLOR_ATTACHMENT0;
    glInvalidateFramebuffer(GL_FRAMEBUFFER, 1, &old);
    // The program's colour and alpha are stored as they are, to be blended when draw puts the
    // piece in place.
    glDisable(GL_BLEND);
    const Vec2 shrink = Vec2{static_cast<float>(width), static_cast<float>(height)} /
                        max(canvas.pixels(), Vec2{1.0f, 1.0f});
    const CanvasProgram* used = nullptr;
    const std::vector<Canvas::Batch>& batches = canvas.batches();
    for (std::size_t i = first; i < batches.size() && batches[i].layer == batches[first].layer;
         ++i) {
        const Canvas::Batch& batch = batches[i];
        if (batch.count == 0 || !batch.material || apart_[i].in || must_wait(batch))
            continue;
        CanvasProgram& program = program_for(batch.material.get());
        if (!program.gl || !program.source.reads_blurred)
            continue;
        const Rect seen = bounds_of(batch, canvas);
        const Vec2 low = seen.position * shrink, high = seen.end() * shrink;
        constexpr int EDGE = 2;  // the common program reads between its pixels
        // The place has EDGE pixels more on each side, and one for the cut-off fractions. From
        // 10.6 to 20.2 it starts at 8 and is 9 + 4 + 1 = 14 wide. It may begin below zero, which
        // the scissor allows.
        const int left = static_cast<int>(low.x) - EDGE, below = static_cast<int>(low.y) - EDGE,
                  wide = static_cast<int>(high.x - low.x) + 2 * EDGE + 1,
                  tall = static_cast<int>(high.y - low.y) + 2 * EDGE + 1;
        const Rect place{{static_cast<float>(left), static_cast<float>(below)},
                         {static_cast<float>(wide), static_cast<float>(tall)}};
        // A later round of paint_apart finds this piece still without a picture and calls again
        // for it.
        if (!shared.free(place))
            continue;  // its turn comes
        shared.places.push_back(place);
        apart_[i].in = &shared;
        if (std::exchange(used, &program) != &program) {
            use(program, canvas, target);
            const Vec2 step = Vec2{2.0f, 2.0f} / canvas.pixels();
            // Undoes the turning over that use sets for a window: the common program reads this
            // picture with the canvas's top in the first row. screen_up stays as it was, since the
            // background lies the same way as the target.
            glUniform4f(program.to_clip, step.x, step.y, -1.0f, -1.0f);
            glUniform1i(program.rounded, false);
        }
        glScissor(left, below, wide, tall);
        set_matrix(program.to_control, batch.to_control);
        glUniform2f(program.control_size, batch.control_size.x, batch.control_size.y);
        set_values(program, *batch.material);
        bind(UNIT_PICTURE, GL_TEXTURE_2D, textures_.get(nullptr));
        bind(UNIT_SCREEN, GL_TEXTURE_2D, behind_.texture);
        bind(UNIT_ATLAS, GL_TEXTURE_2D_ARRAY, atlas_);
        // These are the first six indices of the canvas and not those of the batch. Their
        // triangles must cover the place, margin included, and the scissor cuts them to it.
        glDrawElements(GL_TRIANGLES, 6, GL_UNSIGNED_INT, nullptr);
    }
}

// What fades as one. A group within another has been closed before it, and lies in an earlier
// picture.
void CanvasRenderer::paint_groups(const Canvas& canvas, const Target& target) {
    for (const std::size_t i : waiting_) {
        Apart& apart = apart_[i];
        Vec2 low = canvas.pixels(), high;
        // A group within this one counts with the place of its picture, other batches with their
        // vertices. The sum gets a pixel more on each side and is then cut to the clip of the
        // closing batch.
        for (std::size_t k = apart.first; k < i; ++k) {
            if (canvas.batches()[k].count == 0)
                continue;
            const Rect seen =
                apart_[k].first > 0 ? apart_[k].place : bounds_of(canvas.batches()[k], canvas);
            low = min(low, seen.position);
            high = max(high, seen.end());
        }
        apart.place =
            Rect{low, max(high - low, {})}.grown(1.0f).shared(canvas.batches()[i].clip.pixels);
        // Takes the first picture with room there, or adds one at the end. Inner groups come first
        // in waiting_, and an outer one that overlaps them gets another picture, so that it does
        // not read from the one it paints.
        auto shared = std::ranges::find_if(
            groups_, [&](const std::unique_ptr<Shared>& each) { return each->free(apart.place); });
        if (shared == groups_.end())
            shared = groups_.insert(shared, std::make_unique<Shared>());
        (*shared)->places.push_back(apart.place);
        apart.in = shared->get();
    }
    for (const auto& shared : groups_) {
        for (const std::size_t i : waiting_) {
            if (apart_[i].in != shared.get())
                continue;
            // As large as the target, so its pixels fall one on one and need no smoothing.
            make_picture(shared->picture, target.width, target.height, 1, GL_NEAREST);
            const Target own{shared->picture.framebuffer, target.width, target.height,
                             target.window};
            begin(own);
            // Cleared only once in a frame. This method may run several times in it, and groups
            // from an earlier run must stay in the picture until draw has used them.
            if (!std::exchange(shared->begun, true)) {
                glDisable(GL_SCISSOR_TEST);
                glClearColor(0.0f, 0.0f, 0.0f, 0.0f);
                glClear(GL_COLOR_BUFFER_BIT);
                glEnable(GL_SCISSOR_TEST);
            }
            draw(apart_[i].first, i, canvas, own);
        }
    }
    waiting_.clear();
}
