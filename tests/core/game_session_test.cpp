/*
 * Plays the life of a saved profile on a real folder: commit, restart, read back. start() builds a
 * new scene tree and session, so what a test sees after it has come through the disk. Faults come
 * from swapping the session's store or from a FaultyDisk, and the tests then compare the state in
 * memory with what the next start loads. Arguments and device settings belong to the whole
 * process, so start() sets both anew.
 */
#include "core/game_session.h"

#include <filesystem>

#include <gtest/gtest.h>

#include "core/device_settings.h"
#include "core/profile_schema.h"
#include "core/trial_profile.h"
#include "core/usage_log.h"
#include "platform/device/system_info.h"
#include "platform/tree/scene_tree.h"
#include "support/faulty_disk.h"

namespace {

using testing::Test;

// Starts the app again and again on one player's folder.
class GameSessionTest : public Test {
protected:
    void SetUp() override {
        normal_ = arguments();
        UsageLog::shared();  // it keeps the disk on which it is made: not one that soon fails
        start();
    }

    // Begins from the arguments saved in SetUp, so switches of an earlier start do not add up.
    // Arguments and settings path come before the session, which chooses its profile by them.
    // References to an earlier session are dead after this call, because its tree is replaced.
    GameSession& start(std::vector<std::string> switches = {}) {
        Arguments given = normal_;
        given.user = std::move(switches);
        set_arguments(given);
        DeviceSettings::use_path(DeviceSettings::default_path());
        tree_ = std::make_unique<SceneTree>();
        return tree_->root().make<GameSession>("GameSession");
    }
    GameSession& session() { return *tree_->root().find<GameSession>("GameSession"); }

    // Changes a copy of the wallet and hands it back whole, so its other entries stay. The default
    // revision lets the commit through whatever the current one is.
    bool pay(int peanuts, std::int64_t revision = GameSession::ANY_REVISION) {
        Json wallet = session().section("wallet");
        wallet.set("peanuts", peanuts);
        return session().commit_sections({{"wallet", wallet}}, revision);
    }
    std::int64_t peanuts() { return session().view("wallet")["peanuts"].to_int(); }
    std::int64_t revision() { return session().snapshot()["revision"].to_int(); }
    std::string stored_kind() {
        return DeviceSettings::shared().get_value("launch", "profile").to_text();
    }

    Files files;

private:
    Arguments normal_;
    std::unique_ptr<SceneTree> tree_;
};

// Fails without touching a disk. The session passes the error set here on to the listeners of
// storage_failed.
class RefusingStore final : public ProfileStore {
public:
    RefusingStore() : ProfileStore("nowhere") { last_error = "Injected failure"; }
    bool save_profile(const Json&) override { return false; }
};

}  // namespace

TEST_F(GameSessionTest, KeepsWhatWasCommitted) {
    std::vector<std::string> heard;
    session().state_changed.connect([&](const auto& sections) { heard = sections; });
    EXPECT_EQ(session().load_status, "new");
    ASSERT_TRUE(session().commit_sections(
        {{"memories", Json::object()}, {"events", Json::object({{"met", Json::object()}})}}));
    EXPECT_EQ(heard, (std::vector<std::string>{"memories", "events"}));
    // An empty commit names no section, yet it tells the listeners and raises the revision: with
    // the one before, the 5 and the listener's 6 it makes the four counted below.
    ASSERT_TRUE(session().commit_sections({}));
    EXPECT_TRUE(heard.empty());

    // A listener's own commit is a whole one.
    session().state_changed.connect([&](const auto&) {
        // The check for 5 ends the recursion, since the inner commit calls this listener again
        // with 6.
        if (peanuts() == 5) {
            EXPECT_TRUE(pay(6));
        }
    });
    ASSERT_TRUE(pay(5));
    EXPECT_EQ(revision(), 4);

    start();
    EXPECT_EQ(session().load_status, "loaded");
    EXPECT_EQ(peanuts(), 6);
    EXPECT_EQ(revision(), 4);
    EXPECT_TRUE(session().view("events").contains("met"));
}

TEST_F(GameSessionTest, ASaveWithTheHighestRevisionGoesOn) {
    ASSERT_TRUE(pay(5));
    Json edited = session().snapshot();
    // The revision is already at its top, yet both payments must be stored and the later one found
    // by the next start.
    edited.set("revision", Schema::LARGEST_WHOLE);
    ASSERT_TRUE(files.replace(session().storage->path, edited.dump()));
    start();
    EXPECT_TRUE(pay(6) && pay(7)) << session().last_error;
    start();
    EXPECT_EQ(peanuts(), 7);
}

TEST_F(GameSessionTest, ARefusedCommitChangesNothing) {
    std::string told;
    session().storage_failed.connect([&](const std::string& message) { told = message; });
    ASSERT_TRUE(pay(5));
    const Json before = session().snapshot();

    Json ripe = session().section("garden");
    ripe.set("stage", 5);
    // The revision -1 lets the first four rows through to the check of their contents. The last
    // row changes nothing and is refused for its revision alone: 0 is given while the profile
    // stands at 1 after one payment.
    const struct {
        Json changes;
        std::int64_t revision;
        const char* reason;
    } cases[] = {
        {Json::object({{"wallet", Json::array({1})}}), -1, "Invalid state section"},
        {Json::object({{"settings", Json::object()}}), -1, "Invalid state section"},
        {Json::object({{"revision", 7}}), -1, "Invalid state section"},
        {Json::object({{"garden", ripe}}), -1, "Invalid garden state"},
        {Json::object(), 0, "Profile changed before this operation completed"},
    };
    for (const auto& row : cases) {
        EXPECT_FALSE(session().commit_sections(row.changes, row.revision));
        EXPECT_EQ(told, row.reason);
        EXPECT_EQ(session().last_error, row.reason);
    }

    // The real store is kept aside and put back, so the same session can show that a failed save
    // left its state as it was.
    auto real = std::exchange(session().storage, std::make_unique<RefusingStore>());
    EXPECT_FALSE(pay(6));
    EXPECT_EQ(told, "Injected failure");
    session().storage = std::move(real);
    EXPECT_EQ(session().snapshot(), before);
    // Revision 1 still matches, because the refusals did not count, and a success clears the last
    // error.
    EXPECT_TRUE(pay(6, 1));
    EXPECT_EQ(session().last_error, "");
}

TEST_F(GameSessionTest, NeverWritesOverWhatItCannotRead) {
    const std::string path = session().storage->path;
    // The higher schema version makes the session read-only, and the file must stay the same byte
    // for byte.
    const std::string newer = R"({"schema_version": 2, "wallet": "a bank"})";
    ASSERT_TRUE(files.replace(path, newer));
    start();
    EXPECT_TRUE(session().read_only);
    EXPECT_FALSE(pay(5));
    EXPECT_EQ(session().last_error, "Profile is not writable; original files preserved");
    std::string found;
    ASSERT_TRUE(files.read(path, found));
    EXPECT_EQ(found, newer);
}

TEST_F(GameSessionTest, ChoosesTheProfileByTheSwitches) {
    // The rows build on each other through the stored kind: --demo is remembered, so the start
    // without switches after it is a demo again. --qa wins over --demo and is not remembered.
    const struct {
        std::vector<std::string> switches;
        const char* kind;
        const char* remembered;  // for the next start
    } cases[] = {
        {{}, "player", ""},
        {{"--qa", "--demo"}, "qa", ""},
        {{"--demo"}, "demo", "demo"},
        {{}, "demo", "demo"},
        {{"--player"}, "player", "player"},
        {{"--gameplay-qa"}, "player", "player"},
        {{"--qa", "--gameplay-qa"}, "qa", "player"},
    };
    for (const auto& row : cases) {
        EXPECT_EQ(start(row.switches).profile_kind, row.kind);
        EXPECT_EQ(stored_kind(), row.remembered);
    }
    EXPECT_EQ(session().storage->path, user_path("profiles/qa/gameplay_test/profile_v1.json"));
    // With --qa alone, a start gets a folder of its own, which the next start leaves in place.
    // After nine more saved runs it is gone.
    const std::string first_run = start({"--qa"}).storage->path;
    ASSERT_TRUE(pay(5) && files.exists(first_run));
    EXPECT_NE(start({"--qa"}).storage->path, first_run);
    EXPECT_TRUE(files.exists(first_run)) << "whoever ran it may look at what it saved";
    for (int run = 0; run < 9; ++run) {
        start({"--qa"});
        ASSERT_TRUE(pay(5));
    }
    EXPECT_FALSE(files.exists(folder_of(first_run)));
}

TEST_F(GameSessionTest, TakesOverTheLayoutOfAnOlderVersion) {
    ASSERT_TRUE(files.write(user_path("layout_v1.json"), R"({"version": 1, "items": {
        "cup": {"surface_id": "desk", "uv": [0.5, 0.5], "turns": 2.0}}})"));
    start();
    // The import is itself a commit, hence revision 1 before anything was paid.
    EXPECT_EQ(revision(), 1);
    EXPECT_EQ(session().view("layout")["items"]["cup"]["turns"].kind(), Json::Kind::integer);

    files.remove_all(user_path("profiles"));
    static FaultyDisk disk(1);  // for whoever keeps its files
    // With a full disk the import fails and must not count as done. The payment then creates a
    // profile without the layout, and the start after it takes the old file over into that
    // profile.
    disk.full = true;
    start();
    EXPECT_EQ(revision(), 0);
    disk.full = false;
    ASSERT_TRUE(pay(5));
    start();
    EXPECT_TRUE(session().view("layout")["items"].contains("cup"));

    files.remove_all(user_path("profiles"));
    // One item that is no object spoils the whole import.
    ASSERT_TRUE(files.write(user_path("layout_v1.json"), R"({"version": 1, "items": {"cup": 1}})"));
    start();
    EXPECT_EQ(revision(), 0);
    EXPECT_EQ(session().last_error, "Legacy layout is invalid; original preserved");
    EXPECT_TRUE(files.exists(user_path("layout_v1.json")));
}

TEST_F(GameSessionTest, ErasesThePlayersDataAndKeepsAFewPreferences) {
    Json metadata = session().section("metadata");
    metadata.set("preferences", Json::object({{"sfx_volume", 0.4}, {"companion_rest_min", 5}}));
    ASSERT_TRUE(session().commit_sections({{"metadata", metadata}}));
    ASSERT_TRUE(pay(5));
    for (const char* own : {"profiles/player/photos/.hidden", "snapshots/one.png", "keep/mine"}) {
        ASSERT_TRUE(files.make_folder(folder_of(user_path(own))));
        ASSERT_TRUE(files.write(user_path(own), "x"));
    }
    DeviceSettings::shared().set_value("legal", "accepted", 1);
    DeviceSettings::shared().set_value("display", "quality", "low");
    int erased = 0;
    session().data_erased.connect([&] { ++erased; });

    EXPECT_TRUE(session().erase_all_data().ok);
    EXPECT_EQ(erased, 1);
    EXPECT_EQ(peanuts(), 0);
    // An erased session takes no more commits; the app has to start again first.
    EXPECT_FALSE(pay(1));
    EXPECT_EQ(files.list(user_folder()), (std::vector<std::string>{"device_settings.cfg", "keep"}));

    start();
    EXPECT_EQ(session().load_status, "new");
    EXPECT_EQ(revision(), 0);
    // sfx_volume survives and companion_rest_min does not; in the device settings display/quality
    // stays and legal/accepted goes.
    EXPECT_EQ(session().view("metadata")["preferences"], Json::object({{"sfx_volume", 0.4}}));
    EXPECT_FALSE(DeviceSettings::shared().has_value("legal", "accepted"));
    EXPECT_TRUE(DeviceSettings::shared().has_value("display", "quality"));
}

TEST_F(GameSessionTest, AnEraseThatFailsEarlyLeavesTheProfile) {
    ASSERT_TRUE(pay(5));
    static FaultyDisk disk(1);  // for whoever keeps its files
    DeviceSettings::use_path(user_path("settings"));
    disk.below = user_path("settings");
    disk.chance = 1.0f;
    Json metadata = session().section("metadata");
    metadata.set("preferences", Json::object({{"sound_enabled", false}}));
    ASSERT_TRUE(session().commit_sections({{"metadata", metadata}}));

    const GameSession::EraseResult result = session().erase_all_data();
    EXPECT_FALSE(result.ok);
    // The failed path is named, and the session goes on taking commits, unlike after an erase that
    // worked.
    EXPECT_EQ(result.failed, std::vector<std::string>{user_path("settings")});
    EXPECT_TRUE(pay(6));
    start();
    EXPECT_EQ(peanuts(), 6);

    start({"--qa"});
    EXPECT_FALSE(session().erase_all_data().ok);
    start();
    EXPECT_EQ(peanuts(), 6);
}

TEST_F(GameSessionTest, ErasesASaveThatLiesOnAnotherDisk) {
    const std::string elsewhere = user_path("other_disk");
    // The profiles folder becomes a link to another place. Removing the link alone would leave the
    // save behind, so the target must end up empty.
    ASSERT_TRUE(pay(5) && pay(6) && files.rename(user_path("profiles"), elsewhere));
    std::filesystem::create_directory_symlink(elsewhere, user_path("profiles"));
    EXPECT_TRUE(session().erase_all_data().ok);
    EXPECT_TRUE(files.list(elsewhere).empty());
}

// The disk dies at each call in turn, as if the app were killed there.
TEST_F(GameSessionTest, AnEraseCutShortGoesOnAtTheNextStart) {
    const std::string photo = user_path("profiles/player/photos/one.jpg");
    bool finished = false;
    // Calls are counted from 0. If an erase needed 3 calls, rounds 0 to 2 would be cut short, and
    // round 3 would find 3 <= 3, having met no fault, and end the loop.
    for (int call = 0; !finished; ++call) {
        SCOPED_TRACE(call);
        ASSERT_TRUE(pay(5) && pay(6) && files.make_folder(folder_of(photo)) &&
                    files.write(photo, "x"));
        {
            FaultyDisk disk(1);
            disk.dies_at = call;
            session().erase_all_data();
            finished = disk.calls <= call;
        }
        start();
        // Two outcomes are allowed: 6 peanuts with the photo, or a new profile without it. A save
        // without its photo, or the reverse, fails.
        const bool all = peanuts() == 6 && files.exists(photo);
        const bool nothing = session().load_status == "new" && !files.exists(photo);
        ASSERT_TRUE(all || nothing) << session().load_status;
        // An erase that was cut short must not run again over data saved since, so this payment
        // has to survive another start.
        ASSERT_TRUE(pay(1));
        start();
        ASSERT_EQ(peanuts(), 1) << "what came after the erase stays";
    }
}

TEST_F(GameSessionTest, LooksAreTakenOfACopy) {
    ASSERT_TRUE(pay(5));
    // The lookdev session opens with the player's 5 peanuts, but its payment and its erase stay in
    // the copy.
    start({"--lookdev"});
    EXPECT_EQ(peanuts(), 5);
    ASSERT_TRUE(pay(7));
    EXPECT_TRUE(session().erase_all_data().ok);
    start();
    EXPECT_EQ(peanuts(), 5);
}

TEST_F(GameSessionTest, ATrialLeavesTheRealProfileAlone) {
    if (!debug_build())
        GTEST_SKIP() << "a release build has no trial";
    ASSERT_TRUE(pay(5));
    Trial::enter(nullptr);
    Trial::enter(nullptr);
    start();
    EXPECT_EQ(session().profile_kind, "trial");
    EXPECT_EQ(session().load_status, "new");
    ASSERT_TRUE(pay(7));

    // Erasing there starts the trial anew and takes nothing else.
    EXPECT_TRUE(session().erase_all_data().ok);
    start();
    EXPECT_EQ(session().profile_kind, "trial");
    EXPECT_EQ(peanuts(), 0);

    Trial::leave(nullptr);
    start();
    EXPECT_EQ(session().profile_kind, "player");
    EXPECT_EQ(peanuts(), 5);

    Trial::enter(nullptr);
    // The flag is static, so it is put back right after the start that reads it. That start
    // returns to the player and removes the trial folder.
    Trial::assume_no_dev_tools = true;
    start();
    Trial::assume_no_dev_tools = false;
    EXPECT_EQ(session().profile_kind, "player");
    EXPECT_FALSE(files.exists(Trial::folder()));
}

TEST_F(GameSessionTest, HasTheDevicesTimeAgainOnceThePlayerHasSetItRight) {
    double now = 9000.0;
    const GameClock& clock = session().clock;
    session().clock.source = [&] { return now; };
    EXPECT_EQ(clock.now_unix(), 9000);
    // A source that jumps back does not pull the clock along; the comparison is not exact, since
    // time may run on meanwhile. Only the resume makes the clock take the source as it is.
    now = 1000.0;
    EXPECT_GE(clock.now_unix(), 9000);
    session().tree()->notify(Notice::resumed);
    EXPECT_EQ(clock.now_unix(), 1000);
}

TEST(GameClock, NeverRunsBackwardsNorStandsStill) {
    Clock::start({.by_frames = true});
    double now = 1000.9;
    const GameClock clock([&] { return now; }, [] { return GameClock::Zone{480, "CST"}; });
    EXPECT_EQ(clock.now_unix(), 1000);
    now = 990;
    EXPECT_EQ(clock.now_unix(), 1000);
    EXPECT_EQ(clock.elapsed_since(1005), 0);
    // 1000 seconds are 16 minutes and 40 seconds past midnight UTC, and a zone of 480 minutes adds
    // 8 hours: 08:16.
    const LocalTime local = clock.local_datetime();
    EXPECT_EQ(local.hour, 8);
    EXPECT_EQ(local.minute, 16);
    EXPECT_EQ(local.timezone_name, "CST");
    // While the source lags at 990, the advancing clock carries the time: 1000.9 and 5 seconds
    // give 1005. Once the source is ahead, it counts again.
    Clock::advance(5.0);
    EXPECT_EQ(clock.now_unix(), 1005);
    now = 1010.0;
    EXPECT_EQ(clock.now_unix(), 1010);
}

TEST(GameClock, SummerTimeMovesNoEveningToTheNextDay) {
    const char* before = std::getenv("TZ");
    // Copied, because setenv may make the pointer from getenv invalid. Later the pointer only
    // tells whether TZ was set.
    const std::string zone = before ? before : "";
    ::setenv("TZ", "CET-1CEST,M3.5.0,M10.5.0/3", 1);
    ::tzset();
    // July 10, 22:00 UTC, which is midnight there with two hours of summer time.
    Clock::start({.by_frames = true, .set_start = true, .start_unix = 1783720800.0});  // July
    const GameClock clock;
    EXPECT_EQ(clock.local_datetime().hour, 0);
    // This is 22:30 UTC. July's offset would make it 00:30 on the 11th, so the offset has to be
    // that of the asked date, one hour.
    constexpr std::int64_t JANUARY_EVENING = 1768084200;  // the 10th, 23:30 there
    EXPECT_EQ(date_text(clock.local_datetime_of(JANUARY_EVENING)), "2026-01-10");
    Clock::start({});
    before ? ::setenv("TZ", zone.c_str(), 1) : ::unsetenv("TZ");
    ::tzset();
}
