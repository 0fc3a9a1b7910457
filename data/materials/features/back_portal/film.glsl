// A film like that of a soap bubble, stretched where the room stands open: what lies behind it
// swims, tinted by slow bands of colour.
draw both_faces unshaded
uses dream_noise
reads scene
reads depth
param float light = 1
param float back_z = 2.37

void surface(inout Surface s) {
    float t = seconds();
    // The picture goes on around the corners of the box.
    vec2 q = vec2(s.position.x, s.position.y - 1.6);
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
    vec3 c = mix(behind, .85 * behind + .3 * mix(vec3(1.), bands, .55), weight);
    float gleam = smoothstep(.64, .8, second);
    s.color = c + gleam * gleam * gleam * .05 * light;
}
