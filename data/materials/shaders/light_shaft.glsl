// Sunlight that stands in the air of the room. The quad is laid along the light, from the window inward.
draw add both_faces unshaded
param float seed = 0
param float width_m = .8
param float length_m = 2.2
param vec3 axis = 0 -.5 .85
param color color = 1 .8 .5
param float strength = 0
param texture tile
param float air_s = 0            // time in seconds, anew every hour, in steps

void place(inout Place w) {
    vec3 along = normalize(axis);
    vec3 to_eye = normalize(eye.xyz - w.center);
    vec3 side = normalize(cross(along, to_eye) + vec3(1e-4, 0., 0.));
    w.position = w.center + side * w.offset.x * width_m * (1. + .35 * w.offset.y) + along * w.offset.y * length_m;
}

void surface(inout Surface s) {
    float t = air_s;
    // Combed into a few rays that wander, an hour for one round: faster ones would be seen to step.
    float rays = texture(tile, vec2(.23 * seed + t / 3600., s.uv.x * .31 + seed + t / 3600.)).b;
    float across = smoothstep(0., .30, s.uv.x) * (1. - smoothstep(.70, 1., s.uv.x));
    s.color = color.rgb;
    s.alpha = strength * (.25 + 1.5 * smoothstep(.25, .85, rays)) * across * smoothstep(.06, .50, s.uv.y) * (1. - smoothstep(.55, 1., s.uv.y)) * 3.4;

    // Before the open view it would be fog on the meadow: there the shaft stays away.
    vec3 d = s.position - eye.xyz;
    vec2 hit = eye.xy + d.xy * ((-1.15 - eye.z) / min(d.z, -1e-3));
    vec2 inside = 1. - smoothstep(vec2(1.15, .62), vec2(1.50, .86), abs(hit - vec2(0., 1.70)));
    s.alpha *= 1. - inside.x * inside.y;
    // It ends above the things on the desk: a flat sheet that cut through them would show its edge.
    s.alpha *= smoothstep(.92, 1.22, s.position.y);
    // Nor does it lie like milk over what somebody looks at closely.
    s.alpha *= smoothstep(1.0, 1.6, length(d));
}
