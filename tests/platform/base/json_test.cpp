/*
 * These tests pin down the JSON value type: what survives writing and parsing, when two values are
 * equal, and how copies behave once one of them changes. Text goes through Json::parse, which
 * reports failure in its result with ok and error. Reading a missing member or a wrong kind yields
 * null or a fallback instead of failing.
 */
#include "platform/base/json.h"

#include <limits>

#include <gtest/gtest.h>

namespace {

// EXPECT is used because ASSERT cannot stand in a function that returns a value. A failed parse is
// therefore reported and the test goes on with whatever value the result holds.
Json read(std::string_view text) {
    const auto parsed = Json::parse(text);
    EXPECT_TRUE(parsed.ok) << parsed.error;
    return parsed.value;
}

}  // namespace

TEST(Json, ReadsBackWhatItWrites) {
    const Json value = Json::object({
        {"z", 1},
        {"a", 1.0},
        {"deep", Json::array({nullptr, true, "鸦 \"嘎\"\n\x01", -0.1, 1e300})},
        {"most", std::numeric_limits<std::int64_t>::max()},
        {"none", Json::object()},
    });
    for (const int indent : {0, 1, 2}) {
        const Json again = read(value.dump(indent));
        EXPECT_EQ(again, value);
        // Equality alone would not do here, because 1 and 1.0 compare equal; the dumped text tells
        // them apart.
        EXPECT_EQ(again.dump(), value.dump());  // order, and 1 apart from 1.0
    }
    EXPECT_TRUE(value["z"].is_integer());
    EXPECT_FALSE(read(value.dump())["a"].is_integer());
}

TEST(Json, NumbersAreEqualByValueAndNeverTruths) {
    EXPECT_EQ(Json(1), Json(1.0));
    EXPECT_NE(Json(1), Json(true));
    EXPECT_NE(Json(1), Json(1.5));
    // The nearest real is a neighbour, not the same number.
    EXPECT_NE(Json((std::int64_t{1} << 53) + 1), Json(0x1p53));
}

TEST(Json, CopiesAreIndependentThoughShared) {
    Json profile =
        Json::object({{"garden", Json::object({{"stage", 2}})}, {"list", Json::array({1})}});
    const Json before = profile;
    EXPECT_TRUE(before.shares_with(profile));

    // The copy still shares its content at this point, so edit must part the two along the path it
    // opens, nested objects included, or before would change too.
    profile.edit("garden").set("stage", 3);
    profile.edit("list").push(2);

    EXPECT_EQ(before["garden"]["stage"], Json(2));
    EXPECT_EQ(before["list"].size(), 1u);
    EXPECT_EQ(profile["garden"]["stage"], Json(3));
}

TEST(Json, AFoldedListReadsAsBeforeForAllWhoHoldIt) {
    const Json list = read(R"([1, 1.0, "鸦", {"next": ["a", {}]}])");
    // An empty list and a plain text are included because fold may be called on them too and must
    // leave them reading the same.
    for (const Json& value : {list, Json::array(), Json("text")}) {
        Json folded = value;
        folded.fold();
        const Json copy = folded;
        EXPECT_EQ(folded.size(), value.size());
        EXPECT_EQ(copy.dump(), value.dump());
    }
    Json changed = list;
    changed.fold();
    Json copy = changed;
    // Pushing to a folded list must bring back its four entries and add the fifth, while the copy
    // that shared the folded form keeps four.
    changed.push(2);
    EXPECT_EQ(changed.size(), 5u);
    EXPECT_EQ(copy, list);
}

TEST(Json, LargeObjectsKeepTheirOrderAndFindTheirKeys) {
    Json object = Json::object();
    for (int i = 0; i < 100; ++i)
        object.set("key" + std::to_string(i * 37 % 100), i);
    ASSERT_TRUE(object.erase("key37"));
    EXPECT_FALSE(object.erase("key37"));
    ASSERT_EQ(object.size(), 99u);
    // Erasing key37, the second one set, moves key74 up to index 1 and keeps the order of the
    // rest.
    EXPECT_EQ(object.entries()[1].key, "key74");
    // The lookup after the erase would expose an index left pointing at old positions. The erased
    // key, i = 1, reads as null.
    for (int i = 0; i < 100; ++i)
        EXPECT_EQ(object["key" + std::to_string(i * 37 % 100)], i == 1 ? Json() : Json(i));
}

TEST(Json, MissingReadsAsNullAndOtherKindsAsTheFallback) {
    const Json value = read(R"({"a": [1, "x"], "a": [2, "y"]})");
    EXPECT_EQ(value["a"][1].to_text(), "y");  // of two equal keys the last one counts
    EXPECT_TRUE(value["b"]["c"][7].is_null());
    EXPECT_EQ(value["a"].to_int(5), 5);
    // Reals are cut toward zero, not rounded down. One too large for an integer gives the
    // fallback.
    EXPECT_EQ(Json(-2.9).to_int(), -2);
    EXPECT_EQ(Json(1e300).to_int(7), 7);
}

TEST(Json, RefusesDamagedTextWithAReason) {
    // A parser that goes one call deeper for each bracket could exhaust the stack here, so nesting
    // must be refused with an error like other damage.
    const std::string deep(100000, '[');
    for (const std::string& text :
         {std::string(), std::string("{\"a\":"), std::string("[1,]"), std::string("{} x"),
          std::string("\"\xff\""), std::string("nan"), deep}) {
        const auto parsed = Json::parse(text);
        EXPECT_FALSE(parsed.ok) << text.substr(0, 20);
        EXPECT_FALSE(parsed.error.empty());
    }
}
