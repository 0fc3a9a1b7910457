// A mote of light that can unfold into a card: a slip of paper, a folded page or a written note. With
// a picture the card shows that. Its quad runs from -1 to 1 and always looks at the eye.
draw alpha both_faces unshaded priority 2
param float style = 0
param float half_size = .016
param float glow = 1
param float card = 0
param float flash = 0
param float roll = 0
param float alpha = 1
param float has_face = 0
param float face_aspect = 1
param float scale = 1
param texture face

const float PAPER = 3.2;  // half a card, in half sizes of the mote

vec2 paper_size() {
    float wide = has_face > .5 ? clamp(face_aspect, .4, 2.2) : style < .5 ? .62 : style < 1.5 ? 1.25 : .8;
    return vec2(wide, 1.) / max(1., wide);
}

#ifdef IN_VERTEX
void place(inout Place w) {
    float c = cos(roll), r = sin(roll);
    vec2 q = mat2(c, r, -r, c) * w.offset.xy;
    w.position = w.center + (camera_x.xyz * q.x + camera_y.xyz * q.y) * half_size * PAPER * scale;
    w.normal = camera_z.xyz;
}
#endif

void surface(inout Surface s) {
    vec2 p = s.uv * 2. - 1.;

    // The mote: a warm grain with a breath of light around it.
    float d = length(p) * PAPER;
    float grain = smoothstep(.55, .25, d), halo = exp(-d * d * .9);
    vec3 warm = mix(vec3(.72, .40, .08), vec3(.91, .82, .68), grain);
    float mote_alpha = clamp(grain + halo * .55, 0., 1.) * glow * (1. - card);

    // The card, which opens from its middle line.
    vec2 size = paper_size() * mix(.18, 1., card);
    vec2 q = p / size;
    float inside = smoothstep(1.02, .97, max(abs(q.x), abs(q.y)));
    vec3 paper = vec3(.88, .80, .66) * (1. - .06 * smoothstep(.7, 1., max(abs(q.x), abs(q.y))));
    if (has_face > .5) {
        vec2 frame = q / .93;
        if (max(abs(frame.x), abs(frame.y)) < 1.)
            paper = texture(face, vec2(frame.x, frame.y) * .5 + .5).rgb;
    } else if (style > .5 && style < 1.5) {
        paper *= 1. - .16 * exp(-abs(q.x) * 26.) - .05 * step(0., q.x);  // the fold
    } else if (style > 1.5) {
        float line = fract((q.y + 1.) * 3.5);
        float ink = smoothstep(.06, .0, abs(line - .5) - .035) * step(abs(q.x), .72 - .3 * step(q.y, -.6));
        paper = mix(paper, vec3(.20, .13, .09), .55 * ink * step(abs(q.y), .8));
    }
    float card_alpha = inside * smoothstep(0., .35, card);

    s.color = mix(warm * (1. + glow), paper, card_alpha) + vec3(.72, .40, .08) * flash * (halo + .4 * card_alpha);
    s.alpha = clamp(max(mote_alpha + halo * flash * .8, card_alpha), 0., 1.) * alpha;
}
