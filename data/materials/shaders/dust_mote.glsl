// Dust in the window's light. Each copy brings a draw of its own, for its size, and its age from 0 to 1.
// The game moves them.
draw add both_faces unshaded
param color color = 1 .85 .6
param float strength = 0

void vertex(inout Vertex v) {
    v.paint = vec4(v.custom.xy, 0., 1.);
}

void place(inout Place w) {
    float age = w.paint.g;
    w.position = w.center + (camera_x.xyz * w.offset.x + camera_y.xyz * w.offset.y) * mix(.6, 1.1, w.paint.r);
    w.paint.a = smoothstep(0., .25, age) * (1. - smoothstep(.75, 1., age));
}

void surface(inout Surface s) {
    float r = length(s.uv * 2. - 1.);
    s.color = color.rgb * 2.4;
    s.alpha = s.paint.a * strength * exp(-4. * r * r) * (1. - smoothstep(.7, 1., r));
}
