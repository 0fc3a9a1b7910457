// A film like that of a soap bubble, stretched where the room stands open: what lies behind it
// swims, tinted by slow bands of colour. It is a picture: toward the room's edges its paint ends in
// paper.
draw both_faces unshaded
uses dream_noise sketch
reads scene
reads depth
param float light = 1
param float back_z = 2.37
param float paper_light = 1
param color back_glow = 1 .93 .8
param texture tile

#ifndef IN_VERTEX
// Dabs of colour in the grass out there, as round from here as a brush leaves them.
vec4 dabs(vec3 from, vec3 way) {
    const float MEADOW = -.55, CELL = .62;
    float steep = -way.y / length(way);
    if (steep < .06)
        return vec4(0.);
    vec2 at = (from + way * ((MEADOW - from.y) / way.y)).xz, cell = floor(at / CELL);
    vec2 ahead = normalize(way.xz + 1e-4), off = at - (cell + .3 + .4 * vec2(draw_of(cell), draw_of(cell + 9.))) * CELL;
    float own = draw_of(cell + 4.), meets = soft_(at * .45);
    vec2 seen = vec2(dot(off, vec2(-ahead.y, ahead.x)), dot(off, ahead) * max(steep, .2));
    float size = .035 + .03 * own;
    float dab = (1. - smoothstep(.55, 1., length(seen) / size + .3 * soft_(seen * 60. + own * 50.))) * step(.62 - .5 * meets, own);
    vec3 c = own < .72 ? vec3(.93, .90, .80) : own < .86 ? vec3(.86, .22, .12) : vec3(.95, .66, .14);
    float away = length(at - from.xz);  // farther off they would only glitter
    return vec4(c, dab * smoothstep(.06, .16, steep) * (1. - smoothstep(6., 14., away)));
}
#endif

void surface(inout Surface s) {
    float t = seconds();
    // The picture goes on around the corners of the box.
    vec2 q = vec2(s.position.x, s.position.y - 1.6), at = s.position.xy;
    float r = max(length(q), 1e-3);
    q += q / r * max(back_z - s.position.z, 0.);
    float turn = .35 * sin(1.4 * r - .25 * t);
    q = mat2(cos(turn), sin(turn), -sin(turn), cos(turn)) * q;

    float first = layers(q * .9 + vec2(4., 3.) * sin(t * .01 + vec2(0., 1.6)));
    float second = layers(q * 1.7 + vec2(5., 2.) * sin(t * .01 + vec2(2.5, 4.1)) + 1.5 * first);
    float way = 6.2831853 * second;
    vec2 here = screen_place(), moved = clamp(here + .014 * vec2(cos(way), sin(way)), .001, .999);
    // What stands before the film keeps its shape. Its edge reaches into the neighbours, for the
    // picture is read at half its size.
    vec2 px = 2.5 * screen.zw;
    float nearest = scene_depth(moved);
    for (int i = 0; i < 4; ++i)
        nearest = min(nearest, scene_depth(moved + px * vec2(i % 2 * 2 - 1, i / 2 * 2 - 1)));
    if (nearest < depth_of(s.position))
        moved = here;
    vec3 behind = scene(moved, 1.);

    float grazing = 1. - abs(dot(s.normal, s.view));
    vec3 bands = .5 + .5 * cos(6.2831853 * (2.6 * second + 1.2 * first + vec3(0., .33, .67)) + .19 * t);
    float weight = (.07 + .08 * smoothstep(.5, .85, first) + .14 * grazing) * mix(.55, 1., light);
    // By night as faint as what it lies before, or it is all that one sees.
    vec3 c = mix(behind, .85 * behind + .3 * mix(.1, 1., paper_light) * mix(vec3(1.), bands, .55), weight);
    float gleam = smoothstep(.64, .8, second);
    c += gleam * gleam * gleam * .05 * light;

    vec4 dab = dabs(eye.xyz, s.position - eye.xyz);
    float grows = smoothstep(.02, .2, (behind.g - behind.b) / (behind.g + .01));  // not on snow
    c = mix(c, dab.rgb * (.16 + .84 * paper_light) * back_glow.rgb, .85 * dab.a * grows);

    vec2 from_middle = (at - vec2(0., 1.78)) / vec2(1.62, 1.10);
    from_middle *= from_middle;
    float out_ = sqrt(sqrt(dot(from_middle, from_middle)) + 1e-4);
    float torn = texture(tile, at * .31 + .2).g * .5 + texture(tile, at.yx * .17).g * .5;
    float bare = smoothstep(.66 + .34 * torn, .80 + .34 * torn, out_);
    vec3 white = paper(at, back_glow.rgb, paper_light);
    float rim = smoothstep(.02, .3, bare) * (1. - smoothstep(.3, .8, bare));
    // The frame that was ruled before anything was painted; its corners cross.
    vec2 side = abs(at - vec2(0., 1.78)) - vec2(1.50, 1.06);
    float frame = max(pencil(side.x + .003 * sin(at.y * 4.), at) * step(side.y, .09), pencil(side.y + .003 * sin(at.x * 3.), at) * step(side.x, .12));
    c = mix(c * (1. - .16 * rim), white, bare);
    s.color = mix(c, white * vec3(.40, .36, .36), .7 * frame * smoothstep(.4, 1., bare));
}
