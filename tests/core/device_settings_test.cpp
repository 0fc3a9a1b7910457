/*
 * Writes settings files into the user folder and reads them back through further DeviceSettings
 * objects, which see just what has reached the disk. One test follows the shared object and its
 * change callback, the other the import from an older file.
 */
#include "core/device_settings.h"

#include <gtest/gtest.h>

#include "platform/device/folders.h"

TEST(DeviceSettings, KeepsValuesAndTellsOfSharedChanges) {
    const std::string path = user_path("settings_test.cfg");
    std::string heard;
    DeviceSettings::on_change = [&](std::string_view section, std::string_view key) {
        heard.append(section).append("/").append(key).append(" ");
    };
    DeviceSettings& settings = DeviceSettings::use_path(path);
    EXPECT_EQ(settings.get_value("usage", "enabled", true), true);
    settings.set_value("sound_mix", "rain_v", 0.5);
    // Save::later leaves the value in memory, so the fresh reader below misses it until the next
    // plain set_value writes both.
    settings.set_value("sound_mix", "rain_pin", true, DeviceSettings::Save::later);
    EXPECT_FALSE(DeviceSettings(path).has_value("sound_mix", "rain_pin"));
    settings.set_value("_migrated", "old.cfg", true);
    EXPECT_EQ(DeviceSettings(path).section("sound_mix"),
              Json::object({{"rain_v", 0.5}, {"rain_pin", true}}));

    DeviceSettings(path).set_value("ui", "x", 1);  // not the shared one: unheard
    settings.reset();
    EXPECT_EQ(DeviceSettings(path).file.sections().size(), 1u);
    EXPECT_EQ(heard, "sound_mix/rain_v sound_mix/rain_pin _migrated/old.cfg ");
    // The callback is static and holds heard by reference, so it must go before heard does.
    DeviceSettings::on_change = nullptr;
}

TEST(DeviceSettings, TakesAnOlderFileOverOnce) {
    const std::string legacy = user_path("runtime_settings.cfg");
    ASSERT_TRUE(Files().write(legacy, "[launch]\nprofile=\"demo\"\nspeed=2\n[other]\nx=1\n"));
    DeviceSettings settings(user_path("import_test.cfg"));
    settings.set_value("launch", "profile", "player");
    EXPECT_EQ(settings.import_legacy("launch", legacy, "launch"), 1);
    EXPECT_EQ(settings.section("launch"), Json::object({{"profile", "player"}, {"speed", 2}}));
    // Null removes the value, and the second import returns 0 without bringing it back.
    settings.set_value("launch", "speed", nullptr);
    EXPECT_EQ(settings.import_legacy("launch", legacy, "launch"), 0);
    EXPECT_FALSE(settings.has_value("launch", "speed"));
    // An absent file is marked as migrated too.
    EXPECT_EQ(settings.import_legacy("record", user_path("never_there.cfg")), 0);
    EXPECT_TRUE(settings.has_value("_migrated", "never_there.cfg"));
}
