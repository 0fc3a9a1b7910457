// The room's furniture: colour in the light, colour in the shade and a band between them.
param color lit_color = 1 1 1 as paint
param texture picture
param color shade_color = .82 .77 .7 per lit_color
param float spec_strength = 0 as gloss
param float back_light = 0 as back
param float light_gain = 1
param float band_center = .05
param float band_soft = .22
param float shadow_soft = .25
param float rim_strength = .06
param float rim_width = .3
param float rim_lit = 1
param color rim_color = 1 .92 .78
param float spec_size = .05
param float key_only = 0

void surface(inout Surface s) {
    vec4 p = picture_at(s.uv);
    s.color *= p.rgb * light_gain;
    s.alpha *= p.a;
    s.shade = shade_color.rgb;
    s.band = vec2(band_center - .05, band_center - .05 + band_soft * 1.68);
    s.rim = rim_strength;
    s.rim_from = 1. - rim_width;
    s.rim_color = rim_color.rgb;
    s.rim_lit = rim_lit;
    s.spec_size = spec_size;
    s.shadow_edge = max(.25 / max(shadow_soft, .01), 1.);  // .25 is as soft as shadows fall
    s.lamps = 1. - key_only;
}
