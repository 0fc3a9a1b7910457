#pragma once

#include <string>

#include "features/tea/tea_signals.h"
#include "features/tea_time/tea_rules.h"
#include "platform/tree/node.h"
#include "room/thing_answers.h"
#include "room/touch.h"

struct Household;
class QuietCup;
class SpaceNode;
class TeaAudio;
class TeaCrow;
class TeaInvitation;
class TeaTimeStage;
struct TeaThings;

// Tea for two, from the crow's knock on the lid to the quiet at the window. It decides whether tea
// may begin, leads it through its stages, and keeps that it has been.
class TeaTime final : public Node, public TeaHost, public DirectHandler, public CloseUpTool {
public:
    static constexpr const char* NODE = "TeaTime";
    static constexpr int PRIORITY = 55;  // among those who answer taps

    enum class Phase {
        IDLE,
        FETCH,    // the crow comes to the table,
        LID,      // knocks on the pot,
        SERVE,    // sets the cups,
        FLOWERS,  // which get their flowers,
        POUR,     // and waits until the player has poured
        PLAY,     // it is glad
        SIP,
        BREATHE,
        AFTER,  // both sit there until the player leaves
        WRAP,
    };
    enum class Source {
        USER,
        CROW,   // it had asked
        FIRST,  // a talk has led here, and goes on when the tea is over
        SOLO,   // nobody has answered it: it drinks alone
    };

    void bind(Household& gameplay);
    void furnish(TeaThings things);  // without them only the crow can have tea

    bool start(Source source);
    void end_now();
    void abort();  // where everybody stands

    [[nodiscard]] bool can_run(Source source = Source::USER) const;
    [[nodiscard]] bool tea_possible() const;
    [[nodiscard]] bool tea_ready() const;
    [[nodiscard]] bool learned() const;
    [[nodiscard]] SpaceNode* pot() const;  // the player's; null while none is shown
    [[nodiscard]] const TeaSeason& season() const;

    // For the page of activities, and for whoever ends them.
    [[nodiscard]] bool active() const override { return phase_ != Phase::IDLE; }
    [[nodiscard]] bool can_start() const override;
    void start() override { start(Source::USER); }
    void leave() override;

    bool tap(Vec2 point) override;

    // The button of the pot's close-up, and of the tray's on which it stands.
    [[nodiscard]] std::string icon() const override { return "tea"; }
    [[nodiscard]] bool offered() const override { return pot(); }
    [[nodiscard]] bool enabled(const std::string&) const override { return !active() && can_run(); }
    void run(const std::string&) override { start(Source::USER); }

    [[nodiscard]] Phase phase() const { return phase_; }
    [[nodiscard]] bool early() const { return early_; }
    [[nodiscard]] float level(TeaCup cup) const { return cups_[cup == TeaCup::CROW].level; }
    void record(Source source);  // in the profile, that there was tea

    Signal<const std::string&> phase_changed;  // "idle" at the end
    Signal<Source, bool> finished;             // true: it was cut short

    TeaConfig config;
    TeaTimeStage* stage = nullptr;
    QuietCup* quiet_cup = nullptr;
    TeaCrow* crow = nullptr;
    TeaInvitation* invitation = nullptr;

protected:
    void process(double dt) override;

private:
    struct Cup {
        float level = 0.0f;  // the highest of this tea
        bool pouring = false;
        float silent_s = 0.0f;  // since the last word of it
    };

    [[nodiscard]] bool crow_is_needed() const;
    void go(Phase next);
    void step_pour();
    void step_sip();
    void step_flowers();
    void finish();

    void on_poured(TeaCup cup, float level);
    void watch_pours(float dt);
    void pour_alone(float dt);
    [[nodiscard]] bool pouring() const { return cups_[0].pouring || cups_[1].pouring; }
    [[nodiscard]] bool cups_full() const;
    [[nodiscard]] bool empty(TeaCup cup) const;
    [[nodiscard]] bool drinks_to_empty() const;
    void begin_sip();
    void end_sip();
    void player_leaves();

    void drop_flower();
    void mark_season(const std::string& flower);
    void begin_last_talk();
    void stop_last_talk();
    void say(const std::string& pool);

    Household* gameplay_ = nullptr;
    Phase phase_ = Phase::IDLE;
    Source source_ = Source::USER;
    float phase_s_ = 0.0f;
    bool early_ = false;
    Cup cups_[2];
    float alone_left_s_ = 0.0f;  // of a pour that the crow does by itself
    Ref<TeaAudio> heard_;        // while it is alone; otherwise the table has its sounds
    TeaSessionSignals no_session_;
    int flowers_ = 0;
    bool player_sips_ = false;
    // In the present phase: when the crow last sipped, and since when nobody drinks.
    float last_sip_s_ = 0.0f, quiet_from_s_ = 0.0f, hint_at_s_ = 0.0f;
    bool talk_due_ = false;  // the last one, once the crow is back at its place
    bool talks_ = false;     // it is still this tea's
};
