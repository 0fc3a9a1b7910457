// Clear glass: bends what is behind it and catches light at its edge.
draw unshaded
reads scene
param color tint = .93 .97 .98
param float bend = .12

void surface(inout Surface s) {
    vec2 lean = vec2(dot(s.normal, camera_x.xyz), dot(s.normal, camera_y.xyz));
    float edge = 1. - abs(dot(s.normal, s.view));
    s.color = scene(screen_place() - lean * bend * (.3 + edge), edge * 2.) * tint.rgb;
    s.color += vec3(.5) * smoothstep(.75, 1., edge) + smoothstep(.97, .985, dot(s.normal, GLINT_FROM));
}
