#pragma once

// Whether anybody can see the window. Hardly any window system tells when it is covered or the
// display is off: it only lets whoever draws wait until it gives up, equally long each time. On a
// busy machine every wait is another.
class Onlookers {
public:
    // A picture waited so long for the display.
    void shown(double waited_s, double now_s);
    void stirred() { slow_ = 0; }  // the player did something: they do look

    // So slow a picture may also have been hard to draw: let the next one wait for nothing else.
    [[nodiscard]] bool doubtful() const { return slow_ > 0; }
    [[nodiscard]] bool gone() const { return slow_ >= SURE; }
    // Now and then one more picture tells whether they are back.
    [[nodiscard]] bool worth_a_picture(double now_s) const {
        return !gone() || now_s - last_s_ >= LOOK_AGAIN_S;
    }

private:
    static constexpr int SURE = 8;  // such pictures in a row
    static constexpr double LOOK_AGAIN_S = 2.0;

    int slow_ = 0;
    double last_s_ = 0.0, last_wait_s_ = 0.0;
};
