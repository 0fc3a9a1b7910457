#pragma once

#include <array>
#include <string>
#include <string_view>

#include "platform/canvas/control.h"
#include "platform/canvas/text_layout.h"

// The words below the clock: what this hour is for. They can be written in several ways, which a
// device remembers.
class FocusCaption final : public Control {
public:
    enum class Look { GLASS_LINES, OLD, GLASS, LINES, ICON };
    struct LookRow {
        const char *id, *name;
    };
    static constexpr std::array<LookRow, 5> LOOKS{{{"glass_lines", "玻璃字加细线"},
                                                   {"old", "原来的"},
                                                   {"glass", "玻璃字"},
                                                   {"lines", "两边细线"},
                                                   {"icon", "小图标"}}};
    [[nodiscard]] static Look chosen();
    static void choose(Look look);

    FocusCaption();

    // `large` is a view with room for larger letters.
    void show(std::string_view words, std::string_view mode, bool large, Look look);
    void hang_below(Vec2 clock_foot);  // the middle of its lower edge
    [[nodiscard]] const std::string& words() const { return words_; }

private:
    struct Style;
    [[nodiscard]] const Style& style() const;
    void draw_behind(Canvas& canvas) const;
    void draw_words(Canvas& canvas) const;
    [[nodiscard]] Vec2 words_at() const;      // their corner within the control
    [[nodiscard]] float lines_reach() const;  // from the words to a line's far end

    std::string words_, mode_;
    Look look_ = Look::OLD;
    bool large_ = false;
    TextLayout text_;
    float gap_ = 0.0f;  // between two letters
    Control* front_;
    MaterialRef glass_;
};
