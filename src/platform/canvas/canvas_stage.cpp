/*
 * Runs the controls on the screen: it gathers the visible layers from a group of the tree, places
 * and draws them from the lowest up, and searches them from the highest down for whoever gets a
 * touch. Input enters through hear(), which settles the layout and then sends pointers to the
 * control they are held by, motion and wheels to what lies beneath, and keys to the focus. holds_,
 * focus_ and hovered_ last from one event to the next. Handlers may remove controls while they
 * run, so Refs are tested again after them.
 */
#include "platform/canvas/canvas_stage.h"

#include <algorithm>
#include <cmath>
#include <ranges>

#include "platform/canvas/button.h"
#include "platform/canvas/canvas_view.h"
#include "platform/canvas/points.h"
#include "platform/canvas/scroll_box.h"
#include "platform/canvas/text_field.h"
#include "platform/device/device.h"
#include "platform/tree/scene_tree.h"

namespace {

constexpr float TOOLTIP_AFTER_S = 0.6f;
constexpr const char* STAGES = "canvas_stage";
constexpr const char* LAYERS = "canvas_layer";

// The top controls of a layer; plain nodes in between only hold them together.
template <typename Call>
void for_each_top(const Node& parent, Call call) {
    for (std::size_t i = 0; i < parent.children().size(); ++i) {
        Node* child = parent.children()[i].get();
        // A control is handed over even when hidden, so callers that care must check; a hidden
        // plain node drops out with everything beneath it.
        if (auto* control = as<Control>(child))
            call(*control);
        else if (!as<CanvasLayer>(child) && !as<CanvasView>(child) && child->visible())
            for_each_top(*child, call);
    }
}

}  // namespace

void CanvasLayer::entered() {
    join_group(LAYERS);
}

const CanvasLayer* CanvasLayer::of(const Node& node) {
    // The view is looked for before the layer, so a node inside a CanvasView gets null even if
    // that view hangs below a layer.
    for (const Node* at = &node; at && !as<const CanvasView>(at); at = at->parent())
        if (const auto* layer = as<const CanvasLayer>(at))
            return layer;
    return nullptr;
}

float CanvasLayer::scale() const {
    return point_size(*this) * (unit_ == Unit::READING ? reading_growth(*this) : 1.0f);
}

Vec2 CanvasLayer::room() const {
    return inside_tree() ? tree()->content_size() / scale() : Vec2{};
}

CanvasStage* CanvasStage::of(const Node& node) {
    return node.tree() ? node.tree()->first<CanvasStage>(STAGES) : nullptr;
}

void CanvasStage::entered() {
    join_group(STAGES);
    tree()->set_control_stage([self = Ref(this)](InputEvent& event) {
        if (self)
            self->hear(event);
    });
}

std::vector<CanvasLayer*> CanvasStage::layers() const {
    std::vector<CanvasLayer*> result;
    for (Node* node : tree()->group(LAYERS))
        if (auto* layer = as<CanvasLayer>(node); layer && layer->visible_in_tree())
            result.push_back(layer);
    // Stable, so layers of equal number keep the group's order, and drawing and hit testing agree
    // on which one is above.
    std::ranges::stable_sort(result, {}, &CanvasLayer::layer);
    return result;
}

void CanvasStage::settle_below(const Node& parent, Vec2 room) {
    for_each_top(parent, [room](Control& control) {
        if (control.visible()) {
            control.place_in(room);
            control.settle();
        }
    });
}

void CanvasStage::settle() {
    for (const CanvasLayer* layer : layers())
        settle_below(*layer, layer->room());
}

void CanvasStage::draw_below(Node& parent, Vec2 room, Canvas& canvas) {
    settle_below(parent, room);
    for_each_top(parent, [&](Control& control) { control.draw_branch(canvas); });
}

void CanvasStage::draw(Canvas& canvas) {
    settle();
    for (const CanvasLayer* layer : layers()) {
        canvas.begin_layer(layer->scale());
        for_each_top(*layer, [&](Control& control) { control.draw_branch(canvas); });
    }
    // The tooltip is measured in the screen's content units, with its layer's scale already in the
    // font size, so that scale is not passed here.
    canvas.begin_layer();
    draw_tooltip(canvas);
}

void CanvasStage::process(double dt) {
    resting_s_ += static_cast<float>(dt);
    leave_hidden();  // a phone's keyboard goes with its field, a tooltip with its button
}

// Runs each frame and again before a key is handled, so a key does not reach a field that was
// hidden in between.
void CanvasStage::leave_hidden() {
    if (focus_ && !focus_->visible_in_tree())
        set_focus(nullptr);
    if (hovered_ && !hovered_->visible_in_tree())
        set_hovered(nullptr);
}

void CanvasStage::draw_tooltip(Canvas& canvas) const {
    if (!hovered_ || hovered_->tooltip().empty() || resting_s_ < TOOLTIP_AFTER_S || !holds_.empty())
        return;
    const Theme& look = hovered_->theme();
    const CanvasLayer* layer = CanvasLayer::of(*hovered_);
    const float size = std::round(look.font_size * 0.76f * (layer ? layer->scale() : 1.0f));
    const TextLayout text(hovered_->tooltip(), look.font, size);
    const Rect at = hovered_->screen_rect();
    const Vec2 box = text.size() + Vec2{size, size * 0.5f}, view = tree()->content_size();
    Vec2 corner{at.center().x - box.x * 0.5f, at.end().y + size * 0.5f};
    // No space beneath, so the box goes above. In a view 800 high, a control from 740 to 780 with
    // size 20 and a box of 34 would end at 824; the corner moves to 740 - 34 - 10 = 696.
    if (corner.y + box.y > view.y)
        corner.y = at.position.y - box.y - size * 0.5f;
    // The inner max keeps the upper bound from dropping below 4 when the box is wider than the
    // view; std::clamp needs ordered bounds.
    corner.x = std::clamp(corner.x, 4.0f, std::max(4.0f, view.x - box.x - 4.0f));
    canvas.round_rect({corner, box}, size * 0.5f, Color::hex(0x2c2421, 0.94f));
    TextPaint paint;
    paint.color = Color::hex(0xfff8f2);
    canvas.text(text, corner + Vec2{size, size * 0.5f} * 0.5f, paint);
}

Control* CanvasStage::control_at(Vec2 point) const {
    for (const CanvasLayer* layer : std::views::reverse(layers())) {
        std::vector<Control*> tops;
        for_each_top(*layer, [&](Control& control) { tops.push_back(&control); });
        const Vec2 at = layer->from_screen(point);
        for (Control* top : std::views::reverse(tops))
            if (Control* found = top->hit(at))
                return found;
    }
    return nullptr;
}

bool CanvasStage::keeps_finger(int finger) const {
    const auto held = std::ranges::find(holds_, finger, &Hold::finger);
    return held != holds_.end() && held->control && held->control->follows_finger();
}

void CanvasStage::set_focus(Control* control) {
    Control* before = focus_.get();
    if (before == control)
        return;
    // Set before the callbacks, which may call set_focus() themselves; the check after them gives
    // up if the focus has gone elsewhere meanwhile.
    focus_ = control;
    if (before) {
        before->focused_ = false;
        before->focus_moved(false);
        before->focus_changed.emit(false);
    }
    if (control && focus_ == control) {
        control->focused_ = true;
        if (auto* around = control->first_above<ScrollBox>())
            around->show(*control, 8.0f);
        control->focus_moved(true);
        control->focus_changed.emit(true);
    }
}

bool CanvasStage::deliver(Control* control, InputEvent& event) {
    for (Ref<Control> at = control; at;) {
        // Parent and mode are read before the handlers run, since these may take the control out
        // of the tree or destroy it.
        const Ref<Control> parent = at->parent_control();
        const bool keeps = at->pointer_mode_ == PointerMode::STOP;
        if (at->pointer_mode_ != PointerMode::IGNORE) {
            at->touched.emit(event);
            if (at && !event.handled)
                at->pointer(event);
            // A STOP control ends the climb and counts as having kept the event even if nobody
            // handled it; after PASS the parent hears it next.
            if (event.handled || keeps)
                return true;
        }
        at = parent;
    }
    return false;
}

void CanvasStage::hear(InputEvent& event) {
    settle();
    if (const auto pointer = pointer_of(event)) {
        hear_pointer(event, *pointer);
        return;
    }
    switch (event.kind) {
        case InputEvent::Kind::mouse_motion:
            hover(event.position);
            if (hovered_)
                event.handled = deliver(hovered_.get(), event);
            break;
        case InputEvent::Kind::wheel:
        case InputEvent::Kind::pan:
        case InputEvent::Kind::magnify: {
            // Rolls on through the parents until one of them can use it.
            bool covered = false;
            // Unlike in deliver(), a STOP control does not end the climb, so a wheel turned over a
            // button can still reach a scroll box around it. It only sets covered, which marks the
            // event as handled in the end.
            for (Ref<Control> at = control_at(event.position); at && !event.handled;) {
                const Ref<Control> parent = at->parent_control();
                covered |= at->pointer_mode_ == PointerMode::STOP;
                at->touched.emit(event);
                if (at && !event.handled)
                    at->pointer(event);
                at = parent;
            }
            event.handled |= covered;
            break;
        }
        case InputEvent::Kind::key:
        case InputEvent::Kind::text:
        case InputEvent::Kind::composition:
            hear_key(event);
            break;
        default:
            break;
    }
}

void CanvasStage::hear_pointer(InputEvent& event, const Pointer& pointer) {
    const auto held = std::ranges::find(holds_, pointer.finger, &Hold::finger);
    if (pointer.phase == Pointer::Phase::PRESS) {
        if (held != holds_.end())
            holds_.erase(held);  // its end was lost
        if (taps_on(event.position)) {
            // Held with no control but kept, so the moves and the lift of this tap are swallowed
            // as well.
            holds_.push_back({pointer.finger, {}, true, event.position});
            event.handled = true;
            return;
        }
        Control* target = control_at(event.position);
        const Ref<Control> before = focus_;
        if (event.kind == InputEvent::Kind::mouse_button)
            hover(event.position);
        const Ref<Control> still = target;
        const bool kept = target && deliver(target, event);
        // A touch beside the field that is written in puts the keyboard away; buttons leave it.
        if (before && before == focus_ && (!still || (still != before && !still->keeps_focus())))
            set_focus(nullptr);
        // A press that found nothing leaves no hold, so the rest of that touch passes by. If the
        // target kept the press but was destroyed by it, the hold stays without a control and
        // swallows the rest.
        if (still || kept)
            holds_.push_back({pointer.finger, still, kept, event.position});
        event.handled |= kept;
        return;
    }
    if (held == holds_.end())
        return;
    // A copy, because the erase ends the iterator and handlers may change holds_ during the
    // delivery.
    const Hold hold = *held;
    const bool ends = pointer.phase != Pointer::Phase::MOVE;
    if (ends)
        holds_.erase(held);
    // Noted before the delivery, which may remove the button; the name is stored beside the Ref to
    // recognise a rebuilt one.
    if (pointer.phase == Pointer::Phase::LIFT && as<Button>(hold.control.get()))
        last_press_ = {hold.control, hold.control->name(), hold.at, tree()->time()};
    if (hold.control && ends && hold.control->pointer_mode_ == PointerMode::IGNORE) {
        // Put out of reach under the finger, it lets go and does nothing.
        InputEvent lost = event;
        lost.cancelled = true;
        hold.control->pointer(lost);
    } else if (hold.control) {
        deliver(hold.control.get(), event);
    }
    event.handled |= hold.kept;
}

// Nobody reads a new button, or finds a thing behind the old one, as soon as that.
bool CanvasStage::taps_on(Vec2 point) const {
    constexpr double AT_ONCE_S = 0.25;
    constexpr float SAME_PLACE_PT = 24.0f;
    const LastPress& last = last_press_;
    // A negative time means that no button was pressed yet. With 2 content units to a point, taps
    // up to 48 units apart count as the same place.
    if (last.lifted_s < 0.0 || tree()->time() - last.lifted_s > AT_ONCE_S ||
        distance(point, last.at) > SAME_PLACE_PT * point_size(*this))
        return false;
    // Asks what lies where the last press came down, not where the new tap is. After a lift at
    // 10.0 s, a tap at 10.2 s is swallowed if nothing or a different control is there now.
    const Control* now = control_at(last.at);
    const bool still_there =
        now && (now == last.button.get() || now->name() == last.name);  // or its page is built anew
    return !still_there;
}

void CanvasStage::hover(Vec2 point) {
    resting_s_ = 0.0f;
    set_hovered(control_at(point));
}

void CanvasStage::set_hovered(Control* now) {
    device().show_caret_cursor(as<TextField>(now) != nullptr);
    if (hovered_ == now)
        return;
    const Ref<Control> before = hovered_;
    hovered_ = now;
    if (before) {
        before->hovered_ = false;
        before->hover_moved(false);
    }
    if (hovered_) {
        hovered_->hovered_ = true;
        hovered_->hover_moved(true);
    }
}

void CanvasStage::hear_key(InputEvent& event) {
    leave_hidden();
    if (focus_)
        focus_->key(event);
    // The focused control hears Tab first and may use it; focus_ is tested again because its
    // handler can drop the focus, which next_focus() needs.
    if (!event.handled && event.kind == InputEvent::Kind::key && event.pressed &&
        event.key == Key::tab && focus_) {
        next_focus(event.shift);
        event.handled = true;
    }
}

void CanvasStage::next_focus(bool backwards) {
    // Round all that can have it in the top control that holds the present one.
    Control* top = focus_.get();
    while (top->parent_control())
        top = top->parent_control();
    std::vector<Control*> all;
    top->visit([&](Node& node) {
        if (auto* control = as<Control>(&node);
            control && control->focusable() && control->visible_in_tree())
            all.push_back(control);
    });
    const auto at = std::ranges::find(all, focus_.get());
    if (at == all.end())
        return;
    // Going back is a step of size - 1 around the ring: of 4 controls, the first leads to (0 + 3)
    // % 4 = 3, the last.
    const std::size_t step = backwards ? all.size() - 1 : 1;
    set_focus(all[(static_cast<std::size_t>(at - all.begin()) + step) % all.size()]);
}
