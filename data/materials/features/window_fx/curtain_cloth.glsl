// Curtain cloth. The mesh's paint is no colour: red tells how far the wind moves a point, green how
// firmly it hangs, blue holds the shade of the folds.
draw both_faces
param color color = 1 1 1 1
param texture picture
param float back_light = .8 as back

void surface(inout Surface s) {
    vec3 folds = 1. - (1. - s.paint.b) / .70 * vec3(.54, .70, .72);
    s.color = color.rgb * texture(picture, s.uv).rgb * folds;
}
