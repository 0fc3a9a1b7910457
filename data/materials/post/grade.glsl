// Far blur, glow, tone curve and colour: from light to the picture that is seen.
in vec2 place;
uniform sampler2D picture, far_picture, glow_small, glow_middle, glow_wide;
uniform vec2 pixel;
uniform mediump vec3 dark_tint, light_tint, adjust;
uniform mediump float exposure, glow;
uniform float blur_pixels;
uniform int curve, upside_down, clear;
out mediump vec4 result;

// Small numbers only: some phones take the sine of large ones coarsely.
float noise_at(vec2 p) { return fract(52.9829189 * fract(dot(p, vec2(0.06711056, 0.00583715)))); }

// Four places at one pixel, and four between them at one and a half.
const vec2 RING[8] = vec2[8](vec2(1.0, 0.0), vec2(1.0607, 1.0607), vec2(0.0, 1.0), vec2(-1.0607, 1.0607),
                             vec2(-1.0, 0.0), vec2(-1.0607, -1.0607), vec2(0.0, -1.0), vec2(1.0607, -1.0607));

const mediump vec3 WEIGHT = vec3(0.25, 0.65, 0.10);
mediump vec3 to_srgb(mediump vec3 x) {
    x = max(x, 0.0);
    return mix(x * 12.92, 1.055 * pow(x, vec3(1.0 / 2.4)) - 0.055, step(0.0031308, x));
}

// The curve that the room was painted with: lifted darks, slow highlights, cross-talk between the
// colours, then warm lights against cool darks.
mediump vec3 painted(mediump vec3 c, mediump vec2 at) {
    c = vec3(dot(c, vec3(0.92, 0.05, 0.03)), dot(c, vec3(0.04, 0.92, 0.04)), dot(c, vec3(0.03, 0.06, 0.91)));
    c = c * (1.0 + c / 7.29) / (0.84 + c * 0.62);
    mediump float l = dot(c, WEIGHT);
    mediump vec3 d = to_srgb(l + (c - l) * 1.16);
    mediump float k = smoothstep(0.15, 0.85, dot(d, WEIGHT));
    d += dark_tint * (1.0 - k) * smoothstep(0.0, 0.12, d) + light_tint * k;
    d = 0.5 + (d - 0.5) * 1.07;
    mediump vec2 q = at * 2.0 - 1.0;
    return d * (1.0 - 0.06 * smoothstep(0.6, 1.9, dot(q, q)) * vec3(0.8, 1.0, 1.05));
}

// Ten stops on an S; strong colours fade toward white as film does.
mediump vec3 film(mediump vec3 c) {
    c = mix(vec3(dot(c, vec3(0.2126, 0.7152, 0.0722))), c, 0.86);
    mediump vec3 t = clamp((log2(max(c, 1e-5)) + 7.4) / 10.6, 0.0, 1.0);
    mediump vec3 s = t * t * (3.0 - 2.0 * t);
    s = mix(s, s * s * (3.0 - 2.0 * s), 0.35);
    mediump float l = dot(s, WEIGHT);
    return clamp(l + (s - l) * 1.5, 0.0, 1.0);
}

// What is near, over what lies far behind it: alpha tells how much of that can be seen, and in the
// end the distance.
mediump vec4 seen(vec2 at) {
    mediump vec4 c = texture(picture, at);
    if (c.a > 0.0) {
        mediump vec4 behind = texture(far_picture, at);
        c = vec4(c.rgb + c.a * behind.rgb, c.a * behind.a);
    }
    return c;
}

void main() {
    vec2 at = upside_down == 1 ? vec2(place.x, 1.0 - place.y) : place;
    mediump vec4 a = seen(at);
    mediump float there = clear == 1 ? 1.0 - a.a : 1.0;
    a.rgb = fetch(a.rgb / max(there, 0.004));
    // Alpha is the distance: only far things mix with far things. The loop leaves the others' taps
    // out also where a program takes every branch.
    int taps = blur_pixels > 0.0 && a.a > 0.01 ? 8 : 0;
    mediump vec4 s = vec4(a.rgb, 1.0) * a.a;
    for (int i = 0; i < taps; ++i) {
        mediump vec4 q = seen(at + RING[i] * pixel * blur_pixels);
        s += vec4(fetch(q.rgb), 1.0) * q.a * 0.55;
    }
    if (taps > 0)
        a.rgb = mix(a.rgb, s.rgb / s.a, a.a);
    mediump vec3 c = min(a.rgb, 12.0) * exposure;
    if (glow > 0.0)
        c += glow * (0.50 * fetch(texture(glow_small, at).rgb) + 0.35 * fetch(texture(glow_middle, at).rgb) +
                     0.25 * fetch(texture(glow_wide, at).rgb));
    mediump vec3 d = curve == 0 ? painted(c, at) : curve == 1 ? film(c) : to_srgb(c);
    if (adjust != vec3(1.0)) {
        d *= adjust.x;
        d = 0.5 + (d - 0.5) * adjust.y;
        d = mix(vec3(dot(d, WEIGHT)), d, adjust.z);
    }
    d += 0.008 * (noise_at(gl_FragCoord.xy) - 0.5);  // no bands
    result = vec4(d, there);
}
