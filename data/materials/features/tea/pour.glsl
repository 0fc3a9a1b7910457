// Tea on its way from the spout: a ribbon that bends the room behind it as a round stream would.
// uv: along the stream from spout to cup, and across it.
draw alpha both_faces unshaded
uses noise
reads scene here
param color tea_color = .886 .745 .494
param color glint_color = .949 .910 .835
param float flow = 0
param float now = 0

#ifndef IN_VERTEX
float luminance(vec3 c) { return dot(c, vec3(.3, .55, .15)); }
#endif

void surface(inout Surface s) {
    float along = s.uv.x, across = s.uv.y, x = 2. * across - 1.;
    vec2 place = screen_place();
    vec3 c = scene(place + vec2(.006 * x, 0.), 1.) * tea_color.rgb * tea_color.rgb * 1.25 + tea_color.rgb * .04;
    float n = noise(vec2(5. * across, 14. * along - 7. * now), 0.);
    c *= .92 + .2 * smoothstep(.45, .8, n);
    float g = (1. - smoothstep(.1, .18, abs(x + .4))) * smoothstep(.25, .55, n + .25);
    c = mix(c, glint_color.rgb * (.55 + .45 * c.r), g);
    float dark = 1. - smoothstep(.04, .3, luminance(scene(place, 3.)));
    c = max(c, tea_color.rgb * .09 * dark + g * glint_color.rgb * .14 * dark);
    s.color = c;
    s.alpha = (1. - smoothstep(.75, 1., abs(x))) * (.82 + .15 * flow);
}
