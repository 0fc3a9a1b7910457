// Where a thing may go: a line around the surface, and a light that thins out toward its middle.
// uv.x is how far the edge is, in metres.
draw alpha unshaded both_faces priority 2
param color tint = #99f2c9

void surface(inout Surface s) {
    float line = max(.005, 1.6 * fwidth(s.uv.x));  // never thinner than it can be seen
    s.color = tint.rgb;
    s.alpha = max(.85 * (1. - smoothstep(line * .6, line, s.uv.x)), .22 * exp(-s.uv.x * 7.));
}
