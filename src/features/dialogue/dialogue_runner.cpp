/*
 * Moves through a topic's nodes and tells listeners what to show. go_to() passes through branches
 * until it meets a node that shows or awaits something, keeps a copy of it in `current` and emits
 * a Step. The caller answers with the method for that kind of step, which leads back to go_to().
 * Changes gather in `ops_`, and view_state() lays them over the saved profile, so that conditions
 * and texts already see them. They are committed at checkpoints and at the end; a checkpoint that
 * cannot be saved keeps them for the next try.
 */
#include "features/dialogue/dialogue_runner.h"

#include <algorithm>
#include <utility>

#include "core/game_session.h"
#include "features/dialogue/dialogue_content.h"
#include "features/dialogue/grave_words.h"
#include "features/dialogue/placeholders.h"
#include "features/dialogue/profile_ops.h"
#include "features/dialogue/topic_record.h"
#include "platform/base/log.h"
#include "platform/base/text.h"

namespace dialogue {

namespace {

// Two branches that lead to each other would never arrive at a step; after this many nodes the
// walk gives up and the topic is aborted.
constexpr int MOST_NODES_IN_A_WALK = 256;

// A key for each slot keeps several favorites of one topic apart in `typed_`: slot `tea` gives
// `favorite:tea`.
std::string favorite_answer(std::string_view slot) {
    return "favorite:" + std::string(slot);
}

}  // namespace

Runner::Runner(Content& content, GameSession& session)
    : input_filter([&content](std::string_view field, std::string_view text) {
          // Holds `content` by reference, so the content has to outlive the runner.
          return !is_grave(content.grave_words, field, text);
      }),
      content_(content),
      session_(session) {}

const Json& Runner::topic() const {
    return content_.topics[topic_id];
}

bool Runner::at(std::string_view node_type) const {
    return active && current["type"].to_text() == node_type;
}

bool Runner::start(const std::string& id, bool resume) {
    if (active || !content_.is_available(id))
        return false;
    // Taken only after the refusal above, so a refused start leaves the trial request for the next
    // one.
    trial = std::exchange(trial_next, false);
    topic_id = id;
    ops_.clear();
    requests_.clear();
    typed_.clear();
    last_word_.clear();
    goes_on_ = {};
    first_line_noted_ = false;
    active = true;

    // `resume_entry` is used only when a checkpoint was saved; a topic without such an entry
    // begins at its start node even then.
    const bool begun = session_.snapshot()["dialogue"]["progress"].contains(id);
    go_to(resume && begun && topic().contains("resume_entry") ? topic()["resume_entry"].to_text()
                                                              : start_of(topic()));
    return true;
}

// Drops what is not yet saved, while earlier checkpoints stay in the profile. The result carries
// no requests.
void Runner::abort() {
    if (!active)
        return;
    ops_.clear();
    end_with(Result::Status::ABORTED);
}

void Runner::end_with(Result::Status status, Result result) {
    active = false;
    // When the talk is broken off during the answer to grave words, the result still names the
    // topic the player was in.
    if (!goes_on_.topic.empty())
        topic_id = std::exchange(goes_on_.topic, {});
    result.topic = topic_id;
    result.status = status;
    // Comes last, since a listener may start the next topic, which resets the members.
    finished.emit(result);
}

// Takes the id by value: callers pass text out of `current`, which is replaced below, and the loop
// itself rewrites the id at each branch.
void Runner::go_to(std::string node_id) {
    for (int visited = 0; active && visited < MOST_NODES_IN_A_WALK; ++visited) {
        if (node_id == CHECKPOINT)
            node_id = resume_point();
        const Json& node = node_of(topic(), node_id);
        if (node.is_null()) {
            log_warning(
                format("Dialogue %s: missing node %s; closing", topic_id.c_str(), node_id.c_str()));
            return abort();
        }
        current = node;
        const std::string& type = current["type"].to_text();
        if (type == "branch") {
            node_id = branch_target();
            continue;
        }
        // The end of the answer to grave words is not the end of the talk: the walk goes back to
        // the interrupted topic. Emptying `goes_on_.topic` lets the next `end` finish.
        if (type == "end" && !goes_on_.topic.empty()) {
            topic_id = std::exchange(goes_on_.topic, {});
            node_id = goes_on_.node;
            continue;
        }
        if (type == "end")
            finish();
        else if (type == "say")
            present_say();
        else if (type == "choice")
            present_choice();
        else if (type == "input")
            present_input();
        else
            present_wait();
        return;
    }
    if (active) {
        log_warning(format("Dialogue %s: branch loop; closing", topic_id.c_str()));
        abort();
    }
}

// A saved checkpoint may name a node that the topic no longer has; the talk then begins at the
// start node.
std::string Runner::resume_point() const {
    const Json progress = session_.snapshot()["dialogue"]["progress"];
    const std::string& saved = progress[topic_id].to_text();
    return node_index(topic(), saved) == NO_NODE ? start_of(topic()) : saved;
}

std::string Runner::branch_target() {
    const Context facts = context();
    if (current["random"].to_bool())
        return random_target(facts);
    for (const Json& one : current["cases"].items()) {
        if (Conditions::evaluate(one["when"], facts))
            return one["next"].to_text();
    }
    return current["else"].to_text();
}

// Avoids the same pick twice in a row. With a, b, c open and b picked last, only a and c remain;
// with b alone open, b is taken again. `previous` refers to the entry in `random_picks_`, so
// assigning to it also notes the pick for later topics. With `remember`, the pick from the profile
// takes precedence and the new one is gathered for saving.
std::string Runner::random_target(const Context& facts) {
    const std::string key = topic_id + "/" + current["id"].to_text();
    const bool remember = current["remember"].to_bool();
    std::string& previous = random_picks_[key];
    const Json& remembered = facts.state["dialogue"]["last_picks"][key];
    if (remember && remembered.is_text())
        previous = remembered.to_text();

    std::vector<std::string> open;
    for (const Json& one : current["cases"].items()) {
        if (Conditions::evaluate(one["when"], facts))
            open.push_back(one["next"].to_text());
    }
    if (open.size() > 1)
        std::erase(open, previous);
    if (open.empty())
        return (current.contains("else") ? current["else"] : current["cases"][0]["next"]).to_text();
    previous = random.pick(open);
    if (remember)
        buffer("pick", {{"key", key}, {"value", previous}});
    return previous;
}

Step Runner::step_of(Step::Kind kind) const {
    Step step;
    step.kind = kind;
    step.topic = topic_id;
    step.node = current["id"].to_text();
    return step;
}

void Runner::present_say() {
    // The writes come first, so that a checkpoint on the same node saves them and the text can
    // already use them.
    buffer_writes(current["writes"]);
    if (current.contains("checkpoint"))
        save_checkpoint(current["checkpoint"].to_text());
    note_first_line();
    note_word_uses();

    Step step = step_of(Step::Kind::SAY);
    step.text = line_text(current, context());
    step.action = current["action"].to_text();
    step.look = current["look"].to_text();
    step.cue = current["cue"].to_text();
    step.style = current["style"].to_text();
    step.tone = current["tone"].to_text("say");
    step.sound = current["sound"].to_text();
    step.auto_s = current["auto_s"].to_real();
    for (const Json& layer : current["also"].items())
        step.also.push_back(layer.to_text());
    presented.emit(step);
}

// Whether somebody would do what the player asks for with it.
bool Runner::answerable(const Json& option) const {
    // Only `request` writes are asked about: an option without one counts as answerable, and so
    // does every option while `can_do` is unset.
    return !can_do || std::ranges::all_of(option["writes"].items(), [&](const Json& write) {
        return write["op"].to_text() != "request" || can_do(write["id"].to_text());
    });
}

void Runner::present_choice() {
    Step step = step_of(Step::Kind::CHOICE);
    step.ignorable = current.contains("on_ignore");
    const Context facts = context();
    const auto offer = [&](bool all) {
        for (const Json& option : current["options"].items()) {
            if (!Conditions::evaluate(option["when"], facts) || !(all || answerable(option)))
                continue;
            std::string text = fill_variables(localized(option["text"]), facts.state);
            if (!text.empty())
                step.options.push_back(
                    {option["id"].to_text(), std::move(text), option["kind"].to_text("say")});
        }
    };
    // If each fitting option asks for something that nobody would do, the second pass offers them
    // all the same. Conditions and the check for empty text hold in both passes.
    offer(false);
    if (step.options.empty())
        offer(true);  // better an empty promise than no way on
    presented.emit(step);
}

void Runner::present_input() {
    Step step = step_of(Step::Kind::INPUT);
    step.field = current["field"].to_text();
    step.max_len = limit_for(current["max_len"]);
    step.placeholder = localized(current["placeholder"]);
    step.submit = localized(current["submit_label"]);
    step.skip = localized(current["skip_label"]);
    step.type = localized(current["type_label"]);
    presented.emit(step);
}

void Runner::present_wait() {
    Step step = step_of(Step::Kind::WAIT);
    step.event = current["event"].to_text();
    step.cue = current["cue"].to_text();
    step.hint_after_s = current["hint_after_s"].to_real();
    step.hint_cue = current["hint_cue"].to_text();
    step.timeout_s = current["timeout_s"].to_real();
    presented.emit(step);
}

// Commits straight from the snapshot, so the changes waiting in `ops_` are not saved along with
// it. A new topic gets the count 1 here and finish() leaves it at 1; without this note finish()
// starts from 0 and adds 1.
void Runner::note_first_line() {
    if (trial || first_line_noted_ || !seen_at_first_line(topic()))
        return;
    Json state = session_.snapshot();
    const std::int64_t now = session_.clock.now_unix();
    Json dialogue = state["dialogue"];
    Json seen = dialogue["seen_topics"][topic_id];
    if (!seen.is_object())
        seen = Json::object({{"count", 1}, {"first_at", now}});
    // Also when it was heard before: left early, it would come back every day.
    seen.set("last_at", now);
    seen.set("version", topic()["version"].to_int(1));
    dialogue.edit("seen_topics").set(topic_id, seen);
    // If the commit fails, the flag stays false: the next line tries again, or finish() does the
    // counting.
    first_line_noted_ = session_.commit_sections(Json::object({{"dialogue", dialogue}}),
                                                 state["revision"].to_int());
}

void Runner::note_word_uses() {
    const std::string& text = localized(current["text"]);
    const Json state = view_state();
    for (auto found = next_placeholder(text); found; found = next_placeholder(text, found->end)) {
        const MemoryPlace place = memory_place(found->name, found->parameter);
        const bool taught = place.key == "greeting" || place.key == "nickname" ||
                            place.key == "farewell" || !place.slot.empty();
        if (taught && !variable_value(found->name, found->parameter, state).empty())
            buffer("word_use", {{"name", found->name},
                                {"param", found->parameter},
                                {"at", session_.clock.now_unix()}});
    }
}

void Runner::advance() {
    if (at("say"))
        go_to(next_of(topic(), current));
}

bool Runner::choose(std::string_view option_id) {
    if (!at("choice"))
        return false;
    // A copy, because go_to() replaces `current` while `option` still refers into this node.
    const Json node = current;
    for (const Json& option : node["options"].items()) {
        if (option["id"].to_text() != option_id)
            continue;
        // Checked again, as the facts may have changed since the options were shown. A failure
        // leaves the choice open.
        if (!Conditions::evaluate(option["when"], context()))
            return false;
        buffer_writes(option["writes"]);
        go_to(option.contains("next") ? option["next"].to_text() : next_of(topic(), node));
        return true;
    }
    return false;
}

void Runner::ignore_choice() {
    if (at("choice") && current.contains("on_ignore"))
        go_to(current["on_ignore"].to_text());
}

std::string Runner::submit_input(std::string_view raw) {
    if (!at("input"))
        return "inactive";
    const std::string text(trim_typed(raw));
    const std::string& field = current["field"].to_text();
    if (text.empty())
        return "empty";
    if (text.find_first_of("\n\r") != std::string::npos)
        return "newline";
    // Counts code points, not bytes: 你好 is 2, though it takes 6 bytes in UTF-8.
    if (static_cast<int>(code_point_count(text)) > limit_for(current["max_len"]))
        return "too_long";
    // Text that the filter refuses reaches neither `typed_` nor `ops_`, and the caller gets the
    // same empty result as for an accepted answer.
    if (!speakable(field, text)) {
        stay_beside();
        return {};
    }

    std::string answer = field;
    for (const Json& write : current["writes"].items()) {
        if (field == "favorite" && write["op"].to_text() == "teach")
            answer = favorite_answer(write["slot"].to_text());
    }
    typed_[answer] = text;
    buffer_writes(current["writes"], text);
    if (topic().contains("ask"))
        keep_answer();
    go_to(next_of(topic(), current));
    return {};
}

// Whoever leaves before the crow's last word has told it all the same, and is not asked again.
void Runner::keep_answer() {
    if (trial)
        return;
    buffer("ask_done",
           {{"topic", topic_id}, {"at", session_.clock.now_unix()}, {"declined", false}});
    save(view_state());
}

// The question counts as answered with "no". Its playful answer to that is not for now: only the
// first meeting goes on with it, any other talk ends.
void Runner::stay_beside() {
    if (topic().contains("ask") && !trial) {
        const Json no =
            change("ask_done",
                   {{"topic", topic_id}, {"at", session_.clock.now_unix()}, {"declined", true}});
        commit_ops({no});  // also when the player leaves now
        // When finish() finds this entry in `ops_`, it does not add another with `declined` false.
        ops_.push_back(no);
    }
    // Worked out before `topic_id` changes, because topic() means the other topic from then on.
    const bool meeting = topic()["moment"].to_text() == "onboarding";
    const std::string after =
        meeting && current.contains("on_skip") ? current["on_skip"].to_text() : "end";
    const std::string& answer = content_.grave_words["answer"].to_text();
    if (!content_.is_available(answer))
        return go_to(after);
    // With topic a and answer g, this stores {a, end} and sets `topic_id` to g. When g reaches its
    // end, go_to() continues in a at `end`.
    goes_on_ = {std::exchange(topic_id, answer), after};
    go_to(start_of(topic()));
}

void Runner::skip_input() {
    if (at("input") && current.contains("on_skip"))
        go_to(current["on_skip"].to_text());
}

bool Runner::notify_event(std::string_view event_id) {
    if (!at("wait") || current["event"].to_text() != event_id)
        return false;
    go_to(next_of(topic(), current));
    return true;
}

void Runner::timeout_wait() {
    if (at("wait") && current.contains("on_timeout"))
        go_to(current["on_timeout"].to_text());
}

void Runner::save_checkpoint(const std::string& node_id) {
    if (trial)
        return;
    Json state = view_state();
    state.edit("dialogue").edit("progress").set(topic_id, node_id);
    save(state);
}

// On failure `ops_` is kept, so the next save tries again with the same changes.
void Runner::save(const Json& state) {
    if (commit(state))
        settle_buffer();
    else
        storage_problem.emit(session_.last_error);
}

void Runner::finish() {
    buffer_writes(current["writes"]);
    Result result;
    result.next_topic = current["next_topic"].to_text();
    // A trial still reports its next topic, but saves nothing and hands on no requests.
    if (trial) {
        ops_.clear();
        result.trial = true;
        return end_with(Result::Status::ENDED, std::move(result));
    }

    const std::int64_t now = session_.clock.now_unix();
    // An `ask_done` still in `ops_` comes from stay_beside(), or from keep_answer() when its save
    // failed; a second one would record the answer twice.
    const bool declined =
        std::ranges::any_of(ops_, [](const Json& op) { return op["op"].to_text() == "ask_done"; });
    if (topic().contains("ask") && !declined)
        buffer("ask_done", {{"topic", topic_id}, {"at", now}, {"declined", false}});

    // Taken after the last change is gathered, or the commit would miss it.
    Json state = view_state();
    Json& dialogue = state.edit("dialogue");
    Json seen = dialogue["seen_topics"][topic_id];
    if (!seen.is_object())
        seen = Json::object({{"count", 0}, {"first_at", now}});
    if (!first_line_noted_)
        seen.set("count", seen["count"].to_int() + 1);
    seen.set("last_at", now);
    seen.set("version", topic()["version"].to_int(1));
    dialogue.edit("seen_topics").set(topic_id, seen);
    if (dialogue["progress"].contains(topic_id))
        dialogue.edit("progress").erase(topic_id);

    // Events that the topic's own condition refers to count as told: with a and b pending and a in
    // `when`, only b stays.
    const auto told = Conditions::referenced_events(topic()["when"]);
    Json pending = Json::array();
    for (const Json& event : dialogue["pending_events"].items()) {
        if (std::ranges::find(told, event.to_text()) == told.end())
            pending.push(event);
    }
    dialogue.set("pending_events", pending);

    if (commit(state)) {
        settle_buffer();
        result.requests = std::exchange(requests_, {});
        return end_with(Result::Status::ENDED, std::move(result));
    }
    // What came after the last checkpoint is given up here. `active` is cleared before the signal,
    // so its listeners find the topic closed.
    ops_.clear();
    active = false;
    storage_problem.emit(session_.last_error);
    end_with(Result::Status::SAVE_FAILED);
}

// Only these four sections are saved; a change elsewhere in `state` is not. A section that is not
// an object goes in as an empty one.
bool Runner::commit(const Json& state) {
    Json changes = Json::object();
    for (const char* section : {"identity", "events", "dialogue", "memories"})
        changes.set(section, state[section].is_object() ? state[section] : Json::object());
    return session_.commit_sections(changes);
}

// Session values reach `session_memory` only here; until then context() lays them over a copy, so
// an aborted topic leaves none behind.
void Runner::settle_buffer() {
    for (const Json& op : ops_) {
        if (op["op"].to_text() == "session")
            session_memory.set(op["key"].to_text(), op["value"]);
    }
    ops_.clear();
}

// Works on the snapshot, so the changes gathered by a running topic are neither saved nor dropped.
bool Runner::commit_ops(std::span<const Json> ops) {
    if (ops.empty())
        return true;
    Json state = session_.snapshot();
    apply_ops(state, ops, session_.clock.local_datetime());
    return commit(state);
}

Json Runner::view_state() const {
    Json state = session_.snapshot();
    if (!ops_.empty())
        apply_ops(state, ops_, session_.clock.local_datetime());
    return state;
}

Context Runner::context(Json state) const {
    Context facts;
    facts.state = std::move(state);
    facts.session = session_memory;
    for (const Json& op : ops_) {
        if (op["op"].to_text() == "session")
            facts.session.set(op["key"].to_text(), op["value"]);
    }
    facts.now = session_.clock.now_unix();
    facts.local = session_.clock.local_datetime();
    facts.facts = scene_facts ? scene_facts() : Json::object();
    facts.weather = facts.facts["weather"].to_text();
    facts.objects = facts.facts["objects"];
    facts.periods = content_.config["time_of_day"];
    // Captures the runner, so a Context must not be asked for this after the runner is gone.
    facts.topic_available = [this](std::string_view id) { return content_.is_available(id); };
    return facts;
}

}  // namespace dialogue
