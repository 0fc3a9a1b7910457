#pragma once

#include <functional>
#include <string>

#include "platform/tree/node.h"

class DialogueDirector;
class StageHint;

// Leads to the first harvest, which the crow's first talk waits for: brings the planter close,
// tells what to do, and goes back to the crow once the peanuts are out.
class HarvestView final : public Node {
public:
    HarvestView(DialogueDirector& director, StageHint& hint);

    std::function<void()> open, close;
    std::function<bool()> is_open;             // the planter is in close-up
    std::function<void()> face;                // turns the player's head to it in the room
    std::function<bool()> in_sight;            // it can be seen from where the player looks
    std::function<void(bool on)> set_glow;     // of the planter
    std::function<void(bool on)> set_awaited;  // whatever touches it pulls

protected:
    void process(double dt) override;

private:
    void wait_for(const std::string& event);
    void set_waiting(bool on);
    void come_close();
    void finish();

    DialogueDirector& director_;
    StageHint& hint_;
    int wait_ = 0;  // the newest wait; older ones open nothing
    bool waiting_ = false, opened_ = false, near_ = false;
    bool flown_ = false;  // the peanuts are out, and the crow may rejoice
    double looked_away_s_ = 0.0;
};
