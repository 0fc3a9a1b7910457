/*
 * Keeps a corner button and the rows that unfold from it over a shade. add_item() sorts a row in
 * and set_open() decides which rows are there; lay_out() then gives them their homes, and
 * process() moves and fades them from the time since the last opening or closing. While the menu
 * is open, hidden rows count neither for the layout nor for the staggered entrance, so visibility
 * has to be settled before either runs.
 */
#include "features/ui/room_menu.h"

#include <algorithm>

#include "platform/canvas/canvas_stage.h"

namespace {

// Design points.
constexpr float MARGIN = 24, TOUCH = 44, LOW_SCREEN = 500, LEAST_LEFT = 12;
constexpr float SCRIM_WIDTH = 360, SCRIM_BELOW = 80, SCRIM_BELOW_LOW = 50;
constexpr float APART = 14, APART_LEAST = 6;  // in one line
constexpr Vec2 COMES_FROM{22, -8};
constexpr float FADE_S = 0.28f, MOVE_S = 0.42f, ONE_AFTER_ANOTHER_S = 0.055f;
constexpr float GOES_S = 0.12f, SCRIM_S = 0.2f;
constexpr Vec2 SCRIM_REACH{0.905f, 1.2f};  // shares of its size at which it has thinned out

// An id that is not listed here sorts behind the listed ones, and rows of equal place keep the
// order in which they were added.
constexpr std::string_view ORDER[]{"settings", "window", "watch", "camera", "arrange", "light"};

}  // namespace

RoomMenu::RoomMenu(ButtonsById& buttons) : buttons_(buttons) {
    set_name("RoomMenu");
    set_pointer_mode(PointerMode::IGNORE);
    scrim_ = &make<Control>("MenuScrim");
    scrim_->set_visible(false);
    scrim_->touched.connect([this](InputEvent& event) {
        const auto pointer = pointer_of(event);
        if (pointer && pointer->phase == Pointer::Phase::LIFT)
            set_open(false);
    });
    scrim_->on_draw = [this](Canvas& canvas) {
        const auto shade = [this](float alpha) {
            return Tokens::ROOM_SHADE.with_alpha(alpha * dark_);
        };
        const Vec2 size = scrim_->size();
        if (low_)
            canvas.gradient({{}, size},
                            {{0.0f, shade(0.62f)}, {0.55f, shade(0.34f)}, {1.0f, shade(0)}});
        else
            canvas.glow({size.x, 0}, size * SCRIM_REACH,
                        {{0.0f, shade(0.62f)},
                         {0.45f, shade(0.38f)},
                         {0.75f, shade(0.2f)},
                         {1.0f, shade(0)}});
    };

    menu_ = &make<RoomButton>("menu", "menu");
    menu_->pressed.connect([this] { set_open(!open_); });
    buttons.insert_or_assign("menu", Ref<Button>(menu_));
}

void RoomMenu::add_item(Item item) {
    const auto place = [](const Item& of) { return std::ranges::find(ORDER, of.id); };
    auto& button = make<RoomButton>(item.id, item.icon, 28);
    button.set_caption(item.caption, RoomButton::Caption::LEFT);
    button.set_visible(false);
    // The menu closes at once, without its fade, before the action runs, so that a page or view it
    // opens finds no rows in the way.
    button.pressed.connect([this, chosen = item.chosen] {
        set_open(false, true);
        chosen();
    });
    buttons_.insert_or_assign(std::string(item.id), Ref<Button>(&button));
    const auto before =
        std::ranges::find_if(rows_, [&](const Row& row) { return place(row.item) > place(item); });
    rows_.insert(before, {std::move(item), &button, {}});
    lay_out();
}

void RoomMenu::set_open(bool on, bool at_once) {
    if (std::exchange(open_, on) == on)
        return;
    menu_->set_drawing(on ? "close" : "menu");
    // Ten seconds lie beyond the moves and fades of the rows, so they stand in place or are gone
    // straight away: even a sixth row has come to rest after 5 * 0.055 + 0.42 = 0.695 s.
    since_s_ = at_once || reduce_motion ? 10.0f : 0.0f;
    if (!on && at_once)
        dark_ = 0.0f;
    for (const Row& row : rows_) {
        if (on)
            row.button->set_visible(!row.item.offered || row.item.offered());
        row.button->set_pointer_mode(on ? PointerMode::STOP : PointerMode::IGNORE);
        if (on && row.item.says)
            row.button->set_caption(row.item.says(), RoomButton::Caption::LEFT);
    }
    // lay_out() needs the visibility and captions set above, as it measures them. It puts the rows
    // at their homes, so process() follows to set them where the entrance begins; otherwise they
    // would stand at the end of their way until the next frame.
    lay_out();
    process(0.0);
}

void RoomMenu::process(double dt) {
    since_s_ += static_cast<float>(dt);
    dark_ =
        std::clamp(dark_ + (open_ ? 1.0f : -1.0f) * static_cast<float>(dt) / SCRIM_S, 0.0f, 1.0f);
    scrim_->set_visible(open_ || dark_ > 0.0f);
    scrim_->set_pointer_mode(open_ ? PointerMode::STOP : PointerMode::IGNORE);
    if (!open_)
        return fade_rows();
    float after = 0.0f;
    for (const Row& row : rows_) {
        if (!row.button->visible())
            continue;
        // A row whose turn has not come has a negative time, which is clamped to unseen. The third
        // visible row waits 0.11 s, so 0.25 s after opening it is at 0.14 / 0.28, half faded in.
        const float time = since_s_ - after;
        row.button->set_opacity(std::clamp(time / FADE_S, 0.0f, 1.0f));
        const float way = 1.0f - ease(Ease::back_out, std::clamp(time / MOVE_S, 0.0f, 1.0f));
        row.button->set_position(row.home + COMES_FROM * way);
        after += ONE_AFTER_ANOTHER_S;
    }
}

void RoomMenu::fade_rows() {
    const float left = 1.0f - since_s_ / GOES_S;
    for (const Row& row : rows_) {
        row.button->set_opacity(std::max(left, 0.0f));
        if (left <= 0.0f)
            row.button->set_visible(false);
    }
}

// On a small phone that lies they stand closer together, so that one line holds them all. Where it
// cannot, two lines hold as many each.
RoomMenu::Line RoomMenu::line_within(float room) const {
    int count = 0;
    for (const Row& row : rows_) {
        if (open_ && !row.button->visible())
            continue;
        room -= TOUCH + row.button->caption_width();
        ++count;
    }
    // What the touches and captions leave is shared among the gaps. With 400 to fill and five rows
    // of 44 + 30, 30 are left for four gaps: 7.5 each, enough for one line. A sixth such row
    // leaves less than nothing, so two lines hold three each. The max() keeps a single row from
    // dividing by zero.
    const float apart = room / static_cast<float>(std::max(1, count - 1));
    if (apart < APART_LEAST)
        return {APART, (count + 1) / 2};
    return {std::min(apart, APART), count};
}

void RoomMenu::lay_out() {
    const CanvasLayer* layer = CanvasLayer::of(*this);
    const Vec2 view = layer->room();
    const Sides safe = Tokens::safe_insets(*this);
    const bool low = view.y < LOW_SCREEN;
    const bool phone = low || view.x < 500;
    const Vec2 corner{view.x - std::max(MARGIN, safe.right) - TOUCH, std::max(MARGIN, safe.top)};
    menu_->set_drawn_size(phone ? 26 : 30);
    menu_->set_position(corner);

    const float gap = phone ? 2 : 12;
    Vec2 at = low ? corner - Vec2{4, 0} : corner + Vec2{0, TOUCH + (phone ? 6.0f : 14.0f)};
    const Line line = line_within(corner.x - 4 - std::max(LEAST_LEFT, safe.left));
    int in_line = 0;
    for (Row& row : rows_) {
        if (open_ && !row.button->visible())
            continue;
        row.button->set_drawn_size(phone ? 24 : 28);
        if (low) {
            if (in_line++ == line.holds) {
                at = {corner.x - 4, at.y + TOUCH + gap};
                in_line = 1;
            }
            row.home = at - Vec2{TOUCH, 0};
            at.x = row.home.x - row.button->caption_width() - line.apart;
        } else {
            row.home = at;
            at.y += TOUCH + gap;
        }
        row.button->set_position(row.home);
    }
    // Above a low screen the row lies on a band of shade, so that its last caption has some too.
    low_ = low;
    // In lines, `at.y` is still the top of the last one, so its height has to be added; below each
    // other, the loop has already stepped past the last row.
    const float bottom = at.y + (low ? TOUCH + SCRIM_BELOW_LOW : SCRIM_BELOW);
    const Vec2 size{low ? view.x : std::min(view.x, SCRIM_WIDTH), std::min(view.y, bottom)};
    scrim_->set_rect({{view.x - size.x, 0}, size});
}
