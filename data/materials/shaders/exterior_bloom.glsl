// The many flowers of the field. Each is a hexagon, out of which its petals are cut; snow covers them.
like shaders/outdoors
draw cut_out both_faces unshaded
stays 2
param float overcast_amount = 0
param float snow_cover = 0
param float flash = 0

void place(inout Place w) {
    float far = distance(w.position, eye.xyz);
    w.position.xy += w.uv * vec2(.011, .008) * (1. + .045 * far);
    vec3 c = w.paint.rgb * (mood_shade.rgb * .95 + mood_sun.rgb) * mood_ground.rgb;
    c = mix(c, mood_horizon.rgb, (1. - exp(-far * mix(.0036, .0095, overcast_amount))) * mix(.70, 1., mood_horizon.a));
    c = graded(c, .55) * mood_grade_exposure;
    w.paint.rgb = c + vec3(.10, .13, .20) * flash;
}

void surface(inout Surface s) {
    float r = length(s.uv), a = atan(s.uv.y, s.uv.x + 1e-4);
    s.color = s.paint.rgb * mix(vec3(1.05, .74, .36), vec3(.86 + .22 * r), smoothstep(.20, .32, r));
    s.alpha = step(r, (.66 + .20 * cos(a * 5. + s.position.z * 7.)) * (1. - 1.1 * snow_cover));
}
