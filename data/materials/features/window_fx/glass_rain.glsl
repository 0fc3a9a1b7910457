// Rain on the outside of a pane: drops that sit and slowly give way to others, and a few that run.
draw alpha both_faces unshaded
falls
param vec2 uv_a = 0 1            // the pane's top left and bottom right corner, as shares of the window
param vec2 uv_b = 1 0
param vec2 win_size = 2.7 1.6    // metres
param float amount = 0
param float heavy = 0
param float light = 1
param float time_s = 0           // begins anew every hour: all speeds are whole turns of it
param float wish = 0
param texture drops

#ifndef IN_VERTEX
// A drop that runs down its own lane, stops, and runs again; behind it a torn thread.
vec4 runner(vec2 m, float lane_m, float seed) {
    float lane = floor(m.x / lane_m), own = fract(sin(lane * 91.7 + seed) * 4375.5);
    float t = time_s * floor(mix(126., 306., own)) * (1. + step(.5, heavy)) / 3600. + own * 17.;
    float way = fract(t) + .06 * sin(fract(t) * 18.8);
    float sway = .16 * sin(m.y * 23. + own * 50.) + .10 * sin(m.y * 61. + own * 9.);
    vec2 p = vec2(m.x - (lane + .5 + sway) * lane_m, m.y - 1.75 + way * 1.95);
    float r = lane_m * mix(.09, .17, own);
    float head = (1. - smoothstep(.72, 1., length(p * vec2(1., p.y > 0. ? .62 : .95)) / r));
    float thread = (1. - smoothstep(r * .25, r * .55, abs(p.x))) * smoothstep(0., r, p.y) * (1. - smoothstep(.0, .34, p.y)) * step(.34, fract(m.y * 41. + own * 7.));
    return vec4(p / r, head, thread) * vec4(1., 1., step(own, .35 + .5 * heavy), step(own, .35 + .5 * heavy));
}
#endif

void surface(inout Surface s) {
    vec2 m = mix(vec2(uv_a.x, uv_b.y), vec2(uv_b.x, uv_a.y), s.uv) * win_size;
    // Each tile turns the picture over or not and wakes other drops of it: no two look alike.
    vec2 at = m / .40;
    float tile = fract(dot(floor(at), vec2(.7548777, .5698403))), turned = tile < .5 ? -1. : 1.;
    vec4 d = textureGrad(drops, at * vec2(turned, 1.), dFdx(at), dFdy(at));
    float there = smoothstep(0., .12, amount * (.48 + .08 * heavy) - abs(fract(d.a * 7. + tile * 13. + time_s * 47. / 3600.) * 2. - 1.) * .92);
    vec2 lean = (d.rg * 2. - 1.) * vec2(turned, 1.);
    float body = smoothstep(.12, .45, d.b) * there;
    vec4 run = runner(m, .075, 1.);
    lean = mix(lean, run.xy, run.z);
    body = max(body, max(run.z, run.w * .55) * smoothstep(.15, .6, amount));

    // A drop shows the world upside down: the meadow above, the sky below, and a spark on its shoulder.
    vec3 sky = mix(vec3(.10, .15, .27), vec3(.78, .88, .93), light), earth = mix(vec3(.020, .035, .075), vec3(.16, .24, .22), light);
    vec3 c = mix(sky, earth, smoothstep(-.55, .50, lean.y));
    float spark = (1. - smoothstep(.12, .34, length(lean - vec2(-.38, .46))));
    c += (vec3(1.) * light * .38 + vec3(.9, .62, .34) * (1. - light) * .35) * spark;
    c = mix(c, c + vec3(.7, .45, .12), wish * smoothstep(.2, .9, d.a) * .6);
    s.color = c;
    s.alpha = body * mix(.46, .70, smoothstep(.3, .95, length(lean)));
}
