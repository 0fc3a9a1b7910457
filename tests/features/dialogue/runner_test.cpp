/*
 * Plays small topics, written inline as JSON, through a Runner on a Stage and checks what was
 * heard, what the talk returned and what reached the saved sections. A test adds a topic, starts
 * it and drives it on with advance, choose, submit_input, an event or a timeout. Writes gather
 * inside the running talk and reach the profile at a checkpoint or at the end, so the tests look
 * at the profile on both sides of those moments.
 */
#include "features/dialogue/dialogue_runner.h"

#include "features/dialogue/stage.h"

using dialogue::Result;
using Heard = std::vector<std::string>;

TEST(DialogueRunner, WhatThePlayerTypesIsSaidBackAndSavedAtTheEnd) {
    Stage stage;
    stage.topic("meet", R"(
        {"id": "ask", "type": "input", "field": "crow_name", "max_len": {"zh": 4},
         "placeholder": {"zh": "叫它"}, "submit_label": {"zh": "好"},
         "writes": [{"op": "name_crow"}]},
        {"id": "try", "type": "say", "text": {"zh": "{crow_name}。"},
         "fallback_text": {"zh": "喂。"}, "writes": [{"op": "event", "id": "met"}]},
        {"id": "call", "type": "choice", "options": [
            {"id": "a", "text": {"zh": "{crow_name}，在吗？"}},
            {"id": "b", "text": {"zh": "走了。"}, "when": {"event": "learned"}},
            {"id": "c", "text": {"zh": "……"}, "next": "end"}]},
        {"id": "here", "type": "say", "text": {"zh": "在。"}},
        {"id": "end", "type": "end"})");
    ASSERT_TRUE(stage.runner.start("meet"));
    EXPECT_FALSE(stage.runner.start("meet")) << "one talk at a time";

    // The order matters: a refused answer leaves the input step waiting, so one talk can take all
    // six, and the accepted one must come last. "一二三四五" is five characters against a max_len of 4.
    // Wide, zero-width and other blank characters count as nothing, and the last answer is trimmed
    // to "小豆".
    const std::pair<const char*, const char*> ANSWERS[] = {{" \n ", "empty"},
                                                           {"小\n豆", "newline"},
                                                           {"一二三四五", "too_long"},
                                                           {"\u3000", "empty"},
                                                           {"\u200b\u3164 \u2800\u00a0", "empty"},
                                                           {" \u3000小豆\u3000", ""}};
    for (const auto& [typed, problem] : ANSWERS)
        EXPECT_EQ(stage.runner.submit_input(typed), problem) << typed;

    // The accepted answer has already brought up "小豆。", so this moves on to the choice.
    stage.runner.advance();
    // Option b needs the event "learned", which has not happened here. The choice is therefore
    // heard below with the texts of a and c alone.
    EXPECT_FALSE(stage.runner.choose("b")) << "an option that does not show cannot be taken";
    // The lines already speak the new name, because the talk reads its own pending writes, while
    // the profile stays as it was until the end node.
    EXPECT_TRUE(stage.saved("identity")["crow_name"].to_text().empty()) << "not yet saved";
    EXPECT_TRUE(stage.runner.choose("a"));
    stage.runner.advance();

    // The five refused answers leave no trace in this list: the input step was presented once.
    EXPECT_EQ(stage.take(), Heard({"write crow_name", "小豆。", "? 小豆，在吗？ ……", "在。"}));
    ASSERT_EQ(stage.results.size(), 1u);
    EXPECT_EQ(stage.saved("identity")["crow_name"].to_text(), "小豆");
    EXPECT_TRUE(stage.saved("events").contains("met"));
    EXPECT_EQ(stage.saved("dialogue")["seen_topics"]["meet"]["count"].to_int(), 1);
}

TEST(DialogueRunner, ABrokenOffTalkKeepsWhatItsCheckpointSaved) {
    Stage stage;
    // Node two saves as soon as it is shown, together with what node one wrote, and names three as
    // the place to resume. The mood written at three comes after that save.
    stage.topic("tale", R"(
        {"id": "one", "type": "say", "text": {"zh": "一"},
         "writes": [{"op": "request", "id": "hide"}]},
        {"id": "two", "type": "say", "text": {"zh": "二"}, "checkpoint": "three",
         "writes": [{"op": "today", "id": "told"}, {"op": "today", "id": "told"}]},
        {"id": "three", "type": "say", "text": {"zh": "三"},
         "writes": [{"op": "mood", "value": "low"}]},
        {"id": "four", "type": "say", "text": {"zh": "四"}, "next": "end"},
        {"id": "back", "type": "say", "text": {"zh": "说到哪了"}, "next": "$checkpoint"},
        {"id": "end", "type": "end", "writes": [{"op": "request", "id": "tea_time"}]})",
                R"("resume_entry": "back", )");
    stage.runner.start("tale");
    stage.runner.advance();
    stage.runner.advance();
    // The talk stands at three, past the checkpoint, so its mood is dropped while the flag "told"
    // stays.
    stage.runner.abort();
    EXPECT_EQ(stage.results.back().status, Result::Status::ABORTED);
    // The flag was written twice and is kept once.
    EXPECT_EQ(stage.saved("dialogue")["daily"]["flags"], read(R"(["told"])"));
    EXPECT_TRUE(stage.saved("memories")["mood_log"].empty());

    // Empties the list, so that the next check sees the resumed talk alone.
    stage.take();
    stage.runner.start("tale");
    // The resumed talk opens with the resume_entry node back. Three advances lead from there to
    // three, to four and to the end.
    for (int i = 0; i < 3; ++i)
        stage.runner.advance();
    EXPECT_EQ(stage.take(), Heard({"说到哪了", "三", "四"}));
    // The resumed run never passes node one, so "hide" is not among its requests.
    EXPECT_EQ(stage.results.back().requests, Heard({"tea_time"}));
    // A finished talk gives up its resume point, so the next start begins at node one.
    EXPECT_FALSE(stage.saved("dialogue")["progress"].contains("tale"));

    // In one go, what was asked for before the checkpoint is asked for too.
    stage.runner.start("tale", false);
    while (stage.runner.active)
        stage.runner.advance();
    EXPECT_EQ(stage.results.back().requests, Heard({"hide", "tea_time"}));
}

TEST(DialogueRunner, AFullDiskLosesNothingUntilTheEnd) {
    Stage stage;
    stage.topic("tale", R"(
        {"id": "one", "type": "say", "text": {"zh": "一"}, "checkpoint": "two",
         "writes": [{"op": "event", "id": "met"}, {"op": "session", "key": "k", "value": 1}]},
        {"id": "two", "type": "say", "text": {"zh": "二"}, "checkpoint": "end"},
        {"id": "end", "type": "end"})");
    // Node one has a checkpoint, so start() itself tries to save and reports one problem. The talk
    // goes on regardless.
    stage.session.disk_full = true;
    stage.runner.start("tale");
    EXPECT_EQ(stage.problems.size(), 1u);
    EXPECT_TRUE(stage.runner.session_memory.empty());
    EXPECT_EQ(stage.runner.context().session["k"].to_int(), 1) << "the talk itself knows it";
    stage.session.disk_full = false;
    // The checkpoint of node two saves again and takes along what failed at node one. Session
    // memory follows the same rule: it gets "k" when the save succeeds, not before.
    stage.runner.advance();
    EXPECT_TRUE(stage.saved("events").contains("met"));
    EXPECT_EQ(stage.runner.session_memory["k"].to_int(), 1);

    // Now the save at the end fails. What the last checkpoint stored stays, but the topic does not
    // count as seen.
    stage.session.disk_full = true;
    stage.runner.advance();
    EXPECT_EQ(stage.results.back().status, Result::Status::SAVE_FAILED);
    EXPECT_FALSE(stage.saved("dialogue")["seen_topics"].contains("tale"));
}

TEST(DialogueRunner, ATrialChangesNothing) {
    Stage stage;
    // The branch after the checkpoint asks for the event written at node one. A trial must still
    // see its own writes to reach "见过", although none of them is stored.
    stage.topic("tale", R"(
        {"id": "one", "type": "say", "text": {"zh": "一"}, "checkpoint": "two",
         "writes": [{"op": "event", "id": "met"}, {"op": "request", "id": "hide"}]},
        {"id": "two", "type": "branch", "cases": [{"when": {"event": "met"}, "next": "yes"}],
         "else": "end"},
        {"id": "yes", "type": "say", "text": {"zh": "见过"}},
        {"id": "end", "type": "end"})",
                R"("seen_on_first_line": true, )");
    // Taken after the topic is added and before the start, so a difference later can come only
    // from the talk.
    const Json before = stage.session.snapshot();
    stage.runner.trial_next = true;
    stage.runner.start("tale");
    stage.runner.advance();
    stage.runner.advance();
    EXPECT_EQ(stage.take(), Heard({"一", "见过"}));
    EXPECT_EQ(stage.session.snapshot(), before);
    EXPECT_TRUE(stage.results.back().trial && stage.results.back().requests.empty());
    // The flag holds for one start; the next talk is a real one again.
    EXPECT_FALSE(stage.runner.trial_next);
}

TEST(DialogueRunner, RandomWaysDoNotRepeatEvenInANewRun) {
    Json saved;
    Heard all;
    // Each run has a fresh Stage and inherits just the dialogue section, so what was picked last
    // must be remembered there. Two cases can be taken, which makes the runs alternate between 甲
    // and 乙. Case c needs an event that is not recorded here.
    for (int run = 0; run < 6; ++run) {
        Stage stage;
        if (run > 0)
            stage.session.put("dialogue", saved);
        stage.topic("pick", R"(
            {"id": "pick", "type": "branch", "random": true, "remember": true,
             "cases": [{"next": "a"}, {"next": "b"}, {"next": "c", "when": {"event": "met"}}]},
            {"id": "a", "type": "say", "text": {"zh": "甲"}, "next": "end"},
            {"id": "b", "type": "say", "text": {"zh": "乙"}, "next": "end"},
            {"id": "c", "type": "say", "text": {"zh": "丙"}, "next": "end"},
            {"id": "end", "type": "end"})");
        stage.runner.start("pick");
        // Goes on to the end node, so that the section read next is the one a finished talk
        // leaves.
        stage.runner.advance();
        saved = stage.saved("dialogue");
        all.push_back(stage.heard.at(0));
        EXPECT_NE(all.back(), "丙");
        EXPECT_TRUE(run == 0 || all[run] != all[run - 1]);
    }
}

TEST(DialogueRunner, WaitsMoveOnlyForTheirOwnEvent) {
    Stage stage;
    stage.topic("pet", R"(
        {"id": "wait", "type": "wait", "event": "petted", "timeout_s": 9, "on_timeout": "no"},
        {"id": "yes", "type": "say", "text": {"zh": "盖歪了"}, "next": "end"},
        {"id": "no", "type": "say", "text": {"zh": "算了"}, "next": "end"},
        {"id": "end", "type": "end"})");
    stage.runner.start("pet");
    // Neither advance() nor a foreign event moves a wait on.
    stage.runner.advance();
    EXPECT_FALSE(stage.runner.notify_event("met"));
    EXPECT_TRUE(stage.runner.notify_event("petted"));
    // The wait is already over, so a late timeout must not push the talk past "盖歪了".
    stage.runner.timeout_wait();
    EXPECT_EQ(stage.take(), Heard({"wait petted", "盖歪了"}));
    // A start is refused while a talk is active, so the first one is ended before the second.
    stage.runner.abort();
    stage.runner.start("pet");
    stage.runner.timeout_wait();
    EXPECT_EQ(stage.heard.back(), "算了");
}

TEST(DialogueRunner, BranchesThatNeverSettleCloseTheTalk) {
    Stage stage;
    // Set directly, past the checks of add_topic. Node a leads back to itself without showing a
    // step, so the runner has to give up by itself: start() returns true, yet the talk is already
    // over by then.
    stage.content.topics.set("ring", read(R"({"nodes": [
        {"id": "a", "type": "branch", "cases": [], "else": "a"}]})"));
    EXPECT_TRUE(stage.runner.start("ring"));
    EXPECT_FALSE(stage.runner.active);
    EXPECT_EQ(stage.results.back().status, Result::Status::ABORTED);
}

TEST(DialogueRunner, AFullWordListTakesOnlyKnownThingsAnew) {
    Stage stage(R"({"languages": ["zh"], "max_user_words": 2, "teach_keys": ["greeting"],
                    "input_fields": ["greeting"]})");
    stage.topic("teach", R"(
        {"id": "ask", "type": "input", "field": "greeting", "max_len": {"zh": 8},
         "placeholder": {"zh": "土豆"}, "submit_label": {"zh": "好"},
         "writes": [{"op": "teach", "key": "greeting"}]},
        {"id": "say", "type": "say", "text": {"zh": "{greeting}"}, "fallback_text": {"zh": "到了"}},
        {"id": "end", "type": "end"})");
    // Teaches one word in a whole talk and returns what the profile holds afterwards, which is an
    // empty text if nothing was kept.
    const auto teach = [&](const char* word) {
        stage.runner.start("teach");
        stage.runner.submit_input(word);
        stage.runner.advance();
        return stage.saved("memories")["greeting"]["text"].to_text();
    };
    EXPECT_EQ(teach("土豆"), "土豆");
    // The talk spoke the new word once in its say node, and that counts as one use.
    EXPECT_EQ(stage.saved("memories")["greeting"]["used"].to_int(), 1);
    // The two names count towards max_user_words. With the greeting there are three words against
    // a limit of 2, yet the greeting may still be replaced.
    stage.put("identity", R"({"crow_name": "小豆", "player_name": "阿文"})");
    EXPECT_EQ(teach("地瓜"), "地瓜") << "a known thing may always change";
    // Without the greeting the two names alone fill the list, so the same key is now a new thing
    // and is not taken.
    stage.put("memories", "{}");
    EXPECT_EQ(teach("土豆"), "");
}

TEST(DialogueRunner, MissingWordsLeaveALineWhole) {
    Stage stage;
    stage.put("identity", R"({"crow_name": "小豆", "player_name": ""})");
    // A variable without a value leaves a gap that closes up, unless the line has a fallback_text,
    // which then replaces the whole line. The lamp has no taught name and gets its default from
    // the config. Braces around an unknown name, or without an end, stay as written.
    const std::pair<const char*, const char*> CASES[] = {
        {R"({"text": {"zh": "{word_last}{crow_name}看{object_name:lamp}"}})", "小豆看台灯"},
        {R"({"text": {"zh": "{crow_name}和{player_name}"}, "fallback_text": {"zh": "两位"}})",
         "两位"},
        {R"({"variants": [{"when": {"event": "met"}, "text": {"zh": "又"}},
                          {"text": {"zh": "{不是} {crow_name"}}]})",
         "{不是} {crow_name"}};
    for (const auto& [line, text] : CASES)
        EXPECT_EQ(stage.runner.line_text(read(line), stage.runner.context()), text) << line;
}
