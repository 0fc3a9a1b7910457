// Any photo as this room's printer would print it: a little brush in the pixels, ink that ends at
// umber and at cream, calm colours, a glaring picture lowered. Dark ones stay: lifting bleaches faces.
const vec3 EYE = vec3(.30, .59, .11);  // how bright colours seem

// As the eye sees it. `stroke` is the brush, in heights of the photo; `deepen` takes from the darks.
vec3 print_of(sampler2D photo, vec2 uv, float stroke, float deepen, vec3 umber, vec3 cream) {
    vec2 size_px = vec2(textureSize(photo, 0));
    vec2 r = stroke * size_px.y / size_px;
    float lod = max(log2(stroke * size_px.y * .6), 0.);
    vec3 sum = vec3(0.);
    float all = 0.;
    for (int q = 0; q < 4; ++q) {
        vec2 side = vec2(q % 2 * 2 - 1, q / 2 * 2 - 1);
        vec3 mean = vec3(0.);
        float square = 0.;
        for (int i = 0; i < 4; ++i) {
            vec3 c = sqrt(textureLod(photo, uv + side * r * vec2(i % 2, i / 2), lod).rgb);
            mean += c * .25;
            square += dot(c, c) * .25;
        }
        float w = 1. / (2e-4 + max(square - dot(mean, mean), 0.));
        sum += mean * w * w;
        all += w * w;
    }
    vec3 c = mix(sqrt(texture(photo, uv).rgb), sum / all, .45);  // eyes stay sharp
    float mean = clamp(dot(sqrt(textureLod(photo, vec2(.5), 12.).rgb), EYE), .08, .95);
    c = pow(max(c, 1e-3), vec3(clamp(mix(1., log(.60) / log(mean), .45), 1., 1.35)));
    float light = dot(c, EYE);
    vec3 away = c - light;
    c = light + away * (1.10 / (1. + .75 * length(away)));
    return mix(umber, cream, mix(c, c * c * (3. - 2. * c), deepen * (1. - clamp(light, 0., 1.))));
}

// In the room, whose light takes its part from the darks.
vec3 printed(sampler2D photo, vec2 uv, float stroke) {
    vec3 c = print_of(photo, uv, stroke, .5, vec3(.045, .028, .036), vec3(.975, .940, .875));
    return c * c;
}
