// Warm light that stands over an open tin and turns about its own upright to the eye.
draw add both_faces unshaded
param float k = 0

void place(inout Place w) {
    vec2 way = eye.xz - w.center.xz;
    vec2 ahead = way / max(length(way), 1e-4);
    w.position = w.center + vec3(ahead.y, 0., -ahead.x) * w.offset.x + vec3(0., 1., 0.) * w.offset.y;
}

void surface(inout Surface s) {
    float across = 1. - pow(abs(s.uv.x - .5) * 2., 1.6);
    s.color = mix(vec3(.694, .392, .077), vec3(.888, .807, .665), .4) * across * pow(s.uv.y, 1.6) * k * .7;
}
