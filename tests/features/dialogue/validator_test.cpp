/*
 * Feeds small JSON topics and line pools to Validator and compares its report with the expected
 * text. For topics, say() and END supply the nodes as text, and check() sets them into a topic
 * that is otherwise in order, applies the changes of one case and validates the result against the
 * registry of a fresh Stage. For pools, the last test builds the JSON itself. Faults are compared
 * by the first error alone, so a case with two faults depends on the order in which the validator
 * reports them; warnings are compared as a complete list.
 */
#include "features/dialogue/dialogue_validator.h"

#include "features/dialogue/stage.h"

using dialogue::Report;
using dialogue::Validator;

namespace {

// Has no comma after it, unlike the text that say() returns, so it has to come last in the list of
// nodes.
const char* END = R"({"id": "end", "type": "end"})";

// A sound topic with some keys replaced; {"intent": null} takes one out.
Report check(const std::string& nodes, const std::string& changes = "{}") {
    // Each call gets a stage of its own, so no case sees what another has left behind.
    Stage stage;
    // With say("a") + END and no changes this topic passes, as the first case below proves. An
    // error in another case therefore comes from what that case alters.
    Json topic = read(R"({"id": "t", "version": 1, "type": "daily", "moment": "chat",
                          "weight": "minor", "intent": "a test", "repeat": "once"})");
    topic.set("nodes", read("[" + nodes + "]"));
    const Json changed = read(changes);
    // A null is first set and then erased, so the validator meets a key that is absent and not a
    // key that holds null. The loop runs over the changes, which leaves the topic free to lose
    // keys meanwhile.
    for (const auto& [key, value] : changed.entries()) {
        topic.set(key, value);
        if (value.is_null())
            topic.erase(key);
    }
    return Validator::validate_topic(topic, "t", stage.content.registry);
}

// The extra text goes in behind "text" and has to bring its own leading comma. Two cases below
// pass a second "text" this way and count on the reader to keep the later of the two.
std::string say(const std::string& id, const std::string& more = "") {
    return R"({"id": ")" + id + R"(", "type": "say", "text": {"zh": "汪。"})" + more + "}, ";
}

}  // namespace

// An empty error means that the topic must pass. A node without "next" leads on to the one written
// after it, so a, b, c and d make a path of 4 lines, one more than the 3 that "arrive" allows; the
// same nodes pass once "manual" is set. With "next": "end" on a, nothing leads to b any longer,
// which gives the unreachable node.
TEST(DialogueValidator, NamesTheFaultsOfATopic) {
    const struct {
        std::string nodes;
        const char* changes;
        const char* error;
    } CASES[] = {
        {say("a") + END, "{}", ""},
        {say("a") + END, R"({"id": "u"})", "id 'u' does not match file name 't'"},
        {say("a") + END, R"({"intent": null})", "intent is required"},
        {say("a") + END, R"({"moment": "touch"})",
         "moment 'touch' not allowed for topics (touch/object use barks)"},
        {say("a") + END, R"({"repeat": {"daily": 1}})",
         "repeat must be \"once\", {daily_once}, {cooldown_h} or {ritual, min_gap_min}"},
        {say("a") + END, R"({"when": {"event": "gone"}})", "topic.when: unregistered event 'gone'"},
        {say("a") + END, R"({"start": "b"})", "start 'b' missing"},
        {say("a") + END, R"({"resume_entry": "a"})", "resume_entry without any checkpoint"},
        {say("a") + say("b") + say("c") + say("d") + END, R"({"moment": "arrive"})",
         "arrive allows at most 3 lines on a path; found 4"},
        {say("a") + say("b") + say("c") + say("d") + END, R"({"moment": "arrive", "manual": true})",
         ""},
        {say("a", R"(, "next": "b")") + END, "{}", "a: next -> missing node 'b'"},
        {say("a", R"(, "next": "a")") + END, "{}", "a: no path from here reaches an end"},
        {say("a", R"(, "next": "end")") + say("b") + END, "{}", "b: unreachable node"},
        {say("a", R"(, "action": "fly")") + END, "{}", "a: unknown action 'fly'"},
        {say("a", R"(, "style": "huge")") + END, "{}", "a: style may only be \"big\" or \"small\""},
        {say("a", R"(, "writes": [{"op": "wallet"}])") + END, "{}",
         "a: write op 'wallet' is not on the whitelist"},
        {say("a", R"(, "writes": [{"op": "teach", "key": "greeting"}])") + END, "{}",
         "a: teach key must match its input field ()"},
        {say("a", R"(, "text": {"zh": "{crow_name}"})") + END, "{}",
         "a.fallback_text: text must be an object keyed by language"},
        {say("a", R"(, "text": {"zh": "{object_name}该关了"})") + END, "{}",
         "a: {object_name} needs a slot, e.g. {object_name:lamp}"},
        {std::string(R"({"id": "b", "type": "branch", "random": true,
                         "cases": [{"next": "end"}]}, )") +
             END,
         "{}", "b: random branch needs at least 2 cases"},
        {std::string(R"({"id": "b", "type": "branch", "cases": [{"next": "end"}],
                         "else": "end"}, )") +
             END,
         "{}", "b: each case needs when"},
        {std::string(R"({"id": "w", "type": "wait", "event": "petted", "timeout_s": 3}, )") + END,
         "{}", "w: no 'on_timeout' target (dead end)"},
        {std::string(R"({"id": "c", "type": "choice",
                         "options": [{"id": "a", "text": {"zh": "在。"}}]}, )") +
             END,
         "{}", "c: choice needs 2-4 options (UI guide 4.3; the double-tap menu has four)"},
        {std::string(R"({"id": "c", "type": "choice", "single": true,
                         "options": [{"id": "a", "text": {"zh": "在。"}}]}, )") +
             END,
         "{}", ""},
    };
    for (const auto& [nodes, changes, error] : CASES) {
        const Report report = check(nodes, changes);
        // The choice between "" and the first error yields a std::string, so the texts are
        // compared and not the pointers. Nodes and changes are printed because the cases have no
        // names.
        EXPECT_EQ(report.errors.empty() ? "" : report.errors.front(), error) << nodes << changes;
    }
}

TEST(DialogueValidator, OnlyWarnsOfWhatStillPlays) {
    const Report report = check(say("a", R"(, "cue": "c", "sound": "s", "action": "wave")") + END);
    EXPECT_TRUE(report.errors.empty());
    // The node names cue, sound and action in that order, but the warnings come as action, cue,
    // sound. A further warning about such a node, or another order, breaks this comparison.
    EXPECT_EQ(report.warnings,
              std::vector<std::string>({"a: action 'wave' has no clip yet (plays idle)",
                                        "a: cue 'c' not registered in config",
                                        "a: sound 's' not registered in config.sounds "
                                        "(stays silent)"}));
}

TEST(DialogueValidator, APoolAlwaysHasSomethingToSay) {
    // These lines are complete JSON lists with their own brackets, whereas check() puts the
    // brackets around its nodes. The second case has a line, but only one that depends on an
    // event, and so the pool could fall silent.
    const std::pair<const char*, const char*> CASES[] = {
        {R"([{"id": "a", "text": {"zh": "在。"}}])", ""},
        {R"([{"id": "a", "text": {"zh": "在。"}, "when": {"event": "met"}}])",
         "pool needs at least one unconditional line"},
        {R"([{"id": "a", "text": {"zh": "在。"}}, {"id": "a", "text": {"zh": "汪。"}}])",
         "bark line ids must be unique strings"},
        {R"([{"id": "a", "text": {"zh": "在。"}, "writes": [{"op": "mood", "value": "low"}]}])",
         "p.a: bark writes may only unhook, tell or today"},
    };
    for (const auto& [lines, error] : CASES) {
        Stage stage;
        Json pool = read(R"({"id": "p", "moment": "touch"})");
        pool.set("lines", read(lines));
        const Report report = Validator::validate_pool(pool, "p", stage.content.registry);
        EXPECT_EQ(report.errors.empty() ? "" : report.errors.front(), error) << lines;
    }
}
