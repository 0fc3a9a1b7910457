// The light of the painted room, the same for everything in it.
#ifndef SHADOW
out mediump vec4 picture_;
#endif
centroid in vec3 world_at_, world_normal_;
centroid in vec2 surface_uv_;
centroid in vec4 surface_paint_;
flat in vec4 surface_custom_;
uniform sampler2DShadow sun_map, spot_map;  // compared in hardware, each tap is already 2 x 2
uniform sampler2D sun_depth;                // the first of them as plain depth
uniform highp usampler2D sun_cells;         // what it holds round each cell: post/shadow_round

uniform sampler2D scene_copy, depth_copy;   // for programs that read the scene

struct Surface {
    vec3 position;                // in the world
    mediump vec3 normal, view;    // view: toward the eye
    vec2 uv;
    vec4 paint;                   // the mesh's own
    vec4 custom;                  // of one copy in a batch
    bool front;
    mediump vec3 color;           // linear
    mediump float alpha;
    mediump vec3 emission;
    mediump float gloss;          // a soft highlight
    mediump float back;           // share of the light that comes through from behind
    mediump vec3 shade;           // what the colour turns to where only the sky shines
    mediump vec2 band;            // cosines at which sunlight begins and is full
    mediump vec3 rim_color;
    mediump float rim, rim_from;
    mediump float rim_lit;        // share of the rim that only sunlight wakes
    mediump float spec_size;
    mediump float shadow_edge;    // above 1 draws the edges of sun shadows crisper
    mediump float lamps;          // share of the lamps' light that it takes
    mediump float crisp;          // 1: the far blur leaves it alone
};

const mediump vec3 FILL_FROM = vec3(0.4514, 0.5517, 0.7022), GLINT_FROM = vec3(-0.3522, 0.7547, 0.5534);

bool reached_(float layers) { return (uint(layers) & uint(object_[4].w)) != 0u; }
float grain_at(vec2 p) { return fract(52.9829189 * fract(dot(p, vec2(0.06711056, 0.00583715)))); }

const mat2 TURN = mat2(-0.7374, 0.6755, -0.6755, -0.7374);  // by the golden angle

// 12 taps on a spiral that is turned for each pixel; the disc grows with the distance to whatever
// throws the shadow, so that window bars go soft and feet stay crisp. Loops, not branches, leave
// taps out: a program that runs on the processor takes every branch.
float sun_shadow_(vec3 position, vec3 normal, bool wanted) {
    float facing = dot(normal, sun_direction.xyz);
    vec3 at = position + (normal * (1.2 + 2.2 * (1.0 - abs(facing))) * sign(facing) + sun_direction.xyz) * sun_direction.w;
    vec3 c = (sun_matrix * vec4(at, 1.0)).xyz * 0.5 + 0.5;
    int taps = wanted && sun_more.y > 0.5 && all(lessThan(abs(c - 0.5), vec3(0.5))) ? 12 : 0;
    // Most places lie before or behind all that the taps could find.
    vec4 found = uintBitsToFloat(texture(sun_cells, c.xy));
    float untried = taps > 0 && c.z > found.w ? 0.0 : 1.0;
    if (untried < 0.5 || c.z < found.x + dot(found.yz, c.xy))
        taps = 0;
    float texel = sun_more.w;
    float turn = grain_at(gl_FragCoord.xy) * 6.2832;
    vec2 spoke = vec2(cos(turn), sin(turn));
    float radius = 2.2 * texel;
    float gap = 0.0, hits = 5.0;
#ifdef SOFT_SHADOWS
    hits = 0.0;
    for (int i = 0; i < min(taps, 5); ++i) {
        float d = c.z - texture(sun_depth, c.xy + spoke * (sqrt((float(i) + 0.5) / 5.0) * 8.0 * texel)).r;
        spoke = TURN * spoke;
        gap += max(d, 0.0);
        hits += step(1e-7, d);
    }
    if (hits < 0.5)
        taps = 0;
    radius = clamp(gap / max(hits, 1.0) * sun_more.x * sunlight.w / sun_direction.w, 1.3, 9.0) * texel;
#endif
    // From the rim inward: deep in the shade the first four tell enough, and so they do in the sun
    // where the disc is hardly wider than they are.
    bool dark = hits > 4.5, narrow = radius < 2.0 * texel;
    float lit = 0.0, tried = 0.0;
    for (int i = taps; i > 0; --i) {
        lit += texture(sun_map, vec3(c.xy + spoke * (sqrt((float(i) - 0.5) / 12.0) * radius), c.z));
        spoke = TURN * spoke;
        tried += 1.0;
        if (i == 9 && (dark && lit < 0.01 || narrow && lit > 3.99))
            break;
    }
    return tried < 0.5 ? untried : lit / tried;
}
float sun_shadow(vec3 position, vec3 normal) { return sun_shadow_(position, normal, true); }

// Of the one lamp that throws shadows.
float spot_shadow(vec3 position, vec3 normal) {
    int taps = spot_more.x < 0.0 ? 0 : 9;
    vec4 q = spot_matrix * vec4(position + normal * 0.006, 1.0);
    vec3 c = q.xyz / max(q.w, 1e-4) * 0.5 + 0.5;
    float lit = 0.0;
    for (int i = 0; i < taps; ++i) {
        vec2 o = vec2(i % 3 - 1, i / 3 - 1) * spot_more.y * spot_more.w;
        lit += texture(spot_map, vec3(c.xy + o, c.z - 0.0006));
    }
    return taps == 0 ? 1.0 : 1.0 - spot_more.z * (1.0 - lit / 9.0);
}

mediump vec3 lamps(vec3 position, mediump vec3 normal) {
    mediump vec3 sum = vec3(0.0);
    mediump float shadow = spot_shadow(position, normal);
    for (int i = 0; i < int(lamp_count.x); ++i) {
        if (reached_(lamp_more[i].y)) {  // the same for a whole thing: a GPU leaves the others out
            vec3 way = lamp_at[i].xyz - position;
            float d = length(way);
            mediump float k = max(1.0 - d / lamp_at[i].w, 0.0);
            mediump vec3 to = way / d;
            mediump float light = smoothstep(-0.25, 0.55, dot(normal, to)) * pow(k, lamp_color[i].w);
            mediump float edge = lamp_axis[i].w;
            if (edge > -1.5)
                light *= smoothstep(edge, mix(edge, 1.0, lamp_more[i].x), -dot(to, lamp_axis[i].xyz));
            if (float(i) == spot_more.x)
                light *= shadow;
            sum += lamp_color[i].rgb * light;
        }
    }
    return sum;
}

mediump float near_window(vec3 p) { return 1.0 - smoothstep(0.3, window_at.w, distance(p, window_at.xyz)); }

mediump vec3 ambient(vec3 p, mediump vec3 n) {
    mediump vec3 to = normalize(window_at.xyz - p);
    mediump float wrap = 0.55 + 0.45 * dot(to, n);
    return mix(ground.rgb, sky.rgb, 0.5 + 0.5 * n.y) + window.rgb * wrap * near_window(p);
}

// One bounce from everything that is painted bright.
mediump vec3 room_bounce(vec3 p, mediump vec3 n) {
    mediump vec3 from = p - vec3(0.0, 1.2, 0.0);
    return bounce.rgb * max(1.0 + vec3(0.28, 0.45, 0.75) * n.y + dot(bounce_tilt.xyz, from), 0.2);
}

// All of it on a painted surface.
mediump vec3 painted_light(Surface s) {
    vec3 p = s.position;
    mediump vec3 n = s.normal, sun_at = sun_direction.xyz;
    mediump vec3 light = s.shade * ambient(p, n) + fill.rgb * smoothstep(-0.17, 0.47, dot(n, FILL_FROM));
    light += lamps(p, n) * s.lamps + room_bounce(p, n);
    mediump float facing = dot(n, sun_at);
    mediump float sun = clamp((facing - s.band.x) / max(s.band.y - s.band.x, 1e-3), 0.0, 1.0) + s.back * max(-facing, 0.0);
    sun *= float(reached_(sun_more.z));
    sun *= clamp((sun_shadow_(p, n, sun > 0.0) - 0.5) * s.shadow_edge + 0.5, 0.0, 1.0);
    light += sunlight.rgb * sun;
    light += through.rgb * s.back * near_window(p);
    light = min(light, 1.0 + 0.35 * light);  // white wood in the sun keeps its grain
    mediump float rim = s.rim * smoothstep(s.rim_from, 1.0, 1.0 - abs(dot(n, s.view)));
    rim *= mix(1.0, sun, s.rim_lit);
    mediump float glint = s.gloss * smoothstep(0.975 - s.spec_size * 0.4, 0.975, dot(n, GLINT_FROM));
    return s.color * light + s.rim_color * (rim + glint);
}

// The material's own `picture`. Without one it is white, and nothing is read.
#ifdef BARE
#define picture_at(uv) vec4(1.0)
#else
#define picture_at(uv) texture(picture, uv)
#endif

// Where on the screen this is drawn, 0 to 1 from the lower left.
vec2 screen_place() { return gl_FragCoord.xy * screen.zw; }
// What lies behind. Each whole step of `blur` halves its sharpness.
vec3 scene(vec2 place, float blur) { return fetch(textureLod(scene_copy, place, blur).rgb); }
// How many metres in front of the eye it lies there.
float scene_depth(vec2 place) {
    float d = texture(depth_copy, place).r;
    vec2 range = d < 0.5 ? clip_range.xy : clip_range.zw;
    float z = d < 0.5 ? d * 4.0 - 1.0 : d * 4.0 - 3.0;
    return 2.0 * range.x * range.y / (range.y + range.x - z * (range.y - range.x));
}
float depth_of(vec3 position) { return dot(eye.xyz - position, camera_z.xyz); }
