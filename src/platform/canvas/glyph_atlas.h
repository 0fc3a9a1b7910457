#pragma once

#include <cstdint>
#include <functional>
#include <unordered_map>
#include <vector>

#include "platform/canvas/font.h"

// The shape of a sign or an icon, painted for one exact size in pixels.
struct Coverage {
    int width = 0, height = 0;
    int left = 0, top = 0;  // from the pen or the icon's corner, y down
    std::vector<std::uint8_t> pixels;

    void blur(float radius_px);
};

// Signs and icons as the screen last needed them, packed into square layers of one texture.
// What has not fitted for a while makes room all at once: the next frame paints it afresh.
class GlyphAtlas {
public:
    static constexpr int SIDE = 1024;
    static constexpr int MAX_LAYERS = 14;

    struct Place {
        std::uint8_t layer = 0;
        std::uint16_t x = 0, y = 0, width = 0, height = 0;
        std::int16_t left = 0, top = 0;
        [[nodiscard]] bool empty() const { return width == 0; }
    };
    struct GlyphLook {
        float size_px;
        float grow_px = 0.0f;  // an outline's width
        float blur_px = 0.0f;
        int quarter = 0;  // how far right of a whole pixel its pen stands
    };

    static GlyphAtlas& shared();

    GlyphAtlas();
    // Null when there is no room before the next frame.
    const Place* glyph(const Font& font, std::uint32_t id, const GlyphLook& look);
    // For other shapes; `paint` is called when the key is new.
    const Place* shape(std::uint64_t key, std::uint64_t look,
                       const std::function<Coverage()>& paint);

    void begin_frame();

    // For whoever uploads it.
    struct Layer {
        std::vector<std::uint8_t> pixels;
        int changed_from = 0, changed_to = 0;  // rows
    };
    [[nodiscard]] std::vector<Layer>& layers() { return layers_; }

private:
    struct Key {
        std::uint64_t what, look;
        bool operator==(const Key&) const = default;
    };
    struct Hash {
        std::size_t operator()(const Key& key) const {
            return static_cast<std::size_t>((key.what * 0x9e3779b97f4a7c15ull) ^
                                            (key.look * 0xc2b2ae3d27d4eb4full) >> 7);
        }
    };
    struct Shelf {
        int layer, y, height, x;
    };

    const Place* store(const Key& key, const Coverage& coverage);
    bool reserve(int width, int height, Place& place);
    void clear();

    std::unordered_map<Key, Place, Hash> places_;
    std::vector<Layer> layers_;
    std::vector<Shelf> shelves_;
    bool full_ = false;
};

[[nodiscard]] Coverage paint_glyph(const Font& font, std::uint32_t id,
                                   const GlyphAtlas::GlyphLook& look);
