#pragma once

#include <functional>
#include <string>

#include "platform/tree/node.h"

class CrowBehavior;
class DialogueDirector;
class StageHint;

// In some scenes the crow asks to be petted, and the player may go on petting while it talks.
class PetThrough final : public Node {
public:
    PetThrough(DialogueDirector& director, const CrowBehavior& crow, StageHint& hint);

    // Whether the player sees the crow well enough in this topic to be told how to pet it.
    std::function<bool(const std::string& topic_id)> crow_in_view;

protected:
    void process(double dt) override;

private:
    [[nodiscard]] bool in_scene() const;
    [[nodiscard]] bool petting_through() const;

    DialogueDirector& director_;
    const CrowBehavior& crow_;
    StageHint& hint_;
    bool hinted_ = false;
};
