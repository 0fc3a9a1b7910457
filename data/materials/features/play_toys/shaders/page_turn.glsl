// A leaf of the flip book, from its spine to the right. It bends as it goes over: its edge comes
// last. Twelve paintings lie on one picture, four in a row.
draw both_faces
param texture picture
param color paper = #eee0c4
instance float cell = 0
instance float turn = 0  // 0 on the right, 1 on the left
instance float way = 1   // 1 while it goes over, -1 while it comes back

const float WIDTH = .1;

#ifdef IN_VERTEX
// From the spine along an arc that rises with the angle a at first, and b for each metre less.
vec2 along(float far, float a, float b) {
    if (abs(b) < .1)
        return far * vec2(cos(a), sin(a));
    return vec2(sin(a) - sin(a - b * far), cos(a - b * far) - cos(a)) / b;
}
#endif

void vertex(inout Vertex v) {
    float half_way = sin(3.14159 * turn);
    float late = 1.1 * half_way * way;
    float a = 3.14159 * turn + .5 * late, b = late / WIDTH;
    float far = v.position.x;
    vec2 at = along(far, a, b);
    v.position.xy = vec2(at.x, v.position.y + at.y);
    v.normal = vec3(-sin(a - b * far), cos(a - b * far), 0.);
}

void surface(inout Surface s) {
    float number = floor(cell + .5);
    vec2 at = vec2(mod(max(number, 0.), 4.), floor(max(number, 0.) / 4.));
    vec3 print = texture(picture, (at + clamp(s.uv, .004, .996)) / vec2(4., 3.)).rgb;
    s.color = s.front ? print : mix(paper.rgb, print, number < 0. ? 0. : .12);  // the paint shows through
    s.back = .45;
}
