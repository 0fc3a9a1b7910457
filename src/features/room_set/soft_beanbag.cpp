/*
 * Moves a beanbag's cloth by springs and its mesh by keyed shapes. The calls from outside mostly
 * set targets or speeds and switch processing on. process() then advances the running track and
 * the springs, show() hands their state to the cloth material, and processing goes off again once
 * all is settled. setup() has to find the bag's mesh first. Sounds are told to a group in the
 * tree.
 */
#include "features/room_set/soft_beanbag.h"

#include <algorithm>
#include <cmath>

#include "platform/base/frame_step.h"
#include "platform/base/numbers.h"
#include "platform/tree/scene_tree.h"

namespace {

constexpr float DENT_M = 0.0296f, REST_M = 0.02775f;  // at full strength
constexpr float DRAG_MAX_M = 0.02035f;

struct Moment {
    float at_s, sit, squash, push;
};
// The keys must be in order of time, because follow_track() takes the first one that is still
// ahead.
struct Track {
    const char* action;
    std::vector<Moment> keys;
};
// beanbag_settle ends with sit 1 and squash 0.2, which is where the other two begin, so they can
// follow it without a jump.
const Track TRACKS[] = {
    {"beanbag_settle",
     {{0.0f, 0, 0, 0},
      {0.08f, 0.15f, 0.25f, 0},
      {0.42f, 0.9f, 0.95f, 0},
      {0.63f, 0.7f, 0.15f, 0},
      {0.83f, 0.95f, 0.45f, 0},
      {1.08f, 1, 0.22f, 0},
      {1.67f, 1, 0.2f, 0}}},
    {"beanbag_page",
     {{0.0f, 1, 0.2f, 0},
      {0.5f, 0.55f, 0.05f, 0.25f},
      {1.4f, 1, 0.55f, 0},
      {1.62f, 0.95f, 0.12f, 0},
      {1.85f, 1, 0.2f, 0}}},
    {"beanbag_rise",
     {{0.0f, 1, 0.2f, 0}, {0.3f, 1, 0.5f, 0.2f}, {0.54f, 0.85f, 0, 0}, {3.5f, 0.12f, 0, 0}}},
};

}  // namespace

void SoftBeanbag::setup(SpaceNode& piece) {
    join_group(GROUP);
    for (Node* node : piece.find_all_below("Bag*"))
        if (auto* mesh = as<MeshNode>(node); mesh && mesh->mesh())
            bag_ = mesh;
    if (!bag_)
        return;
    // A copy of its own, so that the parameters set here do not show on other meshes with the same
    // material.
    cloth_ = bag_->active_material(0)->copy();
    cloth_->set_program("features/room_set/beanbag_fabric");
    set_colour(cloth_->color());
    bag_->set_surface_material(0, cloth_);
    show();
    set_processing(false);
}

void SoftBeanbag::set_colour(Color colour) {
    if (!cloth_)
        return;
    cloth_->set("lit_color", colour);
    // Blue and green lose more than red, which makes the shade warmer: (1, 0.5, 0.5) becomes (0.8,
    // 0.37, 0.35).
    cloth_->set("shade_color", Color{colour.r * 0.8f, colour.g * 0.74f, colour.b * 0.7f, 1.0f});
}

Color SoftBeanbag::colour() const {
    return cloth_ ? cloth_->parameters().color("lit_color") : WHITE;
}

void SoftBeanbag::play(const std::string& action) {
    for (int i = 0; i < static_cast<int>(std::size(TRACKS)); ++i)
        if (action == TRACKS[i].action) {
            // An action that is already running starts over from its first key.
            track_ = i;
            track_s_ = 0.0f;
            set_processing(true);
        }
}

void SoftBeanbag::tell(const std::function<void(BeanbagSounds&)>& call) const {
    if (tree())
        tree()->tell<BeanbagSounds>("beanbag_audio", call);
}

void SoftBeanbag::rest_at(Vec3 point, float weight) {
    if (!bag_)
        return;
    // Kept in the bag's own space, so the hollow goes along when the bag is moved.
    rest_at_ = bag_->to_local(point);
    rest_.to = std::clamp(weight, 0.0f, 1.0f) * REST_M;
    set_processing(true);
}

void SoftBeanbag::rest_release() {
    // The point is left as it is, so the hollow rises where the crow sat.
    rest_.to = 0.0f;
    set_processing(true);
}

void SoftBeanbag::press_at(Vec3 point, float strength) {
    if (!bag_)
        return;
    strength = std::clamp(strength, 0.0f, 1.0f);
    const Vec3 at = bag_->to_local(point);
    // The first call starts a press; each further one until release() counts as a movement of it
    // and drags the cloth along.
    if (std::exchange(pressing_, true)) {
        // The time since the last call has a floor of 16 ms, or two calls within one frame would
        // give a huge speed. A move of 0.01 m in 0.02 s is 0.5 m/s and pulls by 0.0175 m, just
        // under the limit.
        const Vec3 speed = (at - press_at_) / std::max(pressed_s_, 0.016f);
        Vec3 pull = speed * 0.035f;
        if (pull.length() > DRAG_MAX_M)
            pull = pull.normalized() * DRAG_MAX_M;
        drag_to_ = lerp(drag_to_, pull, 0.35f);
        const float quick = std::min(speed.length() / 0.6f, 1.0f);
        tell([&](BeanbagSounds& sounds) { sounds.on_squeeze(strength, quick); });
    } else {
        tell([&](BeanbagSounds& sounds) { sounds.on_press(strength); });
    }
    pressed_s_ = 0.0f;
    press_at_ = at;
    dent_.to = strength * DENT_M;
    set_processing(true);
}

void SoftBeanbag::release() {
    if (pressing_ || squash_.to > 0.0f) {
        // The sound follows how deep the bag really is at this moment, not how deep it was meant
        // to go. It has to be read before the targets are cleared.
        const float from = std::clamp(std::max(dent_.x / DENT_M, squash_.x), 0.0f, 1.0f);
        tell([&](BeanbagSounds& sounds) { sounds.on_release(from); });
    }
    pressing_ = false;
    dent_.to = squash_.to = 0.0f;
    drag_to_ = {};
    set_processing(true);
}

void SoftBeanbag::poke(Vec3 direction, float strength) {
    if (!bag_)
        return;
    strength = std::clamp(strength, 0.0f, 1.0f);
    const Vec3 way = (bag_->global_transform().basis.inverse() * direction).flat().normalized();
    // Adds to the speed, so quick pokes build on each other; the bag itself starts to move in
    // process().
    sway_speed_ += way * (strength * 0.5f);
    tell([&](BeanbagSounds& sounds) {
        sounds.on_push(strength);
        sounds.on_rustle(strength * 0.7f);
    });
    set_processing(true);
}

void SoftBeanbag::squeeze(float amount, Vec3 axis) {
    if (bag_ && axis.length() > 0.001f) {
        const Vec3 own = bag_->global_transform().basis.inverse() * axis;
        // A call without an axis keeps the last one while a squeeze is on, and clears it when
        // there is none.
        squeeze_axis_ = Vec2{own.x, own.z}.normalized();
    } else if (squash_.to <= 0.0f) {
        squeeze_axis_ = {};
    }
    amount = std::clamp(amount, 0.0f, 1.0f);
    // Measured against the previous target, so it must come before that is replaced. A change of
    // 0.125 or more counts as fully quick.
    const float quick = std::min(std::abs(amount - squash_.to) * 8.0f, 1.0f);
    tell([&](BeanbagSounds& sounds) { sounds.on_squeeze(amount, quick); });
    squash_.to = amount;
    set_processing(true);
}

void SoftBeanbag::follow_track(float dt) {
    if (track_ < 0)
        return;
    track_s_ += dt;
    const std::vector<Moment>& keys = TRACKS[track_].keys;
    const auto after =
        std::ranges::find_if(keys, [&](const Moment& key) { return key.at_s > track_s_; });
    const Moment& b = after == keys.end() ? keys.back() : *after;
    // Before the first key and after the last one both ends are the same key, which holds its
    // pose. In beanbag_settle 0.25 s lies halfway between the keys at 0.08 and 0.42, so sit is
    // 0.525 and squash 0.6.
    const Moment& a = after == keys.end() || after == keys.begin() ? b : *std::prev(after);
    const float t = b.at_s > a.at_s ? smoothstep(a.at_s, b.at_s, track_s_) : 1.0f;
    bag_->set_shape("Sit", lerp(a.sit, b.sit, t));
    bag_->set_shape("Squash", lerp(a.squash, b.squash, t));
    bag_->set_shape("Push", lerp(a.push, b.push, t));
    if (after == keys.end())
        track_ = -1;
}

void SoftBeanbag::process(double frame_s) {
    if (!bag_) {
        set_processing(false);
        return;
    }
    const float dt = frame_step(frame_s, 0.05f);
    pressed_s_ += dt;
    follow_track(dt);
    // Going in is stiffer than coming back. The damping is weak both ways, so the cloth swings a
    // little past its target.
    dent_.to > dent_.x ? dent_.step(90, 9, dt) : dent_.step(30, 5, dt);
    squash_.to > squash_.x ? squash_.step(70, 7, dt) : squash_.step(20, 3.6f, dt);
    // On the way up 8 is twice the root of 16, the critical damping: the hollow closes without
    // swinging over.
    rest_.step(rest_.to > rest_.x ? 60 : 16, 8, dt);
    // Under a finger that holds still the pull dies away, to about 5 percent after half a second.
    drag_to_ = pressing_ ? drag_to_ * std::exp(-6.0f * dt) : Vec3{};
    drag_speed_ += ((drag_to_ - drag_) * 120.0f - drag_speed_ * 14.0f) * dt;
    drag_ += drag_speed_ * dt;
    sway_speed_ += (sway_ * -60.0f - sway_speed_ * 3.5f) * dt;
    sway_ += sway_speed_ * dt;
    show();
    if (settled())
        set_processing(false);
}

bool SoftBeanbag::settled() const {
    // Position and speed both have to be small, since a swinging bag passes through its middle at
    // full speed.
    return track_ < 0 && rest_.still(0.0005f) && dent_.still(0.0005f) && squash_.still(0.002f) &&
           sway_.length() <= 0.0005f && sway_speed_.length() <= 0.001f &&
           drag_.length() <= 0.0002f && drag_speed_.length() <= 0.001f;
}

// A resting crow damps everything else.
void SoftBeanbag::show() {
    // The larger of the present and the wanted depth counts, so the damping sets in as soon as the
    // crow sits down and fades only as the hollow rises. At full weight 0.15 of the movement is
    // left.
    const float calm = 1.0f - 0.85f * std::clamp(std::max(rest_.x, rest_.to) / REST_M, 0.0f, 1.0f);
    cloth_->set("press_point", press_at_);
    // The cloth may bulge outward on the rebound, but by no more than 30 percent of the full dent.
    cloth_->set("press_depth", std::max(-0.3f * DENT_M, dent_.x));
    cloth_->set("squeeze", squash_.x > 0.0f ? squash_.x * calm : squash_.x);
    cloth_->set("squeeze_axis", squeeze_axis_);
    cloth_->set("drag", drag_ * lerp(0.5f, 1.0f, calm));
    cloth_->set("swell", std::max(0.0f, dent_.x) * 0.18f);
    cloth_->set("rest_point", rest_at_);
    cloth_->set("rest_depth", std::max(0.0f, rest_.x));
    cloth_->set("wobble",
                Vec3{sway_.x, -std::abs(sway_.x + sway_.z) * 0.3f, sway_.z} * (0.12f * calm));
}
