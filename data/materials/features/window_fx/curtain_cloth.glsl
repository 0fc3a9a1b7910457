// Curtain cloth: gathered, patterned, lit through, moved by the wind.
// The mesh's paint is no colour: red tells how far a point moves, green how firmly it hangs, blue
// holds the shade of the folds. uv are metres on the flat cloth, counted down from the rings.
draw cut_out both_faces
param float pattern = 0
param color linen = #f2e8d5
param color accent = #d8c19c
param color accent2 = #b07c4f
param color accent3 = #d9a84e
param float repeat_m = .012
param float trim = 0
param float backlight = .35
param float print_back = 0
param float hem_y = .02
param float hem_cut = 0
param texture paint_tex

instance float wind = 0
instance float billow = 0
instance float sway = 0
instance float lift = 0
instance float gust = 0
instance float tied = 1
instance float side = 1

const float TOP_Y = 1.718;

void vertex(inout Vertex v) {
    float low = v.paint.r, t = seconds();
    float free = low * (1. - .72 * tied);          // a tied cloth only breathes
    vec2 m = v.uv;
    // Folds travel along the cloth, slow ones with quick small ones on their backs.
    float fold = sin(m.x * 7. - t * 1.7 + side) + .45 * sin(m.x * 17. + m.y * 3. - t * 3.1);
    v.position.z += (wind * .030 + gust * .035) * free * fold;
    v.position.x += sway * free + wind * .014 * free * sin(t * 1.3 + m.y * 2. + side * 2.);
    // The air pushes the middle of the cloth into the room, and in a storm lifts its hem.
    float belly = free * (1. + .25 * sin(t * .9 + side));
    v.position.z += (billow + gust * .05) * belly + lift * .55 * free * free;
    v.position.y += lift * .35 * free * free;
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

// Thread density of a lace flower with leaves between its neighbours.
float lace(vec2 q) {
    vec2 f = fract(q) - .5, g = fract(q + .5) - .5;
    float a = atan(f.y, f.x), b = atan(g.y, g.x);
    float flower = (1. - smoothstep(-.04, .04, length(f) - .30 - .10 * cos(a * 8.))) * smoothstep(.04, .08, length(f));
    float small = (1. - smoothstep(-.04, .04, length(g) - .15 - .05 * cos(b * 6.))) * smoothstep(.02, .05, length(g));
    return max(flower, small);
}
#endif

void surface(inout Surface s) {
    vec2 m = s.uv;
    float from_top = 1. - m.y, above_hem = TOP_Y - hem_y - from_top;
    vec3 cloth = linen.rgb * (1.36 - .45 * backlight);
    float through = 1.05 - .6 * backlight;         // thin cloth hides less, but shines less itself
    if (pattern > 7.5) {
        vec2 f = fract(m / repeat_m);
        for (int i = 0; i < 2; ++i) {
            float wide = max(band(f[i], .25, .036), band(f[i], .75, .036));
            float thin = max(max(band(f[i], .19, .008), band(f[i], .31, .008)), max(band(f[i], .69, .008), band(f[i], .81, .008)));
            cloth = mix(mix(cloth, accent.rgb, .5 * wide), accent2.rgb, .5 * thin);
        }
        vec2 c = fract(m / repeat_m + .5) - .5;
        float d = min(star(f - .5, .13), star(c, .095));
        cloth = mix(cloth, accent3.rgb, (1. - smoothstep(-.012, .012, d)));
    } else if (pattern > 5.5) {
        float dense = lace(m / repeat_m);
        cloth *= mix(vec3(.80, .77, .72), vec3(1.05), dense);
        through *= mix(.62, 1.1, dense);
        above_hem += .010 * (abs(sin(m.x / repeat_m * 3.14159)) - 1.);
    }
    if (trim > .5)                                 // a stitched border
        cloth = mix(cloth, accent2.rgb, .45 * (band(above_hem / .05, .7, .06) + band(above_hem / .05, 1., .03)));
    vec3 folds = 1. - (1. - s.paint.b) / .70 * vec3(.54, .70, .72);
    s.color = cloth * texture(paint_tex, m / .30).rgb * folds;
    s.back = through * (s.front ? 1. : 1. - .4 * print_back);
    s.alpha = hem_cut > .5 && above_hem < 0. ? 0. : 1.;
}
