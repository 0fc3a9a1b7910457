// Flowers at the foot of the paper: drawn with a pencil, then coloured, not quite within the lines.
draw alpha both_faces unshaded priority 1
uses dream_noise sketch
param color back_glow = 1 .93 .8
param float paper_light = 1

#ifndef IN_VERTEX
// Distances from outlines, below zero inside, for a flower one high.
float leaf(vec2 p, vec2 from, vec2 way, float wide) {
    vec2 q = p - from;
    float size = length(way), along = dot(q, way) / (size * size), off = abs(dot(q, vec2(way.y, -way.x))) / size;
    float inside = off - wide * sin(3.1416 * clamp(along, 0., 1.)) * (1.2 - .4 * along);
    return max(inside, size * max(-along, along - 1.));
}
float head(vec2 q, float kind, float seed) {
    float r = length(q), a = atan(q.y, q.x + 1e-5) + seed;
    if (kind < .5)  // a daisy
        return r - .125 * (.60 + .40 * sqrt(abs(cos(4.5 * a)) + .001) * (.9 + .1 * sin(a * 2.)));
    if (kind < 1.5)  // a poppy
        return length(q * vec2(1., 1.25)) - .115 * (.86 + .14 * abs(cos(2.5 * a)));
    if (kind < 2.5) {  // a tulip
        float up = clamp(q.y / .19 + .5, 0., 1.);
        float wide = .085 * sqrt(max(up * (1.35 - up * .75), 0.)) * 1.35;
        return max(abs(q.x) - wide, abs(q.y + .012 * cos(q.x * 75.)) - .095);
    }
    // a bell on its bow
    float down = clamp(.5 - q.y / .14, 0., 1.);
    return max(abs(q.x) - (.028 + .045 * down * down), abs(q.y) - .07);
}
vec3 tint_of(float which) {
    return which < .5 ? vec3(.90, .30, .20) : which < 1.5 ? vec3(.95, .62, .16) : which < 2.5 ? vec3(.55, .42, .80)
         : which < 3.5 ? vec3(.88, .48, .55) : which < 4.5 ? vec3(.32, .50, .80) : vec3(.97, .94, .88);
}
#endif

void surface(inout Surface s) {
    // Its kind, colour, seed and lean.
    float kind = s.custom.x, seed = s.custom.z;
    vec2 p = vec2((s.uv.x - .5) * .5, 1. - s.uv.y);
    vec2 at = s.position.xy;
    p.x += .004 * sin(p.y * 31. + seed * 9.);
    float bend = s.custom.w * p.y * p.y, top = .80;
    vec2 q = p - vec2(s.custom.w * top * top, top);

    vec2 slipped = vec2(.010, -.008) + .006 * vec2(sin(seed * 17.), cos(seed * 23.));  // colour beside its line
    float stem = max(abs(p.x - bend) - .004, max(p.y - top, -p.y));
    vec2 low = vec2(s.custom.w * .05, .22), high = vec2(s.custom.w * .16, .40);
    float leaves = min(leaf(p, low, vec2(.16, .17), .034), leaf(p, high, vec2(-.14, .16), .030));
    float leaves_paint = min(leaf(p - slipped, low, vec2(.16, .17), .034), leaf(p - slipped, high, vec2(-.14, .16), .030));
    float petals = head(q, kind, seed), petals_paint = head(q - slipped, kind, seed);
    float middle = length(q) - .034;

    float wash = soft_(at * 26. + seed * 40.), edge = .006 + .010 * wash;
    float green = 1. - smoothstep(-edge, edge * .4, min(leaves_paint, stem));
    float coloured = 1. - smoothstep(-edge, edge * .4, petals_paint);
    float yolk = kind < .5 ? 1. - smoothstep(-.006, .004, middle) : 0.;
    vec3 white = paper(at, back_glow.rgb, paper_light);
    vec3 tint = tint_of(s.custom.y);
    // Thin where the brush was wet, dark where it dried.
    float dried = smoothstep(-.022, -.004, petals_paint);
    vec3 c = mix(vec3(.52, .62, .30), vec3(.30, .46, .28), wash);
    float a = green * (.62 + .25 * wash);
    c = mix(c, mix(mix(vec3(1.), tint, .72 + .28 * wash), tint * tint, .35 * dried), coloured);
    a = mix(a, .93, coloured);
    c = mix(c, vec3(.86, .55, .12), yolk);

    float hand = .0012 * sin(at.x * 90.) + .0012 * sin(at.y * 70.);  // no line is quite sure
    float size = 1.1;  // metres for each height, about
    float line = pencil((petals + hand) * size, at);
    line = max(line, .6 * pencil((petals + .006 - hand * 2.) * size, at + .5));
    line = max(line, pencil((leaves + hand) * size, at) * step(0., petals));
    line = max(line, pencil((abs(p.x - bend) - .005) * size, at) * step(p.y, top) * step(0., petals));
    if (kind < .5)
        line = max(line, pencil(middle * size, at));
    line *= smoothstep(.0, .1, p.y);
    float grass = 0.;
    for (int i = 0; i < 5; ++i) {
        float k = float(i), own = draw_of(vec2(k, seed * 10.));
        float blade = p.x - (own - .5) * .16 - (own - .5) * 6. * p.y * p.y;
        grass = max(grass, pencil(blade * size * .6, at) * (1. - smoothstep(.05 + .07 * fract(own * 7.), .07 + .07 * fract(own * 7.), p.y)));
    }
    c *= white;
    a *= smoothstep(.0, .14, p.y + .06 * wash);
    s.color = mix(mix(c, white * vec3(.30, .40, .22), grass * (1. - a)), white * vec3(.34, .30, .32), line);
    s.alpha = max(max(a, .8 * grass), line);
}
