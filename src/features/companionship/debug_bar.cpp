/*
 * Gives a developer two buttons that speed up a session or jump ahead in it, once as a bar over
 * the room and once on a page of the developer tools. Both call the same session methods. The bar
 * decides anew in each process() whether it shows, so process() has to keep running while it is
 * hidden.
 */
#include "features/companionship/debug_bar.h"

#include "core/setting.h"
#include "features/companionship/companion_session.h"
#include "features/companionship/focus_caption.h"
#include "features/ui/photo/shutter.h"
#include "features/ui/world_ui.h"
#include "platform/base/text.h"
#include "platform/canvas/drop_down.h"
#include "ui/dev_tools.h"

namespace {

constexpr Setting<bool> ON_SCREEN{"companion", "debug_bar", false};

constexpr Vec2 BUTTON{76, 38};
constexpr float FONT = 15, APART = 8;

// `text` needs exactly one %d; the speed is cut to a whole number for it.
std::string speed_text(const char* text, const CompanionSession& session) {
    return format(text, static_cast<int>(session.debug_speed()));
}

}  // namespace

CompanionDebugBar::CompanionDebugBar(CompanionSession& session, const WorldUi& ui)
    : session_(session), ui_(ui), speed_(&make<Button>("Speed")) {
    auto& jump = make<Button>("Jump", "+5 分");
    for (Button* button : {speed_, &jump}) {
        button->set_min_size(BUTTON);
        button->set_font_size(FONT);
        button->set_focusable(false);
    }
    set_gap(APART);
    set_visible(false);
    speed_->pressed.connect(&session, &CompanionSession::debug_cycle_speed);
    jump.pressed.connect(&session, &CompanionSession::debug_jump);
}

void CompanionDebugBar::process(double) {
    set_visible(DevTools::shown() && ON_SCREEN.get() && !session_.mode().empty() &&
                session_.phase() != CompanionSession::Phase::PENDING && ui_.page.empty());
    if (!visible())
        return;
    // Set on each pass, since the page can change the speed as well. It comes before
    // natural_size(), because the bar's width depends on it and the right edge is to line up with
    // the button above.
    speed_->set_text(speed_text("调试 %d×", session_));
    const Vec2 size = natural_size();
    set_size(size);
    const Control& end = *ui_.buttons.at("follow_back");
    set_position(
        {end.position().x + end.size().x - size.x, end.position().y + end.size().y + APART});
}

void CompanionDebugBar::register_page(CompanionSession& session) {
    DevTools::register_page(
        &session, "专注",
        [&session](Column& page) {
            auto& row = page.make<Row>("Quicker");
            row.set_gap(APART);
            auto& speed = row.make<Button>("Speed", speed_text("专注加速 %d×", session));
            // This label changes only on its own press, unlike the bar's.
            speed.pressed.connect(&speed, [&session, &speed] {
                session.debug_cycle_speed();
                speed.set_text(speed_text("专注加速 %d×", session));
            });
            row.make<Button>("Jump", "专注 +5 分")
                .pressed.connect(&session, &CompanionSession::debug_jump);
            DevTools::add_switch(page, "专注时屏上也放这两个按钮", ON_SCREEN);
            DevTools::add_switch(page, "专注里放快门和小铁盒", Shutter::IN_FOCUS);
            std::vector<std::string> looks;
            for (const FocusCaption::LookRow& look : FocusCaption::LOOKS)
                looks.push_back("计时下那行：" + std::string(look.name));
            auto& caption = page.make<DropDown>("Caption");
            caption.set_items(std::move(looks));
            // The list index is used as a Look both here and below, so LOOKS must keep the order
            // of the enum. Selecting before the handler is connected means that building the page
            // cannot write the setting.
            caption.select(static_cast<int>(FocusCaption::chosen()));
            caption.chosen.connect(&page, [](int index) {
                FocusCaption::choose(static_cast<FocusCaption::Look>(index));
            });
        },
        175);
}
