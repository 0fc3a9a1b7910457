// A sparkle: a small painted star that has to be seen on a white sill in the sun and over a dark
// table. Each copy brings its seed, how much of it is there, its pop (0 to 1) and an extra glow.
// The picture is 5.6 times as wide as the star, for rays and halo.
draw alpha both_faces unshaded
param float calm = 0
param float low_quality = 0
param float time = 0

float hill(float x) { return exp(-x * x); }
float star(vec2 p, vec2 size) { return pow(pow(p.x / size.x, .68) + pow(p.y / size.y, .68), 1.47); }

void place(inout Place w) {
    w.position = w.center + camera_x.xyz * w.offset.x + camera_y.xyz * w.offset.y;
    w.normal = camera_z.xyz;
}

void surface(inout Surface s) {
    float seed = s.custom.x, there = s.custom.y, pop = s.custom.z, glow = s.custom.w;
    float t = time + seed * 97., lively = 1. - calm;
    vec2 p = s.uv * 2. - 1.;
    float r = length(p);

    // Every few seconds one winks: that is what the corner of an eye sees.
    float pause = 3.4 + 1.7 * seed;
    float wink = lively * sin(3.1416 * min(fract(t / pause) * pause / .55, 1.));
    float breath = .5 + .5 * sin(t * mix(1.9, .8, calm));

    // It is born with a flash that is larger than itself. One that goes has begun to pop.
    float birth = lively * there * (1. - there) * 4. * (1. - smoothstep(0., .05, pop));
    float grown = smoothstep(0., .55, there) * (1. + .45 * birth);
    float big = max(grown * (1. + .10 * breath + .35 * wink + .20 * glow + .4 * pop), .02);

    // Four points with hollow sides; a second, smaller star lies across it.
    float turn = .16 * sin(t * .5) * lively;
    vec2 q = abs(mat2(cos(turn), -sin(turn), sin(turn), cos(turn)) * p) / big;
    vec2 d = abs(vec2(q.x + q.y, q.x - q.y)) * .7071;
    float edge = min(star(q, vec2(.27, .36)), star(d, vec2(.15)));
    float body = 1. - smoothstep(.86, 1.10, edge);
    float heart = 1. - smoothstep(.30, .72, edge);
    float ink = (1. - smoothstep(1.05, 1.75, edge)) * (1. - body);
    float rays = 0.;
    if (low_quality < .5)
        rays = exp(-q.x * 40. - q.y * (5.5 - 2.5 * wink)) + exp(-q.y * 40. - q.x * (7. - 3. * wink));
    float halo = exp(-r * r * 11. / max(big * big, .05)) * (.34 + .12 * breath + .3 * wink + .35 * glow);
    float ring = (pop + .8 * birth) * hill((r - .18 - .62 * max(pop, there * (1. - pop))) * 13.);

    // White heart, gold, and a thin line of burnt honey that holds it together on white.
    float light = clamp(rays * .8 + ring * .7, 0., 1.);
    vec3 gold = mix(vec3(1.25, .46, .03), vec3(2.1, 1.75, 1.), heart) * (1. + .35 * glow);
    vec3 air = mix(vec3(1.02, .44, .05), vec3(1.5, 1., .42), light);
    s.color = mix(mix(air, vec3(.50, .15, .01), ink * .85), gold, body);
    s.alpha = max(max(body, ink * .75), clamp(light + halo * .8, 0., 1.));
    s.alpha *= smoothstep(0., .15, there) * (1. - pop * pop) * (1. - smoothstep(.75, 1., r));
}
