/*
 * Offers a can to touch beside the planter and turns that touch into watering. process() asks
 * wanted() every frame and, when the answer changes, lets the can grow in or shrink away. Touches
 * come in as a DirectHandler: from afar tap() activates the plant, while in close-up a tap or a
 * press and release leads to use(). That either begins the WateringMode or refuses with a rocking
 * can and a floating note. shown_ says whether the can is offered, which ends before it is out of
 * sight.
 */
#include "features/garden/watering_can.h"

#include "features/garden/garden_service.h"
#include "features/garden/harvest_pop.h"
#include "features/garden/peanut_planter.h"
#include "features/garden/watering_mode.h"
#include "features/household/household.h"
#include "features/touch/world_interactions.h"
#include "platform/base/numbers.h"
#include "platform/canvas/canvas_stage.h"
#include "platform/canvas/label.h"
#include "platform/space/camera.h"
#include "platform/space/model_node.h"
#include "platform/space/space_world.h"
#include "room/inspection.h"
#include "ui/tokens.h"

namespace {

constexpr const char *PLANT = "peanut", *NO_DROP = "金雨滴还没攒好";

// Metres, in the planter.
constexpr Vec3 SPOT{-0.1f, 0.0f, 0.125f};  // before it: also an upright phone shows that
constexpr float COMES_FROM = -0.02f, LIFTED = 0.012f;
constexpr float SMALL = 0.01f, SWELLS = 1.06f;  // of its size
constexpr float TOUCH = 44.0f;                  // points, at least
constexpr float ROCKS_DEG[]{8.0f, -6.0f, 3.0f, 0.0f};
constexpr float ROCK_S = 0.09f;

}  // namespace

WateringCan::WateringCan() {
    body_ = &make<SpaceNode>("Body");
    body_->add(make_model("assets/generated/props/watering_can_01"));
    body_->set_scale(SMALL);
    set_top_level(true);
    set_visible(false);
}

void WateringCan::bind(Household& gameplay, WateringMode& watering) {
    gameplay_ = &gameplay;
    watering_ = &watering;
    notes_ =
        &make<CanvasLayer>("WateringCanNotes", Tokens::LAYERS.markers, CanvasLayer::Unit::POINTS);
    gameplay.interactions->add_direct_handler(*this);
}

// Without a drop as well: then it tells what is missing.
bool WateringCan::wanted() const {
    const GardenStatus plant = gameplay_->garden->status();
    return gameplay_->initialized && gameplay_->planter && plant.planted && !plant.ready &&
           plant.seconds_to_water <= 0 && !watering_->active() && gameplay_->harvest &&
           !gameplay_->harvest->harvestable() && !gameplay_->harvest->active();
}

void WateringCan::process(double) {
    // Only a change starts a tween; calling set_shown() each frame would start it over and over.
    if (const bool wants = wanted(); wants != shown_)
        set_shown(wants);
}

void WateringCan::set_shown(bool on) {
    shown_ = on;
    if (on)  // the planter is never moved
        set_global_transform(gameplay_->planter->global_transform() *
                             Transform(Quat::axis_angle(UP, PI), SPOT));
    // A shrinking can that is wanted again must lose its old tween, or that would still hide it at
    // the end.
    if (comes_)
        comes_->stop();
    // shown_ is already false here, and the press is cancelled, so a finger still on the can
    // starts no watering.
    if (!on)
        end_pointer(true);
    // The scale has to be set as well, since the constructor leaves the body at SMALL.
    if (gameplay_->reduce_motion()) {
        set_visible(on);
        body_->set_scale(1.0f);
        body_->set_position({});
        return;
    }
    const auto size = [this](float from, float to) {
        return [this, from, to](float t) { body_->set_scale(lerp(from, to, t)); };
    };
    comes_ = tween();
    if (on) {
        set_visible(true);
        comes_->run(0.38f, Ease::back_out, size(SMALL, 1.0f))
            .with()
            .run(0.3f, Ease::quad_out,
                 [this](float t) { body_->set_position(UP * (COMES_FROM * (1.0f - t))); });
    } else {
        // Hidden only once it has shrunk. Until then hit() already turns touches away, because
        // shown_ is false.
        comes_->run(0.08f, Ease::linear, size(1.0f, SWELLS))
            .run(0.24f, Ease::back_in, size(SWELLS, SMALL))
            .call([this] { set_visible(false); });
    }
}

// ---- touch

Rect WateringCan::seen() const {
    // The rectangle round the eight projected corners of the mesh's box. A single corner behind
    // the camera makes it empty, since such a point has no useful place on the screen.
    const Camera* camera = SpaceWorld::of(*this).camera();
    const auto* mesh = body_->first_below<MeshNode>();
    if (!camera || !mesh)
        return {};
    const Box box = mesh->global_bounds();
    std::optional<Rect> around;
    for (int corner = 0; corner < 8; ++corner) {
        if (camera->behind(box.corner(corner)))
            return {};
        const Rect point{camera->project(box.corner(corner)), {}};
        around = around ? around->merged(point) : point;
    }
    // Points become screen units here: at a scale of 2 the touch area is at least 88 wide and
    // high, however small the can looks.
    const float least = TOUCH * notes_->scale();
    return Rect::around(around->center(), max(around->size, Vec2{least, least}));
}

bool WateringCan::hit(Vec2 point) const {
    return shown_ && gameplay_->inspection->may_touch() && seen().contains(point);
}

bool WateringCan::in_close_up() const {
    return gameplay_->inspection->in_close_up(PLANT);
}

bool WateringCan::tap(Vec2 point) {
    if (!hit(point))
        return false;
    if (in_close_up()) {
        use();
        return true;
    }
    // From afar a fingertip reaches over its neighbours, which answer for themselves.
    Inspection& room = *gameplay_->inspection;
    // The can takes the touch only if nothing else or the plant itself lies under the finger;
    // false leaves it to the others.
    const std::string under = room.target_at(point);
    if (!under.empty() && under != PLANT)
        return false;
    room.activate(PLANT, true);
    return true;
}

void WateringCan::begin_pointer(Vec2 point) {
    // A press still held is cancelled first, so that its lift is undone and it does not count as a
    // use.
    end_pointer(true);
    if (!in_close_up() || !hit(point))
        return;
    pressed_ = true;
    lift(true);
}

bool WateringCan::drag_pointer(Vec2) {
    return pressed_;
}

bool WateringCan::end_pointer(bool cancelled) {
    // Clears the flag before anything else, so a second call finds no press and use() runs at most
    // once for each.
    if (!std::exchange(pressed_, false))
        return false;
    lift(false);
    if (!cancelled && shown_)
        use();
    return true;
}

void WateringCan::lift(bool on) {
    if (gameplay_->reduce_motion())
        return;
    if (lifts_)
        lifts_->stop();
    lifts_ = body_->tween();
    // Starts from the present height, so letting go halfway up does not make the body jump.
    lifts_->run(on ? 0.1f : 0.16f, Ease::quad_out,
                [this, from = body_->position().y, to = on ? LIFTED : 0.0f](float t) {
                    body_->set_position(UP * lerp(from, to, t));
                });
}

void WateringCan::use() {
    // Only missing drops are answered here; whatever else may stand in the way is left to begin().
    if (gameplay_->garden->why_no_water() == "not_enough_drops")
        refuse();
    else
        watering_->begin();
}

void WateringCan::refuse() {
    pressed_without_drop.emit();
    if (!gameplay_->reduce_motion()) {
        const auto rocks = body_->tween();
        float from = 0.0f;
        // Swings from 0 to 8, -6, 3 and back to 0 degrees, 0.09 s each and 0.36 s in all. Each
        // step captures its own copy of from, which moves on right after.
        for (const float to : ROCKS_DEG) {
            rocks->run(ROCK_S, Ease::sine_in_out, [this, from, to](float t) {
                body_->set_rotation({0.0f, 0.0f, radians(lerp(from, to, t))});
            });
            from = to;
        }
    }
    float_note(NO_DROP);
}

void WateringCan::float_note(std::string_view text) {
    constexpr float ABOVE = 6, RISES = 28, COMES_S = 0.15f, RISES_S = 1.6f, STAYS_S = 1.15f,
                    GOES_S = 0.45f;
    // Quick touches would otherwise pile their notes on top of each other.
    for (const auto& older : notes_->children())
        older->free_later();
    auto& note = notes_->make<Label>("WateringCanNote", text);
    note.set_pointer_mode(PointerMode::IGNORE);
    note.set_font(Font::load(Tokens::FONT_VOICE));
    note.set_font_size(Tokens::TYPE.title);
    note.set_color(Tokens::ON_ROOM);
    note.set_outline(2, Tokens::SPEECH_OUTLINE);
    note.set_shadow(Tokens::SPEECH_OUTLINE.with_alpha(0.45f), {}, 0.0f, 10.0f);
    note.set_wrap(false);
    const Vec2 size = note.natural_size();
    const Rect can = seen();
    // std::clamp needs its upper bound to be no less than the lower. With a room 320 wide and
    // words 340 wide the upper would be 320 - 340 - 6 = -26, so it is raised to ABOVE and the
    // words start at the left edge.
    const Vec2 over = notes_->from_screen({can.center().x, can.position.y});
    // However near the edge the can stands, the words are read whole.
    const Vec2 place{
        std::clamp(over.x - size.x / 2, ABOVE, std::max(ABOVE, notes_->room().x - size.x - ABOVE)),
        over.y - ABOVE - size.y};
    note.set_rect({place, size});
    note.set_opacity(0.0f);
    // The fade waits 1.15 s and takes 0.45 s, so it ends together with the rise at 1.6 s; then the
    // note frees itself.
    const float rises = gameplay_->reduce_motion() ? 0.0f : RISES;
    note.tween()
        ->run(COMES_S, Ease::linear, [&note](float t) { note.set_opacity(t); })
        .with()
        .run(RISES_S, Ease::sine_out,
             [&note, place, rises](float t) { note.set_position(place - Vec2{0, rises * t}); })
        .with()
        .run(GOES_S, Ease::linear, [&note](float t) { note.set_opacity(1.0f - t); })
        .delay(STAYS_S)
        .call([&note] { note.free_later(); });
}
