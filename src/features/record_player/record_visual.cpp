/*
 * Moves the parts of the turntable model and tells which of them a ray meets. setup() comes first:
 * it finds the parts by name and keeps the rest positions from which knob, keys and sleeve are
 * later offset. A part that the model lacks stays null, and its moves are skipped. A new style
 * recolours the label at once, while the cover may wait until the sleeve has sunk.
 */
#include "features/record_player/record_visual.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "platform/base/numbers.h"
#include "platform/space/visual.h"

namespace {

constexpr float KNOB_RANGE_M = 0.118f;  // either side of the middle
constexpr float ARM_OUT_DEG = 35.0f, ARM_UP_DEG = 15.0f;
constexpr float SWITCH_DEG = 20.0f;
constexpr float REACH_M = 40.0f;
constexpr float KEY_DIP_M = 0.007f, KEY_PAUSED_M = 0.003f;
constexpr float SLEEVE_DROP_M = 0.16f;
constexpr std::array RECORD_PARTS{"Vinyl", "RecordLabel", "Groove", "Groove_001"};

struct Zone {
    RecordVisual::Part part;
    const char* anchor;
    Vec3 offset, size;
};
constexpr Zone ZONES[]{
    {RecordVisual::Part::VOLUME, "VolumeSlider", {0.0f, 0.012f, 0.0f}, {0.06f, 0.05f, 0.29f}},
    {RecordVisual::Part::PLAY, "PlayKey", {0.0f, 0.012f, 0.0f}, {0.07f, 0.05f, 0.06f}},
    {RecordVisual::Part::NEXT, "NextKey", {0.0f, 0.012f, 0.0f}, {0.07f, 0.05f, 0.06f}},
    {RecordVisual::Part::BODY, "TouchAnchor", {}, {0.4f, 0.3f, 0.36f}},
};

}  // namespace

void RecordVisual::setup(SpaceNode& model, const RecordCatalog& catalog) {
    // Set before the parts are looked up, since anchor() returns null without a model.
    model_ = &model;
    catalog_ = &catalog;
    platter_ = anchor("PlatterPivot");
    arm_yaw_ = anchor("TonearmYaw");
    arm_lift_ = anchor("TonearmLift");
    switch_ = anchor("SwitchPivot");
    if ((knob_ = anchor("VolumeKnob")))
        knob_rest_ = knob_->position();
    if ((sleeve_ = anchor("LidSleeve")))
        sleeve_rest_ = sleeve_->position();

    for (auto [key, name] : {std::pair(&play_key_, "PlayKey"), std::pair(&next_key_, "NextKey")}) {
        if ((key->node = anchor(name)))
            key->top = key->node->position();
    }

    cover_ = Material::plain(WHITE);
    label_ = Material::plain(WHITE);
    // Both meshes share cover_, so one change of picture shows on the sleeve and on the record.
    for (const char* name : {"CoverArt", "LabelArt"}) {
        if (auto* mesh = model.find_below<Visual>(name))
            mesh->set_material(cover_);
    }
    if (auto* mesh = model.find_below<Visual>("RecordLabel"))
        mesh->set_material(label_);
    set_arm_pose({});
    set_switch(false);
}

SpaceNode* RecordVisual::anchor(std::string_view name) const {
    return model_ ? model_->find_below<SpaceNode>(name) : nullptr;
}

// ---- what a finger finds

RecordVisual::Part RecordVisual::part_at(const Ray& ray) const {
    if (!model_)
        return Part::NONE;
    const Vec3 from = model_->to_local(ray.from), to = model_->to_local(ray.at(REACH_M));
    Part found = Part::NONE;
    float nearest = 2.0f;
    for (const Zone& zone : ZONES) {
        const SpaceNode* part = anchor(zone.anchor);
        if (!part)
            continue;
        // The anchor's place is read on each call, so a zone moves with its part. The volume zone
        // hangs on the slot, not on the knob.
        const Vec3 center = model_->to_local(part->global_position()) + zone.offset;
        const auto hit = Box::around(center, zone.size).enter(from, to);
        // The nearest hit wins; at equal distance the earlier zone in ZONES keeps it.
        if (hit && *hit < nearest) {
            nearest = *hit;
            found = zone.part;
        }
    }
    return found;
}

float RecordVisual::volume_at(const Ray& ray) const {
    const SpaceNode* slot = anchor("VolumeSlider");
    if (!slot)
        return -1.0f;
    const Vec3 from = slot->to_local(ray.from), to = slot->to_local(ray.at(1.0f));
    const float fall = from.y - to.y;
    // from.y / fall is how many one-metre steps lead to the slot's plane at y = 0: from 0.5 high,
    // falling 0.25 a step, it is 2. A ray along the plane has no such number, and a negative one
    // puts the plane behind the finger's ray.
    if (std::abs(fall) < 1e-6f || from.y / fall < 0.0f)
        return -1.0f;
    const float z = lerp(from.z, to.z, from.y / fall);
    // The slot's far end at z = -0.118 gives 1, the middle 0.5 and z = 0.118 gives 0. A finger
    // beyond either end stays at that end's value.
    return std::clamp(0.5f - z / (2.0f * KNOB_RANGE_M), 0.0f, 1.0f);
}

// ---- its parts

void RecordVisual::set_volume_knob(float value) {
    // The inverse of volume_at(): 0.75 puts the knob at z = -0.059 from its rest, which reads back
    // as 0.75.
    if (knob_ && std::isfinite(value))
        knob_->set_position(
            knob_rest_ +
            Vec3{0.0f, 0.0f, (1.0f - 2.0f * std::clamp(value, 0.0f, 1.0f)) * KNOB_RANGE_M});
}

void RecordVisual::set_spin_phase(float angle) {
    if (platter_ && std::isfinite(angle))
        platter_->set_yaw(std::remainder(angle, TAU));
}

void RecordVisual::set_arm_pose(ArmPose pose) {
    if (!std::isfinite(pose.swing) || !std::isfinite(pose.lift))
        return;
    arm_ = {std::clamp(pose.swing, 0.0f, 1.0f), std::clamp(pose.lift, 0.0f, 1.0f)};
    if (arm_yaw_)
        arm_yaw_->set_yaw(-radians(ARM_OUT_DEG) * arm_.swing);
    if (arm_lift_)
        arm_lift_->set_rotation({-radians(ARM_UP_DEG) * arm_.lift, 0.0f, 0.0f});
    // The two thresholds lie far apart, so each signal comes once per change: the needle counts as
    // down at the full swing with no lift, and as up again only when the arm is fully lifted.
    // Anything between keeps the last state.
    if (!needle_down_ && arm_.swing >= 0.999f && arm_.lift <= 0.001f) {
        needle_down_ = true;
        arm_down.emit();
    } else if (needle_down_ && arm_.lift >= 0.999f) {
        needle_down_ = false;
        arm_up.emit();
    }
}

void RecordVisual::set_switch(bool on) {
    if (switch_)
        switch_->set_rotation({radians(on ? -SWITCH_DEG : SWITCH_DEG), 0.0f, 0.0f});
}

void RecordVisual::press_key(Part part) {
    // Any part but PLAY moves the next key.
    Key& key = part == Part::PLAY ? play_key_ : next_key_;
    tween()
        ->run(0.06f, Ease::sine_in_out,
              [&key](float t) {
                  key.dip_m = KEY_DIP_M * t;
                  place(key);
              })
        .run(0.16f, Ease::back_out, [&key](float t) {
            key.dip_m = KEY_DIP_M * (1.0f - t);
            place(key);
        });
}

void RecordVisual::set_paused(bool paused) {
    play_key_.rest_m = paused ? KEY_PAUSED_M : 0.0f;
    place(play_key_);
}

void RecordVisual::place(const Key& key) {
    // Pause and press are kept apart and added, so a press on a paused key goes 0.003 + 0.007 =
    // 0.010 m below its top and comes back to 0.003.
    if (key.node)
        key.node->set_position(key.top - UP * (key.rest_m + key.dip_m));
}

void RecordVisual::set_record_size(float size) {
    for (const char* name : RECORD_PARTS) {
        if (SpaceNode* part = anchor(name))
            part->set_scale(size);
    }
}

// ---- its sleeve

bool RecordVisual::set_selected_style(std::string_view id) {
    const int style = catalog_ ? catalog_->find_style(id) : -1;
    if (style < 0)
        return false;
    selected_ = id;
    // The label's colour is set before show_cover(), which borrows it for a style without a
    // picture.
    label_->set_color(catalog_->styles[style].sleeve);
    // The cover changes without a move when there is no sleeve, no earlier style, the same style
    // again, or no tree to run a tween in.
    if (!sleeve_ || shown_.empty() || shown_ == selected_ || !inside_tree())
        show_cover(selected_);
    else
        show_sleeve();
    shown_ = selected_;
    return true;
}

void RecordVisual::show_sleeve() {
    // Two moves at once would both set the sleeve's position.
    if (sleeve_move_)
        sleeve_move_->stop();
    const auto sink = [this](float depth) {
        if (sleeve_)
            sleeve_->set_position(sleeve_rest_ - UP * depth);
    };
    sleeve_move_ = tween();
    // The cover is exchanged at the lowest point. It reads selected_ at that moment instead of
    // keeping a copy of the id.
    sleeve_move_->run(0.22f, Ease::sine_in, [sink](float t) { sink(SLEEVE_DROP_M * t); })
        .call([this] { show_cover(selected_); })
        .run(0.32f, Ease::back_out, [sink](float t) { sink(SLEEVE_DROP_M * (1.0f - t)); });
}

void RecordVisual::show_cover(std::string_view style) {
    TextureRef picture = catalog_->cover_of(style);
    cover_->set_color(picture ? WHITE : label_->color());  // a plain sleeve
    cover_->set("picture", std::move(picture));
}
