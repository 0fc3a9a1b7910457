// Curtain cloth: gathered, patterned, lit through, moved by the wind.
// The mesh's paint is no colour: red tells how far a point moves, green how firmly it hangs, blue
// holds the shade of the folds. uv are metres on the flat cloth, counted down from the rings.
draw cut_out both_faces
pace 10 .5
param float pattern = 0
param color linen = #f2e8d5
param color accent = #d8c19c
param color accent2 = #b07c4f
param color accent3 = #d9a84e
param float repeat_m = .012
param float trim = 0
param float backlight = .35
param float print_back = 0
param float cloth_sheen = 0
param float shadow_density = .55
param float window_half = 1.366
param float top_y = 1.718
param float hem_y = .02
param float hem_cut = 0
param texture paint_tex

// The shadow waits until the cloth has moved by some 3 mm.
instance float wind = 0 shadow .08
instance float billow = 0 shadow .003
instance float sway = 0 shadow .003
instance float lift = 0 shadow .006
instance float gust = 0 shadow .03
instance float tied = 1
instance float side = 1
instance float drape_v2 = 1

const float GLASS_LOW = .09, GLASS_HIGH = 1.40;

void vertex(inout Vertex v) {
    float low = v.paint.r, t = seconds();
    float free = low * (1. - .72 * tied);          // a tied cloth only breathes
    vec2 m = v.uv;
    // Folds travel along the cloth, slow ones with quick small ones on their backs.
    float a = m.x * 7. - t * 1.7 + side, b = m.x * 17. + m.y * 3. - t * 3.1;
    float deep = (wind * .036 + gust * .042) * free;
    v.position.z += deep * (sin(a) + .45 * sin(b));
    v.normal = normalize(v.normal - vec3(deep * (7. * cos(a) + 5. * cos(b)), 0., 0.) * sign(v.normal.z));
    v.position.x += sway * free + wind * .014 * free * sin(t * 1.3 + m.y * 2. + side * 2.);
    // The air pushes the middle of the cloth into the room, and in a storm lifts its hem.
    float belly = free * (1. + .25 * sin(t * .9 + side));
    v.position.z += (billow + gust * .05) * belly + lift * .55 * free * free;
    v.position.y += lift * .35 * free * free;
    // How much window lies behind it; beside the glass there is a wall. A valance hangs before glass only.
    v.paint.a = window_half > 5. ? 1. : (1. - smoothstep(window_half - .10, window_half + .10, abs(v.position.x))) *
                smoothstep(GLASS_LOW - .10, GLASS_LOW + .06, v.position.y) * (1. - smoothstep(GLASS_HIGH, GLASS_HIGH + .30, v.position.y));
}

#ifndef IN_VERTEX
float band(float x, float at, float width) { return (1. - smoothstep(width - .012, width + .012, abs(x - at))); }

float star(vec2 p, float r) {                      // below 0 inside
    const vec2 k1 = vec2(.809017, -.587785), k2 = vec2(-.809017, -.587785);
    p.x = abs(p.x);
    p -= 2. * max(dot(k1, p), 0.) * k1;
    p -= 2. * max(dot(k2, p), 0.) * k2;
    p.x = abs(p.x);
    p.y -= r;
    vec2 edge = .52 * vec2(-k1.y, k1.x) - vec2(0., 1.);
    float h = clamp(dot(p, edge) / dot(edge, edge), 0., r);
    return length(p - edge * h) * sign(p.y * edge.x - p.x * edge.y);
}

// Lace: how far outside the thread one is, in repeats. Big and small flowers, held by a net.
float lace(vec2 q) {
    vec2 f = fract(q) - .5, g = fract(q + .5) - .5;
    float a = atan(f.y, f.x), b = atan(g.y, g.x), far = length(f), near = length(g);
    float flower = far - .27 - .085 * cos(a * 8.), small = near - .125 - .045 * cos(b * 5. + 1.57);
    vec2 n = abs(fract(mat2(1., 1., -1., 1.) * q * 2.) - .5);
    float net = .5 - max(n.x, n.y) - .075;
    return min(min(flower, small), net);
}
#endif

void surface(inout Surface s) {
    vec2 m = s.uv;
    float from_top = 1. - m.y, above_hem = top_y - hem_y - from_top;
    vec3 cloth = linen.rgb;
    float thick = 1., there = 1.;                  // how much thread stands in the light's way
    if (pattern > 7.5) {
        vec2 f = fract(m / repeat_m);
        for (int i = 0; i < 2; ++i) {
            float wide = max(band(f[i], .25, .036), band(f[i], .75, .036));
            float thin = max(max(band(f[i], .19, .008), band(f[i], .31, .008)), max(band(f[i], .69, .008), band(f[i], .81, .008)));
            cloth = mix(mix(cloth, accent.rgb, .55 * wide), accent2.rgb, .55 * thin);
            thick += .22 * wide;
        }
        vec2 c = fract(m / repeat_m + .5) - .5;
        float print = (1. - smoothstep(-.012, .012, min(star(f - .5, .13), star(c, .095))));
        cloth = mix(cloth, accent3.rgb, print * (s.front ? 1. : 1. - .5 * print_back));
        thick += .5 * print;
    } else if (pattern > 5.5) {
        vec2 q = m / repeat_m * .62;                // flowers large enough to be seen from the seat
        float open = lace(q), soft = fwidth(q.x);
        float border = (1. - smoothstep(.016, .020, above_hem)) + (1. - smoothstep(.003, .006, abs(above_hem - .045)));
        open = border > .5 ? -.1 : open;
        there = open < 1.1 * soft ? 1. : 0.;        // from afar the holes close before they flicker
        thick = mix(.75, 1.25, (1. - smoothstep(-.06, .0, open)));
        above_hem += .010 * (abs(sin(m.x / repeat_m * 3.14159)) - 1.);
    }
    if (trim > .5 && pattern > 7.5)                // a stitched border
        cloth = mix(cloth, accent2.rgb, .45 * (band(above_hem / .05, .7, .06) + band(above_hem / .05, 1., .03)));
    s.alpha = hem_cut > .5 && above_hem < 0. ? 0. : there;
#ifdef SHADOW
    // Thin cloth keeps only a part of the sun out: it leaves texels open, the soft filter mixes them.
    ivec2 at = ivec2(gl_FragCoord.xy) & 3;
    float order = float((at.x ^ at.y) & 1) * .5 + float(at.y & 1) * .25 + float(((at.x ^ at.y) >> 1) & 1) * .125;
    if (order >= (pattern > 5.5 && pattern < 7.5 ? .95 : shadow_density + .05))  // lace has holes of its own
        s.alpha = 0.;
#else
    float valley = clamp((1. - s.paint.b) / .70, 0., 1.);
    cloth *= texture(paint_tex, m / .30).rgb;
    // In the folds light has more cloth to get through and comes out as honey.
    float facing = abs(dot(s.normal, s.view));
    thick *= 1. + 1.5 * valley + .5 * (1. - facing);
    s.color = cloth * (1. - valley * vec3(.42, .56, .62));
    vec3 honey = pow(vec3(1., .945, .83), vec3(thick));
    s.color *= mix(vec3(1.), honey, .75 * s.paint.a);
    s.back = (.33 + .14 * backlight) * mix(.62, 1., s.paint.a) / (.65 + .35 * thick);
    s.back *= 1.75 - .95 * min(through.g, 1.);     // white noon light would leave it drab beside the meadow
    s.rim = cloth_sheen * 2.;
#endif
}
