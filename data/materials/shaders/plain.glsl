// The painted surface that every model wears unless it is told otherwise.
param color color = 1 1 1 1 as paint
param texture picture
param float specular = 0 as gloss
param float roughness = .9
param float back_light = 0 as back
param color emission = 0 0 0
param float emission_energy = 1
param float brightness = 1

void surface(inout Surface s) {
    vec4 p = picture_at(s.uv);
    s.color *= p.rgb * brightness;
    s.alpha *= p.a;
    s.spec_size = roughness * .0556;  // polished things have a small, sharp highlight
    s.emission = emission.rgb * emission_energy;
}
