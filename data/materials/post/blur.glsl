in vec2 place;
uniform sampler2D picture;
uniform vec2 pixel;
uniform float sigma;
out mediump vec4 result;
void main() {
    mediump vec3 sum = vec3(0.0);
    mediump float weights = 0.0;
    for (int i = -6; i <= 6; ++i) {
        mediump float w = exp(-0.5 * float(i * i) / (sigma * sigma));
        sum += w * fetch(texture(picture, place + float(i) * pixel).rgb);
        weights += w;
    }
    result = vec4(store(sum / weights), 1.0);
}
