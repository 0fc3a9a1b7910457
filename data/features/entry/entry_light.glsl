// Light that floods out of the tin until the screen is white. `rays` reach out before it does.
param vec2 center
param float aspect = 1
param float fill = 0
param float opacity = 0
param float rays = 0

vec4 paint(vec4 drawn, vec2 uv) {
    vec2 way = (uv - center) * vec2(aspect, 1.);
    float far = length(way);
    float edge = fill * (max(aspect, 1.) + .9);
    float flood = fill >= 1. ? 1. : fill <= 0. ? 0. : (1. - smoothstep(edge * .45, edge, far));

    float angle = atan(way.x, -way.y);
    float comb = .5 + .3 * sin(angle * 9. + time * .35) + .2 * sin(angle * 17. - time * .5);
    float beam = rays * comb * (1. - smoothstep(.2, 2.2, abs(angle))) * exp(-far * 3.2);

    float white = flood * opacity;
    float a = max(white, beam * .7);
    return vec4(mix(vec3(1., .86, .6), vec3(1.), clamp(white * 1.4, 0., 1.)), drawn.a * a);
}
