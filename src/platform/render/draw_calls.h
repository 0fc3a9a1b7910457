#pragma once

#include "platform/render/scene_list.h"
#include "platform/space/render_quality.h"

// Hands draws to GL one by one, and sets nothing twice.
class DrawCalls {
public:
    explicit DrawCalls(TextureStore& textures) : textures_(textures) {}

    RenderCounts counts;  // of all since somebody cleared it

    void begin() { now_ = {}; }  // somebody else has set GL
    void set_state(const DrawState& state);
    void forget_state() { now_.state_known = false; }

    void draw(const Draw& draw);
    void let_fall(const Draw& draw);                // on the finished picture
    void cast(const Draw& draw, const Mat4& view);  // only its depth, as a lamp sees it
    // What is wanted of a group, in few stretches: `bool(const Thing&, const Box&)`.
    template <typename Wanted>
    void draw(const StillBatch::Group& group, const Wanted& wanted);
    template <typename Wanted>
    void cast(const StillBatch::Group& group, const Mat4& view, const Wanted& wanted);

private:
    void use(GpuProgram& program);
    void begin_cast(const Draw& draw, const Mat4& view);
    void submit(const Draw& draw, GpuProgram& program);
    void set_instance(const Parameters& values, const GpuProgram& program) const;
    template <typename Wanted>
    void submit_group(const StillBatch::Group& group, GpuProgram& program, const Wanted& wanted);

    TextureStore& textures_;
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
void DrawCalls::cast(const StillBatch::Group& group, const Mat4& view, const Wanted& wanted) {
    begin_cast(*group.look, view);
    submit_group(group, *group.look->shadow, wanted);
}

template <typename Wanted>
void DrawCalls::submit_group(const StillBatch::Group& group, GpuProgram& program,
                             const Wanted& wanted) {
    constexpr int WORTH_A_DRAW = 2400;  // indices; fewer that nobody sees cost less
    Draw draw = *group.look;
    int start = -1, end = -1;
    const auto flush = [&] {
        if (start < 0)
            return;
        draw.first = start;
        draw.count = end - start;
        submit(draw, program);
        start = -1;
    };
    for (const StillBatch::Member& member : group.members) {
        if (!member.thing) {
            flush();
        } else if (wanted(*member.thing, member.bounds)) {
            if (start >= 0 && member.first - end > WORTH_A_DRAW)
                flush();
            if (start < 0)
                start = member.first;
            end = member.first + member.count;
        }
    }
    flush();
}
