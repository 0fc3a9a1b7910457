#pragma once

#include "platform/canvas/containers.h"
#include "platform/canvas/label.h"
#include "ui/touch_scroll.h"

// A sheet of frosted glass with a head and a list that scrolls: at the bottom of an upright screen,
// at the right of one that lies, or over all of it.
class Sheet final : public Control {
public:
    enum class Form { BOTTOM, SIDE, WHOLE };
    static constexpr float SHORT = 500;  // a view lower than this has less to give

    Sheet();

    void set_tint(Color tint, float blur);
    struct Place {
        Form form = Form::BOTTOM;
        bool tall = false;  // always the most that a bottom sheet may have
        bool wide = false;  // also on a tablet: pictures, not lines that somebody reads
    };
    void lay_out(const Place& place);  // in this view
    // A finger may pull it down by its head, and so away.
    void set_draggable(bool on) { draggable_ = on; }

    void rise(bool calm);
    void sink(bool calm);
    [[nodiscard]] bool held() const { return finger_.has_value(); }
    // Above this a message covers no button.
    [[nodiscard]] Vec2 free_edge() const;

    Signal<> pulled_away;  // by the player, who has let go of it

    // Its parts, for whoever fills it.
    Row* header = nullptr;
    Label* heading = nullptr;
    TouchScroll* scroll = nullptr;
    Column* column = nullptr;
    // Stay in sight whatever the list shows: above it, below it, or at its right. Empty, they take
    // no room.
    Column* above = nullptr;
    Row* below = nullptr;
    Column* beside = nullptr;
    // Of the head; it stays in sight where a keyboard leaves no room for that.
    Control* way_out = nullptr;

protected:
    void process(double dt) override;
    void draw(Canvas& canvas) override;
    void draw_over(Canvas& canvas) override;

private:
    enum class Course { GONE, COMES, STANDS, GOES };

    void make_mist(bool low);
    void share_middle();
    void take_place();
    void drag(const Pointer& pointer);
    [[nodiscard]] float along(Vec2 way) const { return form_ == Form::SIDE ? way.x : way.y; }
    [[nodiscard]] float whole_way() const;  // until nobody sees it
    [[nodiscard]] std::array<float, 4> corners() const;
    void draw_glass(Canvas& canvas) const;

    Form form_ = Form::BOTTOM;
    Course course_ = Course::GONE;
    Rect home_;
    float away_ = 0.0f, speed_ = 0.0f;  // from home towards its edge, points
    Vec2 shift_;  // still to go to its home: from its last one, or from where a finger left it
    float foot_ = 0.0f, sinks_ = 0.0f;  // below its parts, and how far they still stand lower
    double last_frame_s_ = 0.0;
    bool draggable_ = false;
    bool calm_ = false;  // it fades instead
    std::optional<int> finger_;
    Vec2 press_;
    float from_ = 0.0f;
    Ticket fade_;

    MaterialRef frost_;
    Control *glass_, *handle_, *middle_;
    Margin *body_, *head_, *page_;
    Column* rows_;
};
