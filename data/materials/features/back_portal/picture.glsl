// Painted pictures for the place where the room stands open: a nebula, layers of cloud, tiles that
// pulse, an aurora.
draw both_faces unshaded
uses dream_noise
param float kind = 1
param float light = 1
param float back_z = 2.37

#ifndef IN_VERTEX
vec3 nebula(vec2 q, float r, float a, float t) {
    float turn = 1.2 * r - .1 * t;
    vec2 p = mat2(cos(turn), sin(turn), -sin(turn), cos(turn)) * q;
    float n = layers(p * 1.3 + 3. * sin(t * .01));
    float arm = smoothstep(.25, .85, .5 + .5 * sin(2. * a + 2.4 * r - .18 * t + 3. * n));
    vec3 c = mix(vec3(.13, .10, .30), vec3(.52, .42, .82), clamp(.7 * arm + .3 * n, 0., 1.));
    c = mix(c, vec3(.35, .78, .82), .45 * smoothstep(.55, .9, n)) + vec3(1., .88, .78) * .55 * exp(-.9 * r * r);
    vec2 cell = floor(q * 7.), in_cell = fract(q * 7.) - .5;
    float h = draw_of(cell);
    return c + step(.93, h) * vec3(1., .95, .85) * exp(-120. * dot(in_cell, in_cell)) * (.5 + .5 * sin(1.5 * t + 50. * h));
}
vec3 clouds(vec2 q, float t) {
    vec3 c = mix(vec3(.96, .72, .70), vec3(.42, .38, .70), clamp(q.y / 2.2 + .5, 0., 1.));
    for (int i = 0; i < 4; ++i) {
        float k = float(i);
        float n = layers(vec2(q.x * (.5 + .25 * k) + (6. + 4. * k) * sin(t * .005), q.y * (1.6 + .3 * k) + 2.3 * k));
        vec3 layer = mix(vec3(1., .88, .86), vec3(.80, .72, .95), k / 3.) * (1. - .08 * k);
        c = mix(c, layer, (.75 - .12 * k) * smoothstep(.48 - .02 * k, .58, n));
    }
    return c;
}
vec3 tiles(vec2 q, float r, float t) {
    vec2 in_tile = abs(fract(q / .14) - .5);
    float h = draw_of(floor(q / .14)), wave = .5 + .5 * sin(t * floor(35. + 50. * h) * .01 + 40. * h);
    vec3 tint = mix(vec3(.9, .85, 1.), .55 + .45 * cos(6.2831853 * (h + vec3(0., .33, .67))), .45);
    float square = 1. - smoothstep(.36, .46, max(in_tile.x, in_tile.y));
    vec3 base = mix(vec3(.30, .26, .52), vec3(.16, .14, .32), clamp(r / 3., 0., 1.));
    return base + .55 * square * wave * wave * wave * tint + vec3(1., .9, .8) * .3 * exp(-.7 * r * r);
}
vec3 ribbons(vec2 q, float t) {
    float up = clamp(q.y / 2.5 + .5, 0., 1.);
    vec3 c = mix(vec3(.08, .10, .24), vec3(.16, .14, .34), up);
    for (int i = 0; i < 5; ++i) {
        float k = float(i);
        float at = -2.2 + 1.1 * k + .35 * sin(t * (.12 + .03 * k) + q.y * (.8 + .2 * k) + 2. * k);
        float x = (q.x - at) / (.18 + .1 * sin(.2 * t + k));
        float shape = exp(-x * x) * (.6 + .4 * soft_(vec2(6. * q.x + 9. * k, .6 * q.y - 4. * sin(t * .05))));
        c += .55 * shape * mix(vec3(.35, 1., .75), vec3(.95, .6, .95), clamp(up + .2 * sin(k), 0., 1.));
    }
    return c;
}
#endif

void surface(inout Surface s) {
    float t = seconds();
    vec2 q = vec2(s.position.x, s.position.y - 1.6);
    q += q / max(length(q), 1e-3) * max(back_z - s.position.z, 0.);
    float r = length(q), a = atan(q.y, q.x + 1e-5);
    vec3 c = kind < 1.5 ? nebula(q, r, a, t) : kind < 2.5 ? clouds(q, t) : kind < 3.5 ? tiles(q, r, t) : ribbons(q, t);
    c *= mix(.4, 1., light);
    s.color = c * c;  // painted as it is seen
}
