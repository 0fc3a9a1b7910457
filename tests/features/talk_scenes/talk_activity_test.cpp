/*
 * Checks how a talk that waits for a breathing exercise goes on after each way the exercise can
 * end. A cue starts the activity, which holds the talk and hands the test a callback; calling that
 * with an outcome releases the talk. Done or refused leads to the next line, stopped leads to a
 * short talk of its own, and untouched ends it silently. Room puts all this together with a page
 * in place of the bubble.
 */
#include "features/talk_scenes/talk_activity.h"

#include "features/dialogue/dialogue_director.h"
#include "features/dialogue/dialogue_fixes.h"
#include "features/dialogue/page.h"
#include "features/dialogue/stage.h"
#include "platform/tree/scene_tree.h"

namespace {

using Outcome = TalkActivity::Outcome;

// Only the inside of a node list; the constructor puts the topic around it. The cue starts the
// activity and activity_over ends the wait.
const char* BREATH = R"(
    {"id": "w", "type": "wait", "event": "activity_over", "cue": "act:breathe_box"},
    {"id": "after", "type": "say", "text": {"zh": "鸦数到了四"}}, {"id": "end", "type": "end"})";

// The order of the members matters, since C++ initialises them as declared: the page must exist
// before the director that writes to it, and the director before the activity made under it.
struct Room {
    SceneTree tree;
    dialogue::TrialSession& session = tree.root().make<dialogue::TrialSession>("GameSession");
    Page page;
    DialogueDirector& director;
    TalkActivity& activity;
    TalkActivity::Over over;
    std::string rhythm;
    bool held = false;

    Room()
        : director(tree.root().add(make_director<DialogueDirector>(page))),
          activity(director.make<TalkActivity>("TalkActivity", director)) {
        dialogue::Content& content = *director.content;
        content.config = Stage().content.config;
        // What is written when the topic "breath" is stopped early: the event "met", which the
        // test for stopping looks for in the session.
        content.config.set("activity_stopped_writes",
                           read(R"({"breath": [{"op": "event", "id": "met"}]})"));
        content.registry = dialogue::Validator::registry_from(content.config, {});
        // The names used by the test topics are made known before the topics are added, as
        // add_topic reports errors and none are expected.
        content.registry.cues.insert("act:breathe_box");
        content.registry.events.insert("activity_over");
        content.registry.look_targets.insert("player");
        add_topic("breath", read(std::string(R"({"id": "breath", "version": 1, "type": "daily",
            "moment": "chat", "weight": "minor", "intent": "a test", "repeat": {"ritual": true},
            "manual": true, "nodes": [)") +
                                 BREATH + "]}"));
        // Kept under the id "after_stopped_breath", which is where the activity looks after an
        // early stop. Its three lines are shown one by one.
        add_topic(dialogue::after_stopped("breath"),
                  dialogue::stopped_talk("breath", read(R"(["停了", "也行", "鸦还在数"])")));
        activity.hold_talk = [this](bool on) { held = on; };
    }
    void add_topic(const std::string& id, const Json& topic) {
        const dialogue::Report report = director.content->add_topic(id, topic);
        // The message is built only when the check fails, so front() is not called on an empty
        // list.
        EXPECT_TRUE(report.errors.empty()) << report.errors.front();
    }
    void begin() {
        // Keeps the callback instead of calling it, so the exercise lasts until the test calls
        // end.
        activity.breathe = [this](const std::string& kind, const TalkActivity::Over& tell) {
            rhythm = kind;
            over = tell;
        };
        EXPECT_TRUE(director.start_topic("breath"));
        tree.frame(0.1);
        EXPECT_TRUE(held && !page.is_showing());
    }
    // Needs a begin before it, which fills in the callback. One frame later the hold must be gone,
    // whatever the outcome.
    void end(Outcome outcome) {
        over(outcome);
        tree.frame(0.1);
        EXPECT_FALSE(held);
    }
};

}  // namespace

TEST(TalkActivity, TheTalkGoesOnWhenItIsDone) {
    Room room;
    room.begin();
    EXPECT_EQ(room.rhythm, "box");
    room.end(Outcome::DONE);
    EXPECT_EQ(room.page.shown, "鸦数到了四");
}

TEST(TalkActivity, WhatCannotBeginKeepsNobodyWaiting) {
    Room room;
    // Started without begin, so breathe is not set. The activity must then let the talk go on by
    // itself.
    EXPECT_TRUE(room.director.start_topic("breath"));
    room.tree.frame(0.1);
    EXPECT_EQ(room.page.shown, "鸦数到了四") << "there is no breathing screen";
    // Closes the talk so that begin can start the same topic afresh.
    room.director.close();

    room.begin();
    room.end(Outcome::REFUSED);
    EXPECT_EQ(room.page.shown, "鸦数到了四") << "it did not open";
}

TEST(TalkActivity, StoppingEarlyEndsTheTalkWithAWord) {
    Room room;
    room.begin();
    room.end(Outcome::STOPPED);
    EXPECT_TRUE(room.session.section("events").contains("met")) << "what the topic writes then";
    EXPECT_EQ(room.director.current_topic(), "after_stopped_breath");
    for (const char* line : {"停了", "也行", "鸦还在数"}) {
        EXPECT_EQ(room.page.shown, line);
        room.page.continue_requested.emit();
    }
    EXPECT_FALSE(room.director.is_busy());

    room.begin();
    // Neither the line after the exercise nor the talk about stopping follows here.
    room.end(Outcome::UNTOUCHED);
    EXPECT_FALSE(room.director.is_busy()) << "nothing to talk about";
}

TEST(TalkActivity, AnotherTalkIsLeftAlone) {
    Room room;
    room.begin();
    // The talk that the exercise belonged to is gone before its result comes in. The late result
    // must not move the new talk on, so that one still shows its first line.
    room.director.close();
    room.director.start_topic("after_stopped_breath");
    room.end(Outcome::STOPPED);
    EXPECT_EQ(room.page.shown, "停了");
}
