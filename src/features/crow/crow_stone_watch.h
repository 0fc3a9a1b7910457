#pragma once

#include <optional>
#include <vector>

#include "platform/base/vec.h"
#include "platform/tree/node.h"

class CrowAnimator;
class CrowBehavior;

// A stone that forms over the crow's head out of glowing motes, at the end of a focus session. It
// is a child of the room while it plays.
class StoneRitualView {
public:
    virtual ~StoneRitualView() = default;
    [[nodiscard]] virtual float clock() const = 0;   // seconds; negative before and after
    [[nodiscard]] virtual bool arrived() const = 0;  // it is over
    [[nodiscard]] virtual std::optional<Vec3> stone() const = 0;
    [[nodiscard]] virtual std::vector<Vec3> flying_motes() const = 0;
    [[nodiscard]] virtual Vec3 center() const = 0;
};

// Lets the crow watch that: with its eyes always, with all of itself when it is free.
class CrowStoneWatch final : public Node {
public:
    void setup(CrowAnimator& animator);

    [[nodiscard]] bool behavior_holds() const;
    [[nodiscard]] Vec3 watch_point(float t) const;
    [[nodiscard]] bool gazing() const { return gazing_; }

    void process(double dt) override;

protected:
    void entered() override;

private:
    void find_world();
    void watch(StoneRitualView& ritual, float dt);
    void begin_gaze(float t);
    void end();

    Ref<CrowAnimator> animator_;
    Ref<CrowBehavior> behavior_;
    Ref<Node> ritual_;  // a StoneRitualView
    bool watching_ = false, gazing_ = false;
    float gaze_s_ = 0.0f, gaze_from_ = 0.0f;
};
