out vec2 place;
#ifdef IN_TILES
// Two triangles for each square of the picture that is marked.
uniform sampler2D tiles;
uniform vec2 tile;  // a square's size as a share of the picture
void main() {
    ivec2 size = textureSize(tiles, 0), at = ivec2(gl_VertexID / 6 % size.x, gl_VertexID / 6 / size.x);
    int corner = gl_VertexID % 6;
    ivec2 far = ivec2(corner & 1, int(corner == 2 || corner > 3));
    place = min(vec2(at + far) * tile, 1.0);
    gl_Position = texelFetch(tiles, at, 0).r > 0.5 ? vec4(place * 2.0 - 1.0, 0.0, 1.0) : vec4(2.0, 2.0, 0.0, 1.0);
}
#else
// One triangle over the whole picture, without a buffer.
void main() {
    vec2 p = vec2((gl_VertexID << 1) & 2, gl_VertexID & 2);
    place = p;
    gl_Position = vec4(p * 2.0 - 1.0, 0.0, 1.0);
}
#endif
