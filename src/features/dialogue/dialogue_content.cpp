/*
 * Loads the dialogue content from a folder of JSON files, checks topics and pools against a
 * registry, and keeps those without errors; findings go into `reports`. load_all sets the order:
 * configuration and actions first, since the registry is made from them, then topics and pools,
 * then the passes that rewrite topics, with folding and logging last. read_ahead can start this
 * work on another thread, and loaded collects the result or reads on the spot.
 */
#include "features/dialogue/dialogue_content.h"

#include <algorithm>
#include <future>

#include "features/dialogue/dialogue_fixes.h"
#include "features/dialogue/topic_record.h"
#include "platform/base/json_values.h"
#include "platform/base/log.h"
#include "platform/base/text.h"
#include "platform/device/files.h"
#include "platform/device/folders.h"

namespace dialogue {

namespace {

constexpr std::string_view EXTENSION = ".json";

Json read_json(const std::string& path) {
    std::string text;
    return Files().read(path, text) ? Json::parse(text).value : Json();
}

std::unique_ptr<Content> load(const std::string& root) {
    auto content = std::make_unique<Content>(root);
    content->load_all();
    return content;
}

std::future<std::unique_ptr<Content>>& reading() {
    static std::future<std::unique_ptr<Content>> content;
    return content;
}

}  // namespace

// While a result waits to be collected, a further call starts nothing. Once loaded has taken it,
// the future is no longer valid and a call reads everything anew.
void Content::read_ahead() {
    if (!reading().valid())
        reading() = std::async(std::launch::async, load, default_root());
}

// get() waits if the thread is still reading and gives its result away once, so the next call
// loads for itself. Another root leaves a pending result in place.
std::unique_ptr<Content> Content::loaded(const std::string& root) {
    return reading().valid() && root == default_root() ? reading().get() : load(root);
}

Content::Content(std::string content_root) : root(std::move(content_root)) {}

std::string Content::default_root() {
    return data_path("content/dialogue");
}

void Content::load_all() {
    topics = Json::object();
    pools = Json::object();
    reports.clear();

    config = read("config.json");
    if (!config.is_object())
        config = Json::object();
    actions = Json::object();
    const Json table = read("actions.json");
    for (const auto& [id, action] : table.entries()) {
        if (!id.starts_with("_"))
            actions.set(id, action);
    }
    grave_words = read("grave_words.json");
    registry = Validator::registry_from(config, actions);
    // Has to come before load_topics, which validates against this registry.
    for (const auto& [id, move] : runtime_actions().entries())
        registry.own_moves.insert(id);
    check_config();
    load_topics();
    load_pools();

    // These passes work on topics that have passed validation, and fold_talks follows them because
    // it writes out each topic as they left it. A topic given to add_topic later goes through none
    // of them.
    skip_teasers(topics, config);
    apply_line_actions(topics, actions, read("line_actions.json"));
    teach_breathing_first(topics, config);
    fold_talks();
    log_errors();
}

void Content::check_config() {
    if (config.empty())
        report("config.json", {{"config.json missing or invalid"}, {}});
    if (grave_words["grave"].empty())
        report("grave_words.json", {{"grave_words.json missing or invalid"}, {}});
    Report texts;
    for (const auto& [key, text] : config["ui_text"].entries())
        Validator::check_text(text, "ui_text." + key, texts, languages());
    if (!texts.errors.empty())
        report("config.json", std::move(texts));
}

// An empty report removes the earlier one, so a topic replaced by a sound version no longer counts
// as faulty. Warnings alone are kept, too, without keeping the topic out.
void Content::report(const std::string& file, Report found) {
    if (found.errors.empty() && found.warnings.empty())
        reports.erase(file);
    else
        reports[file] = std::move(found);
}

void Content::load_topics() {
    for (const std::string& id : ids_in("topics")) {
        Json topic = read("topics/" + id + ".json");
        if (topic.is_null())
            report("topics/" + id, {{"invalid JSON"}, {}});
        else
            add_topic(id, std::move(topic));
    }
    // Talks made from the configuration pass the same check as files. They come after them, so one
    // with the same id takes the file's place.
    for (const auto& [id, lines] : config["activity_stopped_lines"].entries()) {
        if (!id.starts_with("_"))
            add_topic(after_stopped(id), stopped_talk(id, lines));
    }
}

Report Content::add_topic(const std::string& file_id, Json topic) {
    Report found = Validator::validate_topic(topic, file_id, registry);
    if (found.errors.empty())
        topics.set(file_id, std::move(topic));
    else
        topics.erase(file_id);
    report("topics/" + file_id, found);
    return found;
}

void Content::load_pools() {
    for (const std::string& id : ids_in("barks")) {
        Json pool = read("barks/" + id + ".json");
        Report found = pool.is_null() ? Report{{"invalid JSON"}, {}}
                                      : Validator::validate_pool(pool, id, registry);
        if (found.errors.empty())
            pools.set(id, std::move(pool));
        report("barks/" + id, std::move(found));
    }
}

// Of 900 talks a visit hears a few. They are written down and read again one by one, so that what
// stays of each lies close together.
void Content::fold_talks() {
    std::vector<std::pair<std::string, std::string>> written;
    for (const auto& [id, topic] : topics.entries())
        written.emplace_back(id, topic.dump());
    topics = Json::object();
    for (const auto& [id, text] : written) {
        Json topic = Json::parse(text).value;
        topic.edit("nodes").fold();
        topics.set(id, std::move(topic));
    }
}

void Content::log_errors() const {
    for (const auto& [file, report] : reports) {
        for (const std::string& error : report.errors)
            log_warning(format("Dialogue content disabled %s: %s", file.c_str(), error.c_str()));
    }
}

std::vector<std::string> Content::ids_in(const std::string& folder) const {
    std::vector<std::string> ids;
    for (std::string name : Files().list(join_path(root, folder))) {
        if (!name.ends_with(EXTENSION))
            continue;
        name.resize(name.size() - EXTENSION.size());
        ids.push_back(std::move(name));
    }
    // Makes the order of topics and pools independent of the order in which the folder is listed.
    std::ranges::sort(ids);
    return ids;
}

Json Content::read(const std::string& file) const {
    return read_json(join_path(root, file));
}

const Json& Content::node(std::string_view topic_id, std::string_view node_id) const {
    return node_of(topics[topic_id], node_id);
}

std::vector<std::string> Content::languages() const {
    return to_texts(config["languages"], {"zh", "en"});
}

std::vector<std::string> Content::fallback_chain() const {
    return to_texts(config["fallback_languages"], {"en", "zh"});
}

// An action's own clip wins. A `clip` written as null, with no `fallback`, leaves an id that the
// animator knows to the animator. Otherwise one fallback is tried, then "idle": if "wave" has no
// clip and names "nod", whose clip is "nod_a", the result is "nod_a", "nod" and missing. A
// fallback of the fallback is not followed.
Content::Clip Content::action_clip(const std::string& action_id) const {
    const Json& entry = actions[action_id];
    if (!entry["clip"].is_null())
        return {entry["clip"].to_text(), action_id, false};
    if (entry.contains("clip") && !entry.contains("fallback") &&
        runtime_actions().contains(action_id))
        return {"", action_id, false};
    std::string fallback = entry["fallback"].to_text("idle");
    if (actions[fallback]["clip"].is_null())
        fallback = "idle";
    const Json& clip = actions[fallback]["clip"];
    return {clip.to_text(actions[fallback].contains("clip") ? "" : "idle_breath"), fallback, true};
}

// Read on first use and kept. A file that can't be read leaves an empty object instead of null, so
// it is not tried again at each call; load_all does not reset it either.
const Json& Content::runtime_actions() const {
    if (runtime_actions_.is_null()) {
        const Json manifest = read_json(data_path("assets/generated/crow_actions.json"));
        runtime_actions_ = manifest["dialogue_actions"];
        if (!runtime_actions_.is_object())
            runtime_actions_ = Json::object();
    }
    return runtime_actions_;
}

}  // namespace dialogue
