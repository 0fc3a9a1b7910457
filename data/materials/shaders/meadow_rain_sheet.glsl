// A curtain of heavy rain: two layers of fine threads, drawn in gusts.
draw alpha both_faces unshaded
falls
param float amount = 0
param float density = 2
param float alpha_k = .16
param float seed = 0
param vec2 sheet_size = 34 11
param float wind_strength = 1
param float storm_t = 0
param float night_amount = 0
param float fall_s = 0          // time in seconds, anew every hour; quick things need it every frame
param float flash = 0
param color mood_horizon = #8ac0d4
param texture tile

void surface(inout Surface s) {
    vec2 p = s.uv * sheet_size;
    p.x += p.y * -.075 * wind_strength;
    float t = fall_s / 3600.;  // the storm's own clock grows for hours: too coarse for quick things
    // The tile's long brush marks, stood on end and sliding down.
    float a = texture(tile, vec2(p.y * .17 + t * 4140. + seed, p.x * .150 * density + seed)).r;
    float b = texture(tile, vec2(p.y * .11 + t * 2880. + seed * 2., p.x * .085 * density - seed)).r;
    float gust = .60 + .40 * sin(p.x * .22 + storm_t * .49916 + seed * 3.) * sin(p.x * .09 - storm_t * .31067);
    float thread = a + .8 * b + .10;
    s.color = mix(mood_horizon.rgb * 1.5 + .03, vec3(.11, .16, .27), night_amount * .5) + vec3(.5, .6, .9) * flash * .6;
    s.alpha = thread * gust * alpha_k * 1.9 * amount * smoothstep(0., .12, s.uv.x) * (1. - smoothstep(.88, 1., s.uv.x));
}
