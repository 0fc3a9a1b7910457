#include "sky/lens.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "platform/base/random.h"
#include "platform/base/text.h"
#include "platform/canvas/label.h"
#include "platform/canvas/slider.h"
#include "platform/device/folders.h"
#include "platform/device/settings_file.h"
#include "sky/atmosphere.h"
#include "ui/dev_tools.h"

namespace {

using Tuning = ViewLighting::Tuning;

constexpr Lens::Row ROWS[]{
    {"look", "exposure", "曝光", -1.0f, 1.0f, &Tuning::exposure},
    {"look", "contrast", "对比", 0.5f, 1.6f, &Tuning::contrast},
    {"look", "saturation", "饱和", 0.0f, 2.0f, &Tuning::saturation},
    {"look", "warmth", "冷暖", -1.0f, 1.0f, &Tuning::warmth},
    {"look", "glow", "柔光", 0.0f, 1.0f, &Tuning::glow},
    {"camera", "far_blur", "远景柔焦", 0.0f, 3.0f, &Tuning::far_blur},
    {"light", "ambient", "环境光", 0.0f, 2.0f, &Tuning::ambient},
    {"light", "cool", "环境偏蓝", 0.0f, 1.0f, &Tuning::cool},
    {"light", "fill", "补光", 0.0f, 2.0f, &Tuning::fill},
    {"light", "window", "窗光", 0.0f, 3.0f, &Tuning::window},
};
constexpr Lens::Choice CHOICES[]{
    {"soft_focus", "远景柔焦（拍照）· 开", "远景柔焦（拍照）· 关", &Tuning::soft_focus},
    {"grain", "胶片颗粒 · 开", "胶片颗粒 · 关", &Tuning::film_grain},
    {"tone_agx", "色调 · AgX（试）", "色调 · 原来", &Tuning::film_curve},
};
constexpr const char* CAMERA = "camera";
constexpr float LINE_HIGH = 44;

std::string file_path() {
    return user_path("mossglade_look.cfg");
}

std::string words(const Lens::Row& row, float value) {
    return format("%s　%.2f", row.name, value);
}

}  // namespace

std::span<const Lens::Row> Lens::rows() {
    return ROWS;
}

std::span<const Lens::Choice> Lens::choices() {
    return CHOICES;
}

Lens::Lens(ViewLighting& light, SkyClock& clock) : Node("Lens"), light_(light), clock_(clock) {}

void Lens::ready() {
    const SettingsFile kept(file_path());
    for (const Row& row : ROWS)
        tuning_.*row.value = std::clamp(
            kept.get(row.section, row.key).to_float(Tuning().*row.value), row.from, row.to);
    for (const Choice& choice : CHOICES)
        tuning_.*choice.value = kept.get(CAMERA, choice.key).to_bool(Tuning().*choice.value);
    light_.tune(tuning_);
    DevTools::register_page(
        this, "画面", [this](Column& page) { build_page(page); }, 40);
}

void Lens::set(const Row& row, float value) {
    tuning_.*row.value = value;
    light_.tune(tuning_);
}

void Lens::flip(const Choice& choice) {
    tuning_.*choice.value = !(tuning_.*choice.value);
    light_.tune(tuning_);
    save();
}

void Lens::reset() {
    tuning_ = {};
    light_.tune(tuning_);
    save();
}

void Lens::save() const {
    SettingsFile file(file_path());
    for (const Row& row : ROWS)
        file.set(row.section, row.key, tuning_.*row.value);
    for (const Choice& choice : CHOICES)
        file.set(CAMERA, choice.key, tuning_.*choice.value);
    file.save();
}

void Lens::show_hour(double hour) {
    clock_.set_preview(std::min(hour, 23.99) * 60.0, day_);
}

void Lens::show_another_day() {
    Random random;
    day_ = {2026, random.whole(1, 12), random.whole(1, 28)};
    show_hour(clock_.room_minutes() / 60.0);
}

void Lens::show_now() {
    clock_.clear_preview();
}

void Lens::build_page(Column& page) {
    struct Shown {
        const Row* row;
        Label* label;
        Slider* slider;
    };
    auto shown = std::make_shared<std::vector<Shown>>();
    const auto line = [&page](std::string_view name, std::string_view text, double from, double to,
                              double value) {
        auto& label = page.make<Label>("", text);
        auto& slider = page.make<Slider>(name);
        slider.set_min_size({0, LINE_HIGH});
        slider.set_range(from, to, (to - from) / 200.0);
        slider.show_value(value);
        return std::pair{&label, &slider};
    };
    for (const Row& row : ROWS) {
        const float now = tuning_.*row.value;
        const auto [label, slider] = line(row.key, words(row, now), row.from, row.to, now);
        slider->changed.connect(this, [this, &row, label](double value) {
            set(row, static_cast<float>(value));
            label->set_text(words(row, static_cast<float>(value)));
        });
        slider->released.connect(this, [this] { save(); });
        shown->push_back({&row, label, slider});
    }
    auto choices = std::make_shared<std::vector<std::pair<const Choice*, Button*>>>();
    const auto say = [this, choices] {
        for (const auto& [choice, button] : *choices)
            button->set_text(tuning_.*choice->value ? choice->on : choice->off);
    };
    for (const Choice& choice : CHOICES) {
        auto& button = page.make<Button>(choice.key, choice.off);
        button.pressed.connect(this, [this, &choice, say] {
            flip(choice);
            say();
        });
        choices->emplace_back(&choice, &button);
    }
    say();
    if (auto* sky = as<Atmosphere>(parent())) {
        auto& style = page.make<Button>("graphic");
        const auto name = [sky, &style] {
            style.set_text(sky->graphic() > 0.5f ? "窗外点线面 · 开" : "窗外点线面 · 关");
        };
        style.pressed.connect(this, [sky, name] {
            sky->set_graphic(sky->graphic() > 0.5f ? 0.0f : 1.0f);
            name();
        });
        name();
    }
    page.make<Button>("reset", "恢复默认").pressed.connect(this, [this, shown, say] {
        reset();
        say();
        for (const Shown& each : *shown) {
            each.slider->show_value(tuning_.*each.row->value);
            each.label->set_text(words(*each.row, tuning_.*each.row->value));
        }
    });
    const auto [hour_label, hour] =
        line("sun_hour", "一天里", 0.0, 24.0, clock_.room_minutes() / 60.0);
    hour->changed.connect(this, [this, label = hour_label](double value) {
        show_hour(value);
        const int minutes = static_cast<int>(std::min(value, 23.99) * 60.0);
        label->set_text(format("一天里　%d:%02d", minutes / 60, minutes % 60));
    });
    page.make<Button>("other_day", "换一天").pressed.connect(this, &Lens::show_another_day);
    page.make<Button>("now", "回到现在").pressed.connect(this, [this, label = hour_label] {
        show_now();
        label->set_text("一天里　现在");
    });
}
