// A thing that is being moved about: seen through, light where it turns away from the eye, so that
// its form stays readable in one colour.
draw alpha unshaded depth_always priority 4
param color tint = #ff5940

void surface(inout Surface s) {
    float rim = pow(1. - abs(dot(s.normal, s.view)), 2.);
    float above = .5 + .5 * s.normal.y;
    s.color = tint.rgb * mix(.62, 1.05, above) + rim * .35;
    s.alpha = mix(tint.a, 1., rim * .6);
}
