#pragma once

#include "platform/canvas/control.h"

// A photo as a print on the page: on paper, a little askew, in the room's own inks. As large as its
// place allows, upright ones narrower.
class PrintedPhoto final : public Control {
public:
    struct Look {
        float widest = 340;      // points
        Vec2 wide{1.0f, 0.66f};  // shares of the width: as wide and as high
        Vec2 upright{0.66f, 0.86f};
        float rim = 6;
        float ink = 1.0f;  // how much the room's printer shows; 0: as it was taken
    };
    // `seed` gives each its own angle.
    PrintedPhoto(TextureRef photo, const Look& look, std::size_t seed);

protected:
    [[nodiscard]] Vec2 measure(float width) const override;
    void arrange() override;

private:
    [[nodiscard]] Vec2 print_size(float width) const;

    Look look_;
    bool upright_;
    MaterialRef paper_;
    Control* print_;
};
