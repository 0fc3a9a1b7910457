#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "features/dialogue/dialogue_conditions.h"
#include "platform/base/json.h"
#include "platform/base/random.h"
#include "platform/tree/signal.h"

class GameSession;

namespace dialogue {

class Content;

// What a topic shows or waits for now. Only the fields of its kind are filled.
struct Step {
    enum class Kind { SAY, CHOICE, INPUT, WAIT };
    struct Option {
        std::string id, text;
        std::string kind = "say";  // or "action"
    };

    Kind kind = Kind::SAY;
    std::string topic, node;

    // SAY. `auto_s` 0: the line has no time of its own.
    std::string text, action, look, sound, style;
    std::string tone = "say";
    double auto_s = 0.0;
    std::vector<std::string> also;  // expressions worn with the line

    // CHOICE
    std::vector<Option> options;
    bool ignorable = false;

    // INPUT. `skip` and `type` may be empty.
    std::string field, placeholder, submit, skip, type;
    int max_len = 0;  // characters

    // WAIT. 0 seconds: never.
    std::string event, hint_cue;
    double hint_after_s = 0.0, timeout_s = 0.0;

    std::string cue;  // SAY and WAIT: what the stage does
};

struct Result {
    enum class Status { ENDED, ABORTED, SAVE_FAILED };

    std::string topic;
    Status status = Status::ENDED;
    std::string next_topic;             // only after a proper end
    std::vector<std::string> requests;  // what the topic asked of the game, in order
    bool trial = false;
};

// Walks one topic at a time, node by node. What the topic changes in the profile is gathered and
// saved as one step at each checkpoint and at the end; a topic that is broken off loses only what
// came after its last checkpoint, and begins again from there.
class Runner {
public:
    Runner(Content& content, GameSession& session);

    Signal<const Step&> presented;
    Signal<const Result&> finished;  // `active` is false by then: a listener may start the next
    Signal<const std::string&> storage_problem;

    // False while another topic runs or when this one is not loaded. True also when it has come
    // to its end already.
    bool start(const std::string& topic_id, bool resume = true);
    void abort();

    // Each moves the walk on from its own kind of step, and does nothing at any other.
    void advance();
    bool choose(std::string_view option_id);
    void ignore_choice();
    // Returns nothing when the answer was heard, else "empty", "newline", "too_long" or "inactive".
    std::string submit_input(std::string_view raw);
    void skip_input();
    bool notify_event(std::string_view event_id);
    void timeout_wait();

    // For activities inside a talk: jump to a node, add a topic's writes to what will be saved.
    void go_to(std::string node_id);
    void buffer_writes(const Json& writes, const std::string& value = {});

    // Changes the profile outside of any topic. True when there was nothing to change.
    bool commit_ops(std::span<const Json> ops);
    bool commit_ops(std::initializer_list<Json> ops) {
        return commit_ops(std::span(ops.begin(), ops.size()));
    }

    [[nodiscard]] Json view_state() const;  // the profile with what is not yet saved
    [[nodiscard]] Context context() const { return context(view_state()); }
    [[nodiscard]] Context context(Json state) const;

    [[nodiscard]] const std::string& localized(const Json& text) const;
    [[nodiscard]] int limit_for(const Json& limits) const;
    // These remember the word that a {word:...} named, for a later {word_last}.
    std::string line_text(const Json& line, const Context& context);
    std::string fill_variables(std::string_view text, const Json& state);
    std::string variable_value(std::string_view name, std::string_view parameter,
                               const Json& state);
    // Whether anybody may say this word of the player's, typed into that field.
    [[nodiscard]] bool speakable(std::string_view field, std::string_view text) const {
        return !input_filter || input_filter(field, text);
    }

    std::string lang = "zh";
    std::vector<std::string> fallback_langs = {"en", "zh"};
    std::function<Json()> scene_facts;  // `weather`, `objects` and more
    // False for what the crow must never repeat. Typed, it is kept nowhere and the crow sits down
    // with the player; from an older profile it is not spoken.
    std::function<bool(std::string_view field, std::string_view text)> input_filter;
    std::string help;  // who helps people in need, for the player to read; may be empty
    // Whether anybody answers a request; unset: all are answered. Answers that nobody would carry
    // out are not offered.
    std::function<bool(const std::string& request)> can_do;
    Json session_memory = Json::object();  // of this run of the app; shared with the director
    Random random;

    bool trial_next = false;  // the next topic writes nothing
    bool trial = false;
    bool active = false;
    std::string topic_id;  // these two keep their last values after the end
    Json current;

private:
    [[nodiscard]] const Json& topic() const;
    [[nodiscard]] bool at(std::string_view node_type) const;
    [[nodiscard]] std::string resume_point() const;
    [[nodiscard]] Step step_of(Step::Kind kind) const;
    void present_say();
    void present_choice();
    [[nodiscard]] bool answerable(const Json& option) const;
    void present_input();
    void present_wait();
    void note_first_line();
    void note_word_uses();

    std::string branch_target();
    std::string random_target(const Context& context);

    void buffer_write(const Json& write, const std::string& value);
    void buffer_teach(const Json& write, const std::string& value);
    void buffer_word(const Json& write, const std::string& value);
    void buffer_coin(const Json& write);
    void buffer(std::string_view op, std::vector<Json::Entry> fields);

    void keep_answer();
    void stay_beside();
    void save_checkpoint(const std::string& node_id);
    void save(const Json& state);
    void finish();
    void end_with(Result::Status status, Result result = {});
    bool commit(const Json& state);
    void settle_buffer();  // after a successful save

    Content& content_;
    GameSession& session_;
    std::vector<Json> ops_;  // not yet saved
    std::vector<std::string> requests_;
    std::map<std::string, std::string> typed_;  // field to this topic's answer
    std::map<std::string, std::string> random_picks_;
    std::string last_word_;
    struct {
        std::string topic, node;
    } goes_on_;  // after the crow has stayed with the player
    bool first_line_noted_ = false;
};

}  // namespace dialogue
