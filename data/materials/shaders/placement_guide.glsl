// Where a thing may go: a light along the edge of the surface that thins out toward its middle. The
// mesh's paint holds half the surface's size, uv the place on it; both in metres.
draw alpha unshaded both_faces priority 2
param color tint = #99f2c9

void surface(inout Surface s) {
    vec2 left = s.paint.xy - abs(s.uv);
    float inward = min(left.x, left.y);
    s.color = tint.rgb;
    s.alpha = max(.8 * smoothstep(.005, .002, inward), .13 * exp(-inward * 11.));
}
