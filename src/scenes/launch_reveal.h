#pragma once

#include <future>

#include "platform/canvas/picture_box.h"

// What a player sees while the app starts: a tin whose lid slides up, the crow rising out of it,
// and below, only when loading takes longer than that, a thin bar.
class LaunchReveal final : public Control {
public:
    LaunchReveal();

    // Begins to read the pictures while the window is still opening.
    static void read_ahead();

    void play();
    // The animation from its start to `revealed`.
    [[nodiscard]] static float length_s();

    // The tin glides there, out from behind what lies over it.
    void stand_at(Vec2 middle);

    // Of loading, 0 to 1. What is shown never goes back.
    void set_progress(float value);
    [[nodiscard]] float progress() const { return progress_; }
    [[nodiscard]] bool done() const { return progress_ >= 0.999f; }
    [[nodiscard]] const Control& bar() const { return *bar_; }

    // Fades out as one picture: layers that grow thin one by one would show what they cover.
    std::shared_ptr<Tween> fade_out(float seconds);

    Signal<> revealed;

protected:
    void ready() override;
    void arrange() override;

private:
    void pose();
    void show_bar();
    void place_fill();

    PictureBox* background_;
    Control* box_;
    PictureBox *base_, *lid_, *crow_, *front_, *paws_, *frame_;
    ColorBox *bar_, *fill_;

    Vec2 aside_, aside_to_;  // of the tin, from the middle
    float opened_ = 0.0f, crow_up_ = 0.0f, paws_on_ = 0.0f;
    float progress_ = 0.0f;
    bool bar_leaving_ = false;
    std::shared_ptr<Tween> animation_;
    std::future<Image> open_box_;  // its last pose, painted into one while the animation runs
};
