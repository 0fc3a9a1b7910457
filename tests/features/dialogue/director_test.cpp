/*
 * Runs the dialogue director in a small scene tree and checks when it speaks, what it holds back
 * and how a talk ends. Tests register topics and pools, then drive it from three sides: frames
 * pass seconds, session.now is moved by hand for hours and days, and the page's signals stand for
 * the player's answers. Results are read from the page, the input coordinator and the director's
 * own queries. What happens often depends on saved state, so the order of calls within a test
 * matters.
 */
#include "features/dialogue/dialogue_director.h"

#include "core/input_coordinator.h"
#include "features/dialogue/page.h"
#include "features/dialogue/profile_ops.h"
#include "features/dialogue/stage.h"
#include "platform/tree/scene_tree.h"
#include "sky/outside_weather.h"

namespace {

const char* END = R"({"id": "end", "type": "end"})";

// The result ends in a comma, so another node has to follow, usually END. Whatever goes into
// "more" lands inside the node behind its text and must therefore begin with a comma.
std::string say(const char* id, const char* text, const char* more = "") {
    return std::string(R"({"id": ")") + id + R"(", "type": "say", "text": {"zh": ")" + text +
           R"("})" + more + "}, ";
}

// The members are set up in the order they are declared. The session and the input coordinator
// already hang in the tree, and the page exists, when the director is added, so keep it last.
struct Room {
    SceneTree tree;
    dialogue::TrialSession& session = tree.root().make<dialogue::TrialSession>("GameSession");
    InputCoordinator& input = tree.root().make<InputCoordinator>(InputCoordinator::NODE);
    Page page;
    DialogueDirector& director;

    explicit Room(const char* config = "{}")
        : director(tree.root().add(make_director<DialogueDirector>(page))) {
        dialogue::Content& content = *director.content;
        content.config = Stage().content.config;
        const Json more = read(config);
        // Overrides replace whole top-level values and are not merged into them: passing "pacing"
        // drops the other keys the stage's config has under it.
        for (const auto& [key, value] : more.entries())
            content.config.set(key, value);
        // Must come after the overrides, because the registry is derived from the finished config.
        content.registry = dialogue::Validator::registry_from(content.config, {});
    }

    // Topics are manual and repeatable unless "more" says otherwise. It is placed after the
    // defaults and may repeat a key such as "moment" or "manual"; the tests count on the later
    // value winning. It must end with a comma, since "nodes" follows.
    void topic(const std::string& id, const std::string& nodes, const std::string& more = "") {
        const dialogue::Report report = director.content->add_topic(
            id, read(R"({"id": ")" + id + R"(", "version": 1, "type": "daily", "moment": "chat",
                "weight": "minor", "intent": "a test", "repeat": {"ritual": true}, "manual": true, )" +
                     more + R"("nodes": [)" + nodes + "]}"));
        // The message is only evaluated when the check fails, so front() is not called on an empty
        // list.
        EXPECT_TRUE(report.errors.empty()) << report.errors.front();
    }
    void pool(const char* id, const char* text) {
        director.content->pools.set(
            id,
            read(std::string(R"({"lines": [{"id": "a", "text": {"zh": ")") + text + R"("}}]})"));
    }
    // Stamps the event relative to the session's present time, so move the clock first if the
    // event should count from the new time.
    void event(const char* id, std::int64_t hours_ago = 0) {
        Json events = session.section("events");
        events.set(id, Json::object({{"at", session.now - hours_ago * 3600}}));
        EXPECT_TRUE(session.put("events", events));
    }
    // Steps are 0.1 s and the sum is inexact: ten of them stay just below 1.0, so run(1.0) takes
    // 11 frames. Leave a margin of more than one frame around any limit that is tested.
    void run(double seconds) {
        for (double passed = 0.0; passed < seconds; passed += 0.1)
            tree.frame(0.1);
    }
    // Hands over what was said since the last call and clears it, so a call whose result is
    // ignored serves to forget earlier lines. Lines end in a space, and those spoken in passing
    // start with "~".
    std::string heard() { return std::exchange(page.all, {}); }
};

// Stands in for the view outside. The weather can be changed during a test while the time of day
// is fixed, and the remaining values are neutral constants.
class Sky final : public Node, public OutsideWeather {
public:
    explicit Sky(DayPhase phase, Weather weather = Weather::CLEAR_SKY)
        : now_weather(weather), phase_(phase) {}
    std::string weather_preset() const override { return "Sunny"; }
    Weather weather() const override { return now_weather; }
    DayPhase time_of_day() const override { return phase_; }
    Vec3 weather_mix() const override { return {}; }
    float heavy_rain() const override { return 0.0f; }
    float night_amount() const override { return 0.0f; }
    Lightning* lightning() override { return nullptr; }

    Weather now_weather;

private:
    const DayPhase phase_;
};

}  // namespace

TEST(DialogueDirector, LeavesTheHandAloneThatPlacesSomethingNewAndSpeaksOfOneADay) {
    Room room(R"({"on_placed": ["cup", "hat"]})");
    for (const std::string id : {"cup", "hat"})
        room.topic(id, say("n1", id.c_str()) + say("n2", "更多") + END,
                   R"("when": {"not": {"today": "new_thing"}}, )");
    bool free = false;
    // The callback reads the local variable each time, so changing "free" later is enough to
    // change the answer.
    room.director.user_free = [&free] { return free; };
    // Acquiring and releasing input under the name "shop" plays a shop page that opens and closes
    // again, after which the newly placed things may be spoken of.
    const int page = room.input.acquire(&room.tree.root(), "shop");
    room.input.release(page);
    room.run(5);
    EXPECT_EQ(room.heard(), "");
    free = true;
    room.run(0.5);
    EXPECT_EQ(room.heard(), "") << "the player looks where it stands";
    room.run(5);
    EXPECT_EQ(room.heard(), "cup ");
    // Closing at the first word must still use up the day's remark. Otherwise "hat", whose
    // condition asks that new_thing has not happened today, would follow within the next seconds.
    room.director.close();  // at its first word
    room.run(5);
    EXPECT_EQ(room.heard(), "");
}

TEST(DialogueDirector, SpeaksOfTheLateNightOnlyInTheDark) {
    for (const auto& [phase, said] :
         {std::pair(DayPhase::DAY, ""), std::pair(DayPhase::NIGHT, "~夜深了 ")}) {
        // Hours 0 to 24 make the whole day count as late, and the gap and waiting time are cut
        // down. Only the phase of the sky is left to decide.
        Room room(R"({"late_night_hours": [0, 24], "initiative_gap_min": 0, "hook_after_min": 0.1,
                      "pacing": {"on": false}})");
        room.tree.root().make<Sky>("OutsideVista", phase);
        room.pool("late_night", "夜深了");
        room.run(60.0);
        EXPECT_EQ(room.heard(), said) << name_of(phase);
    }
}

TEST(DialogueDirector, KnowsWhetherTheStarsCanBeSeen) {
    // Builds a fresh room per question, so no answer depends on an earlier sky. Stars need both
    // night and a clear sky; the two false cases each break one of these.
    const auto seen = [](DayPhase phase, Weather weather) {
        Room room;
        room.tree.root().make<Sky>("OutsideVista", phase, weather);
        return room.director.runner->scene_facts()["objects"]["sky"].to_text() == "stars";
    };
    EXPECT_TRUE(seen(DayPhase::NIGHT, Weather::CLEAR_SKY));
    EXPECT_FALSE(seen(DayPhase::NIGHT, Weather::OVERCAST));
    EXPECT_FALSE(seen(DayPhase::EVENING, Weather::CLEAR_SKY));
}

TEST(DialogueDirector, SpeaksOfTheRainOnceThePlayerLooksUp) {
    Room room;
    room.pool("remark_rain", "下雨了");
    Sky& sky = room.tree.root().make<Sky>("OutsideVista", DayPhase::DAY);
    bool close = true;
    room.director.in_close_up = [&] { return close; };
    // Lets the director see the clear sky first, so that the rain counts as a change.
    room.run(5.0);
    sky.now_weather = Weather::RAIN;
    // The remark is held back for the whole close-up but not lost: two seconds after it ends, the
    // line comes.
    room.run(30.0);
    EXPECT_EQ(room.heard(), "");
    close = false;
    room.run(2.0);
    EXPECT_EQ(room.heard(), "~下雨了 ");
}

TEST(DialogueDirector, ATalkHoldsThePlayersTouchesOnlyWhileItShows) {
    Room room;
    room.topic("pet", say("a", "盖章") + R"({"id": "w", "type": "wait", "event": "petted"}, )" +
                          say("b", "歪了") + END);
    bool listening = false;
    room.director.listening_changed.connect([&](bool on) { listening = on; });
    EXPECT_TRUE(room.director.start_topic("pet"));
    EXPECT_TRUE(listening && !room.input.allows_world_input() && room.page.closable);
    // Moves on from the first line to the wait node. There the page hides and world input is given
    // back while the talk itself is still running.
    room.page.continue_requested.emit();
    EXPECT_TRUE(!listening && room.input.allows_world_input()) << "or nobody could pet it";
    EXPECT_FALSE(room.page.is_showing());
    // The touch counts as the event "petted" that the wait node asks for, so the talk resumes at
    // "b".
    room.director.on_touch();
    EXPECT_EQ(room.page.shown, "歪了");
    room.page.continue_requested.emit();
    EXPECT_TRUE(room.input.allows_world_input() && !room.director.is_busy());
}

TEST(DialogueDirector, ATalkWaitsForThePageThatWasOpenedDuringAWordByTheWay) {
    Room room;
    bool free = true;
    room.director.user_free = [&free] { return free; };
    room.topic("bell",
               say("a", "能说话了吗？") + R"({"id": "e", "type": "end", "next_topic": "story"})",
               R"("ambient": true, )");
    room.topic("story", say("a", "鸦攒了一句") + END);
    EXPECT_TRUE(room.director.start_topic("bell"));
    free = false;
    // The murmur ends while the player is occupied. Its next_topic is kept for later: nothing runs
    // for five seconds, and "story" starts once the player is free.
    room.page.auto_elapsed.emit();
    room.run(5.0);
    EXPECT_FALSE(room.director.is_busy());
    free = true;
    room.run(1.0);
    EXPECT_EQ(room.director.current_topic(), "story");
}

TEST(DialogueDirector, AShortLineNeverTakesAQuestionAway) {
    Room room(R"({"pools": {"touch": "touch"}})");
    room.pool("touch", "汪");
    room.topic("ask", R"({"id": "q", "type": "choice", "options": [
        {"id": "a", "text": {"zh": "在"}, "next": "w"}, {"id": "b", "text": {"zh": "不在"}}]},
        {"id": "w", "type": "wait", "event": "petted", "next": "end"}, )" +
                          std::string(END));
    room.director.start_topic("ask");
    // The question is still on the page, so the bark is refused and "?" stays. Choosing "a" leads
    // to the wait node, where the page is empty and a bark may use it.
    EXPECT_FALSE(room.director.play_bark("touch"));
    EXPECT_EQ(room.page.shown, "?");
    room.page.option_chosen.emit("a");
    EXPECT_TRUE(room.director.play_bark("touch")) << "a waiting talk leaves room for one";
    room.page.auto_elapsed.emit();
    EXPECT_FALSE(room.page.is_showing());
    // Only the bark has gone; the talk underneath still waits to be petted.
    EXPECT_TRUE(room.director.is_busy());
}

TEST(DialogueDirector, AQuestionThatIsClosedHasItsOwnEnd) {
    Room room;
    room.topic("ask",
               R"({"id": "q", "type": "choice", "on_ignore": "b", "options": [
        {"id": "a", "text": {"zh": "在"}}, {"id": "c", "text": {"zh": "不在"}}]}, )" +
                   say("b", "不急") + END,
               R"("moment": "arrive", )");
    room.director.start_topic("ask");
    // Closing does not end this talk but takes the on_ignore path to "b", so the player still gets
    // a closing line.
    room.director.close();
    EXPECT_EQ(room.page.shown, "不急");
}

TEST(DialogueDirector, AQuestionThatNobodyAnswersLetsTheCrowGoAndWaitsOverItsHead) {
    const std::string nodes = say("a", "扣子借你") + R"({"id": "q", "type": "choice", "options": [
        {"id": "a", "text": {"zh": "收下"}}, {"id": "b", "text": {"zh": "不用"}}]}, )" +
                              END;
    Room room;
    // The cooldown of an hour has not passed when the talk is reopened below, so taking up an
    // unanswered question must not be stopped by it.
    room.topic("lends", nodes, R"("repeat": {"cooldown_h": 1}, )");
    room.director.start_topic("lends");
    room.page.continue_requested.emit();
    // The touch restarts the count. Without it the question would have been up for 340 s; with it
    // only 170 s count, and it goes after another 12, about 182 s after the touch.
    room.run(170.0);
    InputEvent touch{.kind = InputEvent::Kind::touch, .position = {5.0f, 5.0f}, .pressed = true};
    room.tree.dispatch(touch);
    room.run(170.0);
    EXPECT_EQ(room.page.shown, "?") << "somebody is there and thinks about it";
    room.run(12.0);
    EXPECT_TRUE(!room.director.is_busy() && room.input.allows_world_input());
    ASSERT_TRUE(room.director.has_pending_hook());
    room.heard();
    room.director.open_chat(true);
    // The talk is taken up from its first line and not from the open question, so the player hears
    // again what it is about.
    EXPECT_EQ(room.heard(), "扣子借你 ");
    room.director.close();
    EXPECT_FALSE(room.director.has_pending_hook()) << "the player does not want to answer";
}

TEST(DialogueDirector, AHalfWrittenAnswerIsNotTakenAway) {
    Room room;
    room.topic("asks", std::string(R"({"id": "q", "type": "input", "field": "greeting",
        "max_len": {"zh": 8}, "placeholder": {"zh": "写"}, "submit_label": {"zh": "好"}}, )") +
                           END);
    ASSERT_TRUE(room.director.start_topic("asks"));
    InputEvent typed{.kind = InputEvent::Kind::text};
    typed.text = "慢慢";
    room.tree.dispatch(typed);
    // Far longer than the roughly 182 s after which an untouched question gives up, so it is the
    // typed text that keeps this one open.
    room.run(400.0);
    EXPECT_TRUE(room.director.is_busy());
}

TEST(DialogueDirector, WhatHasHappenedLetsLaterWaitsPass) {
    Room room;
    room.topic("tea",
               R"({"id": "w", "type": "wait", "event": "learned"}, )" + say("b", "好") + END);
    // Recorded before the talk starts. The wait node finds its event in the saved state and passes
    // at once, without a new signal.
    room.event("learned");
    EXPECT_TRUE(room.director.start_topic("tea"));
    EXPECT_EQ(room.page.shown, "好");
}

TEST(DialogueDirector, ATalkGoesOnWhenNobodyDoesWhatItWaitsFor) {
    Room room;
    room.topic("pet", R"({"id": "w", "type": "wait", "event": "petted", "timeout_s": 6,
                             "on_timeout": "b"}, )" +
                          say("b", "算了") + END);
    ASSERT_TRUE(room.director.start_topic("pet"));
    // Half a second short of the 6 s timeout; the next run crosses it and the talk continues at
    // on_timeout.
    room.run(5.5);
    EXPECT_FALSE(room.page.is_showing());
    room.run(1.0);
    EXPECT_EQ(room.page.shown, "算了");
}

TEST(DialogueDirector, AHeldFirstLineShowsWhenTheCameraIsThereOrLate) {
    Room room;
    room.topic("a", say("a", "来") + END);
    room.director.hold_first_line = true;
    room.director.start_topic("a");
    EXPECT_FALSE(room.page.is_showing());
    room.director.release_first_line();
    EXPECT_EQ(room.page.shown, "来");
    room.director.close();
    // The hold is still in force for this second start. Nobody releases it now, and the line shows
    // by itself after about 4 s: not yet at 3.8, but by 4.2.
    room.director.start_topic("a");
    room.run(3.8);
    EXPECT_FALSE(room.page.is_showing());
    room.run(0.4);
    EXPECT_EQ(room.page.shown, "来");
}

TEST(DialogueDirector, ANewDayBeginsAfterAPauseAndAfterTheTalkThatItInterrupted) {
    Room room;
    room.topic("old", say("a", "昨天") + END);
    room.topic("open", say("a", "今天") + END,
               R"("moment": "arrive", "manual": false, "mainline_open": true,
                  "repeat": {"daily_once": true}, )");
    room.director.arrive();
    EXPECT_EQ(room.heard(), "今天 ");
    room.page.continue_requested.emit();
    room.director.start_topic("old");
    // The first pause is 29 minutes on the same day and brings nothing. The second is 30 minutes
    // plus a full day, and the opening is due again.
    for (const auto& [minutes, day_later, said] :
         {std::tuple(29, 0, ""), std::tuple(30, 24 * 60, "今天 ")}) {
        room.heard();
        room.director.set_paused(true);
        room.session.now += 60 * (minutes + day_later);
        room.director.set_paused(false);
        // Coming back must not cut off "old", which is still on the page. Only after its last line
        // is continued does the new day's opening appear.
        EXPECT_TRUE(room.director.is_busy());
        if (day_later)
            room.page.continue_requested.emit();
        room.run(0.1);
        EXPECT_EQ(room.heard(), said) << minutes;
    }
}

TEST(DialogueDirector, AClockThatWasAheadSilencesNobody) {
    constexpr std::int64_t DAY_S = 86400;
    Room room;
    room.topic("open", say("a", "今天") + END,
               R"("moment": "arrive", "manual": false, "repeat": {"daily_once": true}, )");
    const std::int64_t today = room.session.now;
    // The clock starts 300 days ahead, so the onboarding event and the record of today's opening
    // are both saved with dates in the future.
    room.session.begin_at(today + 300 * DAY_S);
    room.event("onboarding_done");
    room.director.arrive();
    room.page.continue_requested.emit();
    EXPECT_EQ(room.heard(), "今天 ");
    room.session.begin_at(today);  // set right, and the app started again
    room.director.arrive();
    // With the clock set right the onboarding lies ahead of now. The story day must still be 1 and
    // not some large negative count.
    EXPECT_EQ(room.director.story_day(), 1);
    room.session.now += DAY_S;
    room.director.arrive();
    // Covers both arrivals since the clock was corrected: the opening is heard exactly once,
    // despite a record dated 300 days later.
    EXPECT_EQ(room.heard(), "今天 ");
}

TEST(DialogueDirector, AHookIsMurmuredAndItsMarkOpensTheScene) {
    Room room(R"({"hook_after_min": 1, "pacing": {"on": true, "idle_s": 0},
                  "mainline": [{"scene": "s_main", "hook": "s_hook"}]})");
    room.topic("s_main", say("a", "正题") + END, R"("repeat": "once", )");
    // An ambient topic whose second line writes the mark for s_main. After the first line there is
    // nothing pending yet; the mark is there once the murmur is over.
    room.topic("s_hook",
               say("a", "嗯", R"(, "next": "b")") + say("b", "咦", R"(, "next": "end", "writes": [
                       {"op": "mark", "id": "s_main", "topic": "s_main"}])") +
                   END,
               R"("start": "a", "ambient": true, )");
    room.event("onboarding_done", 30);
    room.director.arrive();
    // hook_after_min is 1, so nothing may be said at 58 s, and the murmur has begun by 62 s.
    room.run(58.0);
    EXPECT_EQ(room.heard(), "");
    room.run(4.0);
    EXPECT_EQ(room.heard(), "~嗯 ");
    EXPECT_FALSE(room.director.has_pending_hook());
    room.page.auto_elapsed.emit();
    room.page.auto_elapsed.emit();
    EXPECT_EQ(room.heard(), "~咦 ");
    EXPECT_TRUE(room.director.has_pending_hook());
    room.director.open_chat(true);
    EXPECT_EQ(room.heard(), "正题 ");
    // s_main may play only once, but closing it early does not count as played, so the mark
    // returns. Continuing to the end uses it up.
    room.director.close();
    EXPECT_TRUE(room.director.has_pending_hook()) << "what was broken off can be taken up again";
    room.director.open_chat(true);
    room.page.continue_requested.emit();
    EXPECT_FALSE(room.director.has_pending_hook());
    EXPECT_FALSE(room.director.main_due()) << "one a day";
}

TEST(DialogueDirector, WhatHasPassedIsNoNewsAnyMore) {
    Room room;
    room.event("onboarding_done", 30);
    room.director.note_session_end();
    const auto news = [&](const char* id) {
        return dialogue::Conditions::evaluate(Json::object({{"day_event", id}}),
                                              room.director.runner->context());
    };
    // Moves the clock, sets the garden and arrives, in that order, because arriving is when the
    // director takes stock of what is new.
    const auto visit = [&](int hours, int stage) {
        room.session.now += hours * 3600;
        room.session.put(
            "garden", Json::object({{"planted", true}, {"stage", stage}, {"last_growth_at", 0}}));
        room.director.arrive();
    };
    room.director.runner->commit_ops(
        {dialogue::change("day", {{"id", "saw_rain"}, {"at", room.session.now}})});
    // The visits lie 24, 25 and 49 hours after the rain was noted. It is still news on the
    // following day and no longer on the one after. The peanuts stop being news as soon as the
    // garden is back at stage 0.
    visit(24, 4);
    EXPECT_TRUE(news("peanut_ready") && news("saw_rain"));
    visit(1, 0);
    EXPECT_FALSE(news("peanut_ready")) << "they have been pulled";
    EXPECT_TRUE(news("saw_rain"));
    visit(24, 0);
    EXPECT_FALSE(news("saw_rain")) << "two days ago";
    // The photo is added before the session ends and has to be news at the next arrival, a day
    // later.
    room.session.put("collection", read(R"({"photos": {"a": {}}, "frame_bindings": {}})"));
    room.director.note_session_end();
    visit(24, 0);
    EXPECT_TRUE(news("photo_added"));
}

TEST(DialogueDirector, QuestionsComeOneADayAndNotTooSoon) {
    Room room(R"({"ask_triggers": ["lamp_on"]})");
    const auto ask = [&](const char* id, const char* group) {
        room.topic(id, say("a", "叫什么") + END,
                   std::string(R"("type": "teach", "ask": {"on": ["lamp_on"], "group": ")") +
                       group + R"("}, )");
    };
    ask("lamp", "names");
    ask("cup", "names");
    // 19 hours after the onboarding is too soon; one hour more makes it 20 and the question is
    // allowed.
    room.event("onboarding_done", 19);
    EXPECT_FALSE(room.director.consider_asks("lamp_on"));
    room.session.now += 3600;
    EXPECT_TRUE(room.director.consider_asks("lamp_on"));
    EXPECT_EQ(room.director.pending_mark()["topic"].to_text(), "cup");
    room.director.open_chat(true);
    room.page.continue_requested.emit();
    // The hours add up from the answered question: at 2 and at 62 the trigger is turned down, at
    // 74 it raises a mark again. Both questions share the group "names", for which a single day's
    // wait is not enough.
    for (const auto& [hours, raised] :
         {std::pair(2, false), std::pair(60, false), std::pair(12, true)}) {
        room.session.now += hours * 3600;
        EXPECT_EQ(room.director.consider_asks("lamp_on"), raised) << hours;
    }
}

TEST(DialogueDirector, TheFirstDaysNeverRunAheadAndCatchUp) {
    Room room(R"({"initiative_mode": "minimal", "first_days": {"days": [
        {"day": 1, "opening": "one"}, {"day": 2, "opening": "two", "main": "s_main", "whole": true},
        {"day": 3, "opening": "three"}]}, "mainline": [{"scene": "s_main", "hook": "s_hook"}]})");
    for (const char* id : {"one", "two", "three", "s_main", "s_hook"})
        room.topic(id, say("a", id) + END, R"("moment": "arrive", "repeat": "once", )");
    room.pool("greet", "到了");
    room.event("onboarding_done");
    // The day they met, then one entry a day; the missed scene takes the fourth day.
    for (const auto& [said, then] :
         {std::pair{"", ""}, {"one ", ""}, {"two ", ""}, {"~到了 ", "s_hook "}}) {
        room.director.arrive();
        room.run(4.0);
        EXPECT_EQ(room.heard(), said) << "day " << room.director.story_day();
        // Ends the greeting, which is a passing line; the hook follows only after that. The later
        // continue closes a talk that is still on the page.
        room.page.auto_elapsed.emit();
        room.run(1.0);
        EXPECT_EQ(room.heard(), then) << "once the greeting is gone";
        room.page.continue_requested.emit();
        room.director.arrive();
        EXPECT_EQ(room.heard(), "") << "once a day";
        room.session.now += 24 * 3600;
    }
}

TEST(DialogueDirector, AHiddenPeanutIsFoundOnce) {
    Room room;
    room.topic("act_peanut_found", say("a", "找到了") + END);
    int changes = 0;
    room.director.peanut_hidden_changed.connect([&](bool) { ++changes; });
    EXPECT_FALSE(room.director.peanut_found(true));
    EXPECT_TRUE(room.director.hide_peanut_now());
    EXPECT_TRUE(room.director.hide_peanut_now()) << "one at a time";
    EXPECT_TRUE(room.director.peanut_placed("behind_pot"));
    // A find that cannot be saved must report failure and leave the peanut hidden, so that the
    // same call succeeds once there is room again.
    room.session.disk_full = true;
    EXPECT_FALSE(room.director.peanut_found(true));
    room.session.disk_full = false;
    EXPECT_TRUE(room.director.peanut_found(true));
    EXPECT_FALSE(room.director.peanut_found(true));
    // One change for hiding and one for finding. The repeated hide, the placing and the failed
    // attempts must not signal anything.
    EXPECT_EQ(changes, 2);
    EXPECT_EQ(room.page.shown, "找到了");
    EXPECT_EQ(room.director.recent_peanut_spots(), std::vector<std::string>({"behind_pot"}));
}
