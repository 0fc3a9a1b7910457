#pragma once

#include <string>
#include <string_view>

#include "features/companionship/companion_session.h"
#include "platform/canvas/button.h"
#include "ui/glass_clock.h"

class AmbienceAudio;
class FocusCaption;

// The hour in digits of glass before the sky, with a name below it. A tap on the clock shows for a
// moment what can be changed.
class CompanionTimer final : public Control {
public:
    explicit CompanionTimer(AmbienceAudio* ambience);

    static std::string clock(double seconds);  // "24:36", "1:02:05"

    // `name` says what the hour is for; a plain one has no segment or rest to tell.
    void show(const CompanionSession::Context& now, std::string_view name, bool plain);
    void set_shade(const GlassClock::Shade& shade);
    // For what the crow says here on the screen the name goes, and the digits step back.
    void make_way(const Rect& words);
    // Where a small phone lies, its name would run into the buttons there.
    void keep_above(float buttons_top);  // below 0: they are hidden, and the clock stays
    void close_strip();
    [[nodiscard]] bool strip_open() const { return strip_->visible(); }
    // On an upright screen its lower part would lie over the crow.
    [[nodiscard]] bool needs_left_side() const;

    Signal<> edit_asked;

protected:
    void entered() override;
    void process(double dt) override;
    void input(InputEvent& event) override;
    void visible_set() override;
    void draw(Canvas& canvas) override;  // a shade behind the strip

private:
    void lay_out();
    [[nodiscard]] bool on_crow(float strip_top) const;
    void open_strip();
    void show_sound();
    Button& item(const char* id, const char* icon, const char* word);

    AmbienceAudio* ambience_;
    GlassClock* clock_ = nullptr;
    Button* press_;
    FocusCaption* caption_;
    Control* strip_;
    Button *edit_, *sound_;
    Control* rows_ = nullptr;    // of the sounds, once asked for
    float strip_left_s_ = 0.0f;  // infinite while the sounds show
    float size_ = 0.0f;          // of the digits
    float buttons_top_ = -1.0f;
    bool tight_ = false;  // the sounds fit in only beside the strip's buttons
    bool name_in_way_ = false, digits_in_way_ = false;  // of what the crow says
    GlassClock::Shade shade_;
};
