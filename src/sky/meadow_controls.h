#pragma once

#include "platform/tree/node.h"

class Button;
class OutsideVista;

// Buttons for developers that turn the weather outside.
class MeadowControls final : public Node {
public:
    explicit MeadowControls(OutsideVista& outside);
    // Whether this run has buttons for window and weather, whoever makes them.
    [[nodiscard]] static bool wanted();

protected:
    void ready() override;

private:
    void label();

    OutsideVista& outside_;
    Button *weather_ = nullptr, *heavy_ = nullptr, *flowers_ = nullptr;
};
