// A spot of sunlight thrown by a little mirror. On dark things it is light; on bright cloth, where no
// light would be seen, its honey-coloured rim draws it. Ghosts of its way are soft and have no rim.
draw alpha unshaded
instance float strength = 1
instance float ghost = 0

void surface(inout Surface s) {
    float day = smoothstep(.25, .7, max(sunlight.r, sunlight.g));
    vec2 p = s.uv * 2. - 1.;
    float t = seconds(), a = atan(p.y, p.x);
    float d = length(p) * (1. + .022 * sin(3. * a + t * .9) + .014 * sin(5. * a - t * .6));  // no mirror is flat
    float soft = fwidth(d) + .3 * ghost;
    float core = smoothstep(.62 + soft, .54 - soft, d);
    float rim = smoothstep(.48, .60, d) * smoothstep(.73 + soft, .63, d) * (1. - ghost);
    float halo = pow(clamp(1. - d, 0., 1.), 1.4);
    float heart = smoothstep(.62, .0, length(p - .16 * vec2(sin(t * .7), cos(t * .5)))) * core;
    vec3 honey = mix(vec3(1.45, .80, .26), vec3(1.05, .52, .10), day);
    vec3 light = mix(vec3(1.6, 1.12, .55), vec3(1.7, 1.28, .55), day);
    s.color = mix(mix(honey, light, core * (1. - rim)), vec3(2.5, 2.3, 1.8), heart);
    s.alpha = clamp(max(max(core * (.50 + .35 * heart), rim * .88), halo * mix(.6, .42, day)), 0., 1.) * strength * s.paint.a;
}
