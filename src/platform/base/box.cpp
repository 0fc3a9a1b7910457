/*
 * Finds where a segment enters a box, and bounds a transformed box by its eight corners.
 */
#include "platform/base/box.h"

std::optional<float> Box::enter(Vec3 from, Vec3 to) const {
    float first = 0.0f, last = 1.0f;
    for (int axis = 0; axis < 3; ++axis) {
        const float way = to[axis] - from[axis];
        // Parallel to this pair of faces: dividing would fail, so the start alone decides.
        if (way == 0.0f) {
            if (from[axis] < min[axis] || from[axis] > max[axis])
                return std::nullopt;
            continue;
        }
        // From 0 to 10 against 2..4 gives 0.2 and 0.4; going backwards swaps them.
        float in = (min[axis] - from[axis]) / way, out = (max[axis] - from[axis]) / way;
        if (in > out)
            std::swap(in, out);
        first = std::max(first, in);
        last = std::min(last, out);
        if (first > last)
            return std::nullopt;
    }
    return first;
}

Box operator*(const Transform& t, const Box& box) {
    Box result;
    // Corners of an empty box are infinite, and turning them could give NaN.
    if (box.empty())
        return result;
    for (int i = 0; i < 8; ++i)
        result.add(t * box.corner(i));
    return result;
}
