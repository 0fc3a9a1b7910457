#pragma once

#include <deque>
#include <string>

#include "room/inspection.h"

class SpaceWorld;

struct FingerAimTuning {
    float fingertip_pt = 44.0f;  // the least that a thing offers to a finger, each way
    float margin_pt = 7.0f;      // beyond its outline, where nothing else can be tapped
    float crow_margin_pt = 12.0f;
    int samples = 6;  // from the middle of a fingertip to its edge
};

// Which thing a finger means, "" for none: the one that is seen under it. Small things and the crow
// are also met a little beside, but only where that leaves their neighbour plenty.
[[nodiscard]] std::string aimed_at(const SpaceWorld& space,
                                   const std::deque<Inspection::Entry>& things, Vec2 point,
                                   const FingerAimTuning& tuning = {});
