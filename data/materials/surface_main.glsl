#if defined(FILM_GRAIN) && !defined(SHADOW)
// Sticks to things in the world, not to the screen; always about as wide as one and a half pixels on
// a picture 1200 high. Two lattices blend, so that it neither jumps nor grows as the eye comes near.
const float GRAIN_AMOUNT = 0.18, GRAIN_FROM_M = 3.0, GRAIN_TO_M = 20.0;

float grain_cell_(vec3 at) {
    uvec3 v = uvec3(ivec3(floor(at)) + (1 << 20)) * 1664525u + 1013904223u;
    v.x += v.y * v.z;
    v.y += v.z * v.x;
    v.z += v.x * v.y;
    v ^= v >> 16u;
    v.x += v.y * v.z;
    v.y += v.z * v.x;
    return float(v.x >> 8u) / 16777215.0 + float(v.y >> 8u) / 16777215.0 - 1.0;
}

vec3 film_grain_(vec3 c) {
    vec3 away = world_at_ - eye.xyz;
    float near = 1.0 - smoothstep(GRAIN_FROM_M, GRAIN_TO_M, length(away));
    float pixel = max(camera_x.w * mix(-dot(away, camera_z.xyz), 1.0, camera_y.w), 1e-6);
    float level = log2(pixel * screen.y / 800.0), whole = floor(level), k = level - whole;
    float fine = grain_cell_(world_at_ * exp2(-whole)), wide = grain_cell_(world_at_ * exp2(-whole - 1.0) + 17.0);
    float grain = mix(fine, wide, k) * inversesqrt((1.0 - k) * (1.0 - k) + k * k);
    float light = sqrt(clamp(dot(c, vec3(0.299, 0.587, 0.114)), 0.0, 1.0));
    return c * (1.0 + grain * GRAIN_AMOUNT * near * (0.55 + 0.45 * (1.0 - abs(2.0 * light - 1.0))));
}
#endif

void main() {
#ifdef SHEER
    // Thin cloth lets half of the sun through: every other texel stays open, the soft filter mixes them.
    if (((int(gl_FragCoord.x) + int(gl_FragCoord.y)) & 1) == 0)
        discard;
#endif
#if !defined(SHADOW) || defined(CUT_OUT)
    Surface s;
    s.position = world_at_;
    s.front = gl_FrontFacing;
    s.normal = normalize(world_normal_) * (s.front ? 1.0 : -1.0);
    s.view = normalize(eye.xyz - world_at_);
    s.uv = surface_uv_;
    s.paint = surface_paint_;
    s.custom = surface_custom_;
    s.emission = vec3(0.0);
    s.shade = vec3(0.82, 0.77, 0.70);
    s.band = vec2(0.0, 0.37);  // full up to 68 degrees, gone at 90
    s.rim_color = vec3(1.0, 0.92, 0.78);
    s.rim = fill.w;
    s.rim_from = 0.7;
    s.rim_lit = 0.0;
    s.spec_size = 0.05;
    s.shadow_edge = 1.0;
    s.lamps = 1.0;
    s.crisp = 0.0;
#ifdef BAKED
    s.color = surface_paint_.rgb * 2.0;
    s.alpha = 1.0;
    float extra = surface_paint_.a * 2.0 - 1.0;  // below the middle gloss, above it light from behind
    s.gloss = max(-extra, 0.0);
    s.back = max(extra, 0.0);
    s.paint.a = 1.0;
#else
    s.color = surface_paint_.rgb * object_[3].rgb;
    s.alpha = object_[3].a;
    s.gloss = object_[4].x;
    s.back = object_[4].y;
#endif
#ifdef HAS_SURFACE
    surface(s);
#endif
#ifdef CUT_OUT
    if (s.alpha < 0.5)
        discard;
#endif
#endif
#ifndef SHADOW
#if defined(UNSHADED)
    mediump vec3 c = s.color + s.emission;
#elif defined(HAS_LIGHT)
    mediump vec3 c = light(s) + s.emission;
#else
    mediump vec3 c = painted_light(s) + s.emission;
#endif
    mediump float opacity = s.alpha * object_[4].z;
#if defined(BLEND_ADD)
#ifndef HALF_FLOAT
    c *= 0.35;  // light added to a square root: about right on a bright wall
#endif
    picture_ = vec4(c * opacity, 0.0);
#elif defined(BLEND_MULTIPLY)
    picture_ = vec4(mix(vec3(1.0), c, opacity), 1.0);
#ifndef HALF_FLOAT
    picture_.rgb = sqrt(picture_.rgb);
#endif
#ifndef FAR
    picture_.a = dot(picture_.rgb, vec3(0.333));  // what lies behind it grows darker as well
#endif
#elif defined(FALLS)
    // On the finished picture, wherever nothing near hides the outdoors. Pale drops need little of
    // its tone curve.
    c = max(c * far_blur.w, 0.0);
    mediump vec3 root = sqrt(c * (1.0 + c / 7.29) / (0.84 + c * 0.62));
    picture_ = vec4(0.8 * root + 0.26 * sqrt(root) - 0.06, opacity * texture(scene_copy, screen_place()).a);
#elif defined(BLEND_ALPHA)
    picture_ = vec4(store(c), opacity);
#else
#if defined(FILM_GRAIN) && !defined(FAR)
    c = film_grain_(c);
#endif
#ifdef FAR
    // Alpha tells how far away it is, for the far blur.
    picture_ = vec4(store(c), smoothstep(far_blur.x, far_blur.y, distance(world_at_, eye.xyz)) * (1.0 - s.crisp));
#else
    picture_ = vec4(store(c), 0.0);  // and what is near hides all of that
#endif
#endif
#endif
}
