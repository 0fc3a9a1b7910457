#pragma once

#include <optional>
#include <string_view>

#include "platform/space/environment.h"
#include "platform/space/light.h"
#include "room/view_light.h"
#include "sky/presets.h"

class CrowKey;
class LightStory;
class RoomLights;

// `ViewLighting`: the light that falls in from outside and what the painted room makes of it.
// While the player looks out of the window, the room steps back into the dark.
class ViewLighting final : public Node, public ViewLight {
public:
    // What a developer's sliders make of the hour's light and picture.
    struct Tuning {
        float exposure = 0.0f;  // in steps of twice the light
        float contrast = 1.0f, saturation = 1.0f;
        float warmth = 0.0f, glow = 0.0f;
        float far_blur = 1.0f;
        float ambient = 1.0f, cool = 0.0f, fill = 1.0f, window = 1.0f;
        bool soft_focus = false, film_grain = false, film_curve = false;
        bool operator==(const Tuning&) const = default;
    };

    ViewLighting(EnvironmentNode& environment, SunLight& sun, PointLight& desk_bounce);

    void set_mood(const Look::Room& room, const Look::Paint& paint, Color behind);
    // "Sunny", "Night", or the light in which the room was built: until the hour's own returns.
    void set_weather_mood(std::string_view preset);
    void set_sun(Quat rotation, float size_deg);
    void set_cover(float share);  // of the window, by curtains
    [[nodiscard]] float cover() const { return cover_; }
    void set_window_focus(bool on) override;
    void soften_outside(bool on) override { plant_before_it_ = on; }
    void tune(const Tuning& tuning);
    [[nodiscard]] const SunLight& sun() const { return sun_; }

protected:
    void ready() override;
    void process(double dt) override;

private:
    void build_backdrop();
    void light_stage();
    void apply();
    void apply_tuning();

    EnvironmentNode& environment_;
    SunLight& sun_;
    PointLight& desk_bounce_;
    Ref<SpotLight> stage_;  // over the blanket
    Look::Room room_;
    Look::Paint paint_;
    Color behind_;
    std::optional<Look> start_;  // only its room and paint
    std::shared_ptr<Tween> mood_change_;
    Tuning tuning_;
    Ref<Node> backdrop_;  // closes all but the window
    float focus_ = 0.0f, cover_ = 0.0f;
    float soft_ = 0.0f;  // of the soft focus
    bool plant_before_it_ = false;
    float softened_ = 0.0f;  // for that plant
    std::shared_ptr<Tween> transition_;
};

// All light in the room. `Atmosphere` tells it the look of the hour.
class LightingRig final : public SpaceNode {
public:
    LightingRig();

    // Everything at once; `sun` turns the key light elsewhere than the look does.
    void show(const Look& look);
    void show(const Look& look, Quat sun, float sun_size_deg);
    void set_cover(float share);

    ViewLighting* view = nullptr;
    LightStory* story = nullptr;
    RoomLights* room_lights = nullptr;
    CrowKey* crow_key = nullptr;
};
