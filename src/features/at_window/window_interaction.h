#pragma once

#include <array>
#include <optional>

#include "core/window_state.h"
#include "features/at_window/window_watch.h"
#include "features/window/opened_window.h"
#include "platform/base/random.h"
#include "platform/space/pick_box.h"
#include "room/touch.h"

class Curtain;
struct Household;

// The window under the player's hands: two sashes that swing and two curtains that are drawn, by a
// tap or with the finger. What it shows is what the profile keeps; until the player has touched a
// sash, they look after themselves and stand open on dry days. Its frame may be another one from
// the shop, or one that does not open.
class WindowInteraction final : public SpaceNode,
                                public DirectHandler,
                                public OpenedWindow,
                                public WindowTouch {
public:
    enum class Kind { SASH, CURTAIN };
    struct Part {
        Kind kind;
        bool left;
        bool operator==(const Part&) const = default;
    };

    void bind(Household& gameplay);

    [[nodiscard]] float open_amount() const override;
    [[nodiscard]] std::array<float, 2> part_open() const override { return open_; }
    [[nodiscard]] float current(Part part) const;
    // Keeps it and moves there; false when it cannot be kept, and then it goes back. `before`:
    // where it stood before a finger moved it.
    bool save_amount(Part part, float amount, std::optional<float> before = {});
    [[nodiscard]] std::optional<Part> part_at(Vec2 point) const;
    [[nodiscard]] bool frame_available(std::string_view id) const;
    [[nodiscard]] const std::string& effective_frame() const { return frame_; }
    // A finger is on a curtain or a handle, whether it moves yet or not.
    [[nodiscard]] bool holds() const { return drag_ && !drag_->yielded; }

    bool tap(Vec2 point) override;
    void begin_pointer(Vec2 point) override;
    bool drag_pointer(Vec2 point) override;
    bool end_pointer(bool cancelled) override;
    [[nodiscard]] bool has_pointer() const override { return drag_ && drag_->active; }

    [[nodiscard]] bool watching_with_crow() const override { return watch_ && watch_->on(); }
    void stop_watching() override { watch_->end(); }
    bool focus_toggle(Vec2 point) override;

protected:
    void process(double dt) override;
    void notice(Notice what) override;

private:
    struct Drag {
        Part part;
        Vec2 start;
        float amount;  // when it began
        float pixels;  // for the whole way; negative to the left
        bool active = false;
        bool yielded = false;  // it was meant for the view
    };
    [[nodiscard]] bool allowed() const;
    [[nodiscard]] bool opens() const;
    [[nodiscard]] bool on_window(Vec2 point) const;
    [[nodiscard]] float kept(Part part) const;
    [[nodiscard]] float shown(Part part) const;  // of that, as long as somebody is in the way
    void show_frame(const std::string& id, bool silent);
    void fit_frame();
    [[nodiscard]] Curtain* curtain(bool left) const;
    [[nodiscard]] float way_in_pixels(Part part) const;
    void sync(bool silent = false);
    void look_after_itself(bool silent = false);
    void show(Part part, float amount, bool silent = false);
    void animate(Part part, float amount, bool silent = false);
    void visit_by_crow();
    void clear_view();
    [[nodiscard]] float clear_of_eye(const Curtain& cloth) const;
    void lean_curtains();

    Household* gameplay_ = nullptr;
    WindowWatch* watch_ = nullptr;
    std::array<Ref<SpaceNode>, 2> hinges_, handles_;  // left, right
    std::array<PickBox*, 2> panes_{};
    std::array<float, 2> open_{};
    Json committed_;
    std::string frame_;
    std::shared_ptr<Tween> frame_fade_;
    bool untouched_ = true;
    std::array<std::shared_ptr<Tween>, 4> moving_;
    std::optional<Drag> drag_;
    std::string looked_at_;                           // in close-up
    Box seen_closely_;                                // the thing there
    std::array<float, 2> free_until_{1.0f, 1.0f};     // where a curtain would hide something
    std::array<float, 2> drawn_at_most_{1.0f, 1.0f};  // the curtains, now
    bool suspended_ = false;
    float look_s_ = 0.0f;
    float crow_wait_s_ = 45.0f;
    Random random_;
};
