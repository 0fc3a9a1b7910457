// Dust in the window's light. Each copy brings two draws of its own; it lives ten seconds, then
// begins again elsewhere in the box around its place.
draw add both_faces unshaded
param color color = 1 .85 .6
param float strength = 0
param vec3 box = 2 .6 .6
param float air_s = 0            // time in seconds, anew every hour, in steps

void vertex(inout Vertex v) {
    v.paint = vec4(v.custom.xy, 0., 1.);
}

#ifdef IN_VERTEX
vec3 draws(float of) {
    vec3 p = fract(vec3(of, of + 3.1, of + 5.7) * vec3(.1234, .4562, .2711));
    p += dot(p, p.yzx + 45.32);
    return fract((p.xxy + p.yzz) * p.zyx);
}
#endif

void place(inout Place w) {
    float life = air_s / 10. + w.paint.r, age = fract(life), turn = floor(life) + w.paint.g * 17.;
    vec3 draw = draws(turn) - .5, way = draws(turn + 5.) - .5;
    vec3 at = w.center + draw * box + (way * .025 - vec3(0., .012, 0.)) * age * 10.;
    w.position = at + (camera_x.xyz * w.offset.x + camera_y.xyz * w.offset.y) * mix(.6, 1.1, w.paint.g);
    w.paint.a = smoothstep(0., .25, age) * (1. - smoothstep(.75, 1., age));
}

void surface(inout Surface s) {
    float r = length(s.uv * 2. - 1.);
    s.color = color.rgb * 2.4;
    s.alpha = s.paint.a * strength * exp(-4. * r * r) * (1. - smoothstep(.7, 1., r));
}
