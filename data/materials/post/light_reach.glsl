// Where light ends: each cell of a shadow map gets up to four stretches of its way, in which it
// meets something. Way is counted in even steps; light that meets nothing comes to the last.
uniform highp sampler2D picture;
uniform int cell;
uniform float near_share;
out uvec4 result;

const float APART = 0.004, NONE = 2.0;  // surfaces closer than that share a stretch

void main() {
    ivec2 from = ivec2(gl_FragCoord.xy) * cell;
    vec4 begin = vec4(NONE), end = vec4(-NONE);
    for (int y = 0; y < cell; ++y)
        for (int x = 0; x < cell; ++x) {
            float depth = texelFetch(picture, from + ivec2(x, y), 0).r;
            float way = depth * near_share / (1.0 - depth * (1.0 - near_share));
            int best = 0;
            float least = NONE;
            for (int i = 0; i < 4; ++i) {
                float off = begin[i] == NONE ? APART : max(max(begin[i] - way, way - end[i]), 0.0);
                if (off < least) {
                    least = off;
                    best = i;
                }
            }
            begin[best] = min(begin[best], way);
            end[best] = max(end[best], way);
        }
    result = uvec4(floor(clamp(begin, 0.0, 1.0) * 65535.0)) | uvec4(ceil(clamp(end, 0.0, 1.0) * 65535.0)) << 16u;
}
