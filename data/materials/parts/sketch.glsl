// Paper and pencil, for where the room's paint runs out. Both need dream_noise.
vec3 paper(vec2 at, vec3 glow, float light) {
    return glow * mix(.22, 1., light) * (.95 + .045 * soft_(at * 130.) + .03 * soft_(at * 37.));
}
// A line `off` metres away; `at` is where on the paper, for its grain and the hand's pressure.
float pencil(float off, vec2 at) {
    float pressed = .35 + .65 * soft_(at * 7.), grain = smoothstep(.15, .65, soft_(at * 150.));
    return (1. - smoothstep(.0012, .0042, abs(off))) * pressed * mix(.5, 1., grain);
}
