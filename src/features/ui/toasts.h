#pragma once

#include <deque>
#include <functional>
#include <string>
#include <string_view>

#include "platform/canvas/canvas_stage.h"
#include "platform/canvas/containers.h"
#include "platform/canvas/label.h"

// Short messages, one after another. While the crow speaks they wait.
class Toasts final : public CanvasLayer {
public:
    static constexpr double SHOWN_S = 3.0;

    Toasts();

    void toast(std::string_view text);
    void toast_now(std::string_view text);  // instead of all that wait
    void goes_on();                         // the player, who has seen what stands there

    std::function<bool()> crow_speaks, player_arrives;
    std::function<Vec2()> free;  // where a sheet begins, or the screen ends

    Panel* pill = nullptr;
    Label* message = nullptr;

protected:
    void entered() override;
    void input(InputEvent& event) override;
    void process(double dt) override;

private:
    void show(const std::string& text);
    void lay_out(float along);  // the share of the way to its place that it goes now

    std::deque<std::string> waiting_;
    double left_s_ = 0.0;
    float seen_ = 0.0f;  // 0 to 1
    Vec2 place_;
    Vec2 pressed_ = Vec2::none();  // by the player, at last
    Vec2 answers_ = Vec2::none();  // the press for which the message came
};
