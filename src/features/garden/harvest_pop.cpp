/*
 * Turns taps, swipes and direct calls into a harvest and shows it. ensure_plants replaces the ripe
 * model by one copy per plant; pull_plant takes a copy, and the first one taken harvests the whole
 * crop at the garden and shares out the peanuts. From then on committed_ keeps the remaining
 * copies pullable, although the garden has moved on. process steps each copy through duck, lift,
 * sway and shrink, with come_out sending the signal and the number, and calls finish when all are
 * gone. burst also serves gifts, by way of burst_at.
 */
#include "features/garden/harvest_pop.h"

#include <algorithm>
#include <cmath>

#include "features/crow/crow_behavior.h"
#include "features/dialogue/dialogue_bubble.h"
#include "features/garden/garden_service.h"
#include "features/garden/peanut_planter.h"
#include "features/household/household.h"
#include "features/talk_scenes/room_director.h"
#include "features/touch/world_interactions.h"
#include "features/ui/world_ui.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"
#include "platform/canvas/canvas_stage.h"
#include "platform/canvas/label.h"
#include "platform/canvas/picture_box.h"
#include "platform/device/device.h"
#include "platform/space/camera.h"
#include "platform/space/space_world.h"
#include "room/camera_rig.h"
#include "room/inspection.h"
#include "ui/tokens.h"

namespace {

constexpr const char* PULLED_PLANT = "features/harvest_fx/pulled_plant";

// Metres and seconds, counted from when the plant leaves the earth.
constexpr float LIFT_M = 0.07f, GONE_M = 0.12f;
constexpr float DUCK_S = 0.06f, RISE_S = 0.2f, SHRINK_S = 0.3f, CALM_SHRINK_S = 0.25f;
constexpr float SWAY_UNTIL_S = 0.6f;
constexpr float ROOTS_HOLD_S = 0.08f, ROOTS_SNAP_S = 0.07f;
constexpr float SPRING = 260.0f, DAMP = 6.0f, DRIVE = 22.0f;  // of what hangs on it
constexpr float CROW_MIDDLE_M = 0.3f;                         // above its feet, times its scale
constexpr float ONE_AFTER_ANOTHER_S = 0.12f;
constexpr float PRESS_S = 0.08f, LET_GO_S = 0.14f;
const Vec3 DUCKED{1.04f, 0.93f, 1.04f};

// Points on the screen.
constexpr float AROUND = 16, SWIPE_STEP = 8, FAN = 56, ARC = 40, POD = 24, RISES = 36,
                BELOW_WORDS = 8;
constexpr float APART = 44, RAISED = 26;  // numbers

// The sway after the tug, in degrees.
float sway_deg(float s) {
    // Each stretch begins at the angle where the last one ended, so the roll never jumps. At 0.375
    // s, halfway from 7 to -5, it is 1 degree.
    const auto way = [s](float from_s, float to_s, float from, float to) {
        return lerp(from, to, ease(Ease::sine_in_out, unlerp(from_s, to_s, s)));
    };
    return s < 0.2f    ? 0.0f
           : s < 0.3f  ? way(0.2f, 0.3f, 0.0f, 7.0f)
           : s < 0.45f ? way(0.3f, 0.45f, 7.0f, -5.0f)
           : s < 0.6f  ? way(0.45f, 0.6f, -5.0f, 0.0f)
                       : 0.0f;
}

}  // namespace

void HarvestPop::bind(Household& gameplay) {
    gameplay_ = &gameplay;
    join_group(HarvestSignals::GROUP);
    layer_ = &make<CanvasLayer>("Peanuts", Tokens::LAYERS.hud, CanvasLayer::Unit::POINTS);
    gameplay.interactions->add_direct_handler(*this);
    gameplay.interactions->harvest = this;
    gameplay.garden->peanuts_given.connect(this, &HarvestPop::burst_at);
    if (PeanutPlanter* planter = gameplay.planter) {
        planter->presentation_changed.connect(this, &HarvestPop::follow_planter);
        follow_planter(planter->growth_stage(), planter->planted());
    }
}

bool HarvestPop::calm() const {
    return gameplay_->reduce_motion();
}

// The plants.

SpaceNode* HarvestPop::ripe_model() const {
    return gameplay_->planter ? gameplay_->planter->stage_node(GardenService::RIPE) : nullptr;
}

// Shows the planter's current stage alone, or with on false no stage at all. Takes the planter for
// granted, so call it only where there is one.
void HarvestPop::show_model(bool on) {
    PeanutPlanter& planter = *gameplay_->planter;
    for (int stage = 0; stage < PeanutPlanter::STAGES; ++stage) {
        if (SpaceNode* node = planter.stage_node(stage))
            node->set_visible(on && planter.planted() && stage == planter.growth_stage());
    }
}

// Costly, so it is done before a finger asks for it.
bool HarvestPop::ensure_split() {
    SpaceNode* model = ripe_model();
    // The split is kept for as long as the planter hands out the same node. A split that found no
    // plants is kept too, and is not tried again.
    if (model && split_model_.get() != model) {
        split_model_ = model;
        std::optional<float> earth;
        if (const auto* soil = gameplay_->planter->find_below<MeshNode>("Common_Soil"))
            earth = (model->global_transform().inverse() * soil->global_bounds()).max.y;
        split_ = split_plants(*model, earth);
    }
    return model && !split_.empty();
}

// Copies stand exactly where the model's own plants do, and can be taken one by one.
bool HarvestPop::ensure_plants() {
    // Existing copies are used as they are, even when the garden has left the ripe stage. Whether
    // a harvest is allowed is not asked here; that is up to the callers.
    if (!plants_.empty())
        return true;
    if (!ensure_split())
        return false;
    for (const SplitPlant& split : split_)
        add_plant(*ripe_model(), split);
    show_model(false);
    return true;
}

void HarvestPop::add_plant(SpaceNode& stage, const SplitPlant& split) {
    Plant plant;
    plant.foot = stage.to_global(split.foot);
    // The pivot is a sibling of the stage, not a child, so hiding the model leaves the copies
    // visible.
    plant.pivot =
        &stage.parent()->make<SpaceNode>(format("HarvestPlant%d", int(plants_.size()) + 1));
    plant.pivot->set_transform(stage.transform() * Transform::at(split.foot));
    plant.body = &plant.pivot->make<SpaceNode>("Body");
    for (const SplitPlant::Part& part : split.parts) {
        auto& copy = plant.body->make<MeshNode>(part.name);
        copy.set_mesh(part.mesh);
        copy.set_surface_material(0, part.material);
        copy.set_overlay(part.overlay);
        copy.set_casts_shadow(part.casts_shadow);
        copy.set_layers(part.layers);
        // Moving back by foot cancels the pivot's move, so a part rests where the model has it,
        // while scale and roll of the body act about the foot.
        copy.set_transform(Transform::at(-split.foot) * part.place);
        plant.parts.push_back(&copy);
    }
    plants_.push_back(std::move(plant));
}

void HarvestPop::clear_plants() {
    for (const Plant& plant : plants_) {
        if (plant.pivot)
            plant.pivot->free_later();
    }
    plants_.clear();
    committed_ = finishing_ = false;
    pods_flown_ = 0;
    pressed_ = -1;
    show_model(true);
}

// The garden has gone on, while plants of the last crop may still wait to be pulled.
void HarvestPop::follow_planter(int stage, bool) {
    if (stage == GardenService::RIPE && !split_model_)
        defer([this] { ensure_split(); });
    if (plants_.empty() || finishing_)
        return;
    // After a harvest the planter can report a young stage while old copies still wait; they are
    // kept, and the model behind them hidden, until the garden is ripe and ready once more. Before
    // a harvest the copies are worth nothing as soon as the stage is not RIPE.
    const bool new_crop =
        committed_ && stage == GardenService::RIPE && gameplay_->garden->status().ready;
    if (new_crop || (!committed_ && stage != GardenService::RIPE))
        clear_plants();
    else
        show_model(false);
}

int HarvestPop::remaining() const {
    return static_cast<int>(std::ranges::count(plants_, false, &Plant::taken));
}

// After the first pull the garden is no longer ready, yet the plants left over must still answer
// to a finger.
bool HarvestPop::harvestable() const {
    return (committed_ && remaining() > 0) || gameplay_->garden->status().ready;
}

bool HarvestPop::active() const {
    return std::ranges::any_of(plants_, [](const Plant& p) { return p.taken && p.pivot; });
}

// The remainder goes to the first plants, one each, so the numbers shown add up to the crop: 20
// over 3 gives 7, 7 and 6. count must not be 0.
std::vector<int> HarvestPop::split_shares(int total, int count) {
    std::vector<int> shares(static_cast<std::size_t>(count), total / count);
    for (int i = 0; i < total % count; ++i)
        ++shares[static_cast<std::size_t>(i)];
    return shares;
}

// What a finger means.

bool HarvestPop::touch_allowed() const {
    const Inspection* room = gameplay_->inspection;
    return gameplay_->initialized && room &&
           (room->active_id.empty() || room->active_id == TARGET) && room->may_touch() &&
           harvestable();
}

bool HarvestPop::close_up() const {
    return awaited || (gameplay_->inspection->rig().mode == CameraRig::Mode::OBJECT &&
                       gameplay_->inspection->active_id == TARGET);
}

Vec2 HarvestPop::on_screen(const Plant& plant, float above_m) const {
    const Camera* camera = SpaceWorld::of(*gameplay_->world).camera();
    return camera ? camera->project(plant.foot + UP * above_m) : Vec2::none();
}

bool HarvestPop::in_planter(Vec2 point) const {
    if (gameplay_->inspection->target_at(point) == TARGET)
        return true;
    // Beside the planter itself, a box around the plants counts, from 6 to 20 cm above each foot
    // and 16 points wider. min and max sort the corners, since the top has the smaller y on the
    // screen.
    std::optional<Rect> around;
    for (const Plant& plant : plants_) {
        const Vec2 foot = on_screen(plant, 0.06f), top = on_screen(plant, 0.2f);
        const Rect one{min(foot, top), max(foot, top) - min(foot, top)};
        around = around ? around->merged(one) : one;
    }
    return around && around->grown(AROUND * layer_->scale()).contains(point);
}

// Upright leaves reach into each other: only the way along the row counts. A place stays a plant's
// own when the plant is gone.
int HarvestPop::band(Vec2 point) const {
    if (plants_.empty())
        return -1;
    // Only the distance along the line from first to last foot counts. With feet at x 0, 50 and
    // 100 and a finger at 60, the products are 6000, 1000 and 4000, so the second plant wins. A
    // single plant gives a row of length 0 and is always chosen.
    const Vec2 row = on_screen(plants_.back(), 0.06f) - on_screen(plants_.front(), 0.06f);
    const auto away = [&](const Plant& plant) {
        return std::abs(dot(on_screen(plant, 0.06f) - point, row));
    };
    return static_cast<int>(std::ranges::min_element(plants_, {}, away) - plants_.begin());
}

int HarvestPop::nearest_left(Vec2 point) const {
    int best = -1;
    for (int i = 0; i < static_cast<int>(plants_.size()); ++i) {
        const auto away = [&](int k) {
            return distance(on_screen(plants_[static_cast<std::size_t>(k)], 0.06f), point);
        };
        if (!plants_[static_cast<std::size_t>(i)].taken && (best < 0 || away(i) < away(best)))
            best = i;
    }
    return best;
}

bool HarvestPop::tap(Vec2 point) {
    if (!touch_allowed() || !close_up() || !ensure_plants() || !in_planter(point))
        return false;
    // A tap on a gap takes the nearest plant that still stands, so repeated taps on one spot clear
    // the whole row.
    const int index = band(point);
    const bool there = index >= 0 && !plants_[static_cast<std::size_t>(index)].taken;
    return pull_plant(there ? index : nearest_left(point));
}

void HarvestPop::begin_pointer(Vec2 point) {
    // Lets go of a plant whose touch never ended, and must come first because it clears both
    // points set next.
    end_pointer(true);
    last_point_ = pressed_at_ = point;
    if (!touch_allowed() || !close_up() || !ensure_plants() || !in_planter(point))
        return;
    const int index = band(point);
    if (index < 0 || plants_[static_cast<std::size_t>(index)].taken)
        return;
    pressed_ = index;
    plants_[static_cast<std::size_t>(index)].press_to = 1.0f;
    grabbed.emit(index);
}

// Unlike tap and begin_pointer it does not ask for close_up, so a swipe also harvests from across
// the room. Once a plant was pulled it stays true, wherever the finger goes.
bool HarvestPop::drag_pointer(Vec2 point) {
    const Vec2 from = last_point_.finite() ? last_point_ : point;
    last_point_ = point;
    if (!touch_allowed())
        return swiped_;
    const bool still = pressed_at_.finite() &&
                       distance(pressed_at_, point) < SWIPE_STEP * layer_->scale();  // a tap
    // Forgetting the starting point makes this final: a finger that has gone 8 points away and
    // returns is still a swipe.
    if (!still)
        pressed_at_ = Vec2::none();
    // A quick finger must not jump over a plant.
    const int steps = std::max(
        1, static_cast<int>(std::ceil(distance(from, point) / (SWIPE_STEP * layer_->scale()))));
    bool over = false;
    for (int i = 1; i <= steps; ++i) {
        const Vec2 at = lerp(from, point, static_cast<float>(i) / static_cast<float>(steps));
        if (gameplay_->inspection->target_at(at) != TARGET && !(plants_.size() && in_planter(at)))
            continue;
        if (!ensure_plants())
            continue;
        over = true;
        const int index = band(at);
        // pull_plant stands first so that it always runs; behind swiped_ it would be skipped after
        // the first plant of a swipe.
        if (!still && index >= 0 && !plants_[static_cast<std::size_t>(index)].taken)
            swiped_ = pull_plant(index) || swiped_;
    }
    return over || swiped_;
}

bool HarvestPop::end_pointer(bool cancelled) {
    if (pressed_ >= 0 && pressed_ < static_cast<int>(plants_.size()))
        plants_[static_cast<std::size_t>(pressed_)].press_to = 0.0f;
    pressed_ = -1;
    last_point_ = pressed_at_ = Vec2::none();
    // exchange comes first, so a cancelled touch forgets its swipe too and the next one starts at
    // false.
    return std::exchange(swiped_, false) && !cancelled;
}

// Pulling.

bool HarvestPop::pull_plant(int index) {
    if (!ensure_plants() || index < 0 || index >= static_cast<int>(plants_.size()) ||
        plants_[static_cast<std::size_t>(index)].taken)
        return false;
    // The first pull harvests the whole crop; later ones only animate plants whose share is
    // already settled.
    if (!committed_) {
        if (!gameplay_->garden->status().ready)
            return false;
        committed_ = true;  // the planter changes at once, and the plants must outlast that
        const GardenResult crop = gameplay_->garden->harvest();
        if (!crop.ok) {
            committed_ = false;
            gameplay_->ui->show_result(crop);
            return false;
        }
        const std::vector<int> shares =
            split_shares(crop.peanuts_earned, static_cast<int>(plants_.size()));
        for (std::size_t i = 0; i < plants_.size(); ++i)
            plants_[i].share = shares[i];
        // Deferred, so this plant counts as taken when the others are lined up.
        if (awaited)  // the crow has its answer, and the view goes to its face
            defer([this] { pull_others(); });
    }
    Plant& plant = plants_[static_cast<std::size_t>(index)];
    plant.taken = true;
    // Below 0 the plant still ducks. One that a finger has already pressed down, or any under
    // reduced motion, starts at 0 and leaves the earth in the next step.
    plant.pull_s = calm() || plant.pressed > 0.9f ? 0.0f : -DUCK_S;
    plant.press_to = 0.0f;
    return true;
}

void HarvestPop::pull() {
    if (!touch_allowed() || !ensure_plants())
        return;
    const auto first = std::ranges::find(plants_, false, &Plant::taken);
    if (pull_plant(static_cast<int>(first - plants_.begin())))
        pull_others();
}

void HarvestPop::pull_others() {
    float after_s = 0.0f;
    // Three plants left go after 0.12, 0.24 and 0.36 s. A finger may get there first; pull_plant
    // then ignores the late call.
    for (int i = 0; i < static_cast<int>(plants_.size()); ++i) {
        if (!plants_[static_cast<std::size_t>(i)].taken)
            after(after_s += ONE_AFTER_ANOTHER_S, [this, i] { pull_plant(i); });
    }
}

void HarvestPop::process(double frame_s) {
    const auto dt = static_cast<float>(frame_s);
    for (std::size_t i = 0; i < plants_.size(); ++i) {
        if (plants_[i].pivot)
            step(plants_[i], dt);
    }
    // remaining sees plants not yet pulled, active those still moving; both must be done, or
    // finish would cut the last animation short.
    if (committed_ && !finishing_ && !plants_.empty() && remaining() == 0 && !active())
        finish();
}

void HarvestPop::step(Plant& plant, float dt) {
    if (!plant.taken) {
        if (plant.pressed == plant.press_to || calm())
            return;
        plant.pressed = move_toward(plant.pressed, plant.press_to,
                                    dt / (plant.press_to > 0.0f ? PRESS_S : LET_GO_S));
        plant.body->set_scale(lerp(Vec3::all(1.0f), DUCKED, ease(Ease::quad_out, plant.pressed)));
        return;
    }
    plant.pull_s += dt;
    if (plant.pull_s < 0.0f) {
        plant.body->set_scale(
            lerp(Vec3::all(1.0f), DUCKED, ease(Ease::quad_out, 1.0f + plant.pull_s / DUCK_S)));
        return;
    }
    if (!std::exchange(plant.out, true))
        come_out(plant);

    const bool still = calm();
    const float s = plant.pull_s;
    const float up = std::min(s / RISE_S, 1.0f);
    float rise = LIFT_M * (still ? up : ease(Ease::back_out, up));
    // The end comes after 0.9 s, or after 0.45 s in calm, where shrinking follows straight on the
    // lift.
    const float shrink_at = still ? RISE_S : SWAY_UNTIL_S;
    const float gone = std::clamp((s - shrink_at) / (still ? CALM_SHRINK_S : SHRINK_S), 0.0f, 1.0f);
    rise = lerp(rise, GONE_M, gone);
    const Vec3 scale =
        lerp(still ? Vec3::all(1.0f) : lerp(DUCKED, Vec3::all(1.0f), ease(Ease::back_out, up)),
             Vec3::all(0.05f), ease(Ease::sine_in, gone));
    const float roll = still ? 0.0f : radians(sway_deg(s));
    // exchange keeps this frame's roll for the next one; the test spares a frame of no length the
    // division by 0.
    const float turning = dt > 0.0f ? (roll - std::exchange(plant.roll, roll)) / dt : 0.0f;
    // A damped spring pushed against the turning: what hangs on the plant lags behind a tilt and
    // swings on after it.
    plant.swing_speed += (DRIVE * -turning - SPRING * plant.swing - DAMP * plant.swing_speed) * dt;
    plant.swing += plant.swing_speed * dt;
    const float snap = std::clamp((s - ROOTS_HOLD_S) / ROOTS_SNAP_S, 0.0f, 1.0f);
    // Until 0.08 s stretch equals the rise, so the roots can reach back to the soil; by 0.15 s it
    // is 0.
    const float stretch = still ? 0.0f : rise * (1.0f - ease(Ease::back_out, snap));

    plant.body->set_position({0.0f, rise, 0.0f});
    plant.body->set_rotation({0.0f, 0.0f, roll});
    plant.body->set_scale(scale);
    for (MeshNode* part : plant.parts) {
        part->set_instance("stretch", stretch);
        part->set_instance("swing", plant.swing);
    }
    // The parts are children of the body and go with the pivot, so no pointer to them may stay. A
    // null pivot also tells active and process that this plant is done.
    if (gone >= 1.0f) {
        plant.pivot->free_later();
        plant.pivot = plant.body = nullptr;
        plant.parts.clear();
    }
}

void HarvestPop::come_out(Plant& plant) {
    constexpr int PULSE_MS = 18;
    for (MeshNode* part : plant.parts) {
        part->set_instance("foot", part->to_local(plant.pivot->global_position()));
        for (std::size_t i = 0; i < part->mesh()->surfaces.size(); ++i) {
            if (const MaterialRef worn = part->active_material(i)) {
                // Changing the program on the worn material itself would change it for everything
                // else that shares it.
                const MaterialRef own = worn->copy();
                own->set_program(PULLED_PLANT);
                part->set_surface_material(i, own);
            }
        }
    }
    pulled.emit(plant.pivot->global_position());
    burst(layer_->from_screen(on_screen(plant, 0.06f)),
          layer_->from_screen(on_screen(plant, 0.17f)), plant.share, PODS_PER_PLANT);
    device().vibrate(PULSE_MS, 0.5f);
}

// The earth closes, and something green looks out of it again.
void HarvestPop::finish() {
    static constexpr float AFTER_S = 0.3f, SPROUT_S = 0.35f, SMALL = 0.2f;
    // Set before the signal, so that a planter change caused by a listener leaves plants_ alone.
    // clear_plants sets it back.
    finishing_ = true;
    finished.emit();
    clear_plants();
    const PeanutPlanter& planter = *gameplay_->planter;
    SpaceNode* sprout = planter.stage_node(planter.growth_stage());
    if (calm() || !planter.planted() || !sprout)
        return;
    const Vec3 full = sprout->scale();
    // Small at once, or the sprout would show at full size during the wait.
    sprout->set_scale(full * SMALL);
    sprout->tween()->wait(AFTER_S).run(SPROUT_S, Ease::back_out, [sprout, full](float t) {
        sprout->set_scale(full * lerp(SMALL, 1.0f, t));
    });
}

// "+7", and pods that fan out around it.
void HarvestPop::burst(Vec2 from, Vec2 top, int amount, int pods) {
    const bool still = calm();
    auto& text = layer_->make<Label>("HarvestAmount", format("+%d", amount));
    text.set_pointer_mode(PointerMode::IGNORE);
    text.set_font(Font::load(Tokens::FONT_UI));
    text.set_font_size(Tokens::TYPE.large);
    text.set_color(Tokens::SPEECH);
    text.set_outline(3, Tokens::SPEECH_OUTLINE);
    text.set_wrap(false);
    // From across the room plants stand so close that their numbers would cover each other.
    float higher = 0.0f;
    for (const auto& other : layer_->children()) {
        // Pods lie in the same layer, so the name is checked before the cast to Label. Two numbers
        // within 44 points put this one 52 higher.
        if (other.get() != &text && other->name() == text.name() &&
            std::abs(as<Label>(other.get())->rect().center().x - top.x) < APART)
            higher += RAISED;
    }
    const Vec2 size = text.natural_size(), place = top - size / 2 - Vec2{0, higher};
    text.set_rect({place, size});
    text.set_pivot({0.5f, 0.5f});
    text.set_opacity(0.0f);
    const auto show = text.tween();
    if (still) {
        show->run(0.2f, Ease::linear, [&text](float t) { text.set_opacity(t); }).wait(0.6f);
    } else {
        show->run(0.12f, Ease::linear, [&text](float t) { text.set_opacity(t); })
            .with()
            .run(0.35f, Ease::elastic_out,
                 [&text](float t) { text.set_scale(lerp(0.4f, 1.0f, t)); })
            .run(0.45f, Ease::sine_out,
                 [&text, place](float t) { text.set_position(place - Vec2{0, RISES * t}); });
    }
    show->run(0.25f, Ease::linear, [&text](float t) { text.set_opacity(1.0f - t); }).call([&text] {
        text.free_later();
    });

    for (int i = 0; i < pods; ++i) {
        // Spread in radians: five pods get -0.8, -0.4, 0, 0.4 and 0.8; a single one goes straight,
        // which also avoids dividing by 0.
        const float fan =
            pods > 1 ? -0.8f + 1.6f * static_cast<float>(i) / static_cast<float>(pods - 1) : 0.0f;
        const Vec2 to = top + Vec2{std::sin(fan), -0.4f * std::cos(fan)} * FAN + Vec2{0, 20};
        // Captured by value, since the counter runs on before the delayed signal is sent. The
        // signal also goes out under reduced motion, when no pod is drawn.
        const int serial = pods_flown_++;
        after(0.06 * i, [this, serial] { pod_flown.emit(serial); });
        if (still)
            continue;
        auto& pod = layer_->make<PictureBox>("HarvestPod", Graphic(Icon::load("ui/icons/peanut")));
        pod.set_pointer_mode(PointerMode::IGNORE);
        pod.set_color(Tokens::CURRENCY);
        pod.set_size({POD, POD});
        pod.set_pivot({0.5f, 0.5f});
        pod.set_opacity(0.0f);
        pod.tween()
            ->wait(0.06f * static_cast<float>(i))
            .run(0.4f, Ease::sine_out,
                 [&pod, from, to, fan](float t) {
                     pod.set_opacity(std::min(1.0f, t * 7.0f));
                     pod.set_position(lerp(from, to, t) - Vec2{POD, POD} / 2 -
                                      Vec2{0, ARC * std::sin(PI * t)});
                     pod.set_rotation(2.0f * fan * t);
                 })
            .run(0.25f, Ease::linear,
                 [&pod](float t) {
                     pod.set_opacity(1.0f - t);
                     pod.set_scale(lerp(1.0f, 0.6f, t));
                 })
            .call([&pod] { pod.free_later(); });
    }
    layer_->move_child(text, layer_->children().size() - 1);  // no pod flies before it
}

void HarvestPop::burst_at(int amount, Vec3 at) {
    if (amount <= 0)
        return;
    if (const CrowBehavior* crow = gameplay_->behavior; crow && !at.finite())
        at = crow->position() + UP * (CROW_MIDDLE_M * std::abs(crow->anchor->scale().y));
    const Camera* camera = SpaceWorld::of(*gameplay_->world).camera();
    const Vec2 view = layer_->room();
    Vec2 from = view / 2, top = from - Vec2{0, 40};
    if (camera && !camera->behind(at)) {
        // 11 cm up to 1.2 m away, then growing with the distance, 22 cm at 2.4 m, so that the
        // number keeps about the same gap on the screen.
        const float lift = 0.11f * std::max(1.0f, distance(camera->global_position(), at) / 1.2f);
        const Vec2 seen = layer_->from_screen(camera->project(at));
        if (Rect{{24, 24}, view - Vec2{48, 48}}.contains(seen)) {
            from = seen;
            top = layer_->from_screen(camera->project(at + UP * lift));
        }
    }
    // Below what the crow says to it.
    const auto* speech = gameplay_->director->first_below<DialogueBubble>();
    const float words = speech ? layer_->from_screen({0, speech->speech_bottom()}).y : 0.0f;
    const float highest = top.y - Tokens::TYPE.large - RISES;
    // highest is about where the number's top ends after rising. With words down to 200 and
    // highest at 180, all moves 28 lower; without speech, or with room enough, nothing moves.
    const float lower = words > 0.0f ? std::max(0.0f, words + BELOW_WORDS - highest) : 0.0f;
    from.y += lower;
    top.y += lower;
    // The crop's pods are counted through all its plants. A gift in the middle counts its own from
    // 0, and the crop's count is put back at once, because burst hands out its numbers before it
    // returns.
    const int crop = std::exchange(pods_flown_, 0);
    burst(from, top, amount, std::clamp(amount, 1, 5));
    pods_flown_ = crop;
}
