#pragma once

#include "platform/tree/signal.h"

enum class TeaCup { PLAYER, CROW };

// What a tea session tells those who go along with it. Strengths, speeds and levels run from 0
// to 1.

class TeaSessionSignals {
public:
    virtual ~TeaSessionSignals() = default;
    Signal<float> tap;  // on the cup; below 0.65 while it is stirred
    Signal<float> stir;
    Signal<> sip_start, sip_end;
    Signal<TeaCup> pour_start;
    Signal<TeaCup, float> pour_level;
    Signal<float, float> pour_flow;  // flow, fill
    Signal<TeaCup, bool> pour_end;   // true: it is full
    Signal<> pot_tilt, pot_set;
};

// The crow's side of the table: `TeaCrow`.
class CrowTeaSignals {
public:
    virtual ~CrowTeaSignals() = default;
    Signal<> lid_tap;
    Signal<TeaCup> cup_push, cup_set, flower_drop;
    Signal<> crow_sip;
};
