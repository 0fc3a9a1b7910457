/*
 * Breaks a valid profile one value at a time and checks that Schema::validate names the expected
 * rule, then checks which kinds of number Schema::normalize gives. full_profile() is the starting
 * point, and at() reaches into a copy of it by a path. Validation answers with a text, which is
 * empty when nothing is wrong.
 */
#include "core/profile_schema.h"

#include <cmath>
#include <limits>

#include <gtest/gtest.h>

#include "support/profiles.h"

namespace {

// "garden/stage" names a value inside the profile.
Json& at(Json& profile, std::string_view path) {
    // edit makes a key that is absent, which the row for settings needs. A path that ends in a
    // slash leads to an empty key, so layout/hangings/ sets a hanging whose name is empty.
    Json* place = &profile;
    for (const std::string_view key : split(path, '/'))
        place = &place->edit(key);
    return *place;
}

Json nested(int levels) {
    // One level is an empty array and each further level wraps it once, so nested(3) is [[[]]].
    Json value = Json::array();
    for (int i = 1; i < levels; ++i)
        value = Json::array({value});
    return value;
}

}  // namespace

TEST(ProfileSchema, NamesTheFirstBrokenRule) {
    EXPECT_EQ(Schema::validate(Schema::empty_profile()), "");
    ASSERT_EQ(Schema::validate(full_profile()), "");

    const std::string long_text(81, 'x');
    // The row with this table expects the error for the hangings as a whole, not the one for a
    // single hanging, although the values are empty too.
    const Json forty_one = [] {
        Json table = Json::object();
        for (int i = 0; i < 41; ++i)
            table.set(std::to_string(i), "");
        return table;
    }();
    // Two sides with one unknown name, against three sides: a wrong name and a wrong number of
    // sides give different errors.
    const Json unknown = Json::parse(R"({"left": 0, "middle": 0})").value;
    const Json three_sides = Json::parse(R"({"left": 0, "right": 0, "top": 0})").value;

    // With the profile and events around it, nested(23) is 25 containers deep and passes, while
    // nested(24) is 26 deep and fails. A boolean does not pass for a number, neither true for the
    // version nor false for peanuts. NaN and the byte 0xff, which UTF-8 does not allow, are no
    // JSON data. An opening of 0.2 is refused because the window is fixed, not for its amount.
    const struct {
        const char* path;
        Json value;
        const char* error;
    } cases[] = {
        {"schema_version", 2, "Unsupported profile version"},
        {"schema_version", true, "Unsupported profile version"},
        {"revision", -1, "Invalid profile revision"},
        {"wallet", Json::array(), "Missing profile section: wallet"},
        {"settings", Json::object(), "Unknown profile section: settings"},
        {"events/deep", nested(23), ""},
        {"events/deep", nested(24), "Profile must contain only JSON data"},
        {"events/at", std::nan(""), "Profile must contain only JSON data"},
        {"events/text", "broken \xff", "Profile must contain only JSON data"},
        {"identity/crow_name", 5, "Invalid identity"},
        {"dialogue/cooldowns", nullptr, "Invalid dialogue state"},
        {"dialogue/progress/tea", "", "Invalid dialogue checkpoint"},
        {"dialogue/pending_events", Json::array({""}), "Invalid dialogue pending events"},
        {"dialogue/daily/flags", nullptr, "Invalid dialogue daily state"},
        {"dialogue/hooks/h1/at", 1.5, "Invalid dialogue hook fields"},
        {"dialogue/hooks/h1/kind", "tell", "Invalid dialogue hook kind"},
        {"dialogue/records/hours", Json::array({1, 2}), "Invalid dialogue records hours"},
        {"dialogue/activity_log/tea/by", "cat", "Invalid dialogue activity finder"},
        {"memories/greeting/lang", "", "Invalid greeting memory: Invalid lang"},
        {"memories/nickname/text", " \n ", "Invalid nickname memory: Empty text"},
        {"memories/favorites/song", 1, "Invalid favorites memory: Expected a dictionary"},
        {"memories/recall_off", 0, "Invalid recall toggle"},
        {"metadata/unformed_drops", -1, "Invalid unformed drop count"},
        {"garden/stage", 5, "Invalid garden state"},
        {"wallet/golden_drops", 9007199254740992, "Invalid wallet amount: golden_drops"},
        {"wallet/peanuts", false, "Invalid wallet amount: peanuts"},
        {"collection/entries/d1/text", std::string(2001, 'x'), "Invalid collection entry"},
        {"collection/entries/d1/mood", std::string(17, 'x'), "Invalid collection entry field"},
        {"collection/photos/p1/width", 0, "Invalid photo metadata"},
        {"collection/frame_bindings/g", "p2", "Frame refers to an absent collection photo"},
        {"inventory/little_cup/worn", 1, "Invalid inventory ownership"},
        {"inventory/doll/wish", 1, "Invalid weather doll wish"},
        {"metadata/legacy_layout_imported", nullptr, "Invalid migration metadata"},
        {"metadata/companionship_remainder_s", -0.1, "Invalid companionship time remainder"},
        {"metadata/photo_import_request/id", "0123456789ABCDEFabcdefg0", "Invalid photo request"},
        {"metadata/preferences/companion_segment_min", 121, "Invalid companion minutes"},
        {"metadata/preferences/sfx_volume", 1.01, "Invalid sound volume"},
        {"layout/stored", Json::array({long_text}), "Invalid stored room item"},
        {"layout/hangings", forty_one, "Invalid window hangings"},
        {"layout/hangings/", "star", "Invalid window hanging"},
        {"layout/hang_owned/star", 21, "Invalid window hanging count"},
        {"layout/window/frame_id", "", "Invalid window frame"},
        {"layout/window/open", three_sides, "Invalid window sides"},
        {"layout/window/open", unknown, "Invalid window amount"},
        {"layout/window/curtains/left", 1.0001, "Invalid window amount"},
        {"layout/window/open/left", 0.2, "Fixed window cannot open"},
        {"metadata/room_time_offset_minutes", 90.5, "Invalid room time offset"},
        {"metadata/weather_override/kind", "fog", "Invalid weather override"},
        {"metadata/weather_override/until", nullptr, "Invalid weather expiry"},
        {"layout/items/cup/uv", Json::array({1}), "Invalid layout coordinates"},
        {"layout/items/cup/turns", 1.5, "Invalid layout rotation"},
        {"layout/items/cup/yaw_offset_deg", 180.5, "Invalid layout yaw offset"},
    };
    const Json valid = full_profile();
    for (const auto& row : cases) {
        SCOPED_TRACE(row.path);
        // A fresh copy for each row, so that the rule broken by one cannot hide that of the next.
        Json profile = valid;
        at(profile, row.path) = row.value;
        EXPECT_EQ(Schema::validate(profile), row.error);
        // A commit checks only what changed, and must come to the same answer.
        EXPECT_EQ(Schema::validate(profile, valid), row.error);
    }

    // The wallet is broken first, yet the garden is named: the order of the checks decides, not
    // that of the edits.
    Json twice_wrong = valid;
    at(twice_wrong, "wallet/peanuts") = -1;
    at(twice_wrong, "garden/stage") = 9;
    EXPECT_EQ(Schema::validate(twice_wrong), "Invalid garden state");
}

TEST(ProfileSchema, CountsInWholeNumbersAfterReading) {
    const Json profile = Schema::normalize(full_profile());
    // Normalizing must leave the values equal; the table below looks at the kinds of number alone.
    EXPECT_EQ(profile, full_profile());
    // Counts, times, sizes and turns become integers. The yaw angle and the remainder of seconds
    // may have fractions and stay real.
    const struct {
        const char* path;
        Json::Kind kind;
    } cases[] = {
        {"revision", Json::Kind::integer},
        {"garden/last_growth_at", Json::Kind::integer},
        {"wallet/peanuts", Json::Kind::integer},
        {"memories/greeting/at", Json::Kind::integer},
        {"collection/entries/d1/at", Json::Kind::integer},
        {"collection/photos/p1/width", Json::Kind::integer},
        {"inventory/little_cup/purchased_at", Json::Kind::integer},
        {"layout/items/cup/turns", Json::Kind::integer},
        {"layout/items/cup/yaw_offset_deg", Json::Kind::real},
        {"metadata/weather_override/until", Json::Kind::integer},
        {"metadata/companionship_remainder_s", Json::Kind::real},
    };
    for (const auto& row : cases) {
        // at needs a profile it may write to, so the constant one is copied, which also keeps it
        // untouched for the sharing check at the end.
        Json copy = profile;
        EXPECT_EQ(at(copy, row.path).kind(), row.kind) << row.path;
    }
    // What needs no change stays shared, or every commit would write everything out again.
    EXPECT_TRUE(Schema::normalize(profile).shares_with(profile));
}
