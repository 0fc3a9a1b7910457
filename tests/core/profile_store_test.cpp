/*
 * Runs the profile store on a TestDisk that can be told to fail, and looks at what is left on it.
 * A test saves profiles through one store, and a further ProfileStore on the same Files plays the
 * next start of the app, since it has to find its state on the disk. The number given to
 * with_peanuts tells which save a found profile came from. The later tests set faults on the disk
 * between the calls, so the order of those lines is part of each case.
 */
#include "core/profile_store.h"

#include <gtest/gtest.h>

#include "core/profile_schema.h"
#include "support/test_disk.h"

namespace {

constexpr const char* PATH = "profiles/player/profile_v1.json";

// The number goes into the revision as well as the wallet, so a higher number is also a later
// save, and a negative one makes a profile the store refuses.
Json with_peanuts(int peanuts) {
    Json profile = Schema::empty_profile();
    profile.set("revision", peanuts);
    profile.edit("wallet").set("peanuts", peanuts);
    return profile;
}

// The result of read is dropped, so a missing file counts as an empty text. The table below relies
// on that, where "" stands for no file.
std::string content(const Files& files, const std::string& path) {
    std::string text;
    files.read(path, text);
    return text;
}

}  // namespace

TEST(ProfileStore, KeepsTheProfileAndTheOneBefore) {
    TestDisk disk;
    const Files files(disk);
    ProfileStore store(PATH, files);
    EXPECT_TRUE(store.load_profile().is_null());
    EXPECT_EQ(store.last_load_status, "new");

    ASSERT_TRUE(store.save_profile(with_peanuts(1)));
    // The whole list is compared, so the first save may leave neither a backup nor a temporary
    // file behind.
    EXPECT_EQ(files.list("profiles/player"), std::vector<std::string>{"profile_v1.json"});
    ASSERT_TRUE(store.save_profile(with_peanuts(2)));

    ProfileStore next(PATH, files);
    EXPECT_EQ(next.load_profile(), with_peanuts(2));
    EXPECT_EQ(next.last_load_status, "loaded");
    EXPECT_EQ(next.read_document(std::string(PATH) + ".bak").state, with_peanuts(1));

    // Two refusals at different stages: the revision is turned down by itself, the long profile
    // when its temporary file is checked. The load at the end shows that neither of them reached
    // the saved file.
    EXPECT_FALSE(next.save_profile(with_peanuts(-1)));
    EXPECT_EQ(next.last_error, "Invalid profile revision");
    Json too_long = with_peanuts(3);
    // The story alone has MAX_BYTES characters, so with the rest of the document around it the
    // profile must exceed the limit.
    too_long.edit("events").set("story", std::string(ProfileStore::MAX_BYTES, 'x'));
    EXPECT_FALSE(next.save_profile(too_long));
    EXPECT_EQ(next.last_error, "Temporary profile verification failed");
    EXPECT_EQ(ProfileStore(PATH, files).load_profile(), with_peanuts(2));
}

TEST(ProfileStore, OpensWhatCanBeTrustedAndTouchesNothingElse) {
    const std::string valid = with_peanuts(7).dump();
    const std::string too_long(ProfileStore::MAX_BYTES + 1, ' ');
    const std::string newer = R"({"schema_version": 2})";
    // A blocked row reports the error of its primary if there is one, otherwise that of the
    // backup: "{}" with "[]" behind it complains about the version, "[]" alone about the JSON. A
    // newer version blocks even beside a valid backup, because falling back would put the newer
    // profile at risk.
    const struct {
        std::string primary, backup;  // empty: no such file
        const char* status;
        const char* error;
    } cases[] = {
        {"{", valid, "recovered", ""},
        {"", valid, "recovered", ""},
        {too_long, valid, "recovered", ""},
        {"{", "", "blocked", "Profile JSON is invalid"},
        {"{}", "[]", "blocked", "Unsupported profile version"},
        {"", "[]", "blocked", "Profile JSON is invalid"},
        {too_long, "", "blocked", "Profile exceeds size limit"},
        {newer, valid, "blocked", "Unsupported profile version; original preserved"},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(row.primary.substr(0, 30) + " / " + row.backup.substr(0, 30));
        TestDisk disk;
        const Files files(disk);
        ASSERT_TRUE(files.make_folder("profiles/player"));
        if (!row.primary.empty()) {
            ASSERT_TRUE(files.write(PATH, row.primary));
        }
        if (!row.backup.empty()) {
            ASSERT_TRUE(files.write(std::string(PATH) + ".bak", row.backup));
        }

        ProfileStore store(PATH, files);
        const Json loaded = store.load_profile();
        EXPECT_EQ(store.last_load_status, row.status);
        EXPECT_EQ(store.last_error, row.error);
        // Loading must not write to the primary, not even when the backup was used in its place.
        EXPECT_EQ(content(files, PATH), row.primary);

        if (row.primary == newer) {
            EXPECT_FALSE(store.save_profile(with_peanuts(8)));
            EXPECT_EQ(store.last_error, row.error);
            EXPECT_EQ(content(files, PATH), newer);
        }
        if (store.last_load_status != "recovered")
            continue;
        EXPECT_EQ(loaded, with_peanuts(7));
        ASSERT_TRUE(store.save_profile(with_peanuts(8)));
        // The backup still holds 7 after 8 was saved: a broken primary must not be moved over the
        // only good copy.
        EXPECT_EQ(content(files, std::string(PATH) + ".bak"), valid);
        const std::vector<std::string> names = files.list("profiles/player");
        if (!row.primary.empty()) {
            // The profile, its backup and the broken file set aside. The last one is at the back
            // because "invalid_" sorts after "bak".
            ASSERT_EQ(names.size(), 3u);
            EXPECT_EQ(names.back().rfind("profile_v1.json.invalid_", 0), 0u);
            EXPECT_EQ(content(files, "profiles/player/" + names.back()), row.primary);
        }
    }
}

TEST(ProfileStore, WhatCanNeverBeReadMakesWay) {
    enum { FOLDER, BARRED, BROKEN };
    for (const int is : {FOLDER, BARRED, BROKEN}) {
        SCOPED_TRACE(is);
        TestDisk disk;
        const Files files(disk);
        ProfileStore store(PATH, files);
        // Two saves, because only the second leaves a backup, and the backup is what the next
        // store has to fall back on.
        ASSERT_TRUE(store.save_profile(with_peanuts(1)) && store.save_profile(with_peanuts(2)));
        if (is == FOLDER)
            ASSERT_TRUE(files.remove(PATH) && files.make_folder(PATH));
        disk.barred = is == BARRED ? PATH : "";
        disk.broken = is == BROKEN ? PATH : "";

        ProfileStore next(PATH, files);
        EXPECT_EQ(next.load_profile(), with_peanuts(1));
        EXPECT_TRUE(next.save_profile(with_peanuts(3))) << next.last_call.error;
        // The faults are lifted only after the save, which had to succeed in spite of them. The
        // checks below then see what really lies on the disk.
        disk.barred = disk.broken = "";
        EXPECT_EQ(ProfileStore(PATH, files).load_profile(), with_peanuts(3));
        const std::string aside = files.list("profiles/player").back();
        EXPECT_TRUE(aside.starts_with("profile_v1.json.invalid_")) << aside;
    }
}

// Somebody opens the app twice, plays in one window and closes the other.
TEST(ProfileStore, AForgottenSecondRunCannotTakeCommitsBack) {
    TestDisk disk;
    const Files files(disk);
    ProfileStore forgotten(PATH, files), played(PATH, files);
    ASSERT_TRUE(forgotten.save_profile(with_peanuts(1)));
    played.load_profile();
    ASSERT_TRUE(played.save_profile(with_peanuts(2)));
    // Revision 2 is already on the disk, so this save is refused although its content is the same.
    // The refusal further down shows that being turned down once does not let the old run through
    // later.
    EXPECT_FALSE(forgotten.save_profile(with_peanuts(2)));
    EXPECT_EQ(forgotten.last_error, "Profile was saved by another run; it is kept");
    ASSERT_TRUE(played.save_profile(with_peanuts(3)));
    EXPECT_FALSE(forgotten.save_profile(with_peanuts(2)));
    EXPECT_EQ(ProfileStore(PATH, files).load_profile(), with_peanuts(3));
}

TEST(ProfileStore, WhatCouldNotBeReadForAMomentIsNotReplacedByAnOlderOne) {
    TestDisk disk;
    const Files files(disk);
    ProfileStore before(PATH, files), store(PATH, files);
    ASSERT_TRUE(before.save_profile(with_peanuts(1)) && before.save_profile(with_peanuts(2)));
    disk.unreadable = 1;
    EXPECT_EQ(ProfileStore(PATH, files).load_profile(), with_peanuts(2)) << "asked again";
    // One unreadable turn is got over by asking again, three make the load fall back to the
    // backup, which holds 1.
    disk.unreadable = 3;
    EXPECT_EQ(store.load_profile(), with_peanuts(1));
    disk.unreadable = 3;
    // The store knows only 1, and its next revision would be 2, the very one that the primary
    // holds. Saving would replace a newer profile by one built on an older.
    EXPECT_FALSE(store.save_profile(with_peanuts(2)));
    EXPECT_FALSE(store.save_profile(with_peanuts(2)));
    EXPECT_EQ(store.last_error, ProfileStore::OTHER_RUN);
    EXPECT_EQ(ProfileStore(PATH, files).load_profile(), with_peanuts(2));
}

TEST(ProfileStore, SavesOnADiskThatHasJustRoomForTwo) {
    TestDisk disk;
    const Files files(disk);
    ProfileStore store(PATH, files);
    ASSERT_TRUE(store.save_profile(with_peanuts(1)));
    // Two profiles and 20 bytes to spare. From the second turn on a profile and its backup are
    // both there, so a save that kept them and added a third full copy would not fit.
    disk.room = 2 * store.saved_bytes() + 20;
    for (int i = 2; i < 6; ++i)
        EXPECT_TRUE(store.save_profile(with_peanuts(i))) << store.last_call.error;
    EXPECT_EQ(store.read_document(std::string(PATH) + ".bak").state, with_peanuts(4));

    disk.room = store.saved_bytes() + 20;
    EXPECT_FALSE(store.save_profile(with_peanuts(6)));
    EXPECT_EQ(ProfileStore(PATH, files).load_profile(), with_peanuts(5));
}

// Fails every call in turn, or cuts the power there, during the first and a later save.
TEST(ProfileStore, NoFailureLosesAProfileThatWasSaved) {
    for (const auto& [saved, links] :
         {std::pair(0, true), {1, true}, {2, true}, {1, false}, {2, false}}) {
        for (const auto& [power_cut, in_a_row] :
             {std::pair(false, 1), {false, 2}, {false, 3}, {true, 1}}) {
            for (const auto names : {TestDisk::Names::AS_FLUSHED, TestDisk::Names::AS_LAST_SEEN}) {
                bool finished = false;
                // Each round lets a later call fail. If a save needs 12 calls, rounds 0 to 11 hit
                // one of them; in round 12 disk.calls is 12, the fault was never reached and the
                // loop ends. The limit of 60 stops a save that never gets through.
                for (int call = 0; !finished; ++call) {
                    SCOPED_TRACE(testing::Message()
                                 << saved << " saved, call " << call
                                 << (power_cut ? " cuts the power" : " fails ") << in_a_row);
                    ASSERT_LT(call, 60);
                    TestDisk disk;
                    disk.links = links;
                    const Files files(disk);
                    ProfileStore store(PATH, files);
                    for (int i = 1; i <= saved; ++i)
                        ASSERT_TRUE(store.save_profile(with_peanuts(i)));

                    disk.calls = 0;
                    disk.fail_at = call;
                    disk.fail_with = EIO;
                    disk.cut = power_cut;
                    disk.in_a_row = in_a_row;
                    const bool ok = store.save_profile(with_peanuts(saved + 1));
                    finished = disk.calls <= call;
                    EXPECT_EQ(ok, finished);
                    if (power_cut)
                        disk.restart(names);
                    disk.fail_at = -1;

                    ProfileStore restarted(PATH, files);
                    const Json found = restarted.load_profile();
                    ASSERT_NE(restarted.last_load_status, "blocked");
                    const std::int64_t revision = found["revision"].to_int();
                    // A failed save must leave exactly what was there. After a power cut the new
                    // profile may be found as well, since it can be in place before save_profile
                    // returns.
                    EXPECT_GE(revision, ok ? saved + 1 : saved);
                    EXPECT_LE(revision, power_cut || ok ? saved + 1 : saved);
                    if (!power_cut) {
                        EXPECT_TRUE(store.save_profile(with_peanuts(9))) << store.last_error;
                    }
                    // Revision 10 lies above the 9 that the other store may just have written, so
                    // it is accepted, unlike the equal revision in the test of the forgotten run.
                    EXPECT_TRUE(restarted.save_profile(with_peanuts(10)));
                }
            }
        }
    }
}
