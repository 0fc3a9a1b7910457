// Where light ends: the depth of a shadow map is cut into 128 slices, and each cell of the map gets a
// bit for every slice in which its light meets something, the last one where it meets nothing.
uniform highp sampler2D picture;
uniform int cell;
uniform float near_share;
out uvec4 result;
void main() {
    ivec2 from = ivec2(gl_FragCoord.xy) * cell;
    uvec4 slices = uvec4(0);
    for (int y = 0; y < cell; ++y)
        for (int x = 0; x < cell; ++x) {
            float depth = texelFetch(picture, from + ivec2(x, y), 0).r;
            float way = depth * near_share / (1.0 - depth * (1.0 - near_share));  // even metres
            uint slice = depth < 1.0 ? uint(min(way * 128.0, 126.0)) : 127u;
            slices[slice >> 5] |= 1u << (slice & 31u);
        }
    result = slices;
}
