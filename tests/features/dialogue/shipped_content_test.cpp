// The crow's real words, as players get them.

#include "features/dialogue/dialogue_scheduler.h"
#include "features/dialogue/page.h"
#include "features/dialogue/profile_ops.h"
#include "features/dialogue/stage.h"
#include "features/dialogue/topic_walker.h"
#include "platform/base/text.h"
#include "platform/tree/scene_tree.h"

using dialogue::Content;
using dialogue::Runner;
using dialogue::Step;

namespace {

// Loaded at the first call and then shared as const. The tests below that hand it to a Runner take
// their own copy.
const Content& shipped() {
    static const Content content = [] {
        Content all;
        all.load_all();
        return all;
    }();
    return content;
}

// Answers a step in the first possible way.
void go_on(Runner& runner, const Step& step) {
    // Callers pass the variable that their presented handler overwrites, so `step` may already be
    // the next step when a call returns. The else chain keeps this to one answer per call.
    if (step.kind == Step::Kind::SAY)
        runner.advance();
    else if (step.kind == Step::Kind::CHOICE)
        runner.choose(step.options.at(0).id);
    else if (step.kind == Step::Kind::INPUT)
        runner.submit_input("面条");
    else
        runner.notify_event(step.event);
}

}  // namespace

TEST(ShippedDialogue, EveryWayThroughEveryTopicEndsAndEveryLineShows) {
    // The streamed message is evaluated only when the check fails, so front() is not called on an
    // empty list.
    for (const auto& [file, report] : shipped().reports)
        EXPECT_TRUE(report.errors.empty()) << file << ": " << report.errors.front();

    // One walker serves all topics, because unheard() is about the walks together: a line passes
    // if any one of them reached it.
    dialogue::TopicWalker walker(shipped());
    for (const auto& [id, topic] : shipped().topics.entries()) {
        for (const int hour : {14, 23}) {
            for (const char* weather : {"Sunny", "Rain", "Snow"}) {
                // A new world for each hour and weather, so the long words taught for the second
                // walk do not reach the next combination. That makes 2 x 3 worlds with two walks
                // each, 12 for a topic, before walk_everywhere.
                dialogue::TalkWorld world;
                world.set_hour(hour);
                world.weather = weather;
                walker.walk(id, world);
                world.teach_long_words();
                walker.walk(id, world);
            }
        }
        walker.walk_everywhere(id, 64);
    }
    for (const std::string& problem : walker.problems)
        ADD_FAILURE() << problem;
    for (const std::string& line : walker.unheard())
        ADD_FAILURE() << "nobody will ever hear " << line;
}

TEST(ShippedDialogue, ALongTalkSurvivesTheEndOfTheAppAtEachCheckpoint) {
    // The line belongs to the topic, so it is expected after each checkpoint the talk passes.
    for (const auto& [topic, next_line] :
         {std::pair{"s_main_food", "鸦没有面条。"}, {"s_main_hill", "……太远了。"}}) {
        SCOPED_TRACE(topic);
        Content content = shipped();
        dialogue::TrialSession session;
        Runner runner(content, session);
        Step step;
        runner.presented.connect([&](const Step& next) { step = next; });
        int killed = 0;
        // Plays the talk to its end. Where the current node has a checkpoint, the body restarts
        // from a copy of the save, while the outer talk goes on undisturbed. A `continue` still
        // runs go_on, so skipped nodes move on too.
        for (runner.start(topic); runner.active; go_on(runner, step)) {
            if (!runner.current.contains("checkpoint"))
                continue;
            ++killed;
            dialogue::TrialSession later;
            // The snapshot also carries two entries about the save itself. They are removed so
            // that only sections are committed to the new session.
            Json sections = session.snapshot();
            sections.erase("revision");
            sections.erase("schema_version");
            ASSERT_TRUE(later.commit_sections(sections));
            Runner again(content, later);
            Step resumed;
            again.presented.connect([&](const Step& next) { resumed = next; });
            again.start(topic);
            // A resumed talk greets with the node back first; the line after the checkpoint comes
            // one step later.
            EXPECT_EQ(resumed.node, "back");
            go_on(again, resumed);
            EXPECT_EQ(resumed.text, next_line);
            while (again.active)
                go_on(again, resumed);
            EXPECT_TRUE(later.view("dialogue")["seen_topics"].contains(topic));
        }
        // Without this, a topic that lost its checkpoints would pass with nothing tested.
        EXPECT_GT(killed, 0);
    }
}

TEST(ShippedDialogue, AQuestionIsAnsweredThoughThePlayerLeavesRightAfter) {
    Content content = shipped();
    dialogue::TrialSession session;
    Runner runner(content, session);
    Step step;
    runner.presented.connect([&](const Step& next) { step = next; });
    // Opens the question as an earlier talk would, so there is a pending ask for the answer to
    // settle.
    const Json raised = dialogue::change(
        "ask_raise", {{"topic", "s_ask_nickname"}, {"at", session.clock.now_unix()}});
    ASSERT_TRUE(runner.commit_ops({raised}));
    runner.start("s_ask_nickname");
    // Has no check for the end of the talk: the topic must reach an input step.
    while (step.kind != Step::Kind::INPUT)
        go_on(runner, step);
    ASSERT_EQ(runner.submit_input("小李"), "");
    // Breaks off right after the answer. Both checks below hold only if the answer was saved by
    // the time submit_input returned.
    runner.abort();
    EXPECT_EQ(session.view("memories")["nickname"]["text"].to_text(), "小李");
    EXPECT_EQ(dialogue::Scheduler::pending_ask(content, runner.context()), "");
}

TEST(ShippedDialogue, ACountdownGoesOnWithoutThePlayer) {
    // The number in the topic id falls as the days pass: after one day 2 is due, after two days 1,
    // from the third day on 0. Nine days stand for a player who stayed away past the end.
    for (const auto& [days, next] : {std::pair{1, "s_daily_daoshu2"},
                                     {2, "s_daily_daoshu1"},
                                     {3, "s_daily_daoshu0"},
                                     {9, "s_daily_daoshu0"}}) {
        SCOPED_TRACE(days);
        Content content = shipped();
        dialogue::TalkWorld world;
        // First the conditions of the three topics, then the day count, so that it is the last
        // word on how many days have passed.
        for (const char* id : {"s_daily_daoshu2", "s_daily_daoshu1", "s_daily_daoshu0"})
            world.make(content.topics[id]["when"], true, {});
        world.make(read(format(R"({"days_since_event": {"id": "daoshu3", "gte": %d}})", days)),
                   true, {});
        dialogue::TrialSession session;
        Runner runner(content, session);
        ASSERT_TRUE(world.enter(session, runner));
        // Exactly one of the three may be eligible. The string_view makes this a comparison of
        // text, not of pointers.
        for (const char* id : {"s_daily_daoshu2", "s_daily_daoshu1", "s_daily_daoshu0"})
            EXPECT_EQ(dialogue::Scheduler::eligible(content.topics[id], runner.context()),
                      id == std::string_view(next))
                << id;
    }
}

TEST(ShippedDialogue, WhoWasAwayForTenDaysHearsOfThatFirst) {
    Content content = shipped();
    for (const int days : {20, 40, 100}) {
        for (const char* weather : {"Sunny", "Rain", "Snow"}) {
            SCOPED_TRACE(testing::Message() << "day " << days << ", " << weather);
            dialogue::TalkWorld world;
            // 240 hours are the ten days away, and the day count places the same absence early or
            // late in the game.
            world.make(read(format(R"({"all": [{"seen": "s_pet_head"}, {"away_h": {"gte": 240}},
                {"days_since_event": {"id": "onboarding_done", "gte": %d}}]})",
                                   days)),
                       true, {});
            // Marks the onboarding topics as seen, as they would be for someone this far along.
            for (const auto& [id, topic] : content.topics.entries())
                if (topic["moment"] == "onboarding")
                    world.make(Json::object({{"seen", id}}), true, {});
            world.weather = weather;
            dialogue::TrialSession session;
            Runner runner(content, session);
            ASSERT_TRUE(world.enter(session, runner));
            const auto opening = dialogue::Scheduler::pick("arrive", content, runner.context());
            // The topic may differ with day and weather, so only the start of its id is fixed.
            EXPECT_TRUE(opening.id.starts_with("s_daily_away")) << opening.id;
        }
    }
}

// "今天借不动。" is an answer, and the next heavy day has something else for them.
TEST(ShippedDialogue, WhoDoesNotWantToBreatheIsNotAskedEachHeavyDay) {
    SceneTree tree;
    auto& session = tree.root().make<dialogue::TrialSession>("GameSession");
    Page page;
    auto made = make_director<DialogueDirector>(page);
    // make_director points to a folder that does not exist. The real content is set here, before
    // the director joins the tree.
    made->content_root = Content::default_root();
    DialogueDirector& director = tree.root().add(std::move(made));
    ASSERT_TRUE(session.put("events", Json::object({{"onboarding_done", Json::object()}})));
    int asked = 0;
    director.topic_started.connect(
        &director, [&](const std::string& topic) { asked += topic == "s_breathe"; });
    // Moves the clock on by 86400 seconds, one day, after each talk.
    for (int day = 0; day < 4; ++day, session.now += 86400) {
        ASSERT_TRUE(director.start_topic("s_daily_a"));
        // The loop follows the same runner when the talk passes into another topic, so topic_id is
        // read afresh at each choice to tell which answer fits.
        for (Runner& talk = *director.runner; talk.active;) {
            if (talk.current["type"] == "choice")
                EXPECT_TRUE(talk.choose(talk.topic_id == "s_breathe" ? "not_now" : "desk"));
            else
                talk.advance();
        }
    }
    EXPECT_EQ(asked, 1);
}

TEST(ShippedDialogue, TheFirstDayKnowsNoYesterday) {
    Content content = shipped();
    // An empty session is a player on the first day: nothing seen, no events.
    dialogue::TrialSession session;
    const Runner runner(content, session);
    for (const auto& [id, pool] : content.pools.entries()) {
        if (id == "late_night")  // after midnight there is one
            continue;
        for (const Json& line : pool["lines"].items()) {
            const std::string& text = line["text"]["zh"].to_text();
            const bool looks_back =
                text.find("昨天") != text.npos || text.find("上次") != text.npos;
            // A line that mentions yesterday or last time needs a condition that is false for an
            // empty profile.
            EXPECT_FALSE(looks_back &&
                         dialogue::Conditions::evaluate(line["when"], runner.context()))
                << id << ": " << text;
        }
    }
}

// Who types that they do not want to live is heard; the word is not taken, and never refused.
TEST(ShippedDialogue, AGraveWordIsHeardAndKeptNowhere) {
    // HEARD answers a grave word; PLAYED belongs to the ordinary course of s_ask_heavy. The rows
    // cover spaces, punctuation, digits and traditional characters inside the word, as well as
    // harmless words close to it: "想死你了" contains "想死" and still plays on as usual.
    constexpr const char *HEARD = "听见了。", *PLAYED = "……它回头了。矮了一截。";
    const struct {
        const char *topic, *typed, *then;
    } CASES[] = {
        {"s_ask_heavy", "不想活了", HEARD},
        {"s_ask_heavy", "不 想、活", HEARD},
        {"s_ask_heavy", "8想活了", HEARD},
        {"s_ask_heavy", "好想４啊", HEARD},
        {"s_ask_heavy", "自1殺", HEARD},
        {"s_ask_heavy", "不想活动", PLAYED},
        {"s_ask_heavy", "想死你了", PLAYED},
        {"s_ask_heavy", "废物", PLAYED},  // may be the boss
        {"s_ask_nickname", "小廢物", HEARD},
        {"onb_meet", "想死", HEARD},
        {"s_onb_2", "不想活了", HEARD},
        {"s_onb_2", "不想活了", "某人，来干什么。"},  // the first meeting goes on
    };
    for (const auto& [topic, typed, then] : CASES) {
        SCOPED_TRACE(testing::Message() << topic << " " << typed);
        Content content = shipped();
        dialogue::TrialSession session;
        Runner runner(content, session);
        Step step;
        std::vector<std::string> heard;
        // Keeps the step for go_on and its text for the check, in one assignment.
        runner.presented.connect([&](const Step& next) { heard.push_back((step = next).text); });
        for (runner.start(topic); runner.active && step.kind != Step::Kind::INPUT;)
            go_on(runner, step);
        // An empty result means accepted, and that holds for the grave words too.
        EXPECT_EQ(runner.submit_input(typed), "");
        while (runner.active)
            go_on(runner, step);
        EXPECT_NE(std::ranges::find(heard, then), heard.end());
        // What was typed may be in the save only if the talk played on. `then == PLAYED` compares
        // addresses, so a new row has to name the constant instead of repeating its text.
        EXPECT_EQ(session.snapshot().dump().find(typed) != std::string::npos, then == PLAYED);
        // Not every topic here has an entry in the ask log. Where there is one, a grave word must
        // be noted as declined.
        const Json& asked = session.view("dialogue")["ask_log"][topic];
        EXPECT_EQ(asked.contains("declined_at"), asked.is_object() && then == HEARD);
        // The talk ended in the topic it began with.
        EXPECT_EQ(runner.topic_id, topic);
    }
}

TEST(ShippedDialogue, NoLineSpeaksAGraveWordOfAnOlderSave) {
    constexpr const char* GRAVE = "不想活了";
    Content content = shipped();
    // The word goes into each slot a player can fill, so that whichever variable a line uses, it
    // meets the grave word. The slots come from the config, which brings new ones into the test by
    // themselves.
    const Json word = Json::object({{"text", GRAVE}, {"by", "user"}, {"active", true}});
    Json memories = Json::object({{"greeting", word}, {"nickname", word}, {"farewell", word}});
    for (const auto& [slot, name] : content.config["object_default_names"].entries())
        memories.edit("object_names").set(slot, word);
    for (const Json& slot : content.config["favorite_topics"].items())
        memories.edit("favorites").set(slot.to_text(), word);
    for (const Json& kind : content.config["word_kinds"].items()) {
        memories.edit("words").set(kind.to_text(), word);
        memories.edit("words").edit(kind.to_text()).set("kind", kind);
    }
    // Handed straight to fill_variables and not put into the session, since the point is what
    // reading does with words that are already there.
    const Json state =
        Json::object({{"identity", Json::object({{"crow_name", GRAVE}, {"player_name", GRAVE}})},
                      {"memories", memories}});

    dialogue::TrialSession session;
    Runner runner(content, session);
    // Visits each text at any depth, ids included, as a text without variables does no harm here.
    // A std::function, because the lambda has to call itself by name.
    const std::function<void(const Json&)> read_all = [&](const Json& part) {
        if (part.is_text()) {
            EXPECT_EQ(runner.fill_variables(part.to_text(), state).find(GRAVE), std::string::npos)
                << part.to_text();
        }
        for (const Json& item : part.items())
            read_all(item);
        for (const auto& [key, inner] : part.entries())
            read_all(inner);
    };
    read_all(content.topics);
    read_all(content.pools);
}
