/*
 * Looks things up in a model by name, samples animation tracks and works out where nodes rest. The
 * searches give the first match.
 */
#include "platform/space/model_data.h"

#include <algorithm>

#include "platform/base/numbers.h"

namespace {

float between(float a, float b, float t) {
    return lerp(a, b, t);
}
Vec3 between(Vec3 a, Vec3 b, float t) {
    return lerp(a, b, t);
}
Quat between(Quat a, Quat b, float t) {
    return slerp(a, b, t);
}

}  // namespace

template <typename T>
T Track<T>::at(float time) const {
    // The track must not be empty. For keys at 0, 1 and 2, time 1.5 finds the key at 2, so i is 1
    // and the blend 0.5. Since times[i] <= time < times[i + 1], the blend never divides by zero.
    const auto after = std::ranges::upper_bound(times, time) - times.begin();
    if (after == 0)
        return values.front();
    const std::size_t i = static_cast<std::size_t>(after) - 1;
    if (stepped || i + 1 == times.size())
        return values[i];
    return between(values[i], values[i + 1], unlerp(times[i], times[i + 1], time));
}

// The body of `at` is only visible here, so each type in use must be listed.
template struct Track<float>;
template struct Track<Vec3>;
template struct Track<Quat>;

int ModelData::find_node(const std::string& name) const {
    const auto found = std::ranges::find(nodes, name, &ModelNode::name);
    return found == nodes.end() ? -1 : static_cast<int>(found - nodes.begin());
}

const Clip* ModelData::find_clip(const std::string& name) const {
    const auto found = std::ranges::find(clips, name, &Clip::name);
    return found == clips.end() ? nullptr : &*found;
}

// Climbs to the root; each parent's transform goes on the left, to be applied after the child's.
Transform ModelData::rest(int node) const {
    const ModelNode& n = nodes[static_cast<std::size_t>(node)];
    return n.parent < 0 ? n.pose.transform() : rest(n.parent) * n.pose.transform();
}
