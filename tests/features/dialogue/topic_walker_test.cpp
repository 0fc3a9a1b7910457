/*
 * Gives the walker one topic with a flaw at nearly each turn and checks that it reports them all,
 * and names the line no path can reach.
 */
#include "features/dialogue/topic_walker.h"

#include "features/dialogue/stage.h"

TEST(TopicWalker, FindsWhereAPlayerWouldBeStuck) {
    Stage stage;
    // The first text has 34 characters. The case that leads to never wants met to be both true and
    // false, so it cannot be taken. The wait has no timeout.
    stage.topic("t", R"(
        {"id": "long", "type": "say", "text": {"zh": "一二三四五六七八九十一二三四五六七八九十一二三四五六七八九十一二三四"}},
        {"id": "ask", "type": "choice", "options": [
            {"id": "on", "text": {"zh": "等。"}, "next": "gate"},
            {"id": "off", "text": {"zh": "走。"}, "next": "bye"}]},
        {"id": "gate", "type": "branch", "cases": [
            {"when": {"all": [{"event": "met"}, {"not": {"event": "met"}}]}, "next": "never"}],
         "else": "wait"},
        {"id": "never", "type": "say", "text": {"zh": "汪。"}},
        {"id": "wait", "type": "wait", "event": "met"},
        {"id": "bye", "type": "say", "text": {"zh": "{word_last}"}},
        {"id": "end", "type": "end", "next_topic": "gone"})");
    dialogue::TopicWalker walker(stage.content);
    walker.walk_everywhere("t", 16);
    // A set, so a problem met on several paths is listed once. The missing topic is reported at
    // bye, the last line before the end node.
    EXPECT_EQ(walker.problems,
              std::set<std::string>({
                  "t/bye: an empty text",
                  "t/bye: leads to the missing topic gone",
                  "t/long: too long for the bubble: "
                  "一二三四五六七八九十一二三四五六七八九十一二三四五六七八九十一二三四",
                  "t/wait: has no way out when met never comes",
                  "t/wait: waits for ever: met has happened already",
              }));
    EXPECT_EQ(walker.unheard(), std::vector<std::string>({"t/never"}));
}
