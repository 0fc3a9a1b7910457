/*
 * Puts three buttons and a status line on a canvas layer over the room and ties them to one
 * Placement. Taps go straight to that Placement; what it then holds comes back through
 * session_changed, on which refresh() reads its state anew, so nothing about the session is kept
 * here. Positions depend only on the view and its safe insets and are worked out again on every
 * resize. ready() must make all the controls before it calls lay_out() and refresh(), since both
 * use them unchecked.
 */
#include "room/placement_hud.h"

#include <algorithm>

#include "platform/tree/scene_tree.h"
#include "room/placement.h"
#include "ui/tokens.h"

namespace {

constexpr float MARGIN = 24, TOUCH = 56, CONFIRM_TOUCH = 68, CAPTION = 12;
constexpr float ICON = 28, CONFIRM_ICON = 38;
constexpr float STATUS_ABOVE = 118, STATUS_HIGH = 56;

struct Words {
    std::string_view code, says;
};
// Codes must match the strings of PlacementEvaluation::code_of letter for letter; "drag_item" and
// "save_failed" have no Reason behind them.
constexpr Words WORDS[]{
    {"drag_item", "拖着它，放到想放的地方"},
    {"no_surface", "放到亮起来的地方"},
    {"cannot_attach", "这里放不了它"},
    {"keep_planter_tin", "别挡着花生盆和铁盒"},
    {"edge", "太靠边了，放不稳"},
    {"shelf_height", "这层太矮，放不下"},
    {"blocked_furniture", "被家具挡住了"},
    {"activity_area", "给它留出活动的地方"},
    {"too_close", "离别的东西太近了"},
    {"ready", "可以放在这里"},
    {"save_failed", "没有放好，再试一次"},
    {"already_object", "这里已有物件，换个位置吧。"},
    {"crow_near", "这里离鸦太近，换个位置吧。"},
};

}  // namespace

std::string_view PlacementHud::words_for_code(std::string_view code) {
    // An unknown code gives an empty view and so a blank status line. CROW_RESTS stays silent this
    // way, as its code is the empty string.
    const auto found = std::ranges::find(WORDS, code, &Words::code);
    return found == std::end(WORDS) ? std::string_view() : found->says;
}

PlacementHud::PlacementHud(Placement& placement)
    : CanvasLayer(Tokens::LAYERS.placement, Unit::READING), placement_(placement) {}

void PlacementHud::ready() {
    root = &make<Control>("Root");
    root->fill_parent();
    root->set_pointer_mode(PointerMode::IGNORE);  // drags reach the room
    root->set_theme(Tokens::make_theme(*this));
    const auto add = [&](const char* name, const char* icon, float side, const char* words) {
        auto& button = root->make<RoomButton>(name, icon, side);
        button.set_caption(words);
        return &button;
    };
    cancel = add("Cancel", "close", ICON, "取消");
    rotate = add("Rotate", "restore", ICON, "转一下");
    confirm = add("Confirm", "check", CONFIRM_ICON, "放好");
    cancel->pressed.connect(&placement_, &Placement::cancel);
    rotate->pressed.connect(&placement_, &Placement::rotate_item);
    confirm->pressed.connect(&placement_, [this] { placement_.confirm(); });

    status = &root->make<Label>("Status");
    status->set_align(Align::CENTER, Align::CENTER);
    // The label spans the whole width between the margins and overlaps the confirm button, so it
    // must let touches through.
    status->set_pointer_mode(PointerMode::IGNORE);
    status->set_font_size(Tokens::TYPE.secondary);
    status->set_color(Tokens::ON_ROOM);
    status->set_shadow(Tokens::SPEECH_OUTLINE.with_alpha(0.95f), {0, 1}, 1.5f, 2.0f);

    placement_.session_changed.connect(this, &PlacementHud::refresh);
    tree()->resized.connect(this, &PlacementHud::lay_out);
    lay_out();
    refresh();
}

void PlacementHud::refresh() {
    root->set_visible(placement_.active);
    if (!placement_.active)
        return;
    // No candidate at all disables the button just as a refused one does.
    confirm->set_disabled(!placement_.candidate || !placement_.candidate->valid());
    confirm->set_glow(!confirm->disabled());
    rotate->set_visible(placement_.can_turn());
    status->set_text(words_for_code(placement_.status_code));
}

void PlacementHud::lay_out() {
    const Vec2 view = room();
    const Sides safe = Tokens::safe_insets(*this);
    const float left = std::max(MARGIN, safe.left), right = view.x - std::max(MARGIN, safe.right);
    // Sideways the larger of margin and inset counts, but up and down they add up: an inset of 40
    // gives 40 at the left and 64 at the top.
    const float top = MARGIN + safe.top, bottom = view.y - MARGIN - safe.bottom;
    const float low = bottom - CAPTION;
    cancel->set_rect({{left, top}, {TOUCH, TOUCH}});
    rotate->set_rect({{left, low - TOUCH}, {TOUCH, TOUCH}});
    confirm->set_rect(
        {{right - CONFIRM_TOUCH, low - CONFIRM_TOUCH}, {CONFIRM_TOUCH, CONFIRM_TOUCH}});
    // A screen that lies has no height to spare: there it stands between the buttons.
    const float above = view.x > view.y ? CAPTION + STATUS_HIGH : STATUS_ABOVE;
    // On a lying screen the label begins 68 above bottom and ends 12 above it, level with the
    // lower edge of the buttons. On an upright one it begins 118 above and ends 62 above.
    status->set_rect({{left, bottom - above}, {right - left, STATUS_HIGH}});
}
