#pragma once

#include <string>

#include "platform/tree/node.h"

class CrowBehavior;
class DialogueDirector;
class StageHint;

// In some scenes the crow asks to be petted, and the player may go on petting while it talks.
class PetThrough final : public Node {
public:
    PetThrough(DialogueDirector& director, const CrowBehavior& crow, StageHint& hint);

protected:
    void process(double dt) override;

private:
    [[nodiscard]] bool in_scene() const;
    [[nodiscard]] bool petting_through() const;
    [[nodiscard]] std::string hint() const;

    DialogueDirector& director_;
    const CrowBehavior& crow_;
    StageHint& hint_;
    bool hinted_ = false;
};
