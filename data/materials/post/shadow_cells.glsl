// Eight by eight texels of a shadow map, as a plane that none of them lies before and the farthest of
// them: the plane's depth in the middle, how it slopes from texel to texel, and that farthest depth.
uniform highp sampler2D picture;
out highp uvec4 result;
const int CELL = 8, LAST = CELL - 1;
float depth_at(ivec2 texel) { return texelFetch(picture, ivec2(gl_FragCoord.xy) * CELL + texel, 0).r; }
void main() {
    float a = depth_at(ivec2(0)), b = depth_at(ivec2(LAST, 0)), c = depth_at(ivec2(0, LAST)), d = depth_at(ivec2(LAST));
    vec2 slope = vec2(b - a + d - c, c - a + d - b) / float(2 * LAST);
    float near = 1.0, far = 0.0;
    for (int y = 0; y < CELL; ++y)
        for (int x = 0; x < CELL; ++x) {
            float depth = depth_at(ivec2(x, y));
            near = min(near, depth - dot(slope, vec2(x, y) - 0.5 * float(LAST)));
            far = max(far, depth);
        }
    result = floatBitsToUint(vec4(near, slope, far));
}
