#pragma once

#include "features/companionship/companion_session.h"
#include "features/companionship/focus_timers.h"

class CompanionTimer;
class FocusHold;

// What the player sees and touches of a quiet hour, and how it begins and ends for them.
class FocusHud final : public Node {
public:
    void bind(Gameplay& gameplay, CompanionSession& session);

    // Both breathe first, if the timer wants that; a session that runs makes way.
    void begin(const FocusTimer& timer);
    void read_timer();  // the one that runs is another, or was changed

protected:
    void process(double dt) override;
    void input(InputEvent& event) override;

private:
    void add_controls();
    void join_talks();
    void session_began();
    void session_ended(const CompanionSession::Result& result);
    void talk_about(const CompanionSession::Result& result);
    void look_up();
    [[nodiscard]] std::string caption(const CompanionSession::Context& now) const;
    Sequence breathe_first(FocusTimer timer);
    void start(const FocusTimer& timer);
    void save_power(double dt);
    void wake_up();

    Gameplay* gameplay_ = nullptr;
    CompanionSession* session_ = nullptr;
    Ref<CompanionTimer> timer_;
    Ref<FocusHold> hold_;
    Ticket breathing_;
    FocusTimer current_;  // the one that runs
    bool bare_ = false;   // the player has tapped the words away
    double untouched_s_ = 0.0;
    int usual_fps_ = 0;  // 0: it is drawn as often as usual
};
