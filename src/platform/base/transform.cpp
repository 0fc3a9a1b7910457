/*
 * Builds, combines and takes apart rotations, bases and the matrices for drawing. A Basis holds
 * its three axes as columns, and a Transform adds an origin. Rotation, Euler angles and scale are
 * read back from a Basis by first making its axes square to each other, and mixing two transforms
 * relies on that split. Inverses of a flat Basis, Transform2D or Mat4 return the default value
 * instead of dividing by zero.
 */
#include "platform/base/transform.h"

#include "platform/base/numbers.h"

Quat Quat::axis_angle(Vec3 axis, float angle) {
    // Half the angle, because a quaternion acts twice on a vector: a quarter turn about y is about
    // (0, 0.707, 0, 0.707).
    const Vec3 a = axis.normalized() * std::sin(angle * 0.5f);
    return {a.x, a.y, a.z, std::cos(angle * 0.5f)};
}

Quat Quat::from_euler(Vec3 angles) {
    // The rightmost factor acts first: roll about z, then pitch about x, then yaw about y.
    return axis_angle({0, 1, 0}, angles.y) * axis_angle({1, 0, 0}, angles.x) *
           axis_angle({0, 0, 1}, angles.z);
}

Quat Quat::between(Vec3 from, Vec3 to) {
    const Vec3 a = from.normalized(), b = to.normalized();
    const float together = dot(a, b);
    // For opposite directions the cross product vanishes and names no axis, so a half turn about
    // some perpendicular one is used.
    if (together < -0.99999f) {
        const Vec3 aside = std::abs(a.x) < 0.9f ? Vec3{1, 0, 0} : Vec3{0, 1, 0};
        return axis_angle(cross(a, aside), PI);
    }
    const Vec3 c = cross(a, b);
    // The sine and 1 + cosine of the full angle stand in the ratio of the half angle's sine and
    // cosine, so normalizing is enough and no arc function is needed.
    return Quat{c.x, c.y, c.z, 1.0f + together}.normalized();
}

Quat Quat::normalized() const {
    const float l = std::sqrt(dot(*this, *this));
    return l > 0.0f ? Quat{x / l, y / l, z / l, w / l} : Quat{};
}

float Quat::angle() const {
    // q and -q are the same rotation; dropping the sign of w gives the shorter turn, from 0 to PI.
    return 2.0f * std::atan2(std::sqrt(x * x + y * y + z * z), std::abs(w));
}

Quat operator*(Quat a, Quat b) {
    return {a.w * b.x + a.x * b.w + a.y * b.z - a.z * b.y,
            a.w * b.y - a.x * b.z + a.y * b.w + a.z * b.x,
            a.w * b.z + a.x * b.y - a.y * b.x + a.z * b.w,
            a.w * b.w - a.x * b.x - a.y * b.y - a.z * b.z};
}

Vec3 operator*(Quat q, Vec3 v) {
    // Gives the same as q * v * conjugate(q) with two cross products. It holds for unit
    // quaternions.
    const Vec3 u{q.x, q.y, q.z};
    const Vec3 t = cross(u, v) * 2.0f;
    return v + t * q.w + cross(u, t);
}

Quat slerp(Quat from, Quat to, float t) {
    float together = dot(from, to);
    // Flipping one end keeps the rotation and makes the blend take the shorter way round.
    if (together < 0.0f) {
        to = {-to.x, -to.y, -to.z, -to.w};
        together = -together;
    }
    float a = 1.0f - t, b = t;
    // Close together, the sine nears zero and the division turns inexact; the plain shares do
    // there, and normalizing mends the length.
    if (together < 0.9995f) {
        const float angle = std::acos(together), s = std::sin(angle);
        a = std::sin(a * angle) / s;
        b = std::sin(b * angle) / s;
    }
    return Quat{from.x * a + to.x * b, from.y * a + to.y * b, from.z * a + to.z * b,
                from.w * a + to.w * b}
        .normalized();
}

Basis::Basis(Quat q, Vec3 scale) {
    const float xx = q.x * q.x, yy = q.y * q.y, zz = q.z * q.z;
    const float xy = q.x * q.y, xz = q.x * q.z, yz = q.y * q.z;
    const float wx = q.w * q.x, wy = q.w * q.y, wz = q.w * q.z;
    // Each column is where that axis lands, times its own scale. A quarter turn about z sends x to
    // (0, 1, 0).
    x = Vec3{1 - 2 * (yy + zz), 2 * (xy + wz), 2 * (xz - wy)} * scale.x;
    y = Vec3{2 * (xy - wz), 1 - 2 * (xx + zz), 2 * (yz + wx)} * scale.y;
    z = Vec3{2 * (xz + wy), 2 * (yz - wx), 1 - 2 * (xx + yy)} * scale.z;
}

Basis Basis::looking(Vec3 direction, Vec3 up) {
    // The view runs along -z, so the z axis points backwards.
    const Vec3 back = (-direction).normalized();
    if (back == Vec3{})
        return {};
    Vec3 right = cross(up, back);
    if (right.length_squared() < 1e-10f)  // straight up or down: any side will do
        right = cross(std::abs(back.x) < 0.9f ? Vec3{1, 0, 0} : Vec3{0, 0, 1}, back);
    right = right.normalized();
    // This order of factors makes the axes right-handed; the second needs no normalizing, as both
    // its factors are unit length and square to each other.
    return {right, cross(back, right), back};
}

Basis Basis::inverse() const {
    const float d = determinant();
    if (d == 0.0f)
        return {};
    // These cross products are the rows of the inverse, and since a Basis is built from columns
    // they are transposed.
    const Vec3 a = cross(y, z) / d, b = cross(z, x) / d, c = cross(x, y) / d;
    return Basis{a, b, c}.transposed();
}

Basis Basis::transposed() const {
    return {{x.x, y.x, z.x}, {x.y, y.y, z.y}, {x.z, y.z, z.z}};
}

Basis Basis::orthonormalized() const {
    const Vec3 a = x.normalized();
    // Takes from y its part along x, so x keeps its direction and y gives way. The third axis is
    // built anew, with its sign turned if the Basis was mirrored.
    const Vec3 b = (y - a * dot(a, y)).normalized();
    const Vec3 c = cross(a, b);
    return {a, b, determinant() < 0.0f ? -c : c};
}

Vec3 Basis::scale() const {
    // A mirror is put on all three axes, matching the negation in rotation(). A scale of (-1, 1,
    // 1) comes back as (-1, -1, -1) with a half turn about x, which multiplies out to the same
    // Basis.
    const float sign = determinant() < 0.0f ? -1.0f : 1.0f;
    return Vec3{x.length(), y.length(), z.length()} * sign;
}

Quat Basis::rotation() const {
    Basis m = orthonormalized();
    if (m.determinant() < 0.0f)
        m = {-m.x, -m.y, -m.z};
    const float trace = m.x.x + m.y.y + m.z.z;
    Quat q;
    // Each branch divides by four times a component that is large in its case, so the divisor
    // stays away from zero. For no rotation the trace is 3, s is 4 and w is 1.
    if (trace > 0.0f) {
        const float s = 2.0f * std::sqrt(trace + 1.0f);
        q = {(m.y.z - m.z.y) / s, (m.z.x - m.x.z) / s, (m.x.y - m.y.x) / s, 0.25f * s};
    } else if (m.x.x > m.y.y && m.x.x > m.z.z) {
        const float s = 2.0f * std::sqrt(1.0f + m.x.x - m.y.y - m.z.z);
        q = {0.25f * s, (m.y.x + m.x.y) / s, (m.z.x + m.x.z) / s, (m.y.z - m.z.y) / s};
    } else if (m.y.y > m.z.z) {
        const float s = 2.0f * std::sqrt(1.0f + m.y.y - m.x.x - m.z.z);
        q = {(m.y.x + m.x.y) / s, 0.25f * s, (m.z.y + m.y.z) / s, (m.z.x - m.x.z) / s};
    } else {
        const float s = 2.0f * std::sqrt(1.0f + m.z.z - m.x.x - m.y.y);
        q = {(m.z.x + m.x.z) / s, (m.z.y + m.y.z) / s, 0.25f * s, (m.x.y - m.y.x) / s};
    }
    return q.normalized();
}

Vec3 Basis::euler() const {
    Basis m = orthonormalized();
    if (m.determinant() < 0.0f)
        m = {-m.x, -m.y, -m.z};
    // Rounding can carry the value slightly past 1, where asin gives no number.
    const float sin_pitch = std::clamp(-m.z.y, -1.0f, 1.0f);
    if (std::abs(sin_pitch) > 0.99999f)  // yaw and roll turn about one axis: all goes to yaw
        return {std::asin(sin_pitch), std::atan2(-m.x.z, m.x.x), 0.0f};
    // Undoes the order of from_euler: the z axis shows pitch and yaw, and the y parts of the x and
    // y axes show the roll.
    return {std::asin(sin_pitch), std::atan2(m.z.x, m.z.z), std::atan2(m.x.y, m.y.y)};
}

Transform Transform::inverse() const {
    const Basis back = basis.inverse();
    // Solves p = basis * q + origin for q, so the origin has to pass through the inverted basis
    // too.
    return {back, back * -origin};
}

Transform mix(const Transform& from, const Transform& to, float t) {
    // Rotation and scale are mixed apart, since mixing the axes directly would shrink them halfway
    // through a turn.
    return {slerp(from.basis.rotation(), to.basis.rotation(), t), lerp(from.origin, to.origin, t),
            lerp(from.basis.scale(), to.basis.scale(), t)};
}

Transform2D Transform2D::at(Vec2 origin, float rotation, Vec2 scale) {
    return {Vec2{scale.x, 0}.rotated(rotation), Vec2{0, scale.y}.rotated(rotation), origin};
}

Transform2D Transform2D::inverse() const {
    const float d = cross(x, y);
    if (d == 0.0f)
        return {};
    Transform2D back{{y.y / d, -x.y / d}, {-y.x / d, x.x / d}, {}};
    // Comes after the axes are set, because the way back for the origin runs through them.
    back.origin = back * -origin;
    return back;
}

Mat4::Mat4(const Transform& t)
    : x{t.basis.x.x, t.basis.x.y, t.basis.x.z, 0},
      y{t.basis.y.x, t.basis.y.y, t.basis.y.z, 0},
      z{t.basis.z.x, t.basis.z.y, t.basis.z.z, 0},
      w{t.origin.x, t.origin.y, t.origin.z, 1} {}

Mat4 Mat4::perspective(float fov, float aspect, float near, float far) {
    const float f = 1.0f / std::tan(fov * 0.5f);
    // The -1 moves -z into w, which the later division uses to make far things small. Depth -near
    // ends at -1 and -far at 1. `fov` is the vertical angle; the width follows from `aspect`.
    return {{f / aspect, 0, 0, 0},
            {0, f, 0, 0},
            {0, 0, (far + near) / (near - far), -1},
            {0, 0, 2 * far * near / (near - far), 0}};
}

Mat4 Mat4::orthographic(float width, float height, float near, float far) {
    // Depth also runs from -1 at -near to 1 at -far, but w stays 1, so size does not change with
    // distance. With a width of 20, x = 10 lands on 1.
    return {{2 / width, 0, 0, 0},
            {0, 2 / height, 0, 0},
            {0, 0, 2 / (near - far), 0},
            {0, 0, (far + near) / (near - far), 1}};
}

Mat4 Mat4::inverse() const {
    const float* m = data();
    float a[6], b[6];  // the 2x2 determinants of the upper and the lower half
    // Each entry belongs to a pair of columns, and the determinant joins it with the entry of the
    // other half for the two remaining columns: a[0] goes with b[5].
    a[0] = m[0] * m[5] - m[4] * m[1];
    a[1] = m[0] * m[9] - m[8] * m[1];
    a[2] = m[0] * m[13] - m[12] * m[1];
    a[3] = m[4] * m[9] - m[8] * m[5];
    a[4] = m[4] * m[13] - m[12] * m[5];
    a[5] = m[8] * m[13] - m[12] * m[9];
    b[0] = m[2] * m[7] - m[6] * m[3];
    b[1] = m[2] * m[11] - m[10] * m[3];
    b[2] = m[2] * m[15] - m[14] * m[3];
    b[3] = m[6] * m[11] - m[10] * m[7];
    b[4] = m[6] * m[15] - m[14] * m[7];
    b[5] = m[10] * m[15] - m[14] * m[11];
    const float det =
        a[0] * b[5] - a[1] * b[4] + a[2] * b[3] + a[3] * b[2] - a[4] * b[1] + a[5] * b[0];
    if (det == 0.0f)
        return {};
    const float k = 1.0f / det;
    // The cofactors over the determinant, built from the twelve small determinants above instead
    // of sixteen separate 3x3 ones.
    return {{(m[5] * b[5] - m[9] * b[4] + m[13] * b[3]) * k,
             (-m[1] * b[5] + m[9] * b[2] - m[13] * b[1]) * k,
             (m[1] * b[4] - m[5] * b[2] + m[13] * b[0]) * k,
             (-m[1] * b[3] + m[5] * b[1] - m[9] * b[0]) * k},
            {(-m[4] * b[5] + m[8] * b[4] - m[12] * b[3]) * k,
             (m[0] * b[5] - m[8] * b[2] + m[12] * b[1]) * k,
             (-m[0] * b[4] + m[4] * b[2] - m[12] * b[0]) * k,
             (m[0] * b[3] - m[4] * b[1] + m[8] * b[0]) * k},
            {(m[7] * a[5] - m[11] * a[4] + m[15] * a[3]) * k,
             (-m[3] * a[5] + m[11] * a[2] - m[15] * a[1]) * k,
             (m[3] * a[4] - m[7] * a[2] + m[15] * a[0]) * k,
             (-m[3] * a[3] + m[7] * a[1] - m[11] * a[0]) * k},
            {(-m[6] * a[5] + m[10] * a[4] - m[14] * a[3]) * k,
             (m[2] * a[5] - m[10] * a[2] + m[14] * a[1]) * k,
             (-m[2] * a[4] + m[6] * a[2] - m[14] * a[0]) * k,
             (m[2] * a[3] - m[6] * a[1] + m[10] * a[0]) * k}};
}
