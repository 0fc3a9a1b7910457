#pragma once

#include <string>
#include <vector>

#include "platform/space/light.h"
#include "room/light_switch.h"

// The room's electric lights besides the desk lamp: pendant, sconces, fairy lights, and the switch
// by the window. They go on and off together, under a finger or by `toggle`, and the choice is
// remembered on this device.
class RoomLights final : public SpaceNode, public LightSwitch {
public:
    RoomLights();

    enum class Until { TOUCHED_AGAIN, GIVEN_BACK };  // a scene only borrows them
    void toggle(Until until = Until::TOUCHED_AGAIN);
    [[nodiscard]] bool is_on() const { return is_on_; }
    [[nodiscard]] float level() const { return level_; }  // 0 to 1, in between while it fades

    void set_sunlight(float share);  // beside it lamps seem weaker

    struct Lit {
        PointLight* light;
        float energy;           // at full level
        Ref<const Node> model;  // gives no light while this is hidden
    };
    [[nodiscard]] const std::vector<Lit>& lights() const { return lights_; }
    [[nodiscard]] static std::string settings_path();
    [[nodiscard]] SpaceNode* switch_node() override { return switch_; }

protected:
    void ready() override;
    void process(double dt) override;

private:
    void build_pendant();
    void build_switch();
    void join_fixtures();
    void join_inspection();
    void show(float level);

    std::vector<Lit> lights_;
    std::vector<Ref<Node>> fixtures_;  // whose shades and bulbs glow
    SpaceNode *switch_ = nullptr, *rocker_ = nullptr;
    bool is_on_ = false;
    float level_ = 0.0f, sunlight_ = 0.0f;
    std::uint32_t hidden_ = 0;  // which of the lights' models are
    std::shared_ptr<Tween> fade_;
};
