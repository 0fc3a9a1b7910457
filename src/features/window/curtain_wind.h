#pragma once

#include <array>
#include <string>

#include "platform/base/random.h"
#include "platform/canvas/button.h"
#include "platform/space/material.h"
#include "platform/space/space_node.h"
#include "platform/tree/node.h"

class Curtain;
class LightingRig;
class OpenedWindow;
class OutsideVista;
class Particles;
struct CurtainStyle;
struct WeatherRow;

// The air that comes in through the open window, and what it does to the curtains. It also knows
// their style: the one that the player has, or a preview.
class CurtainWind final : public Node {
public:
    CurtainWind();

    void use_saved_style(const std::string& id);
    void set_preview(const std::string& id);  // "" ends it
    [[nodiscard]] const CurtainStyle& style() const { return *style_; }

    // At a place along the window, for whatever else hangs there.
    struct Wind {
        float wind = 0.0f, gust = 0.0f, open = 0.0f;
    };
    [[nodiscard]] Wind wind_at(float x) const;
    [[nodiscard]] float cover() const { return cover_; }  // the window's light that stays out
    [[nodiscard]] bool drawn_before(float x) const;       // does cloth hang there?
    [[nodiscard]] Curtain* curtain(bool left) const { return curtains_[left ? 0 : 1]; }

    Signal<const std::string&> style_changed;

protected:
    void ready() override;
    void process(double dt) override;

private:
    void hang_curtains();
    void show_style();
    void show_valance();
    void preview_next();
    void step_gust(float open, float heavy, float seconds);
    void set_cover();
    [[nodiscard]] const WeatherRow& weather_now() const;
    void let_snow_in(const WeatherRow& weather, bool calm);

    OutsideVista* outside_ = nullptr;
    LightingRig* lights_ = nullptr;
    OpenedWindow* window_ = nullptr;
    std::array<Curtain*, 2> curtains_{};  // left, right
    MaterialRef cloth_, valance_cloth_;
    Particles* snow_ = nullptr;  // made when the first flake drifts in
    Ref<SpaceNode> valance_;     // gathered cloth above the window
    const CurtainStyle* style_;
    std::string saved_, preview_;
    Ref<Button> button_;  // of the developers

    float wind_ = 0.0f, billow_ = 0.0f;  // smoothed
    float gust_ = 0.0f, gust_s_ = -1.0f, gust_in_s_ = 4.0f;
    std::array<float, 2> open_{};  // as each curtain feels it
    float open_now_ = 0.0f, cover_ = -1.0f;
    float waited_s_ = 0.0f;  // since the cloth last moved
    float breath_s_ = -1.0f;
    Random random_;
};
