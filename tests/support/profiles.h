/*
 * Makes two profiles as Json values, without touching a disk or a clock. One is parsed from a
 * literal, so the parser meets the numbers exactly as they are spelled there. The other starts
 * from Schema::empty_profile() and is grown in a loop through edit(), set() and push(), with times
 * worked out from constants.
 */
#pragma once

#include <string>

#include "core/profile_schema.h"
#include "platform/base/text.h"

// Everything that is checked, filled in, with numbers in every form that a file may hold.
inline Json full_profile() {
    // The spelling counts: turning 20.0 into 20 would drop a case. 9007199254740991 is 2^53 - 1,
    // the end of the range in which a double holds every whole number exactly. The nickname is one
    // full-width space, which is not an empty string.
    return Json::parse(R"({
  "schema_version": 1.0, "revision": 12.0,
  "identity": {"crow_name": "豆豆", "player_name": ""},
  "events": {"met": {"at": 1700000000}},
  "dialogue": {
    "seen_topics": {}, "cooldowns": {}, "progress": {"s_onb_2": "tea"},
    "pending_events": ["lamp_on"], "daily": {"date": "2026-05-01", "flags": []},
    "hooks": {"h1": {"at": 5, "topic": "", "kind": "ask", "marks": 2}},
    "records": {"visits": 3, "hours": [0,1,2,3,4,5,6,7,8,9,10,11,12,13,14,15,16,17,18,19,20,21,22,23]},
    "activity_log": {"tea": {"at": 5, "count": 1, "by": "crow", "spots": ["desk"]}}
  },
  "memories": {
    "greeting": {"text": "早", "at": 7.0, "active": true, "lang": "zh", "source_topic": "editor"},
    "nickname": {"text": "　", "at": 7, "active": false},
    "favorites": {"song": {"text": "rain", "at": 7, "active": true, "used": 4}}
  },
  "garden": {"planted": true, "stage": 3.0, "last_growth_at": 1700000000.0, "buffs": {"yield": 1}},
  "wallet": {"peanuts": 20.0, "sparkles": 0, "golden_drops": 9007199254740991},
  "inventory": {"little_cup": {"owned": true, "purchased_at": 8.0}, "doll": {"wish": ""}},
  "layout": {
    "items": {"cup": {"surface_id": "desk", "uv": [0.5, 1], "turns": 3.0, "yaw_offset_deg": 180}},
    "stored": ["plant"], "hangings": {"left": ""}, "hang_owned": {"star": 20},
    "window": {"frame_id": "fixed", "open": {"left": 0, "right": 0.0},
               "curtains": {"left": 1, "right": 0.25}}
  },
  "collection": {
    "photos": {"p1": {"width": 800.0, "height": 600, "added_at": 9}}, "frame_bindings": {"f": "p1"},
    "entries": {"d1": {"at": 9.0, "text": "晴", "mood": "calm"}}
  },
  "metadata": {
    "legacy_layout_imported": false, "companionship_remainder_s": 12.5,
    "photo_import_request": {"id": "0123456789ABCDEFabcdef00", "at": 3},
    "preferences": {"sfx_volume": 1, "companion_rest_min": 120, "sound_enabled": true},
    "room_time_offset_minutes": -1440.0, "weather_override": {"kind": "rain", "until": 0.0}
  }
})")
        .value;
}

// What a year of daily visits leaves: about 300 KB in the file.
inline Json year_old_profile() {
    // START is midnight UTC on 1 January 2025. On the last pass day is 364 and at is 1767139200;
    // even at + DAY stays below 2147483647, so a 32-bit int is enough.
    constexpr int DAY = 86400, START = 1735689600;
    Json profile = Schema::empty_profile();
    for (int day = 0; day < 365; ++day) {
        const int at = START + day * DAY;
        // A padded count from 0, not a month and a day: the keys run from 2025-000 to 2025-364.
        const std::string date = format("2025-%03d", day);
        // Part of the keys below, so that one day does not overwrite another.
        const std::string number = std::to_string(day);
        Json& dialogue = profile.edit("dialogue");
        dialogue.edit("seen_topics").set("s_daily_" + number, Json::object({{"at", at}, {"n", 2}}));
        dialogue.edit("cooldowns").set("chat_" + number, at + DAY);
        dialogue.edit("day_log").set(date, Json::array({"tea", "pet", "s_daily_" + number}));
        profile.edit("events").set("event_" + number, Json::object({{"at", at}}));
        profile.edit("memories")
            .edit("mood_log")
            .push(Json::object({{"at", at}, {"mood", "calm"}, {"topic", "s_mood"}}));
        profile.edit("collection")
            .edit("entries")
            .set("entry_" + number,
                 Json::object({{"at", at},
                               {"mood", "calm"},
                               {"text",
                                "今天下了一整天的雨。小鸦蹲在窗边看了很久，我读完了那本书，"
                                "泡了一壶热茶，又把桌子收拾了一遍。晚上雨停了，窗外很安静。"}}));
        // Days 0, 2, ... 364 make 183 photos.
        if (day % 2 == 0) {
            profile.edit("collection")
                .edit("photos")
                .set("photo_" + number,
                     Json::object({{"width", 1600}, {"height", 1200}, {"added_at", at}}));
        }
        // Days 0, 4, ... 364 make 92 things, with the same key in the inventory and in the layout.
        if (day % 4 == 0) {
            profile.edit("inventory")
                .set("item_" + number,
                     Json::object({{"owned", true}, {"displayed", true}, {"purchased_at", at}}));
            // The first coordinate runs from 0 to 364 / 365, about 0.997, and so stays below 1.
            profile.edit("layout").edit("items").set(
                "item_" + number, Json::object({{"surface_id", "desk"},
                                                {"uv", Json::array({day / 365.0, 0.123456789})},
                                                {"turns", day % 4}}));
        }
    }
    return profile;
}
