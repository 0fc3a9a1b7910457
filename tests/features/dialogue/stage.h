/*
 * Gives the dialogue tests their ground: a JSON reader, a director that talks to a given page, and
 * a Stage that joins content, session and runner. The constructor fills the content and connects
 * to the signals of the runner, so steps, results and storage problems collect in lists while a
 * test drives the talk. A test adds its topics first, then starts one and reads the lists or the
 * saved sections.
 */
#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include <gtest/gtest.h>

#include "features/dialogue/dialogue_content.h"
#include "features/dialogue/dialogue_director.h"
#include "features/dialogue/dialogue_runner.h"
#include "features/dialogue/trial_session.h"

// A parse error fails the test without stopping it, and the value is returned all the same.
inline Json read(std::string_view text) {
    Json::Parsed parsed = Json::parse(text);
    EXPECT_TRUE(parsed.ok) << parsed.error << "\n" << text;
    return parsed.value;
}

// Speaks to a page of the test's own, and nobody asks it to.
template <typename Director>
std::unique_ptr<Director> make_director(dialogue::SpeechView& page) {
    // The director keeps a reference to the page, so the page must outlive it.
    auto made = std::make_unique<Director>(
        [&page](DialogueDirector&) -> dialogue::SpeechView& { return page; });
    made->auto_arrive = false;
    made->content_root = "no such folder";
    return made;
}

// A small world to talk in: content made on the spot, a profile in memory, and what was heard.
struct Stage {
    // The order of these three matters: the runner is built from the content and the session, so
    // both have to exist before it and go after it.
    dialogue::Content content{""};
    dialogue::TrialSession session;
    dialogue::Runner runner{content, session};
    std::vector<std::string> heard;  // lines as they are, the rest as "? a b" or "wait petted"
    std::vector<dialogue::Result> results;
    std::vector<std::string> problems;

    explicit Stage(std::string_view config = R"({
        "languages": ["zh"], "max_user_words": 8,
        "events": ["met", "petted", "learned"], "requests": ["tea_time", "hide"],
        "teach_keys": ["greeting", "favorites"], "favorite_topics": ["food"],
        "input_fields": ["crow_name", "greeting", "favorite", "word"],
        "word_kinds": ["thing"], "object_default_names": {"lamp": {"zh": "台灯"}}
    })") {
        // The registry is derived from config and actions, so both must be set before it. A test
        // that changes the config later does not change the registry.
        content.config = read(config);
        content.actions = read(R"({"nod": {"clip": "talk_nod"}, "wave": {"clip": null}})");
        content.registry = dialogue::Validator::registry_from(content.config, content.actions);
        // The handlers hold `this`, so a Stage must stay where it was made.
        runner.presented.connect([this](const dialogue::Step& step) { hear(step); });
        runner.finished.connect([this](const dialogue::Result& r) { results.push_back(r); });
        runner.storage_problem.connect([this](const std::string& p) { problems.push_back(p); });
    }

    // Adds a topic that passes every check, with these nodes and whatever else it needs.
    void topic(const std::string& id, const std::string& nodes, const std::string& more = "") {
        // `nodes` is the inside of the array, without brackets. `more` is pasted before "nodes"
        // and has to end with a comma, as in R"("seen_on_first_line": true, )".
        const dialogue::Report report = content.add_topic(
            id, read(R"({"id": ")" + id + R"(", "version": 1, "type": "daily", "moment": "chat",
                "weight": "minor", "intent": "a test", "repeat": {"ritual": true}, )" +
                     more + R"("nodes": [)" + nodes + "]}"));
        EXPECT_TRUE(report.errors.empty()) << report.errors.front();
    }

    void hear(const dialogue::Step& step) {
        using enum dialogue::Step::Kind;
        // Used for choices: "?" and the texts of the options on offer, as in "? 小豆，在吗？ ……".
        std::string all = "?";
        for (const auto& option : step.options)
            all += " " + option.text;
        heard.push_back(step.kind == SAY     ? step.text
                        : step.kind == INPUT ? "write " + step.field
                        : step.kind == WAIT  ? "wait " + step.event
                                             : all);
    }

    [[nodiscard]] Json saved(std::string_view section) const { return session.section(section); }
    void put(std::string_view section, std::string_view text) {
        EXPECT_TRUE(session.put(section, read(text))) << session.last_error;
    }

    // Hands over what was heard and leaves the list empty, so the next call returns only what came
    // after.
    std::vector<std::string> take() { return std::exchange(heard, {}); }
};
