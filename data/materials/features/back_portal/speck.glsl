// Warm specks that drift from the opening's rim into it, each for five seconds.
draw alpha both_faces unshaded
param float night = 0

void vertex(inout Vertex v) {
    v.paint = vec4(v.custom.xy, 0., 1.);
}

void place(inout Place w) {
    float age = fract(rounds(5.) + w.paint.r), own = w.paint.g;
    vec3 way = vec3(sin(own * 40.) * .35, .15 + cos(own * 27.) * .3, 1.) * mix(.02, .07, own);
    vec3 at = w.center + way * age * 5.;
    w.position = at + (camera_x.xyz * w.offset.x + camera_y.xyz * w.offset.y) * mix(.5, 1.4, fract(own * 7.));
    w.paint.a = .55 * smoothstep(0., .2, age) * (1. - .36 * smoothstep(.2, .6, age)) * (1. - smoothstep(.6, 1., age));
}

void surface(inout Surface s) {
    float r = length(s.uv * 2. - 1.);
    s.color = vec3(1., .89, .69);
    s.alpha = s.paint.a * (1. - .6 * night) * exp(-4. * r * r) * (1. - smoothstep(.8, 1., r));
}
