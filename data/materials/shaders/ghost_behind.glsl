// What is being moved, where something else stands before it: faint, but never lost.
draw alpha unshaded no_depth_test priority 3
param color tint = #ff5940

void surface(inout Surface s) {
    s.color = tint.rgb;
    s.alpha = .28;
}
