// Paper and its covers: the shade is warm, because pages light each other, and the fold is darker.
param color lit_color = 1 1 1 as paint
param texture picture
param color shade_color = .82 .77 .7 per lit_color
param float light_gain = 1
param float band_center = .05
param float band_soft = .03
param float rim_strength = .06
param float rim_width = .3
param color rim_color = 1 .92 .78
param float sky_fill = .6
param vec3 fill_top = 1 .96 .9
param vec3 fill_side = .92 .86 .78
param vec3 fill_ground = .74 .66 .58
param vec3 spine_point = 0 0 0
param vec3 spine_axis = 0 0 1
param float gutter_depth = 0
param float gutter_width = .035

void surface(inout Surface s) {
    vec4 p = texture(picture, s.uv);
    s.color *= p.rgb * light_gain;
    s.alpha *= p.a;
    float up = s.normal.y;
    vec3 warm = up > 0. ? mix(fill_side, fill_top, up) : mix(fill_side, fill_ground, -up);
    s.shade = mix(shade_color.rgb, warm, sky_fill);
    s.band = vec2(band_center - .05, band_center + .32 + band_soft);
    s.rim = rim_strength;
    s.rim_from = 1. - rim_width;
    s.rim_color = rim_color.rgb;
    vec3 away = s.position - spine_point;
    away -= spine_axis * dot(away, spine_axis);
    s.color *= 1. - gutter_depth * (1. - smoothstep(0., gutter_width, length(away)));
}
