/*
 * Checks which topic or short line the scheduler offers at a given moment. The helpers write
 * straight into the saved dialogue section, so a test can place a topic hours in the past without
 * playing it, then ask again and see the offer change. The checks within a test build on one
 * another, since the topics and records of earlier steps stay in place.
 */
#include "features/dialogue/dialogue_scheduler.h"

#include "features/dialogue/stage.h"

using dialogue::Pick;
using dialogue::Scheduler;

namespace {

const char* LINE =
    R"({"id": "a", "type": "say", "text": {"zh": "汪。"}}, {"id": "end", "type": "end"})";
constexpr std::int64_t HOUR = 3600;

// Puts the result into one string, with "bark " before the id of a pool, so that a topic and a
// pool of the same name cannot be confused.
std::string pick(Stage& stage, const char* moment) {
    const Pick found = Scheduler::pick(moment, stage.content, stage.runner.context());
    return found.kind == Pick::Kind::NONE   ? "nothing"
           : found.kind == Pick::Kind::BARK ? "bark " + found.id
                                            : found.id;
}

// Replaces one key and puts the whole section back, so the other keys keep their values.
void set(Stage& stage, const char* key, const Json& value) {
    Json state = stage.saved("dialogue");
    state.set(key, value);
    EXPECT_TRUE(stage.session.put("dialogue", state)) << stage.session.last_error;
}

// Writes the record of a topic seen once. A second call for the same id replaces the first, which
// is how a test moves a topic further back in time.
void see(Stage& stage, const char* id, std::int64_t hours_ago) {
    const std::int64_t at = stage.session.now - hours_ago * HOUR;
    Json seen = stage.saved("dialogue")["seen_topics"];
    seen.set(id, Json::object({{"count", 1}, {"first_at", at}, {"last_at", at}}));
    set(stage, "seen_topics", seen);
}

}  // namespace

TEST(DialogueScheduler, OffersTheBestThatMayComeNow) {
    Stage stage;
    // With no topics yet, a moment falls back to its pool, and chat uses the one under
    // chat_fallback. "leave" has no pool, so nothing is offered.
    stage.content.config.set("pools", read(R"({"arrive": "greet", "chat_fallback": "small",
                                              "touch": "touch"})"));
    EXPECT_EQ(pick(stage, "arrive"), "bark greet");
    EXPECT_EQ(pick(stage, "chat"), "bark small");
    EXPECT_EQ(pick(stage, "touch"), "bark touch");
    EXPECT_EQ(pick(stage, "leave"), "nothing");

    stage.topic("hello", LINE, R"("moment": "arrive", "repeat": {"daily_once": true}, )");
    stage.topic("b", LINE, R"("moment": "arrive", "priority": 5, "repeat": "once", )");
    stage.topic("a", LINE, R"("moment": "arrive", "priority": 5, "repeat": {"cooldown_h": 2}, )");
    stage.topic("never", LINE, R"("moment": "arrive", "priority": 9, "manual": true, )");
    // The manual topic stays out despite its priority of 9. Of the two at 5, a comes first
    // although b was added before it.
    EXPECT_EQ(pick(stage, "arrive"), "a");
    // One hour is less than the cooldown of 2, so b takes over. It may come once, and 900 hours do
    // not bring it back.
    see(stage, "a", 1);
    EXPECT_EQ(pick(stage, "arrive"), "b");
    see(stage, "b", 900);
    EXPECT_EQ(pick(stage, "arrive"), "hello");
    see(stage, "hello", 1);
    EXPECT_EQ(pick(stage, "arrive"), "bark greet");
    // The cooldown is over at exactly 2 hours.
    see(stage, "a", 2);
    EXPECT_EQ(pick(stage, "arrive"), "a");

    // What just happened comes before greetings, the day's opening before both.
    stage.topic("learned", LINE, R"("moment": "event", "type": "event", "repeat": "once",
                                    "when": {"since_event": {"id": "learned", "gte_h": 0}}, )");
    stage.put("events", R"({"learned": {"at": 1}})");
    set(stage, "pending_events", read(R"(["learned"])"));
    EXPECT_EQ(pick(stage, "chat"), "learned");
    stage.topic("open", LINE, R"("moment": "arrive", "mainline_open": true, )");
    EXPECT_EQ(pick(stage, "arrive"), "open");
}

TEST(DialogueScheduler, OneNewBigTalkADay) {
    Stage stage;
    stage.topic("big", LINE, R"("weight": "major", "repeat": "once", )");
    stage.topic("bigger", LINE, R"("weight": "major", "repeat": "once", )");
    // The highest priority here, but a teach topic is not offered in plain chat.
    stage.topic("lesson", LINE, R"("type": "teach", "priority": 9, )");
    stage.topic("small", LINE);
    EXPECT_EQ(pick(stage, "chat"), "big");
    // A major topic was seen today, so bigger has to wait and the minor one is offered.
    see(stage, "big", 1);
    EXPECT_EQ(pick(stage, "chat"), "small");
    see(stage, "big", 17);  // yesterday, 23:00
    EXPECT_EQ(pick(stage, "chat"), "bigger");

    // A question waits a day for its answer.
    for (const auto& [hours, offered] : {std::pair(24, "lesson"), std::pair(25, "bigger")}) {
        // At exactly 24 hours the open question still brings up lesson. At 25 it has lapsed, and
        // the ordinary choice returns bigger.
        const std::int64_t at = stage.session.now - hours * HOUR;
        set(stage, "hooks",
            Json::object({{"ask", Json::object({{"topic", "lesson"}, {"at", at}})}}));
        EXPECT_EQ(pick(stage, "hook"), offered);
    }
}

TEST(DialogueScheduler, ShortLinesDoNotRepeatSoon) {
    Stage stage;
    // The fixed seed makes the picks the same in each run of the test.
    Random random(7);
    const auto line = [&](const char* pool, std::vector<std::string> recent,
                          const Scheduler::Usable& usable = {}) {
        return Scheduler::pick_bark_line(read(pool), stage.runner.context(), recent, 3,
                                         read(R"({"never": 0, "always": 1})"), random, usable)["id"]
            .to_text();
    };
    const char* MIXED = R"({"mix": true, "lines": [{"id": "x"}, {"id": "y"}, {"id": "z"},
                                                   {"id": "met", "when": {"event": "met"}}]})";
    // The three plain lines are all among the last 3, so the one heard longest ago, z, returns.
    // The line met stays out until its event has happened.
    EXPECT_EQ(line(MIXED, {"z", "x", "y"}), "z");
    // The filter leaves z alone, so it is taken although it was just heard.
    EXPECT_EQ(line(MIXED, {"z"}, [](const Json& one) { return one["id"].to_text() == "z"; }), "z");
    EXPECT_NE(line(MIXED, {}, [](const Json&) { return false; }), "") << "plain lines always serve";

    const char* ORDERED = R"({"lines": [
        {"id": "rare", "when": {"named": false}, "chance_config": "never"},
        {"id": "sure", "when": {"event": "met"}, "chance_config": "always"}, {"id": "x"}, {"id": "y"}]})";
    // The chance of rare is 0, sure lacks its event and x was just heard, which leaves y.
    EXPECT_EQ(line(ORDERED, {"x"}), "y");
    stage.put("events", R"({"met": {"at": 1}})");
    // With its event and a chance of 1, sure comes before the plain lines even though it is the
    // recent one.
    EXPECT_EQ(line(ORDERED, {"sure"}), "sure");
}
