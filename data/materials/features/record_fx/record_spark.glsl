// One short spark.
draw add both_faces unshaded no_depth_test
param float k = 0

void place(inout Place w) {
    w.position = w.center + camera_x.xyz * w.offset.x + camera_y.xyz * w.offset.y;
}

void surface(inout Surface s) {
    float near = pow(max(0., 1. - length(s.uv * 2. - 1.)), 2.2);
    s.color = mix(vec3(.694, .392, .077), vec3(.888, .807, .665), near) * near * k;
}
