#pragma once

#include <string>
#include <vector>

#include "platform/canvas/control.h"

class CrowAnimator;

// A cloud over the crow's head with what it thinks of: small pictures, one after another. It
// follows the head on the screen, and hides while that is out of the picture.
class CrowThoughtBubble final : public Node {
public:
    void setup(CrowAnimator& animator);

    // Names that are no icon are left out. An open cloud only gets new pictures. Without a time it
    // stays until it is told to go.
    void think(const std::vector<std::string>& icons, float seconds = 3.0f);
    void hide_now();

    // Where the cloud hangs from; {-999, -999} when the head is not in view.
    [[nodiscard]] Vec2 head_screen() const;
    // From there up to its top, as a share of the screen's height.
    [[nodiscard]] float reach() const { return 0.26f * size_scale; }
    [[nodiscard]] const std::vector<std::string>& icons() const { return icons_; }
    [[nodiscard]] bool open() const { return age_s_ >= 0.0f; }
    [[nodiscard]] bool closing() const { return closing_s_ >= 0.0f; }

    // One picture of it. `height` is the screen's; `closing_s` is -1 while it does not close.
    static void draw_at(Canvas& canvas, Vec2 anchor, const std::vector<std::string>& icons,
                        float age_s, float closing_s, float height, float size_scale = 0.5f);
    // Which picture shows after so many seconds.
    static std::size_t icon_at(float age_s, std::size_t count);

    float size_scale = 0.5f;
    float head_top_m = 0.1f;  // above the head's bone

    void process(double dt) override;

private:
    void measure_head();
    [[nodiscard]] bool in_sight() const;

    Ref<CrowAnimator> animator_;
    Control* page_ = nullptr;
    float shown_ = 1.0f;  // it shrinks while the head is out of the picture
    int head_ = -1;
    std::vector<std::string> icons_;
    float age_s_ = -1.0f;      // -1: hidden
    float closing_s_ = -1.0f;  // -1: not closing
    float left_s_ = 0.0f;      // until it closes by itself
};
