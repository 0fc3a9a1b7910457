// The snow globe's glass: hardly there in the middle, a bright line at its edge, and the room's
// window bent into its shoulder. At night the lamps hang in it instead.
draw alpha unshaded

void surface(inout Surface s) {
    float facing = abs(dot(s.normal, s.view));
    float edge = 1. - facing;
    float day = smoothstep(.25, .7, max(sunlight.r, sunlight.g));
    vec3 r = reflect(-s.view, s.normal);

    // The window, pulled small by the ball: four panes with soft corners.
    vec3 to = normalize(vec3(-.45, .62, .64));
    vec3 x = normalize(cross(vec3(0., 1., 0.), to)), y = cross(to, x);
    vec2 w = vec2(dot(s.normal, x), dot(s.normal, y)) / vec2(.20, .25);
    float pane = smoothstep(1., .86, abs(w.x)) * smoothstep(1., .86, abs(w.y)) * step(0., dot(s.normal, to));
    pane *= smoothstep(.04, .10, abs(w.x + w.y * .12)) * smoothstep(.03, .08, abs(w.y));
    vec3 c = mix(vec3(.35, .47, .75), vec3(1.3, 1.32, 1.25), day);
    float a = pane * mix(.30, .62, day);

    vec3 glints = vec3(0.);
    for (int i = 0; i < int(lamp_count.x); ++i) {
        vec3 d = normalize(lamp_at[i].xyz - s.position);
        glints += lamp_color[i].rgb * smoothstep(.9935, .9965, dot(r, d)) * step(.1, dot(s.normal, s.view));
    }
    float g = smoothstep(.5, 1., max(glints.r, glints.g)) * (1. - day);
    c = mix(c, vec3(1.6, 1.2, .7), g);
    a = max(a, g);

    float line = smoothstep(.62, .95, edge);
    vec3 rim = mix(vec3(.42, .50, .68), vec3(.95, 1.02, 1.04), day);
    c = mix(c, rim, line * (1. - a));
    a = max(a, .10 + .55 * line);
    s.color = c;
    s.alpha = a;
}
