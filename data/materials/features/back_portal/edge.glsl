// Walls, floor and ceiling fade into light toward the opening, as thin paint does into paper.
draw alpha both_faces unshaded
param color back_glow = 1 .93 .8
param float light = 1
param float back_z = 2.35
param float back_band = 1.1
param texture tile

void surface(inout Surface s) {
    float near = clamp(1. - (back_z - s.position.z) / back_band, 0., 1.);
    float torn = texture(tile, s.position.zy * .6 + s.position.xx * .4).g;
    s.color = back_glow.rgb * mix(.22, 1., light);
    s.alpha = smoothstep(.45 * torn, .45 * torn + .80, near * 1.25);
}
