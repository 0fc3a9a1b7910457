// Light that rises from an open tin: narrow at its mouth, wide and faint above.
draw add both_faces unshaded
param float amount = 0

void surface(inout Surface s) {
    float height = 1. - s.uv.y;
    float aside = abs(s.uv.x * 2. - 1.);
    float fan = 1. - smoothstep(0., .5 + .5 * height, aside);
    float shimmer = .88 + .12 * sin(2.3 * seconds() + 9. * height);
    s.color = vec3(1., .71, .32);
    float begin = smoothstep(0., .16, height);
    s.alpha = begin * fan * fan * pow(max(1. - height, 0.), 2.2) * amount * shimmer;
}
