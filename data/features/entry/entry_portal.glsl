// Through the mouth of the tin into the room: the picture of the box opens from there, its rim
// wavering and lit like a skin that light shines through.
param texture box_tex
param color dark = #0e0b09
param vec2 center
param float aspect = 1
param float reach = 1
param float progress = 0

vec4 paint(vec4 drawn, vec2 uv) {
    vec2 way = (uv - center) * vec2(aspect, 1.);
    float far = length(way), angle = atan(way.y, way.x);
    float p = progress * progress * (3. - 2. * progress);
    float waver = .018 * sin(angle * 3. + time * 2.1) + .012 * sin(angle * 5. - time * 2.7);
    float open = p * (reach + .25);
    float soft = .02 + .16 * p;
    float rim = far - open * (1. + waver * 3. * (1. - p));

    // The player leans in: the box comes nearer as it opens.
    vec2 seen = center + (uv - center) / (1. + 1.6 * p);
    vec3 box = texture(box_tex, clamp(seen, 0., 1.)).rgb;
    box = mix(box, dark.rgb, .75 * p);

    float light = exp(-max(rim, 0.) / (.03 + .10 * p)) * smoothstep(0., .06, progress) * (1. - p * p);
    box += vec3(1., .78, .46) * light * .95;
    return vec4(box, drawn.a * smoothstep(-soft, 0., rim));
}
