// What a pixel may read of a shadow map round each of its cells. Whatever lies before the plane is
// lit, whatever lies behind the farthest depth is dark: see sun_shadow_.
uniform highp usampler2D picture;
uniform vec2 edge;  // of a shadow: texels for each unit of depth before it, and at least
out highp uvec4 result;
const int REACH = 2;    // cells; a pixel looks aside by 10 texels at most
const float HALF = 3.5, CELL = 8.0, STEP = 1.0 / 65535.0;  // the map's own
void main() {
    ivec2 at = ivec2(gl_FragCoord.xy), last = textureSize(picture, 0) - 1;
    vec2 slope = uintBitsToFloat(texelFetch(picture, at, 0).yz);
    float near = 1.0, far = 0.0;
    for (int y = -REACH; y <= REACH; ++y)
        for (int x = -REACH; x <= REACH; ++x) {
            ivec2 there = clamp(at + ivec2(x, y), ivec2(0), last);
            vec4 cell = uintBitsToFloat(texelFetch(picture, there, 0));
            vec2 bent = abs(cell.yz - slope);
            far = max(far, cell.w);
            if (max(abs(x), abs(y)) < REACH)  // over an even plane no edge grows wide
                near = min(near, cell.x - dot(slope, vec2(there - at) * CELL) - HALF * (bent.x + bent.y));
        }
    // A slope is its own shadow's caster up to where the reads begin to lie before it.
    float steep = length(slope);
    near -= steep * clamp(8.0 * steep * edge.x, edge.y, 9.0) + abs(slope.x) + abs(slope.y);
    // From here on in shares of the map.
    vec2 texels = vec2(last + 1) * CELL;
    near -= dot(slope, (vec2(at) + 0.5) * CELL);
    result = floatBitsToUint(vec4(near - STEP, slope * texels, far + STEP));
}
