#pragma once

#include <functional>
#include <string>

#include "platform/canvas/canvas_stage.h"

class CrowBehavior;
class DialogueDirector;
class Label;

// In some scenes the crow asks to be petted, and the player may go on petting while it talks.
class PetThrough final : public CanvasLayer {
public:
    PetThrough(DialogueDirector& director, const CrowBehavior& crow);

    // Whether the player sees the crow well enough in this topic to be told how to pet it.
    std::function<bool(const std::string& topic_id)> crow_in_view;

protected:
    void entered() override;
    void process(double dt) override;

private:
    [[nodiscard]] bool in_scene() const;
    [[nodiscard]] bool petting_through() const;
    void show_hint(bool on);

    DialogueDirector& director_;
    const CrowBehavior& crow_;
    Label* hint_ = nullptr;
    bool hint_shown_ = false;
};
