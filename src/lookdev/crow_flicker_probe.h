#pragma once

#include <deque>
#include <map>
#include <string>
#include <vector>

#include "platform/base/transform.h"
#include "platform/tree/node.h"

class Column;
struct Household;

// The developers' page "乌鸦闪": finds out who makes the crow flicker. It counts what jumps to and
// fro from frame to frame, and stops one layer of its movement at a time.
class CrowFlickerProbe final : public Node {
public:
    static constexpr std::size_t WINDOW = 30;  // frames
    static constexpr int FLICKERS = 6;         // jumps in them

    void bind(Household& gameplay);

    // How often something was away for one frame and back in the next.
    static int jumps(const std::deque<Vec3>& places, float back_m, float away_m);

    [[nodiscard]] std::string readout() const;
    [[nodiscard]] std::map<std::string, int> bone_flips() const;  // of those that flicker
    [[nodiscard]] int clip_switches_last_second() const;

protected:
    void process(double dt) override;

private:
    struct Switch {
        double at_s;
        std::string clip;
    };
    void build(Column& page);
    void freeze_wardrobe(bool on);

    Household* game_ = nullptr;
    std::vector<std::deque<Vec3>> bones_;
    std::deque<Vec3> places_;
    std::deque<float> yaws_;
    std::deque<Switch> switches_;
    double frames_a_second_ = 0.0;
};
