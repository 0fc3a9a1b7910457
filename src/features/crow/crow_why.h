#pragma once

#include "platform/canvas/label.h"

class CrowBehavior;

// "Why doesn't it?", for developers: who holds the crow, what its long stay is at, and what keeps
// it from each thing that it may be asked for.
class CrowWhy final : public Label {
public:
    explicit CrowWhy(const CrowBehavior& crow);

protected:
    void process(double dt) override;

private:
    [[nodiscard]] std::string account() const;

    const CrowBehavior& crow_;
    double look_in_s_ = 0.0;
};
