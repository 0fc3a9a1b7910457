#pragma once

#include <optional>
#include <set>

#include "platform/canvas/control.h"
#include "platform/canvas/label.h"

class RoomButton;

// Lies over the room while the player waters: hears the finger, and shows how wet the earth is.
class WateringPad final : public Control {
public:
    WateringPad();

    void begin();
    void listen(bool on);  // to the finger
    void show_retry(bool on);
    // Over the plant, between two points of the screen.
    void place_bar(Vec2 from, Vec2 to, float above);
    void show_wetness(float share) { wetness_ = share; }
    void brighten();

    [[nodiscard]] std::optional<Vec2> finger() const;   // on the screen; the only one
    [[nodiscard]] float pace() const { return pace_; }  // of it, in points for a sixtieth second

    Signal<> left;   // by the button, or by a second finger
    Signal<> again;  // the last step has failed, and the player wants it once more

protected:
    void process(double dt) override;
    void pointer(InputEvent& event) override;
    void draw(Canvas& canvas) override;
    void notice(Notice what) override;

private:
    void show_hint(bool on);

    RoomButton *back_, *retry_;
    Label* hint_;
    std::shared_ptr<Tween> hint_fades_;
    std::set<int> down_;  // fingers
    Vec2 point_;
    float moved_ = 0.0f, pace_ = 0.0f;  // points
    bool listens_ = false, has_moved_ = false;
    Rect bar_;
    float wetness_ = 0.0f, shown_ = 0.0f, glow_ = 0.0f;
};
