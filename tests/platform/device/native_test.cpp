/*
 * Checks the choice of an even picture rate and the unpacking of the app's data archive into a
 * folder of its own. Unpacking is tried as a series of starts on the same parent folder: a first
 * one, a repeated one, one with a changed archive, and ones with a second archive whose files come
 * later. What an earlier start left behind is part of the input, so the tests clear that folder
 * first.
 */
#include "platform/device/native.h"

#include <gtest/gtest.h>

#include "platform/device/app_data.h"
#include "platform/device/files.h"
#include "platform/device/folders.h"
#include "platform/device/zip.h"

TEST(Native, ShowsEveryPictureEquallyLong) {
    struct Case {
        int cap, refresh, shown;
    };
    // The result is the refresh rate divided by a whole number, the highest that stays within the
    // cap: 144 gives 72, too much for 60, then 48. A cap of 0 stays 0, and with a refresh rate of
    // 0 the cap is returned as it is.
    for (const Case& c : {Case{60, 60, 60},
                          {60, 90, 45},
                          {60, 120, 60},
                          {30, 120, 30},
                          {60, 144, 48},
                          {30, 60, 30},
                          {0, 120, 0},
                          {60, 0, 60}})
        EXPECT_EQ(even_rate(c.cap, c.refresh), c.shown) << c.cap << " on " << c.refresh;
}

TEST(AppData, IsLaidOutOnceForEachVersion) {
    const Files files;
    const std::string archive = user_path("data.zip"), parent = user_path("app");
    files.remove_all(parent);
    const auto pack = [&](const std::string& word) {
        ASSERT_TRUE(files.write(
            archive,
            make_zip({{"project.json", word}, {"ui/icons/tin.svg", std::string(90000, 'x')}})));
    };
    pack("one");
    const std::string first = unpacked_data(archive, parent);
    std::string content;
    ASSERT_TRUE(files.read(join_path(first, "ui/icons/tin.svg"), content));
    EXPECT_EQ(content.size(), 90000u);

    // Whoever starts again finds it as it was, also what a later start was cut short over.
    ASSERT_TRUE(files.write(join_path(first, "mark"), ""));
    // The same archive yields the same folder, and the mark inside proves that it was not laid out
    // afresh.
    ASSERT_EQ(unpacked_data(archive, parent), first);
    EXPECT_TRUE(files.exists(join_path(first, "mark")));

    pack("two");
    // Imitates what an interrupted start leaves; the count of one below shows that it goes along
    // with the old version.
    ASSERT_TRUE(files.make_folder(join_path(parent, "data-half.part")));
    const std::string second = unpacked_data(archive, parent);
    ASSERT_TRUE(files.read(join_path(second, "project.json"), content));
    EXPECT_EQ(content, "two");
    EXPECT_EQ(files.list(parent).size(), 1u) << "the old version goes";
}

TEST(AppData, BringsRecordsWhileTheAppRuns) {
    const Files files;
    const std::string archive = user_path("data.zip"), later = user_path("later.zip"),
                      parent = user_path("app");
    files.remove_all(parent);
    ASSERT_TRUE(files.write(archive, make_zip({{"project.json", "one"}})));
    ASSERT_TRUE(files.write(later, make_zip({{"music/a.ogg", "la"}, {"music/b.ogg", "lala"}})));
    const std::string folder = unpacked_data(archive, parent, later);
    ASSERT_TRUE(files.exists(join_path(folder, "project.json")));
    // The next start waits for what the last one still does, and brings what that did not.
    ASSERT_EQ(unpacked_data(archive, parent, later), folder);
    // The call before has waited for the records, so the file is there to be removed and nothing
    // is still writing it.
    ASSERT_TRUE(files.remove_all(join_path(folder, "music/b.ogg")));
    ASSERT_EQ(unpacked_data(archive, parent, later), folder);
    // The start above may still be bringing the file back; this one waits for it, so the read
    // below finds it whole.
    ASSERT_EQ(unpacked_data(archive, parent, later), folder);
    std::string content;
    ASSERT_TRUE(files.read(join_path(folder, "music/b.ogg"), content));
    EXPECT_EQ(content, "lala");
}

TEST(AppData, RefusesWhatIsDamagedOrLeavesItsFolder) {
    const Files files;
    const std::string archive = user_path("data.zip"), parent = user_path("app");
    ASSERT_EQ(unpacked_data(user_path("none"), parent), "");  // waits for what still comes
    files.remove_all(parent);
    std::string whole = make_zip({{"a", std::string(5000, 'a')}, {"b", "b"}});
    std::string broken = whole;
    // A single flipped bit must be enough for the archive to be refused.
    broken[40] ^= 1;
    for (const std::string& bytes : {std::string("no archive"), broken, make_zip({{"../out", "x"}}),
                                     make_zip({{"/out", "x"}})}) {
        ASSERT_TRUE(files.write(archive, bytes));
        EXPECT_EQ(unpacked_data(archive, parent), "");
        // Refusing also means leaving nothing half unpacked, neither in the parent folder nor
        // beside it.
        EXPECT_TRUE(files.list(parent).empty());
        EXPECT_FALSE(files.exists(user_path("out")));
    }
}
