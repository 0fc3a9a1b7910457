/*
 * Plays the earth's short answer to a harvest. The pulled signal of HarvestPop leads to pop, which
 * adds crumbs, dust and a hole; its finished signal leads to smooth, which starts the closing.
 * process then ages them frame by frame: crumbs and dust are simulated here and written afresh
 * into one batch each, while a hole is a node whose material is animated. All holes share one
 * closing clock, and clear_holes ends it.
 */
#include "features/garden/harvest_fx.h"

#include <algorithm>
#include <cmath>

#include "features/garden/harvest_pop.h"
#include "features/garden/peanut_planter.h"
#include "features/household/household.h"
#include "platform/base/numbers.h"
#include "platform/space/mesh_shapes.h"
#include "platform/space/visual.h"

namespace {

constexpr Vec3 SOIL[]{
    {0.58f, 0.37f, 0.2f}, {0.66f, 0.44f, 0.24f}, {0.5f, 0.31f, 0.17f}, {0.74f, 0.52f, 0.3f}};
constexpr Vec3 DUST{0.72f, 0.6f, 0.46f};
constexpr float HOLE_M = 0.021f;  // radius
constexpr float OPEN_S = 0.18f, CLOSE_S = 0.5f, TIMEOUT_S = 8.0f;
constexpr float GRAVITY = 2.6f;  // slow, so that one sees it

}  // namespace

void HarvestFX::bind(Household& gameplay) {
    gameplay_ = &gameplay;
    // pulled hands over world positions, and they are used below as local ones; without top level
    // a moved parent would shift the effects away from the plant.
    set_top_level(true);
    const auto batch = [this](const char* name, const MeshRef& mesh) {
        auto& made = make<BatchNode>(name);
        made.set_mesh(mesh);
        return &made;
    };
    // Both meshes measure 1 by 1, so the scale written for a copy is its size in metres.
    crumb_batch_ =
        batch("Crumbs",
              make_box(Vec3::all(1.0f), std::make_shared<Material>("features/harvest_fx/crumb")));
    dust_batch_ = batch(
        "Dust", make_quad({1.0f, 1.0f}, std::make_shared<Material>("features/harvest_fx/dust")));
    dust_batch_->set_casts_shadow(false);
    glow_ = &make<PointLight>("Glow");
    glow_->color = Color{1.0f, 0.82f, 0.55f};
    glow_->energy = 0.0f;
    glow_->set_visible(false);
    // Looked up once: HarvestPop has to be below modules before bind runs, or neither signal is
    // connected.
    if (auto* harvest = gameplay.modules->first_below<HarvestPop>()) {
        harvest->pulled.connect(this, &HarvestFX::pop);
        harvest->finished.connect(this, &HarvestFX::smooth);
    }
}

float HarvestFX::soil_height(float otherwise) const {
    const auto* soil =
        gameplay_->planter ? gameplay_->planter->find_below<MeshNode>("Common_Soil") : nullptr;
    return soil ? soil->global_bounds().max.y : otherwise;
}

Vec3 HarvestFX::any_way() {
    const float angle = random_.range(0.0f, TAU);
    return {std::cos(angle), 0.0f, std::sin(angle)};
}

void HarvestFX::pop(Vec3 at) {
    const bool calm = gameplay_->reduce_motion();
    const Vec3 root{at.x, soil_height(at.y), at.z};
    for (int left = calm ? 3 : random_.whole(6, 10); left > 0; --left) {
        if (crumbs_.size() == MAX_CRUMBS)
            crumbs_.erase(crumbs_.begin());
        const Vec3 way = any_way();
        const auto side = [this] { return random_.range(0.003f, 0.006f); };
        crumbs_.push_back(
            {.at = root + way * random_.range(0.004f, 0.014f) + UP * random_.range(0.03f, 0.075f),
             .speed = way * random_.range(0.04f, 0.12f) + UP * random_.range(-0.02f, 0.18f),
             .size = {side(), random_.range(0.0025f, 0.0045f), side()},
             .turn = Quat::axis_angle(any_way(), random_.range(0.0f, TAU)),
             .axis = any_way(),
             .spin = random_.range(-9.0f, 9.0f),
             .color = random_.pick(SOIL),
             .life = random_.range(1.1f, 1.6f),
             .floor = root.y});
    }
    // Holes that are closing already are removed before a new one joins. Left in the list they
    // would stay half shut, because keep_holes opens only holes younger than OPEN_S.
    if (closing_s_ >= 0.0f)
        clear_holes();
    for (int puff = 0; puff < 3 && !calm; ++puff) {
        if (dust_.size() == MAX_DUST)
            dust_.erase(dust_.begin());
        const Vec3 way = any_way();
        dust_.push_back(
            {.at = root + way * 0.01f + UP * 0.006f,
             .speed = way * random_.range(0.03f, 0.07f) + UP * random_.range(0.02f, 0.05f),
             .life = random_.range(0.5f, 0.75f),
             .size = random_.range(0.016f, 0.026f)});
    }
    auto& square = make<MeshNode>("Hole");
    // Made anew for each hole, as open is set on the material: a shared one would move all holes
    // in step.
    const MaterialRef look = std::make_shared<Material>("features/harvest_fx/hole");
    look->set("open", 0.0f);
    square.set_mesh(make_quad(Vec2{1.0f, 1.0f} * (2.6f * HOLE_M), look));
    square.set_casts_shadow(false);
    // The tilt about X acts first and lays the square flat, then the turn about UP varies it. The
    // 1.5 mm keep it clear of the soil's surface.
    square.set_transform({Quat::axis_angle(UP, random_.range(0.0f, TAU)) *
                              Quat::axis_angle({1.0f, 0.0f, 0.0f}, -PI / 2),
                          root + UP * 0.0015f});
    holes_.push_back({&square});
    since_pull_s_ = 0.0f;
    closing_s_ = -1.0f;
}

void HarvestFX::smooth() {
    // A second call, such as the finished signal after the timeout has begun the closing, must not
    // start the clock again.
    if (holes_.empty() || closing_s_ >= 0.0f)
        return;
    closing_s_ = 0.0f;
    Vec3 middle;
    for (const Hole& hole : holes_)
        middle += hole.square->position() / static_cast<float>(holes_.size());
    glow_->set_position(middle + UP * 0.08f);
    glow_->range = 0.25f + 0.03f * static_cast<float>(holes_.size());
    glow_->set_visible(true);
}

void HarvestFX::clear_holes() {
    for (const Hole& hole : holes_)
        hole.square->free_later();
    holes_.clear();
    closing_s_ = -1.0f;
    glow_->set_visible(false);
}

void HarvestFX::process(double frame_s) {
    const auto dt = static_cast<float>(frame_s);
    if (!crumbs_.empty())
        fall(dt);
    if (!dust_.empty())
        drift(dt);
    if (!holes_.empty())
        keep_holes(dt);
}

void HarvestFX::fall(float dt) {
    auto& copies = crumb_batch_->write();
    copies.clear();
    std::erase_if(crumbs_, [dt](Crumb& c) { return (c.age += dt) >= c.life; });
    for (Crumb& c : crumbs_) {
        if (!c.rests) {
            c.speed.y -= GRAVITY * dt;
            c.at += c.speed * dt;
            c.turn = Quat::axis_angle(c.axis, c.spin * dt) * c.turn;
            if (const float ground = c.floor + c.size.y / 2; c.at.y <= ground) {
                c.at.y = ground;
                // A crumb landing at 0.5 m/s bounces up at 0.14, then at about 0.04, and rests at
                // the third landing because 0.04 is under the limit.
                if (c.speed.y < -0.12f) {
                    c.speed = c.speed * Vec3{0.45f, -0.28f, 0.45f};
                    c.spin *= 0.4f;
                } else {
                    c.rests = true;
                }
            }
        }
        // 1 until the last 35 percent of life, then down to 0: with a life of 1.2 s the crumb
        // begins to sink and shrink at 0.78 s.
        const float fade = std::clamp((c.life - c.age) / (0.35f * c.life), 0.0f, 1.0f);
        copies.push_back({Transform(c.turn, c.at - UP * ((1.0f - fade) * c.size.y),
                                    c.size * (0.6f + 0.4f * fade)),
                          {c.color.x, c.color.y, c.color.z, 1.0f}});
    }
}

void HarvestFX::drift(float dt) {
    auto& copies = dust_batch_->write();
    copies.clear();
    std::erase_if(dust_, [dt](Puff& puff) { return (puff.age += dt) >= puff.life; });
    for (Puff& puff : dust_) {
        // min holds the factor at 0 or above; in a frame longer than a third of a second the puff
        // would otherwise fly backwards.
        puff.speed *= 1.0f - std::min(1.0f, 3.0f * dt);
        puff.at += puff.speed * dt;
        const float t = puff.age / puff.life;
        const float size = puff.size * (0.6f + 1.1f * (1.0f - (1.0f - t) * (1.0f - t)));
        copies.push_back({Transform(Quat(), puff.at, Vec3::all(size)),
                          {DUST.x, DUST.y, DUST.z, 0.32f * std::sin(PI * t) * (1.0f - 0.4f * t)}});
    }
}

void HarvestFX::keep_holes(float dt) {
    const auto open = [](const Hole& hole, float amount) {
        hole.square->mesh()->surfaces[0].material->set("open", amount);
    };
    since_pull_s_ += dt;
    if (closing_s_ < 0.0f) {
        for (Hole& hole : holes_) {
            // age stops growing once it has passed OPEN_S, so a hole that is fully open is no
            // longer written to.
            if (hole.age < OPEN_S)
                open(hole, smoothstep(0.0f, OPEN_S, hole.age += dt));
        }
        // Closes the holes without the finished signal when nothing has been pulled for 8 s, so
        // that none stays for good.
        if (since_pull_s_ > TIMEOUT_S)
            smooth();
        return;
    }
    closing_s_ += dt;
    const float t = std::min(closing_s_ / CLOSE_S, 1.0f);
    for (const Hole& hole : holes_)
        open(hole, 1.0f - smoothstep(0.0f, 1.0f, t));
    glow_->energy = 0.18f * std::sin(PI * t);
    if (t >= 1.0f)
        clear_holes();
}
