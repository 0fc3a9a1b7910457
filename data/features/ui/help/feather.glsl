// A painted picture whose edges melt into the room.
vec4 paint(vec4 drawn, vec2 uv) {
    vec2 edge = smoothstep(vec2(0.0), vec2(0.16, 0.22), uv) *
                smoothstep(vec2(0.0), vec2(0.16, 0.22), vec2(1.0) - uv);
    return vec4(drawn.rgb, drawn.a * edge.x * edge.y);
}
