// The crow's eyes: flat paint in the room's light. Two planes cut them as lids do, and a dark line
// runs along each.
param color color = 1 1 1 1 as paint
param float glow = 0  // stays this bright in the dark, or the crow would lose its look at night
param color tone_tint = 1 1 1 1
param color line_color = .06 .06 .07 1
instance vec4 lid_top = 0 1 0 1000000
instance vec4 lid_bottom = 0 -1 0 1000000
instance float lid_line = 0

vec3 light(Surface s) {
    float beyond = max(dot(lid_top.xyz, s.position) - lid_top.w, dot(lid_bottom.xyz, s.position) - lid_bottom.w);
    if (beyond > 0.)
        discard;
    vec3 room = (ambient(s.position, vec3(0., .6, 0.) + s.view * .8) + fill.rgb + room_bounce(s.position, s.view)) * .95;
    return (beyond > -lid_line ? line_color.rgb : s.color) * max(room * tone_tint.rgb, vec3(glow));
}
