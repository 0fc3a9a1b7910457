// Stands in front of every program of the 3D world: what all of them know about the frame.
// Colours, light and directions are marked `mediump`: phones reckon with those twice as fast.
precision highp float;
precision highp int;
precision highp sampler2D;  // depths and times are read as well as colours
precision highp sampler2DShadow;

const int LAMPS = 12;
layout(std140) uniform Frame {
    mat4 near_view;        // view and projection for the room ...
    mat4 far_view;         // ... and for what lies outdoors, which has its own depth range
    vec4 eye;              // w: seconds since the start
    vec4 camera_x, camera_y, camera_z;  // its axes; x.w, y.w: metres per pixel at one metre, 1 if it has no perspective
    vec4 screen;           // width, height, 1 / width, 1 / height in pixels
    vec4 clip_range;       // near and far end of both depth ranges
    mat4 sun_matrix;
    vec4 sun_direction;    // toward the sun; w: metres of one texel of its map
    mediump vec4 sunlight;  // w: spread of the shadow's edge for each metre
    vec4 sun_more;         // depth of the map in metres, shadows on, layers it reaches, one texel
    mediump vec4 sky, ground, fill, window;  // fill.w: rim
    vec4 window_at;                          // w: reach
    mediump vec4 through, bounce, bounce_tilt;
    mat4 spot_matrix;      // of the one lamp that throws shadows
    vec4 spot_more;        // which lamp (-1: none), texel, opacity, blur
    vec4 far_blur;         // from, to, amount; w: exposure
    vec4 lamp_count;
    vec4 lamp_at[LAMPS];     // w: reach
    mediump vec4 lamp_color[LAMPS];  // w: fall-off
    mediump vec4 lamp_axis[LAMPS];   // where a spot shines; w: cosine of its edge, -2 for a lamp that shines all round
    vec4 lamp_more[LAMPS];   // softness of the edge, layers it reaches
};

// One thing: rows of its matrix, its paint, then gloss, light from behind, opacity and layers.
uniform vec4 object_[5];

#ifdef PACE  // steps a second: between two of them nothing is drawn anew
float seconds() { return floor(eye.w * PACE + .01) / PACE; }
#else
float seconds() { return eye.w; }
#endif

// How often `every_s` has passed, about: a whole number when this time begins anew.
float rounds(float every_s) { return seconds() * floor(6283.1853 / every_s + .5) / 6283.1853; }

// The picture is kept in eight bits as the square root of a third, which wastes none of them on
// highlights; or in half floats, as it is.
#ifdef HALF_FLOAT
mediump vec3 store(mediump vec3 c) { return c; }
mediump vec3 fetch(mediump vec3 c) { return c; }
#else
mediump vec3 store(mediump vec3 c) { return sqrt(clamp(c / 3.0, 0.0, 1.0)); }
mediump vec3 fetch(mediump vec3 c) { return c * c * 3.0; }
#endif
