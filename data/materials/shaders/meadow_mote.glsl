// Seeds that float in the sun by day, fireflies at night. The game moves them.
draw add both_faces unshaded
param float daylight = 1
param float night_amount = 0
param float rain_amount = 0
param float air_s = 0            // time in seconds, anew every hour, in steps

void vertex(inout Vertex v) {
    v.paint = vec4(v.custom.xy, 0., 1.);
}

void place(inout Place w) {
    float a = w.paint.r, b = w.paint.g, t = air_s * 6.2831853 / 3600.;  // whole turns an hour
    w.position = w.center + (camera_x.xyz * w.offset.x + camera_y.xyz * w.offset.y) * mix(.035, .055, b);
    float pulse = smoothstep(.1, .9, .5 + .5 * sin(t * floor(286. + 573. * a) + b * 50.));
    vec3 seed = vec3(1., .86, .58) * .55 * daylight, fly = vec3(1.1, 1.25, .38) * 1.6 * pulse * smoothstep(.6, 1., night_amount);
    w.paint = vec4((seed + fly) * (1. - rain_amount), 1.);
}

void surface(inout Surface s) {
    float r = length(s.uv * 2. - 1.);
    s.color = s.paint.rgb;
    s.alpha = exp(-5. * r * r) * (1. - smoothstep(.8, 1., r));
}
