/*
 * Builds developer pages for tuning two crow views and for reading how the crow's last turn in a
 * dialogue went. The table PAGES drives the tuning: build() makes a toggle, a slider and a reset
 * button from one row, and the slider's changed signal carries a new pitch to the setting and the
 * label. The turn page formats the ListenStaging afresh on a timer. Callbacks hold the rows and
 * the staging by reference, so the staging must outlive the pages.
 */
#include "features/crow_views/view_pages.h"

#include "features/crow_views/follow_view.h"
#include "features/crow_views/listen_staging.h"
#include "features/crow_views/talk_camera.h"
#include "platform/base/text.h"
#include "platform/canvas/label.h"
#include "platform/canvas/slider.h"
#include "ui/dev_tools.h"

namespace {

struct ViewPage {
    const char* title;
    Setting<bool> enabled;
    const char* on;
    Setting<float> pitch_deg;
    float from_deg, to_deg;
    // Format strings: `angle` takes the chosen degrees first and the usual ones second, `usual`
    // takes the usual ones alone.
    const char *angle, *usual;
    int order;
};
constexpr ViewPage PAGES[]{
    {"对白镜头", TalkCamera::ENABLED, "新的对白镜头（关掉就是原来的）", TalkCamera::PITCH_DEG, 20,
     50, "往下看的角度：%d°（原来 %d°）", "角度回到 %d°", 160},
    {"跟随视角", CrowFollowView::ENABLED, "相机图标：跟着乌鸦的平视（关掉就没有这个图标）",
     CrowFollowView::PITCH_DEG, -35, 85, "刚点开时往下看：%d°（默认 %d°，手指还能再调）",
     "回到 %d°", 165},
};

void build(const ViewPage& row, Column& page) {
    const int usual = static_cast<int>(row.pitch_deg.usual);
    auto& on = page.make<Button>("On", row.on);
    on.set_toggle(true);
    DevTools::follow(on, row.enabled);
    auto& label = page.make<Label>("Angle", "");
    auto& slider = page.make<Slider>("Pitch");
    slider.set_range(row.from_deg, row.to_deg, 1.0);
    const auto tell = [&label, &row, usual](double value) {
        label.set_text(format(row.angle, static_cast<int>(value), usual));
    };
    // Set before the signal is connected, so this first value does not run the handler that writes
    // the setting; the label therefore needs its own tell().
    slider.set_value(row.pitch_deg.get());
    tell(slider.value());
    slider.changed.connect(&page, [&row, tell](double value) {
        row.pitch_deg.set(static_cast<float>(value));
        tell(value);
    });
    auto& back = page.make<Button>("Usual", format(row.usual, usual));
    // Moves the slider and not the setting: the handler above then stores the value and rewrites
    // the label together.
    back.pressed.connect(&page, [&slider, &row] { slider.set_value(row.pitch_deg.usual); });
}

constexpr double REFRESH_S = 0.4;

// 12.34 is shown as 12.3 and anything below zero as "-". The inner string lives until the outer
// format() has returned, so its c_str() holds.
std::string shown(const char* text, float value) {
    return format(text, value < 0.0f ? "-" : format("%.1f", static_cast<double>(value)).c_str());
}

std::string turn_text(const ListenStaging& staging) {
    const std::string& flicker = staging.last_flicker();
    std::string text =
        format("乌鸦每帧来回切姿势（ABAB）检测：当前 30 帧里 %d 次；最近一次记录：%s\n",
               staging.flips(), flicker.empty() ? "没有" : flicker.c_str());
    const ListenStaging::TurnLog& log = staging.turn_log();
    if (!log.event)
        return text + "还没有对白";
    text += "上一次对白转身（离嘴到镜头的夹角，目标约 43°）\n";
    text += shown("开始夹角：%s°\n", log.start_deg) + shown("结束夹角：%s°\n", log.end_deg);
    text += shown("用时：%s 秒\n", log.at_s) + format("结果：%s\n", log.event);
    text += format("重试次数：%d\n", log.tries);
    return text +
           "夹角在 50° 内算朝着镜头。如果结果是“talk ended before the turn "
           "finished”或一直 turning，乌鸦没来得及或没能转。";
}

}  // namespace

void register_view_pages(Node& owner, ListenStaging& staging) {
    for (const ViewPage& row : PAGES)
        DevTools::register_page(
            &owner, row.title, [&row](Column& page) { build(row, page); }, row.order);
    DevTools::register_page(
        &owner, "对白转身",
        [&staging](Column& page) {
            auto& text = page.make<Label>("Turn", turn_text(staging));
            text.set_wrap(true);
            text.every(REFRESH_S, [&text, &staging] { text.set_text(turn_text(staging)); });
        },
        175);
}
