#pragma once

#include <optional>

#include "platform/space/material.h"
#include "platform/tree/node.h"
#include "sky/presets.h"

class BackPortal;
class FarScenery;
class LightingRig;
class OutsideVista;
class SkyClock;

// Turns what the sky clock says into the look of the outside and the light of the room, and lets
// the sun go its way. It makes the sky and the clock, as soon as there is an outside.
//
// What it changes is drawn anew everywhere, so slow things move on in small steps.
class Atmosphere final : public Node {
public:
    Atmosphere() : Node("Atmosphere") {}

    void set_sky(const SkyState& state, bool immediate = false);
    // A developer's pick of weather and hour, by name.
    void set_preset(std::string_view name, bool immediate = false);
    // The room's minute by which sun and night go.
    [[nodiscard]] double sun_minutes() const;

    float transition_seconds = 4.0f;  // of a leap in time or weather
    int cloud_day = -1;               // arranges the clouds; -1: today

    [[nodiscard]] Vec3 sun_to() const { return sun_to_; }
    [[nodiscard]] float sun_day() const { return sun_day_; }  // 0 to 1: how far it is up
    // How much the brush shows outdoors, 0 to 1.
    void set_graphic(float share);
    [[nodiscard]] float graphic() const { return graphic_; }
    [[nodiscard]] const MaterialRef& sky_material() const { return sky_mat_; }

protected:
    void ready() override;
    void process(double dt) override;

private:
    void add_developer_tools();
    void set_up();
    [[nodiscard]] Look look_now() const;
    void follow_clock(double dt);
    void find_sun();
    void push();
    void push_outside(const Look& look);
    void push_house(const Look& look);
    [[nodiscard]] Quat key_turn(const Look& look) const;
    void push_room(const Look& look);
    void follow_storm();

    OutsideVista* outside_ = nullptr;
    LightingRig* rig_ = nullptr;
    SkyClock* clock_ = nullptr;
    FarScenery* scenery_ = nullptr;
    BackPortal* portal_ = nullptr;
    MaterialRef sky_mat_, cloud_mat_, mtn_mat_;
    std::vector<MaterialRef> house_;  // from outside

    std::optional<SkyState> state_;
    Look from_, target_, current_;
    float t_ = 1.0f;  // of a leap
    bool told_ = false;

    double minutes_ = -1.0;  // as last shown
    double rush_ = 0.0;      // minutes a second, while the hours pass after a turned clock
    bool turned_ = false;
    Vec3 sun_to_ = UP;
    float sun_day_ = 1.0f;
    float storm_ = 0.0f, lit_ = 0.0f;  // of which the room knows
    float drift_s_ = -1.0f;
    float graphic_ = 1.0f;
    std::optional<bool> lamp_wish_;
    std::optional<double> sun_override_minutes_;
};
