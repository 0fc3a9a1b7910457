// The room behind a sheet, blurred until only its warmth is left, never a grey pane.
reads blurred scene
param color tint = #1e1816a8
param float blur = 3.6

vec4 paint(vec4 drawn, vec2 uv) {
    vec3 c = screen(screen_place(), blur + 0.6);
    float light = dot(c, vec3(0.25, 0.65, 0.10));
    c = mix(vec3(light), c, 0.25) * vec3(1.00, 0.86, 0.74) * 0.60;
    return vec4(mix(c, tint.rgb, tint.a), drawn.a);
}
