// What swims where the room stands open.
float draw_of(vec2 p) {
    p = fract(p * vec2(123.34, 456.21));
    p += dot(p, p + 45.32);
    return fract(p.x * p.y);
}
float soft_(vec2 p) {
    vec2 i = floor(p), f = fract(p);
    f = f * f * (3. - 2. * f);
    return mix(mix(draw_of(i), draw_of(i + vec2(1., 0.)), f.x), mix(draw_of(i + vec2(0., 1.)), draw_of(i + 1.), f.x), f.y);
}
float layers(vec2 p) { return .55 * soft_(p) + .3 * soft_(p * 2.1 + 3.) + .15 * soft_(p * 4.3 + 7.); }
