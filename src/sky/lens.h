#pragma once

#include <array>
#include <optional>
#include <span>
#include <string>

#include "platform/canvas/canvas_stage.h"
#include "room/camera_views.h"
#include "sky/lighting_rig.h"
#include "sky/sky_clock.h"

class Atmosphere;

// How the room is photographed and lit, under a developer's sliders: live, and kept on this device.
// Another hour of another day can be looked at too; that is not kept.
class Lens final : public CanvasLayer {
public:
    enum class Part { LOOK, LIGHT, CAMERA };
    struct Dial {
        Part part;
        const char *key, *name;
        float from, to, usual;
        float ready_made;  // in the look or the light that comes with the app
        float ViewLighting::Tuning::* tunes = nullptr;
    };
    struct Choice {
        const char *key, *on, *off;  // the last two: what its button says
        bool ViewLighting::Tuning::* value;
    };
    static constexpr std::size_t DIALS = 15;
    [[nodiscard]] static const std::array<Dial, DIALS>& dials();
    [[nodiscard]] static const Dial& dial(std::string_view key);
    [[nodiscard]] static std::span<const Choice> choices();

    // Finds light, lamp and sky below the room.
    explicit Lens(Node& room);

    // A dial of the look also puts the lens on.
    void set(const Dial& dial, float value);
    [[nodiscard]] float value(const Dial& dial) const;
    void put_on(bool on);
    // The view at the window from `eye`, at the crow.
    void set_pose(Vec3 eye, float fov_deg);
    [[nodiscard]] bool on() const { return shot_.on; }
    void flip(const Choice& choice);
    [[nodiscard]] bool chosen(const Choice& choice) const { return chosen_.*choice.value; }

    void reset(Part part);
    void light_ready_made();
    void keep_preset();
    void apply_preset();  // without a kept one: the look that comes with the app
    void save() const;

    void show_hour(double hour);
    void show_another_day();
    void show_now();
    [[nodiscard]] bool previewing() const { return clock_ && clock_->previewing(); }
    [[nodiscard]] double hour() const;
    [[nodiscard]] std::string day_words() const;
    [[nodiscard]] std::string summary() const;
    [[nodiscard]] static std::string clock_words(double hour);

    [[nodiscard]] WindowView* window() const;
    [[nodiscard]] Atmosphere* sky() const;

    Signal<> changed;  // by whatever but a slider's own way

protected:
    void ready() override;
    void process(double dt) override;

private:
    struct Shot {
        std::array<float, DIALS> values;
        bool on = false;
    };
    [[nodiscard]] static Shot usual();
    void load();
    void apply();

    Node& room_;
    ViewLighting* light_ = nullptr;
    SkyClock* clock_ = nullptr;
    Ref<Control> film_;  // lies over the picture
    MaterialRef film_look_;
    Shot shot_ = usual();
    std::optional<Shot> preset_;
    ViewLighting::Tuning chosen_;
    std::optional<SkyClock::Date> day_;
};
