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
    slider.set_value(row.pitch_deg.get());
    tell(slider.value());
    slider.changed.connect(&page, [&row, tell](double value) {
        row.pitch_deg.set(static_cast<float>(value));
        tell(value);
    });
    auto& back = page.make<Button>("Usual", format(row.usual, usual));
    back.pressed.connect(&page, [&slider, &row] { slider.set_value(row.pitch_deg.usual); });
}

std::string shown(float value, const char* unit) {
    return value < 0.0f ? "-" : format("%.1f%s", static_cast<double>(value), unit);
}

}  // namespace

void register_view_pages(Node& owner, ListenStaging& staging) {
    for (const ViewPage& row : PAGES)
        DevTools::register_page(
            &owner, row.title, [&row](Column& page) { build(row, page); }, row.order);
    DevTools::register_page(
        &owner, "对白转身",
        [&staging](Column& page) {
            const ListenStaging::TurnLog& log = staging.turn_log();
            page.make<Label>("Flips", format("乌鸦每帧来回切姿势（ABAB）检测：当前 30 帧里 %d 次",
                                             staging.flips()));
            page.make<Label>("Start", "开始夹角：" + shown(log.start_deg, "°"));
            page.make<Label>("End", "结束夹角：" + shown(log.end_deg, "°"));
            page.make<Label>("Time", "用时：" + shown(log.at_s, " 秒"));
            page.make<Label>("Result", std::string("结果：") + log.event);
            page.make<Label>("Tries", format("重试次数：%d", log.tries));
        },
        175);
}
