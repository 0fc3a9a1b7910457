/*
 * Draws all that watering does to the scene: falling drops, sparks and rings where they land, wet
 * earth, nodding leaves, the pouring can, and a sweep of light at the end. The WateringMode holds
 * the state; its signals start the single effects here, and process() reads it each frame and runs
 * only the parts with something to show. Drops, sparks and rings are plain lists written anew into
 * batches in world space. Earth and leaves are the planter's own meshes, whose looks are borrowed
 * and given back afterwards.
 */
#include "features/garden/watering_fx.h"

#include <algorithm>
#include <cmath>

#include "features/garden/peanut_planter.h"
#include "features/garden/pouring_can.h"
#include "features/garden/watering_mode.h"
#include "features/household/household.h"
#include "platform/base/numbers.h"
#include "platform/space/mesh_shapes.h"

namespace {

constexpr const char *SOIL = "features/watering_fx/watering_soil",
                     *WATER = "features/watering_fx/watering_spark",
                     *LEAF = "features/watering_fx/nodding_leaf";

constexpr float DROP_M = 0.0085f;
constexpr float MIST = 7.8f;  // drops wide: the mist round one, turned any way
constexpr std::size_t MAX_SPARKS = 220, MAX_RINGS = 48;
constexpr float RING_S = 0.32f, RING_FROM_M = 0.004f, RING_TO_M = 0.016f;
constexpr float FLASH_FADES = 2.2f;  // per second

constexpr float SWEEP_S = 0.6f, CALM_SWEEP_S = 0.9f, CALM_SWEEP = 0.7f;
constexpr int SWEEP_SPARKS = 30;

constexpr float LEAVES_FOLLOW = 14.0f, LEAVES_SWELL = 7.0f, LEAVES_CALM = 0.3f,
                LEAVES_BEND_M = 0.02f;

Transform stands(Vec3 at, float size, Quat turn = {}) {
    return Transform(turn, at, Vec3::all(size));
}

}  // namespace

void WateringFX::bind(Household& gameplay) {
    gameplay_ = &gameplay;
    // The mode has to be among the modules before this runs, as its signals are connected below
    // without a check.
    watering_ = gameplay.modules->first_below<WateringMode>();
    set_top_level(true);
    drops_ = batch("Drops", 0.0f);
    sparks_batch_ = batch("Sparks", 1.0f);
    rings_batch_ = batch("Rings", 2.0f);
    can_ = &make<PouringCan>("PouringCan");
    glow_ = &make<PointLight>("Glow");
    glow_->color = Color{1.0f, 0.78f, 0.42f};
    glow_->range = 0.22f;
    glow_->set_visible(false);

    // One pixel for each cell of the soil. It holds amounts of water and not colours, so it is
    // read without conversion to linear light.
    mask_ = std::make_shared<Texture>(
        Image(WetSoil::WIDTH, WetSoil::DEPTH, Image::Format::GRAY),
        TextureOptions{.to_linear = false, .mipmaps = false, .repeat = false});
    earth_look_ = std::make_shared<Material>(SOIL);
    earth_look_->set("wet_mask", mask_);

    watering_->started.connect(this, [this] { nod(true); });
    watering_->drop_landed.connect(this, &WateringFX::splash);
    watering_->patch_filled.connect(
        this, [this](int quarter) { flashes_[static_cast<std::size_t>(quarter)] = 1.0f; });
    // Any time from 0 up means that the sweep runs; run_sweep() sets it to -1 when it is done.
    watering_->finished.connect(this, [this](const GardenResult&) {
        sweep_s_ = 0.0f;
        sweep_sparks_ = 0;
    });
}

BatchNode* WateringFX::batch(const char* name, float shape) {
    auto& made = make<BatchNode>(name);
    const MaterialRef look = std::make_shared<Material>(WATER);
    look->set("shape", shape);
    made.set_mesh(make_quad({1.0f, 1.0f}, look));
    made.set_casts_shadow(false);
    return &made;
}

void WateringFX::process(double frame_s) {
    const auto dt = static_cast<float>(frame_s);
    if (!gameplay_->planter)
        return;
    wet_earth(dt);
    // Called on after the watering has ended, until the can has shrunk out of sight.
    if (watering_->active() || can_->visible())
        can_->follow(*watering_, *gameplay_->planter, dt);
    // Also runs while the batch still holds copies, so the last drops are cleared away once the
    // mode is no longer active.
    if (watering_->active() || !drops_->copies().empty())
        draw_drops();
    if (!sparks_.empty())
        draw_sparks(dt);
    if (!rings_.empty())
        draw_rings(dt);
    if (sweep_s_ >= 0.0f)
        run_sweep(dt);
    if (!leaves_.empty())
        move_leaves(dt);
}

// The earth.

void WateringFX::wet_earth(float dt) {
    // Dry earth wears its own overlay. While it is wet the mask's look takes that place, and
    // under_ keeps the old one until the earth dries or another mesh becomes the earth.
    const bool wet = watering_->wetness() > 0.0f;
    if (!wet && !earth_)
        return;
    MeshNode* earth = wet ? watering_->earth() : nullptr;
    if (earth != earth_.get()) {
        if (earth_)
            earth_->set_overlay(under_);
        earth_ = earth;
        if (!earth)
            return;
        // Must be read before the next line replaces it, or the earth could not get its own
        // overlay back.
        under_ = earth->overlay();
        earth->set_overlay(earth_look_);
        const WateringMode::Bed& bed = watering_->bed();
        earth_look_->set("soil_min", bed.corner);
        earth_look_->set("soil_size", bed.size);
        earth_look_->set("to_planter", Mat4(gameplay_->planter->global_transform().inverse()));
    }
    // Outside the watering the mask changes only with the overall wetness, so it is not painted
    // every frame.
    if (watering_->active() || painted_ != watering_->wetness())
        paint_mask();
    // Checked before the fading, so the frame in which the last flash reaches 0 still hands that 0
    // to the material. A flash lasts 1 / 2.2 = 0.45 s.
    if (std::ranges::any_of(flashes_, [](float flash) { return flash > 0.0f; })) {
        for (float& flash : flashes_)
            flash = std::max(0.0f, flash - FLASH_FADES * dt);
        earth_look_->set("patch_flash", Vec4{flashes_[0], flashes_[1], flashes_[2], flashes_[3]});
    }
}

void WateringFX::paint_mask() {
    painted_ = watering_->wetness();
    // Cell and overall wetness are multiplied, so the whole bed dries evenly: a cell of 0.5 at a
    // wetness of 0.8 gives 102. Both have to stay within 0 to 1 to fit the byte.
    std::ranges::transform(
        watering_->soil().cells(), mask_->write().pixels.begin(), [this](float wet) {
            return static_cast<std::uint8_t>(std::lround(255.0f * wet * painted_));
        });
}

void WateringFX::run_sweep(float dt) {
    const bool calm = watering_->calm();
    const WateringMode::Bed& bed = watering_->bed();
    const SpaceNode& planter = *gameplay_->planter;
    sweep_s_ += dt;
    const float way = std::min(1.0f, sweep_s_ / (calm ? CALM_SWEEP_S : SWEEP_S));
    // Nothing at either end and full in the middle, so the light neither pops in nor breaks off.
    const float strength = std::sin(PI * way);
    // Runs from before the bed to beyond it, so the band enters and leaves from outside the edges.
    earth_look_->set("sweep", lerp(-0.15f, 1.15f, way));
    earth_look_->set("sweep_strength", strength * (calm ? CALM_SWEEP : 1.0f));
    glow_->set_visible(way < 1.0f);
    glow_->energy = 0.3f * strength;
    glow_->set_position(planter.to_global(bed.at({way, 0.5f}) + UP * 0.09f));
    // The number follows the way and not the frames: halfway 15 sparks are due, and a slow frame
    // makes up for those it missed. Each is placed by its own number, so they stay spread along
    // the bed.
    for (; !calm && sweep_sparks_ < static_cast<int>(way * SWEEP_SPARKS); ++sweep_sparks_) {
        const float along = (static_cast<float>(sweep_sparks_) + random_.unit()) / SWEEP_SPARKS;
        sparks_.push_back({.at = planter.to_global(bed.at({along, random_.unit()}) + UP * 0.003f),
                           .speed = {random_.range(-0.01f, 0.01f), random_.range(0.05f, 0.1f),
                                     random_.range(-0.01f, 0.01f)},
                           .life = random_.range(0.7f, 1.0f),
                           .size = random_.range(0.005f, 0.008f)});
    }
    if (way >= 1.0f)
        sweep_s_ = -1.0f;
}

// The water.

void WateringFX::splash(Vec3 at) {
    if (rings_.size() < MAX_RINGS && random_.chance(0.5f))
        rings_.push_back({at + UP * 0.001f});
    // A strong spray throws 1 spark for each drop, a weaker one 2 and the calm mode none, with one
    // more about every third time. MAX_SPARKS ends the loop early when many drops land at once.
    int sparks = watering_->calm() ? 0 : watering_->spray() > 0.6f ? 1 : 2;
    sparks += random_.chance(0.35f) ? 1 : 0;
    for (; sparks > 0 && sparks_.size() < MAX_SPARKS; --sparks) {
        const float way = random_.range(0.0f, TAU), speed = random_.range(0.03f, 0.07f);
        sparks_.push_back(
            {.at = at + UP * 0.002f,
             .speed = {std::cos(way) * speed, random_.range(0.08f, 0.16f), std::sin(way) * speed},
             .life = random_.range(0.28f, 0.45f),
             .size = random_.range(0.004f, 0.0065f),
             .gravity = 0.9f});
    }
}

void WateringFX::draw_drops() {
    auto& copies = drops_->write();
    copies.clear();
    const float size = DROP_M * (1.0f + 0.2f * watering_->spray());
    // The mist reaches far beyond the small quads, so the bounds are widened by it; otherwise the
    // batch could be culled while its mist is still in view.
    Box wet;
    for (const WateringMode::Drop& drop : watering_->drops()) {
        const Vec3 at = gameplay_->planter->to_global(drop.at);
        copies.push_back({stands(at, size)});
        wet.add(Box::around(at, Vec3::all(size * MIST)));
    }
    drops_->set_bounds(wet);
    const WateringMode::Bed& bed = watering_->bed();
    drops_->mesh()->surfaces[0].material->set("bow_at",
                                              gameplay_->planter->to_global(bed.at({0.5f, 0.5f})));
}

void WateringFX::draw_sparks(float dt) {
    auto& copies = sparks_batch_->write();
    copies.clear();
    // Ages and removes in one pass. The batch was cleared above, so it is left empty when the last
    // spark goes and process() stops calling.
    std::erase_if(sparks_, [dt](Spark& spark) { return (spark.age += dt) >= spark.life; });
    for (Spark& spark : sparks_) {
        spark.speed.y -= spark.gravity * dt;
        // The cap lets a spark stand still in a frame longer than 0.4 s, where the factor would
        // otherwise turn negative.
        spark.speed *= 1.0f - std::min(1.0f, 2.5f * dt);
        spark.at += spark.speed * dt;
        const float t = spark.age / spark.life;
        // The size serves as the phase: 0.001 more shifts the flicker by 0.9 radians, so sparks
        // born together do not blink together.
        const float twinkle = 0.75f + 0.25f * std::sin(40.0f * spark.age + 900.0f * spark.size);
        copies.push_back({stands(spark.at, spark.size * (1.0f - 0.5f * t)),
                          {1.0f, 1.0f, 1.0f, (1.0f - t * t) * twinkle}});
    }
}

void WateringFX::draw_rings(float dt) {
    static const Quat FLAT = Quat::axis_angle({1.0f, 0.0f, 0.0f}, -PI / 2);
    auto& copies = rings_batch_->write();
    copies.clear();
    std::erase_if(rings_, [dt](Ring& ring) { return (ring.age += dt) >= RING_S; });
    for (const Ring& ring : rings_) {
        const float t = ring.age / RING_S;
        // Opens fast and then slows: at half its time the ring has done 0.75 of its growth and is
        // 0.013 m wide.
        copies.push_back({stands(ring.at, lerp(RING_FROM_M, RING_TO_M, t * (2.0f - t)), FLAT),
                          {1.0f, 1.0f, 1.0f, 0.9f * (1.0f - t)}});
    }
}

// The leaves. What wears a look of its own is drawn apart, so only while it is needed.

void WateringFX::nod(bool on) {
    // Old looks are given back first, even when switching on. Otherwise a second start would save
    // the nodding copies as the originals.
    for (const Leaf& leaf : leaves_) {
        if (leaf.mesh)
            leaf.mesh->set_surface_material(leaf.surface, leaf.look);
    }
    leaves_.clear();
    PeanutPlanter& planter = *gameplay_->planter;
    SpaceNode* plant = planter.stage_node(planter.growth_stage());
    if (!on || !plant)
        return;
    plant->visit([this](Node& part) {
        auto* mesh = as<MeshNode>(&part);
        for (std::size_t i = 0; mesh && i < mesh->mesh()->surfaces.size(); ++i) {
            // Only plain materials are swapped, since one with a program of its own would lose it
            // to LEAF.
            const MaterialRef worn = mesh->active_material(i);
            if (!worn || !worn->is_plain())
                continue;
            // Keeps the surface's override, not the active material, so that nod(false) restores
            // exactly what was set on it.
            leaves_.push_back({Ref<MeshNode>(mesh), i, mesh->surface_override(i)});
            // A copy, because other meshes may share the material and would nod along.
            const MaterialRef own = worn->copy();
            own->set_program(LEAF);
            mesh->set_surface_material(i, own);
            // The program bends the leaves out of the mesh's own box, so the bounds grow by that
            // much to keep them from being culled at the edge of the view.
            mesh->set_bounds(mesh->mesh()->bounds().grown(LEAVES_BEND_M));
        }
    });
}

void WateringFX::move_leaves(float dt) {
    // Puts the looks back and empties leaves_, after which process() no longer calls this.
    if (!watering_->active())
        return nod(false);
    const float most = watering_->calm() ? LEAVES_CALM : 1.0f;
    spray_ = lerp(spray_, watering_->spray() > 0.0f ? most : 0.0f, smooth_weight(LEAVES_SWELL, dt));
    // While there is hardly any spray the point jumps to the aim unseen; later it glides, so the
    // leaves do not snap round. Without an aim it stays and only the strength dies down.
    if (const auto aim = watering_->aim())
        spray_at_ = lerp(spray_at_, gameplay_->planter->to_global(*aim),
                         spray_ < 0.02f ? 1.0f : smooth_weight(LEAVES_FOLLOW, dt));
    // A mesh may be gone before the watering ends; its reference is then empty and it is passed
    // over.
    for (const Leaf& leaf : leaves_) {
        if (!leaf.mesh)
            continue;
        const MaterialRef look = leaf.mesh->active_material(leaf.surface);
        look->set("spray_at", spray_at_);
        look->set("spray", spray_);
    }
}
