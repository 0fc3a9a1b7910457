// What glows: all that is hotter than the threshold, from four soft reads.
in vec2 place;
uniform sampler2D picture;
uniform vec2 pixel;
uniform mediump float threshold, bloom, exposure;
out mediump vec4 result;
void main() {
    mediump vec3 sum = vec3(0.0);
    for (int i = 0; i < 4; ++i) {
        vec2 o = vec2(float(i & 1) * 2.0 - 1.0, float(i >> 1) * 2.0 - 1.0) * pixel;
        mediump vec3 c = min(fetch(texture(picture, place + o).rgb), 12.0) * exposure;
        sum += max(c - threshold, 0.0) + c * bloom;
    }
    result = vec4(store(sum * 0.25), 1.0);
}
