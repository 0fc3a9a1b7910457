// Digits of clear glass: the room shows through them, more towards their feet.
reads blurred scene

vec4 paint(vec4 drawn, vec2 uv) {
    vec3 behind = screen(screen_place() + vec2(0.0, 0.004), 1.6);
    float white = mix(0.95, 0.72, smoothstep(0.15, 0.85, uv.y));
    return vec4(mix(behind * 1.15, vec3(1.0, 0.992, 0.975), white), drawn.a);
}
