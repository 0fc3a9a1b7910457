// Where a lamp sees what the eye sees: for each small square of the eye's picture the box round all
// of it, on each axis its least and its greatest place. What ends beside a square may still cover a
// part of its last pixels.
uniform highp sampler2D picture;  // as depth
uniform highp mat4 to_lamp;       // from there
uniform int square;
out uvec4 result;

void main() {
    ivec2 from = ivec2(gl_FragCoord.xy) * square, size = textureSize(picture, 0);
    vec3 least = vec3(1.0), most = vec3(0.0);
    for (int y = -1; y <= square; ++y)
        for (int x = -1; x <= square; ++x) {
            ivec2 at = clamp(from + ivec2(x, y), ivec2(0), size - 1);
            float depth = texelFetch(picture, at, 0).r;
            vec4 p = to_lamp * vec4(vec3((vec2(at) + 0.5) / vec2(size), depth) * 2.0 - 1.0, 1.0);
            vec3 there = p.xyz / p.w * 0.5 + 0.5;
            if (depth < 1.0 && p.w > 0.0 && all(lessThan(abs(there.xy - 0.5), vec2(0.5)))) {
                least = min(least, there);
                most = max(most, there);
            }
        }
    result = uvec4(uvec3(floor(clamp(least, 0.0, 1.0) * 65535.0)) | uvec3(ceil(clamp(most, 0.0, 1.0) * 65535.0)) << 16u, 0u);
}
