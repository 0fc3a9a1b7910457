// Behind a thing that is being moved: its own shape a little larger, in the depth of its colour.
// Before a bright window it is a dark line, and the window no longer bleaches what lies upon it.
draw alpha back_faces unshaded priority 2
param color tint = #ff5940
param float width = .0025

void place(inout Place w) { w.position += w.normal * width; }

void surface(inout Surface s) {
    s.color = tint.rgb * vec3(.12, .16, .16);
    s.alpha = .8;
}
