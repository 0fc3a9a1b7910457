#pragma once

#include <string>
#include <vector>

#include "platform/base/json.h"
#include "platform/space/visual.h"
#include "room/touch.h"

struct Household;
class HangingDecor;
struct ShopResult;

// What hangs where at the window, how much of each the player owns, and getting more of it. A tap
// comes close to a thing and sets it swinging. While the room is arranged, a thing follows the
// finger, or a second tap, to another place that fits it.
class Hangings final : public Node, public DirectHandler {
public:
    void bind(Household& gameplay);

    [[nodiscard]] int owned(const std::string& item) const;
    [[nodiscard]] int spare(const std::string& item) const;  // owned, and hanging nowhere
    [[nodiscard]] static int most(const std::string& item);  // there are no more places for it
    ShopResult buy(const std::string& item);
    // "" takes down what hangs there. False leaves everything as it was.
    bool hang(const std::string& slot, const std::string& item);
    bool move(const std::string& from, const std::string& to);  // or swaps the two

    void set_arranging(bool on);
    bool arrange_at(Vec2 point);  // a tap: takes a thing up, or hangs the one that is
    [[nodiscard]] std::vector<Vec3> places() const;  // of what hangs
    [[nodiscard]] const std::string& moving() const { return moving_; }
    [[nodiscard]] std::vector<std::string> move_targets(const std::string& slot) const;

    void begin_pointer(Vec2 point) override;
    bool drag_pointer(Vec2 point) override;
    bool end_pointer(bool cancelled) override;
    [[nodiscard]] bool has_pointer() const override { return !under_finger_.empty(); }
    [[nodiscard]] bool reaches_past_edge() const override { return has_pointer(); }

protected:
    void process(double dt) override;

private:
    struct Ring {
        std::string slot;
        Ref<MeshNode> mesh;
    };
    void load_saved();
    void add_target(std::string id, const SpaceNode& node, std::string name, const Box& touch);
    void add_targets();
    void refresh_targets();
    [[nodiscard]] bool has_room(const std::string& slot, const std::string& item) const;
    [[nodiscard]] Json hung_now() const;
    [[nodiscard]] Json owned_all() const;
    bool keep(const Json& counts);

    [[nodiscard]] std::string slot_at(Vec2 point) const;
    [[nodiscard]] Vec3 in_plane(Vec2 point, const std::string& slot) const;
    void follow(Vec2 point);
    void show_a_ring();
    bool begin_move(const std::string& slot);
    void end_move(const std::string& to = {});  // "": back to where it was
    void swing_back(const std::string& slot, Vec3 from);
    [[nodiscard]] std::string ring_at(Vec2 point, float reach_pt) const;

    Household* gameplay_ = nullptr;
    HangingDecor* decor_ = nullptr;

    bool arranging_ = false;
    std::string moving_;  // the place it comes from
    std::vector<Ring> rings_;
    std::string under_finger_;
    Vec2 pressed_at_;
    Vec3 taken_at_, carried_;  // so far from its place
};
