// A picture laid over other things. The paint's alpha fades it where it leans or ends.
draw both_faces unshaded
param texture picture
param color color = 1 1 1 1 as paint
param float brightness = 1

void place(inout Place w) { w.position += normalize(eye.xyz - w.position) * .0012; }

void surface(inout Surface s) {
    vec4 p = texture(picture, s.uv);
    s.color *= p.rgb * brightness;
    s.alpha *= p.a * s.paint.a;
}
