// The runner's texts: languages, placeholders, and the writes that the player's words feed.

#include <algorithm>
#include <utility>

#include "core/game_session.h"
#include "features/dialogue/dialogue_content.h"
#include "features/dialogue/dialogue_runner.h"
#include "features/dialogue/placeholders.h"
#include "features/dialogue/profile_ops.h"
#include "features/dialogue/word_store.h"
#include "platform/base/text.h"

namespace dialogue {

// Takes the current language, then the fallbacks in their order. A language that is present wins
// even when its text is empty. A text found this way is a reference into `text`, which must
// outlive it.
const std::string& Runner::localized(const Json& text) const {
    if (text.contains(lang))
        return text[lang].to_text();
    for (const std::string& other : fallback_langs) {
        if (text.contains(other))
            return text[other].to_text();
    }
    return Json().to_text();
}

// Looks in the same order as localized, and gives 8 when no language has a limit.
int Runner::limit_for(const Json& limits) const {
    constexpr int DEFAULT_LIMIT = 8;
    if (limits.contains(lang))
        return static_cast<int>(limits[lang].to_int());
    for (const std::string& other : fallback_langs) {
        if (limits.contains(other))
            return static_cast<int>(limits[other].to_int());
    }
    return DEFAULT_LIMIT;
}

// Looks in the name's own source first, then for an object name in the defaults, and last in what
// was typed. An empty result means that nothing is known, which line_text takes as a reason for
// its fallback.
std::string Runner::variable_value(std::string_view name, std::string_view parameter,
                                   const Json& state) {
    // Words that are not speakable count as absent, so the search goes on to the next source.
    const auto kept = [&](const Json& text) {
        const std::string words(trim(text.to_text()));
        return speakable(name, words) ? words : std::string();
    };
    const auto taught = [&](std::string_view key, std::string_view slot = {}) {
        return kept(Conditions::taught_entry(state, key, slot)["text"]);
    };
    std::string value;
    if (name == "crow_name" || name == "player_name") {
        value = kept(state["identity"][name]);
    } else if (name == "greeting" || name == "farewell") {
        value = taught(name);
    } else if (name == "nickname") {
        value = taught(name);
        if (value.empty())
            value = kept(state["identity"]["player_name"]);
    } else if (name == "object_name" || name == "favorite") {
        const MemoryPlace place = memory_place(name, parameter);
        value = taught(place.key, place.slot);
        if (value.empty() && name == "object_name")
            value = localized(content_.config["object_default_names"][parameter]);
    } else if (name == "word") {
        // `last_word_` follows each word tried and so stops at the first one that can be spoken.
        // {word_last} and the word ops in buffer_write then speak of it.
        for (const Json& word : Conditions::words_matching(state, parameter)) {
            value = kept(word["text"]);
            last_word_ = word["id"].to_text();
            if (!value.empty())
                break;
        }
    } else if (name == "word_last") {
        value = kept(state["memories"]["words"][last_word_]["text"]);
    } else if (name == "help") {
        value = help;
    }
    if (!value.empty())
        return value;
    // A favorite is looked up under its name and parameter, as "favorite:food", the others under
    // the name alone.
    const auto typed =
        typed_.find(name == "favorite" ? "favorite:" + std::string(parameter) : std::string(name));
    return typed == typed_.end() ? std::string() : typed->second;
}

// Only `text` is scanned, not the values put in, so a brace in the player's words stays plain
// text. It runs from left to right, so a {word_last} after a {word} repeats that word.
std::string Runner::fill_variables(std::string_view text, const Json& state) {
    std::string filled;
    std::size_t done = 0;
    for (auto found = next_placeholder(text); found; found = next_placeholder(text, found->end)) {
        filled += text.substr(done, found->begin - done);
        filled += variable_value(found->name, found->parameter, state);
        done = found->end;
    }
    return filled += text.substr(done);
}

std::string Runner::line_text(const Json& line, const Context& facts) {
    const Json* chosen = &line["text"];
    // The first variant whose condition holds wins, so their order is their rank.
    for (const Json& variant : line["variants"].items()) {
        if (Conditions::evaluate(variant["when"], facts)) {
            chosen = &variant["text"];
            break;
        }
    }
    const std::string& text = localized(*chosen);
    const std::string& fallback = localized(line["fallback_text"]);
    if (!fallback.empty()) {
        // One empty placeholder is enough to drop the whole line. The fallback is returned as
        // written, without filling placeholders in it.
        for (auto found = next_placeholder(text); found;
             found = next_placeholder(text, found->end)) {
            if (variable_value(found->name, found->parameter, facts.state).empty())
                return fallback;
        }
    }
    return fill_variables(text, facts.state);
}

// Only gathers the change; the profile state is not touched here, and the order of the calls is
// kept.
void Runner::buffer(std::string_view op, std::vector<Json::Entry> fields) {
    ops_.push_back(change(op, std::move(fields)));
}

void Runner::buffer_writes(const Json& writes, const std::string& value) {
    for (const Json& write : writes.items())
        buffer_write(write, value);
}

// Turns one write into records for apply_ops, adding the time, topic or word it belongs to. A
// word_meta, word_confirm or word_fix without a `last_word_` matches no branch and is dropped.
void Runner::buffer_write(const Json& write, const std::string& value) {
    const std::string& op = write["op"].to_text();
    const Json& id = write["id"];
    const std::int64_t now = session_.clock.now_unix();
    if (op == "event") {
        buffer(op, {{"id", id}, {"at", now}});
    } else if (op == "name_crow" || op == "name_player") {
        buffer(op, {{"value", value}});
    } else if (op == "teach") {
        buffer_teach(write, value);
    } else if (op == "today" || op == "unhook" || op == "tell") {
        buffer(op, {{"id", id}});
    } else if (op == "request") {
        buffer(op, {{"id", id}});
        // There is no function for a request in apply_ops, so its id is also kept in `requests_`.
        requests_.push_back(id.to_text());
    } else if (op == "session") {
        buffer(op, {{"key", write["key"]}, {"value", write["value"]}});
    } else if (op == "mood") {
        buffer(op, {{"value", write["value"]}});
    } else if (op == "hook") {
        buffer(op, {{"id", id}, {"at", now}, {"topic", topic_id}});
    } else if (op == "word") {
        // Unless the store is full, this sets `last_word_`, so a word_meta later in the same list
        // describes the new word.
        buffer_word(write, value);
    } else if (op == "coin") {
        buffer_coin(write);
    } else if (op == "word_meta" && !last_word_.empty()) {
        buffer(op, {{"id", last_word_},
                    {"field", write["field"]},
                    {"value", write["from_input"].to_bool() ? Json(value) : write["value"]}});
    } else if ((op == "word_confirm" || op == "word_fix") && !last_word_.empty()) {
        buffer(op, {{"id", last_word_}});
    } else if (op == "decline") {
        // Declining is an ask_done with a flag, so it also takes down the ask mark of this topic.
        buffer("ask_done", {{"topic", topic_id}, {"at", now}, {"declined", true}});
    } else if (op == "mark") {
        buffer("activity_raise", {{"id", id},
                                  {"topic", write["topic"]},
                                  {"at", now},
                                  {"date", Conditions::date_key(session_.clock.local_datetime())},
                                  {"keep", true}});
        buffer("today", {{"id", "mark_main"}});
        buffer("today", {{"id", "main_hooked"}});
    }
}

void Runner::buffer_teach(const Json& write, const std::string& value) {
    const std::string& key = write["key"].to_text();
    const std::string& slot = write["slot"].to_text();
    // The name by which the store is asked: slot "lamp" of object_names is "object:lamp", and a
    // slot of any other key counts as a favorite.
    const std::string ref = slot.empty()            ? key
                            : key == "object_names" ? "object:" + slot
                                                    : "favorite:" + slot;
    // Teaching a known thing anew always fits.
    const Json state = view_state();
    if (!WordStore::has(state, ref) && WordStore::is_full(state, content_.config))
        return;
    // A text fixed in the write goes before the given value.
    buffer("teach", {{"key", key},
                     {"slot", slot},
                     {"text", write.contains("text") ? localized(write["text"]) : value},
                     {"lang", lang},
                     {"source_topic", topic_id},
                     {"at", session_.clock.now_unix()}});
}

void Runner::buffer_word(const Json& write, const std::string& value) {
    if (WordStore::is_full(view_state(), content_.config))
        return;
    const std::int64_t now = session_.clock.now_unix();
    // The count of buffered ops keeps two words of the same second apart: at 1000 with 2 ops
    // waiting the id is "w1000_2", and a word right after it gets "w1000_3".
    last_word_ = format("w%lld_%zu", static_cast<long long>(now), ops_.size());
    buffer("word", {{"id", last_word_},
                    {"text", value},
                    {"by", "user"},
                    {"kind", write["kind"].to_text("other")},
                    {"context", write["context"].to_text()},
                    {"at", now},
                    {"lang", lang},
                    {"source_topic", topic_id}});
}

// The id comes from the write, so coining the same word again replaces its entry and starts its
// uses at 0. The "c_" keeps it apart from the "w" ids of buffer_word.
void Runner::buffer_coin(const Json& write) {
    last_word_ = "c_" + write["id"].to_text();
    buffer("word", {{"id", last_word_},
                    {"text", localized(write["text"])},
                    {"by", "crow"},
                    {"kind", write["kind"].to_text("thing")},
                    {"context", write["context"].to_text()},
                    {"meaning", localized(write["meaning"])},
                    {"at", session_.clock.now_unix()},
                    {"lang", lang},
                    {"source_topic", topic_id}});
}

}  // namespace dialogue
