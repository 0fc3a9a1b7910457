/*
 * Keeps two sashes and two curtains between what is stored and what is seen. The record in
 * committed_ says how far the player wants each part, drawn_at_most_ holds a curtain back for a
 * while, and shown() joins both into the goal for animate(). Taps and drags go through
 * save_amount(), which writes the record; sync() reads it back whenever the layout changes. Until
 * the player has touched the sashes, they follow the weather and nothing about them is stored.
 * bind() must come before anything else.
 */
#include "features/at_window/window_interaction.h"

#include <algorithm>
#include <cmath>

#include "core/game_session.h"
#include "features/crow/crow_behavior.h"
#include "features/crow/crow_brain.h"
#include "features/household/household.h"
#include "features/shop/shop_service.h"
#include "features/talk_scenes/room_director.h"
#include "features/touch/world_interactions.h"
#include "features/ui/world_ui.h"
#include "features/window/curtain.h"
#include "features/window/curtain_wind.h"
#include "features/window/window_bars.h"
#include "platform/base/frame_step.h"
#include "platform/base/numbers.h"
#include "platform/space/model_library.h"
#include "platform/space/space_world.h"
#include "room/house.h"
#include "room/inspection.h"
#include "sky/outside_vista.h"
#include "ui/tokens.h"

namespace {

constexpr const char* SAVE_FAILED = "没有保存成功，请再试一次。";
// For an amount of 1; the signs differ because the hinges are on opposite sides.
constexpr float OPEN_DEG[]{100.0f, -100.0f};  // left, right
constexpr float SASH_S = 0.8f, CURTAIN_S = 0.9f, FRAME_FADE_S = 0.2f;
constexpr float REACH_M = 40.0f;
constexpr float CURTAIN_SPAN_M = 0.7f;
// A drag, in points.
constexpr float BEGINS_PT = 6.0f, LEAST_WAY_PT = 88.0f, LEAST_TRAVEL_PT = 4.0f;
constexpr float ACROSS = 1.2f;    // so much more across than along: it was meant for the view
constexpr float AT_STOP = 0.01f;  // it goes no further that way: so was this

// How the sashes stand on a dry day before the player has touched them.
constexpr std::array<float, 2> DRY_DAY{0.27f, 0.82f};
constexpr float LOOK_S = 1.0f;

constexpr float VISIT_FROM_S = 45.0f, VISIT_TO_S = 100.0f, VISIT_OPEN = 0.1f;

// Together with side_of() this names the place in the saved record, so changed words would no
// longer find what players have stored.
const char* group_of(WindowInteraction::Part part) {
    return part.kind == WindowInteraction::Kind::SASH ? "open" : "curtains";
}
const char* side_of(WindowInteraction::Part part) {
    return part.left ? "left" : "right";
}
// Sashes are 0 and 1, curtains 2 and 3, the left one first. PARTS has the same order, and
// process() asks for moving_[2] and moving_[3] by number.
std::size_t place_of(WindowInteraction::Part part) {
    return (part.kind == WindowInteraction::Kind::SASH ? 0u : 2u) + (part.left ? 0u : 1u);
}

// So far a curtain may be drawn that leaves free what is between `left` and `right`.
float drawn_beside(const Curtain& cloth, float left, float right) {
    constexpr float GATHERED_M = 1.34f;  // from the middle of the window
    // Amount 1 reaches the middle, 0 is fully gathered. To leave free what begins 0.67 m left of
    // the middle, the left curtain may be drawn by half. A span wholly on the other side gives
    // more than 1, which is cut to 1: no limit.
    return std::clamp(1.0f - (cloth.left() ? -left : right) / GATHERED_M, 0.0f, 1.0f);
}

// look_after_itself() and save_amount() take the first two as the sashes, clear_view() the last
// two as the curtains.
constexpr WindowInteraction::Part PARTS[]{{WindowInteraction::Kind::SASH, true},
                                          {WindowInteraction::Kind::SASH, false},
                                          {WindowInteraction::Kind::CURTAIN, true},
                                          {WindowInteraction::Kind::CURTAIN, false}};

}  // namespace

void WindowInteraction::bind(Household& gameplay) {
    gameplay_ = &gameplay;
    join_group("mossglade_window");
    Node& world = *gameplay.world;
    if (const auto* unit = world.find<SpaceNode>("WindowUnit"))
        set_position(unit->global_position());
    for (const bool left : {true, false}) {
        const std::string side = left ? "left" : "right";
        const std::size_t i = left ? 0 : 1;
        hinges_[i] = world.find_below<SpaceNode>("Hinge_" + side);
        handles_[i] = world.find_below<SpaceNode>("Handle_" + side);
        const auto* glass = world.find_below<MeshNode>("Glass_" + side);
        // Without a hinge or its glass this side gets no touch area, and without both hinges
        // frame_available() admits only the fixed frame.
        if (!hinges_[i] || !glass)
            continue;
        constexpr float BARS = 0.05f;
        // The box is widened by 5 cm, so the wood around the glass can be touched too. It hangs on
        // the hinge and swings with the sash.
        const Box pane = (glass->transform() * glass->local_bounds()).grown(BARS);
        panes_[i] = &hinges_[i]->make<PickBox>("SashArea");
        panes_[i]->layers = 0;  // only these rays find it
        panes_[i]->set_position(pane.center());
        panes_[i]->size = pane.size();
    }
    // Other sections change often and have nothing to do with the window.
    gameplay.session->state_changed.connect(this, [this](const std::vector<std::string>& sections) {
        if (std::ranges::count(sections, "layout"))
            sync();
    });
    gameplay.interactions->add_direct_handler(*this, 50);
    gameplay.interactions->window = this;
    watch_ = &add(std::make_unique<WindowWatch>(gameplay));
    using enum CatalogItem::Kind;
    for (const auto kind : {CURTAIN, WEATHER_DOLL, WINDOW_FRAME})
        gameplay.shop->shown_kinds.push_back(kind);
    gameplay.shop->window_frame_ready = [this](const std::string& id) {
        return frame_available(id);
    };
    if (gameplay.ui)
        gameplay.ui->add_to_menu({"watch", "heart", "一起看", [this] { watch_->begin_afresh(); }});
    // Comes last, because it needs the hinges, handles and callbacks set up above. Silent, so the
    // window stands as stored from the start instead of moving there.
    sync(true);
}

// ---- what it shows

float WindowInteraction::open_amount() const {
    // One open sash is enough to count as open, so the wider one decides.
    return std::max(open_[0], open_[1]);
}

// Looked up each time, and null without a CurtainWind; callers check, unless part_at() has just
// found the cloth.
Curtain* WindowInteraction::curtain(bool left) const {
    const auto* wind = gameplay_->world->find<CurtainWind>("CurtainWind");
    return wind ? wind->curtain(left) : nullptr;
}

// What is seen at this moment, also halfway through a movement or a drag, unlike kept() and
// shown().
float WindowInteraction::current(Part part) const {
    if (part.kind == Kind::SASH)
        return open_[part.left ? 0 : 1];
    const Curtain* drawn = curtain(part.left);
    return drawn ? drawn->amount() : 0.0f;
}

void WindowInteraction::sync(bool silent) {
    const Json* stored = gameplay_->session->view("layout").find("window");
    const Json record = stored ? *stored : Json();
    // A change elsewhere in the layout must not restart the window's movements. The first, silent
    // call goes on even if the record is as empty as committed_ still is.
    if (record == committed_ && !silent)
        return;
    // Record first, then frame, then parts: shown() reads committed_, and for a sash also whether
    // the frame opens.
    committed_ = record;
    untouched_ = !stored || record[WindowState::AS_FOUND].to_bool();
    const std::string frame = gameplay_->shop->current_window_frame();
    // A frame that cannot be shown is replaced on the screen only; the record keeps it.
    show_frame(frame_available(frame) ? frame : WindowState::FIXED, silent);
    for (const Part part : PARTS) {
        // Untouched sashes are left out, since the record does not say how they stand;
        // look_after_itself() moves them. Curtains follow the record in either case.
        if (part.kind == Kind::CURTAIN || !untouched_)
            animate(part, shown(part), silent);
    }
    if (silent)
        look_after_itself(true);
}

bool WindowInteraction::opens() const {
    return frame_ != WindowState::FIXED;
}

// Behind a fixed frame a sash counts as shut, but its stored amount stays and returns with a frame
// that opens.
float WindowInteraction::kept(Part part) const {
    return part.kind == Kind::SASH && !opens()
               ? 0.0f
               : committed_[group_of(part)][side_of(part)].to_float();
}

float WindowInteraction::shown(Part part) const {
    const float most = part.kind == Kind::SASH ? 1.0f : drawn_at_most_[part.left ? 0 : 1];
    // The limit is never saved: a curtain kept at 0.8 under a limit of 0.3 shows 0.3 and goes back
    // to 0.8 when the limit is lifted.
    return std::min(kept(part), most);
}

// The fixed frame needs nothing and so is always there to fall back on. Any other needs its
// catalog entry, both hinges and its model.
bool WindowInteraction::frame_available(std::string_view id) const {
    const CatalogItem* item = gameplay_->shop->item(id);
    return id == WindowState::FIXED || (item && item->kind == CatalogItem::Kind::WINDOW_FRAME &&
                                        hinges_[0] && hinges_[1] && models().exists(item->scene));
}

void WindowInteraction::show_frame(const std::string& id, bool silent) {
    if (frame_ == id)
        return;
    // A sash still held by the finger might belong to a frame that no longer opens, so the drag is
    // dropped first.
    end_pointer(true);
    frame_ = id;
    if (frame_fade_)
        frame_fade_->stop();
    if (silent || gameplay_->reduce_motion()) {
        fit_frame();
        return;
    }
    // The bars are searched for at each step, because fit_frame() changes them halfway, while they
    // cannot be seen. A list made beforehand would fade the old ones back in.
    const auto fade = [this](float gone) {
        for (const Ref<SpaceNode>& hinge : hinges_) {
            for (Node* bar : hinge ? hinge->find_all_below("*Bar_*") : std::vector<Node*>()) {
                if (auto* visual = as<Visual>(bar))
                    visual->set_transparency(gone);
            }
        }
    };
    frame_fade_ = tween();
    frame_fade_->run(FRAME_FADE_S, Ease::linear, fade);
    frame_fade_->call([this] { fit_frame(); });
    frame_fade_->run(FRAME_FADE_S, Ease::linear, [fade](float t) { fade(1.0f - t); });
}

// The sashes stay; bars, handles and the size of the panes are the frame's own.
void WindowInteraction::fit_frame() {
    // A fixed frame has the bars of the default one, only without handles.
    const CatalogItem* item =
        gameplay_->shop->item(opens() ? frame_ : ShopService::default_frame());
    for (std::size_t side = 0; side < 2; ++side) {
        if (handles_[side])
            handles_[side]->set_visible(opens());
        if (auto* casement = hinges_[side] ? as<SpaceNode>(hinges_[side]->parent()) : nullptr;
            casement && item)
            change_window_bars(*casement, item->scene);
        const auto* glass =
            hinges_[side] ? hinges_[side]->find<MeshNode>(side == 0 ? "Glass_left" : "Glass_right")
                          : nullptr;
        const Json* panes = item ? item->entry.find("panes") : nullptr;
        if (glass && glass->mesh() && panes)
            glass->mesh()->surfaces[0].material->set(
                "pane_size", Vec2{(*panes)[0].to_float(), (*panes)[1].to_float()});
    }
}

void WindowInteraction::look_after_itself(bool silent) {
    const auto* outside = gameplay_->world->find<OutsideVista>("OutsideVista");
    // As soon as the player has set a sash, the weather has no more say.
    if (!untouched_ || !outside || !opens())
        return;
    const bool pleasant = outside->weather_mix().z < 0.2f && outside->snowfall() < 0.2f &&
                          outside->night_amount() < 0.4f;
    for (const Part part : {PARTS[0], PARTS[1]}) {
        // On a dry, light day the left sash stands at 27 degrees and the right at 82; rain, snow
        // or dusk shuts both.
        const float wanted = pleasant ? DRY_DAY[part.left ? 0 : 1] : 0.0f;
        // A sash on its way is left alone. This is called each second, and a restart would begin
        // the easing again; a changed wish is taken up by a later call.
        if (current(part) != wanted && !(moving_[place_of(part)]))
            animate(part, wanted, silent);
    }
}

// Tweens and drags both end here, so open_ and the hinge cannot drift apart.
void WindowInteraction::show(Part part, float amount, bool silent) {
    if (part.kind == Kind::CURTAIN) {
        if (Curtain* drawn = curtain(part.left))
            drawn->set_amount(amount, !silent);
        return;
    }
    const std::size_t side = part.left ? 0 : 1;
    const float before = open_amount();
    open_[side] = amount;
    if (hinges_[side])
        hinges_[side]->set_yaw(radians(OPEN_DEG[side] * amount));
    // Only a change of the wider sash is told: with the right one at 0.82, shutting the left from
    // 0.27 signals nothing.
    if (open_amount() != before && !silent)
        open_changed.emit(open_amount());
}

void WindowInteraction::animate(Part part, float amount, bool silent) {
    // A slot that is not empty means the part is moving, and look_after_itself() and process()
    // rely on that. So it is emptied before each early return and again when the movement ends.
    std::shared_ptr<Tween>& moving = moving_[place_of(part)];
    if (moving)
        moving->stop();
    moving.reset();
    // Starts from what is seen, so a part turned round midway does not jump.
    const float from = current(part);
    if (from == amount)
        return;
    if (silent || gameplay_->reduce_motion()) {
        show(part, amount, silent);
        return;
    }
    moving = tween();
    moving->run(part.kind == Kind::SASH ? SASH_S : CURTAIN_S, Ease::sine_in_out,
                [this, part, from, amount](float t) { show(part, lerp(from, amount, t)); });
    moving->call([this, part] { moving_[place_of(part)].reset(); });
}

// Stores the wish first and moves the part after. `before` is where a drag began: by the time it
// ends, current() already gives the new place, and a sash pulled open would not be noticed as
// opening.
bool WindowInteraction::save_amount(Part part, float amount, std::optional<float> before) {
    if (part.kind == Kind::SASH && !opens())
        return false;
    const bool opening =
        part.kind == Kind::SASH && before.value_or(current(part)) <= 0.001f && amount > 0.001f;
    Json record = WindowState::read(*gameplay_->session);
    if (untouched_)
        record.set("frame_id", frame_);
    // Drawing a curtain leaves the sashes to the weather, so the record still says they are as
    // found.
    if (untouched_ && part.kind == Kind::CURTAIN) {
        record.set(WindowState::AS_FOUND, true);
    } else if (untouched_) {  // from now on they stand as the player leaves them
        // Both are written down as they stand, not only the one touched. Otherwise shutting the
        // left sash would send the right one from 0.82 to whatever the record happens to hold.
        for (const Part sash : {PARTS[0], PARTS[1]})
            record.edit("open").set(side_of(sash), current(sash));
    }
    record.edit(group_of(part)).set(side_of(part), std::clamp(amount, 0.0f, 1.0f));
    if (!WindowState::save(*gameplay_->session, record)) {
        // Back to the stored place. An untouched sash has none, and is left to
        // look_after_itself().
        if (!untouched_ || part.kind == Kind::CURTAIN)
            animate(part, shown(part));
        if (gameplay_->ui)
            gameplay_->ui->toast(SAVE_FAILED);
        return false;
    }
    // Who draws it now wants it so, whatever it hides.
    if (const Curtain* cloth = part.kind == Kind::CURTAIN ? curtain(part.left) : nullptr)
        drawn_at_most_[part.left ? 0 : 1] = clear_of_eye(*cloth);
    animate(part, shown(part));  // also when it was stored so already, and only shown elsewhere
    if (opening && gameplay_->director)
        gameplay_->director->remark("window");
    return true;
}

// ---- the player's hand

bool WindowInteraction::allowed() const {
    const Inspection* inspection = gameplay_->inspection;
    return gameplay_->initialized && !suspended_ && inspection && inspection->may_touch();
}

// Tries all four areas and keeps the nearest hit, so a drawn curtain wins over the sash behind it.
// Each hit shortens the ray for the next.
std::optional<WindowInteraction::Part> WindowInteraction::part_at(Vec2 point) const {
    const Camera* camera = allowed() ? SpaceWorld::of(*this).camera() : nullptr;
    if (!camera)
        return std::nullopt;
    const Ray ray = camera->ray(point);
    std::optional<Part> found;
    float nearest = REACH_M;
    for (const Part part : PARTS) {
        const Curtain* drawn = part.kind == Kind::CURTAIN ? curtain(part.left) : nullptr;
        const PickBox* area = drawn                                ? &drawn->area()
                              : part.kind == Kind::SASH && opens() ? panes_[part.left ? 0 : 1]
                                                                   : nullptr;
        const auto hit = area ? area->hit(ray, nearest) : std::nullopt;
        if (hit && *hit < nearest)
            nearest = *hit, found = part;
    }
    // The wall may stand between the eye and the part when one looks from outside or round a
    // corner.
    if (!found || House::hides(ray.from, ray.at(nearest)))
        return std::nullopt;
    // Whatever else the finger would get there stands in front.
    const std::string other = gameplay_->interactions->target_at(point);
    return other.empty() || other == "window" ? found : std::nullopt;
}

bool WindowInteraction::tap(Vec2 point) {
    const auto part = part_at(point);
    if (!part)
        return watch_->tap(point);
    // From halfway on it goes to the other end: 0.6 shuts, 0.5 opens. The tap is used up even if
    // saving fails.
    save_amount(*part, current(*part) > 0.5f ? 0.0f : 1.0f);
    return true;
}

// The whole way of a part on the screen, to the right.
float WindowInteraction::way_in_pixels(Part part) const {
    // There is a camera for certain, as part_at() finds nothing without one.
    const Camera& camera = *SpaceWorld::of(*this).camera();
    const float least = Tokens::pt(*this, LEAST_WAY_PT);
    if (part.kind == Kind::CURTAIN) {
        const Vec3 at = curtain(part.left)->area().global_position();
        const float way =
            std::abs(camera.project(at + Vec3{CURTAIN_SPAN_M, 0, 0}).x - camera.project(at).x);
        // The left curtain is drawn to the right, the other to the left, hence the sign. The least
        // way keeps a window seen from afar from rushing through its whole range under a small
        // movement.
        return std::max(way, least) * (part.left ? 1.0f : -1.0f);
    }
    const std::size_t side = part.left ? 0 : 1;
    SpaceNode& hinge = *hinges_[side];
    const float yaw = hinge.rotation().y;
    // The sash is set shut, then open, to see where its handle lands, and then put back. All of it
    // happens within this call, so no frame shows it.
    hinge.set_yaw(0.0f);
    const float shut = camera.project(handles_[side]->global_position()).x;
    hinge.set_yaw(radians(OPEN_DEG[side]));
    const float open = camera.project(handles_[side]->global_position()).x;
    hinge.set_yaw(yaw);
    // A handle that swings mostly toward the eye hardly moves across the screen, and its direction
    // would be chance. Then each sash simply opens outward to its own side.
    const float way = std::abs(open - shut) > Tokens::pt(*this, LEAST_TRAVEL_PT) ? open - shut
                      : part.left                                                ? -least
                                                                                 : least;
    // Keeps the direction and lengthens a short way: -50 becomes -88 if a point is one pixel.
    return std::copysign(std::max(std::abs(way), least), way);
}

void WindowInteraction::begin_pointer(Vec2 point) {
    end_pointer(true);
    const auto part = part_at(point);
    // Who looks closely at a thing goes round it, and does not draw the cloth before it.
    if (!part || gameplay_->inspection->rig().mode == CameraRig::Mode::OBJECT)
        return;
    if (part->kind == Kind::SASH) {
        // From across the room a drag over the glass is meant for the view.
        constexpr float HOLD_PT = 30.0f;
        const std::size_t side = part->left ? 0 : 1;
        // A sash is taken only by its handle, within 30 points, and only when one looks out. A
        // curtain may be taken anywhere on the cloth.
        const bool looks_out = gameplay_->inspection->active_id == "window" || watching_with_crow();
        if (!looks_out || !handles_[side])
            return;
        const Vec2 handle =
            SpaceWorld::of(*this).camera()->project(handles_[side]->global_position());
        if (distance(handle, point) > Tokens::pt(*this, HOLD_PT))
            return;
    }
    // The way is measured once, so the scale stays the same throughout the drag even if the view
    // moves.
    drag_ = Drag{*part, point, current(*part), way_in_pixels(*part)};
}

bool WindowInteraction::drag_pointer(Vec2 point) {
    if (!drag_ || drag_->yielded)
        return false;
    const Vec2 moved = point - drag_->start;
    if (!drag_->active) {
        // Too short to tell yet. True keeps hold of the finger, though nothing moves.
        if (moved.length() < Tokens::pt(*this, BEGINS_PT))
            return true;
        drag_->amount = current(drag_->part);  // it may still have been on its way
        // The end it is being pulled toward: with a way of 200, a pull of -8 means 0, and a part
        // already at 0.005 has nowhere to go.
        const float stop = moved.x * drag_->pixels > 0.0f ? 1.0f : 0.0f;
        // Decided once per drag. 10 up and 8 across gives way, as 10 is more than 9.6; 9 up and 8
        // across takes hold. After giving way every further call returns false.
        if (std::abs(moved.y) > ACROSS * std::abs(moved.x) ||
            std::abs(drag_->amount - stop) < AT_STOP) {
            drag_->yielded = true;
            return false;
        }
        drag_->active = true;
        // A running movement would write its own amount over the finger's in each frame.
        if (auto& moving = moving_[place_of(drag_->part)]) {
            moving->stop();
            moving.reset();
        }
    }
    // Reckoned from the start and not from the last call, so nothing adds up: 0.2 and 50 of 200
    // pixels give 0.45.
    show(drag_->part, std::clamp(drag_->amount + moved.x / drag_->pixels, 0.0f, 1.0f));
    return true;
}

bool WindowInteraction::end_pointer(bool cancelled) {
    // Emptied first, because saving can lead through sync() and show_frame() back to this method,
    // which must then find no drag to cancel.
    const auto drag = std::exchange(drag_, std::nullopt);
    if (!drag || !drag->active)
        return false;
    if (cancelled)
        animate(drag->part,
                untouched_ && drag->part.kind == Kind::SASH ? drag->amount : shown(drag->part));
    else
        save_amount(drag->part, current(drag->part), drag->amount);
    return true;
}

// Also where an open sash has left nothing to touch.
bool WindowInteraction::on_window(Vec2 point) const {
    const Inspection::Entry* window = gameplay_->inspection->find_target("window");
    const Camera* camera = allowed() ? SpaceWorld::of(*this).camera() : nullptr;
    const std::string other = gameplay_->interactions->target_at(point);
    if (!window || !window->node || !camera || !(other.empty() || other == "window"))
        return false;
    // Starts inside out, so the first corner sets both limits and the others widen them.
    Vec2 low{1e6f, 1e6f}, high = low * -1.0f;
    const Box box = window->target.bounds();
    for (int corner = 0; corner < 8; ++corner) {
        const Vec3 at = window->node->to_global(box.corner(corner));
        // A point behind the camera has no sensible place on the screen, and one such corner would
        // spoil the whole rectangle.
        if (camera->behind(at))
            return false;
        low = min(low, camera->project(at));
        high = max(high, camera->project(at));
    }
    return Rect{low, high - low}.contains(point);
}

bool WindowInteraction::focus_toggle(Vec2 point) {
    const auto part = part_at(point);
    // A curtain under the finger moves alone. Anywhere else on the window both sashes go together,
    // and the wider one decides: at 0.27 and 0.82 both shut.
    if (part && part->kind == Kind::CURTAIN)
        return save_amount(*part, current(*part) > 0.5f ? 0.0f : 1.0f);
    if (!opens() || !(part || on_window(point)))
        return false;
    const float wanted = open_amount() > 0.5f ? 0.0f : 1.0f;
    // Both are saved before the results are joined; a single && over the calls would skip the
    // right sash when the left fails.
    const bool left = save_amount(PARTS[0], wanted), right = save_amount(PARTS[1], wanted);
    return left && right;
}

void WindowInteraction::notice(Notice what) {
    // Other notices leave the pause as it is.
    if (what == Notice::paused || what == Notice::resumed)
        suspended_ = what == Notice::paused;
    if (suspended_)
        end_pointer(true);
}

// ---- by itself

void WindowInteraction::process(double dt) {
    if (!gameplay_ || !gameplay_->initialized || suspended_)
        return;
    // A talk or another view may have begun with the finger still down, so the held part is
    // released and goes back.
    if (drag_ && !allowed())
        end_pointer(true);
    // Each frame, since the eye and the crow can move in any of them.
    clear_view();
    const float seconds = frame_step(dt);
    look_s_ += seconds;
    // Goes through every thing in the room, so once a second is enough, except while cloth or
    // finger moves.
    if (look_s_ >= LOOK_S || moving_[2] || moving_[3] || drag_)
        lean_curtains();
    if (look_s_ >= LOOK_S) {
        look_s_ = 0.0f;
        look_after_itself();
    }
    // The wait runs only while a sash is at least a tenth open, and a new one is drawn even if the
    // crow then does not come.
    if (open_amount() >= VISIT_OPEN && (crow_wait_s_ -= seconds) <= 0.0f) {
        crow_wait_s_ = random_.range(VISIT_FROM_S, VISIT_TO_S);
        visit_by_crow();
    }
}

// Who has gone round a thing as far as the window does not get the cloth into the eye, neither
// there nor while the view leaves.
float WindowInteraction::clear_of_eye(const Curtain& cloth) const {
    constexpr float AIR_M = 0.25f;  // it swings on when it stops
    const CameraRig* rig = gameplay_->rig;
    if (!rig)
        return 1.0f;
    float free = 1.0f;
    // Looks at where the view is heading and at where the camera is now; the stricter one counts.
    // An eye 0.42 m right of the middle needs 0.67 m free, so the right curtain may be drawn by
    // half and the left fully.
    for (const Vec3 eye : {rig->desired_pose().eye, rig->camera->global_position()})
        if (eye.z <= cloth.area().global_position().z + Curtain::BLOWS_M)
            free = std::min(free, drawn_beside(cloth, eye.x - AIR_M, eye.x + AIR_M));
    return free;
}

// Drawn cloth makes way for what one would look for behind it: a thing on the sill that is seen
// closely, the crow where it sits, and for both who look out or have tea there.
void WindowInteraction::clear_view() {
    constexpr float DRAWN = 0.02f, STEPS = 10.0f;
    constexpr float HALF_CROW_M = 0.2f, SILL_M = 0.4f;
    const Inspection* inspection = gameplay_->inspection;
    const CrowBehavior* crow = gameplay_->behavior;
    if (!inspection || !crow)
        return;
    // The box of the thing is taken once, when another is looked at. Anything that is not an
    // object gives an empty box, which limits nothing.
    if (looked_at_ != inspection->active_id) {
        looked_at_ = inspection->active_id;
        const Inspection::Entry* seen = inspection->find_target(looked_at_);
        const bool thing =
            seen && seen->node && seen->target.kind == InspectionTarget::Kind::OBJECT;
        seen_closely_ = thing ? seen->node->global_transform() * seen->target.bounds() : Box();
    }
    const auto* tea = gameplay_->modules->find<TeaHost>("TeaTime");
    const bool both_there = watching_with_crow() || (tea && tea->active());
    for (const Part part : {PARTS[2], PARTS[3]}) {
        const Curtain* cloth = curtain(part.left);
        if (!cloth)
            continue;
        const float behind = cloth->area().global_position().z;
        float most = both_there ? 0.0f : clear_of_eye(*cloth);
        const Vec3 at = crow->position();
        // Only a crow just behind the cloth counts, within 0.4 m; one in the room is not hidden by
        // it.
        if (at.z < behind && at.z > behind - SILL_M)
            most = std::min(most, drawn_beside(*cloth, at.x - HALF_CROW_M, at.x + HALF_CROW_M));
        // Here the cloth goes away altogether, not just beside the thing, but only if the amount
        // the player chose would cover it.
        if (const Box& thing = seen_closely_;
            !thing.empty() && thing.center().z < behind && kept(part) > DRAWN &&
            kept(part) > drawn_beside(*cloth, thing.min.x, thing.max.x))
            most = 0.0f;
        // Rounded down to tenths, so the rest is always on the free side: 0.57 becomes 0.5.
        most = std::floor(most * STEPS) / STEPS;  // it does not follow each step of the crow
        const std::size_t side = part.left ? 0 : 1;
        // Acts only when its own result changes. A player who draws the curtain in front of the
        // crow has lifted the limit in save_amount(), and comparing with drawn_at_most_ instead
        // would take the cloth away again in the next frame.
        if (std::exchange(free_until_[side], most) == most)
            continue;
        drawn_at_most_[side] = most;
        animate(part, shown(part));
    }
}

// Cloth in the wind would swallow the plant that stands before it.
void WindowInteraction::lean_curtains() {
    for (const bool left : {true, false}) {
        Curtain* cloth = curtain(left);
        if (!cloth || !gameplay_->inspection)
            continue;
        const PickBox& area = cloth->area();
        Box before = area.global_transform() * Box::around({}, area.size);
        // From the middle of the cloth into the room, as far as it can blow.
        before.min.z = before.center().z;
        before.max.z = before.min.z + Curtain::BLOWS_M;
        float room_m = Curtain::BLOWS_M;
        for (const Inspection::Entry& entry : gameplay_->inspection->registry()) {
            if (entry.target.kind != InspectionTarget::Kind::OBJECT || !entry.node ||
                !entry.node->visible_in_tree())
                continue;
            const Box thing = entry.node->global_transform() * entry.target.bounds();
            // Measured to the middle of the thing. What stands behind the cloth gives a negative
            // value and is passed over; of the rest the nearest sets the limit.
            const float away = thing.center().z - before.min.z;
            if (away > 0.0f && thing.overlaps(before))
                room_m = std::min(room_m, away);
        }
        // Also called when nothing is in the way, so the cloth gets its full swing back after a
        // plant is moved.
        cloth->leave_room_for(room_m);
    }
}

// Now and then the crow comes to the open window and looks out, but not away from a place where it
// has just settled.
void WindowInteraction::visit_by_crow() {
    constexpr float THERE_M = 0.04f;
    CrowBehavior* crow = gameplay_->behavior;
    const auto* perch = gameplay_->world->find<SpaceNode>("WindowUnit/PerchAnchor");
    // Not while the player may not touch the room, nor when the crow is not free to go.
    if (!crow || !perch || !allowed() || !crow->free_for(CrowWish::GO))
        return;
    const Vec3 at = perch->global_position();
    // Already there, within 4 cm: it only turns, to a point outside and slightly above.
    if (distance(crow->position(), at) < THERE_M)
        crow->face_point(at + Vec3{0.0f, 0.15f, -1.0f});
    else if (!crow->brain->settled() && crow->prepare_for_dialogue())
        crow->move_to(at);
}
