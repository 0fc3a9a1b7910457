// The crow's eyes: flat paint in the room's light. Two planes cut them as lids do, bent so that
// they meet in a smile, and a dark line runs along each. Shut, a light stroke is left: on black
// feathers nothing else would tell that there are eyes.
param color color = 1 1 1 1 as paint
param float glow = 0  // stays this bright in the dark, or the crow would lose its look at night
param float stroke = 0  // half the width of that stroke, as a share of the eye
param color tone_tint = 1 1 1 1
param color line_color = .06 .06 .07 1
// In the part's own space, so that a nodding head changes none of it. Lengths are in eye radii.
instance vec4 lid_top = 0 1 0 1000000     // one radius towards the lid, and how far off the middle
instance vec4 lid_bottom = 0 -1 0 1000000
instance vec3 lid_middle = 0 0 0
instance float lid_line = 0
instance float lid_shut = 0

vec3 in_world(vec4 v) { return vec3(dot(object_[0], v), dot(object_[1], v), dot(object_[2], v)); }

vec3 light(Surface s) {
    vec3 top = in_world(vec4(lid_top.xyz, 0.)), bottom = normalize(in_world(vec4(lid_bottom.xyz, 0.)));
    float radius = length(top);
    top /= radius;
    vec3 from = (s.position - in_world(vec4(lid_middle, 1.))) / radius;
    vec3 up = lid_top.w < 100000. ? top : -bottom;
    float aside = sqrt(max(dot(from, from) - dot(from, up) * dot(from, up), 0.));
    float bend = .42 * aside * aside;
    float above = dot(top, from) - lid_top.w - bend, below = dot(bottom, from) - lid_bottom.w + bend;
    if (max(above, below) > 0.) {
        float thick = stroke * lid_shut * (1.1 - aside * aside);
        if (abs(above - below) * .5 > thick)
            discard;
    }
    vec3 room = (ambient(s.position, vec3(0., .6, 0.) + s.view * .8) + fill.rgb + room_bounce(s.position, s.view)) * .95;
    bool line = lid_shut < .5 && max(above, below) > -lid_line;
    return (line ? line_color.rgb : s.color) * max(room * tone_tint.rgb, vec3(glow));
}
