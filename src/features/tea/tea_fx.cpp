/*
 * Runs the tea in one cup: it eases fill, stir and steam towards the wanted values, derives the
 * surface height from the shape's volume table, and drives the disc, two wisps of steam and the
 * flowers from it. Calls such as poke and set_pour only store what happened; process later carries
 * it to the materials. A count of quiet seconds governs how much is done: past 3 s the drawn clock
 * moves in steps, and past 20 s a resting cup stops altogether once its steam is gone.
 */
#include "features/tea/tea_fx.h"

#include <cmath>

#include "platform/base/numbers.h"
#include "platform/space/decal.h"
#include "platform/space/mesh_shapes.h"
#include "platform/space/model_node.h"

namespace {

constexpr Vec2 WALL[]{
    {0.0f, 0.0207f}, {0.037f, 0.0252f}, {0.0466f, 0.0414f}, {0.0488f, 0.057f}, {0.0474f, 0.0696f}};
constexpr float BELOW_FULL_M = 0.0015f;  // where the disc lies in the model
constexpr float DISC_M = 0.0477f;        // its radius there

// Per second.
constexpr float STIR_EASE = 1.2f, STEAM_EASE = 2.5f, FILL_EASE = 1.5f, SCATTER_DECAY = 0.9f;
constexpr float POUR_FADE = 4.0f;

constexpr float RING_S = 3.0f;
constexpr float CALM_STEP_S = 0.1f;  // between two pictures of a cup that nobody touches
constexpr float RESTS_AFTER_S = 20.0f;

SpaceNode* part(SpaceNode& cup, const char* name) {
    auto* found = cup.find_below<SpaceNode>(name);
    // A missing node is made on the spot, so the pointer is never null.
    return found ? found : &cup.make<SpaceNode>(name);
}

MeshNode* disc_of(SpaceNode& cup) {
    auto* found = cup.find_below<MeshNode>("Tea");
    return found ? found : &cup.make<MeshNode>("Tea");  // a cup without a model holds unseen tea
}

float rest_height(const MeshNode& disc) {
    return disc.position().y > 0.0f ? disc.position().y : 0.0654f;
}

}  // namespace

// Members start in the order of the class: shape_ needs disc_height_, and that needs disc_. A disc
// resting at 0.0654 gives a full height of 0.0669, 1.5 mm above it.
TeaFx::TeaFx(SpaceNode& cup)
    : SpaceNode("TeaFx"),
      cup_(cup),
      anchor_(part(cup, "SteamAnchor")),
      disc_(disc_of(cup)),
      disc_height_(rest_height(*disc_)),
      disc_radius_(disc_->mesh() ? disc_->mesh()->bounds().size().x / 2 : DISC_M),
      shape_(WALL, disc_height_ + BELOW_FULL_M),
      tea_(std::make_shared<Material>("materials/features/tea/tea_surface")),
      flowers_(cup) {
    tea_->set("radius", disc_radius_);
    disc_->set_material(tea_);
    disc_->set_casts_shadow(false);
    disc_->set_visible(false);
    // Blossoms that the model brings are there for whoever shows it without tea.
    for (Node* blossom : cup.find_all_below("Flower*"))
        blossom->set_visible(false);
    for (std::size_t i = 0; i < wisps_.size(); ++i) {
        const float side = i == 0 ? 1.0f : -1.0f;
        wisps_[i].look = std::make_shared<Material>("materials/features/tea/steam");
        wisps_[i].look->set("phase", i == 0 ? 0.0f : 2.3f);
        auto& quad = anchor_->make<MeshNode>("Steam" + std::to_string(i));
        quad.set_mesh(make_quad({1.0f, 1.0f}));
        quad.set_material(wisps_[i].look);
        quad.set_position({0.006f * side, 0.0f, -0.004f * side});
        quad.set_bounds(Box::around({0.0f, 0.07f, 0.0f}, {0.1f, 0.15f, 0.1f}));
        quad.set_casts_shadow(false);
        quad.set_visible(false);
        wisps_[i].quad = &quad;
    }
}

void TeaFx::ready() {
    // Starts at the wanted level, so a cup filled beforehand does not fill up before the viewer's
    // eyes.
    shown_fill_ = fill;
    shown_steam_ = steams ? steam * smoothstep(0.0f, 0.25f, fill) : 0.0f;
}

// ---- what others ask and do

float TeaFx::surface_y() const {
    return cup_.to_global({0.0f, surface_height(), 0.0f}).y;
}

float TeaFx::surface_radius() const {
    return shape_.radius_at(surface_height()) * cup_.global_transform().basis.x.length();
}

float TeaFx::capacity() const {
    const float size = cup_.global_transform().basis.x.length();
    // A volume grows with the cube of the scale, which is read from the x axis for all three:
    // twice the size holds eight times as much.
    return shape_.volume() * size * size * size;
}

void TeaFx::add_flower(std::string_view kind, Vec2 spot) {
    const TeaFlowerKind* found = TeaFlowerKind::find(kind);
    if (!found)
        return;
    if (flowers_.empty())
        tint(kind);
    flowers_.add(*found, spot, flower_style, flowers_fall ? FLOWER_FALLS_S : 0.0f);
    calm_s_ = 0.0f;
    flower_added.emit();
}

void TeaFx::set_flowers(std::string_view kind, int count) {
    constexpr Vec2 SPOTS[]{{0.012f, -0.01f}, {-0.016f, 0.013f}, {0.019f, 0.018f}};
    const TeaFlowerKind* found = TeaFlowerKind::find(kind);
    // Emptied first, so the first flower added tints the tea again. Beyond three the spots repeat,
    // and push_apart then separates those that share one.
    flowers_.clear();
    if (count < 0)
        count = found && found->cluster > 1 ? 1 : 3;
    for (int i = 0; i < count; ++i)
        add_flower(kind, SPOTS[i % 3]);
}

void TeaFx::tint(std::string_view kind) {
    if (const TeaFlowerKind* found = TeaFlowerKind::find(kind))
        tea_->set("tea_color", found->tint);
}

void TeaFx::poke(Vec3 point, float strength) {
    const Vec3 on_disc = disc_->to_local(point);
    // A ring buffer of 8 pokes, where the ninth replaces the oldest. The stamp is now_s_, not the
    // stepped clock that is drawn.
    rings_[next_ring_] = {on_disc.x, on_disc.z, now_s_, std::clamp(strength, 0.0f, 1.0f)};
    next_ring_ = (next_ring_ + 1) % rings_.size();
    flowers_.push(cup_.to_local(point).xz(), strength);
    calm_s_ = 0.0f;
}

void TeaFx::set_pour(Vec3 point, float strength) {
    if (strength <= 0.0f)
        return;  // what has landed fades by itself
    const Vec3 on_disc = disc_->to_local(point);
    pour_ = {on_disc.x, on_disc.z, std::min(strength, 1.0f), 0.0f};
}

bool TeaFx::calm() const {
    return calm_s_ > RING_S;
}

// ---- every frame

void TeaFx::process(double dt) {
    if (!visible_in_tree())
        return;
    const auto seconds = static_cast<float>(dt);
    const bool busy = stir > 0.01f || shown_stir_ > 0.01f || pour_.z > 0.0f ||
                      shown_fill_ != fill || steam > 0.9f || flowers_.drifting();
    calm_s_ = busy ? 0.0f : calm_s_ + seconds;
    // The quiet time is renewed before this test, so a poke, a stir or a new fill wakes the cup.
    // Steam has to be gone first: steam_up lowers it to 0 after the same 20 s.
    if (rests && calm_s_ > RESTS_AFTER_S && shown_steam_ == 0.0f)
        return;

    now_s_ += seconds;
    // Held to tenths while calm: 12.37 is drawn as 12.3. The max keeps the clock from going back
    // when calm begins, so a picture of 12.37 stays until 12.4.
    seen_s_ = calm() ? std::max(seen_s_, std::floor(now_s_ / CALM_STEP_S) * CALM_STEP_S) : now_s_;
    shown_stir_ = move_toward(shown_stir_, stir, STIR_EASE * seconds);
    shown_fill_ = move_toward(shown_fill_, fill, FILL_EASE * seconds);
    spin_ += shown_stir_ * seconds * 2.0f;
    const float wet = smoothstep(0.0f, 0.25f, shown_fill_);
    steam_up(wet, seconds);

    const float height = surface_height();
    show(height);
    flowers_.float_on(
        {.cup = shape_, .height = height, .wet = wet, .stir = shown_stir_, .now_s = seen_s_},
        seconds);
    // Fades after show, so the strength is drawn before it weakens; without a new set_pour a full
    // stream is gone in 0.25 s.
    pour_.z = std::max(pour_.z - POUR_FADE * seconds, 0.0f);
}

// Steam that dies down breaks up before it fades.
void TeaFx::steam_up(float wet, float dt) {
    const bool rising = steams && !(rests && calm_s_ > RESTS_AFTER_S);
    const float before = shown_steam_;
    shown_steam_ = move_toward(shown_steam_, rising ? steam * wet : 0.0f, STEAM_EASE * dt);
    // Only falling steam adds to it: a drop of 0.1 adds 0.22, while the last term lets it die
    // away.
    scatter_ += std::max(before - shown_steam_, 0.0f) * 2.2f - SCATTER_DECAY * dt * scatter_;
    scatter_ = std::clamp(scatter_, 0.0f, 1.0f);
    for (const Wisp& wisp : wisps_) {
        wisp.quad->set_visible(shown_steam_ > 0.01f);
        wisp.look->set("strength", shown_steam_);
        wisp.look->set("scatter", scatter_ > 0.01f ? scatter_ : 0.0f);
        wisp.look->set("now", seen_s_);
    }
}

void TeaFx::show(float height) {
    const float scale = std::max(shape_.radius_at(height) / disc_radius_, 0.05f);
    disc_->set_visible(shown_fill_ > 0.01f);
    // At the full height this is the disc's resting place again: 0.0669 - 0.0015 = 0.0654. Scale
    // and anchor follow from the height alone, so they are set along with it.
    const Vec3 place{disc_->position().x, height - BELOW_FULL_M, disc_->position().z};
    if (disc_->position() != place) {
        disc_->set_position(place);
        disc_->set_scale({scale, 1.0f, scale});
        anchor_->set_position({0.0f, height + 0.004f, 0.0f});
    }
    if (!disc_->visible())
        return;
    tea_->set("stir", shown_stir_);
    tea_->set("spin", spin_);
    tea_->set("now", seen_s_);
    tea_->set("drops", rings_);
    tea_->set("flowers", flowers_.on_disc(height, scale));
    tea_->set("pour", pour_.z > 0.0f ? pour_ : Vec4{});
}

std::unique_ptr<SpaceNode> make_tea_cup(TeaCup whose) {
    auto cup = std::make_unique<SpaceNode>(whose == TeaCup::CROW ? "CupCrow" : "CupMine");
    auto& model =
        cup->add(make_model(whose == TeaCup::CROW ? "assets/generated/props/crow_flower_tea_01"
                                                  : "assets/generated/props/flower_tea_01"));
    model.set_name("Model");
    keep_bare(model);  // the soft dark under the crow is meant for the ground
    // TeaFx looks for its parts in the model and keeps a reference to it, so the model must be in
    // place first and live as long.
    cup->add(std::make_unique<TeaFx>(model));
    return cup;
}
