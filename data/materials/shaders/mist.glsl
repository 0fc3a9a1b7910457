// Thin air that grows denser with the way through it.
draw alpha unshaded
reads depth here
param color color = .95 .93 .9
param float clear_m = .35

void surface(inout Surface s) {
    float through = scene_depth(screen_place()) - depth_of(s.position);
    s.color = color.rgb;
    s.alpha = (1. - exp(-max(through, 0.) / clear_m)) * smoothstep(0., .3, abs(dot(s.normal, s.view)));
}
