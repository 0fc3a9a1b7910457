// A wisp of vapour on a quad that stands up and turns to the camera.
draw alpha both_faces unshaded
uses noise
reads scene here
param float strength = .4
param float scatter = 0
param float phase = 0
param float height = .085
param float width = .045
param float now = 0        // the clock of the cup, or of whatever steams

void place(inout Place w) {
    vec3 across = normalize(cross(vec3(0., 1., 0.), camera_z.xyz) + vec3(1e-5, 0., 0.));
    float tall = height * (.75 + .45 * strength + .25 * scatter), wide = width * (1. + .8 * scatter);
    w.position = w.center + across * w.offset.x * wide + vec3(0., 1., 0.) * (w.uv.y > .5 ? 0. : 2. * w.offset.y) * tall;
    w.normal = camera_z.xyz;
}

void surface(inout Surface s) {
    float u = s.uv.x, y = 1. - s.uv.y, t = .45 * now + phase;
    float x = .5 + (.17 * sin(5.5 * y - 1.7 * t) + .07 * sin(9. * y - 2.6 * t + 1.7)) * (y + .15) * (1. + scatter);
    float line = 1. - smoothstep(0., mix(.09, .32, y) * (1. + 1.2 * scatter), abs(u - x));
    float n = .65 * noise(vec2(6. * u, 4. * y - 1.6 * t), 0.) + .35 * noise(vec2(13. * u, 9. * y - 2.4 * t), 0.);
    float cover = line * smoothstep(.15 + .3 * y, .9, n + .25 - .25 * scatter);
    cover *= smoothstep(0., .14, y) * (1. - smoothstep(.45 + .35 * strength, 1., y));
    vec3 behind = scene(screen_place(), 2.);
    // It brightens what is behind it, and ends at white: over a sunlit sill it must not glow.
    vec3 pale = mix(behind, vec3(dot(behind, vec3(.3, .55, .15))), .35) * 1.9 + vec3(.012, .013, .016);
    s.color = max(min(pale, vec3(1.06, 1.03, .98)), behind);
    s.alpha = clamp(cover * (.3 + .45 * strength) * (1. - .5 * scatter), 0., 1.);
}
