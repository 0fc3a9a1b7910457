// The ink line round the crow: its own shape a little larger, seen from inside.
draw back_faces unshaded
param color ink = .055 .045 .07 1
param float width = .0022 reach

void place(inout Place w) {
    float scale = length(vec3(object_[1].x, object_[1].y, object_[1].z));
    // Lids and creases have none: there the line hides below the skin.
    w.position += w.normal * (mix(-.3, 1., smoothstep(0., .25, w.paint.a)) * width * scale);
}

void surface(inout Surface s) { s.color = ink.rgb; }
