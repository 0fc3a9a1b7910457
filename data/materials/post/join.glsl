// What is near, over what lies far behind it: alpha tells how much of that can be seen.
uniform sampler2D near_picture, far_picture;
out mediump vec4 result;
void main() {
    ivec2 at = ivec2(gl_FragCoord.xy);
    mediump vec4 c = texelFetch(near_picture, at, 0), behind = texelFetch(far_picture, at, 0);
    result = vec4(c.rgb + c.a * behind.rgb, c.a * behind.a);
}
