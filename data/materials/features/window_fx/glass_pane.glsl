// The pane itself: a breath of sky by day; at night the room's lamps hang in it like small moons.
draw alpha both_faces unshaded
param float light = 1
param vec2 pane_size = .426 .321
param vec2 pane_from = .052 .052

void vertex(inout Vertex v) {
    v.uv = (abs(v.position.xy) - pane_from) / pane_size;  // in panes from the hinge and from below
}

#ifndef IN_VERTEX
vec2 tilt(vec2 pane) {
    vec2 q = fract(pane * vec2(.7549, .5698) + pane.yx * vec2(.4301, .1823));
    return q + fract(q.yx * 7.3) - 1.;
}
#endif

void surface(inout Surface s) {
    // Old glass: no two panes hang quite straight, so a lamp jumps a little from one to the next.
    vec2 bent = tilt(floor(s.uv)) * .022;
    vec3 n = normalize(s.normal + bent.x * camera_x.xyz + bent.y * vec3(0., 1., 0.));
    vec3 r = reflect(-s.view, n);
    float grazing = 1. - abs(dot(n, s.view));
    vec3 shine = vec3(0.);
    for (int i = 0; i < (light < .98 ? int(lamp_count.x) : 0); ++i) {
        vec3 to = lamp_at[i].xyz - s.position;
        float ahead = dot(to, r);
        vec3 off = to - r * ahead;
        float size = min(.021 * lamp_at[i].w * lamp_at[i].w, .12);  // a far-reaching lamp has a wide shade
        float up = -off.y / size, aside = length(off.xz) / size, d = dot(off, off);
        bool shaded = size > .08 && lamp_at[i].y < 1.8;  // a ceiling lamp is seen from below: round
        float outside = shaded ? max(abs(up) - .72, aside - mix(1.15, .72, .5 + .7 * up)) : sqrt(d) / size - .8;
        float shade = (1. - smoothstep(shaded ? -.16 : -.45, .22, outside)) * (shaded ? .36 - .08 * up : .26);
        shine += step(0., ahead) * lamp_color[i].rgb * vec3(1., .86, .66) * (shade + exp(-d / (size * size * 5.)) * .16 + exp(-d * 5.) * .03);
    }
    shine *= (1. - light) * (.75 + 2. * grazing * grazing);
    // By day an open sash mirrors the meadow's sky; a shut one shows a brushstroke of light here and there.
    vec2 pane = floor(s.uv), q = fract(s.uv), luck = tilt(pane + 3.);
    float outdoors = (1. - smoothstep(-.45, .05, r.z));
    float slant = q.x + .55 * q.y + .9 * r.x + 1.7 * luck.x;
    float stroke = (1. - smoothstep(.06, .085, abs(fract(slant) - .35))) + .8 * (1. - smoothstep(.015, .03, abs(fract(slant) - .50)));
    stroke *= smoothstep(0., .12, min(q.y, 1. - q.y)) * step(.12 - .8 * outdoors, luck.y);
    float film = mix(.012, .05, light) + light * outdoors * (.14 + .5 * grazing * grazing);
    vec3 sky = mix(vec3(.84, .91, .96), through.rgb * .95, .45) * mix(vec3(.72, .82, .55), vec3(1.), smoothstep(-.10, .06, r.y + .02 * sin(r.x * 40.)));
    shine += light * stroke * (.10 + .26 * outdoors) * mix(vec3(1.2), through.rgb * 1.2, .3);
    float a = clamp(max(max(shine.r, shine.g), shine.b), 0., 1.);
    s.alpha = clamp(film + a, 0., 1.);
    s.color = (sky * film + shine) / max(s.alpha, 1e-3);
}
