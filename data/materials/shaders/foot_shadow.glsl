// The soft dark under a thing. The mesh's paint holds half the size of its foot, uv the place on the
// quad; both in metres.
draw multiply unshaded
param float strength = .62

void surface(inout Surface s) {
    float d = length(max(abs(s.uv) - s.paint.xy + .03, 0.));
    s.color = vec3(.46, .30, .28);
    s.alpha = (1. - smoothstep(0., .065, d)) * strength;
}
