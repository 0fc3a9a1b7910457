#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/base/color.h"
#include "platform/base/texture.h"
#include "platform/canvas/path.h"

class Icon;
using IconPtr = std::shared_ptr<const Icon>;

// A line drawing that stays sharp at every size. White parts take the tint they are drawn with;
// coloured parts are multiplied by it.
class Icon {
public:
    // "ui/icons/white/close", under the app's data. Read once; nothing when it is missing.
    static IconPtr load(const std::string& path);
    // From the small part of SVG that the icons use: paths, circles, groups of attributes.
    static IconPtr parse(std::string_view svg);

    struct Shape {
        Path path;
        float stroke = 0.0f;  // width; 0: none
        bool filled = false;
        bool holes = false;  // where an inner line runs round a part, it stays empty
    };
    // Neighbours of one colour and opacity are painted as one.
    struct Layer {
        std::vector<Shape> shapes;
        Color color = WHITE;
    };

    [[nodiscard]] const std::vector<Layer>& layers() const { return layers_; }
    [[nodiscard]] Vec2 grid() const { return grid_; }  // what its coordinates count in
    [[nodiscard]] std::uint32_t id() const { return id_; }

private:
    std::vector<Layer> layers_;
    Vec2 grid_{24.0f, 24.0f};
    std::uint32_t id_ = 0;
};

struct Coverage;
// An icon at this many pixels for its whole grid: one layer, or the shape of all, drawn with a pen
// so much fatter on both sides and then blurred.
struct IconLook {
    static constexpr std::size_t WHOLE = 255;
    std::size_t layer = WHOLE;
    Vec2 size_px;
    float grow_px = 0.0f, blur_px = 0.0f;
};
Coverage paint_icon(const Icon& icon, const IconLook& look);

// What a button or a picture shows: an icon, a texture or nothing.
struct Graphic {
    IconPtr icon;
    TextureRef texture;
    Vec2 shown_size;  // of a texture that has more pixels than that; zero: its own

    Graphic() = default;
    Graphic(std::nullptr_t) {}
    Graphic(IconPtr i) : icon(std::move(i)) {}
    Graphic(TextureRef t) : texture(std::move(t)) {}
    Graphic(TextureRef t, Vec2 shown) : texture(std::move(t)), shown_size(shown) {}

    explicit operator bool() const { return icon || texture; }
    [[nodiscard]] Vec2 size() const {
        if (shown_size != Vec2{})
            return shown_size;
        if (texture)
            return {static_cast<float>(texture->width()), static_cast<float>(texture->height())};
        return icon ? icon->grid() : Vec2{};
    }
    bool operator==(const Graphic&) const = default;
};
