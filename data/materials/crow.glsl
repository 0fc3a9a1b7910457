// The crow stands with its back to the window, so it brings its own key light, in three painted
// steps. The paint's alpha tells where the rim may shine and how wide the ink line is.
param color color = 1 1 1 1 as paint
param vec3 middle = .474 .474 .540
param vec3 dark = .183 .196 .235
param float sun_rim = .8
param float band_soft = .05
param float shadow_soft = .37
param float spec_strength = 0
param float spec_size = .1
// Written by the room's light: where the key stands, the hour's tint, and the moon on its back.
param vec3 key_dir = 0 0 0
param color tone_tint = 1 1 1 1
param color rim_color = .663 .737 .922
param float rim_width = .18
param float rim_strength = 0
param float rim_dir_amount = 1
param vec3 rim_dir = 0 .8 -.6

float edge_(float x, float at, float soft) { return smoothstep(at - soft, at + soft, x); }

// The key is over the player's left shoulder, wherever the camera goes.
vec3 key_light() {
    vec3 away = dot(key_dir, key_dir) > 0. ? key_dir : -camera_z.xyz;
    vec2 ahead = normalize(away.xz + vec2(0., 1e-5));
    return normalize(vec3(ahead.y * .51 - ahead.x * .6, .62, -ahead.x * .51 - ahead.y * .6));
}

vec3 light(Surface s) {
    vec3 p = s.position, n = s.normal;
    float k = dot(n, key_light());
    vec3 tone = mix(mix(dark, middle, edge_(k, .02, band_soft)), vec3(1.), edge_(k, .52, band_soft));
    vec3 room = (ambient(p, n) + fill.rgb + lamps(p, n) * .8 + room_bounce(p, n)) * .95;
    vec3 sum = s.color * tone * room;

    float facing = dot(n, sun_direction.xyz), sun = sun_shadow(p, n);
    sum += s.color * sunlight.rgb * clamp(facing / shadow_soft, 0., 1.) * sun * .6;
    float grazing = 1. - abs(dot(n, s.view));
    float rim = edge_(grazing, .68, .05) * edge_(facing, .30, .12) * s.paint.a * sun_rim * (.15 + .85 * sun) * min(sunlight.r, 1.);
    sum = mix(sum, vec3(1., .58, .31) * (sunlight.rgb * (.40 + .60 * sun) + room * .15), rim);

    float glint = dot(n, normalize(key_light() + s.view));
    sum += room * smoothstep(.985 - spec_size * .4, .985, glint) * s.paint.a * spec_strength;

    float moon = smoothstep(1. - rim_width * 2., 1. - rim_width, grazing) * s.paint.a * rim_strength;
    moon *= mix(1., clamp(dot(n, rim_dir), 0., 1.), rim_dir_amount);
    // The room's own light has dimmed it already: of the hour's tint only the hue and a little more.
    return mix(sum, rim_color.rgb * .8, moon * .8) * mix(vec3(1.), tone_tint.rgb, .35);
}
