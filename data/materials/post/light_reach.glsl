// Where light ends: the farthest place that it comes to in each cell of a shadow map.
uniform highp sampler2D picture;
uniform int cell;
out uvec4 result;

void main() {
    ivec2 from = ivec2(gl_FragCoord.xy) * cell;
    float farthest = 0.0;
    for (int y = 0; y < cell; ++y)
        for (int x = 0; x < cell; ++x)
            farthest = max(farthest, texelFetch(picture, from + ivec2(x, y), 0).r);
    result = uvec4(ceil(farthest * 65535.0));
}
