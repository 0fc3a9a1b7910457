#pragma once

#include <functional>

#include "platform/canvas/picture_box.h"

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
    // In a long list only the photos that come into sight are read, and those far off are let go.
    struct Source {
        bool upright = false;
        std::function<TextureRef()> load;
        // When `load` gives only a small copy: asks for one that covers so many pixels.
        std::function<void(Vec2, std::function<void(const TextureRef&)>)> sharpen = {};
    };
    // `seed` gives each its own angle.
    PrintedPhoto(Source photo, const Look& look, std::size_t seed);
    PrintedPhoto(const TextureRef& photo, const Look& look, std::size_t seed);

protected:
    void process(double dt) override;
    [[nodiscard]] Vec2 measure(float width) const override;
    [[nodiscard]] float measure_narrow() const override { return 120; }
    void arrange() override;

private:
    [[nodiscard]] Vec2 print_size(float width) const;
    void draw_print(Canvas& canvas);

    Look look_;
    Source photo_;
    float pixels_ = 1.0f;  // a point
    double rested_s_ = 0.0;
    bool sharpened_ = false;
    MaterialRef paper_;
    Control* print_;
};

// The one photo of a page.
inline constexpr PrintedPhoto::Look LARGE_PRINT{
    .widest = 540, .wide = {1.0f, 0.75f}, .upright = {0.84f, 1.12f}, .rim = 7, .ink = 0.4f};

// A photo that fills its box, read when it comes into sight and let go when it is far off.
class LazyPhoto final : public PictureBox {
public:
    explicit LazyPhoto(std::function<TextureRef()> load);

protected:
    void process(double dt) override;
    void draw(Canvas& canvas) override;

private:
    std::function<TextureRef()> load_;
};
