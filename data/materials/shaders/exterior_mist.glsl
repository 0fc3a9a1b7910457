// A bank of thin fog over the meadow. Sheets stand one behind the other and drift apart.
draw alpha both_faces unshaded
param color mood_horizon = #b4d7e8
param float mood_mist = 0
param float fog_amount = 0
param color fog_color = .4 .44 .48
param float rain_amount = 0
param float night_amount = 0
param float flash = 0
param texture tile
param float air_s = 0            // time in seconds, anew every hour, in steps

void surface(inout Surface s) {
    float own = s.paint.r, t = air_s;
    float body = texture(tile, vec2(s.uv.x * (1.1 + own) + t * (3. + floor(own * 4.)) / 3600. + own * 3., s.uv.y * .30 + own)).g;
    float soft = texture(tile, vec2(s.uv.x * .43 - t * 2. / 3600. + own, .2 + own)).g;
    float top = .35 + .65 * soft;
    vec3 c = mix(mood_horizon.rgb * 1.10, fog_color.rgb, fog_amount * .6);
    c = mix(c, dot(c, vec3(.25, .65, .10)) * vec3(.94, 1., 1.06), .5 * rain_amount * (1. - night_amount));
    s.color = c + vec3(.4, .5, .8) * flash * .2;
    s.alpha = clamp(mood_mist + .5 * fog_amount, 0., 1.) * (.35 + .65 * body) * (1. - smoothstep(top * .25, top, s.uv.y)) * smoothstep(0., .12, s.uv.y) * smoothstep(0., .1, s.uv.x) * (1. - smoothstep(.9, 1., s.uv.x)) * .62;
}
