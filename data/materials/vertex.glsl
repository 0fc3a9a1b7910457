// The vertex half of every program. A program may bend a point in its own space (`vertex`) or in
// the world's (`place`).
layout(location = 0) in vec3 at_;
layout(location = 1) in vec4 normal_;
layout(location = 2) in vec2 uv_;
layout(location = 3) in vec4 paint_;
#ifdef SKINNED
layout(location = 4) in uvec4 joints_;
layout(location = 5) in vec4 weights_;
layout(std140) uniform Bones { vec4 bone_[3 * 128]; };
#endif
#ifdef SHADOW
uniform mat4 shadow_view_;
#endif
#ifdef INSTANCED
layout(location = 6) in vec4 row0_;
layout(location = 7) in vec4 row1_;
layout(location = 8) in vec4 row2_;
layout(location = 9) in vec4 custom_;
#endif

// centroid: at the edge of a triangle a value from outside it would turn black.
centroid out vec3 world_at_, world_normal_;
centroid out vec2 surface_uv_;
centroid out vec4 surface_paint_;
flat out vec4 surface_custom_;

invariant gl_Position;  // a second pass lies exactly on the first

struct Vertex {
    vec3 position, normal;  // the mesh's own
    vec2 uv;
    vec4 paint;
    vec4 custom;            // of one copy in a batch
};
struct Place {
    vec3 position, normal;  // in the world
    vec2 uv;
    vec4 paint;
    vec3 center, offset;    // of this thing or copy, and from there to the point before it was turned
    vec4 clip;              // where on the screen, when own_clip is set
    bool own_clip;
};

vec3 rows_(vec4 a, vec4 b, vec4 c, vec4 v) { return vec3(dot(a, v), dot(b, v), dot(c, v)); }
vec3 to_world(vec3 p) { return rows_(object_[0], object_[1], object_[2], vec4(p, 1.0)); }
vec3 turn_to_world(vec3 d) { return rows_(object_[0], object_[1], object_[2], vec4(d, 0.0)); }
vec3 object_origin() { return vec3(object_[0].w, object_[1].w, object_[2].w); }
