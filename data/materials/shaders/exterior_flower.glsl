// A small flower on its own quad. Far ones are drawn larger, or they would flicker.
like shaders/outdoors
draw cut_out both_faces unshaded
param color flower_color = .88 .89 .69
param float glow_strength = .35
param float wish_glow = 0
param float night_amount = 0
param float snow_cover = 0
param vec2 wind_direction = .933 .361
param float wind_strength = 1
param float air_s = 0            // time in seconds, anew every hour, in steps

void vertex(inout Vertex v) {
    v.paint.a = v.custom.x;
}

void place(inout Place w) {
    float far = distance(w.center, eye.xyz), own = w.paint.a;
    float grown = 1.15 + .055 * far;
    float high = .16 + .17 * own - .12 * snow_cover;
    float lean = sin(dot(w.center.xz, wind_direction) * .55 - air_s * 401. * 6.2831853 / 3600.) * .02 * wind_strength;
    w.position = w.center + camera_x.xyz * w.offset.x * grown + vec3(wind_direction.x * lean, high + (w.offset.y - .02) * grown, wind_direction.y * lean);
    vec3 c = flower_color.rgb * (mood_shade.rgb + mood_sun.rgb * .75) * mood_ground.rgb * (.85 + .3 * own);
    c += flower_color.rgb * glow_strength * (.10 + wish_glow) * night_amount * (.7 + .3 * sin(air_s * 401. * 6.2831853 / 3600. + own * 30.));
    c = mix(c, mood_horizon.rgb, (1. - exp(-far * .0075)) * mood_horizon.a);
    w.paint = vec4(graded(c, .45), own);
}

void surface(inout Surface s) {
    vec2 p = s.uv * 2. - 1.;
    float a = atan(p.y, p.x), r = length(p);
    s.color = mix(s.paint.rgb, s.paint.rgb * vec3(1.1, .78, .34), (1. - smoothstep(.24, .34, r)));
    s.alpha = step(r, (.72 + .24 * cos(a * 5. + s.paint.a * 6.)) * (1. - 1.1 * snow_cover));
}
