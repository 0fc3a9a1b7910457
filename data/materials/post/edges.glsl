// Without several samples a pixel the edges are steps. Where four neighbours differ, this blurs along
// the edge they form, and only as far as all it reads stays between them.
in vec2 place;
uniform sampler2D picture;
uniform vec2 pixel;
out mediump vec4 result;

const vec3 WEIGHT = vec3(0.25, 0.65, 0.10);
void main() {
    vec2 at = place;
    vec4 here = texture(picture, at);
    vec2 p = pixel * 0.75;
    float a = dot(texture(picture, at + vec2(-p.x, p.y)).rgb, WEIGHT), b = dot(texture(picture, at + p).rgb, WEIGHT);
    float c = dot(texture(picture, at - p).rgb, WEIGHT), d = dot(texture(picture, at + vec2(p.x, -p.y)).rgb, WEIGHT);
    float low = min(min(a, b), min(c, d)), high = max(max(a, b), max(c, d));
    vec2 along = vec2((c + d) - (a + b), (a + c) - (b + d));
    float steep = max(min(abs(along.x), abs(along.y)), 0.02);
    along = clamp(along / steep, -6.0, 6.0) * pixel;
    vec4 near = 0.5 * (texture(picture, at + along * 0.17) + texture(picture, at - along * 0.17));
    vec4 far = 0.5 * near + 0.25 * (texture(picture, at + along * 0.5) + texture(picture, at - along * 0.5));
    float l = dot(far.rgb, WEIGHT);
    result = high - low < 0.03 ? here : l < low || l > high ? near : far;
}
