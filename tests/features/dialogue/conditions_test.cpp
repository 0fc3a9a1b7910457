/*
 * Checks how dialogue conditions written as JSON are judged against a player's state, and how
 * mistakes in their shape are reported. The first test runs a table of conditions against one
 * fixed context, so the expected answers follow from the numbers in that fixture. The others hand
 * periods, words and a small registry straight to the helper functions. An object that is not
 * exactly one known predicate just evaluates to false, while the shape check puts the problem into
 * words for whoever writes the content.
 */
#include "features/dialogue/dialogue_conditions.h"

#include "features/dialogue/dialogue_registry.h"
#include "features/dialogue/stage.h"

using dialogue::Conditions;
using dialogue::Context;

namespace {

// Saturday 2026-03-07, 16:00 in China.
Context afternoon() {
    // The trial session's default clock supplies both the epoch seconds and the local date, and
    // the timestamps below are chosen to fit it. The last session ended 21600 s, or 6 hours,
    // before now, so away_h passes at 6 and fails at 6.1. Move that clock and these numbers have
    // to be worked out again.
    Context context;
    const dialogue::TrialSession session;
    context.now = session.now;
    context.local = session.clock.local_datetime();
    // The entries are near misses of one another. The pot is owned but not displayed and the globe
    // is listed in layout.stored, so both count as put away, while the jar is on display and does
    // not. The favourite food is inactive, which leaves six taught things: the greeting, two
    // object names and three words.
    context.state = read(R"({
        "events": {"met": {"at": 1772870400}, "harvest": {"at": 1772785800}},
        "identity": {"crow_name": " 小豆 "},
        "metadata": {"last_session_end_at": 1772848800},
        "inventory": {"pot": {"owned": true}, "cup": {"owned": false},
                      "jar": {"owned": true, "displayed": true}},
        "layout": {"stored": ["globe"]},
        "garden": {"planted": true, "stage": 4},
        "wallet": {"sparkles": 150},
        "dialogue": {
            "seen_topics": {"hello": {}}, "records": {"visits": 3}, "hooks": {},
            "daily": {"date": "2026-03-07", "flags": ["tea"]},
            "day_log": [{"id": "photo", "told": true}, {"id": "rain", "told": false}]},
        "memories": {
            "greeting": {"text": "土豆", "active": true},
            "object_names": {"lamp": {"text": "老王", "active": true},
                             "cup": {"text": "加班", "active": true}},
            "favorites": {"food": {"text": "面", "active": false}},
            "words": {"a": {"text": "甲", "active": true, "kind": "thing", "shaky": true},
                      "b": {"text": "乙", "active": true, "kind": "thing", "uses": 2, "at": 1},
                      "c": {"text": "丙", "active": true, "kind": "thing", "uses": 1, "at": 2}},
            "mood_log": [{"date": "2026-03-05", "mood": "low"},
                         {"date": "2026-03-06", "mood": "low"},
                         {"date": "2026-03-07", "mood": "good"}]}
    })");
    context.session = read(R"({"mood": "good"})");
    context.weather = "Rain";
    context.objects = read(R"({"lamp": "on"})");
    context.periods = read(R"({"night": [22, 6], "day": [6, 22]})");
    return context;
}

}  // namespace

TEST(DialogueConditions, SayWhatHoldsOnARainyAfternoon) {
    const Context context = afternoon();
    // Equal gte and lte pin an exact value, as with taught_count. A session key that is absent
    // matches null, so after_mood_low passes with null and fails with true. The mood log holds one
    // good day after two low ones: enough for mood_turned, too short for a good streak of 2. Of
    // the day's events only the untold one, rain, still holds.
    const struct {
        const char* condition;
        bool holds;
    } CASES[] = {
        {"null", true},
        {"{}", false},
        {R"({"event": "met", "seen": "hello"})", false},  // two predicates are none
        {R"({"all": []})", true},
        {R"({"any": []})", false},
        {R"({"all": [{"event": "met"}, {"not": {"event": "never"}}]})", true},
        // The harvest was yesterday at 16:30: 23.5 hours ago, and one local midnight.
        {R"({"since_event": {"id": "harvest", "gte_h": 24}})", false},
        {R"({"since_event": {"id": "harvest", "gte_h": 23.5}})", true},
        {R"({"days_since_event": {"id": "harvest", "gte": 1}})", true},
        {R"({"days_since_event": {"id": "harvest", "gte": 2}})", false},
        {R"({"named": true})", true},
        {R"({"session": {"mood": "good"}})", true},
        {R"({"session": {"after_mood_low": true}})", false},
        {R"({"session": {"after_mood_low": null}})", true},
        {R"({"weather": ["Snow", "Rain"]})", true},
        {R"({"time_of_day": ["night"]})", false},
        {R"({"weekday": [0, 6]})", true},
        {R"({"away_h": {"gte": 6}})", true},
        {R"({"away_h": {"gte": 6.1}})", false},
        {R"({"object_state": {"lamp": "on", "cup": ""}})", true},
        {R"({"owns": "cup"})", false},
        {R"({"put_away": "pot"})", true},
        {R"({"put_away": "globe"})", true},
        {R"({"put_away": "jar"})", false},
        {R"({"put_away": "never_moved"})", false},
        {R"({"today": "tea"})", true},
        {R"({"taught": "object_names.lamp"})", true},
        {R"({"taught": "favorites.food"})", false},
        {R"({"taught_count": {"gte": 6, "lte": 6}})", true},
        {R"({"garden_ready": false})", false},
        {R"({"mood_today": "good"})", true},
        {R"({"mood_last": "low"})", true},
        {R"({"mood_streak": {"mood": "good", "gte": 2}})", false},
        {R"({"mood_turned": "good"})", true},
        {R"({"day_event": "photo"})", false},
        {R"({"day_event": "rain"})", true},
        {R"({"drop_progress": {"gte": 1.5, "lte": 1.5}})", true},
        {R"({"word": "kind:thing"})", true},
        {R"({"word": "by:crow"})", false},
        {R"({"no_such": 1})", false},
    };
    for (const auto& [condition, holds] : CASES)
        EXPECT_EQ(Conditions::evaluate(read(condition), context), holds) << condition;
}

// The start hour belongs to a period and the end hour does not. Night is [22, 6], so 23 and 3 fall
// inside it, but 6 is already day.
TEST(DialogueConditions, PeriodsWrapPastMidnight) {
    // The period from 9 to 9 covers no hour at all: asked about 9, the answer must be day and not
    // this entry.
    const Json periods = read(R"({"night": [22, 6], "never": [9, 9], "day": [6, 22]})");
    const std::pair<int, const char*> CASES[] = {
        {23, "night"}, {3, "night"}, {6, "day"}, {9, "day"}};
    for (const auto& [hour, name] : CASES) {
        DateTime local;
        local.hour = hour;
        EXPECT_EQ(Conditions::period(local, periods), name) << hour;
    }
}

// Being shaky weighs more than use, so a comes last although it has no recorded uses. Between the
// two sure words c has 1 use against 2 for b and goes first, even though its "at" is the later
// one.
TEST(DialogueConditions, SureAndLessUsedWordsComeFirst) {
    std::string order;
    // The stored words have no id field of their own; the id read here has to be filled in from
    // their key by words_matching.
    for (const Json& word : Conditions::words_matching(afternoon().state, "kind:thing"))
        order += word["id"].to_text();
    EXPECT_EQ(order, "cba");
}

TEST(DialogueConditions, TellTheAuthorWhatIsWrong) {
    dialogue::Registry registry;
    registry.events = {"met"};
    registry.periods = read(R"({"night": [22, 6]})");
    // A fault inside "all" must surface through the outer condition, as with the event "gone". An
    // empty "any" evaluates without complaint but is an error here, since it could never hold.
    // "mood" is a key inside "session" and not a predicate, and since_event wants gte_h, not gte.
    const std::pair<const char*, const char*> CASES[] = {
        {R"({"event": "met"})", ""},
        {R"({"all": [{"event": "met"}, {"event": "gone"}]})", "unregistered event 'gone'"},
        {R"({"any": []})", "any needs a non-empty array"},
        {R"({"since_event": {"id": "met", "gte": "1"}})",
         "since_event needs a registered id and gte_h/lte_h"},
        {R"({"time_of_day": ["noon"]})", "time_of_day uses a period missing from config"},
        {R"({"hour": {"from": 3}})", "hour needs gte/lte"},
        {R"({"weekday": [7]})", "weekday needs a list of 0–6 (0 = Sunday)"},
        {R"({"word": "kind:"})", "word needs any | shaky | kind:x | context:x | by:x"},
        {R"({"mood": "low"})", "unknown predicate 'mood'"},
        {R"("met")", "condition must be an object with exactly one predicate"},
    };
    for (const auto& [condition, problem] : CASES)
        EXPECT_EQ(Conditions::shape_error(read(condition), registry), problem) << condition;
}
