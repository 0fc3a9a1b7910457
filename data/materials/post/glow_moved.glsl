// Marks the squares of the picture in which one of three layers of glow is not what it was.
uniform sampler2D small, small_before, middle, middle_before, wide, wide_before;
uniform vec2 tile;  // a square's size as a share of the picture
out mediump vec4 result;

bool moved(sampler2D now, sampler2D before) {
    ivec2 size = textureSize(now, 0);
    vec2 from = floor(gl_FragCoord.xy) * tile * vec2(size) - 0.5, to = from + tile * vec2(size);
    ivec2 first = max(ivec2(floor(from)), 0), last = min(ivec2(floor(to)) + 1, size - 1);
    for (int y = first.y; y <= last.y; ++y)
        for (int x = first.x; x <= last.x; ++x)
            if (texelFetch(now, ivec2(x, y), 0).rgb != texelFetch(before, ivec2(x, y), 0).rgb)
                return true;
    return false;
}

void main() {
    if (!moved(small, small_before) && !moved(middle, middle_before) && !moved(wide, wide_before))
        discard;
    result = vec4(1.0);
}
