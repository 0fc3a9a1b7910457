/*
 * Turns input events into pointers, and lays out, draws and hit-tests a tree of boxes. Changes
 * raise two flags: one says that a control's own children need placing, the other that something
 * deeper does, and it is passed up the parents so that `settle` can find its way down again.
 * Measured sizes are kept until the content changes. Drawing and hit tests share
 * `place_in_parent`, so a turned or scaled control is touched where it is seen.
 */
#include "platform/canvas/control.h"

#include <algorithm>
#include <cmath>
#include <ranges>

#include "platform/canvas/canvas_stage.h"
#include "platform/tree/scene_tree.h"

std::optional<Pointer> pointer_of(const InputEvent& event) {
    Pointer pointer;
    pointer.point = event.position;
    pointer.relative = event.relative;
    pointer.taps = event.taps;
    // Counts downwards from MOUSE: button value 1 gives -1 and value 2 gives -2, apart from finger
    // indices of zero and up.
    const auto button = [&] { return Pointer::MOUSE - (static_cast<int>(event.button) - 1); };
    switch (event.kind) {
        case InputEvent::Kind::touch:
        case InputEvent::Kind::mouse_button:
            if (event.kind == InputEvent::Kind::mouse_button && event.button == MouseButton::none)
                return {};
            pointer.finger = event.kind == InputEvent::Kind::touch ? event.index : button();
            // A cancelled event counts as CANCEL even if it also says pressed.
            pointer.phase = event.cancelled ? Pointer::Phase::CANCEL
                            : event.pressed ? Pointer::Phase::PRESS
                                            : Pointer::Phase::LIFT;
            return pointer;
        case InputEvent::Kind::drag:
            pointer.finger = event.index;
            pointer.velocity = event.velocity;
            pointer.phase = Pointer::Phase::MOVE;
            return pointer;
        case InputEvent::Kind::mouse_motion:
            if (event.button == MouseButton::none)
                return {};
            pointer.finger = button();
            pointer.phase = Pointer::Phase::MOVE;
            return pointer;
        default:
            return {};
    }
}

// The size asked for is kept in `wanted_` apart from the size in force, so that `place_in` can
// start from it again when the content grows or shrinks. Asking for a size also ends
// `fill_parent`.
void Control::set_size(Vec2 size) {
    wanted_ = size;
    filling_.reset();
    const Vec2 at_least = max(size, min_size_);
    if (at_least != size_) {
        size_ = at_least;
        unsettled_ = true;
        resized.emit();
    }
    // The parent has to arrange again, because only there is this size compared with what the
    // content needs.
    if (Control* parent = parent_control())
        parent->unsettled_ = true;
    mark_unsettled();
}

void Control::set_rect(const Rect& rect) {
    position_ = rect.position;
    set_size(rect.size);
}

// Takes effect at once if there is a room to fill; outside the tree and without a parent control
// only the inset is remembered.
void Control::fill_parent(const Sides& inset) {
    filling_ = inset;
    if (const Control* parent = parent_control())
        place_in(parent->size_);
    else if (tree())
        place_in(CanvasLayer::of(*this) ? CanvasLayer::of(*this)->room() : tree()->content_size());
}

void Control::set_min_size(Vec2 size) {
    if (size == min_size_)
        return;
    min_size_ = size;
    content_changed();
}

Vec2 Control::natural_size(float width) const {
    // One slot is for unlimited width, the other for the latest finite one. Asking for 200, 300
    // and 200 again measures three times, but leaves the unlimited answer alone.
    std::optional<Measured>& kept = measured_[std::isfinite(width) ? 1 : 0];
    // Outside the tree nobody says when something below has changed.
    if (!kept || kept->width != width || !inside_tree())
        kept = Measured{width, max(measure(width), min_size_)};
    return kept->size;
}

float Control::narrowest() const {
    return std::max(measure_narrow(), min_size_.x);
}

Vec2 Control::measure(float) const {
    return {};
}

void Control::set_fit(Fit across, Fit down) {
    fit_across_ = across;
    fit_down_ = down;
    content_changed();
}

void Control::set_stretch(float across, float down) {
    stretch_ = {across, down};
    content_changed();
}

void Control::set_clip(bool on, float radius) {
    clips_ = on;
    clip_radius_ = radius;
}

std::shared_ptr<Tween> Control::fade_to(float target, float seconds, Ease curve) {
    auto fade = tween();
    fade->to(
        seconds, curve, target, [this] { return opacity(); }, [this](float a) { set_opacity(a); });
    return fade;
}

void Control::set_theme(ThemeRef theme) {
    theme_ = std::move(theme);
    // `content_changed` only goes upwards, yet everything below may inherit the new theme, so the
    // measured sizes of the branch are dropped here.
    visit([](Node& node) {
        if (auto* control = as<Control>(&node)) {
            control->measured_ = {};
            control->unsettled_ = control->unsettled_below_ = true;
        }
    });
    content_changed();
}

// The nearest theme upwards wins. The search ends at the first parent that is not a control, so
// nothing is inherited across a layer.
const Theme& Control::theme() const {
    for (const Control* control = this; control; control = control->parent_control())
        if (control->theme_)
            return *control->theme_;
    return *plain_theme();
}

void Control::take_focus() {
    if (CanvasStage* stage = CanvasStage::of(*this))
        stage->set_focus(this);
}

void Control::drop_focus() {
    // Without the check on `focused_` this would take the focus from another control.
    if (CanvasStage* stage = CanvasStage::of(*this); stage && focused_)
        stage->set_focus(nullptr);
}

Transform2D Control::place_in_parent() const {
    if (rotation_ == 0.0f && scale_ == Vec2{1.0f, 1.0f})
        return {{1.0f, 0.0f}, {0.0f, 1.0f}, position_};
    // Moves the pivot to the origin, turns and scales, then moves it back. At size 100 by 40,
    // pivot {0.5, 0.5} and scale 2, the corner {0, 0} lands at the position plus {-50, -20}.
    const Vec2 pivot = pivot_ * size_;
    return Transform2D::at(position_ + pivot, rotation_, scale_) * Transform2D::at(-pivot);
}

Transform2D Control::to_screen() const {
    if (const Control* parent = parent_control())
        return parent->to_screen() * place_in_parent();
    const CanvasLayer* layer = CanvasLayer::of(*this);
    const float unit = layer ? layer->scale() : 1.0f;
    return Transform2D::at({}, 0.0f, {unit, unit}) * place_in_parent();
}

Vec2 Control::to_local(Vec2 screen_point) const {
    return to_screen().inverse() * screen_point;
}

Vec2 Control::way_to_local(Vec2 screen_way) const {
    const Transform2D inverse = to_screen().inverse();
    // A way has no place, so the shift is taken off again. For a plain control at {30, 10}, the
    // way {5, 0} becomes {-25, -10}, and less the origin {-30, -10} it is {5, 0} again.
    return inverse * screen_way - inverse.origin;
}

Rect Control::screen_rect() const {
    const Transform2D t = to_screen();
    // A turned box needs all four corners: 100 by 40 after a quarter turn is 40 wide and 100 high.
    const Vec2 a = t * Vec2{}, b = t * Vec2{size_.x, 0.0f}, c = t * size_,
               d = t * Vec2{0.0f, size_.y};
    const Vec2 low = min(min(a, b), min(c, d));
    return {low, max(max(a, b), max(c, d)) - low};
}

bool Control::holds(Vec2 screen_point) const {
    return covers(to_local(screen_point));
}

void Control::move_in_place(Control& new_parent) {
    // Read before the move, since `to_screen` goes through the present parents.
    const Vec2 at = to_screen().origin;
    move_to(new_parent);
    set_position(new_parent.to_local(at));
}

void Control::content_changed() {
    for (Control* control = this; control; control = control->parent_control()) {
        control->measured_ = {};
        control->unsettled_ = control->unsettled_below_ = true;
    }
}

void Control::mark_unsettled() {
    for (Control* control = parent_control(); control; control = control->parent_control())
        control->unsettled_below_ = true;
}

void Control::place_child(Control& child, const Rect& rect) {
    // `wanted_` stays untouched, so a container's choice does not replace the size that was asked
    // for. A mere move returns early: the children are placed in this child's own units.
    child.position_ = rect.position;
    if (child.size_ == rect.size)
        return;
    child.size_ = rect.size;
    child.unsettled_ = true;
    child.resized.emit();
}

void Control::place_in(Vec2 room) {
    Rect place{position_, wanted_};
    if (filling_)
        place = filling_->inside({{}, room});
    // A width of zero means that none was asked for, so the content is measured without a limit.
    // With 80 wanted, the content is measured at 80 and may gain height instead.
    const Vec2 natural = natural_size(place.size.x > 0.0f ? place.size.x : ANY);
    place_child(*this, {place.position, max(place.size, natural)});
}

void Control::arrange() {
    for_each_control(*this, [this](Control& child) { child.place_in(size_); });
}

void Control::settle() {
    // Placing may change what was measured, once; twice is a control that argues with itself.
    for (int round = 0; round < 3 && (unsettled_ || unsettled_below_); ++round) {
        // The flag is lowered before the call, so that a change made while arranging can raise it
        // again for the next round.
        if (std::exchange(unsettled_, false))
            arrange();
        unsettled_below_ = false;
        // Handlers of `resized` may change the list of children, hence an index and a fresh size
        // at each step. Hidden children keep their flags until they are shown.
        for (std::size_t i = 0; i < children().size(); ++i)
            if (auto* child = as<Control>(children()[i].get()); child && child->visible())
                child->settle();
    }
}

void Control::entered() {
    content_changed();
}

void Control::leaving() {
    drop_focus();
    if (Control* parent = parent_control())
        parent->content_changed();
}

// Hidden controls take no part in the layout, so the parents must measure and place anew.
void Control::visible_set() {
    content_changed();
}

void Control::draw_branch(Canvas& canvas) {
    if (!visible() || freed() || tint_.a <= 0.0f)
        return;
    // Inside a group the branch is painted with full alpha and the group is faded once at the end.
    // Fading each part by 0.5 instead would let a lower part shine through the one above it.
    const bool as_one = fades_as_one_ && tint_.a < 1.0f;
    if (as_one)
        canvas.open_group();
    canvas.push(place_in_parent(), as_one ? tint_.with_alpha(1.0f) : tint_);
    // In a long list only what is near its window is worth the work.
    constexpr float SPILL = 48.0f;
    // This decides for the children as well: one that lies far outside its parent's box vanishes
    // along with the parent.
    if (canvas.can_see(Rect{{}, size_}.grown(SPILL))) {
        if (material_)
            canvas.push_program(material_, size_);
        draw(canvas);
        if (on_draw)
            on_draw(canvas);
        if (material_)
            canvas.pop();
        // Pushed after the control's own drawing, so only the children and `draw_over` are cut
        // off.
        if (clips_)
            canvas.push_clip(window(), {clip_radius_, clip_radius_, clip_radius_, clip_radius_});
        for (std::size_t i = 0; i < children().size(); ++i)
            if (auto* child = as<Control>(children()[i].get()))
                child->draw_branch(canvas);
        draw_over(canvas);
        if (clips_)
            canvas.pop();
    }
    canvas.pop();
    if (as_one)
        canvas.close_group(tint_.a);
}

// Children are asked last to first, because later ones are drawn on top. They may be hit outside
// this box unless it clips, and IGNORE takes out only the control itself, not what is below it.
Control* Control::hit(Vec2 point_in_parent) {
    if (!visible() || freed())
        return nullptr;
    const Vec2 local = place_in_parent().inverse() * point_in_parent;
    const bool inside = covers(local);
    if (clips_ && !inside)
        return nullptr;
    for (const auto& child : std::views::reverse(children()))
        if (auto* control = as<Control>(child.get()))
            if (Control* found = control->hit(local))
                return found;
    return inside && pointer_mode_ != PointerMode::IGNORE ? this : nullptr;
}
