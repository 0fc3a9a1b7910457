// A heaped cloud on one quad. The picture holds the way its face is turned (red, green), its creases
// (blue) and how much of it is there (alpha), so any sun can light it.
draw alpha both_faces unshaded
param color lit = 1 1 1
param color shade = #b7cadb
param color rim = 1 1 1
param float rim_strength = .35
param color fog_color = #b9dbea
param float fog_density = .0005
param float presence = 1
param color mood_horizon = #b4d7e8
param vec3 sun_dir = -.7 .45 .45
param vec3 key_direction = -.7 .45 .45  // toward the light in the window
param vec3 moon_dir = 0 .15 -1
param float moon = 0
param float overcast = 0
param float storm_dim = 0
param float rain = 0
param float day_k = 1
param float drift_s = 0         // time in seconds, anew every hour; moved on in slow steps
param float day_turn = .5        // 0 to 1 from midnight to midnight
param float ember = 0            // of the half hour in which the sun goes
param float flash = 0
param texture heaps
param texture tile

void place(inout Place w) {
    // The mesh's paint is data: a draw of its own, its weight, its size in kilometres.
    float own = w.paint.r, size = w.paint.b * 1000.;
    vec3 away = normalize(vec3(w.center.x - eye.x, 0., w.center.z - eye.z));
    vec3 right = vec3(-away.z, 0., away.x);
    float turned = fract(own * 37.) > .5 ? 1. : -1.;
    // Heavy clouds tower, light ones are small heaps; all stand well above the ranges.
    float pick = floor(fract(own * 7.13) * 4.), heavy = step(.5, w.paint.g);
    float cell = heavy > .5 ? (pick < 1. ? 0. : pick < 2. ? 1. : pick < 3. ? 3. : 5.) : (pick < 2. ? 2. : 4.);
    // They are born small in the morning, tower in the afternoon and sink toward the night.
    float grown = mix(.55, 1.08, smoothstep(.27, .64, day_turn)) * (1. - .28 * smoothstep(.74, .86, day_turn));
    grown = mix(1., grown, heavy) * mix(.86, 1.1, fract(own * 5.3));
    float aside = .22 * (fract(own * 3.7) * 2. - 1.) + .16 * sin(day_turn * 18.8496 + own * 6.);
    w.position = w.center + (right * (w.offset.x * .70 * mix(1., grown, .6) + aside) +
                             vec3(0., .62 * w.offset.y * grown + .12 + .25 * (1. - heavy), 0.)) * size;
    vec2 uv = vec2(turned > 0. ? w.uv.x : 1. - w.uv.x, w.uv.y);
    w.uv = (vec2(mod(cell, 2.), floor(cell * .5)) + clamp(uv, .004, .996)) * vec2(512., 340.) / 1024.;
    // As this quad sees it: right, up, toward the eye. The light in the window gives them their
    // form; alone it would leave a morning's clouds grey, with the sun before them.
    vec3 from = normalize(mix(normalize(key_direction + sun_dir), moon_dir, moon));
    w.normal = vec3(dot(from, right), from.y, -dot(from, away));
    float haze = 1. - exp(-fog_density * distance(w.position, eye.xyz));
    w.paint = vec4(turned, w.paint.g, haze, 1. - w.offset.y * .5);
}

void surface(inout Surface s) {
    vec3 sun = s.normal * (s.front ? 1. : -1.);
    vec2 stir = (texture(tile, s.uv * 1.7 + drift_s * 4. / 3600.).rg - .5) * .006;
    vec4 p = texture(heaps, s.uv + stir, 9. * overcast);  // under a lid their edges melt
    vec2 n = (p.rg * 2. - 1.) * vec2(s.paint.r, 1.);
    float face = dot(vec3(n, sqrt(max(1. - dot(n, n), 0.))), sun);
    float light = smoothstep(-.30, .62, face) * (.45 + .55 * p.b);
    vec3 c = mix(mix(shade.rgb, vec3(.42, .20, .36), .5 * ember), mix(lit.rgb, vec3(1.25, .52, .30), .75 * ember), light);
    c = mix(c, vec3(1.30, .50, .26), ember * .62 * smoothstep(.30, -.55, n.y + .35 * n.x * s.paint.r));  // from below
    c += vec3(.07, .11, .24) * moon * (.45 + .55 * light);  // the moon finds more in them than the night's paint
    // Against the sun the thin edges shine.
    vec3 off = -s.view - mix(sun_dir, moon_dir, moon);
    float close = exp(-dot(off, off) * 22.);
    float edge = .6 * smoothstep(.50, .95, length(n)) + close * (1. - smoothstep(.30, .98, p.a));
    c += rim.rgb * rim_strength * edge * (.12 + .50 * (1. - smoothstep(-.8, .2, sun.z)) + 1.5 * close) * smoothstep(-.5, .6, dot(n, sun.xy) + close) * .55;
    c = mix(c, shade.rgb * .55, storm_dim * .5) + vec3(.6, .7, 1.) * flash * .3;
    float foot = smoothstep(.80, 1., s.paint.a);
    c = mix(c, fog_color.rgb, clamp(s.paint.b + .35 * foot, 0., 1.));
    // Under a lid of cloud they are only a paler or darker place in it.
    c = mix(c, mood_horizon.rgb * 1.1, .75 * (1. - smoothstep(.30, .60, presence)));
    c = mix(c, dot(c, vec3(.25, .65, .10)) * vec3(.94, 1., 1.08), .6 * rain * day_k);
    s.color = c * 1.08;
    // Less of it: thin places go first.
    float worn = (1. - presence) * .62;
    s.alpha = smoothstep(worn + .03, worn + .55, p.a * (.74 + .26 * p.b)) * mix(.62, 1., s.paint.g) * min(presence * 2., 1.);
    s.alpha *= 1. - smoothstep(.15, .40, overcast);  // before a lid they would stand as cut-out slabs
}
