#pragma once

#include <string>

#include "features/window/window_signals.h"
#include "platform/space/visual.h"

struct Household;
class WorldText;
struct WeatherDollKind;

// A little doll on a cord by the window. Each tap has it ask for another weather; it is there once
// the player has bought it, and keeps its wish.
class WeatherDoll final : public SpaceNode, public WeatherDollWish {
public:
    static constexpr const char* GROUP = "weather_dolls";

    WeatherDoll(Household& gameplay, const WeatherDollKind& kind);

    [[nodiscard]] const std::string& current_wish() const;
    void tap();
    void let_be();  // another doll asks now

protected:
    void ready() override;
    void process(double dt) override;

private:
    void build();
    void refresh_owned();
    void join_inspection();
    void ask_sky(bool immediate);
    void show_state(bool animate);
    void say(const std::string& words);
    void keep_words_in_view();

    Household& gameplay_;
    const WeatherDollKind& kind_;
    std::size_t state_ = 0;  // among its wishes
    bool owned_ = false, registered_ = false;
    float poll_s_ = 0.0f;
    float since_kick_s_ = 10.0f;

    SpaceNode *swing_ = nullptr, *body_ = nullptr;
    Ref<Node> mouth_flat_, mouth_smile_;
    WorldText* words_ = nullptr;
    std::shared_ptr<Tween> turn_, speech_;
};
