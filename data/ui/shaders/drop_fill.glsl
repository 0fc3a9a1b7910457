// The counter's drop, filled from below: what has settled is full gold, what is fresh still glows.
param float level = 0
param float fresh = 0
param float wobble = 0

vec4 paint(vec4 drawn, vec2 uv) {
    float wave = .018 * wobble * sin(uv.x * 16. + wobble * 5.6);
    float height = 1. - uv.y + wave * step(level, .99);
    float inside = smoothstep(-.02, .02, level - height);
    vec3 c = mix(drawn.rgb, mix(drawn.rgb, vec3(1., .93, .68), .45), smoothstep(fresh - .02, fresh + .02, height));
    return vec4(c, drawn.a * inside);
}
