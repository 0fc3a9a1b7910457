#pragma once

#include <string>
#include <string_view>

#include "features/companionship/focus_clock.h"
#include "platform/base/vec.h"
#include "platform/tree/node.h"
#include "room/touch.h"

class FocusHud;
struct Household;
class NestKeeper;
class StudyActivity;

// The quiet hour: the player works or rests, and the crow settles nearby until it is over.
class CompanionSession final : public Node, public QuietHour {
public:
    enum class Phase {
        IDLE,
        PENDING,    // asked for; it begins once the room and the crow are free
        ARRIVING,   // the crow is on its way
        ORIENTING,  // ... and takes its last steps there
        ACTIVE,
    };
    struct Result {
        std::string mode;  // "" when none ran
        double elapsed_s = 0.0;
        // user, switch, done, audio_unavailable, unreachable, left_window, carried
        std::string reason;
    };
    struct Context {
        std::string mode, pending_mode;  // "study" or "relax"
        bool active = false;
        Phase phase = Phase::IDLE;
        double elapsed_s = 0.0;
        Result last_ended;
        FocusPlan plan;  // as the player wants it now
        bool resting = false;
        double rest_left_s = 0.0;
        int segments_done = 0;
        double segment_left_s = 0.0;  // only while it does not count up
    };

    void bind(Household& gameplay);

    bool request(std::string_view wanted) override;
    bool request_after_breath(std::string_view wanted);  // if the player's timer begins with one
    // For whoever has never sat down here, and wants to begin: a few calm breaths, not a minute.
    bool request_first(std::string_view wanted);
    bool companion_from_star(std::string_view wanted);  // the crow says a word to it
    [[nodiscard]] bool can_request() const;
    bool change_mode(std::string_view wanted);  // the session goes on
    Result finish(std::string_view reason = "user");

    [[nodiscard]] Context context() const;
    [[nodiscard]] FocusPlan plan() const;
    [[nodiscard]] const FocusClock& time() const { return clock_; }
    [[nodiscard]] Phase phase() const { return phase_; }
    [[nodiscard]] const std::string& mode() const { return mode_; }
    [[nodiscard]] const std::string& pending_mode() const { return pending_mode_; }
    [[nodiscard]] double debug_speed() const { return speed_; }

    void look_out();             // through the window, together
    void travel_to(Vec3 point);  // over the desk when there is no straight way
    void hold_for_carry();       // the player has picked the crow up
    [[nodiscard]] static bool keep_on_touch();
    void companion_tap() override;

    void debug_cycle_speed();
    void debug_jump();

    StudyActivity* study_activity = nullptr;
    NestKeeper* nest = nullptr;
    FocusHud* hud = nullptr;

    Signal<const std::string&> started;  // mode
    Signal<const Result&> ended;         // also when none ran
    Signal<const std::string&> mode_changed;
    Signal<int> segment_done;  // how many there are
    Signal<> rest_done;

    void advance(double dt);

protected:
    void process(double dt) override { advance(dt); }
    void notice(Notice what) override;
    void unhandled_input(InputEvent& event) override;

private:
    [[nodiscard]] bool still_says() const;
    [[nodiscard]] bool can_enter();
    void enter();
    void go_to_station();
    void settle();
    void count(double seconds);
    void nudge(const char* clip);
    void arrive();
    void watch_window(double dt);
    void set_mode(std::string_view mode);
    [[nodiscard]] bool talking() const;
    [[nodiscard]] bool input_free() const;
    void return_view();

    // An app that was killed takes its session up again when it is opened soon.
    void keep();
    void forget();
    void take_up();

    Household* gameplay_ = nullptr;
    class CrowBehavior* crow_ = nullptr;
    std::string mode_, pending_mode_;
    double asked_s_ = 0.0;  // since it was asked for
    Phase phase_ = Phase::IDLE;
    FocusClock clock_;
    Result last_ended_;
    Vec3 destination_;
    bool suspended_ = false;
    double left_at_ = 0.0;           // when the app last went out of sight; Unix seconds
    bool view_must_return_ = false;  // it ended while the player looked out of the window
    bool carried_ = false;
    double away_from_window_s_ = 0.0;
    double speed_ = 1.0;
    double unsaved_s_ = 0.0;
    Json interrupted_;  // the time of a session that the last run did not end
};
