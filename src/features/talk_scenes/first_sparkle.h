#pragma once

#include <functional>

#include "platform/base/vec.h"
#include "platform/tree/node.h"

class DialogueDirector;
class StageHint;

// The first sparkle comes when the crow announces it, beside the crow, and a line tells what to do
// with it.
class FirstSparkle final : public Node {
public:
    FirstSparkle(DialogueDirector& director, StageHint& hint);

    std::function<Vec3()> let_come;  // where it is; Vec3::none() when none could come
    std::function<void(Vec3)> look;  // the crow sees it

    [[nodiscard]] Vec3 place() const { return place_; }

protected:
    void process(double dt) override;

private:
    DialogueDirector& director_;
    StageHint& hint_;
    bool awaited_ = false;
    Vec3 place_ = Vec3::none();
};
