// Breath on the inside of a pane. A finger wipes it away; it grows back from the rims of the stroke.
draw alpha unshaded
reads scene
param texture wipe_time
param vec2 uv_a = 0 1
param vec2 uv_b = 1 0
param vec2 win_size = 2.7 1.6
param float hold = 26
param float grow = 16
param float top = .58
param float now = 0
param float amount = 0
param float light = 1
param vec4[4] drips

#ifndef IN_VERTEX
vec3 chance(vec2 cell) {
    vec3 q = fract(cell.x * vec3(.7549, .5698, .3247) + cell.y * vec3(.4301, .1823, .8191) + .137);
    q = fract((q + 3.71) * (q.yzx + 5.13) * 17.31);
    return fract((q.zxy + 1.93) * (q + 2.47) * 23.17);
}
float noise(vec2 p) {
    vec2 c = floor(p), f = fract(p);
    f = f * f * (3. - 2. * f);
    return mix(mix(chance(c).x, chance(c + vec2(1., 0.)).x, f.x), mix(chance(c + vec2(0., 1.)).x, chance(c + 1.).x, f.x), f.y);
}
// The field holds times, which must not be mixed; how clear the glass is may be.
float clear_in(ivec2 cell) {
    float wiped = texelFetch(wipe_time, clamp(cell, ivec2(0), textureSize(wipe_time, 0) - 1), 0).r;
    return clamp((hold + grow - (now - wiped)) / grow, 0., 1.);
}
// x: how clear; y and z: toward where it grows clearer. Nine cells, so that a stroke of cells a
// centimetre wide gets a smooth edge.
vec3 clear_at(vec2 uv) {
    vec2 p = uv * vec2(textureSize(wipe_time, 0)), f = fract(p) - .5;
    ivec2 c = ivec2(floor(p));
    vec3 x = vec3(.5 * (.5 - f.x) * (.5 - f.x), .75 - f.x * f.x, .5 * (.5 + f.x) * (.5 + f.x));
    vec3 y = vec3(.5 * (.5 - f.y) * (.5 - f.y), .75 - f.y * f.y, .5 * (.5 + f.y) * (.5 + f.y));
    vec3 column = vec3(0.), row = vec3(0.);
    for (int j = 0; j < 3; ++j) {
        for (int i = 0; i < 3; ++i) {
            float k = clear_in(c + ivec2(i, j) - 1);
            column[i] += k * y[j];
            row[j] += k * x[i];
        }
    }
    return vec3(dot(column, x), column[2] - column[0], row[2] - row[0]);
}
// A drop as a small lens: darker above, lighter below, one crisp glint.
vec3 lens(vec3 behind, vec2 lean) {
    vec3 c = behind * mix(1.3, .62, smoothstep(-.8, .9, lean.y + .3 * lean.x));
    float glint = (1. - smoothstep(.16, .3, distance(lean, vec2(-.36, .40))));
    return mix(c, mix(vec3(.6, .42, .23), vec3(1., .99, .95), light), glint * .85);
}
#endif

void surface(inout Surface s) {
    vec2 uv = mix(uv_a, uv_b, s.uv), m = uv * win_size, place = screen_place();
    float pixel = distance(eye.xyz, s.position) * camera_x.w;
    float cloud = noise(m * 8.) * .6 + noise(m * 21.) * .4;
    float grain = noise(m * 520.) * (1. - smoothstep(.0006, .0016, pixel));

    vec3 wiped = clear_at(uv);
    float fog = amount * (1. - smoothstep(.38 * top, top, uv.y + .14 * (cloud - .5)));
    float clear = smoothstep(.14, .64, wiped.x + .22 * (cloud - .5 + .5 * (grain - .5)) * wiped.x * (1. - wiped.x) * 4.);

    // Milk takes the room's light, so lamps warm it at night.
    vec3 milk = ambient(s.position, s.normal) * mix(.75, 1.05, light) + lamps(s.position, s.normal) * .5;
    vec3 soft = scene(place, 4.5);
    vec3 color = mix(soft, milk, .42 + .12 * cloud) * (1. + .07 * (grain - .5));
    float cover = fog * (1. - clear) * (.90 + .08 * cloud);

    // What the finger pushed aside stands in beads along the stroke, most of it below.
    vec2 cell = vec2(.0088, .0074), id = floor(m / cell);
    vec3 c = chance(id + 9.);
    float band = smoothstep(.15, .4, wiped.x) * (1. - smoothstep(.7, .98, wiped.x)) * smoothstep(-.25, .25, wiped.z + .05);
    float r = .0042 * band * smoothstep(.35, .9, c.z) * smoothstep(.1, .4, fog);
    vec2 o = m - (id + .5 + (c.xy - .5) * .3) * cell;
    float bead = (1. - smoothstep(-pixel, pixel, length(o) - r)) * step(.0006, r);
    if (bead > 0.)
        color = mix(color, lens(scene(place, 3.), o / max(r, 1e-4)), bead);
    cover = max(cover, bead * .95);

    for (int i = 0; i < 4; ++i) {
        vec2 q = (uv - drips[i].xy) * win_size;
        q.y *= q.y > 0. ? .55 : .95;
        float size = drips[i].z, on = (1. - smoothstep(-pixel, pixel, length(q) - size)) * drips[i].w;
        if (on <= 0.)
            continue;
        color = mix(color, lens(scene(place - q / size * .05, 2.5), q / size), on);
        cover = max(cover, on);
    }
    s.color = color;
    s.alpha = cover;
}
