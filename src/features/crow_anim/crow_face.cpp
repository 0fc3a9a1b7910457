/*
 * Picks which eye meshes of the crow are visible and drives the blink value of the eyelids.
 * setup() sorts the meshes into named groups; update() then moves the lids, counts the timers down
 * and lets apply() settle the face. A forced expression goes before the clip's. Most changes of
 * face wait for a blink to cover them, so the timer of the change has to be counted before apply()
 * looks at it.
 */
#include "features/crow_anim/crow_face.h"

#include <algorithm>

#include "features/crow_anim/crow_eye_shape_modifier.h"
#include "platform/base/color.h"
#include "platform/base/numbers.h"
#include "platform/space/visual.h"

namespace {

// A quick blink is closed from 0.07 to 0.11 s, and 0.09 falls in between.
constexpr float SWAP_S = 0.09f;  // until the lids hide the eyes
// A quick blink lasts 0.22 s, which leaves the eyes open for 0.06 s before the second.
constexpr float SECOND_BLINK_S = 0.28f;
constexpr float COMFY_TURN_DEG = 200.0f;
const Color BLUSH{1.0f, 0.57f, 0.47f};

struct Part {
    std::string_view prefix, group;
};
constexpr std::array PARTS{
    Part{"eye_white_", "open"},  Part{"eye_black_", "open"},  Part{"eye_closed_", "shut"},
    Part{"eye_smile_", "smile"}, Part{"eye_comfy_", "comfy"}, Part{"eye_blush_", "blush"},
    Part{"eye_water_", "water"}, Part{"eye_star_", "star"},
};

}  // namespace

void CrowFace::setup(Node& model, CrowEyeShapeModifier* lids) {
    lids_ = lids;
    for (const auto& [prefix, name] : PARTS)
        for (Node* node : model.find_all_below(std::string(prefix) + "*"))
            if (auto* mesh = as<MeshNode>(node)) {
                mesh->set_casts_shadow(false);  // it lies within the head's
                group(name).emplace_back(mesh);
            }

    const MaterialRef blush = Material::plain(BLUSH, {.unshaded = true});
    for (const Ref<MeshNode>& mesh : group("blush"))
        mesh->set_material(blush);
    next_blink_s_ = random_.range(blink_interval.from_s, blink_interval.to_s);
}

CrowFace::Group& CrowFace::group(std::string_view name) {
    // An unknown name makes an empty group, so a model without some part simply shows nothing for
    // it.
    return groups_[std::string(name)];
}

void CrowFace::show(std::string_view name, bool on) {
    for (const Ref<MeshNode>& mesh : group(name))
        if (mesh)
            mesh->set_visible(on);
}

void CrowFace::update(float dt, const ClipFace& clip) {
    move_lids(dt);
    if (swap_left_s_ > 0.0f)
        swap_left_s_ = std::max(swap_left_s_ - dt, 0.0f);

    const std::string_view wanted = forced_.empty() ? clip.expression : forced_;
    // The wait runs down only while open eyes are wanted; under any other face it stands still.
    if (blinks_by_itself && wanted == "open" && (next_blink_s_ -= dt) <= 0.0f) {
        blink();
        next_blink_s_ = random_.range(blink_interval.from_s, blink_interval.to_s);
    }
    apply(clip);
    if (second_blink_s_ > 0.0f && (second_blink_s_ -= dt) <= 0.0f)
        blink();
}

void CrowFace::apply(const ClipFace& clip) {
    const std::string_view wanted = forced_.empty() ? clip.expression : forced_;
    if (wanted == shown_) {
        // Exactly 0 means the change is due or done; it goes back to -1 here, so that the next
        // change can start a blink of its own.
        if (swap_left_s_ == 0.0f)
            swap_left_s_ = -1.0f;
    } else if (!shown_.empty() && wanted != "shut" && shown_ != "shut") {
        // From open to smile: the first call starts the blink and sets 0.09, later updates count
        // down to 0, and only then is the smile shown.
        if (swap_left_s_ < 0.0f) {
            blink();
            swap_left_s_ = SWAP_S;
        }
        if (swap_left_s_ == 0.0f)
            shown_ = wanted;
    } else {
        // The first face, and any change to or from shut, needs no blink to hide it.
        shown_ = wanted;
    }

    // Turned once, when first shown.
    if (shown_ == "comfy" && !comfy_turned_) {
        turn("comfy", COMFY_TURN_DEG);
        comfy_turned_ = true;
    }
    const bool open = shown_ == "open";
    show("open", open);
    for (const char* face : {"shut", "smile", "comfy"})
        show(face, shown_ == face);
    for (const char* shine : {"water", "star"})
        show(shine, open && shine_ == shine);
    show("blush", blush_.value_or(clip.blush || shown_ == "comfy"));
}

void CrowFace::turn_smiles(float degrees) {
    turn("smile", degrees);
}

// About the thin axis of the stroke, through a point between its middle and that of its eye.
void CrowFace::turn(const std::string& name, float degrees) {
    std::vector<Arc>& arcs = arcs_[name];
    if (arcs.empty())
        for (const Ref<MeshNode>& mesh : group(name)) {
            if (!mesh)
                continue;
            const Box box = mesh->local_bounds();
            const Vec3 size = box.size();
            // The shortest side of the box is the axis; on a tie between y and z it is y.
            const int thin = size.x < std::min(size.y, size.z) ? 0 : size.y <= size.z ? 1 : 2;
            const bool right = mesh->name().find("_R") != std::string::npos;
            Arc& arc = arcs.emplace_back(
                Arc{mesh, mesh->transform(), box.center(), {}, right ? -1.0f : 1.0f});
            arc.axis[thin] = 1.0f;
            for (const Ref<MeshNode>& eye : group("open"))
                if (eye && eye->name().starts_with(right ? "eye_white_R" : "eye_white_L")) {
                    const Vec3 middle =
                        mesh->to_local(eye->to_global(eye->local_bounds().center()));
                    arc.pivot = (arc.pivot + middle) * 0.5f;
                }
        }
    for (const Arc& arc : arcs) {
        if (!arc.mesh)
            continue;
        const Quat turned = Quat::axis_angle(arc.axis, radians(degrees) * arc.side);
        // The offset holds the pivot in place, since turned * pivot cancels out. Starting from the
        // rest transform, repeated turns replace each other and do not add up.
        arc.mesh->set_transform(arc.rest * Transform{turned, arc.pivot - turned * arc.pivot});
    }
}

void CrowFace::blink(bool slow) {
    blinking_ = slow ? Lids{0.16f, 0.1f, 0.22f} : Lids{};
    blink_s_ = 0.0f;
}

void CrowFace::blink_double() {
    blink();
    second_blink_s_ = SECOND_BLINK_S;
}

void CrowFace::move_lids(float dt) {
    if (blink_s_ < 0.0f || !lids_)
        return;
    blink_s_ += dt;
    const auto& [close, hold, open] = blinking_;
    const float opening = blink_s_ - close - hold;
    // A quick blink is at 0.5 after 0.035 s, at 1 from 0.07 to 0.11, at 0.5 again after 0.165 and
    // back at 0 after 0.22.
    lids_->blink =
        opening <= 0.0f ? std::min(blink_s_ / close, 1.0f) : std::max(1.0f - opening / open, 0.0f);
    if (opening >= open)
        blink_s_ = -1.0f;
}
