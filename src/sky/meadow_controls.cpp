/*
 * Registers developer buttons that step through the weathers, switch heavy rain, strike lightning
 * and change the flowers' colour. A press acts on the vista and then rewrites the captions from
 * the vista's own state, so the buttons keep no state that could drift from it.
 */
#include "sky/meadow_controls.h"

#include <algorithm>

#include "platform/canvas/button.h"
#include "platform/device/arguments.h"
#include "sky/outside_vista.h"
#include "ui/dev_tools.h"

MeadowControls::MeadowControls(OutsideVista& outside) : Node("MeadowControls"), outside_(outside) {}

bool MeadowControls::wanted() {
    return DevTools::available() && !arguments().headless && !arguments().has("--no-weather-ui");
}

void MeadowControls::ready() {
    const auto button = [this](const char* title, int order, const std::function<void()>& act) {
        return DevTools::register_button(
            this, title,
            [this, act] {
                act();
                label();
            },
            order);
    };
    weather_ = button("天气", 30, [this] {
        const auto picks = OutsideVista::picks();
        const auto* now = outside_.picked();
        // The pick's address gives its index, so it must point into the same list that picks()
        // returns. With no pick it starts at 0; entry 2 leads to 3, and the last leads past the
        // end, which means AUTO.
        const auto next = now ? static_cast<std::size_t>(now - picks.data()) + 1 : 0;
        outside_.set_weather(next < picks.size() ? picks[next].name : OutsideVista::AUTO);
    });
    heavy_ = button("大雨", 35, [this] {
        outside_.set_heavy_rain(outside_.heavy_rain_wanted() > 0.5f ? 0.0f : 1.0f);
    });
    button("闪电", 36, [this] { outside_.lightning()->strike(1.0f); });
    flowers_ = button("花色", 50, [this] { outside_.next_flowers(); });
    label();
}

void MeadowControls::label() {
    const auto* pick = outside_.picked();
    const auto say = [](Button* button, std::string text) {
        // The members start as null, and a null button is passed over.
        if (button)
            button->set_text(std::move(text));
    };
    say(weather_, "天气·" + std::string(pick ? pick->name : OutsideVista::AUTO));
    say(heavy_, outside_.heavy_rain_wanted() > 0.5f ? "大雨·开" : "大雨");
    say(flowers_, "花·" + std::string(outside_.flower_colour()));
}
