#pragma once

#include <array>
#include <optional>
#include <vector>

#include "features/at_window/wipe_field.h"
#include "platform/base/random.h"
#include "platform/canvas/button.h"
#include "platform/space/visual.h"
#include "room/touch.h"

struct Household;
class GlassToy;
class OpenedWindow;

// What lies on the panes: rain outside, and in runs with --fog or --fog-auto a breath of fog inside
// that a finger wipes away.
class GlassFog final : public SpaceNode, public DirectHandler {
public:
    void bind(Household& gameplay);

    void force_fog(bool on, bool instant = false);
    [[nodiscard]] bool forced() const { return forced_; }
    [[nodiscard]] bool allowed() const { return allowed_; }
    [[nodiscard]] float amount() const { return amount_; }
    [[nodiscard]] float fog_at(Vec2 uv) const;
    void clear_marks();

    // The crow wipes a small spot where it touches the glass; false where there is no fog.
    bool crow_dab(Vec3 at);
    [[nodiscard]] Vec3 dab_point(Vec3 near) const;  // fogged glass; none without any
    [[nodiscard]] float since_wiped() const;        // seconds of fog
    [[nodiscard]] float rain() const { return rain_; }
    // A strange light in the drops, 0 to 1.
    void set_wish(float wish);

    void begin_pointer(Vec2 point) override;
    bool drag_pointer(Vec2 point) override;
    bool end_pointer(bool cancelled) override;
    [[nodiscard]] bool has_pointer() const override { return touch_ && touch_->active; }

protected:
    void process(double dt) override;

private:
    struct Sheet {
        Ref<MeshNode> mesh;
        MaterialRef look;
        Vec2 size, uv_a, uv_b;  // uv: of its upper left and lower right corner
        [[nodiscard]] std::optional<Vec2> window_point(Vec3 local) const;
    };
    struct GlassPoint {
        Vec2 uv;
        Vec3 at;
    };
    struct Touch {
        Vec2 start;
        std::optional<GlassPoint> last;
        float radius_m;
        std::int64_t ms;
        bool active = false;
    };
    void build();
    void add_sheets(SpaceNode& on, const MeshNode& glass, bool fogs);
    void look_out();
    void step_rain(float seconds);
    void step_fog(float seconds);
    void show_fog();
    [[nodiscard]] bool usable() const;
    [[nodiscard]] std::optional<GlassPoint> glass_at(Vec2 point) const;
    void let_crow_wipe();

    Household* gameplay_ = nullptr;
    GlassToy* toy_ = nullptr;
    OpenedWindow* window_ = nullptr;
    std::vector<Sheet> rain_sheets_, fog_sheets_;
    std::vector<MaterialRef> panes_;  // the glass itself
    WipeField field_;
    Vec2 window_from_, window_size_{2.7f, 1.6f};

    float poll_s_ = 0.0f;
    float light_ = 1.0f, open_ = 0.0f;
    float rain_ = 0.0f, rain_wanted_ = 0.0f, heavy_ = 0.0f;
    bool allowed_ = false, automatic_ = false, forced_ = false, wanted_ = false;
    float amount_ = 0.0f;
    Ref<Button> fog_button_;  // of the developers
    float wiped_s_ = WipeField::NEVER;

    std::optional<Touch> touch_;
    std::int64_t wipe_ms_ = 0, pulse_ms_ = 0;
    float peak_ = 0.0f, run_m_ = 0.0f, next_drip_m_ = 0.25f;
    Random random_;
};
