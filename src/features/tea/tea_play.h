/*
 * Wraps one cup, its camera and a session in a node that passes presses, moves and unhandled input
 * on to the session.
 */
#pragma once

#include "features/tea/tea_session.h"

class Camera;

// One cup alone before its own camera, to be tapped, stirred and drunk.
class TeaPlay final : public SpaceNode {
public:
    explicit TeaPlay(std::string_view name = "TeaPlay");

    [[nodiscard]] TeaSessionSignals& signals() { return session_; }
    [[nodiscard]] bool drinking() const { return session_.drinking(); }
    void press(Vec2 point) { session_.press(point); }
    void move(Vec2 point) { session_.move(point); }
    void release() { session_.release(); }

protected:
    void entered() override;
    void unhandled_input(InputEvent& event) override { session_.handle_input(event); }

private:
    // The references are bound in this order, and session_ needs cup_ to find its TeaFx.
    SpaceNode& cup_;
    Camera& camera_;
    TeaSession& session_;
};
