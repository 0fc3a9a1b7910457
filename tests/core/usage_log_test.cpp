/*
 * Checks a log of play events: which events and fields it accepts, how it writes them in batches
 * to one file a day, how it stays within its size, and when it may send anything. Most tests share
 * a fixture that empties a folder of their own and replaces the log's clock, so that they can move
 * the time by changing a number. The disk test uses a TestDisk instead, and calls use_root again
 * for the same folder to see what a new start would find.
 */
#include "core/usage_log.h"

#include <gtest/gtest.h>

#include "core/device_settings.h"
#include "core/privacy_consent.h"
#include "platform/device/arguments.h"
#include "platform/device/clock.h"
#include "platform/device/folders.h"
#include "support/test_disk.h"

namespace {

class UsageLogTest : public testing::Test {
protected:
    void SetUp() override {
        files.remove_all(user_path("usage_test"));
        // The clock reads the member each time it is asked, so a test moves the log's time just by
        // changing `now`.
        log.clock = [this] { return now; };
    }
    void TearDown() override { UsageLog::use_root(user_path("usage_test")).clear(); }

    Files files;
    std::int64_t now = 1'780'000'000;
    UsageLog& log = UsageLog::use_root(user_path("usage_test"));
};

}  // namespace

TEST_F(UsageLogTest, WritesOnlyWhatItsTableAllows) {
    // An unknown event is refused as a whole, an unknown field only left out. A value of the wrong
    // type is left out too: true is no number and 1 is no bool. Halves are rounded away from zero,
    // 12.5 to 13 and -2.5 to -3.
    const struct {
        const char* event;
        Json fields;
        Json written;  // null: refused
    } cases[] = {
        {"diary", Json::object({{"text", "secret"}}), {}},
        {"pet", Json::object({{"name", "crow"}}), Json::object({})},
        {"purchase", Json::object({{"item", "Cup"}, {"price", 12.5}}),
         Json::object({{"price", 13}})},
        {"watered", Json::object({{"buff", ""}}), Json::object({})},
        {"peanut_harvested", Json::object({{"bonus", true}}), Json::object({})},
        {"peanut_harvested", Json::object({{"bonus", -2.5}}), Json::object({{"bonus", -3}})},
        {"record_made", Json::object({{"has_photo", 1}, {"has_text", false}}),
         Json::object({{"has_text", false}})},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(row.event + row.fields.dump());
        const std::size_t before = log.events().size();
        EXPECT_EQ(log.record(row.event, row.fields), !row.written.is_null());
        ASSERT_EQ(log.events().size(), before + !row.written.is_null());
        if (row.written.is_null())
            continue;
        Json expected = row.written;
        // The log adds the name and the time itself, so they belong to what is expected but not to
        // the table.
        expected.set("e", row.event);
        expected.set("t", now);
        EXPECT_EQ(log.events().back(), expected);
    }
}

TEST_F(UsageLogTest, KeepsDaysAndSumsThemUp) {
    now = static_cast<std::int64_t>(unix_time_of({2026, 5, 1, 23, 59, 50}, Clock::zone_minutes()));
    log.record("app_open");
    now += 20;  // past midnight: written to the new day's file, counted for its own
    log.record("session_end", Json::object({{"foreground_s", 20}}));
    // Two events are recorded already, so the count starts at 2. Nothing may be on the disk before
    // each further one; the last turn makes it BATCH events, and that writes them all.
    for (int i = 2; i < static_cast<int>(UsageLog::BATCH); ++i) {
        EXPECT_EQ(files.list(log.root()).size(), 0u);
        log.record("pet");
    }
    EXPECT_EQ(files.list(log.root()),
              (std::vector<std::string>{"2026-05-02.jsonl", "install.json"}));
    // The 20 seconds belong wholly to the day on which the session ended, although half of them
    // lay before midnight.
    EXPECT_EQ(log.daily_summary(),
              (std::vector<Json>{
                  Json::object({{"date", "2026-05-01"}, {"opens", 1}, {"foreground_s", 0}}),
                  Json::object({{"date", "2026-05-02"}, {"opens", 0}, {"foreground_s", 20}})}));

    const std::string install = log.ensure_install();
    const std::string first = log.export_file();
    // The export needs another time to get another name; with the same name the two checks below
    // could not both hold.
    now += 5;
    EXPECT_TRUE(files.exists(log.export_file()));
    EXPECT_FALSE(files.exists(first));
    EXPECT_TRUE(log.clear());
    EXPECT_EQ(log.export_file(), "");
    EXPECT_NE(log.ensure_install(), install);
}

TEST_F(UsageLogTest, StaysSmall) {
    // Three old days make one and a half times the limit. Two halves and the new line would still
    // be too much, so only the latest old day can stay beside today's file.
    const std::string half(UsageLog::MAX_BYTES / 2, ' ');
    ASSERT_TRUE(files.make_folder(log.root()));
    for (const char* day : {"2020-01-01", "2020-01-02", "2020-01-03"})
        ASSERT_TRUE(files.write(join_path(log.root(), std::string(day) + ".jsonl"), half));
    log.record("pet");
    log.flush();
    EXPECT_EQ(files.list(log.root()).front(), "2020-01-03.jsonl");

    // A single day that is too long keeps its later half.
    const std::string today = join_path(log.root(), files.list(log.root())[1]);
    ASSERT_TRUE(files.remove(join_path(log.root(), "2020-01-03.jsonl")));
    // The line of blanks fills the limit by itself but is no event. Of what is left after the cut,
    // only n = 3 and the new "pet" are counted.
    ASSERT_TRUE(files.write(today, "{\"n\":1}\n{\"n\":2}\n{\"n\":3}\n" + half + half + "\n"));
    log.record("pet");
    log.flush();
    ASSERT_EQ(log.events().size(), 2u);
    EXPECT_EQ(log.events().front()["n"], 3);
}

TEST(UsageLogDisk, AFullDiskCountsNothingTwice) {
    TestDisk disk;
    ASSERT_TRUE(Files(disk).make_folder("usage"));
    UsageLog& log = UsageLog::use_root("usage", Files(disk));
    log.clock = [] { return 1'780'000'000; };
    log.ensure_install();
    for (int i = 0; i < 9; ++i)
        log.record("watered", {{"buff", std::to_string(i)}});
    disk.calls = 0;
    disk.fail_at = 2;  // the folder is there, the file opens, half of the lines fit
    log.flush();
    disk.fail_at = -1;
    // The next flush has to go on behind the lines that were already written. Ten events mean that
    // none was lost or written twice, and the numbers 0 to 8 below that their order held.
    log.record("pet");
    log.flush();
    ASSERT_EQ(log.events().size(), 10u);

    const std::string install = log.ensure_install();
    // While no file can be opened, the id on the disk can't be read and another one is given out.
    // It must not replace the stored one, which has to come back as soon as files open again.
    disk.refuses = EMFILE;
    EXPECT_NE(UsageLog::use_root("usage", Files(disk)).ensure_install(), install);
    disk.refuses = 0;
    EXPECT_EQ(UsageLog::use_root("usage", Files(disk)).ensure_install(), install);
    for (int i = 0; i < 9; ++i)
        EXPECT_EQ(log.events()[i]["buff"].to_text(), std::to_string(i));
    // Takes the log off the TestDisk, which ends with this test.
    UsageLog::use_root(user_path("usage_test"));
}

TEST_F(UsageLogTest, GoesOutUnencryptedOnlyToThisMachine) {
    for (const char* good :
         {"https://example.org/u", "http://localhost:80", "http://127.0.0.1:8/u"}) {
        log.address = good;
        EXPECT_EQ(log.upload_url(), good);
    }
    // The second address has localhost:80 only as its user part, before the @, and leads to
    // example.org. The third lacks the port after its colon, and in the last localhost is merely
    // the first part of a longer host name.
    for (const char* bad : {"http://example.org/", "http://localhost:80@example.org/",
                            "http://localhost:/", "http://localhost.example.org:80/"}) {
        log.address = bad;
        EXPECT_EQ(log.upload_url(), "") << bad;
    }
}

TEST(UsageLogConsent, NothingIsRecordedWithoutThePlayersYes) {
    UsageLog& log = UsageLog::use_root(user_path("usage_test"));
    EXPECT_EQ(log.upload_consent(), "");
    PrivacyConsent::accept();
    EXPECT_EQ(log.upload_consent(), "yes");
    // A file that waits to be sent when the consent is withdrawn: it must no longer be offered for
    // sending.
    ASSERT_TRUE(Files().replace(join_path(log.root(), "send_1.json"), "{}"));
    log.set_upload_consent(false);
    EXPECT_TRUE(log.send_files().empty());
    EXPECT_FALSE(log.uploading());

    log.set_enabled(false);
    EXPECT_FALSE(log.record("pet"));
    log.set_enabled(true);
    // A profile launched as "trial" records nothing, even with the log switched on.
    DeviceSettings::shared().set_value("launch", "profile", "trial");
    EXPECT_FALSE(log.record("pet"));
}
