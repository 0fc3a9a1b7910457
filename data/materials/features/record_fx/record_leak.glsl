// Light that leaks from the seam under a lid. `uv` runs once along each side, and across its height.
draw add both_faces unshaded
param float k = 0

void surface(inout Surface s) {
    float y = abs(s.uv.y - .5) * 2.;
    float ends = smoothstep(0., .06, s.uv.x) * smoothstep(1., .94, s.uv.x);
    s.color = mix(vec3(.694, .392, .077), vec3(.888, .807, .665), .35) * exp(-9. * y * y) * k * (.6 + .4 * ends);
}
