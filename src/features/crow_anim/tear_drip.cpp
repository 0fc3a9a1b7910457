/*
 * Runs each tear through three stages: it swells and slides at the eye, falls freely, and becomes
 * a flat mark on the floor that fades. process() decides when a new drop is due, moves the drops,
 * turns landed ones into marks and then ages the marks. The strength only sets whether and how
 * often drops come, so those under way finish after it has gone to zero. Drops and marks are
 * children of this node but placed in the world; entered() removes leftovers before it looks for
 * the eyes.
 */
#include "features/crow_anim/tear_drip.h"

#include <algorithm>
#include <cmath>

#include "platform/base/image.h"
#include "platform/base/numbers.h"
#include "platform/space/camera.h"
#include "platform/space/mesh_shapes.h"
#include "platform/space/space_world.h"

namespace {

// Bluer than water is: the room's light is warm.
const Color WATER{0.72f, 0.88f, 1.0f}, SLATE = Color::hex(0x7F97A6);
constexpr float LEAST = 0.02f;           // weaker is dry
constexpr float GAP_S[] = {3.4f, 1.1f};  // between two drops, at strength 0 and 1
constexpr float FIRST_S = 1.4f;
constexpr float SWELL_S = 0.5f, SLIDE_S = 0.55f, SLIDE_M = 0.026f;
constexpr float GRAVITY = 3.0f;  // slower than the real one, so that the eye can follow
constexpr float OUT_SPEED = 0.085f, DOWN_SPEED = 0.05f;
constexpr float DROP_R = 0.0075f, MARK_R = 0.015f;
constexpr float MARK_S = 3.0f;
constexpr std::size_t MAX_MARKS = 14;

const MeshRef& drop_mesh() {
    static const MeshRef mesh = [] {
        constexpr int RINGS = 18;
        std::vector<Vec2> outline;
        // Below 0 the outline is a half ball of radius 1, above it narrows to a point at 1.7. Both
        // parts have radius 1 at height 0, so they join without a step.
        for (int i = 0; i <= RINGS; ++i) {
            const float y = -1.0f + 2.7f * static_cast<float>(i) / RINGS;
            const float tip = std::max(1.0f - y / 1.7f, 0.0f);
            const float r = y < 0.0f
                                ? std::sqrt(std::max(1.0f - y * y, 0.0f))
                                : std::pow(tip, 1.5f) * (1.0f - 0.15f * std::sin(PI * y / 1.7f));
            outline.push_back({r, y});
        }
        return make_turned(outline, nullptr, 20);
    }();
    return mesh;
}

// All drops share this one material, so a change to it would show on every one of them.
const MaterialRef& drop_material() {
    static const MaterialRef material = [] {
        auto made = std::make_shared<Material>("materials/shaders/toon");
        made->set("lit_color", WATER);
        made->set("shade_color", lerp(WATER, SLATE, 0.35f));
        made->set("band_center", 0.05f);
        made->set("band_soft", 0.22f);
        made->set("shadow_soft", 0.25f);
        made->set("rim_color", WHITE);
        made->set("rim_strength", 0.9f);
        made->set("rim_width", 0.35f);
        made->set("rim_lit", 1.0f);
        made->set("spec_strength", 0.9f);
        made->set("spec_size", 0.16f);
        made->set("key_only", 0.0f);
        return made;
    }();
    return material;
}

// A drop that dries: full at its rim.
const TextureRef& mark_picture() {
    static const TextureRef picture = [] {
        constexpr int SIDE = 64;
        Image image(SIDE, SIDE);
        for (int y = 0; y < SIDE; ++y)
            for (int x = 0; x < SIDE; ++x) {
                const float d = std::hypot(static_cast<float>(x) + 0.5f - SIDE / 2.0f,
                                           static_cast<float>(y) + 0.5f - SIDE / 2.0f) /
                                (SIDE / 2.0f);
                // The middle has an alpha of 0.8, the ring between 0.66 and 0.76 of the radius has
                // 0.95. From 0.95 outward both parts are 0, which keeps the square's corners
                // invisible.
                const float fill = (1.0f - smoothstep(0.55f, 0.95f, d)) * 0.8f;
                const float rim =
                    (smoothstep(0.5f, 0.66f, d) - smoothstep(0.76f, 0.95f, d)) * 0.95f;
                std::uint8_t* pixel = image.at(x, y);
                pixel[0] = static_cast<std::uint8_t>(std::lround(SLATE.r * 255.0f));
                pixel[1] = static_cast<std::uint8_t>(std::lround(SLATE.g * 255.0f));
                pixel[2] = static_cast<std::uint8_t>(std::lround(SLATE.b * 255.0f));
                pixel[3] = static_cast<std::uint8_t>(std::lround(std::max(fill, rim) * 255.0f));
            }
        return std::make_shared<Texture>(std::move(image));
    }();
    return picture;
}

}  // namespace

void TearDrip::entered() {
    // What was in the air when it last left.
    while (!children().empty())
        take(*children().back());
    // The entries belong to the nodes just taken out, so they must go with them.
    drops_.clear();
    marks_.clear();
    crow_ = as<SpaceNode>(parent());
    // Eyes found on an earlier entry are kept; a second search would add them to the lists again.
    if (!crow_ || !eyes_.empty())
        return;
    for (const char* name : {"eye_white_L*", "eye_white_R*"})
        if (auto* eye = crow_->find_below<MeshNode>(name))
            eyes_.emplace_back(eye);
    for (const char* name : {"eye_closed_L", "eye_closed_R"})
        if (auto* eye = crow_->find_below<MeshNode>(name))
            closed_.emplace_back(eye);
}

void TearDrip::set_strength(float value, float seconds) {
    // A fade still running would go on writing to strength_ and undo the new value.
    if (fading_)
        fading_->stop();
    fading_ = nullptr;
    value = std::clamp(value, 0.0f, 1.0f);
    // Only a start from nothing sets the first wait. Going from 0.3 to 0.8 keeps the countdown
    // that is running.
    if (strength_ <= 0.0f && value > 0.0f)
        wait_s_ = FIRST_S;
    if (seconds <= 0.0f)
        strength_ = value;
    else
        (fading_ = tween())->to(seconds, Ease::sine_out, &strength_, value);
}

bool TearDrip::is_crying() const {
    return strength_ > LEAST || !drops_.empty();
}

// The closed lids are meshes of their own, so whether one is shown tells the state of the eyes.
// One closed eye is enough to hold back new tears from both.
bool TearDrip::eyes_closed() const {
    return std::ranges::any_of(
        closed_, [](const Ref<MeshNode>& eye) { return eye && eye->visible_in_tree(); });
}

void TearDrip::process(double dt) {
    if (eyes_.empty() || !eyes_.front() || !crow_)
        return;
    const auto seconds = static_cast<float>(dt);
    const bool forming =
        std::ranges::any_of(drops_, [](const Drop& drop) { return !drop.falling; });
    // The wait only runs while the strength is above LEAST. Once it is over, the tear stays due
    // until no other drop is forming and the eyes are open, and then comes at once.
    if (strength_ > LEAST && (wait_s_ -= seconds) <= 0.0f && !forming && !eyes_closed()) {
        spawn();
        // At strength 0.5 the middle gap is 2.25 s, which chance turns into 1.69 to 2.93 s.
        wait_s_ = lerp(GAP_S[0], GAP_S[1], strength_) * random_.range(0.75f, 1.3f);
    }
    std::erase_if(drops_, [&](Drop& drop) {
        if (!drop.mesh)
            return true;
        drop.age_s += seconds;
        if (!drop.falling) {
            form(drop);
            return false;
        }
        if (!fall(drop, seconds))
            return false;
        // The mark takes its place from the mesh, so this comes before the mesh is let go.
        leave_mark(drop.mesh->global_position());
        drop.mesh->free_later();
        return true;
    });
    dry(seconds);
    // Nothing may be left to fall or dry. Clearing the flag first makes the signal come once for
    // each spell of crying.
    if (spell_ && !is_crying() && marks_.empty()) {
        spell_ = false;
        stopped.emit();
    }
}

// Most often the one that the player sees better.
std::size_t TearDrip::pick_eye() {
    if (eyes_.size() < 2 || !eyes_[1])
        return 0;
    // Without a camera the first eye counts as the nearer one.
    std::size_t nearer = 0;
    if (const Camera* camera = crow_->world() ? crow_->world()->camera() : nullptr) {
        const auto away = [&](std::size_t eye) {
            return (eyes_[eye]->global_bounds().center() - camera->global_position()).length();
        };
        nearer = away(1) < away(0) ? 1 : 0;
    }
    // Two tears in three come from the nearer eye, the rest from the other.
    return random_.chance(0.67f) ? nearer : 1 - nearer;
}

// On the lower rim of its white, toward the cheek, and the way off the face. The white is a disc
// in its own x and y, x toward the crow's left.
TearDrip::Spot TearDrip::eye_spot(std::size_t eye) const {
    const MeshNode& white = *eyes_[eye];
    const Box disc = white.local_bounds();
    const Vec3 half = disc.size() * 0.5f;
    const float outer = white.name().starts_with("eye_white_R") ? -1.0f : 1.0f;
    const Vec3 rim = disc.center() + Vec3{0.40f * outer * half.x, -0.90f * half.y, half.z};
    // Flattened to the horizontal, so a bowed or raised head does not change how far the drop is
    // pushed away from the face.
    const Vec3 out = white.global_transform().basis.z.flat().normalized();
    return {white.to_global(rim) + out * (0.4f * DROP_R), out};
}

float TearDrip::floor() const {
    return crow_->global_position().y + 0.001f;
}

void TearDrip::spawn() {
    auto& mesh = make<MeshNode>("Drop");
    // It no longer moves with its parent; while it forms, form() sets it to the eye anew in each
    // frame.
    mesh.set_top_level(true);
    mesh.set_mesh(drop_mesh());
    mesh.set_material(drop_material());
    mesh.set_casts_shadow(false);
    drops_.push_back({.mesh = &mesh, .eye = pick_eye()});
    form(drops_.back());
    spell_ = true;
}

void TearDrip::form(Drop& drop) const {
    // Asked again at every call, so that a drop still at the eye follows the head.
    const Spot spot = eye_spot(drop.eye);
    // Negative during the swelling, which smoothstep turns into 0: the drop grows for 0.5 s in
    // place and only then slides for 0.55 s.
    const float slide = smoothstep(0.0f, 1.0f, (drop.age_s - SWELL_S) / SLIDE_S);
    // The lower limit keeps the scale above zero at age 0.
    const float size = DROP_R * std::max(smoothstep(0.0f, 1.0f, drop.age_s / SWELL_S), 0.001f);
    drop.mesh->set_transform({Quat{}, spot.at + (spot.out * 0.45f - UP) * (SLIDE_M * slide),
                              Vec3{1.0f, 1.1f + 0.35f * slide, 1.0f} * size});
    // At 1.05 s it lets go. From here on eye_spot() is no longer asked, and fall() starts from the
    // place set just above.
    if (drop.age_s >= SWELL_S + SLIDE_S) {
        drop.falling = true;
        drop.velocity = spot.out * OUT_SPEED - UP * DOWN_SPEED;
    }
}

bool TearDrip::fall(Drop& drop, float dt) {
    drop.velocity.y -= GRAVITY * dt;
    const Vec3 at = drop.mesh->global_position() + drop.velocity * dt;
    // A drop falling at 0.25 m/s is 1.3 times as long; from 0.5 m/s on it stays at 1.6.
    const float stretch = 1.0f + std::clamp(-1.2f * drop.velocity.y, 0.0f, 0.6f);
    // Thinner by the root of the stretch in both other directions, so the volume stays the same.
    const float thin = 1.0f / std::sqrt(stretch);
    drop.mesh->set_transform({Quat{}, at, Vec3{thin, stretch, thin} * DROP_R});
    return at.y <= floor() + DROP_R;
}

void TearDrip::leave_mark(Vec3 at) {
    auto& decal = make<Decal>("Mark", Vec3::all(2.0f * MARK_R));
    decal.set_top_level(true);
    decal.set_picture(mark_picture());
    decal.set_normal_fade(0.4f);
    // Laid at the floor's height rather than the drop's, which may have sunk past it within its
    // last step. The random turn keeps the marks from looking alike.
    decal.set_transform({Quat::axis_angle(UP, random_.range(0.0f, TAU)), {at.x, floor(), at.z}});
    marks_.push_back({.decal = &decal});
    if (marks_.size() > MAX_MARKS) {
        if (marks_.front().decal)
            marks_.front().decal->free_later();
        // Marks are added at the back, so the front one is the oldest.
        marks_.erase(marks_.begin());
    }
}

void TearDrip::dry(float dt) {
    std::erase_if(marks_, [&](Mark& mark) {
        mark.age_s += dt;
        if (!mark.decal)
            return true;
        if (mark.age_s >= MARK_S) {
            mark.decal->free_later();
            return true;
        }
        // Full for the first 0.6 s, then fading until it is gone at 3 s.
        mark.decal->set_color(WHITE.with_alpha(1.0f - smoothstep(0.2f, 1.0f, mark.age_s / MARK_S)));
        // Spreads from 3 to 3.75 cm across within the first quarter of a second.
        const float wide = 2.0f * MARK_R * lerp(1.0f, 1.25f, std::min(mark.age_s / 0.25f, 1.0f));
        mark.decal->set_size({wide, 2.0f * MARK_R, wide});
        return false;
    });
}
