// A glint of light in the air. Each copy brings its seed, how much of it is there, its pop (0 to 1)
// and an extra glow.
draw alpha both_faces unshaded
param float calm = 0
param float time = 0

void place(inout Place w) {
    w.position = w.center + camera_x.xyz * w.offset.x + camera_y.xyz * w.offset.y;
    w.normal = camera_z.xyz;
}

void surface(inout Surface s) {
    float seed = s.custom.x, there = s.custom.y, burst = s.custom.z, glow = s.custom.w;
    float t = time * mix(1., .3, calm) + seed * 40.;
    vec2 p = s.uv * 2. - 1.;
    float r = length(p);

    // Four rays that turn a little, two of them longer.
    float turn = .25 * sin(t * .35 + seed * 9.);
    vec2 q = mat2(cos(turn), -sin(turn), sin(turn), cos(turn)) * p;
    float twinkle = .72 + .28 * sin(t * 1.9) * sin(t * .73 + 2.);
    float size = 1. + .6 * burst;
    vec2 a = abs(q) / size;
    float rays = exp(-a.x * 26. - a.y * 5.) + .7 * exp(-a.y * 26. - a.x * 6.5);
    float core = exp(-r * r * 120. / size);
    float halo = exp(-r * r * 16. / (size * size));
    float ring = burst * exp(-pow((r - .75 * burst) * 9., 2.));

    // White in the middle, honey around it: it has to be seen on a white sill and at night.
    float light = clamp((rays + core) * (.75 + .25 * twinkle), 0., 1.);
    float fade = there * (1. - burst * burst) * (1. - smoothstep(.8, 1., r));
    s.color = mix(vec3(1., .53, .09), vec3(1., .92, .7), smoothstep(.25, .8, light)) * (1. + 1.1 * light + .8 * glow);
    s.alpha = clamp((1.2 * light + halo * (.5 + .4 * glow) * twinkle + .5 * ring) * fade, 0., 1.);
}
