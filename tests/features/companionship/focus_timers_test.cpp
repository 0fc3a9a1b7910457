/*
 * Checks the player's list of focus timers: the lines that describe a timer, what put() and
 * remove() do to the stored list, and how a stored breathing choice is turned into a usable one.
 * The list lives in the shared device settings, so the fixture empties that entry before and after
 * each test.
 */
#include "features/companionship/focus_timers.h"

#include <gtest/gtest.h>

#include "core/device_settings.h"

namespace {

using How = FocusTimer::How;

struct FocusTimers : testing::Test {
    FocusTimers() { forget(); }
    ~FocusTimers() override { forget(); }
    static void forget() { DeviceSettings::shared().set_value("ui", "focus_timers", {}); }
    static std::vector<std::string> ids() {
        std::vector<std::string> all;
        for (const FocusTimer& timer : focus_timers::all())
            all.push_back(timer.id);
        return all;
    }
};

}  // namespace

TEST_F(FocusTimers, TellWhatTheyDo) {
    EXPECT_EQ(focus_timers::find("study").summary(), "番茄钟 25 分 · 歇 5 分");
    EXPECT_EQ(focus_timers::find("rest").summary(), "倒数 15 分");
    EXPECT_EQ(focus_timers::find("read").summary(), "正着数，不设时间");
    EXPECT_EQ(focus_timers::find("write").crow_line(), "乌鸦在大书上读书 · 雨声");
    FocusTimer rest = focus_timers::find("rest");
    // Wind is named before room in the line, though room comes first here.
    rest.mix = {{"room", 0.2}, {"wind", 1.0}};
    EXPECT_EQ(rest.crow_line(), "乌鸦在窗台打盹 · 风、屋里");
}

TEST_F(FocusTimers, KeepWhatThePlayerMadeOfThem) {
    FocusTimer mine = focus_timers::find("write");
    mine.focus_min = 40;
    mine.mix = {{"wind", 0.35}};
    focus_timers::put(mine);
    FocusTimer fresh = focus_timers::fresh();
    fresh.how = How::COUNTDOWN;
    focus_timers::put(fresh);
    // A changed timer keeps its place in the list, and a new one goes to the end.
    EXPECT_EQ(ids(), (std::vector<std::string>{"study", "write", "read", "rest", fresh.id}));
    EXPECT_EQ(focus_timers::find("write").focus_min, 40);
    EXPECT_EQ(focus_timers::find("write").mix, mine.mix);
    EXPECT_EQ(focus_timers::find(fresh.id).how, How::COUNTDOWN);

    // ids() returns a list of its own, so removing does not disturb the loop.
    for (const std::string& id : ids())
        focus_timers::remove(id);
    EXPECT_EQ(ids(), (std::vector<std::string>{"study", "write", "read", "rest"}))
        << "there is always something to begin with";
}

TEST_F(FocusTimers, SayWhenTheyCouldNotBeKept) {
    const std::string path = DeviceSettings::shared().path();
    // /dev/null is no directory, so no file can be made below it and the write has to fail.
    DeviceSettings::use_path("/dev/null/settings.cfg");
    EXPECT_FALSE(focus_timers::put(focus_timers::fresh()));
    DeviceSettings::use_path(path);
    EXPECT_TRUE(focus_timers::put(focus_timers::fresh()));
}

TEST_F(FocusTimers, BreatheInAWayThatExists) {
    // A missing choice falls back on the mode: box with 1 for study, scrunch with 5 for relax. The
    // unknown kind hum becomes the mode's box but keeps its amount of 3, and an amount of 4 for
    // sigh comes back as 5.
    struct {
        const char *mode, *stored;
        bool on;
        const char* kind;
        int amount;
    } constexpr CASES[]{{"study", "null", true, "box", 1},
                        {"relax", "null", true, "scrunch", 5},
                        {"study", R"({"kind": "sigh", "amount": 4})", true, "sigh", 5},
                        {"study", R"({"kind": "hum", "amount": 3})", true, "box", 3},
                        {"relax", R"({"on": false})", false, "scrunch", 5}};
    for (const auto& row : CASES) {
        SCOPED_TRACE(row.stored);
        const FocusTimer::Breath breath =
            FocusTimer{.mode = row.mode, .breath = Json::parse(row.stored).value}.breath_of();
        EXPECT_EQ(breath.on, row.on);
        EXPECT_EQ(breath.kind, row.kind);
        EXPECT_EQ(breath.amount, row.amount);
    }
}
