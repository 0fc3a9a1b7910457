/*
 * Shows what boosts a plant holds: golden glints among its leaves, a badge with a plus for each
 * step of extra yield, and a burst of mint motes after a watering with the speed buff. bind()
 * builds the nodes and connects the signals; from then on the garden's buffs set pluses_, and a
 * change in the planter's look refills leaves_, from which glints and motes take their places.
 * process() ages both kinds and writes their batches anew in world space. Leaf points and glints
 * are kept in the planter's space, motes in the world's.
 */
#include "features/garden/pot_boosts.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "features/garden/garden_service.h"
#include "features/garden/peanut_planter.h"
#include "features/household/household.h"
#include "features/sparkle/stone_counter.h"
#include "features/ui/world_ui.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"
#include "platform/canvas/label.h"
#include "platform/device/arguments.h"
#include "platform/space/camera.h"
#include "platform/space/mesh_shapes.h"
#include "platform/space/space_world.h"
#include "ui/stone_widget.h"
#include "ui/tokens.h"

namespace {

constexpr Vec3 GOLD{1.0f, 0.86f, 0.52f}, MINT{0.7f, 1.0f, 0.82f};
constexpr float GLINT_M = 0.016f, LEAST_OF_VIEW = 0.009f;  // of its height
constexpr float GOES_S = 0.6f;
constexpr int MOTES = 8;
constexpr std::size_t LEAF_POINTS = 60;  // of each mesh, or a few more

}  // namespace

void PotBoosts::bind(Household& gameplay) {
    gameplay_ = &gameplay;
    if (!gameplay.planter)
        return;
    // The whole value has to be a number: "2" forces two pluses, "9" is cut to 3 and "-4" raised
    // to 0, which forces none. "2x" is ignored and leaves forced_ at -1, so the garden's own count
    // holds.
    if (const auto wanted = arguments().value(SWITCH)) {
        int pluses = 0;
        const char* const end = wanted->data() + wanted->size();
        if (const auto read = std::from_chars(wanted->data(), end, pluses);
            read.ec == std::errc() && read.ptr == end)
            forced_ = std::clamp(pluses, 0, MOST);
    }
    set_top_level(true);
    const auto batch = [this](const char* name, const MaterialRef& look) {
        auto& made = make<BatchNode>(name);
        made.set_mesh(make_quad({1.0f, 1.0f}, look));
        made.set_casts_shadow(false);
        return &made;
    };
    glint_batch_ = batch("Glints", std::make_shared<Material>("features/watering_fx/boost_glint"));
    const MaterialRef spark = std::make_shared<Material>("features/watering_fx/watering_spark");
    spark->set("shape", 1.0f);
    mote_batch_ = batch("Motes", spark);
    add_badge();
    gameplay.garden->buffs_changed.connect(this, [this](const PotBuffs&) { count(); });
    gameplay.garden->action_completed.connect(this, &PotBoosts::watered);
    gameplay.planter->presentation_changed.connect(this, [this](int, bool) { measure_leaves(); });
    // The signals only tell of later changes, so the present state is read once here. The badge
    // must exist by now, as count() writes to it.
    measure_leaves();
    count();
}

void PotBoosts::add_badge() {
    constexpr float ICON = 34;
    WorldUi& ui = *gameplay_->ui;
    place_ = &ui.hud->make<Control>("PotBoosts");
    place_->set_pointer_mode(PointerMode::IGNORE);
    place_->fill_parent();
    ui.show_by_rule(room_hud::Piece::PLANTER_HELP, *place_);
    badge_ = &place_->make<Button>("Badge", Graphic(Icon::load("ui/icons/boost_peanut")));
    badge_->set_flat(true);
    badge_->set_icon_size(ICON);
    badge_->set_icon_color(WHITE);
    badge_->set_text_color(Color{GOLD.x, GOLD.y, GOLD.z});
    badge_->set_outline(2, Tokens::SPEECH_OUTLINE);
    badge_->set_gap(2);
    badge_->set_pivot({0.5f, 0.5f});
    badge_->pressed.connect(this, &PotBoosts::toggle_tip);
    tip_ = &place_->make<Label>("Tip");
    tip_->set_pointer_mode(PointerMode::IGNORE);
    tip_->set_font_size(Tokens::TYPE.secondary);
    tip_->set_color(Tokens::SPEECH);
    tip_->set_outline(2, Tokens::SPEECH_OUTLINE);
    tip_->set_visible(false);
}

void PotBoosts::toggle_tip() {
    constexpr float STAYS_S = 3.5f;
    const int each = gameplay_->garden->rules.buff_yield_peanuts;
    // A second touch while the tip still shows puts it away. process() counts the time down.
    tip_s_ = tip_s_ > 0.0f ? 0.0f : STAYS_S;
    tip_->set_text(
        format("收花生时多 %d 颗（最多 +%d）\n一直留到这次收花生", pluses_ * each, MOST * each));
}

void PotBoosts::pop_badge() {
    constexpr float POPS_S = 0.45f;
    if (!gameplay_->reduce_motion())
        badge_->tween()->run(POPS_S, Ease::linear, [this](float t) {
            // Grows fast, bulges and settles: at t = 0.5 grown is 0.875 and the scale 0.875 * 1.25
            // = 1.09, at t = 1 it is 1. The floor keeps the scale off zero at the start.
            const float grown = 1.0f - (1.0f - t) * (1.0f - t) * (1.0f - t);
            badge_->set_scale(std::max(0.01f, grown * (1.0f + 0.25f * std::sin(PI * t))));
        });
}

void PotBoosts::count() {
    // A forced number wins over the garden's, 0 included; only -1 lets the garden speak.
    pluses_ = std::clamp(forced_ >= 0 ? forced_ : gameplay_->garden->pot_buffs().yield, 0, MOST);
    badge_->set_visible(pluses_ > 0);
    badge_->set_text(std::string(static_cast<std::size_t>(pluses_), '+'));
}

// The glints go as well, since their places belong to the old leaves; draw_glints() seeds new ones
// from the new points. With nothing planted leaves_ stays empty.
void PotBoosts::measure_leaves() {
    leaves_.clear();
    glints_.clear();
    const PeanutPlanter& planter = *gameplay_->planter;
    SpaceNode* plant = planter.stage_node(planter.growth_stage());
    if (!plant || !planter.planted())
        return;
    plant->visit([&](Node& part) {
        const auto* mesh = as<MeshNode>(&part);
        for (std::size_t i = 0; mesh && i < mesh->mesh()->surfaces.size(); ++i) {
            const std::vector<Vec3>& points = mesh->mesh()->surfaces[i].positions;
            // Thins out dense meshes: 150 points give a step of 2 and so 75 samples. Fewer than 60
            // would give a step of 0, with which the loop below would not end, hence the least of
            // 1.
            const std::size_t step = std::max<std::size_t>(1, points.size() / LEAF_POINTS);
            for (std::size_t k = 0; k < points.size(); k += step)
                leaves_.push_back(planter.to_local(mesh->to_global(points[k])));
        }
    });
}

// Needs at least one point in leaves_; both users see to that before they call.
Vec3 PotBoosts::any_leaf() {
    return random_.pick(leaves_);
}

void PotBoosts::watered(const GardenResult& result) {
    if (result.ok && result.buff == "yield")
        pop_badge();
    if (!result.ok || result.buff != "speed" || leaves_.empty() || gameplay_->reduce_motion())
        return;
    // The negative age holds a mote back for up to a quarter of a second, so that they do not all
    // rise at once. draw_motes() neither moves nor draws it before its age reaches 0.
    for (int i = 0; i < MOTES; ++i) {
        const float aside = 0.02f;
        motes_.push_back(
            {.at = gameplay_->planter->to_global(any_leaf()) - UP * random_.range(0.03f, 0.08f),
             .speed = {random_.range(-aside, aside), random_.range(0.18f, 0.28f),
                       random_.range(-aside, aside)},
             .age = -random_.range(0.0f, 0.25f),
             .life = random_.range(0.7f, 1.0f),
             .size = random_.range(0.018f, 0.028f)});
    }
}

void PotBoosts::process(double frame_s) {
    const auto dt = static_cast<float>(frame_s);
    if (!glint_batch_)
        return;
    clock_s_ += dt;
    // Goes on after the last plus is gone, until the glints left over have faded.
    if (pluses_ > 0 || !glints_.empty())
        draw_glints(dt);
    if (!motes_.empty())
        draw_motes(dt);
    if (pluses_ > 0 && place_->visible())
        place_badge();
    else
        tip_s_ = 0.0f;
    // If the badge does not show, the time was just set to 0 and the tip goes in the same frame.
    // Otherwise it fades over its last 0.3 s.
    tip_s_ = std::max(0.0f, tip_s_ - dt);
    tip_->set_visible(tip_s_ > 0.0f);
    tip_->set_opacity(std::min(1.0f, tip_s_ / 0.3f));
}

void PotBoosts::draw_glints(float dt) {
    // One plus asks for 3 glints, three ask for 7. Without leaves it is 0, which also keeps
    // settle() from picking out of an empty list.
    const std::size_t wanted =
        pluses_ > 0 && !leaves_.empty() ? 1 + 2 * static_cast<std::size_t>(pluses_) : 0;
    const auto settle = [this](Glint& glint) {
        const Vec3 aside{random_.range(-1.0f, 1.0f), random_.unit(), random_.range(-1.0f, 1.0f)};
        glint.at = any_leaf() + aside.normalized() * random_.range(0.015f, 0.035f);
        glint.age = 0.0f;
        glint.life = random_.range(4.0f, 6.5f);
    };
    while (glints_.size() < wanted) {
        settle(glints_.emplace_back());
        // Drawn once and kept through each settle(), so every glint sways and breathes out of step
        // with the others.
        glints_.back().phase = random_.range(0.0f, TAU);
    }
    const Camera* camera = SpaceWorld::of(*gameplay_->world).camera();
    auto& copies = glint_batch_->write();
    copies.clear();
    for (std::size_t i = 0; i < glints_.size(); ++i) {
        Glint& glint = glints_[i];
        glint.age += dt;
        // Glints past the wanted number get no new place; they fade over GOES_S and are erased
        // below.
        if (i >= wanted)
            glint.there -= dt / GOES_S;
        else if (glint.age >= glint.life)
            settle(glint);
        const float k = glint.age / glint.life, c = clock_s_, p = glint.phase;
        // Dark at both ends of its life, so the jump to another leaf in settle() is not seen.
        const float alive = smoothstep(0.0f, 0.2f, k) * (1.0f - smoothstep(0.8f, 1.0f, k));
        const float breath = 0.65f + 0.35f * std::sin(1.6f * c + p);
        Vec3 at = gameplay_->planter->to_global(glint.at);
        if (!gameplay_->reduce_motion())
            at += Vec3{std::sin(0.7f * c + p), 0.6f * std::sin(0.9f * c + 1.3f * p),
                       std::cos(0.6f * c + p)} *
                  0.006f;
        // The height that the camera sees at the glint's distance, which keeps far glints from
        // shrinking to nothing. With a 60 degree view it is 1.155 times the distance, so
        // LEAST_OF_VIEW outgrows GLINT_M from about 1.54 m on.
        const float view = camera ? 2 * distance(at, camera->global_position()) *
                                        std::tan(radians(camera->fov_deg) / 2)
                                  : 0.0f;
        copies.push_back(
            {Transform(Quat(), at, Vec3::all(std::max(GLINT_M, view * LEAST_OF_VIEW))),
             {GOLD.x, GOLD.y, GOLD.z, alive * breath * 0.8f * std::max(0.0f, glint.there)}});
    }
    std::erase_if(glints_, [](const Glint& glint) { return glint.there <= 0.0f; });
}

void PotBoosts::draw_motes(float dt) {
    auto& copies = mote_batch_->write();
    copies.clear();
    // The batch is cleared before this, so when the last mote ends here the batch is left empty,
    // and process() need not call again.
    std::erase_if(motes_, [dt](Mote& mote) { return (mote.age += dt) >= mote.life; });
    for (Mote& mote : motes_) {
        if (mote.age < 0.0f)
            continue;
        // Drag. Without the cap a frame longer than 2/3 s would make the factor negative and send
        // the mote backwards.
        mote.speed *= 1.0f - std::min(1.0f, 1.5f * dt);
        mote.at += mote.speed * dt;
        const float there = std::sin(PI * mote.age / mote.life);
        copies.push_back({Transform(Quat(), mote.at, Vec3::all(mote.size * (0.5f + 0.5f * there))),
                          {MINT.x, MINT.y, MINT.z, there}});
    }
}

// Under the counter of golden drops.
void PotBoosts::place_badge() {
    const Rect counter = gameplay_->stone_counter->widget->screen_rect();
    const Vec2 corner = place_->to_local(counter.position + Vec2{0.0f, counter.size.y});
    const Vec2 size = max(badge_->natural_size(), Vec2{44.0f, 44.0f});
    badge_->set_rect({corner, size});
    tip_->set_rect({corner + Vec2{0.0f, size.y + 6.0f}, tip_->natural_size()});
}
