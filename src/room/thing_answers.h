#pragma once

#include <functional>
#include <string>

class DirectHandler;

// What can be done with the thing in view: water it, make tea, choose a photo.
class CloseUpTool {
public:
    virtual ~CloseUpTool() = default;
    [[nodiscard]] virtual std::string icon() const = 0;          // "water"
    [[nodiscard]] virtual bool offered() const { return true; }  // its button is there at all
    [[nodiscard]] virtual bool spends_drop() const { return false; }
    [[nodiscard]] virtual bool enabled(const std::string& target_id) const = 0;
    [[nodiscard]] virtual int wait_s(const std::string&) const { return 0; }  // until it can
    virtual void run(const std::string& target_id) = 0;
};

// What a thing of the room does for the player, told to `Inspection::answer_for`. All of it is
// optional.
struct ThingAnswers {
    std::function<void()> tapped;      // by a finger, before the camera moves
    CloseUpTool* tool = nullptr;       // the button of its close-up
    DirectHandler* touches = nullptr;  // hears them only while the player looks at the thing
    int priority = 0;                  // of `touches`, among other handlers
};
