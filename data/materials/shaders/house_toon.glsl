// The house from outside and what grows on it: the sky's light from above, the meadow's from below,
// and snow where it can lie.
param color color = 1 1 1 1 as paint
param texture picture
param float specular = 0 as gloss
param float back_light = 0 as back
param float sky_fill = 1.2
param color fill_top = .6 .75 .9
param color fill_side = .75 .85 .9
param color fill_ground = .36 .44 .3
param float snow_cover = 0

void surface(inout Surface s) {
    vec4 p = picture_at(s.uv);
    s.color *= p.rgb;
    s.alpha *= p.a;
    s.color = mix(s.color, vec3(.90, .93, 1.), snow_cover * smoothstep(.30, .70, s.normal.y));
}

vec3 light(Surface s) {
    vec3 n = s.normal;
    vec3 fill_ = n.y > 0. ? mix(fill_side.rgb, fill_top.rgb, n.y) : mix(fill_side.rgb, fill_ground.rgb, -n.y);
    // Less of its blue than the sky has: all of it turns a pale wall's shade to steel.
    fill_ = mix(fill_, dot(fill_, vec3(.3, .6, .1)) * vec3(1.22, .94, 1.10), .6);
    float facing = dot(n, sun_direction.xyz);
    float sun = clamp((facing - s.band.x) / (s.band.y - s.band.x), 0., 1.) + s.back * max(-facing, 0.);
    if (sun > 0.)
        sun *= sun_shadow(s.position, n);
    // Leaves and petals hang before the sky and let it through.
    fill_ = fill_ * sky_fill * .8 + fill_side.rgb * s.back * 1.1;
    fill_ = mix(fill_, dot(fill_, vec3(.25, .65, .10)) * vec3(1.08, 1., .90), .7 * s.back);  // blue alone would grey them
    return s.color * (fill_ + sunlight.rgb * sun + lamps(s.position, n) * .4);
}
