// The sky all round: a wash of colours laid on with a broad brush, the sun's glow, high thin clouds, a
// row of far heaps, a lid of cloud in bad weather, lightning in it, stars and moon.
draw both_faces unshaded
param color zenith = #2f86c8
param color horizon = #a2d2ec
param color low = #cbe4ec
param vec3 sun_dir = -.7 .45 .45
param color sun_color = #fff6e2
param float sun_disc = 0
param vec3 moon_dir = 0 .15 -1
param float moon = 0
param color glow_color = 1 1 1
param float glow_strength = .22
param float glow_width = 5
param float streaks = .55        // high thin clouds
param float overcast = 0
param color overcast_color = #c7cfca
param color lid_light = 1.16 1.13 1.09  // where the lid of cloud is thin and where it is heavy,
param color lid_shade = .77 .77 .87     // beside its colour
param color rift = 1 1 1 0       // light under the lid's edge, over the hills
param float stars = 0
param float graphic = 1          // how much the brush shows
param float storm = 0
param float day_k = 1
param float drift_s = 0         // time in seconds, anew every hour; moved on in slow steps
param float day_turn = .5        // 0 to 1 from midnight to midnight: each hour has clouds of its own
param float day_own = 0          // and so has each day
param float ember = 0            // of the half hour in which the sun goes
param float rain = 0
param float flash = 0
param color mood_horizon = #b4d7e8
param float wish_aurora = 0
param float wish_bow = 0
param float wish_bow_pale = 0
param float wish_gap = 0
param float wish_glow = 0
param color wish_glow_tint = 1 .55 .18
param texture tile               // streaks, billows, brush, flocks
param texture heaps              // see atmo_cloud

#ifndef IN_VERTEX
// Time begins anew every hour. What drifts has moved by whole tiles then, and nothing jumps.
const float AN_HOUR = 1. / 3600.;

float draw_of(vec2 p) {
    p = fract(p * vec2(123.34, 456.21));
    p += dot(p, p + 45.32);
    return fract(p.x * p.y);
}

// One star a cell, away from its borders, so that a pixel asks no neighbour. The bright ones wake first.
vec3 star_light(vec3 d, float around, float awake) {
    float up = asin(clamp(d.y, -1., 1.)) * 46., row = floor(up);
    around = mod(around + 3.1416 + day_turn * 6.2832, 6.2832);  // they turn with the night
    vec2 at = vec2(around * cos((row + .5) / 46.) * 46., up), cell = floor(at);
    float seed = draw_of(cell), size = draw_of(cell + 7.), bright = size * size * size * size * size * size;
    float away = length(at - cell - .25 - .5 * vec2(draw_of(cell + 3.), draw_of(cell + 5.)));
    float twinkle = .75 + .25 * sin(drift_s * floor(344. + 573. * seed) * 6.2831853 * AN_HOUR + seed * 40.);
    vec3 tint = mix(vec3(1., .86, .66), vec3(.72, .84, 1.), draw_of(cell + 9.));
    float light = (.42 + 2.4 * bright) * (1. - smoothstep(0., mix(.042, .080, bright), away));
    return tint * twinkle * light * step(.40, seed) * smoothstep(1. - 1.25 * awake, 1.25 - 1.25 * awake, size) * smoothstep(.02, .16, d.y);
}

// Small heaps far behind the ranges, four different ones in turn: the sky is never empty.
vec4 far_heap(float around, float h, float side) {
    float x = around * 3.1831 + drift_s * 4. * AN_HOUR + 12. * day_turn + 4. * day_own, turn = mod(floor(x), 4.), own = draw_of(vec2(turn, 3.));
    vec2 at = vec2(fract(x), 1. - (h - .040 - .018 * own) / mix(.060, .135, own * own));
    vec2 cell = vec2(mod(turn, 2.), floor(draw_of(vec2(turn, 8.)) * 3.));
    // The level is given: neighbours may lie in another cell.
    float level = max(log2(512. * 3.1831 * camera_x.w), 0.);
    vec4 p = textureLod(heaps, (cell + clamp(at, .01, .99)) * vec2(512., 340.) / 1024., level);
    vec2 n = p.rg * 2. - 1.;
    float light = smoothstep(-.25, .75, n.y * (.35 + sun_dir.y) - n.x * side * .55 + .35 * p.b);
    return vec4(light, 0., 0., p.a * step(0., at.y) * step(at.y, 1.));
}

// The cloud wakes from behind, one place at a time; now and then the bolt itself is seen.
vec3 lightning(float around, float h, float body) {
    float strike = floor(drift_s * .05), x = around - draw_of(vec2(strike, 4.)) * .9 + .45;
    float lit = exp(-(x * x * 14. + (h - .16) * (h - .16) * 26.)) * mix(.25, 1.25, smoothstep(.30, .75, body));
    float bend = (texture(tile, vec2(strike * .37, h * 1.3)).b - .5) * .075 + (texture(tile, vec2(.7, h * 8.)).b - .5) * .026;
    float bolt = abs(x - bend) * (1. + 2. * h);
    float line = 2.2 * (1. - smoothstep(.0012, .0038, bolt)) + .22 * exp(-bolt * 42.);
    return vec3(.60, .70, 1.) * (.05 + .62 * lit) + vec3(.86, .90, 1.) * line * step(.35, draw_of(vec2(strike, 9.))) * (1. - smoothstep(.17, .23, h));
}

// Red outside, violet inside; its foot stands left of the middle.
vec3 rainbow(float around, float h) {
    float x = clamp((length(vec2(around - .20, asin(h) + .36)) - .545) / .050 + .5, 0., 1.);
    vec3 band = smoothstep(vec3(.42, .20, .04), vec3(.72, .48, .26), vec3(x)) * (1. - smoothstep(vec3(.84, .62, .34), vec3(1., .86, .62), vec3(x)));
    band.r += .35 * smoothstep(.02, .12, x) * (1. - smoothstep(.16, .30, x));
    vec3 pale = vec3(.17, .18, .21) * smoothstep(.1, .5, x) * (1. - smoothstep(.5, .9, x));
    return mix(band * vec3(.27, .20, .26), pale, wish_bow_pale) * smoothstep(-.01, .10, h);
}

vec3 aurora(float around, float h) {
    float t = drift_s, turn = t * 6.2831853 * AN_HOUR, wave = .10 + .035 * sin(around * 5. + turn * 40.) + .02 * sin(around * 11. - turn * 63.), rise = max(h - wave, 0.);
    float ray = .55 + .45 * texture(tile, vec2(around * .9 + t * 7. * AN_HOUR, .13)).b;
    return mix(vec3(.06, .32, .21), vec3(.21, .13, .30), smoothstep(0., .22, rise)) * ray * smoothstep(0., .025, h - wave) * exp(-rise * 9.);
}
#endif

void surface(inout Surface s) {
    vec3 d = -s.view;
    float h = d.y, around = atan(d.x, -d.z), t = drift_s;
    // The clouds' plane: toward the horizon it runs far away, as a real layer does.
    vec2 plane = d.xz / (max(h, 0.) + .11);
    vec4 thin = texture(tile, plane * vec2(.150, .135) + vec2(t * 4. * AN_HOUR + 5. * day_turn, .31 + 2. * day_turn + day_own));
    vec4 wide = texture(tile, plane * .075 + vec2(t * AN_HOUR + 3. * day_turn, .77 + day_own * 3.));

    // Two colours meet over a paler third; without it blue and apricot turn grey.
    float brushed = h + (wide.b - .5) * .070 * graphic * smoothstep(.0, .12, h);
    float k = 1. - exp(-max(brushed, 0.) * 5.2);
    vec3 cream = mix(horizon.rgb, vec3(max(horizon.r, horizon.b)), .50), milk = 1. - (1. - min(horizon.rgb, 1.)) * (1. - min(zenith.rgb, 1.));
    vec3 pale = mix(milk, cream, smoothstep(0., .35, horizon.r - horizon.b));
    vec3 sky = mix(mix(horizon.rgb, zenith.rgb, k), pale, k * (1. - k) * 1.4);
    sky = mix(sky, low.rgb, (1. - smoothstep(-.06, .01, h)));

    // The glow lies down toward the horizon. A warm or dim sky takes its colour; bright blue would turn
    // grey under orange and only grows paler.
    vec3 off = d - sun_dir;
    float near_sun = exp(-dot(off * off, vec3(1., 2.1, 1.)) * 16. / glow_width), shine = near_sun * glow_strength;
    float takes = max(smoothstep(-.12, .20, sky.r - sky.b), (1. - smoothstep(.6, .9, day_k)));
    sky = mix(sky, glow_color.rgb, min(.70 * shine * takes, .9));
    sky += mix(vec3(.62, .60, .56), glow_color.rgb * .45, takes) * max(1. - .85 * sky, 0.) * shine;

    // As the sun goes, all of it burns: coral below, rose above.
    sky = mix(sky, vec3(1.04, .40, .17), ember * exp(-max(h, 0.) * 4.5) * (.55 + .40 * near_sun));
    sky = mix(sky, vec3(.74, .32, .44), ember * .62 * smoothstep(.08, .36, h));

    // High clouds: combed strokes here, flocks there.
    vec3 cool = mix(horizon.rgb, overcast_color.rgb, .45) * 1.12, warm = mix(sun_color.rgb, glow_color.rgb, .6) * 1.3;
    warm = mix(warm, vec3(1.5, .50, .24), .75 * ember);
    float high = thin.r * .85 * smoothstep(.30, .62, wide.g) + thin.a * .9 * (1. - smoothstep(.38, .62, wide.g));
    high *= streaks * smoothstep(.015, .11, h) * (1. - overcast);
    sky = mix(sky, mix(cool, warm, clamp(near_sun * 1.6 + .25 * day_k, 0., 1.)), high);

    if (h > .035 && h < .19 && overcast < .999) {
        vec4 heap = far_heap(around, h, sign(d.z * sun_dir.x - d.x * sun_dir.z));
        vec3 lit = mix(sun_color.rgb, glow_color.rgb, min(near_sun * .6, .45)) * mix(.34, 1.10, day_k);
        lit = mix(lit, vec3(1.3, .50, .28), .6 * ember);
        vec3 c = mix(mix(horizon.rgb, overcast_color.rgb, .55), lit, heap.r * mix(.45, 1., day_k));
        sky = mix(sky, mix(c, horizon.rgb, .22 + .3 * (1. - smoothstep(.03, .12, h))), heap.a * .88 * (1. - overcast));
    }

    if (overcast > .001) {
        vec4 lid = texture(tile, plane * vec2(.30, .22) - vec2(t * 6. * AN_HOUR + 4. * day_turn, t * AN_HOUR + day_own));
        float body = clamp(lid.g * .62 + wide.g * .62 - .12, 0., 1.);
        // Pearl above, lilac below; rain takes the blue out of both.
        vec3 under = overcast_color.rgb * mix(lid_shade.rgb, lid_light.rgb, smoothstep(.26 + .10 * storm, .62 - .04 * storm, body)) * mix(1., .30, storm);
        under = mix(under, dot(under, vec3(.25, .65, .10)) * vec3(.94, 1., 1.08), .5 * rain * day_k);
        vec3 edge = mix(horizon.rgb, mood_horizon.rgb * 1.55, storm) * 1.05;
        edge = mix(edge, dot(edge, vec3(.25, .65, .10)) * vec3(.94, 1., 1.06), .5 * rain * day_k);
        under = mix(under, edge, exp(-max(h, 0.) * mix(15., 11., storm)));
        under = mix(under, dot(under, vec3(.25, .65, .10)) * vec3(.92, .98, 1.14), .6 * storm);
        float torn = h + .050 * (body - .5), slit = smoothstep(.020, .060, torn) * (1. - smoothstep(.095, .170, torn));
        under = mix(under, rift.rgb, min(rift.a, 1.) * slit * (1. - storm) * (.55 + .45 * smoothstep(.35, .65, wide.b)));
        sky = mix(sky, under, clamp(overcast * 1.9 - .25 * (1. - body), 0., 1.));
        if (flash > .001)
            sky += flash * lightning(around, h, body);
    }
    if (stars > .001) {
        // A pale river of stars too small to count runs across.
        float aside = dot(d, vec3(.690, .612, .389)) * 4.2, river = exp(-aside * aside) * (.35 + .9 * thin.g) * smoothstep(.0, .25, h);
        vec3 points = star_light(d, around, max(stars * 1.15 - .15, 0.)) * (1. - min(high * 1.6, .9));
        s.crisp = smoothstep(0., .08, points.g);  // blurred, a point would be a square
        sky += points + stars * vec3(.05, .062, .105) * river;
    }
    float open = (1. - smoothstep(.05, .30, overcast)) * (1. - storm);
    if (sun_disc * open > .001) {
        float away = length(off);
        float low_sun = 1. - smoothstep(.07, .24, sun_dir.y);  // the lower, the redder, below more than above
        vec3 disc = mix(sun_color.rgb * 1.30, mix(vec3(3.9, 1.75, .56), vec3(3.2, .90, .26), .5 - off.y / .056), low_sun);
        sky += mix(glow_color.rgb, vec3(1., .42, .16), .6 * low_sun) * sun_disc * open * (mix(.22, .46, low_sun) * exp(-away * 17.) + .12 * exp(-away * 5.));
        sky = mix(sky, disc, sun_disc * open * (1. - smoothstep(.0255, .0285, away)));
    }
    if (moon * open > .001) {
        vec3 aside = d - moon_dir;
        float away = length(aside), seas = (1. - smoothstep(.30, .62, texture(tile, aside.xy * 4.2 + .40).g));
        vec3 halo = mix(glow_color.rgb, vec3(.45, .58, 1.), .6);
        sky = mix(sky, vec3(1., .93, .75) * (.92 - .34 * seas), moon * open * (1. - smoothstep(.0255, .0285, away)));
        sky += halo * moon * open * (.22 * exp(-away * 17.) + .10 * exp(-away * 5.));
    }

    if (wish_bow > .001)
        sky += wish_bow * rainbow(around, h);
    if (wish_aurora > .001)
        sky += wish_aurora * aurora(around, h);
    if (wish_gap > .001) {
        vec2 rent = vec2(around + .12, h - .19) * vec2(4.5, 13.);
        sky += vec3(1., .80, .46) * wish_gap * exp(-dot(rent, rent)) * (.35 + .9 * smoothstep(.35, .62, wide.g));
    }
    sky += wish_glow_tint.rgb * wish_glow * .35 * exp(-max(h, 0.) * 9.);

    // Half a step of grain before the picture is rounded to eight bits: night skies would show bands.
    vec3 kept = sqrt(max(sky, 0.) / 3.) + (grain_at(gl_FragCoord.xy) - .5) / 255.;
    s.color = kept * kept * 3.;
}
