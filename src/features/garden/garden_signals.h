#pragma once

#include "platform/base/vec.h"
#include "platform/tree/signal.h"

struct GardenResult;

// What harvesting and watering tell those who go along with them: sounds, crumbs, splashes. Whoever
// offers one of these joins its group.

class HarvestSignals {
public:
    static constexpr const char* GROUP = "harvest_signals";

    virtual ~HarvestSignals() = default;
    Signal<int> grabbed;    // the plant
    Signal<Vec3> pulled;    // where it stood
    Signal<int> pod_flown;  // counted from 0 through the whole crop
    Signal<> finished;
};

class WateringSignals {
public:
    static constexpr const char* GROUP = "watering_signals";

    virtual ~WateringSignals() = default;
    Signal<> started;
    Signal<float> spraying;  // 0 to 1, every frame
    Signal<Vec3> drop_landed;
    Signal<int> patch_filled;  // a quarter of the soil, 0 to 3
    Signal<const GardenResult&> finished;
    Signal<> cancelled;
};
