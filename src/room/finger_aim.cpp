#include "room/finger_aim.h"

#include <algorithm>
#include <cmath>

#include "platform/space/glimpse.h"
#include "platform/space/space_world.h"
#include "ui/tokens.h"

namespace {

using Entry = Inspection::Entry;

constexpr float OUTSIDE_Z = -1.35f;  // beyond the window
constexpr float ROOMY = 4.0f;  // so much larger is a thing that can spare its neighbour's fingertip

const Entry* owner(const std::deque<Entry>& things, const Visual& visual) {
    for (const Node* node = &visual; node; node = node->parent()) {
        for (const Entry& entry : things)
            if (entry.node.get() == node)
                return entry.target.kind == InspectionTarget::Kind::WINDOW ? nullptr : &entry;
    }
    return nullptr;
}

// The picture's part that it takes.
Vec2 seen_size(const Camera& camera, const Entry& entry) {
    Vec2 least = Vec2{1.0f, 1.0f} * HUGE_VALF, most = -least;
    for (int i = 0; i < 8; ++i) {
        const Vec3 corner = entry.node->to_global(entry.target.bounds().corner(i));
        if (camera.behind(corner))
            return camera.view_size();
        least = min(least, camera.project(corner));
        most = max(most, camera.project(corner));
    }
    return most - least;
}

float area(Vec2 size) {
    return size.x * size.y;
}

struct Near {
    const Entry* entry;
    float distance;
};

}  // namespace

std::string aimed_at(const SpaceWorld& space, const std::deque<Entry>& things, Vec2 point,
                     const FingerAimTuning& tuning) {
    const Camera& camera = *space.camera();
    const float pt = Tokens::scale(camera), fingertip = pt * tuning.fingertip_pt;

    const auto hides = [&](const Visual& visual, const Material* material) {
        if (visual.global_bounds().max.z < OUTSIDE_Z)
            return false;  // the meadow has many leaves, and hides nothing in here
        const DrawState state = material ? material->state : DrawState{};
        if (state.blend == Blend::SOLID || state.blend == Blend::CUT_OUT)
            return state.depth_test;
        // Glass belongs to what is made of it; light and mist belong to nobody.
        return state.blend == Blend::ALPHA && !state.unshaded && !state.sheer &&
               owner(things, visual) != nullptr;
    };
    const Glimpse seen(space, point, fingertip / 2.0f, tuning.samples, hides);

    std::vector<Near> around;
    const Visual* last = nullptr;
    const Entry* last_owner = nullptr;
    seen.each([&](const Glimpse::Sample& sample, Vec2 offset) {
        if (!sample.visual)
            return;
        if (sample.visual != last)
            last_owner = owner(things, *(last = sample.visual));
        if (!last_owner)
            return;
        const float distance = offset.length();
        const auto known = std::ranges::find(around, last_owner, &Near::entry);
        if (known == around.end())
            around.push_back({last_owner, distance});
        else
            known->distance = std::min(known->distance, distance);
    });
    std::ranges::stable_sort(around, {}, &Near::distance);

    const Entry* under =
        !around.empty() && around.front().distance == 0.0f ? around.front().entry : nullptr;
    const float spare = under ? area(seen_size(camera, *under)) : HUGE_VALF;
    for (const Near& beside : around) {
        if (beside.entry == under)
            continue;
        const bool crow = beside.entry->target.kind == InspectionTarget::Kind::CROW;
        const Vec2 own = seen_size(camera, *beside.entry);
        if (spare < 2.0f * fingertip * fingertip || (!crow && spare < ROOMY * area(own)))
            continue;
        const float room = (fingertip - std::min(own.x, own.y)) / 2.0f,
                    margin = crow                   ? tuning.crow_margin_pt
                             : under && room < 0.0f ? 0.0f
                                                    : tuning.margin_pt;
        if (beside.distance <= std::max(room, pt * margin))
            return beside.entry->target.target_id;
    }
    if (under)
        return under->target.target_id;

    // Between its leaves or spokes a thing is still meant.
    const PickHit hit = space.pick(camera.ray(point));
    const bool hidden = hit && camera.to_local(hit.point).z < -seen.middle().depth;
    return hit && !hidden ? hit.box->meta("target_id", std::string()) : std::string();
}
