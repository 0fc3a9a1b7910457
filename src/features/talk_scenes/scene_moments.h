#pragma once

#include <functional>
#include <optional>

#include "platform/tree/node.h"
#include "room/touch.h"

class DarkRoom;
class DialogueDirector;
struct Household;

// Scenes in which the room takes part: it goes dark until only the crow's eyes are left, the eyes
// move, the player finds them, and the lamp ends it. The house on the hill answers, too. However a
// talk ends, light and crow are as they were.
class SceneMoments final : public Node, public DirectHandler {
public:
    void bind(Household& gameplay);
    // Touches in the room come here first.
    std::function<void(bool on)> take_touches;
    // The crow steps aside in the dark: its steps would tell where to.
    std::function<void(bool on)> hush_steps;
    // The player looks for its eyes from their seat, not from close by.
    std::function<void(bool on)> search_room;

    bool tap(Vec2 point) override;
    void begin_pointer(Vec2 point) override { start_ = point; }
    bool drag_pointer(Vec2 point) override;  // in the dark a finger only searches

    [[nodiscard]] bool dark() const { return static_cast<bool>(dark_); }

protected:
    void process(double dt) override;

private:
    void on_cue(const std::string& cue);
    void darken();
    void move_eyes();
    void dim(float seconds, float depth);
    void undim(float seconds);
    void set_lamp(bool on);  // until the scene gives it back
    void set_room_lights(bool on);
    void give_lights_back();
    void blink_far_lamp();
    void lean_smoke();
    void landed();
    void end_hop();
    void end_search();
    void brighten();
    void end_all();

    Household* gameplay_ = nullptr;
    DialogueDirector* director_ = nullptr;
    Ref<DarkRoom> dark_, dim_;
    Vec2 start_;  // of the press
    std::optional<bool> lamp_before_, room_lights_before_;
    bool seeks_eyes_ = false, wants_lamp_ = false;
    bool hops_ = false;
    bool searches_ = false, awaited_ = false;  // from the seat; the talk waits for the player
};
