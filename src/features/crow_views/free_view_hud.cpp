/*
 * Lays two buttons and a tip over the picture and passes presses on to the camera adapter. The
 * buttons keep no state of their own: `process` asks the camera each frame whether it is free and
 * sets visibility, drawing and caption from the answer. So the buttons stay right when something
 * else ends the free view.
 */
#include "features/crow_views/free_view_hud.h"

#include "core/game_session.h"
#include "core/setting.h"
#include "features/crow_views/crow_camera_adapter.h"
#include "platform/canvas/canvas_stage.h"
#include "platform/tree/scene_tree.h"
#include "ui/tokens.h"

namespace {

constexpr Setting<bool> LOCK_OFFERED{"ui", "free_view_lock", true};
constexpr float EDGE = 16, TOP = 16, BOTTOM = 20, LIFE_S = 6;
constexpr float TIP_WIDE = 520, TIP_UP = 120;
constexpr const char* TIP_SEEN = "free_view_tip_seen";

}  // namespace

FreeViewHud::FreeViewHud(CrowCameraAdapter& camera, GameSession& session)
    : camera_(camera), session_(session) {
    set_pointer_mode(PointerMode::IGNORE);
    fill_parent();
    lock_ = &make<RoomButton>("free_lock", "lock", 30);
    lock_->set_caption("跟着乌鸦");
    lock_->pressed.connect(this, &FreeViewHud::toggle);
    back_ = &make<RoomButton>("free_back", "heart", 30);
    back_->set_caption("回到乌鸦");
    back_->pressed.connect(this, [this] { camera_.free_off(); });
    tip_ = &make<Label>("FreeViewTip", "一根手指转头看 · 两根手指拖着走 · 张开合拢前后推");
    tip_->set_pointer_mode(PointerMode::IGNORE);
    tip_->set_color(Tokens::ON_ROOM);
    tip_->set_outline(4, Tokens::ON_ROOM_SHADOW);
    tip_->set_align(Align::CENTER);
    tip_->set_wrap(true);
    tip_->set_opacity(0.0f);
}

void FreeViewHud::toggle() {
    // The camera may refuse to go free; then there is no tip either, and it is not used up.
    if (camera_.is_free())
        camera_.free_off();
    else if (camera_.free_on())
        tell_how();
}

void FreeViewHud::tell_how() {
    if (session_.view("events").find(TIP_SEEN))
        return;
    // Noted before the tip has faded, so that leaving early does not bring it back another time.
    Json profile = session_.snapshot();
    session_.mark_first(profile, TIP_SEEN);
    session_.commit_snapshot(profile);
    // Starts from the opacity at the moment the fade is built.
    const auto fade = [this](float to) {
        return
            [this, to, from = tip_->opacity()](float t) { tip_->set_opacity(lerp(from, to, t)); };
    };
    tip_->tween()->run(0.3f, Ease::linear, fade(1.0f)).wait(LIFE_S).call([this] {
        tip_->tween()->run(0.6f, Ease::linear, [this](float t) { tip_->set_opacity(1.0f - t); });
    });
}

void FreeViewHud::lay_out() {
    const Vec2 room = size();
    const Sides safe = Tokens::safe_insets(*this);
    // The larger of edge and inset counts, not their sum.
    const float right = room.x - std::max(EDGE, safe.right), touch = RoomButton::LEAST_TOUCH;
    lock_->set_position(
        {right - touch - 14.0f, room.y - std::max(BOTTOM, safe.bottom) - touch - 20.0f});
    back_->set_position({right - 2.0f * touch - 40.0f, std::max(TOP, safe.top)});
    // On a screen 360 wide the tip gets 328, and its text wraps.
    const float wide = std::min(room.x - 2.0f * EDGE, TIP_WIDE);
    tip_->set_size({wide, 48.0f});
    tip_->set_position(
        {(room.x - wide) / 2.0f, room.y - std::max(BOTTOM, safe.bottom) - TIP_UP - 48.0f});
}

void FreeViewHud::process(double) {
    lay_out();
    const bool offered = LOCK_OFFERED.get();
    lock_->set_visible(offered);
    back_->set_visible(camera_.is_free() && !camera_.crow_in_view());
    tip_->set_visible(camera_.is_free());
    // Drawing and caption change only when the state does. The constructor has already set those
    // for a camera that is not free.
    if (std::exchange(free_, camera_.is_free()) == camera_.is_free())
        return;
    lock_->set_drawing(free_ ? "unlock" : "lock");
    lock_->set_caption(free_ ? "自由看看" : "跟着乌鸦");
}
