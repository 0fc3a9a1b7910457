/*
 * Runs the file operations partly on a simulated disk, which can fail at a chosen call, lose power
 * or run out of room, and partly on a real one. The simulated disk numbers its calls from zero; a
 * test resets that counter after its preparations, so that the chosen number refers to the
 * operation under test. The real disk serves where links and the clash of files with folders
 * matter.
 */
#include "platform/device/files.h"

#include <unistd.h>

#include <cstdlib>
#include <functional>

#include <gtest/gtest.h>

#include "platform/device/folders.h"
#include "support/test_disk.h"

// Whatever call fails, and whenever the power goes, the path holds the old text or the new one.
TEST(Files, ReplacingIsAllOrNothing) {
    for (const bool power_cut : {false, true}) {
        for (const auto names : {TestDisk::Names::AS_FLUSHED, TestDisk::Names::AS_LAST_SEEN}) {
            bool finished = false;
            // Each round lets a later call fail, on a fresh disk. If replacing takes seven calls,
            // rounds 0 to 6 fail, and round 7 runs through and ends the loop.
            for (int call = 0; !finished; ++call) {
                SCOPED_TRACE(call);
                // Stops a loop that would never reach a round without failure.
                ASSERT_LT(call, 50);
                TestDisk disk;
                const Files files(disk);
                ASSERT_TRUE(files.replace("save/profile", "old"));
                disk.calls = 0;
                disk.fail_at = call;
                disk.cut = power_cut;
                const FileResult result = files.replace("save/profile", "the new text");
                // With numbering from zero, call number "call" was never made if the count is no
                // higher than it.
                finished = disk.calls <= call;
                EXPECT_EQ(result.ok, finished);
                if (power_cut)
                    disk.restart(names);
                // Reading uses the same disk and must not run into the planned failure.
                disk.fail_at = -1;

                std::string found;
                ASSERT_TRUE(files.read("save/profile", found));
                if (finished)
                    EXPECT_EQ(found, "the new text");
                else
                    EXPECT_TRUE(found == "old" || found == "the new text") << found;
            }
        }
    }
}

TEST(Files, TellsWhatWentWrong) {
    TestDisk disk;
    const Files files(disk);
    disk.fail_at = 0;
    disk.fail_with = ENOSPC;
    EXPECT_EQ(files.write("notes", "x").error, "Cannot write notes: No space left on device");

    disk.fail_at = -1;
    std::string found;
    EXPECT_EQ(files.read("missing", found).code, ENOENT);
    ASSERT_TRUE(files.write("long", "12345"));
    // Five bytes against a limit of four are refused; a limit of exactly five is enough.
    EXPECT_EQ(files.read("long", found, 4).code, EFBIG);
    EXPECT_TRUE(files.read("long", found, 5));
}

TEST(Files, OneThatRefusesToGoKeepsNoOther) {
    TestDisk disk;
    const Files files(disk);
    ASSERT_TRUE(files.make_folder("days"));
    for (const char* name : {"days/1", "days/2", "days/3"})
        ASSERT_TRUE(files.write(name, "x"));
    disk.calls = 0;
    disk.fail_at = 1;  // the folder itself is asked first
    EXPECT_FALSE(files.remove_all("days"));
    // The first entry refuses and stays, yet the two after it are still removed, and the whole is
    // reported as failed.
    EXPECT_EQ(files.list("days"), std::vector<std::string>{"1"});
}

// On a real disk: only there a folder refuses to be written over.
TEST(Files, WhatIsNoFolderOrNoFileMakesWayInThePlayersFolderOnly) {
    const Files files;
    const std::string mine = user_path("in_the_way"), folder = mine + "/save", file = folder + "/x";
    const std::function<FileResult()> ways[]{
        [&] { return files.make_folder(folder + "/more"); },
        [&] { return files.replace(file, "new"); },
        [&] { return files.append(file, "new", Files::Keep::NOW); },
        [&] { return files.link(mine + "/old", file); },
    };
    for (const auto& way : ways) {
        for (const bool file_for_folder : {true, false}) {
            SCOPED_TRACE(testing::Message() << &way - ways << file_for_folder);
            // Built anew for each pass, because the one before has changed what lies here.
            ASSERT_TRUE(files.remove_all(mine) && files.replace(mine + "/old", "new"));
            if (file_for_folder)
                ASSERT_TRUE(files.write(folder, "in the way"));
            else
                ASSERT_TRUE(files.make_folder(file + "/in the way"));
            ASSERT_TRUE(files.make_folder(folder));
            // The second call runs only when the first has failed, to obtain its message.
            EXPECT_TRUE(way()) << way().error;
        }
    }
    ASSERT_TRUE(files.remove_all(mine));
}

TEST(Files, OnAFullDiskWhatAPlayerMadeGetsTheRoomOfTheCache) {
    TestDisk disk;
    const Files files(disk);
    const std::string cached = user_path("cache/programs/a"), save = user_path("profiles/save");
    ASSERT_TRUE(files.replace(cached, std::string(90, 'c')));
    ASSERT_TRUE(files.make_folder(folder_of(save)));
    disk.room = 100;
    // Replacing needs room for the old and the new text together: 90 and 60 exceed 100. A cache
    // file gets no room made for it, so the old one stays.
    EXPECT_FALSE(files.replace(cached, std::string(60, 'd')));
    EXPECT_TRUE(files.exists(cached));
    // 90 and 40 exceed 100 as well, but this is the player's own file, so the cache gives way.
    EXPECT_TRUE(files.write(save, std::string(40, 's')));
    EXPECT_FALSE(files.exists(cached));
    // Old and new take 40 and 80, and there is no cache left to give up.
    EXPECT_EQ(files.replace(save, std::string(80, 's')).code, ENOSPC);

    disk.room = 200;
    // 150 beside the save's 40 just fits into 200. The 80 that follow do not, until the cache goes
    // once more.
    ASSERT_TRUE(files.replace(cached, std::string(150, 'c')));
    EXPECT_TRUE(files.replace(save, std::string(80, 's')));
}

TEST(Files, WorksOnARealDisk) {
    char place[] = "/tmp/mossglade_files_XXXXXX";
    const std::string root = ::mkdtemp(place);
    const Files files;
    ASSERT_TRUE(files.replace(root + "/a/b/one", "1"));
    ASSERT_TRUE(files.append(root + "/a/b/one", "2", Files::Keep::NOW));
    // The copy is then renamed onto the file it came from, so an existing target must be replaced,
    // and the hidden name must be gone from the folder.
    ASSERT_TRUE(files.copy(root + "/a/b/one", root + "/a/.two"));
    ASSERT_TRUE(files.rename(root + "/a/.two", root + "/a/b/one"));
    std::string found;
    ASSERT_TRUE(files.read(root + "/a/b/one", found));
    EXPECT_EQ(found, "12");
    EXPECT_EQ(files.list(root + "/a/b"), std::vector<std::string>{"one"});
    EXPECT_FALSE(files.make_folder(root + "/a/b/one/more"));

    // Deleting takes hidden files, and a link rather than what it points to.
    ASSERT_TRUE(files.write(root + "/kept", "k"));
    ASSERT_TRUE(files.write(root + "/a/.hidden", "h"));
    // The link leads back to the root, so following it while deleting would take "kept" along.
    ASSERT_EQ(::symlink(root.c_str(), (root + "/a/link").c_str()), 0);
    ASSERT_TRUE(files.remove_all(root + "/a"));
    EXPECT_EQ(files.list(root), std::vector<std::string>{"kept"});
    ASSERT_TRUE(files.remove_all(root));
}
