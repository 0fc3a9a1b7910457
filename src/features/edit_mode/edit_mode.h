#pragma once

#include <functional>
#include <string>
#include <vector>

#include "platform/base/json.h"
#include "platform/tree/node.h"
#include "platform/tree/signal.h"
#include "room/touch.h"

struct Household;

// The player arranges the room. The crow waits, a finger on a thing takes it along, and in the end
// everything stays or the whole visit is taken back.
class EditMode final : public Node, public DirectHandler {
public:
    void bind(Household& gameplay);

    [[nodiscard]] bool on() const { return on_; }
    void begin();
    // False when taking it back could not be saved; what was done then stays.
    bool end(bool keep = true);
    // Everything to its first place, what is put away comes out. False when it cannot be saved.
    bool restore_default_layout();

    // What is moved in a way of its own, as hangings are from hook to hook.
    struct OwnWay {
        std::function<bool(Vec2 point)> tapped;   // before the room's things; whether it took it
        std::function<std::vector<Vec3>()> dots;  // where it can be taken; may be missing
    };
    std::vector<OwnWay> own_ways;

    Signal<bool> changed;  // on or off

    bool tap(Vec2 point) override;
    void begin_pointer(Vec2 point) override;
    bool drag_pointer(Vec2 point) override;
    bool end_pointer(bool cancelled) override;
    [[nodiscard]] bool has_pointer() const override { return !under_finger_.empty() || took_; }

private:
    [[nodiscard]] bool movable(const std::string& id) const;
    [[nodiscard]] std::string thing_at(Vec2 point) const;  // "": none that can be moved
    [[nodiscard]] bool out_of_sight(const std::string& id) const;
    bool take_back();

    Household* gameplay_ = nullptr;
    bool on_ = false;
    Json layout_before_, inventory_before_;
    bool brain_was_on_ = true;

    std::string under_finger_;  // a thing that a move would take along
    Vec2 pressed_at_;
    bool took_ = false;  // this press has taken a thing up
};
