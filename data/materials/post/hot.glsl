// What glows: all that is hotter than the threshold, from four soft reads.
in vec2 place;
uniform sampler2D picture, far_picture;
uniform vec2 pixel;
uniform mediump float threshold, bloom, exposure;
out mediump vec4 result;
void main() {
    mediump vec3 sum = vec3(0.0);
    for (int i = 0; i < 4; ++i) {
        vec2 o = vec2(float(i & 1) * 2.0 - 1.0, float(i >> 1) * 2.0 - 1.0) * pixel;
        mediump vec4 near = texture(picture, place + o);
        near.rgb += near.a * texture(far_picture, place + o).rgb;
        mediump vec3 c = min(fetch(near.rgb), 12.0) * exposure;
        sum += max(c - threshold, 0.0) + c * bloom;
    }
    result = vec4(store(sum * 0.25), 1.0);
}
