/*
 * Plays recorded tears in step with one clip. setup() reads the track and makes a hidden ball for
 * each drop that has a path. Whenever the skeleton is posed, follow() turns the clip's position
 * into a frame number and place() sets each drop from its recorded transforms. During any other
 * clip all drops are hidden.
 */
#include "features/crow_anim/crow_tears.h"

#include <algorithm>

#include "features/crow_anim/crow_animator.h"
#include "platform/device/folders.h"
#include "platform/figure/skeleton.h"
#include "platform/space/mesh_shapes.h"

namespace {

const MaterialRef& water() {
    static const MaterialRef material = [] {
        auto made =
            std::make_shared<Material>("materials/shaders/toon", DrawState{.blend = Blend::ALPHA});
        made->set("lit_color", Color{0.72f, 0.88f, 1.0f, 0.9f});
        made->set("shade_color", Color{0.55f, 0.75f, 0.95f});
        made->set("rim_color", WHITE);
        made->set("rim_strength", 0.6f);
        made->set("rim_width", 0.35f);
        made->set("spec_strength", 0.9f);
        made->set("spec_size", 0.3f);
        return made;
    }();
    return material;
}

}  // namespace

Transform CrowTears::to_transform(const Json& numbers) {
    // The numbers come by rows but the basis takes columns, hence the steps of four; 3, 7 and 11
    // are the origin.
    const auto at = [&](std::size_t i) { return numbers[i].to_float(); };
    return {{{at(0), at(4), at(8)}, {at(1), at(5), at(9)}, {at(2), at(6), at(10)}},
            {at(3), at(7), at(11)}};
}

void CrowTears::setup(CrowAnimator& animator, const std::string& file, std::string_view clip) {
    animator_ = &animator;
    clip_ = clip;
    const Json track = read_data(file);
    first_ = track["first"].to_float();
    fps_ = track["fps"].to_float(24.0f);
    // One ball of radius 1 serves all drops, as size and stretch come from their transforms.
    static const MeshRef ball = make_sphere(1.0f, nullptr, 20, 10);
    for (const Json& entry : track["drops"].items()) {
        Drop drop{entry["from"].to_float(), entry["to"].to_float(), {}, nullptr};
        for (const Json& numbers : entry["m"].items())
            drop.way.push_back(to_transform(numbers));
        // place() subtracts 1 from the number of transforms, which would wrap around on an empty
        // path.
        if (drop.way.empty())
            continue;
        drop.mesh = &make<MeshNode>(entry["name"].to_text());
        drop.mesh->set_mesh(ball);
        drop.mesh->set_material(water());
        drop.mesh->set_casts_shadow(false);
        drop.mesh->set_visible(false);
        drops_.push_back(std::move(drop));
    }
    // With the pose, or they would run beside the face.
    animator.skeleton_node()->posed.connect(this, [this] { follow(); });
}

void CrowTears::follow() {
    const float position =
        animator_ && animator_->current() == clip_ ? animator_->clip_position() : -1.0f;
    if (position < 0.0f) {
        hide_all();
        return;
    }
    // With a first frame of 10 and 24 frames a second, half a second into the clip is frame 22.
    for (const Drop& drop : drops_)
        place(drop, first_ + position * fps_);
}

void CrowTears::place(const Drop& drop, float frame) {
    // The last frame counts for its full length: a drop that ends on 30 still shows at 30.9 and is
    // gone at 31.
    const bool shown = frame >= drop.from && frame <= drop.to + 0.999f;
    drop.mesh->set_visible(shown);
    if (!shown)
        return;
    any_shown_ = true;
    const std::size_t last = drop.way.size() - 1;
    // The path starts at the drop's own first frame: from 12, frame 14.25 gives 2.25, a quarter of
    // the way between entries 2 and 3. Past the end it holds the last entry.
    const float k = std::clamp(frame - drop.from, 0.0f, static_cast<float>(last));
    const auto a = static_cast<std::size_t>(k);
    drop.mesh->set_transform(
        mix(drop.way[a], drop.way[std::min(a + 1, last)], k - static_cast<float>(a)));
}

void CrowTears::hide_all() {
    // Lets the loop run only once after drops were shown, although follow() calls this with each
    // pose of other clips.
    if (!std::exchange(any_shown_, false))
        return;
    for (const Drop& drop : drops_)
        drop.mesh->set_visible(false);
}
