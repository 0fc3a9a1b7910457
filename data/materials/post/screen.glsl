// One triangle over the whole picture, without a buffer.
out vec2 place;
void main() {
    vec2 p = vec2((gl_VertexID << 1) & 2, gl_VertexID & 2);
    place = p;
    gl_Position = vec4(p * 2.0 - 1.0, 0.0, 1.0);
}
