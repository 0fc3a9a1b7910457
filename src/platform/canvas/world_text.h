/*
 * Holds the settings of a text in the room and notes when one changes. The setters paint nothing
 * themselves, so several changes between two steps cost one rebuild.
 */
#pragma once

#include <string>

#include "platform/canvas/text_layout.h"
#include "platform/space/visual.h"

// Text that stands in the room, its middle at the node's origin.
class WorldText final : public MeshNode {
public:
    WorldText() = default;

    void set_text(std::string_view text) { change_text(text_, std::string(text)); }
    [[nodiscard]] const std::string& text() const { return text_; }
    void set_font(FontPtr font) { change_text(font_, std::move(font)); }
    void set_font_size(float pixels) { change_text(size_, pixels); }
    // What one pixel measures.
    void set_pixel_size(float metres) { change_text(pixel_m_, metres); }
    void set_color(Color color) { change_text(color_, color); }
    void set_outline(float pixels, Color color) {
        change_text(outline_, pixels);
        change_text(outline_color_, color);
    }
    void set_align(Align align) { change_text(align_, align); }

    // Needs no rebuild, since process reads it at each step. Switched off, the text keeps the
    // rotation it had last.
    void set_faces_camera(bool on) { faces_camera_ = on; }
    void set_on_top(bool on) { change_text(on_top_, on); }  // nothing hides it

protected:
    void ready() override;
    void process(double dt) override;

private:
    // T comes from the field alone; the value is converted to it, so the two need not have the
    // same type at the call. An equal value leaves the text as it is.
    template <typename T>
    void change_text(T& field, std::type_identity_t<T> value) {
        if (field == value)
            return;
        field = std::move(value);
        stale_ = true;
    }
    void rebuild();

    std::string text_;
    FontPtr font_;
    float size_ = 32.0f, pixel_m_ = 0.005f;
    Color color_, outline_color_ = BLACK;
    float outline_ = 0.0f;
    Align align_ = Align::CENTER;
    bool faces_camera_ = false, on_top_ = false;
    bool stale_ = true;
    std::string painted_;  // what the texture shows
};
