#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/canvas/control.h"
#include "platform/canvas/text_layout.h"

// Digits of clear glass over the room. Every digit is as wide as a "0", so that the seconds pass
// without the clock moving.
class GlassClock final : public Control {
public:
    explicit GlassClock(float font_size = 112);

    void set_time(std::string_view digits);  // "24:36"

    // White digits before a white sky stand on a warm shade of their own; at night on less of it.
    struct Shade {
        float glow = 0.4f, shadow = 0.85f;  // strengths
        float blur = 12.0f;                 // points
        float edge = 0.55f;                 // strength close to the digits
        bool operator==(const Shade&) const = default;
    };
    static constexpr Shade BY_NIGHT{0.25f, 0.5f, 8.0f, 0.25f};
    void set_shade(const Shade& shade) { shade_ = shade; }

protected:
    void draw(Canvas& canvas) override;
    [[nodiscard]] Vec2 measure(float) const override { return {width_, font_size_ * line_}; }

private:
    struct Sign {
        TextLayout text;
        float left;
    };
    void write(Canvas& canvas, const TextPaint& paint) const;

    float font_size_;
    FontPtr font_;
    float line_;
    std::string digits_;
    std::vector<Sign> signs_;
    float width_ = 0.0f;
    Shade shade_;
};
