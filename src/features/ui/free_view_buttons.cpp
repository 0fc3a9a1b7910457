/*
 * Shows the buttons of the view beside the crow: a lock that switches between following and
 * looking about freely, and a way back once the crow is out of sight. Nothing is told to it;
 * process() asks the camera every frame and sets visibility, drawing and caption from the answer.
 * The tap handlers only switch the camera, and the next frame brings the buttons up to date. A tip
 * on the gestures appears the first time the view becomes free.
 */
#include "features/ui/free_view_buttons.h"

#include <algorithm>

#include "core/game_session.h"
#include "core/setting.h"
#include "features/crow_views/crow_camera_adapter.h"
#include "features/household/household.h"
#include "platform/canvas/canvas_stage.h"

namespace {

constexpr Setting<bool> FREE_VIEW_LOCK{"ui", "free_view_lock", true};
// Points.
constexpr float MARGIN = 24, CAPTION = 16, TOUCH = RoomButton::LEAST_TOUCH;
constexpr float TIP_WIDEST = 520, TIP_HEIGHT = 48, TIP_ABOVE = 120;

constexpr const char* TIP = "一根手指转头看 · 两根手指拖着走 · 张开合拢前后推";
constexpr const char* TIP_IN_TWO = "一根手指转头看 · 两根手指拖着走\n张开合拢前后推";
constexpr float ONE_LINE = 400;  // it takes so much
constexpr const char* TIP_SEEN = "free_view_tip_seen";

}  // namespace

FreeViewButtons::FreeViewButtons(Household& gameplay, ButtonsById& buttons) : gameplay_(gameplay) {
    set_name("FreeView");
    set_pointer_mode(PointerMode::IGNORE);
    fill_parent();
    lock_ = &make<RoomButton>("free_lock", "lock");
    lock_->set_caption("跟着乌鸦");
    lock_->pressed.connect([this] { toggle(); });
    buttons.insert_or_assign("free_lock", Ref<Button>(lock_));
    back_ = &make<RoomButton>("free_back", "heart");
    back_->set_caption("回到乌鸦");
    back_->pressed.connect([this] { camera()->free_off(); });
    buttons.insert_or_assign("free_back", Ref<Button>(back_));
    tip_ = &make<Label>("FreeViewTip", TIP);
    tip_->set_pointer_mode(PointerMode::IGNORE);
    tip_->set_wrap(true);
    tip_->set_align(Align::CENTER, Align::CENTER);
    tip_->set_font_size(Tokens::TYPE.secondary);
    tip_->set_color(Tokens::ON_ROOM);
    tip_->set_shadow(Tokens::ON_ROOM_SHADOW, {0, 0.5f}, 1.5f, 2.0f);
    tip_->set_opacity(0.0f);
}

CrowCameraAdapter* FreeViewButtons::camera() const {
    // Looked up anew each time and may be null, which process() allows for.
    return gameplay_.modules->find<CrowCameraAdapter>("CrowCamera");
}

void FreeViewButtons::lay_out(bool phone) {
    const Vec2 view = CanvasLayer::of(*this)->room();
    const Sides safe = Tokens::safe_insets(*this);
    const auto right = [&](float margin) { return view.x - std::max(margin, safe.right) - TOUCH; };
    const float bottom = view.y - std::max(MARGIN, safe.bottom);
    lock_->set_drawn_size(phone ? 26 : 30);
    lock_->set_position(
        {right(view.x < RoomButton::CROWDED ? MARGIN / 2 : MARGIN), bottom - TOUCH - CAPTION});
    // Stands one touch width and 20 points in from the right margin, which leaves the corner
    // itself free.
    back_->set_drawn_size(phone ? 26 : 30);
    back_->set_position({right(MARGIN) - TOUCH - 20, std::max(MARGIN, safe.top)});
    const float width = std::min(view.x - 2 * MARGIN, TIP_WIDEST);
    // On a view 390 wide the tip gets 390 - 48 = 342, less than ONE_LINE, so the text with its own
    // line break is used; from 448 on it fits in one line.
    tip_->set_text(width < ONE_LINE ? TIP_IN_TWO : TIP);
    tip_->set_rect({{(view.x - width) / 2, bottom - TIP_ABOVE}, {width, TIP_HEIGHT}});
}

void FreeViewButtons::process(double) {
    const CrowCameraAdapter* view = camera();
    const bool beside = view && view->beside();
    lock_->set_visible(beside && FREE_VIEW_LOCK.get());
    const bool free = beside && view->is_free();
    back_->set_visible(free && !view->crow_in_view());
    // What follows runs only when the state flips. free_ starts as false, which matches the
    // drawing and caption set in the constructor.
    if (std::exchange(free_, free) == free)
        return;
    lock_->set_drawing(free ? "unlock" : "lock");
    lock_->set_caption(free ? "自由看看" : "跟着乌鸦");
    if (free)
        show_tip();
}

void FreeViewButtons::toggle() {
    // Needs a camera: the lock is visible only while process() has found one.
    CrowCameraAdapter& view = *camera();
    if (view.is_free())
        view.free_off();
    else
        view.free_on();
}

// Once in a player's life.
void FreeViewButtons::show_tip() {
    Json events = gameplay_.session->section("events");
    if (events.contains(TIP_SEEN))
        return;
    // Noted before the tip is shown, so it does not come again even if the app ends while it is
    // up.
    events.set(TIP_SEEN, Json::object({{"at", gameplay_.session->clock.now_unix()}}));
    gameplay_.session->commit_sections({{"events", events}});
    tip_->fade_to(1.0f, 0.4f)->wait(4.0f).call([this] { tip_->fade_to(0.0f, 0.8f); });
}
