// The ink line round a toy: its own shape a little larger, seen from inside.
draw back_faces unshaded
param color ink = .16 .09 .06 1
param float width = .0011 reach

void place(inout Place w) {
    w.position += w.normal * (width * length(vec3(object_[1].x, object_[1].y, object_[1].z)));
}

void surface(inout Surface s) { s.color = ink.rgb; }
