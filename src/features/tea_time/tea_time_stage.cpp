/*
 * Puts the tea table into the room for one tea and turns touches into pouring, sipping, looking
 * about and pinching. begin() builds the table, hides what stands in its place, takes the input
 * lease and lets the view glide in. What the player does goes out as signals, and calls from
 * outside bring cups, flowers and hints. end() merely starts the way back: process() steps the
 * view until it is still, and then finish_leaving() removes the table and gives everything back.
 * Between the two, leaving_ keeps touches out.
 */
#include "features/tea_time/tea_time_stage.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "core/input_coordinator.h"
#include "core/setting.h"
#include "features/audio/tea_audio.h"
#include "features/household/household.h"
#include "features/talk_scenes/room_director.h"
#include "platform/base/numbers.h"
#include "platform/canvas/label.h"
#include "platform/canvas/points.h"
#include "platform/space/camera.h"
#include "platform/space/decal.h"
#include "platform/space/model_library.h"
#include "platform/space/model_node.h"
#include "platform/tree/scene_tree.h"
#include "room/camera_rig.h"
#include "room/placement_judge.h"
#include "ui/room_button.h"
#include "ui/tokens.h"

namespace {

constexpr int LAYER = 95;  // over the barrier of its own lease, under talks

// Metres. The table's origin is where the player's cup stands.
constexpr Vec3 TEA_SPOT{-0.02f, 0.9f, -0.885f};
// Measured from the table's origin, as are the other places below that are not marked as the
// room's.
constexpr Vec3 CROW_CUP{-0.2f, 0.0f, -0.035f};
constexpr float RISER_M = 0.012f;
constexpr const char* RISER = "assets/generated/room_set/tea_stand_01";
constexpr Vec3 POT_SIDE{0.23f, 0.0f, 0.03f};  // from the middle between the cups
// Farther out on an upright screen: there it would hide the player's cup.
constexpr Vec3 POT_SIDE_UPRIGHT{0.21f, 0.0f, -0.03f};
// Directions from a cup to the pot that pours into it, the player's first. Their length does not
// matter, as place_pot() normalizes them.
constexpr Vec3 POUR_FROM[2]{{1.0f, 0.0f, -0.15f}, {0.35f, 0.0f, -1.0f}};
constexpr float CUP_SCALE = 1.2f, CROW_CUP_SCALE = 0.8f;
constexpr float FLOWER_SPREAD_M = 0.012f;

// Where cups, pot and crow will stand, and where tall things on the desk would hide them; in the
// room's space.
constexpr Box TABLE_ROOM{{-0.5f, 0.88f, -1.2f}, {0.25f, 1.25f, -0.72f}};
constexpr const char* NOTEBOOK = "crow_notebook_01";  // lies there and is never moved

constexpr float HINT_AFTER_S = 9.0f, GLOW = 0.34f, FULL = 0.98f;
constexpr Setting<bool> POUR_LEARNED{"ui", "tea_pour_learned", false};
constexpr const char* HOW_TO_POUR = "把茶壶拖到杯子上开始倒";
constexpr float EDGE = 24, TOUCH = 44, TOP = 16, HINT_ABOVE = 56, HINT_HIGH = 28;  // points

constexpr int index(TeaCup cup) {
    return cup == TeaCup::PLAYER ? 0 : 1;
}

}  // namespace

TeaTimeStage::TeaTimeStage(Household& gameplay, TeaThings things)
    : CanvasLayer(LAYER, Unit::POINTS), gameplay_(gameplay), things_(std::move(things)) {
    set_name("TeaTimeStage");
    set_process_priority(10);  // after all others that move the camera
}

void TeaTimeStage::ready() {
    surface_ = &make<Control>("TeaSurface");
    surface_->fill_parent();
    surface_->set_visible(false);
    surface_->touched.connect(this, &TeaTimeStage::touch);
    back_ = &surface_->make<RoomButton>("tea_back", "close", 24);
    back_->set_caption("结束");
    back_->set_dusk(true);
    // Goes by way of the household, as the cancel key does, and does not end the stage directly.
    back_->pressed.connect(this, [this] { gameplay_.end_activity(); });
    hint_ = &surface_->make<Label>("PourHint");
    hint_->set_pointer_mode(PointerMode::IGNORE);
    hint_->set_align(Align::CENTER);
    hint_->set_wrap(false);
    hint_->set_color(Tokens::ON_ROOM);
    // It may lie on the white sill.
    hint_->set_outline(1.0f, Tokens::SPEECH_OUTLINE.with_alpha(0.75f));
    hint_->set_shadow(Tokens::SPEECH_OUTLINE.with_alpha(0.9f), {0, 0.5f}, 3.0f, 5.0f);
    hint_->set_opacity(0.0f);
    tree()->resized.connect(this, &TeaTimeStage::lay_out);
    // The stage hears its own signal, too: the first tea that flows takes the hint away.
    poured.connect(this, &TeaTimeStage::on_poured);
    // Whatever is saved shows the room's things again.
    gameplay_.session->state_changed.connect(this, [this](const auto&) { keep_hidden(); });
    hear_unhandled_input();
}

void TeaTimeStage::lay_out() {
    const Vec2 screen = room();
    const Sides safe = Tokens::safe_insets(*surface_);
    // The margin is the larger of the two: with a safe inset of 47 points the button keeps 47 from
    // the side, with none it keeps 24.
    back_->set_rect(
        {{screen.x - std::max(EDGE, safe.right) - TOUCH, std::max(TOP, safe.top)}, {TOUCH, TOUCH}});
    hint_->set_font_size(Tokens::TYPE.body * reading_growth(*this));
    hint_->set_rect({{EDGE, screen.y - std::max(EDGE, safe.bottom) - HINT_ABOVE},
                     {screen.x - 2 * EDGE, HINT_HIGH}});
    // Turning the screen changes the place where the pot rests, so it is set anew with each
    // layout.
    if (table_)
        place_pot();
}

// ---- it begins and ends

bool TeaTimeStage::begin(const Guest& guest) {
    auto* rig = gameplay_.rig;
    // Without a table or a view to make, nothing has been touched yet, and TeaTime::start() gives
    // up when it gets false.
    if (active() || !things_.table || !things_.view || !rig)
        return false;
    make_table(guest);
    hide_what_stands_there(guest.room_pot);
    leaving_ = looking_ = waits_for_tea_ = hinted_ = tells_how_ = false;
    idle_s_ = 0.0f;
    flowers_[0] = flowers_[1] = 0;
    fingers_.clear();
    hint_->set_opacity(0.0f);
    if (auto* input = gameplay_.world->find<InputCoordinator>(InputCoordinator::NODE))
        lease_ = input->acquire(this, LEASE);
    view_ = things_.view();
    view_->enter(*rig, gameplay_.reduce_motion());
    surface_->set_visible(true);
    // Once more now that there is a table, since lay_out() places the pot only then.
    lay_out();
    return true;
}

void TeaTimeStage::make_table(const Guest& guest) {
    const bool raised = models().exists(RISER);
    // Raised by the height of the stand, if there is one: the cup stands on it and not in it.
    const Vec3 crow_cup = CROW_CUP + UP * (raised ? RISER_M : 0.0f);
    auto made = things_.table({crow_cup, CUP_SCALE, CROW_CUP_SCALE});
    made->set_name("TeaTable");
    made->set_position(TEA_SPOT);
    table_ = &gameplay_.world->add(std::move(made));
    if (raised) {
        riser_ = &table_->add(make_model(RISER));
        riser_->set_name("CrowCupRiser");
        keep_bare(*riser_);
        riser_->set_position(CROW_CUP);
        riser_->set_visible(false);
    }
    table_->set_season(guest.season);
    for (const TeaCup cup : {TeaCup::PLAYER, TeaCup::CROW}) {
        // Both cups are there from the start, but unseen until bring_cup() shows them. served()
        // goes by just that.
        table_->cup(cup).set_visible(false);
        table_->tea(cup).flowers_fall = !gameplay_.reduce_motion();
    }
    // A pot may have no such part; lid_tap() then does nothing.
    lid_ = table_->pot().find_below<SpaceNode>("LidPivot");
    lid_home_ = lid_ ? lid_->position() : Vec3{};

    TeaSessionSignals& signals = table_->signals();
    signals.sip_start.connect(this, [this] {
        hide_hint();
        if (fill(TeaCup::CROW) > 0.0f)
            waits_for_tea_ = false;  // who drinks beside it has poured enough
        sip_start.emit();
    });
    signals.sip_end.connect(this, [this] { sip_end.emit(); });
    signals.pour_flow.connect(this, [this](float, float fill) {
        // The flow does not say which cup it fills, so the pot is asked what it is over. Tea that
        // goes beside the cups is not reported.
        if (const auto cup = table_->pot_over())
            poured.emit(*cup, fill);
    });
    // Belongs to the table and is freed with it, so each tea gets its sounds anew.
    table_->make<TeaAudio>("TeaAudio").bind(signals, gameplay_.modules, guest.crow);
}

void TeaTimeStage::hide_what_stands_there(SpaceNode* room_pot) {
    room_pot_ = room_pot;
    std::vector<SpaceNode*> all{room_pot, gameplay_.world->find<SpaceNode>(NOTEBOOK)};
    if (auto* placed = gameplay_.world->find<PlacementJudge>(Placing::NODE))
        for (const PlacementJudge::Thing& thing : placed->things())
            if (thing.node && PlacementJudge::occupied(thing).overlaps(TABLE_ROOM))
                all.push_back(thing.node.get());
    for (SpaceNode* thing : all) {
        // What was hidden before the tea is not noted, and so does not appear after it. This also
        // drops the room's pot if it comes up a second time among the placed things.
        if (!thing || !thing->visible())
            continue;
        thing->set_visible(false);
        hidden_.emplace_back(thing);
    }
}

// Between the sill and a close-up of the room's pot there is a moment in which neither is seen: it
// does not vanish before the player's eyes.
void TeaTimeStage::keep_hidden() {
    // The view stands for the table as well: it is set after the table is made and cleared before
    // the table goes, so table_ can be used below.
    if (!view_)
        return;
    const auto* rig = gameplay_.rig;
    const bool sill_seen = !view_->gliding() || rig->camera->in_view(table_->pot_centre());
    for (const Ref<SpaceNode>& thing : hidden_)
        if (thing)
            thing->set_visible(thing == room_pot_ && !sill_seen);
}

void TeaTimeStage::leave_by_user() {
    // Only tells that the player wants to go. Whoever hears it decides whether the tea ends now or
    // plays out.
    if (active() && !leaving_)
        left.emit();
}

void TeaTimeStage::end() {
    // A second call during the way back does nothing. The table stays in sight until the view has
    // arrived, but it lets go of what the fingers hold.
    if (!active() || leaving_)
        return;
    leaving_ = true;
    table_->release();
    surface_->set_visible(false);
    view_->leave();
}

// Only now the room gets its things back: before, they would stand in the cups.
void TeaTimeStage::finish_leaving() {
    leaving_ = false;
    // Cleared first, so that keep_hidden() has no view any more and cannot hide again what is
    // shown below.
    view_.reset();
    std::exchange(table_, nullptr)->free_later();
    for (const Ref<SpaceNode>& thing : std::exchange(hidden_, {}))
        if (thing)
            thing->set_visible(true);
    if (auto* input = gameplay_.world->find<InputCoordinator>(InputCoordinator::NODE))
        input->release(std::exchange(lease_, 0));
    // Comes last: whoever hears it finds the room complete, the lease returned and the stage ready
    // for another begin().
    closed.emit();
}

void TeaTimeStage::unhandled_input(InputEvent& event) {
    if (active() && !leaving_ && event.is_cancel()) {
        event.handled = true;
        gameplay_.end_activity();
    }
}

// ---- what stands on the table

Vec3 TeaTimeStage::pot_centre() const {
    return table_ ? table_->pot_centre() : Vec3::none();
}

Vec3 TeaTimeStage::cup_place(TeaCup cup) const {
    return table_ ? table_->cup(cup).global_position() : Vec3::none();
}

float TeaTimeStage::fill(TeaCup cup) const {
    // Without a table a cup counts as full, so TeaTime::empty() does not take a missing one for
    // one that was drunk up.
    return table_ ? table_->tea(cup).fill : 1.0f;
}

bool TeaTimeStage::served() const {
    // Needs a table and does not check for it; touch() makes sure of that first.
    return table_->cup(TeaCup::PLAYER).visible() && table_->cup(TeaCup::CROW).visible();
}

// Its x axis, and the spout with it, points where the tea goes.
void TeaTimeStage::place_pot() {
    const auto standing = [](Vec3 place, Vec3 spout) {
        // The spout must be level and of length 1. Then the three axes stand at right angles, and
        // the scale is all that changes the pot's size.
        const Basis basis{spout, UP, cross(spout, UP)};
        constexpr float SCALE = TeaTable::POT_SCALE;
        return Transform{{basis.x * SCALE, basis.y * SCALE, basis.z * SCALE}, place};
    };
    const Vec3 ground = table_->global_position();
    std::array<Transform, 2> spots;
    Vec3 middle;
    for (const TeaCup cup : {TeaCup::PLAYER, TeaCup::CROW}) {
        const Vec3 place = cup_place(cup), from = POUR_FROM[index(cup)].normalized();
        // The pot stands back from the cup along from, and its spout looks the opposite way, at
        // the cup.
        Vec3 stand = place + from * (TeaTable::POUR_BACK * CUP_SCALE);
        // The crow's cup may stand higher on its stand; the pot stays on the table's own level.
        stand.y = ground.y;
        spots[index(cup)] = standing(stand, -from);
        middle += place * 0.5f;
    }
    const Vec2 screen = room();
    // The cups stand at x 0 and -0.2, so their middle is -0.1. On a wide screen the pot rests at
    // -0.1 + 0.23 = 0.13, to the right of the player's cup; on an upright one at 0.11 and farther
    // back.
    Vec3 rest = middle + (screen.x >= screen.y ? POT_SIDE : POT_SIDE_UPRIGHT);
    rest.y = ground.y;
    // The height is dropped before normalizing, or the raised cup would tilt the spout.
    table_->place_pot(spots, standing(rest, (middle - rest).flat().normalized()));
}

void TeaTimeStage::set_cup(TeaCup cup) {
    constexpr float FROM_M = 0.03f, DOWN_S = 0.14f;
    if (!table_)
        return;
    bring_cup(cup, UP * FROM_M, DOWN_S, Ease::sine_in);
    place_pot();
    // The crow's cup opens the wait for tea. The exchange lets only the first call through, so the
    // hint is not begun twice.
    if (cup != TeaCup::CROW || std::exchange(waits_for_tea_, true))
        return;
    if (!POUR_LEARNED.get())
        show_hint(HOW_TO_POUR);
    // The tea may be over by then; hint_pot() checks for that itself.
    after(0.5, [this] { hint_pot(); });
}

void TeaTimeStage::push_cup(TeaCup cup) {
    constexpr float FROM_M = 0.1f, SLIDE_S = 0.7f;
    if (table_)
        bring_cup(cup, {0.0f, 0.0f, -FROM_M}, SLIDE_S, Ease::sine_out);
}

void TeaTimeStage::bring_cup(TeaCup cup, Vec3 from, float seconds, Ease ease) {
    // A cup that is seen already stays where it is. Begun again halfway, the motion below would
    // take a place on the way for its home.
    if (table_->cup(cup).visible())
        return;
    std::vector<Ref<SpaceNode>> all{&table_->cup(cup)};
    if (cup == TeaCup::CROW && riser_)
        all.push_back(riser_);
    for (const Ref<SpaceNode>& thing : all) {
        thing->set_visible(true);
        if (gameplay_.reduce_motion())
            continue;
        // home is the resting place, read before the motion starts. The offset shrinks to nothing:
        // from 3 cm above, a t of 0.5 leaves 1.5 cm and 1 leaves none.
        thing->tween()->run(seconds, ease, [thing, from, home = thing->position()](float t) {
            thing->set_position(home + from * (1.0f - t));
        });
    }
}

// One for the crow, after those of the player.
void TeaTimeStage::put_flower(std::string_view kind) {
    if (!table_)
        return;
    // TeaTime::drop_flower() counts by the same rule to say which cup it was, so the two have to
    // agree.
    const int for_player = kind == "osmanthus" ? 1 : 2;
    const TeaCup cup = flowers_[0] < for_player ? TeaCup::PLAYER : TeaCup::CROW;
    if (cup == TeaCup::CROW && flowers_[1] > 0)
        return;
    ++flowers_[index(cup)];
    const auto aside = [this] { return random_.range(-FLOWER_SPREAD_M, FLOWER_SPREAD_M); };
    const float x = aside();
    table_->tea(cup).add_flower(kind, {x, aside()});
}

void TeaTimeStage::fill_cup(TeaCup cup, float seconds) {
    // Moves only the tea that is seen and emits no poured; the caller has to note the level
    // itself, as TeaTime::step_pour() does.
    if (table_)
        table_->tween()->to(std::max(seconds, 0.3f), Ease::linear, &table_->tea(cup).fill, 1.0f);
}

void TeaTimeStage::crow_sip(TeaCup cup) {
    constexpr float SIP_S = 0.8f;
    const bool own = cup == TeaCup::CROW;  // there it takes its time
    // A full cup of its own goes 0.8, 0.6, 0.4, 0.2, 0.1 in five sips and keeps that rest. The
    // player's goes 0.65, 0.3, 0 in three.
    const float sip = own ? 0.2f : 0.35f, least = own ? 0.1f : 0.0f;
    if (!table_)
        return;
    float& fill = table_->tea(cup).fill;
    if (fill > least)
        table_->tween()->to(SIP_S, Ease::linear, &fill, std::max(least, fill - sip));
}

void TeaTimeStage::lid_tap() {
    constexpr float HOP_M = 0.012f;
    if (!lid_)
        return;
    // Two hops at once would both set the lid's place. As they start from lid_home_ and not from
    // where the lid is, a knock in mid-air does not make it wander.
    if (lid_hops_)
        lid_hops_->stop();
    const auto hop = [this](float t) { lid_->set_position(lid_home_ + UP * (HOP_M * t)); };
    lid_hops_ = lid_->tween();
    lid_hops_->run(0.09f, Ease::sine_out, hop).run(0.16f, Ease::bounce_out, [hop](float t) {
        hop(1.0f - t);
    });
}

void TeaTimeStage::hint_pot() {
    if (!table_ || leaving_)
        return;
    SpaceNode& pot = table_->pot();
    shine(pot);
    if (gameplay_.reduce_motion())
        return;
    // Each swing begins at the angle where the last one ended, and the last ends at 0, so after
    // 0.4 s the pot is turned exactly as before.
    const Vec3 still = pot.rotation();
    auto wobble = pot.tween();
    float from = 0.0f;
    for (const float to : {7.0f, -5.0f, 2.0f, 0.0f}) {
        wobble->run(0.1f, Ease::sine_in_out, [&pot, still, from, to](float t) {
            pot.set_rotation(still + Vec3{radians(lerp(from, to, t)), 0.0f, 0.0f});
        });
        from = to;
    }
}

void TeaTimeStage::hint_cup() {
    if (!table_ || leaving_)
        return;
    shine(table_->cup(TeaCup::PLAYER));
    show_hint("手指停在杯子上，慢慢喝");
}

void TeaTimeStage::shine(SpaceNode& thing) {
    // One material for all the meshes below the thing, so a single change of colour lights them
    // together. It begins and ends with alpha 0, where it adds nothing to the picture.
    const MaterialRef glow =
        Material::plain(Tokens::GLOW.with_alpha(0.0f), {.blend = Blend::ADD, .unshaded = true});
    thing.visit([&glow](Node& below) {
        if (auto* mesh = as<MeshNode>(&below); mesh && mesh->casts_shadow())  // no tea, no steam
            mesh->set_overlay(glow);
    });
    const auto light = [glow](float t) { glow->set_color(Tokens::GLOW.with_alpha(GLOW * t)); };
    thing.tween()
        ->run(0.45f, Ease::sine_in_out, light)
        .run(0.9f, Ease::sine_in_out, [light](float t) { light(1.0f - t); });
}

void TeaTimeStage::show_hint(std::string_view words) {
    hint_->set_text(words);
    tells_how_ = true;
    lay_out();
    hint_->fade_to(1.0f, 0.4f);
}

void TeaTimeStage::hide_hint() {
    // Called for every bit of tea that flows; only the first call after a hint starts the fade.
    if (std::exchange(tells_how_, false))
        hint_->fade_to(0.0f, 0.5f);
}

void TeaTimeStage::on_poured(TeaCup, float) {
    idle_s_ = 0.0f;
    // Asked first, so that the setting is written once and not with all that is poured.
    if (!POUR_LEARNED.get())
        POUR_LEARNED.set(true);
    hide_hint();
}

// ---- fingers

void TeaTimeStage::touch(InputEvent& event) {
    using enum Pointer::Phase;
    if (!active() || leaving_)
        return;
    // While tea is on, nothing that reaches this surface goes on to the room behind it, not even a
    // touch that is ignored below.
    event.handled = true;
    if (event.kind == InputEvent::Kind::wheel)
        return view_->wheel(event.relative.y);
    const auto pointer = pointer_of(event);
    if (!pointer || pointer->finger < Pointer::MOUSE)
        return;
    const Vec2 at = pointer->point;
    const auto known = std::ranges::find(fingers_, pointer->finger, &Finger::id);
    const bool ends = pointer->phase == LIFT || pointer->phase == CANCEL;
    // Only fingers that were put down here are followed. One that was already on the screen when
    // tea began stays unknown, and its moves and lifting are passed over.
    if (pointer->phase == PRESS && known == fingers_.end())
        fingers_.push_back({pointer->finger, at});
    else if (known == fingers_.end())
        return;
    else if (ends)
        fingers_.erase(known);
    else
        known->at = at;

    if (fingers_.size() >= 2)
        return pinch(pointer->phase == PRESS);
    // Further fingers hold neither pot nor cup. When one is lifted and just the first remains,
    // that one takes up again what the pinch has interrupted.
    if (pointer->finger > 0) {
        if (ends && fingers_.size() == 1 && fingers_[0].id == 0)
            go_on(fingers_[0].at);
        return;
    }
    if (pointer->phase == PRESS) {
        const bool on_pot = table_->hit_pot(at);
        if (on_pot)
            idle_s_ = 0.0f;
        // The press decides for the whole touch: the pot, or a cup once both are served, belongs
        // to the table, and anything else turns the view.
        looking_ = !on_pot && !(served() && table_->cup_at(at));
        if (looking_)
            return view_->begin_look(at);
        if (!served()) {  // there is nothing to pour into, but the lid can be knocked at
            lid_tap();
            return table_->signals().tap.emit(0.7f);
        }
    }
    if (!looking_)
        table_->handle_input(event);
    else if (ends)
        looking_ = false;
    else
        view_->look(at);
}

void TeaTimeStage::pinch(bool begins) {
    const Vec2 a = fingers_[0].at, b = fingers_[1].at, middle = (a + b) / 2.0f;
    if (!begins)
        return view_->pinch(distance(a, b), middle);
    // Kept just when the second finger comes. At a third, looking_ is already false and would wipe
    // out what the first finger was doing.
    if (fingers_.size() == 2)
        looked_ = looking_;
    looking_ = false;
    // Lets go of pot and cup, so that nothing is poured or drunk while the view is pinched.
    table_->release();
    view_->begin_pinch(distance(a, b), middle);
}

// It may have been a palm: the pot and the sip are still in the first finger's hand.
void TeaTimeStage::go_on(Vec2 point) {
    looking_ = looked_;
    if (looking_)
        view_->begin_look(point);
    else if (served())
        table_->go_on(point);
}

void TeaTimeStage::notice(Notice what) {
    CanvasLayer::notice(what);
    if (what != Notice::paused)
        return;
    // The lifting of these fingers may not be heard during a pause. Left in the list, they would
    // make the next single touch a pinch.
    fingers_.clear();
    looking_ = false;
    if (table_)
        table_->release();
}

void TeaTimeStage::process(double dt) {
    const auto seconds = static_cast<float>(dt);
    if (!table_)
        return;
    keep_hidden();
    // A talk has its own way out in the same corner; one that waits for the tea shows nothing.
    const auto* talk = gameplay_.director;
    back_->set_visible(!talk->is_busy() || talk->waits_for("tea_done"));
    view_->step(seconds);
    // Nothing below happens on the way in or out, so the time until the hint does not count yet.
    if (view_->gliding())
        return;
    // Reached when the way back is over. Table and view are gone after it, so the frame has to end
    // here.
    if (leaving_)
        return finish_leaving();
    const bool full = fill(TeaCup::PLAYER) >= FULL && fill(TeaCup::CROW) >= FULL;
    waits_for_tea_ = waits_for_tea_ && !full;
    // The clock runs only while tea is awaited and the pot stands untouched. A press on the pot or
    // any flow sets it back, and hinted_ allows this reminder once a tea.
    if (!waits_for_tea_ || hinted_ || pot_held())
        return;
    idle_s_ += seconds;
    if (idle_s_ >= HINT_AFTER_S) {
        hinted_ = true;  // whoever has poured before may have forgotten how
        hint_pot();
        show_hint(HOW_TO_POUR);
    }
}
