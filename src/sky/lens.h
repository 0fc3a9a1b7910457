#pragma once

#include <span>

#include "platform/tree/node.h"
#include "sky/lighting_rig.h"
#include "sky/sky_clock.h"

class Column;

// How the room is photographed and lit, under a developer's sliders: live, and kept on this device.
// Another hour of another day can be looked at too; that is not kept.
class Lens final : public Node {
public:
    struct Row {
        const char *section, *key, *name;
        float from, to;
        float ViewLighting::Tuning::*value;
    };

    struct Choice {
        const char *key, *on, *off;  // off and on: what its button says
        bool ViewLighting::Tuning::*value;
    };

    [[nodiscard]] static std::span<const Row> rows();
    [[nodiscard]] static std::span<const Choice> choices();

    Lens(ViewLighting& light, SkyClock& clock);

    void set(const Row& row, float value);
    void flip(const Choice& choice);
    void reset();
    void save() const;
    void show_hour(double hour);
    void show_another_day();
    void show_now();
    [[nodiscard]] const ViewLighting::Tuning& tuning() const { return tuning_; }

protected:
    void ready() override;

private:
    void build_page(Column& page);

    ViewLighting& light_;
    SkyClock& clock_;
    ViewLighting::Tuning tuning_;
    SkyClock::Date day_{2026, 6, 1};
};
