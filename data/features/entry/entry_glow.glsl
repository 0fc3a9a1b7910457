// A soft pool of light behind the tin.
param color tint = #ffc966

vec4 paint(vec4 drawn, vec2 uv) {
    float far = length(uv * 2. - 1.);
    return vec4(tint.rgb, drawn.a * .7 * (1. - smoothstep(0., 1., far)));
}
