#pragma once

#include "platform/render/figure_cover.h"
#include "platform/render/scene_list.h"
#include "platform/space/render_quality.h"

// Hands draws to GL one by one, and sets nothing twice.
class DrawCalls {
public:
    DrawCalls(TextureStore& textures, ProgramStore& programs, MeshStore& meshes)
        : textures_(textures), programs_(programs), meshes_(meshes) {}
    ~DrawCalls();
    DrawCalls(const DrawCalls&) = delete;
    DrawCalls& operator=(const DrawCalls&) = delete;

    RenderCounts counts;  // of all since somebody cleared it

    void begin() { now_ = {}; }  // somebody else has set GL
    void set_state(const DrawState& state);
    void forget_state() { now_.state_known = false; }

    void draw(const Draw& draw);
    template <typename Wanted>  // only the patches where it says so, `bool(const Box&)`, and some
                                // more
    void draw(const Draw& draw, const Wanted& wanted);
    // Of a figure near the eye only the triangles whose side shows, `bool(const Box& on_screen)`.
    template <typename Wanted>
    void draw_side(const Draw& draw, const FigureCover& cover, const Wanted& wanted);
    void let_fall(const Draw& draw);                // on the finished picture
    void cast(const Draw& draw, const Mat4& view);  // only its depth, as a lamp sees it
    template <typename Wanted>
    void cast(const Draw& draw, const Mat4& view, const Wanted& wanted);
    // What is wanted of a group, in few stretches: `bool(const Thing&, const Box&)`.
    template <typename Wanted>
    void draw(const StillBatch::Group& group, const Wanted& wanted);
    // Only what turns to the resting eye, once that is known: `bool(const Box& on_screen)`.
    template <typename Wanted>
    void draw_facing(const StillBatch::Group& group, const Wanted& wanted);
    template <typename Wanted>
    void cast(const StillBatch::Group& group, const Mat4& view, const Wanted& wanted);

private:
    // Triangles that lie one after another go in one draw, with a few between them that nobody
    // wants: they cost less than another draw.
    class Stretch {
    public:
        Stretch(DrawCalls& calls, const Draw& draw, GpuProgram& program)
            : calls_(calls), draw_(draw), program_(program) {
            draw_.count = 0;
        }
        ~Stretch() { end(); }
        void add(int first, int count) {
            constexpr int WORTH_A_DRAW = 1000;  // indices
            if (draw_.count > 0 && first - draw_.first - draw_.count > WORTH_A_DRAW)
                end();
            if (draw_.count == 0)
                draw_.first = draw_.thrown_first = first;
            draw_.count = draw_.thrown_count = first + count - draw_.first;
        }
        void end() {
            if (draw_.count > 0)
                calls_.submit(draw_, program_);
            draw_.count = 0;
        }

    private:
        DrawCalls& calls_;
        Draw draw_;
        GpuProgram& program_;
    };
    void use(GpuProgram& program);
    void use_array(GLuint array);
    void begin_cast(const Draw& draw, const Mat4& view);
    void submit(const Draw& draw, GpuProgram& program);
    void submit_chosen(const Draw& draw, GLuint own_indices);
    void let_catch_up(int triangles);
    template <typename Wanted>
    void submit_patches(const Draw& draw, GpuProgram& program, const Wanted& wanted);
    void set_instance(const Parameters& values, const GpuProgram& program) const;
    template <typename Wanted>
    void submit_group(const StillBatch::Group& group, GpuProgram& program, const Wanted& wanted);

    TextureStore& textures_;
    ProgramStore& programs_;
    MeshStore& meshes_;
    std::vector<std::uint32_t> chosen_;  // indices
    std::vector<std::uint16_t> narrow_;  // the same, where so many bits are enough
    GlBuffer chosen_buffer_;
    int gathered_ = 0;  // triangles since a processor that draws was last waited for
    GLsync portion_ = nullptr;
    struct Current {
        GLuint program = 0, array = 0, bones = 0;
        const GpuMaterial* material = nullptr;
        DrawState state;
        bool state_known = false;
        bool mirrored = false;
    } now_;
};

template <typename Wanted>
void DrawCalls::draw(const StillBatch::Group& group, const Wanted& wanted) {
    set_state(group.look->state);
    use(*group.look->program);
    submit_group(group, *group.look->program, wanted);
}

template <typename Wanted>
void DrawCalls::draw_facing(const StillBatch::Group& group, const Wanted& wanted) {
    chosen_.clear();
    for (const StillBatch::Member& member : group.members) {
        if (!member.thing || !member.thing->shown || member.bunches == 0 || !wanted(member.seen))
            continue;
        for (std::size_t i = member.first_bunch; i < member.first_bunch + member.bunches; ++i) {
            const auto& [seen, first, end] = group.facing.bunches[i];
            if (wanted(seen))
                chosen_.insert(chosen_.end(), &group.facing.indices[first],
                               &group.facing.indices[0] + end);
        }
    }
    if (!chosen_.empty())
        submit_chosen(*group.look, group.indices);
}

template <typename Wanted>
void DrawCalls::cast(const StillBatch::Group& group, const Mat4& view, const Wanted& wanted) {
    begin_cast(*group.look, view);
    submit_group(group, *group.look->shadow, wanted);
}

template <typename Wanted>
void DrawCalls::draw(const Draw& draw, const Wanted& wanted) {
    set_state(draw.state);
    use(*draw.program);
    submit_patches(draw, *draw.program, wanted);
}

template <typename Wanted>
void DrawCalls::cast(const Draw& draw, const Mat4& view, const Wanted& wanted) {
    begin_cast(draw, view);
    // A figure throws another form than it shows, and what moves may throw it from where it was.
    if (draw.figure || draw.thing->seen.thrown.place != draw.thing->place)
        submit(draw, *draw.shadow);
    else
        submit_patches(draw, *draw.shadow, wanted);
}

template <typename Wanted>
void DrawCalls::submit_patches(const Draw& draw, GpuProgram& program, const Wanted& wanted) {
    const ProgramSource& source = *draw.material->source;
    const bool known =
        !source.moves_points || source.stays_m > 0.0f || draw.thing->visual->strays_m() > 0.0f;
    if (draw.patches.empty() || !known ||
        draw.thing->patches.size() < draw.first_patch + draw.patches.size())
        return submit(draw, program);
    Stretch stretch(*this, draw, program);
    const Thing& thing = *draw.thing;
    const std::size_t end = draw.first_patch + draw.patches.size();
    for (std::size_t i = draw.first_patch; i < end; ++i) {
        if (i % Thing::ROW == 0 && i / Thing::ROW < thing.rows.size() &&
            !wanted(thing.rows[i / Thing::ROW])) {
            i += Thing::ROW - 1;
            continue;
        }
        const GpuMesh::Patch& patch = draw.patches[i - draw.first_patch];
        if (wanted(thing.patches[i]))
            stretch.add(patch.first, patch.count);
    }
}

template <typename Wanted>
void DrawCalls::draw_side(const Draw& draw, const FigureCover& cover, const Wanted& wanted) {
    const Thing& thing = *draw.thing;
    if (!draw.seen_closely())
        return this->draw(draw);
    chosen_.clear();
    const float reach_m = draw.side == &PatchSides::hull ? thing.reach_m() : 0.0f;
    for (std::size_t i = 0; i < draw.patches.size(); ++i) {
        const std::size_t number = draw.first_patch + i;
        if (!wanted(thing.seen_patches[number]))
            continue;
        const GpuMesh::Patch& patch = draw.patches[i];
        std::uint32_t triangles = thing.sides[number].*draw.side;
        if (cover.any())
            triangles =
                cover.shown(*draw.figure, patch, thing.points_of(patch), triangles, reach_m);
        draw.figure->choose(patch, triangles, chosen_);
    }
    if (!chosen_.empty())
        submit_chosen(draw, draw.figure->indices);
}

template <typename Wanted>
void DrawCalls::submit_group(const StillBatch::Group& group, GpuProgram& program,
                             const Wanted& wanted) {
    Stretch stretch(*this, *group.look, program);
    const Thing* thing = nullptr;
    bool near = false;  // of a large one, any of its pieces may be
    for (const StillBatch::Member& member : group.members) {
        if (member.thing && std::exchange(thing, member.thing) != member.thing)
            near = wanted(*thing, thing->bounds);
        if (!member.thing)
            stretch.end();
        else if (near && wanted(*member.thing, member.bounds))
            stretch.add(member.first, member.count);
    }
}
