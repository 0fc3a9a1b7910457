#pragma once

#include <string_view>

#include "platform/canvas/button.h"
#include "platform/canvas/label.h"

// A white drawing that stands on the room itself, without a ground. Its own shape in warm brown,
// drawn with a fatter pen, keeps it readable before a bright sky. Lengths are points.
class RoomButton final : public Button {
public:
    static constexpr float LEAST_TOUCH = 44;
    static constexpr float CROWDED = 350;  // a view less wide has them closer together

    enum class Caption { BELOW, LEFT, RIGHT };

    explicit RoomButton(std::string_view icon, float side = 30);

    void set_drawing(std::string_view icon);  // of "ui/icons/white"
    void set_drawn_size(float icon, float touch = LEAST_TOUCH);
    void set_glow(bool on) { glows_ = on, shade(); }  // a warm halo: what to press
    void set_dusk(bool on) { dusk_ = on; }            // soft shade below it: flames may stand there
    void set_glass(const MaterialRef& glass);         // the room shows through; none: white again
    // The words belong to the button: a touch on them presses it.
    Label& set_caption(std::string_view words, Caption where = Caption::BELOW);
    [[nodiscard]] float caption_width() const;

protected:
    void draw(Canvas& canvas) override;
    void arrange() override;
    [[nodiscard]] bool covers(Vec2 local) const override;

private:
    void shade();
    void fit_caption() const;

    Label* caption_ = nullptr;
    Caption where_ = Caption::BELOW;
    bool glows_ = false, glass_ = false, dusk_ = false;
};
