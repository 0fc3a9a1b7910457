#pragma once

#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "features/dialogue/dialogue_validator.h"

namespace dialogue {

// All that the crow says, read once from the content folder: topics, pools of short lines, and
// their configuration. A file with a fault is left out and the rest still plays.
class Content {
public:
    explicit Content(std::string root = default_root());
    static std::string default_root();

    void load_all();
    // Reads the app's own beside everything else, for the next `loaded`.
    static void read_ahead();
    [[nodiscard]] static std::unique_ptr<Content> loaded(const std::string& root);

    // Checks the topic and takes it in, in place of one with the same id; a faulty one removes it.
    Report add_topic(const std::string& file_id, Json topic);

    [[nodiscard]] bool is_available(std::string_view topic_id) const {
        return topics.contains(topic_id);
    }
    [[nodiscard]] const Json& node(std::string_view topic_id, std::string_view node_id) const;

    [[nodiscard]] std::vector<std::string> languages() const;
    [[nodiscard]] std::vector<std::string> fallback_chain() const;

    struct Clip {
        std::string clip;      // empty: the animator plays `action` by itself
        std::string action;    // what is played in the end
        bool missing = false;  // the action has no picture of its own yet
    };
    [[nodiscard]] Clip action_clip(const std::string& action_id) const;
    // The actions that the crow's animator plays by id, without a clip name.
    [[nodiscard]] const Json& runtime_actions() const;

    // Read by the other dialogue modules. Topics and pools are records by id, in the order of
    // their ids; topics added later follow.
    std::string root;
    Json config = Json::object();
    Json actions = Json::object();
    Json grave_words = Json::object();
    Registry registry;
    Json topics = Json::object();
    Json pools = Json::object();
    // Of files with a fault, by "config.json", "topics/ID" or "barks/ID".
    std::map<std::string, Report> reports;

private:
    [[nodiscard]] std::vector<std::string> ids_in(const std::string& folder) const;
    [[nodiscard]] Json read(const std::string& file) const;  // null: missing, or no JSON
    void check_config();
    void report(const std::string& file, Report found);
    void load_topics();
    void load_pools();
    void fold_talks();
    void log_errors() const;

    mutable Json runtime_actions_;  // null until first asked for
};

}  // namespace dialogue
