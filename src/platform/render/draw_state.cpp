/*
 * Translates a draw's state into GL's switches for culling, depth and blending, with variants for
 * what falls over the finished picture and for shadow maps. They set GL directly and keep no
 * record.
 */
#include "platform/render/draw_state.h"

#include "platform/render/gl.h"

void set_gl_state(const DrawState& state) {
    if (state.faces == Faces::BOTH) {
        glDisable(GL_CULL_FACE);
    } else {
        glEnable(GL_CULL_FACE);
        // GL is told which side to leave out, hence the opposite one.
        glCullFace(state.faces == Faces::FRONT ? GL_BACK : GL_FRONT);
    }
    glDepthFunc(GL_LEQUAL);  // overlays lie exactly on what they cover
    if (state.depth_test)
        glEnable(GL_DEPTH_TEST);
    else
        glDisable(GL_DEPTH_TEST);
    const bool solid = state.blend == Blend::SOLID || state.blend == Blend::CUT_OUT;
    // See-through things are tested against depth but leave none, unless `depth_always` asks for
    // it.
    glDepthMask(solid || state.depth_always);
    if (solid) {
        glDisable(GL_BLEND);
        return;
    }
    glEnable(GL_BLEND);
    // The picture's alpha tells the distance. What covers it hides that too.
    if (state.blend == Blend::ADD)
        glBlendFuncSeparate(GL_ONE, GL_ONE, GL_ZERO, GL_ONE);
    else if (state.blend == Blend::MULTIPLY)
        glBlendFuncSeparate(GL_ZERO, GL_SRC_COLOR, GL_ZERO, GL_SRC_ALPHA);
    else
        glBlendFuncSeparate(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA, GL_ZERO, GL_ONE_MINUS_SRC_ALPHA);
}

void set_gl_state_of_falling(const DrawState& state) {
    set_gl_state(state);
    // Blending is on only if the state's own blend is not solid. The picture's alpha stays
    // untouched, so the distance in it survives.
    glDisable(GL_DEPTH_TEST);
    glBlendFuncSeparate(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA, GL_ZERO, GL_ONE);
}

void set_gl_state_of_casting(int map_size) {
    glViewport(0, 0, map_size, map_size);
    glDepthRangef(0.0f, 1.0f);
    glDepthMask(GL_TRUE);
    glEnable(GL_DEPTH_TEST);
    glDisable(GL_BLEND);
    glDisable(GL_CULL_FACE);
    // Pushes the depths back a little, so that surfaces do not shadow themselves. Nothing here
    // switches it off again.
    glEnable(GL_POLYGON_OFFSET_FILL);
    glPolygonOffset(1.5f, 2.0f);
}
