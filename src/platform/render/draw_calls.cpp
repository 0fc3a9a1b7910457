/*
 * Turns draws into GL calls and remembers in `now_` what was last set, so that a draw sends only
 * what differs. State and program come first, then `submit` binds material, array and bones, sends
 * the values and issues the triangles. The record holds only while nobody else sets GL; `begin`
 * clears it after that. Where a processor draws, the triangles go in portions with fences between
 * them.
 */
#include "platform/render/draw_calls.h"

#include <algorithm>
#include <utility>
#include <variant>

#include "platform/render/draw_state.h"
#include "platform/render/mipmaps.h"

namespace {

constexpr int PORTION = 4000;  // triangles

}  // namespace

DrawCalls::~DrawCalls() {
    // `let_catch_up` deletes a fence once the next has replaced it, so the newest is still owned
    // here.
    if (portion_)
        glDeleteSync(portion_);
}

void DrawCalls::draw(const Draw& draw) {
    set_state(draw.state);
    use(*draw.program);
    submit(draw, *draw.program);
}

// This state goes to GL past `now_`: before a later `draw`, `forget_state` or `begin` has to clear
// the record, or an equal state would be skipped.
void DrawCalls::let_fall(const Draw& draw) {
    set_gl_state_of_falling(draw.state);
    use(*draw.program);
    submit(draw, *draw.program);
}

void DrawCalls::cast(const Draw& draw, const Mat4& view) {
    begin_cast(draw, view);
    submit(draw, *draw.shadow);
}

void DrawCalls::begin_cast(const Draw& draw, const Mat4& view) {
    use(*draw.shadow);
    glUniformMatrix4fv(draw.shadow->shadow_view, 1, GL_FALSE, view.data());
}

void DrawCalls::use(GpuProgram& program) {
    programs_.use(program);
    if (now_.program == program.gl)
        return;
    now_.program = program.gl;
    glUseProgram(program.gl);
    now_.material = nullptr;  // its textures may sit elsewhere
}

void DrawCalls::use_array(GLuint array) {
    if (now_.array == array)
        return;
    now_.array = array;
    meshes_.draws(array);
    glBindVertexArray(array);
}

void DrawCalls::set_state(const DrawState& state) {
    if (now_.state_known && now_.state == state)
        return;
    now_.state = state;
    now_.state_known = true;
    set_gl_state(state);
}

void DrawCalls::submit(const Draw& draw, GpuProgram& program) {
    // Compared by address: a material altered in place is not bound again until another material,
    // another program or `begin` comes between.
    if (now_.material != draw.material) {
        now_.material = draw.material;
        if (draw.material->block)
            glBindBufferBase(GL_UNIFORM_BUFFER, SLOT_PARAMETERS, draw.material->block);
        GLenum unit = GL_TEXTURE0 + UNIT_OWN;
        for (const TextureRef& texture : draw.material->textures) {
            const GLuint gl = textures_.get(texture);
            glActiveTexture(unit++);
            glBindTexture(GL_TEXTURE_2D, gl);
        }
    }
    use_array(draw.array);
    const Thing* thing = draw.thing;  // null: many, gathered
    if (const bool mirrored = thing && thing->mirrored; now_.mirrored != mirrored) {
        now_.mirrored = mirrored;
        glFrontFace(now_.mirrored ? GL_CW : GL_CCW);
    }
    // Only a single thing can throw from its own bones, place and range. Gathered draws have no
    // thing and use the draw's plain values in both passes.
    const bool throws = thing && &program == draw.shadow;
    const GLuint bones = !thing ? 0 : throws ? thing->thrown_bones : thing->shown_bones;
    if (bones && now_.bones != bones) {
        now_.bones = bones;
        glBindBufferBase(GL_UNIFORM_BUFFER, SLOT_BONES, now_.bones);
    }
    glUniform4fv(program.object, 5, draw.object);
    // A shadow may be thrown from another place than the thing is shown at. This overwrites the
    // first three of the five vectors just sent; the last two stay.
    if (throws) {
        float place[12];
        rows_of(thing->seen.thrown.place, place);
        glUniform4fv(program.object, 3, place);
    }
    // The values come from the thing, so a gathered draw needs a program without such parameters.
    if (!program.instance.empty())
        set_instance(throws ? thing->seen.thrown.values : thing->visual->instance(), program);
    const int begin = throws ? draw.thrown_first : draw.first,
              count = throws ? draw.thrown_count : draw.count;
    int copies = 1;
    if (const auto* batch = thing && thing->copies ? as<const BatchNode>(thing->visual) : nullptr)
        copies = batch->count();
    // One draw on a GPU.
    const int most = processor_draws() && copies == 1 ? 3 * PORTION : count;
    // For a processor, 30000 indices go as 12000, 12000 and 6000; a multiple of three never splits
    // a triangle. Several copies are not cut up, and a batch of none draws nothing.
    for (int done = 0; done < count && copies > 0; done += most) {
        const int now = std::min(most, count - done);
        const void* first = reinterpret_cast<const void*>(static_cast<std::size_t>(begin + done) *
                                                          index_size(draw.index_type));
        if (thing && thing->copies)
            glDrawElementsInstanced(GL_TRIANGLES, now, draw.index_type, first, copies);
        else
            glDrawElements(GL_TRIANGLES, now, draw.index_type, first);
        if (processor_draws())
            let_catch_up(now / 3 * copies);
    }
    // Counts one draw however many portions it took.
    ++counts.draw_calls;
    counts.triangles += count / 3 * copies;
}

// A processor that draws gathers triangles until it is waited for, some 400 bytes for each: a whole
// picture held 35 MB. In small portions some are drawn while the next are gathered.
void DrawCalls::let_catch_up(int triangles) {
    gathered_ += triangles;
    if (gathered_ < PORTION)
        return;
    gathered_ = 0;
    const GLsync now = glFenceSync(GL_SYNC_GPU_COMMANDS_COMPLETE, 0);
    // Waits for the fence before this one, not for the new one, so the latest portion can be drawn
    // while the next is gathered. The first time there is none to wait for.
    if (const GLsync before = std::exchange(portion_, now)) {
        glClientWaitSync(before, GL_SYNC_FLUSH_COMMANDS_BIT, GL_TIMEOUT_IGNORED);
        glDeleteSync(before);
    }
}

// Draws the indices that the caller has put into `chosen_`. `own_indices` must be the buffer that
// belongs to `draw.array`.
void DrawCalls::submit_chosen(const Draw& draw, GLuint own_indices) {
    set_state(draw.state);
    use(*draw.program);
    if (!chosen_buffer_)
        chosen_buffer_ = GlBuffer::make();
    // The index buffer's binding is part of the vertex array, so the array has to be bound first.
    // For the same reason its own buffer is put back at the end, or later draws of that array
    // would read the chosen indices.
    use_array(draw.array);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, chosen_buffer_);
    const auto send = [](const auto& indices) {
        glBufferData(GL_ELEMENT_ARRAY_BUFFER,
                     static_cast<GLsizeiptr>(indices.size() * sizeof indices[0]), indices.data(),
                     GL_STREAM_DRAW);
    };
    if (draw.index_type == GL_UNSIGNED_SHORT) {
        // `submit` reads the buffer by the draw's index type, so the width must match. Indices
        // have to fit: 70000 would become 4464.
        narrow_.assign(chosen_.begin(), chosen_.end());
        send(narrow_);
    } else {
        send(chosen_);
    }
    Draw chosen = draw;
    chosen.first = 0;
    chosen.count = static_cast<int>(chosen_.size());
    submit(chosen, *draw.program);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, own_indices);
}

void DrawCalls::set_instance(const Parameters& values, const GpuProgram& program) const {
    for (std::size_t i = 0; i < program.instance.size(); ++i) {
        // `program.instance` holds the places of the source's parameters in the same order, so one
        // index serves both. What the thing does not set itself gets the program's fallback.
        const ProgramParameter& p = program.source->instance[i];
        const Parameter* own = values.find(p.name);
        const Parameter& value = own ? *own : p.fallback;
        const GLint at = program.instance[i];
        if (const auto* number = std::get_if<float>(&value))
            glUniform1f(at, *number);
        else if (const auto* v2 = std::get_if<Vec2>(&value))
            glUniform2f(at, v2->x, v2->y);
        else if (const auto* v3 = std::get_if<Vec3>(&value))
            glUniform3f(at, v3->x, v3->y, v3->z);
        else if (const auto* v4 = std::get_if<Vec4>(&value))
            glUniform4f(at, v4->x, v4->y, v4->z, v4->w);
        else if (const auto* color = std::get_if<Color>(&value)) {
            // Only a `Color` is made linear; a `Vec4` goes as it is.
            const Color l = color->to_linear();
            glUniform4f(at, l.r, l.g, l.b, l.a);
        }
    }
}
