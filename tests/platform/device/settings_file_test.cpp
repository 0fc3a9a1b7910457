/*
 * Saves settings, reads them back and checks what becomes of files that are damaged, unreadable or
 * refused for the moment. TestDisk plays the failures: barred and broken name a path, refuses
 * holds an error number until it is set back to 0. What cannot be understood is kept beside the
 * new file, while a refusal makes save() fail until the old content can be read and joined with
 * what was set.
 */
#include "platform/device/settings_file.h"

#include <gtest/gtest.h>

#include "support/test_disk.h"

namespace {

std::string content(const Files& files, const std::string& path) {
    std::string text;
    files.read(path, text);
    return text;
}

}  // namespace

TEST(SettingsFile, ReadsBackEveryTypeUnderAnyName) {
    TestDisk disk;
    const Files files(disk);
    // The keys stand out of alphabetical order, so a map that sorts them would fail the check of
    // entries()[0] below.
    const Json map = Json::object({{"b", 1}, {"a", Json::array({true, 2.5, "x\n[y]=z"})}});
    {
        SettingsFile file("settings.cfg", files);
        EXPECT_FALSE(file.was_read());
        file.set("launch", "profile", "player");
        file.set("_migrated", "old file.cfg", true);
        file.set("odd", "a=b] \"c\"\n", 1.0);
        file.set("[odd]\n", "whole", 3);
        file.set("odd", "map", map);
        file.set("gone", "key", 1);
        // Setting null takes the key away, and the section goes with its last key.
        file.set("gone", "key", nullptr);
        ASSERT_TRUE(file.save());
    }
    const SettingsFile file("settings.cfg", files);
    EXPECT_EQ(file.get("launch", "profile").to_text(), "player");
    EXPECT_TRUE(file.get("_migrated", "old file.cfg").to_bool());
    EXPECT_EQ(file.get("odd", "a=b] \"c\"\n").kind(), Json::Kind::real);
    EXPECT_EQ(file.get("[odd]\n", "whole").kind(), Json::Kind::integer);
    EXPECT_EQ(file.get("odd", "map"), map);
    EXPECT_EQ(file.get("odd", "map").entries()[0].key, "b");
    EXPECT_EQ(file.get("odd", "missing", 7).to_int(), 7);
    EXPECT_FALSE(file.sections().contains("gone"));
}

TEST(SettingsFile, KeepsWhatADamagedFileStillSays) {
    TestDisk disk;
    const Files files(disk);
    // Only x=1 and w survive. The others have no section, no valid value or no closing bracket.
    // The x=2 after the broken header must not fall back into section a, where it would replace
    // the 1.
    ASSERT_TRUE(files.write("s", "lost=1\n[a]\nx=1\ny=tru\n\xff\xfe\nz=[1,2\nw=\"ok\"\n[b\nx=2\n"));
    const std::string damaged = content(files, "s");
    SettingsFile file("s", files);
    EXPECT_EQ(file.sections(), Json::object({{"a", Json::object({{"x", 1}, {"w", "ok"}})}}));

    // Saving twice must still leave two names, the new file and one copy of the damaged one.
    ASSERT_TRUE(file.save() && file.save());
    const std::vector<std::string> names = files.list(".");
    ASSERT_EQ(names.size(), 2u) << "somebody may want the rest back";
    EXPECT_EQ(content(files, names[1]), damaged);
}

TEST(SettingsFile, WhatCanNeverBeReadMakesWay) {
    enum { FOLDER, BARRED, BROKEN };
    for (const int is : {FOLDER, BARRED, BROKEN}) {
        SCOPED_TRACE(is);
        TestDisk disk;
        const Files files(disk);
        ASSERT_TRUE(is == FOLDER ? files.make_folder("s/mine") : files.write("s", "[a]\nx=2\n"));
        disk.barred = is == BARRED ? "s" : "";
        disk.broken = is == BROKEN ? "s" : "";
        SettingsFile file("s", files);
        file.set("a", "x", 1);
        EXPECT_TRUE(file.save());
        disk.barred = disk.broken = "";
        EXPECT_EQ(SettingsFile("s", files).get("a", "x").to_int(), 1);
        EXPECT_EQ(files.list(".").size(), 2u) << "it stays beside it";
    }
}

TEST(SettingsFile, OneThatCouldNotBeReadIsNotWrittenOver) {
    // With these errors the content may still be whole, so it is neither replaced nor moved aside.
    for (const int reason : {EPERM, EACCES, EMFILE}) {
        SCOPED_TRACE(reason);
        TestDisk disk;
        const Files files(disk);
        ASSERT_TRUE(files.write("s", "[timer]\nname=\"写东西\"\nrain=1\n"));
        disk.refuses = reason;
        SettingsFile file("s", files);
        file.set("timer", "rain", 2);
        EXPECT_FALSE(file.save());
        disk.refuses = 0;
        // Now the old file can be read: name is taken over from it, while the rain of 2 set before
        // wins over the stored 1.
        EXPECT_TRUE(file.save());
        EXPECT_EQ(SettingsFile("s", files).sections(),
                  Json::object({{"timer", Json::object({{"name", "写东西"}, {"rain", 2}})}}));
    }
}
