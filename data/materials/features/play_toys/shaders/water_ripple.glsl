// The water in the dish. Each ring runs out, comes back from the rim and meets itself. The dish
// mirrors the window by day; at night a small moon swims in it and comes back together.
draw alpha unshaded
pace 5
param vec4[8] ripples  // where (u, v), when and how strongly the water was touched
param float now = 0    // the dish's own time
param color water = .56 .80 .80

// Where the dish's x axis points: the moon stays upright however the dish is turned.
void place(inout Place w) { w.paint.xy = turn_to_world(vec3(1., 0., 0.)).xz; }

const float SPEED = .46;  // of a ring, in widths of the dish a second

// Slope across a ring's crest: outward of it falls away, inward too.
float crest(float x, float w) { float q = x / w; return -2. * q * exp(-q * q); }

void surface(inout Surface s) {
    vec2 p = s.uv, slope = vec2(0.);
    float lines = 0.;
    float pixel = max(fwidth(p.x), fwidth(p.y));
    for (int i = 0; i < 8; ++i) {
        vec4 q = ripples[i];
        float age = now - q.z;
        if (q.w <= 0. || age < 0. || age > 2.5)
            continue;
        float alive = 1. - age / 2.5;
        float w = max(.034 + .02 * age, 1.3 * pixel);
        vec2 from = p - q.xy, back = p - (1. - q.xy);
        float a = length(from), b = length(back), way = SPEED * age * (1.25 - .2 * age);
        float out_x = a - way, back_x = b - abs(1. - way);
        float strong = q.w * alive * alive;
        slope += strong * (from / max(a, .01) * crest(out_x, w) + .7 * back / max(b, .01) * crest(back_x, w) * step(.5, way));
        lines += strong * (exp(-out_x * out_x / (w * w * .35)) + .6 * step(.5, way) * exp(-back_x * back_x / (w * w * .35)));
    }
    // A breath of air, so that it is water even when nobody touches it.
    float t = seconds();
    slope += .035 * vec2(sin(t * .9 + p.y * 9.), cos(t * .7 + p.x * 8. + p.y * 5.));

    vec2 ax = normalize(s.paint.xy);
    vec2 world_slope = slope.x * ax + slope.y * vec2(-ax.y, ax.x);
    vec2 at = (p.x - .5) * ax + (p.y - .5) * vec2(-ax.y, ax.x);

    float day = smoothstep(.1, .3, through.g);         // under clouds, too
    vec3 n = normalize(vec3(-world_slope.x * .3, 1., -world_slope.y * .3));
    vec3 r = reflect(-s.view, n);
    vec2 w = s.position.xy + r.xy * ((-1.2 - s.position.z) / min(r.z, -.05));
    float sky = smoothstep(.88, 1., w.y) * smoothstep(1.5, 1.4, abs(w.x)) * step(r.z, -.05);
    vec3 above = mix(vec3(.08, .15, .36), mix(vec3(.50, .72, .42), vec3(.72, 1.08, 1.22), smoothstep(1., 1.4, w.y)), day);
    vec3 inside = mix(vec3(.26, .17, .14), vec3(.30, .40, .36), day);
    vec3 mirror = mix(inside, above, sky);

    vec3 light = ambient(s.position, vec3(0., 1., 0.)) + lamps(s.position, vec3(0., 1., 0.)) * .7 + sunlight.rgb * .5;
    vec3 deep = water.rgb * light;
    float fresnel = .30 + .5 * pow(1. - clamp(dot(n, s.view), 0., 1.), 3.);
    s.color = mix(deep, mirror, fresnel);
    s.alpha = .72;

    // What hangs over the dish lies in it, upright for whoever looks: the moon, by day a small cloud.
    vec2 ahead = -normalize(s.view.xz);
    vec2 m = at + world_slope * .17;
    m = vec2(dot(m, vec2(-ahead.y, ahead.x)), dot(m, ahead) * s.view.y) - vec2(.13, .05);
    float soft = pixel * .8 + .006;
    float moon = smoothstep(soft, -soft, length(m) - .085);
    moon *= 1. - smoothstep(soft, -soft, length(m - vec2(.045, .025)) - .075);
    vec2 c = m - vec2(.02 * sin(t * .11), 0.);
    float cloud = min(length(c / vec2(1., .9)) - .062, min(length(c - vec2(.075, -.018)) - .044, length(c + vec2(.078, .02)) - .040));
    cloud = smoothstep(soft * 1.5, -soft * 1.5, max(cloud, -c.y - .045));
    float shape = mix(moon, cloud * .85, day);
    s.color = mix(s.color, mix(vec3(1.5, 1.25, .72), vec3(1.45, 1.42, 1.30), day), shape);
    s.alpha = mix(s.alpha, 1., shape);

    float white = clamp(lines * 1.3, 0., 1.);
    s.color = mix(s.color, deep * .6 + mix(vec3(.55, .62, .85), vec3(1.25, 1.3, 1.25), day) * .8, white * .9);
    s.alpha = mix(s.alpha, 1., white * .9);
    s.color += light * .22 * smoothstep(.88, .96, length(p - .5) * 2.);
}
