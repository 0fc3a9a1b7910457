/*
 * Checks how dialogue content is read from a folder and how it is rewired once loaded. One test
 * writes real files, good and faulty, and compares what was loaded with the reports. The next
 * three build a topic in memory, run a single fix over it and inspect the changed nodes, and the
 * last resolves actions to clips. The fixes edit the JSON in place, so the tests look at the same
 * object they passed in.
 */
#include "features/dialogue/dialogue_content.h"

#include "features/dialogue/dialogue_fixes.h"
#include "features/dialogue/stage.h"
#include "features/dialogue/topic_record.h"
#include "platform/device/files.h"
#include "platform/device/folders.h"

using dialogue::next_of;
using dialogue::node_of;

namespace {

// Gives a map with a single topic that holds nothing but nodes. The fixes are called on it
// directly, so the fields a topic file would need are left out.
Json topics(const char* id, const char* nodes) {
    Json topic = Json::object({{"nodes", read(nodes)}});
    return Json::object({{id, topic}});
}

}  // namespace

TEST(DialogueContent, AFaultyFileIsLeftOutAndTheRestPlays) {
    const std::string root = user_path("dialogue");
    // A failed ASSERT returns from this lambda only. The test itself carries on and would then
    // fail again at the comparisons below.
    const auto write = [&](const char* name, std::string_view text) {
        ASSERT_TRUE(Files().replace(join_path(root, name), text));
    };
    // The smallest topic expected to load without errors. The id is a parameter so that c.json can
    // be given one that differs from its file name.
    const auto topic = [](std::string id) {
        return R"({"id": ")" + id + R"(", "version": 1, "type": "daily", "moment": "chat",
            "weight": "minor", "intent": "x", "repeat": "once", "nodes": [
            {"id": "a", "type": "say", "text": {"zh": "汪。"}}, {"id": "end", "type": "end"}]})";
    };
    write("config.json", R"({"languages": ["zh"], "ui_text": {"hint": {"en": "tap"}}})");
    // The files are written out of order on purpose: the loaded topics must come back sorted as a,
    // a_1, b.
    write("topics/b.json", topic("b"));
    write("topics/a_1.json", topic("a_1"));
    write("topics/a.json", topic("a"));
    write("topics/c.json", topic("other"));
    write("topics/d.json", "{");
    write("topics/notes.txt", "not ours");
    write("barks/hi.json", R"({"id": "hi", "moment": "arrive", "lines": []})");

    dialogue::Content content(root);
    content.load_all();
    std::string order;
    for (const auto& [id, loaded] : content.topics.entries())
        order += id + " ";
    EXPECT_EQ(order, "a a_1 b ");
    // Reports are keyed by folder and name without the extension, except for config.json.
    // Comparing the whole error list also proves that one fault does not drag further messages
    // along.
    const std::pair<const char*, const char*> REPORTS[] = {
        {"config.json", "ui_text.hint: missing zh text"},
        {"topics/c", "id 'other' does not match file name 'c'"},
        {"topics/d", "invalid JSON"},
        {"barks/hi", "lines must be a non-empty array"}};
    for (const auto& [file, error] : REPORTS)
        EXPECT_EQ(content.reports[file].errors, std::vector<std::string>({error}));
}

TEST(DialogueContent, AnOpeningEndsBeforeItsTeaserWhileMainScenesWait) {
    // Both ways into "idea", the option of "ask" and the next of "hi", have to be redirected, or
    // one of them would still run into the teaser.
    const char* NODES = R"([
        {"id": "ask", "type": "choice", "options": [{"id": "a", "next": "idea"}]},
        {"id": "hi", "type": "say", "text": {"zh": "到了。"}, "next": "idea"},
        {"id": "idea", "type": "say", "text": {"zh": "鸦想到一件事。"}, "next": "later"},
        {"id": "later", "type": "say", "text": {"zh": "还没想完。"}, "next": "end"},
        {"id": "end", "type": "end"}])";
    // Without hook_after_min the inserted branch falls through to the teaser at "idea". With it
    // set, both the case and the else lead to "end", so the teaser is not reached from here.
    for (const auto& [config, otherwise] :
         {std::pair(R"({"first_low": {"scene": "s"}})", "idea"),
          std::pair(R"({"first_low": {"scene": "s"}, "hook_after_min": 10})", "end")}) {
        Json all = topics("s_daily_a", NODES);
        dialogue::skip_teasers(all, read(config));
        const Json& topic = all["s_daily_a"];
        EXPECT_EQ(node_of(topic, "hi")["next"].to_text(), "low_first_skip");
        EXPECT_EQ(node_of(topic, "ask")["options"][0]["next"].to_text(), "low_first_skip");
        EXPECT_EQ(node_of(topic, "low_first_skip")["else"].to_text(), otherwise);
        EXPECT_EQ(node_of(topic, "low_first_skip")["cases"][0]["next"].to_text(), "end");
        // A second pass must find its own work and leave it: five nodes plus one inserted branch
        // stay six.
        dialogue::skip_teasers(all, read(config));
        EXPECT_EQ(all["s_daily_a"]["nodes"].size(), 6u) << "once is enough";
    }
}

TEST(DialogueContent, LinesGetTheirGesturesFromTheTable) {
    Json all = topics("t", R"([{"id": "a", "type": "say", "text": {"zh": "汪。"}}])");
    // Gestures are looked up by node id and also by the line's text, which is where "blush" comes
    // from. The string under "_" and the topic "gone", which does not exist, must be passed over.
    // From the list, go:tin becomes the cue and nod, a known action, the action; "blink" and
    // "whatever" leave no trace, as the exact comparison shows.
    dialogue::apply_line_actions(all, read(R"({"nod": {}})"),
                                 read(R"({"_": "notes", "gone": {"a": "nod"},
                 "t": {"a": ["go:tin", "blink", "nod", "whatever"], "汪。": "blush"}})"));
    EXPECT_EQ(all["t"]["nodes"][0], read(R"({"id": "a", "type": "say", "text": {"zh": "汪。"},
        "cue": "go:tin", "action": "nod", "also": ["blush"]})"));
}

TEST(DialogueContent, BreathingIsTaughtBeforeTheLineThatNeedsIt) {
    Json all = topics("t", R"([
        {"id": "how", "type": "branch", "cases": [{"when": {"mood_today": "low"}, "next": "heavy"}],
         "else": "bye"},
        {"id": "heavy", "type": "say", "text": {"zh": "踩住了。"}, "next": "end"},
        {"id": "bye", "type": "say", "text": {"zh": "汪。"}},
        {"id": "end", "type": "end"}])");
    // teach_breathe names the line by its text. The fix finds the node with that text, "heavy",
    // and puts a new case ahead of the one that leads there. It repeats the old condition and adds
    // that breathing is neither learned nor offered today.
    dialogue::teach_breathing_first(
        all, read(R"({"first_low": {"scene": "breathe"}, "teach_breathe": {"t": "踩住了。"}})"));
    const Json& topic = all["t"];
    EXPECT_EQ(topic["nodes"][0]["cases"][0], read(R"({"when": {"all": [{"mood_today": "low"},
        {"not": {"event": "breath_learned"}}, {"not": {"today": "breathe_offered"}}]},
        "next": "teach_breathe_end"})"));
    EXPECT_EQ(node_of(topic, "teach_breathe_end")["next_topic"].to_text(), "breathe");
    // "bye" has no next and so runs on to the node after it. Were the new node placed directly
    // behind it, this line would lead into the lesson.
    EXPECT_EQ(next_of(topic, node_of(topic, "bye")), "end")
        << "other lines must not run into the lesson";
}

TEST(DialogueContent, AnActionWithoutAClipFallsBack) {
    dialogue::Content content("");
    // "wave" has no clip and borrows the one of "nod". "odd" points to a fallback that does not
    // exist, so it ends at idle just like an unknown id. The missing flag is set in all three
    // cases, even though a playable clip is returned.
    content.actions = read(R"({"idle": {"clip": "idle_breath"}, "nod": {"clip": "talk_nod"},
        "wave": {"clip": null, "fallback": "nod"}, "odd": {"clip": null, "fallback": "gone"}})");
    const struct {
        const char *id, *clip, *action;
        bool missing;
    } CASES[] = {{"nod", "talk_nod", "nod", false},
                 {"wave", "talk_nod", "nod", true},
                 {"odd", "idle_breath", "idle", true},
                 {"unknown", "idle_breath", "idle", true}};
    for (const auto& [id, clip, action, missing] : CASES) {
        const auto found = content.action_clip(id);
        EXPECT_EQ(found.clip, clip) << id;
        EXPECT_EQ(found.action, action) << id;
        EXPECT_EQ(found.missing, missing) << id;
    }
}
