// What a photograph adds to the room: lifted blacks, dark corners, grain.
param float fade = 0
param float vignette = 0
param float noise = 0
param vec2 focus = .5 .5             // where the crow is seen

vec4 over(vec4 below, float light, float share) {
    float left = below.a * (1. - share), a = left + share;
    return vec4(vec3(mix(below.r, light, share / max(a, 1e-4))), a);
}

vec4 paint(vec4 drawn, vec2 uv) {
    vec2 away = (uv - mix(vec2(.5), focus, .35)) * vec2(1.15, 1.);
    float dark = vignette * smoothstep(.25, .95, length(away));
    vec2 cell = floor(gl_FragCoord.xy / 1.5);
    float luck = fract(52.9829 * fract(dot(cell, vec2(.0671, .00584)))) + fract(91.17 * fract(dot(cell, vec2(.0137, .0729)))) - 1.;
    vec4 film = over(vec4(0.), 1., fade);
    film = over(film, 0., dark);
    film = over(film, step(0., luck), noise * abs(luck));
    return vec4(film.rgb, film.a * drawn.a);
}
