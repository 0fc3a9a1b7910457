// A small picture that always faces the camera, in its own colour.
draw both_faces unshaded
param texture picture
param float round_dot = 1
param float brightness = 1

void place(inout Place w) {
    w.position = w.center + camera_x.xyz * w.offset.x + camera_y.xyz * w.offset.y;
    w.normal = camera_z.xyz;
}

void surface(inout Surface s) {
    vec4 p = texture(picture, s.uv);
    p.a *= mix(1., (1. - smoothstep(.25, 1., length(s.uv * 2. - 1.))), round_dot);
    s.color = s.custom.rgb * p.rgb * brightness;
    s.alpha = s.custom.a * p.a;
}
