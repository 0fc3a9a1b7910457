// Toward the opening the room's paint runs out: walls, floor and ceiling end in paper, and a little
// of the pencil below them can be seen.
draw alpha both_faces unshaded
uses dream_noise sketch
param color back_glow = 1 .93 .8
param float paper_light = 1
param float back_z = 2.35
param float back_band = 1.1
param texture tile

#ifndef IN_VERTEX
// Lines at every `step` along `x`, none as long as its neighbour.
float ruled(float x, float step_, float z, vec2 at) {
    float nearest = floor(x / step_ + .5);
    float ends = back_z - .55 * draw_of(vec2(nearest, 3.));
    return pencil(x - nearest * step_ + .003 * sin(z * 9. + nearest), at) * (1. - smoothstep(ends - .12, ends, z));
}
#endif

void surface(inout Surface s) {
    vec3 p = s.position;
    float near = clamp(1. - (back_z - p.z) / back_band, 0., 1.);
    float torn = texture(tile, p.zy * .6 + p.xx * .4).g;
    float bare = smoothstep(.45 * torn, .45 * torn + .80, near * 1.25);

    bool ground = p.y < .02;
    vec2 at = ground ? p.xz : p.zy;
    float line = 0.;
    if (ground)
        line = ruled(p.x + 1.849, 3.698 / 19., p.z, at);  // its boards
    else if (p.y < .88)
        line = ruled(p.z + .81, .128, p.z - .4 + .5 * draw_of(vec2(floor((p.z + .81) / .128 + .5), 7.)), at);
    else if (p.y < 3.29)
        line = max(pencil(p.y - .900, at), pencil(p.y - 3.252 - .004 * sin(p.z * 5.), at)) * (1. - smoothstep(2.05, 2.3, p.z));
    vec3 white = paper(at, back_glow.rgb, paper_light);
    // Paint dries darkest along its edge.
    float rim = smoothstep(.25, .55, bare) * (1. - smoothstep(.55, .9, bare));
    s.color = white * (1. - .10 * rim * vec3(.6, .9, 1.2));
    s.color = mix(s.color, white * vec3(.40, .36, .36), .75 * line * smoothstep(.3, .8, bare));
    s.alpha = bare;
}
