// Soft chance in squares of one; each seed has its own.
float chance(vec2 p, float seed) { return fract(sin(dot(p, vec2(127.1, 311.7)) + seed) * 43758.5453); }
float noise(vec2 p, float seed) {
    vec2 i = floor(p), f = fract(p);
    f *= f * (3. - 2. * f);
    return mix(mix(chance(i, seed), chance(i + vec2(1., 0.), seed), f.x), mix(chance(i + vec2(0., 1.), seed), chance(i + 1., seed), f.x), f.y);
}
