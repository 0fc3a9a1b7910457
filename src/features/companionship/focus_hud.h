#pragma once

#include <functional>

#include "features/companionship/companion_session.h"
#include "features/companionship/focus_timers.h"

class CalmPicture;
class CompanionTimer;
class FocusHold;
class FocusOrbit;
class TogetherBreathe;

// What the player sees and touches of a quiet hour, and how it begins and ends for them.
class FocusHud final : public Node {
public:
    void bind(Household& gameplay, CompanionSession& session);

    // Both breathe first, if the timer wants that; a session that runs makes way.
    void begin(const FocusTimer& timer);
    // Goes on with `then` after a breath, also when that was cut short. False: there is none.
    bool breathe_first(const FocusTimer& timer, std::function<void()> then);
    bool breathe_first(std::string_view mode, std::function<void()> then);
    bool breathe_briefly(std::function<void()> then);  // before the very first hour
    void read_timer();  // the one that runs is another, or was changed

protected:
    void process(double dt) override;
    void input(InputEvent& event) override;
    void leaving() override;

private:
    void add_controls();
    [[nodiscard]] bool may_hold(Vec2 point) const;
    [[nodiscard]] TogetherBreathe* breathing() const;
    void session_began();
    void keep_awake(bool on);
    void ring();
    void session_ended(const CompanionSession::Result& result);
    void talk_about(const CompanionSession::Result& result);
    void speak(const std::string& topic);
    void look_up();
    void show_time();
    void hush_sparkles();
    void start(const FocusTimer& timer);
    void save_power(double dt);
    void wake_up();

    Household* gameplay_ = nullptr;
    CompanionSession* session_ = nullptr;
    Ref<CompanionTimer> timer_;
    Ref<FocusHold> hold_;
    FocusTimer current_;  // the one that runs
    bool awake_ = false;
    bool bare_ = false;               // the player has tapped the words away
    CompanionSession::Context told_;  // as the clock shows it
    double told_beat_ = -1.0;
    double untouched_s_ = 0.0;
    double ended_s_ = 0.0;  // the crow has waited so long to speak about it
    CalmPicture* picture_ = nullptr;
    FocusOrbit* orbit_ = nullptr;
};
