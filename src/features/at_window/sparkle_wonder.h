#pragma once

#include <string_view>

#include "platform/base/random.h"
#include "platform/space/visual.h"

class GlassFog;
struct Household;
class OutsideVista;
class Particles;

// A crowd of sparkles in the room wakes a marvel outside the window, another one for each weather:
// gold dust by day, northern lights and falling stars at night, a gap in the clouds, a bow in the
// rain, golden snow. It changes nothing but the picture.
class SparkleWonder final : public SpaceNode {
public:
    static constexpr std::string_view SWITCH = "--wonder";
    static constexpr float FROM = 18.0f, FULL = 21.0f;  // sparkles
    static constexpr float EASE_S = 4.0f;

    explicit SparkleWonder(const Household& gameplay);

    // For developers: so strong, however many sparkles there are. Below 0 they decide.
    float force = -1.0f;
    [[nodiscard]] float level() const { return level_; }

protected:
    void process(double dt) override;

private:
    struct Looks {  // how much of each; they change with the weather
        float day = 0.0f, night = 0.0f, overcast = 0.0f, rain = 0.0f, snow = 0.0f, storm = 0.0f;
    };
    [[nodiscard]] float wanted() const;
    void follow_weather(const OutsideVista& outside, float dt);
    void show(OutsideVista& outside, float amount);
    void show_sky(const Looks& looks, float night);
    void show_dust(float amount);
    void fly_star(float strength, float dt);

    const Household& gameplay_;
    float level_ = 0.0f, goal_ = 0.0f, poll_s_ = 0.0f;
    Looks looks_;
    bool resting_ = false;

    Particles* dust_ = nullptr;  // only while there is any
    MaterialRef dust_look_, star_look_;
    MeshNode* star_;
    Vec3 star_from_, star_way_;
    float star_wait_s_ = 3.0f, star_s_ = -1.0f;  // -1: none flies
    Random random_;
};
