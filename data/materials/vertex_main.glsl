void main() {
    Vertex v = Vertex(at_, normal_.xyz, uv_, paint_, vec4(1.0));
#ifdef INSTANCED
    v.custom = custom_;
#endif
#ifdef HAS_VERTEX
    vertex(v);
#endif
    vec4 p = vec4(v.position, 1.0), n = vec4(v.normal, 0.0);
#ifdef SKINNED
    vec4 a = vec4(0.0), b = vec4(0.0), c = vec4(0.0);
    for (int i = 0; i < 4; ++i) {
        int k = int(joints_[i]) * 3;
        a += weights_[i] * bone_[k];
        b += weights_[i] * bone_[k + 1];
        c += weights_[i] * bone_[k + 2];
    }
    p.xyz = rows_(a, b, c, p);
    n.xyz = rows_(a, b, c, n);
#endif
    vec3 center = vec3(0.0), offset = p.xyz;
#ifdef INSTANCED
    center = vec3(row0_.w, row1_.w, row2_.w);
    offset = rows_(row0_, row1_, row2_, vec4(p.xyz, 0.0));
    p.xyz = rows_(row0_, row1_, row2_, p);
    n.xyz = rows_(row0_, row1_, row2_, n);
#endif
#ifdef BAKED
    Place w = Place(p.xyz, n.xyz, v.uv, v.paint, center, offset, vec4(0.0), false);
#else
    // Normals stretch the other way round than points.
    vec3 x = vec3(object_[0].x, object_[1].x, object_[2].x), y = vec3(object_[0].y, object_[1].y, object_[2].y),
         z = vec3(object_[0].z, object_[1].z, object_[2].z);
    vec3 scale = vec3(dot(x, x), dot(y, y), dot(z, z));
    Place w = Place(to_world(p.xyz), turn_to_world(n.xyz / max(scale, 1e-12)), v.uv, v.paint,
                    to_world(center), offset * sqrt(scale), vec4(0.0), false);
#endif
    w.normal = normalize(w.normal + vec3(0.0, 1e-9, 0.0));
#ifdef HAS_PLACE
    place(w);
#endif
    world_at_ = w.position;
    world_normal_ = w.normal;
    surface_uv_ = w.uv;
    surface_paint_ = w.paint;
    surface_custom_ = v.custom;
#ifdef SHADOW
    gl_Position = shadow_view_ * vec4(w.position, 1.0);
#elif defined(FAR)
    gl_Position = far_view * vec4(w.position, 1.0);
#else
    gl_Position = near_view * vec4(w.position, 1.0);
#endif
    if (w.own_clip)
        gl_Position = w.clip;
}
