// Cloth over soft beans: it gives way where something presses or rests, and the beans go aside.
param color lit_color = 1 1 1 1 as paint
param color shade_color = .8 .74 .7 per lit_color
param texture picture
param float height = .2775
param float press_radius = .063
param float rest_radius = .083
param vec3 press_point = 0 .2 0
param float press_depth = 0
param vec3 rest_point = 0 .2 0
param float rest_depth = 0
param float squeeze = 0
param vec2 squeeze_axis = 0 0
param vec3 drag = 0 0 0
param float swell = 0
param vec3 wobble = 0 0 0

float near_(vec3 away, float radius) { return exp(-dot(away, away) / (radius * radius)); }

void vertex(inout Vertex v) {
    vec3 p = v.position;
    float up = clamp(p.y / height, 0., 1.);
    vec3 pressed = v.position - press_point, rested = v.position - rest_point;
    float press = near_(pressed, press_radius), rest = near_(rested, rest_radius);
    p += drag * press - v.normal * press_depth * press;
    // A fingertip hides its own dent: the cloth sinks in far around it, and the beans swell beyond.
    float hollow = near_(pressed, press_radius * 2.2), around = near_(pressed, press_radius * 4.) - hollow;
    p += v.normal * (4. * swell * around - .55 * press_depth * hollow) * up;
    p.y -= rest_depth * rest * up;
    p += v.normal * (swell + rest_depth * .25) * up * (1. - max(press, rest)) * near_(rested, rest_radius * 2.2);
    float along = dot(p.xz, squeeze_axis);
    p.xz += (.16 * p.xz - .42 * squeeze_axis * along) * squeeze * up;
    p.y *= 1. + .10 * squeeze * (length(squeeze_axis) > .5 ? 1. : -1.);
    v.position = p + 6. * wobble * up * up;
}

void surface(inout Surface s) {
    vec4 p = texture(picture, s.uv);
    s.color *= p.rgb;
    s.alpha *= p.a;
    s.shade = shade_color.rgb;
    s.rim = .05;
}
