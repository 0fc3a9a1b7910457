// Warm light that lies in the tin's mouth.
draw add unshaded
param float amount = 0

void surface(inout Surface s) {
    s.color = vec3(1., .71, .32);
    s.alpha = amount * (1. - smoothstep(.1, 1., length(s.uv * 2. - 1.)));
}
