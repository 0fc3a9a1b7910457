#pragma once

#include <vector>

#include "platform/base/random.h"
#include "platform/base/vec.h"
#include "platform/space/light.h"
#include "platform/tree/node.h"

class OutsideWeather;

// Strikes now and then while it rains heavily, below whoever offers the `OutsideWeather`. One level
// of light shapes each flash: what shows it, outside and in the room, reads `flash`.
class Lightning final : public Node {
public:
    explicit Lightning(std::uint64_t seed = Random().bits());

    void strike();                // as strong as it comes
    void strike(float strength);  // 0 to 1

    // Seconds until the next one. Whoever wants a quiet sky holds it up.
    float wait_s;
    [[nodiscard]] float flash() const { return flash_; }

    Signal<float> flashed;  // strength
    Signal<float> thunder;  // strength; some time after the flash

protected:
    void ready() override;
    void process(double dt) override;
    void leaving() override;

private:
    [[nodiscard]] float heavy() const;
    [[nodiscard]] float level_at(float seconds) const;
    void show();

    const OutsideWeather* weather_ = nullptr;
    Random random_;
    std::vector<Vec2> shape_;  // of the running flash: seconds and level
    float into_s_ = -1.0f;     // -1: no flash
    float flash_ = 0.0f;
    float thunder_in_s_ = -1.0f, thunder_strength_ = 0.0f;
    Ref<SunLight> light_;  // falls into the room
};
