/*
 * Builds the icons over a close-up and keeps them in step with what is looked at. `ready` makes
 * the controls and `bind_controller` connects them to the inspection, so it has to come second.
 * `refresh` then decides what is shown whenever something changes, while `process` asks the
 * close-up's tool again on every frame, because its waiting time and readiness can change without
 * a signal. All of them lead to `sync_primary`, which remembers in `primary_id_` whose icon the
 * main button wears.
 */
#include "room/navigation_hud.h"

#include "core/input_coordinator.h"
#include "platform/base/text.h"
#include "platform/canvas/picture_box.h"
#include "platform/tree/scene_tree.h"
#include "room/camera_rig.h"
#include "room/inspection.h"
#include "room/placing.h"
#include "room/room_neighbours.h"
#include "ui/tokens.h"

namespace {

// Design points.
constexpr float INSET = 24, CORNER = 44, SIDE = 64;
// The room below the main button that its price needs: the price begins 4 points above the
// button's lower edge and is 20 high, so it ends 16 points below it.
constexpr float PRIMARY_ABOVE = 20;
constexpr float PRICE_OVERLAP = 4, PRICE_HEIGHT = 20;
constexpr Vec2 COUNTDOWN{120, 20};
constexpr float COUNTDOWN_ABOVE = 24;
constexpr float SIDE_HEIGHT = 0.52f;  // share of the screen at which leafing happens

IconPtr white_icon(const std::string& name) {
    return Icon::load("ui/icons/white/" + name);
}

// The arrows stand where a swipe through the room likes to begin: a finger that goes its way from
// one of them is the room's after all, and the room hears of it from its beginning.
void let_swipes_go(Button& arrow) {
    constexpr float PRESSES = 20.0f;  // points that a finger may roll
    // `began` belongs to this arrow's handler and outlasts the single event; it is none when no
    // press is being watched.
    arrow.touched.connect([&arrow, began = Vec2::none()](InputEvent& event) mutable {
        const auto pointer = pointer_of(event);
        if (!pointer)
            return;
        if (pointer->phase != Pointer::Phase::MOVE) {
            began = pointer->phase == Pointer::Phase::PRESS ? event.position : Vec2::none();
            return;
        }
        if (!began.finite() || distance(began, event.position) < Tokens::pt(arrow, PRESSES))
            return;
        InputEvent press = event;
        // The room gets a press of the same sort as the movement: a touch for a finger's drag, a
        // mouse button for a mouse.
        press.kind = event.kind == InputEvent::Kind::drag ? InputEvent::Kind::touch
                                                          : InputEvent::Kind::mouse_button;
        // The press is moved back to where the finger came down. Emptying `began` at the same time
        // hands a gesture over once, however far it still goes.
        press.position = std::exchange(began, Vec2::none());
        press.pressed = true;
        event.handled = true;
        arrow.set_disabled(true);  // forgets its own press
        arrow.set_disabled(false);
        // The press lies on the arrow itself, which would catch it again if it did not ignore
        // pointers while the press is dispatched.
        arrow.set_pointer_mode(PointerMode::IGNORE);
        arrow.tree()->dispatch(press);
        arrow.set_pointer_mode(PointerMode::STOP);
    });
}

}  // namespace

NavigationHud::NavigationHud() : CanvasLayer(Tokens::LAYERS.hud, Unit::POINTS) {
    set_name("NavigationHUD");
}

void NavigationHud::ready() {
    root = &make<Control>("Root");
    root->fill_parent();
    root->set_pointer_mode(PointerMode::IGNORE);
    root->set_theme(Tokens::make_theme(*this));
    back = &add_button("Back", "back");
    previous = &add_button("Previous", "back");
    next = &add_button("Next", "forward");
    let_swipes_go(*previous);
    let_swipes_go(*next);
    move_button = &add_button("Move", "move");
    primary = &add_button("FocusPrimary", "water");
    primary->set_icon_color(ControlState::PRESSED, Tokens::ON_ROOM.with_alpha(0.7f));
    add_price();
    countdown = &root->make<Label>("FocusCountdown");
    countdown->set_align(Align::CENTER);
    countdown->set_color(Tokens::ON_ROOM);
    countdown->set_pointer_mode(PointerMode::IGNORE);
    // Nothing shows until a controller is bound, since `refresh` returns early without one.
    for (Control* control : std::initializer_list<Control*>{root, back, previous, next, move_button,
                                                            primary, price, countdown})
        control->set_visible(false);
    tree()->resized.connect(this, &NavigationHud::layout);
    layout();
}

Button& NavigationHud::add_button(std::string_view name, const char* icon) {
    auto& button = root->make<Button>(name, Graphic(white_icon(icon)));
    button.set_flat(true);
    button.set_icon_color(Tokens::ON_ROOM);
    button.set_icon_color(ControlState::DISABLED, Tokens::ON_ROOM_DISABLED);
    return button;
}

void NavigationHud::add_price() {
    auto& row = root->make<Row>("FocusPrice");
    row.set_align(Align::CENTER);
    row.set_pointer_mode(PointerMode::IGNORE);
    row.make<PictureBox>("Stone", Graphic(Icon::load("ui/icons/stone_counter")));
    auto& cost = row.make<Label>("Cost", "1");
    cost.set_color(Tokens::ON_ROOM);
    cost.set_align(Align::CENTER, Align::CENTER);
    price = &row;
}

void NavigationHud::bind_controller(Inspection& inspection) {
    controller_ = &inspection;
    back->pressed.connect(&inspection, &Inspection::return_to_room);
    previous->pressed.connect(&inspection, [&inspection] { inspection.navigate(-1); });
    next->pressed.connect(&inspection, [&inspection] { inspection.navigate(1); });
    // The placement is looked up at the press, so it need not exist yet when the buttons are
    // bound.
    move_button->pressed.connect(&inspection, [&inspection] {
        if (auto* placement = inspection.parent()->find<Placing>(Placing::NODE))
            placement->begin(inspection.active_id);
    });
    primary->pressed.connect(this, &NavigationHud::run_primary);
    if (auto* coordinator = parent()->find<InputCoordinator>(InputCoordinator::NODE))
        coordinator->input_access_changed.connect(this, [this](bool) { refresh(); });
    refresh();
}

void NavigationHud::set_only_back(bool on) {
    if (std::exchange(only_back_, on) != on)
        refresh();
}

void NavigationHud::set_chrome_available(bool on) {
    if (std::exchange(chrome_available_, on) != on)
        refresh();
}

// Needs a bound controller. The camera's mode alone is not enough: the active id must also name a
// registered thing, and none may be on the move.
bool NavigationHud::focused() const {
    const CameraRig::Mode mode = controller_->rig().mode;
    return (mode == CameraRig::Mode::OBJECT || mode == CameraRig::Mode::WINDOW) &&
           !controller_->placing() && controller_->find_target(controller_->active_id);
}

void NavigationHud::refresh() {
    if (!controller_)
        return;
    const bool close = focused();
    const auto* entry = controller_->find_target(controller_->active_id);
    root->set_visible(chrome_available_ && !controller_->placing() &&
                      controller_->world_input_allowed());
    back->set_visible(close);
    move_button->set_visible(close && !only_back_ && entry && entry->target.placement_rule);
    const bool leafs = close && !only_back_ && !controller_->window_mode();
    for (Button* button : {previous, next}) {
        button->set_visible(leafs);
        // With fewer than two close-ups the arrows stay in sight but cannot be pressed.
        button->set_disabled(controller_->navigation().size() < 2);
    }
    sync_primary();
    layout();
}

void NavigationHud::process(double) {
    if (controller_)
        sync_primary();
}

CloseUpTool* NavigationHud::tool() const {
    const bool wanted = !only_back_ && focused() && !controller_->window_mode();
    return wanted ? controller_->tool_for(controller_->active_id) : nullptr;
}

void NavigationHud::sync_primary() {
    const CloseUpTool* now = tool();
    // Without a tool the id is empty, so coming back to the same thing later counts as a change
    // and sets the icon again.
    const std::string id = now ? controller_->active_id : std::string();
    if (primary_id_ != id) {
        primary_id_ = id;
        if (now)
            primary->set_icon(white_icon(now->icon()));
    }
    primary->set_visible(now);
    // While a drop is on its way or the button still flashes, `lit_` keeps the price away,
    // although this runs on every frame.
    price->set_visible(now && now->spends_drop() && !lit_);
    const int wait_s = now ? now->wait_s(id) : 0;
    countdown->set_visible(wait_s > 0);
    // Equal values contradict each other here: disabled and enabled both true, or both false.
    // Flipping the button then puts it right, and the shade is redrawn just on that change.
    if (now && primary->disabled() == now->enabled(id)) {
        primary->set_disabled(!primary->disabled());
        shade(*primary);
    }
    // 75 seconds read as 1:15.
    if (wait_s > 0)
        countdown->set_text(format("%d:%02d", wait_s / 60, wait_s % 60));
}

void NavigationHud::run_primary() {
    // The tool is asked again at the press, as it may have become unavailable since the last
    // frame.
    if (CloseUpTool* now = tool(); now && now->enabled(primary_id_))
        now->run(primary_id_);
}

void NavigationHud::pay_into_primary() {
    lit_ = true;
    price->set_visible(false);
}

void NavigationHud::primary_landed() {
    if (flash_)
        flash_->stop();
    // Reads `flash_` when it is called, so the new tween has to be stored before the first tint.
    const auto tint = [this](float seconds, Color to) {
        flash_->to(
            seconds, Ease::sine_in_out, to, [this] { return primary->tint(); },
            [this](Color color) { primary->set_tint(color); });
    };
    flash_ = tween();
    tint(0.18f, Tokens::BRIGHTEN);
    tint(0.5f, Tokens::NO_TINT);
    // Once the flash is over the price may return; the next `sync_primary` shows it if the tool
    // still takes a drop.
    flash_->call([this] { lit_ = false; });
}

Vec2 NavigationHud::primary_centre() const {
    return primary->screen_rect().center();
}

// White icons stand out against a sunny window by the soft dark behind them; one that cannot be
// pressed has less of it.
void NavigationHud::shade(Button& button) const {
    const float strength = button.disabled() ? 0.25f : 1.0f;
    button.set_icon_shade({Tokens::SHADOW.with_alpha(0.34f * strength), {0, 1.5f}, 1.6f, 2.5f});
    button.add_icon_shade({Tokens::SHADOW.with_alpha(0.2f * strength), {0, 1}, 2.6f, 8});
}

void NavigationHud::layout() {
    const Vec2 view = room();
    const Sides safe = Tokens::safe_insets(*this);
    // Judged by the shorter side, so turning a phone does not change the size of its icons.
    const bool small = std::min(view.x, view.y) < 500;

    const auto place = [&](Button& button, Vec2 at, float size, float icon) {
        button.set_rect({at, {size, size}});
        button.set_icon_size(icon);
    };
    const float top = INSET + safe.top, corner_icon = small ? 24 : 28;
    // At the sides the larger of inset and safe edge counts, while at the top both add up: a safe
    // edge of 40 gives 40 at the left but 64 at the top.
    const float left = std::max(INSET, safe.left);
    const float right = view.x - std::max(INSET, safe.right);
    place(*back, {left, top}, CORNER, corner_icon);
    place(*move_button, {right - CORNER, top}, CORNER, corner_icon);

    // The share gives the arrows' middle: on a screen 800 points high it lies at 416, so they
    // begin at 384.
    const float middle = view.y * SIDE_HEIGHT - SIDE / 2;
    place(*previous, {std::max(INSET / 2, safe.left), middle}, SIDE, 40);
    place(*next, {view.x - std::max(INSET / 2, safe.right) - SIDE, middle}, SIDE, 40);

    const float bottom = view.y - INSET - safe.bottom - PRIMARY_ABOVE;
    place(*primary, {(view.x - SIDE) / 2, bottom - SIDE}, SIDE, small ? 40 : 50);
    price->set_rect({{(view.x - SIDE) / 2, bottom - PRICE_OVERLAP}, {SIDE, PRICE_HEIGHT}});
    countdown->set_rect({{(view.x - COUNTDOWN.x) / 2, bottom - SIDE - COUNTDOWN_ABOVE},
                         {COUNTDOWN.x, COUNTDOWN.y}});

    // `refresh` enables and disables the arrows without shading them; as it ends with this layout,
    // their shade follows here.
    for (Button* button : {back, previous, next, move_button, primary})
        shade(*button);
    // The cast holds because `add_price` stores a `Row` in `price`.
    auto& row = static_cast<Row&>(*price);
    row.set_gap(4);
    row.find<Control>("Stone")->set_min_size({16, 16});
    const float size = Tokens::TYPE.secondary;
    auto& cost = *row.find<Label>("Cost");
    cost.set_font_size(size);
    cost.set_shadow(Tokens::ON_ROOM_SHADOW, {}, 3, 1);
    countdown->set_font_size(size);
    countdown->set_shadow(Tokens::ON_ROOM_SHADOW, {}, 4, 1);
}
