// Drops and flakes. A copy brings its place on the ground and two draws of its own; the rest is time.
draw alpha both_faces unshaded
falls
param float snow = 0
param float amount = 0
param float extra_w = .0025
param float extra_len = .025
param color tint = .8 .86 .84
param float alpha_base = .55
param float vary = .3
param vec2 wind_direction = .933 .361
param float wind_strength = 1
param float night_amount = 0
param float fall_s = 0          // time in seconds, anew every hour; quick things need it every frame
param float flash = 0
param float gold = 0
param float gold_rain = 0
param color mood_horizon = #8ac0d4

void vertex(inout Vertex v) {
    v.paint = vec4(v.custom.xy, 0., 1.);
}

const float WHOLE = 6.2831853 / 3600.;              // whole ones an hour, too

void place(inout Place w) {
    float a = w.paint.r, b = w.paint.g, far = distance(w.center, eye.xyz), t = fall_s;
    vec3 at = w.center;
    float high = 7.5;
    // Only what the window shows is worth a drop: near ones gather in its cone.
    at.x *= clamp((1.9 - at.z) * (snow > .5 ? .031 : .042), .10, 1.);
    float top = 5.4;
    if (snow > .5) {
        // Flakes sink slowly and wander; no two on the same way. They are few, so none falls above or
        // below what the window shows from the player's seat.
        float away = 1.8 - at.z;
        top = min(1.6 + .38 * away, 5.8);
        high = top - max(1.35 - .19 * away, -.4);
        float fall = fract(a + t * floor(mix(144., 270., b) * clamp(4.5 / high, 1., 2.2)) / 3600.);  // whole falls an hour, when time begins anew
        at.y = top - fall * high;
        at.x += sin(t * WHOLE * floor(mix(143., 286., a)) + b * 40.) * .30 + (fall - .5) * wind_strength * .15 * high * wind_direction.x;
        at.z += cos(t * WHOLE * floor(mix(115., 229., b)) + a * 40.) * .25;
        float size = mix(.50, 1.35, b * b) * (1. + .045 * far);
        w.position = at + (camera_x.xyz * w.offset.x + camera_y.xyz * w.offset.y) * size;
        w.paint = vec4(mix(vec3(1.25, 1.27, 1.32), vec3(.58, .68, .98), night_amount), .45 + .55 * b);
        w.paint.rgb = mix(w.paint.rgb, vec3(1.3, .85, .34), gold * step(.7, a));
    } else {
        float fall = fract(a + t * floor(mix(3780., 5220., b)) / 3600.);
        vec3 down = normalize(vec3(wind_direction.x * .075 * wind_strength, -1., wind_direction.y * .03 * wind_strength));
        at.y = 5.4 - fall * high;
        at.xz += down.xz * fall * high;
        vec3 side = normalize(cross(down, at - eye.xyz));
        float lengthen = 1. + extra_len / .055 * (.6 + .8 * b), widen = (1. + extra_w / .0035) * (.42 + .050 * far);
        // Never thinner than a pixel, or far drops would flicker.
        float thin = .0035 * widen, wide = max(thin, 1.1 * camera_x.w * far);
        w.position = at + side * w.offset.x / .0035 * wide - down * w.offset.y * lengthen * (1.2 + .03 * far);
        vec3 air = mix(tint.rgb * 1.15, mood_horizon.rgb * 1.9 + .05, .45) * mix(1., .55, night_amount);
        w.paint = vec4(air + vec3(.5, .6, .9) * flash, alpha_base * (1. - vary * b) * 1.05 * sqrt(thin / wide));
        w.paint.rgb = mix(w.paint.rgb, vec3(1.2, .8, .35), gold_rain * step(.6, a));
    }
    w.paint.a *= amount * smoothstep(0., .07, top - at.y) * (1. - smoothstep(14., 26., far));
}

void surface(inout Surface s) {
    vec2 p = s.uv * 2. - 1.;
    s.color = s.paint.rgb;
    s.alpha = s.paint.a * (snow > .5 ? (1. - smoothstep(.25, 1., length(p))) : (1. - smoothstep(.3, 1., abs(p.x))) * smoothstep(0., .75, s.uv.y) * (1. - smoothstep(.93, 1., s.uv.y)));
}
