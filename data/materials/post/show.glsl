// The finished picture as it is.
in vec2 place;
uniform sampler2D picture;
out mediump vec4 result;
void main() { result = texture(picture, place); }
