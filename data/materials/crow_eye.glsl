// The crow's eyes: flat paint in the room's light. Two planes cut them as lids do, bent so that
// they meet in a smile, and a dark line runs along each. Shut, a light stroke is left: on black
// feathers nothing else would tell that there are eyes.
param color color = 1 1 1 1 as paint
param float glow = 0  // stays this bright in the dark, or the crow would lose its look at night
param float stroke = 0  // half the width of that stroke, as a share of the eye
param color tone_tint = 1 1 1 1
param color line_color = .06 .06 .07 1
instance vec4 lid_top = 0 1 0 1000000
instance vec4 lid_bottom = 0 -1 0 1000000
instance vec4 lid_middle = 0 0 0 1  // the eye's middle and its radius
instance float lid_line = 0
instance float lid_shut = 0

vec3 light(Surface s) {
    vec3 p = s.position, up = lid_top.w < 100000. ? lid_top.xyz : -lid_bottom.xyz;
    vec3 from = p - lid_middle.xyz;
    float aside = sqrt(max(dot(from, from) - dot(from, up) * dot(from, up), 0.)) / lid_middle.w;
    float bend = .42 * aside * aside * lid_middle.w;
    float above = dot(lid_top.xyz, p) - lid_top.w - bend, below = dot(lid_bottom.xyz, p) - lid_bottom.w + bend;
    if (max(above, below) > 0.) {
        float thick = stroke * lid_shut * lid_middle.w * (1.1 - aside * aside);
        if (abs(above - below) * .5 > thick)
            discard;
    }
    vec3 room = (ambient(p, vec3(0., .6, 0.) + s.view * .8) + fill.rgb + room_bounce(p, s.view)) * .95;
    bool line = lid_shut < .5 && max(above, below) > -lid_line;
    return (line ? line_color.rgb : s.color) * max(room * tone_tint.rgb, vec3(glow));
}
