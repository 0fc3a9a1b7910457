#pragma once

#include <string>

#include "platform/canvas/button.h"
#include "platform/canvas/canvas_stage.h"
#include "platform/canvas/containers.h"
#include "platform/canvas/label.h"

class CloseUpTool;
class Inspection;

// The few icons over a close-up: back to the room, the things before and after, moving this one,
// and the one thing that can be done with it, with its price and its waiting time.
class NavigationHud final : public CanvasLayer {
public:
    NavigationHud();

    void bind_controller(Inspection& inspection);
    void refresh();  // whenever what is looked at, or may be done, has changed

    void set_only_back(bool on);  // a focus session runs
    void set_chrome_available(bool on);

    // A drop flies into the button: the price waits until it has landed.
    void pay_into_primary();
    void primary_landed();
    [[nodiscard]] Vec2 primary_centre() const;
    [[nodiscard]] const std::string& primary_id() const { return primary_id_; }

    // Null before `ready`.
    Control* root = nullptr;
    Button *back = nullptr, *previous = nullptr, *next = nullptr, *move_button = nullptr;
    Button* primary = nullptr;
    Control* price = nullptr;
    Label* countdown = nullptr;

protected:
    void ready() override;
    void process(double dt) override;

private:
    Button& add_button(std::string_view name, const char* icon);
    void add_price();
    void layout();
    void shade(Button& button) const;
    void sync_primary();
    void run_primary();
    [[nodiscard]] CloseUpTool* tool() const;  // for what is looked at now
    [[nodiscard]] bool focused() const;

    Ref<Inspection> controller_;
    bool chrome_available_ = true, only_back_ = false;
    std::string primary_id_;
    bool lit_ = false;
    std::shared_ptr<Tween> flash_;
};
