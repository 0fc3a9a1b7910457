// A flower of light that opens and closes at the crow's feet, and the thin ring that says how far it
// opens. By day it lies on bright cloth, so honey draws it; at night it shines.
draw alpha unshaded
param float level = 0   // of the breath: petals show as it fills
param float amount = 1  // fades all of it
param float ring = 0    // 1 for the ring

void surface(inout Surface s) {
    float day = smoothstep(.25, .7, max(sunlight.r, sunlight.g));
    vec3 line = mix(vec3(2., 1.6, .95), vec3(1.05, .47, .10), day);
    vec2 p = s.uv * 2. - 1.;
    float d = length(p), soft = fwidth(d), a = atan(p.y, p.x) + seconds() * .03;

    float r = .96 * mix(1., .80 + .20 * pow(abs(sin(a * 4.)), .55), smoothstep(0., .5, level));
    float fill = smoothstep(r + soft, r - soft - .02, d);
    float heart = smoothstep(r, 0., d);
    float vein = smoothstep(.10, 0., abs(cos(a * 4.)) * d) * smoothstep(.25, .5, d) * smoothstep(r, r * .7, d);
    float edge = smoothstep(.026 + soft, .010, abs(d - r)) * mix(.75, .85, day);
    vec3 pool = mix(mix(vec3(2., 1.18, .34), vec3(1.62, .98, .26), day), vec3(2.6, 2.2, 1.4), heart * .6 + vein * .35);

    s.color = mix(mix(pool, line, edge), line, ring);
    s.alpha = amount * mix(max(fill * (mix(.42, .50, day) + .30 * heart), edge), .65 * smoothstep(.016 + soft, .005, abs(d - .975)), ring);
}
