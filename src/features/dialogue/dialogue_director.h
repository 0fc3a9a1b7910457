#pragma once

#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "core/setting.h"
#include "features/dialogue/dialogue_content.h"
#include "features/dialogue/dialogue_runner.h"
#include "features/dialogue/speech_view.h"
#include "features/dialogue/spoken_words.h"
#include "platform/tree/node.h"
#include "sky/story_calendar.h"

class GameSession;
class InputCoordinator;
struct InputEvent;

// The only door between the crow's talk and the rest of the game. It starts topics, shows their
// steps, asks the crow's body for gestures, holds the player's touches while a talk has their
// attention, and decides when the crow begins to speak by itself.
//
// It stands under the room's root beside `GameSession`, `InputCoordinator` and `OutsideVista`.
class DialogueDirector : public Node, public SpokenWords, public StoryCalendar {
public:
    using Status = dialogue::Result::Status;
    using MakeView = std::function<dialogue::SpeechView&(DialogueDirector&)>;

    // Shows its talk in a `DialogueBubble` of its own, or wherever `make_view` says.
    explicit DialogueDirector(MakeView make_view = {});
    ~DialogueDirector() override;

    static constexpr Setting<std::string_view> INITIATIVE{"dialogue", "initiative", ""};
    static constexpr Setting<std::string_view> PACING{"dialogue", "pacing", "new"};

    // --- Settings, before it enters the tree ---

    std::string content_root = dialogue::Content::default_root();
    std::string language = "auto";
    bool auto_arrive = true;       // or somebody else calls `arrive`
    bool hold_first_line = false;  // until `release_first_line`: a camera is on its way
    double hold_timeout_s = 4.0;   // then it shows in any case
    bool record_session_end = true;

    // --- Shared with other features ---

    std::unique_ptr<dialogue::Content> content;
    std::unique_ptr<dialogue::Runner> runner;
    dialogue::SpeechView* bubble = nullptr;
    GameSession* session = nullptr;
    InputCoordinator* input_access = nullptr;

    Json objects = Json::object();  // how things stand in the room: `lamp` is "on"
    std::vector<std::string> supported_cues;
    std::string fallback_weather = "Sunny";
    std::string place_pending;  // the topic for which the crow is on its way
    std::string tap_scene;      // starts when the player taps the crow
    std::string murmur_topic, murmur_text;
    std::string initiative_override;            // "full", "minimal" or nothing
    static std::string initiative_forced;       // the same for every director
    bool dev_play = false, bark_trial = false;  // for developers: play what is off; save nothing

    // Questions to others. Unset ones do not matter.
    std::function<Json()> extra_facts;
    std::function<bool()> can_remark;       // the crow is awake, on its feet and free
    std::function<bool()> petting_through;  // a line goes on while the player pets
    std::function<bool(const std::string& topic_id)> place_gate;  // false: starts it later
    std::function<bool(const dialogue::Step&)> line_gate;         // true: holds the line back
    std::function<bool(const std::string& cue)> cue_ready;        // somebody performs it today
    std::function<bool()> user_free;    // nothing else has the player's hands
    std::function<bool()> in_close_up;  // one thing fills the player's view
    std::function<bool(const std::string& place)> later_place;  // the crow is there

    Signal<const std::string&, const std::string&> action_requested;  // action, clip (or nothing)
    Signal<const std::string&> expression_requested;
    Signal<const std::string&> look_requested;
    Signal<const std::string&> cue_requested;
    Signal<const std::string&, const std::string&> presentation_missing;  // "action" or "cue", id
    Signal<const std::string&> waiting_for;                               // event
    Signal<const std::string&> topic_started;
    Signal<const std::string&, Status> topic_finished;
    Signal<const std::string&> request_made;
    Signal<bool> peanut_hidden_changed;
    Signal<const std::string&, int> wait_prompt;  // event, 1 or 2; "", 0 when it is over

    // --- Topics ---

    [[nodiscard]] bool is_busy() const;
    [[nodiscard]] bool mutters() const;  // a topic over its head, while the room stays free
    [[nodiscard]] std::string current_topic() const;
    [[nodiscard]] bool is_listening() const { return listening_; }
    [[nodiscard]] bool waits_for(std::string_view event) const;
    [[nodiscard]] bool saying() const override;  // a topic stands at a line
    [[nodiscard]] Line shown_line() const override { return shown_; }
    bool start_topic(std::string topic_id);
    virtual bool play_moment(const std::string& moment);
    void close();
    // True when a waiting topic went on. A sticky event also counts for waits that come later.
    bool report_scene_event(const std::string& event_id, bool sticky = false);
    bool note_event(const std::string& event_id);  // once and for all, in the profile

    // --- Showing ---

    void perform(const std::string& action, const std::string& look, const std::string& cue);
    void release_first_line();
    void release_gated(const std::function<void(dialogue::Step&)>& change = {});
    void set_blocking_input(bool on);
    [[nodiscard]] bool pet_through_now() const { return petting_through && petting_through(); }
    void set_reduce_motion(bool on);
    void set_anchor_provider(std::function<std::optional<dialogue::HeadPoint>()> provider);
    void set_language(const std::string& choice);
    [[nodiscard]] std::string current_language() const;
    [[nodiscard]] std::string ui_text(const std::string& key) const;
    [[nodiscard]] Json scene_facts() const;

    // --- The visit ---

    void arrive();
    void set_paused(bool on);
    void note_session_end();

    // --- When the crow speaks by itself ---

    [[nodiscard]] bool initiative_minimal() const;
    [[nodiscard]] bool initiative_allows(std::string_view kind) const;
    [[nodiscard]] bool pacing_on() const;
    [[nodiscard]] double pace(const char* key, double fallback) const;
    [[nodiscard]] double pace_read_s(const std::string& text) const;
    [[nodiscard]] bool user_idle() const;
    [[nodiscard]] bool offer_ok() const;
    void note_offer();
    [[nodiscard]] bool can_initiate(bool offer = false) const;
    void note_initiative(bool offer = false);
    [[nodiscard]] bool later_on() const;
    bool first_sparkle_seen();

    // --- Short lines ---

    virtual bool play_bark(const std::string& pool_id);
    // One that the crow thought of itself: it may take a moment to get ready for it.
    virtual bool play_own_bark(const std::string& pool_id) { return play_bark(pool_id); }
    void on_touch();
    [[nodiscard]] double since_pet_touch_s() const;  // since the last one during a topic
    void on_object(const std::string& object_id);
    bool remark(const std::string& subject);

    // --- Marks over the crow's head ---

    [[nodiscard]] Json pending_mark() const;  // with its `slot`; null when there is none
    [[nodiscard]] bool has_pending_hook() const { return !pending_mark().is_null(); }
    [[nodiscard]] static int marks_today(const Json& flags);
    bool consider_asks(const std::string& trigger);
    bool crow_lingered(const std::string& spot_id) { return consider_asks("spot:" + spot_id); }
    void open_chat(bool prefer_hook = false);

    // --- The story's days ---

    [[nodiscard]] Json records() const;
    [[nodiscard]] int usual_hour(int min_visits = 5) const;  // -1: none stands out
    [[nodiscard]] int low_count() const;
    [[nodiscard]] bool learned(std::string_view what) const;
    [[nodiscard]] bool words_full() const;
    [[nodiscard]] int story_day() const;  // 1 is the day of the first meeting, 0 comes before it
    [[nodiscard]] bool first_days_on() const;
    [[nodiscard]] std::vector<std::string> queued_mains() const;
    [[nodiscard]] int content_day_today() const override;
    [[nodiscard]] bool long_talk_today() const;
    virtual void play_opening_only();

    // --- The main line ---

    [[nodiscard]] const Json& mainline() const { return content->config["mainline"]; }
    [[nodiscard]] bool main_due() const;
    bool consider_main_hook();
    bool try_tap_scene();
    [[nodiscard]] bool first_companion_due() const;

    // --- Murmurs and the hidden peanut ---

    bool murmur(const std::string& topic_id);
    [[nodiscard]] bool murmuring() const { return !murmur_topic.empty(); }
    void murmur_stop();
    [[nodiscard]] Json hidden_peanut() const;  // null when none is hidden
    [[nodiscard]] std::vector<std::string> recent_peanut_spots() const;
    bool peanut_placed(const std::string& spot_id);
    bool peanut_found(bool by_user);
    bool hide_peanut_now();

protected:
    void entered() override;
    void process(double dt) override;
    void input(InputEvent& event) override;
    void notice(Notice what) override;

private:
    using Step = dialogue::Step;

    // Steps, as the runner presents them.
    void on_presented(const Step& step);
    void on_finished(const dialogue::Result& result);
    void show_step(const Step& step, bool through_gate = false);
    void show_say(const Step& step);
    void speak(dialogue::SpeechView::Line line, const std::string& sound = "");
    [[nodiscard]] double bark_s() const;  // how long a word by the way stays
    void on_auto_elapsed();
    void on_input(const std::string& text);
    void begin_wait(const Step& step);
    [[nodiscard]] bool waiting() const;  // the running talk waits for an event
    void end_listening();
    void watch_wait(double dt);
    [[nodiscard]] bool asks() const;  // and would wait for ever
    void watch_question(double dt);
    bool hand_over(const std::string& topic_id, bool trial);
    void go_on_when_free(const std::string& topic_id, double waited_s);

    // What follows when a topic has ended.
    void follow_up(const std::string& topic_id);
    void rest_after(const std::string& topic_id, bool ended);
    [[nodiscard]] bool drops_next_topic(const std::string& topic_id,
                                        const std::string& next_topic) const;
    void on_state_changed(const std::vector<std::string>& sections);
    bool offer_now_event();

    // Shorthands.
    [[nodiscard]] const Json& config() const { return content->config; }
    [[nodiscard]] const Json& topic(std::string_view id) const { return content->topics[id]; }
    [[nodiscard]] Json state() const;
    [[nodiscard]] bool writable() const;
    [[nodiscard]] std::int64_t now() const;
    [[nodiscard]] bool seen(const std::string& topic_id) const;
    [[nodiscard]] bool has_event(std::string_view id) const;
    [[nodiscard]] bool today(std::string_view flag) const;
    [[nodiscard]] Json today_flags() const;
    [[nodiscard]] double minutes(const char* key, double fallback) const;  // as seconds
    bool set_today(const std::string& flag);
    bool commit(std::vector<Json> ops);

    // When the crow speaks by itself.
    void later_tick(double dt);
    void start_something();
    bool offer_activity_or_ask();
    [[nodiscard]] bool first_open_only();
    [[nodiscard]] double wait_limit() const;
    void wait_prompts();
    void end_wait_prompt();
    [[nodiscard]] bool late_night_due() const;
    [[nodiscard]] bool line_sayable(const Json& line);
    void write_bark(const Json& line);

    // Marks.
    [[nodiscard]] bool mark_expired(const Json& mark, std::string_view slot) const;
    [[nodiscard]] bool old_enough() const;
    void expire_marks();
    void clear_marks_off();
    [[nodiscard]] std::string lasting_mark_pending() const;
    void keep_lasting_mark();
    bool raise_mark(const std::string& id, const std::string& topic_id);

    // The story's days.
    void play_opening();
    void settle_future_times();
    void migrate_seen_topics();
    void log_day();
    [[nodiscard]] const Json& days() const { return config()["first_days"]["days"]; }
    [[nodiscard]] static std::vector<std::string> day_versions(const Json& day);
    [[nodiscard]] std::string opening_now(const Json& day) const;
    [[nodiscard]] bool day_seen(const Json& day) const;
    [[nodiscard]] bool played_today(const std::string& topic_id) const;
    [[nodiscard]] bool day_played_today(const Json& day) const;
    [[nodiscard]] bool opened_today() const;
    [[nodiscard]] bool past_content() const;
    [[nodiscard]] const Json& first_day_entry() const;  // null when there is none
    [[nodiscard]] bool first_days_main(const std::string& topic_id) const;
    [[nodiscard]] std::string catch_up_due() const;
    void catch_up_day(const std::string& scene);
    void hook_after_greeting(const std::string& scene);
    [[nodiscard]] Json catch_up_drop(const std::string& topic_id) const;
    [[nodiscard]] bool meeting_day_quiet() const;
    void play_first_day();

    // The main line and the mood.
    [[nodiscard]] bool can_stage(const std::string& topic_id) const;
    [[nodiscard]] const Json& main_next() const;
    [[nodiscard]] const Json& main_candidate() const;
    [[nodiscard]] const Json& first_low_open() const;
    [[nodiscard]] const Json& first_low_due() const;
    [[nodiscard]] std::string after_mood_due(const std::string& mood) const;
    void note_mood_facts();
    bool start_after_mood();
    void after_opening();
    bool offer_tap_scene(const Json& entry);
    void queue_tap_scene(const std::string& hook);
    bool consider_placed();
    void watch_hand(double dt);
    void say_farewell_after(const std::string& topic_id);

    // Murmurs, the sky, the hidden peanut.
    bool murmur(const std::string& topic_id, const Json& last_writes);
    void murmur_next();
    void murmur_done();
    [[nodiscard]] std::vector<Json> murmur_lines(const std::string& topic_id) const;
    bool consider_later_line();
    void watch_sky(double dt);
    bool consider_activities(const std::string& trigger);
    [[nodiscard]] bool peanut_can_mark() const;

    MakeView make_view_;
    std::set<std::string, std::less<>> known_events_, sticky_events_;
    std::set<std::string> reported_missing_;
    bool paused_ = false;
    std::int64_t paused_at_ = 0;

    // The topic on the screen.
    Line shown_;
    bool blocking_ = false, listening_ = false, handed_over_ = false;
    int token_ = 0;
    std::unique_ptr<Step> held_, gated_;
    double held_s_ = 0.0;
    double wait_s_ = 0.0;
    double unanswered_s_ = 0.0;  // since the question, or any touch
    bool typed_ = false;         // at it: what somebody has begun to write stays
    bool nobody_there_ = false;  // a question was left to itself, and nobody has come since
    bool hint_given_ = false;
    int prompt_level_ = 0;
    std::map<std::string, int> waits_;  // event to how often this topic has waited for it

    // This visit and this run, in seconds of play.
    static constexpr double LONG_AGO = -1e9;
    struct Visit {
        double open_s = 0.0;
        int offers = 0;
        bool stay_told = false;
        bool met_before = true;
        double opening_ended_at = -1.0;
        double after_mood_at = -1.0;
    };
    Visit visit_;
    bool hand_busy_ = false;  // when there was a new thing to speak of
    double hand_free_s_ = 0.0;
    double clock_s_ = 0.0;
    double next_check_s_ = 0.0;
    double initiative_at_ = LONG_AGO, offer_at_ = LONG_AGO, hook_at_ = LONG_AGO;
    double met_done_at_ = -1.0;
    std::int64_t touch_ms_ = -1'000'000, pet_touch_ms_ = -1'000'000;
    bool visit_counted_ = false, migrated_ = false, after_mood_running_ = false;
    bool opening_waits_ = false;

    std::map<std::string, std::vector<std::string>> recent_lines_;  // by pool, newest last
    std::map<std::string, std::int64_t> object_ms_, remark_ms_;
    std::int64_t last_remark_ms_ = 0;
    bool remarked_ = false;

    std::deque<Json> murmur_queue_;
    std::vector<Json> murmur_writes_;

    struct Sky {
        std::string weather, time;
        bool operator==(const Sky&) const = default;
    };
    Sky sky_, next_sky_;
    double sky_held_s_ = 0.0, sky_check_s_ = 0.0;
    std::string sky_word_;  // what the crow will remark on
};
