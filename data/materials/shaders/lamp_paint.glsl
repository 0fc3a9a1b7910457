// Paint that a lamp shines through. Lit, it shows its own colours; off, it is plain cloth.
draw both_faces
param color color = 1 1 1 1
param color off_color = 1 1 1
param texture picture
param float glow = 1
param float energy = 1
param float back_light = .45 as back

void surface(inout Surface s) {
    vec3 cloth = picture_at(s.uv).rgb;
    s.emission = color.rgb * s.paint.rgb * cloth * glow * energy;
    s.color = off_color.rgb * cloth * (1. - glow);
}
