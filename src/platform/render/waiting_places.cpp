/*
 * Fills the graphics queue on purpose: one draw that is slow to compute, then a row of cheap
 * clears that pile up behind it. The targets are two tiny renderbuffers, and nothing here reads
 * what is drawn. The calls need a current context, and the render state set on the way is not put
 * back.
 */
#include "platform/render/waiting_places.h"

#include <array>

#include "platform/render/gl.h"
#include "platform/render/program_cache.h"

namespace {

constexpr int PLACES = 32, SIDE = 64;  // pixels

// Three corners from gl_VertexID alone, (-1,-1), (3,-1) and (-1,3), make one triangle that covers
// the whole viewport, so no vertex buffer is needed. The colour depends on the last turn of the
// loop, so the work cannot be dropped as unused.
constexpr const char *ALL =
                         "#version 300 es\n"
                         "void main() {\n"
                         "    vec2 at = vec2(gl_VertexID == 1, gl_VertexID == 2);\n"
                         "    gl_Position = vec4(4.0 * at - 1.0, 0.0, 1.0);\n"
                         "}\n",
                     *SLOWLY =
                         "#version 300 es\n"
                         "precision highp float;\n"
                         "uniform int turns;\n"
                         "out vec4 color;\n"
                         "void main() {\n"
                         "    float a = gl_FragCoord.x;\n"
                         "    for (int i = 0; i < turns; ++i) a = sin(a);\n"
                         "    color = vec4(a);\n"
                         "}\n";
// For 64 by 64 pixels that makes 8,192,000 sines in a single draw.
constexpr int TURNS = 2000;

GLuint make_program() {
    const GLuint program = glCreateProgram();
    for (const auto& [kind, text] :
         {std::pair{GL_VERTEX_SHADER, ALL}, {GL_FRAGMENT_SHADER, SLOWLY}}) {
        const GLuint shader = glCreateShader(kind);
        glShaderSource(shader, 1, &text, nullptr);
        glCompileShader(shader);
        glAttachShader(program, shader);
        // Attached, it is only marked here, and goes with the program.
        glDeleteShader(shader);
    }
    glLinkProgram(program);
    return program;
}

}  // namespace

void empty_waiting_places() {
    // Each place is a large table, of which little is ever used.
    const ProgramCache::Making on_fresh_pages;
    std::array<GlRenderbuffer, 2> pictures;
    std::array<GlFramebuffer, 2> framebuffers;
    for (std::size_t i = 0; i < pictures.size(); ++i) {
        pictures[i] = GlRenderbuffer::make();
        glBindRenderbuffer(GL_RENDERBUFFER, pictures[i]);
        glRenderbufferStorage(GL_RENDERBUFFER, GL_RGBA8, SIDE, SIDE);
        framebuffers[i] = GlFramebuffer::make();
        glBindFramebuffer(GL_FRAMEBUFFER, framebuffers[i]);
        glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_RENDERBUFFER,
                                  pictures[i]);
    }
    glDisable(GL_SCISSOR_TEST);
    glDisable(GL_BLEND);
    glDisable(GL_DEPTH_TEST);
    glDisable(GL_CULL_FACE);
    glViewport(0, 0, SIDE, SIDE);

    // While the first of them is busy, the others must wait, each in a place of its own.
    const GLuint program = make_program();
    const GlVertexArray nothing = GlVertexArray::make();
    glUseProgram(program);
    glUniform1i(glGetUniformLocation(program, "turns"), TURNS);
    glBindVertexArray(nothing);
    glDrawArrays(GL_TRIANGLES, 0, 3);
    glBindVertexArray(0);
    glUseProgram(0);
    glDeleteProgram(program);
    // Counts from 1 because the draw above took the first. Two targets by turns, so that
    // neighbouring clears are not taken for one.
    for (std::size_t i = 1; i < PLACES; ++i) {
        glBindFramebuffer(GL_FRAMEBUFFER, framebuffers[i % framebuffers.size()]);
        glClear(GL_COLOR_BUFFER_BIT);
    }
    glBindFramebuffer(GL_FRAMEBUFFER, 0);
}
