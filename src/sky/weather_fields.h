#pragma once

#include <vector>

#include "platform/base/random.h"
#include "platform/space/batch_node.h"

// What falls and floats outdoors: drops, flakes, curtains of heavy rain, and motes in the sun.
class WeatherFields {
public:
    struct Air {
        float rain = 0.0f, snow = 0.0f, heavy = 0.0f;  // heavy: of the rain that falls
        float wind = 1.0f;
        double storm_clock = 0.0;
        float camera_z = 1.8f;
        float daylight = 1.0f, night = 0.0f;
        Vec2 wind_direction;
        float air_s = 0.0f;
    };

    // Adds everything below `into`, and the materials that follow the weather to `live`.
    void build(Node& into, Random& random, bool low_quality, std::vector<MaterialRef>& live);
    void show(const Air& air);
    void set_flash(float flash);

    BatchNode *rain = nullptr, *snow = nullptr, *motes = nullptr;
    std::vector<MeshNode*> rain_sheets;  // nearest first

private:
    void drift(const Air& air);

    MaterialRef rain_look_, snow_look_;
    std::vector<MaterialRef> sheet_looks_;
    std::vector<Vec3> mote_homes_;
    float drifted_s_ = -1.0f;
};
