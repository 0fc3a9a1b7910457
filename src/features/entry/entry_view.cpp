/*
 * Draws the arrival from an `EntryMoment` and passes the player's touches on as signals. `entered`
 * builds two layers: darkness and the tin on the lower one, touch, light, hint and retry button on
 * the upper. `show` is the way in for each new moment: it builds the tin when first needed,
 * decides what is visible, poses the box and then sets the light. `layout` places what depends on
 * the screen's size and shows the stored moment again. `mouth_`, worked out while the box is
 * posed, is shared by the glow, the light and the portal.
 */
#include "features/entry/entry_view.h"

#include <algorithm>
#include <cmath>

#include "features/entry/entry_portal.h"
#include "features/entry/entry_stage.h"
#include "features/room_set/tin_box.h"
#include "platform/base/numbers.h"
#include "platform/canvas/button.h"
#include "platform/canvas/canvas_stage.h"
#include "platform/canvas/label.h"
#include "platform/canvas/picture_box.h"
#include "platform/canvas/space_view.h"
#include "platform/space/camera.h"
#include "platform/space/environment.h"
#include "platform/space/light.h"
#include "platform/space/mesh_shapes.h"
#include "platform/space/model_node.h"
#include "platform/space/particles.h"
#include "platform/space/space_world.h"
#include "platform/tree/scene_tree.h"
#include "ui/tokens.h"

namespace {

constexpr int BEHIND_LAYER = 80;  // below whatever keeps touches from the room
constexpr const char* TIN = "assets/generated/props/tin_box_01";

constexpr Vec3 EYE{0.0f, 0.32f, 0.46f}, LOOK{0.0f, 0.02f, 0.0f};
constexpr Vec3 OPEN_LID{0.0f, 0.38f, -0.21f};  // what of it has to be seen
constexpr float BACK_M = 2.0f;                 // no perspective: only so that nothing is cut off

constexpr float SWING_DEG = 112.0f, FAR_SIZE = 0.58f;
constexpr float LEAST_LIFT_M = 0.03f, LIFT_PT = 60.0f;
constexpr float FLOAT_PT = 24.0f, BOB_PT = 3.0f, BOB_S = 4.0f;
constexpr float RATTLE_S = 0.55f, RATTLE_HZ = 7.0f, RATTLE_ROLL = 0.09f, RATTLE_M = 0.006f;

// The states in which the tin is posed anew at each `show`. PORTAL is left out on purpose: there
// the last pose stays as it was.
bool shows_box(EntryState state) {
    switch (state) {
        case EntryState::DARK_CONVERSATION:
        case EntryState::APPEARING:
        case EntryState::BOX_IDLE:
        case EntryState::OPENING:
        case EntryState::SNAP_BACK:
        case EntryState::LIGHT_FILL:
            return true;
        default:
            return false;
    }
}

// The states without the dark backdrop. LOADING, LAUNCH_TO_DARK and DARK are in neither list, so
// they show darkness alone.
bool shows_room(EntryState state) {
    switch (state) {
        case EntryState::RETURNING:
        case EntryState::ALL_WHITE:
        case EntryState::REVEAL:
        case EntryState::GREETING_PAUSE:
        case EntryState::SAVE_FAILED:
        case EntryState::PORTAL:
        case EntryState::PUSH_IN:
        case EntryState::HANDED_TO_DIALOGUE:
            return true;
        default:
            return false;
    }
}

}  // namespace

void EntryView::entered() {
    behind_ = &make<CanvasLayer>("Behind", BEHIND_LAYER, CanvasLayer::Unit::POINTS);
    dark_ = &behind_->make<ColorBox>("Dark", Tokens::ENTRY_DARK);
    dark_->fill_parent();
    dark_->set_pointer_mode(PointerMode::IGNORE);

    auto& over = make<CanvasLayer>("Over", Tokens::LAYERS.system, CanvasLayer::Unit::READING);
    touch_ = &over.make<Control>("Touch");
    touch_->fill_parent();
    touch_->set_theme(Tokens::make_theme(*touch_));
    touch_->touched.connect(this, [this](InputEvent& event) {
        if (const auto pointer = pointer_of(event))
            pointer_moved.emit(*pointer);
    });

    light_paint_ = std::make_shared<Material>("features/entry/entry_light");
    light_ = &touch_->make<ColorBox>("Light");
    light_->fill_parent();
    light_->set_pointer_mode(PointerMode::IGNORE);
    light_->set_material(light_paint_);

    hint_ = &touch_->make<Label>("Hint", "点一下打开");
    hint_->set_color(Tokens::ON_ROOM.with_alpha(0.72f));
    hint_->set_align(Align::CENTER, Align::CENTER);
    hint_->set_pointer_mode(PointerMode::IGNORE);

    retry_ = &touch_->make<Button>("Retry", "没能保存，再试一次");
    retry_->pressed.connect(this, [this] { retry_pressed.emit(); });

    tree()->resized.connect(this, &EntryView::layout);
    // Comes last, because `layout` uses the hint, the button and the light's material, and ends in
    // `show`.
    layout();
}

void EntryView::leaving() {
    // Uncovers the room only if this view had covered it, so that leaving halfway does not keep
    // the room hidden.
    if (std::exchange(hides_room_, false))
        SpaceWorld::main(*tree()).covered = false;
}

// --- The tin ---

void EntryView::build_box() {
    // Made before the box, so that it lies behind the tin.
    glow_ = &behind_->make<ColorBox>("Glow");
    glow_->set_pointer_mode(PointerMode::IGNORE);
    glow_->set_material(std::make_shared<Material>("features/entry/entry_glow"));

    box_ = &behind_->make<SpaceView>("Box");
    box_->set_clear(!new_opening_);
    box_->fill_parent();
    group_ = &box_->make<SpaceNode>("Group");
    auto tin = std::make_unique<TinBox>();
    tin->set_name("Tin");
    tin->add(make_model(TIN)).set_name("Model");
    tin_ = &group_->add(std::move(tin));
    // Has to run before the stage or the inner light is made, since both are placed by
    // `opening_at_`. The group has not been moved yet, so the positions read are those of the tin
    // at rest.
    find_mouth();

    camera_ = &box_->make<Camera>("Camera");
    camera_->set_transform(Transform::looking_at(EYE + (EYE - LOOK).normalized() * BACK_M, LOOK));

    if (new_opening_) {
        stage_ = &box_->make<EntryStage>("Stage", opening_at_);
    } else {
        Environment& air = box_->make<EnvironmentNode>("Air").environment;
        air.ambient_color = Color::hex(0xfff0d5);
        air.ambient_energy = 0.42f;
        auto& key = box_->make<SunLight>("Key");
        key.set_rotation({radians(-40.0f), radians(-25.0f), 0.0f});
        key.color = Color::hex(0xfff1da);
        key.energy = 1.15f;
        add_inner_light();
    }
    // This ends in `show`, which goes on past the building step now that `box_` is set.
    layout();
}

void EntryView::find_mouth() {
    auto* model = tin_->find("Model");
    const auto at = [&](const char* name) { return model->find_below<SpaceNode>(name); };
    lid_ = at("LidAnchor");
    if (const SpaceNode* mouth = at("OpeningCenter"))
        opening_at_ = mouth->global_position();
    // The way from the lid's anchor to its hinge, which `pose_lid` turns. If either node is
    // missing, `hinge_` keeps its earlier value.
    if (const SpaceNode* hinge = at("HingeReference"); hinge && lid_)
        hinge_ = hinge->global_position() - lid_->global_position();
    if (Node* inside = at("ContentAnchor"))
        inside->set_visible(false);  // the keepsakes come later
}

void EntryView::add_inner_light() {
    inner_glow_ = std::make_shared<Material>("features/entry/mouth_glow");
    auto& pool = group_->make<MeshNode>("InnerGlow");
    pool.set_mesh(make_plane({0.24f, 0.16f}));
    pool.set_material(inner_glow_);
    pool.set_position(opening_at_ - UP * 0.004f);
    pool.set_casts_shadow(false);

    inner_light_ = &group_->make<PointLight>("InnerLight");
    inner_light_->color = {1.0f, 0.84f, 0.58f};
    inner_light_->range = 0.16f;
    inner_light_->energy = 0.0f;
    inner_light_->set_position(opening_at_ + UP * 0.01f);

    ParticleLook look;
    look.count = 46;
    look.life_s = 1.5f;
    look.box = {0.2f, 0.01f, 0.12f};
    look.spread_deg = 38.0f;
    look.speed_from = 0.1f;
    look.speed_to = 0.26f;
    look.drag = 0.3f;
    look.size_from = 0.006f;
    look.size_to = 0.016f;
    look.blend = Blend::ADD;
    look.color_over_life = {{0.0f, {1.0f, 0.97f, 0.88f, 0.0f}},
                            {0.15f, {1.0f, 0.95f, 0.8f, 1.0f}},
                            {1.0f, {1.0f, 0.85f, 0.6f, 0.0f}}};
    sparks_ = &group_->make<Particles>("Sparks", look);
    sparks_->set_position(opening_at_);
    // `show_box` turns the sparks on while the lid opens and the light spreads, and `show` turns
    // them off once the box is gone.
    sparks_->set_emitting(false);
}

// Chosen so that a width of 0.24 takes up 54% of the screen's width. At 400 by 800 this gives
// about 0.89; at 800 by 400 it would give 0.22, so the floor of 0.72 keeps the tin from filling a
// wide screen.
float EntryView::camera_height() const {
    const Vec2 screen = tree()->content_size();
    return std::max(0.24f * screen.y / (0.54f * screen.x), 0.72f);
}

void EntryView::layout() {
    const Vec2 view = CanvasLayer::of(*touch_)->room();
    hint_->set_font_size(Tokens::TYPE.secondary);
    hint_->set_rect({{0.0f, view.y * 0.82f}, {view.x, 40}});
    Tokens::make_white_button(*retry_, *retry_, Tokens::TYPE.body, 56);
    const float width = std::min(view.x * 0.8f, 320.0f);
    retry_->set_rect({{(view.x - width) / 2.0f, view.y * 0.7f}, {width, 56}});
    light_paint_->set("aspect", view.x / std::max(view.y, 1.0f));
    show(now_);
}

// --- The moment ---

void EntryView::show(const EntryMoment& moment) {
    // Stored before anything else, because `build_box` comes back here through `layout` with
    // `now_`.
    now_ = moment;
    const bool box = shows_box(now_.state);
    // LAUNCH_TO_DARK does not show the tin but builds it, so the loading is done before the voice
    // is heard.
    if (!box_ && (box || now_.state == EntryState::LAUNCH_TO_DARK))
        return build_box();

    dark_->set_visible(!shows_room(now_.state));
    // The room need not be drawn before the lid is within reach.
    const bool hides = now_.state == EntryState::DARK || now_.state == EntryState::APPEARING ||
                       now_.state == EntryState::DARK_CONVERSATION;
    // Writes to the world only when the answer changes.
    if (std::exchange(hides_room_, hides) != hides)
        SpaceWorld::main(*tree()).covered = hides;
    // The player answers the voice.
    touch_->set_pointer_mode(now_.state == EntryState::DARK_CONVERSATION ? PointerMode::IGNORE
                                                                         : PointerMode::STOP);
    hint_->set_visible(now_.state == EntryState::BOX_IDLE && now_.state_s >= EntryTimes{}.hint);
    retry_->set_visible(now_.state == EntryState::SAVE_FAILED);

    if (box_) {
        // During PORTAL the box stays visible though not shown, because the portal is given its
        // texture.
        box_->set_visible(box || now_.state == EntryState::PORTAL);
        box_->set_shown(box);
        glow_->set_visible(box && !new_opening_);
        if (box)
            show_box();
        else if (sparks_)
            sparks_->set_emitting(false);
    }
    // Must follow `show_box`, which works out the `mouth_` that the light spreads from.
    show_light();
}

void EntryView::show_light() {
    const EntryTimes times = EntryTimes::of(now_.reduced_motion);
    float fill = 0.0f, opacity = 0.0f, rays = 0.0f;
    switch (now_.state) {
        case EntryState::BOX_IDLE:
        case EntryState::SNAP_BACK:
        case EntryState::OPENING:
            rays = smoothstep(0.15f, 1.0f, now_.opening) * 0.85f;
            break;
        case EntryState::LIGHT_FILL:
            // Starts slowly and then rushes: halfway through the time only about 0.19 is filled.
            fill = std::pow(std::min(1.0f, now_.state_s / times.fill), 2.4f);
            opacity = rays = 1.0f;
            break;
        case EntryState::ALL_WHITE:
            fill = opacity = 1.0f;
            break;
        case EntryState::REVEAL:
            fill = 1.0f;
            // Falls fast and ends softly: halfway through, opacity is already about 0.29.
            opacity = 1.0f - std::sin(std::min(1.0f, now_.state_s / times.reveal) * PI / 2.0f);
            rays = opacity;
            break;
        case EntryState::SAVE_FAILED:
            fill = 1.0f, opacity = 0.25f;
            break;
        default:
            break;
    }
    // With no rays, the light layer is visible only in states that set an opacity.
    if (now_.reduced_motion || new_opening_)
        rays = 0.0f;
    light_->set_visible(opacity > 0.0f || rays > 0.0f);
    light_paint_->set("center", mouth_);
    light_paint_->set("fill", fill);
    light_paint_->set("opacity", opacity);
    light_paint_->set("rays", rays);
}

void EntryView::show_box() {
    const bool still = now_.reduced_motion;
    const Vec2 screen = behind_->room();
    const float size = lerp(FAR_SIZE, 1.0f, now_.near);
    // A larger height makes the tin smaller: with `near` at 0 the height is divided by 0.58, so
    // the tin appears at 58% of its full size.
    camera_->ortho_height = camera_height() / size;

    const float bob = still ? 0.0f : BOB_PT * std::sin(TAU * now_.elapsed_s / BOB_S);
    const float shift = still ? 0.0f : -FLOAT_PT * now_.near + bob;
    // Turns points into the camera's units. Moving the camera down lifts the tin on the screen: 24
    // points of 800, at a height of 0.89, are about 0.027.
    const float float_m = shift / screen.y * camera_->ortho_height;
    // On a screen that lies down the open lid needs room above it.
    const Vec3 up = camera_->transform().basis.y;
    // How far the open lid would stick out over the view's upper edge. With `near` at 1 and no
    // bob, that is about 0.10 at 800 by 400, while at 400 by 800 the lid just fits and `rise` is
    // 0.
    const float lid_out = dot(up, OPEN_LID - LOOK) - float_m - camera_->ortho_height / 2.0f;
    const float rise = std::max(0.0f, lid_out) * smoothstep(0.0f, 1.0f, now_.opening);
    // Built from the constants each time, so repeated calls for one moment do not add up.
    camera_->set_position(EYE + (EYE - LOOK).normalized() * BACK_M + up * (float_m + rise));

    float rattle = 0.0f;
    // Nearly four swings that die away evenly to 0 at 0.55 s, so the box comes to rest without a
    // jump. `since_rattle_s` starts at 9, which means no rattle.
    if (!still && now_.since_rattle_s <= RATTLE_S)
        rattle = std::sin(TAU * RATTLE_HZ * now_.since_rattle_s) *
                 (1.0f - now_.since_rattle_s / RATTLE_S);
    group_->set_rotation({0.0f, 0.0f, RATTLE_ROLL * rattle});
    group_->set_position({RATTLE_M * rattle, 0.0f, 0.0f});

    pose_lid();
    if (stage_)
        stage_->set_open(now_.opening);
    const float light = smoothstep(0.1f, 0.8f, now_.opening);
    if (inner_light_) {
        inner_glow_->set("amount", light);
        inner_light_->energy = 0.7f * light;
        sparks_->set_emitting(
            !still && (now_.state == EntryState::OPENING || now_.state == EntryState::LIGHT_FILL));
    }
    // Only right once the camera has its height and position for this moment. It is a share of the
    // view, so it holds for layers with other units.
    mouth_ = camera_->project(opening_at_) / camera_->view_size();

    const float fade = now_.state == EntryState::DARK_CONVERSATION
                           ? std::min(1.0f, now_.state_s / EntryTimes{}.box_fade)
                           : 1.0f;
    box_->set_opacity(fade);
    const Vec2 pool = screen * Vec2{0.76f, 0.72f} * size;
    glow_->set_rect({mouth_ * screen - pool / 2.0f, pool});
    // Breathes between 0.33 and 0.57 of its strength every 2.4 s.
    glow_->set_opacity(fade * lerp(0.22f, 1.0f, now_.near) *
                       (0.45f + 0.12f * std::sin(TAU * now_.elapsed_s / 2.4f)));
}

// It turns about its hinge and rises a little on the way.
void EntryView::pose_lid() {
    const float swing = radians(SWING_DEG) * smoothstep(0.0f, 1.0f, now_.opening);
    // Screen points covered by one unit of upward movement, less than the plain scale because the
    // camera looks down at a slant.
    const float per_metre =
        behind_->room().y / camera_->ortho_height * std::abs(camera_->global_transform().basis.y.y);
    const float lift = std::max(LEAST_LIFT_M, LIFT_PT / std::max(1.0f, per_metre));
    // Rises and falls within the first half of the opening: highest at 0.25, back to 0 at 0.5.
    const float bump = lift * 0.15f * std::sin(std::min(1.0f, 2.0f * now_.opening) * PI);
    // Turning about the anchor alone would carry the hinge away. Adding `hinge_ - turned` brings
    // it back, and with the lid shut the two are equal, so there is no offset.
    const Vec3 turned = Quat::axis_angle({1.0f, 0.0f, 0.0f}, -swing) * hinge_;
    tin_->set_lid_pose(hinge_ - turned + UP * bump, {-swing, 0.0f, 0.0f});
    // With little motion the lid vanishes at half open instead of being seen through the whole
    // swing.
    if (lid_)
        lid_->set_visible(!now_.reduced_motion || now_.opening < 0.5f);
}

void EntryView::open_portal(float seconds, std::function<void()> done) {
    // The portal starts from the `mouth_` of the last posed box, so the box must have been shown
    // before. It is a child of `touch_`, above the room and the dark.
    touch_->add(std::make_unique<EntryPortal>(box_ ? box_->texture() : nullptr, mouth_, seconds,
                                              std::move(done)));
}
