/*
 * Changes the profile, the settings and the app's state and compares the events that the hooks
 * write to the usage log as text. The fixture points the log at a folder of its own before the
 * hooks are bound, then reads it forward with a position, so each check sees what came since the
 * last one. Profile changes go through a session commit, as in play; the shop and the focus timer
 * are functions the tests put in. The last test builds a whole room and emits its signals to see
 * that they are connected.
 */
#include "features/usage/usage_hooks.h"

#include <gtest/gtest.h>

#include "core/device_settings.h"
#include "core/game_session.h"
#include "core/usage_log.h"
#include "features/companionship/companion_session.h"
#include "features/play/play_hub.h"
#include "features/touch/world_interactions.h"
#include "platform/tree/scene_tree.h"
#include "room/placement.h"
#include "support/played_room.h"
#include "ui/privacy_notice.h"

namespace {

class UsageHooksTest : public testing::Test {
protected:
    void SetUp() override {
        UsageLog::use_root(user_path("hooks/usage"));
        session = &tree.root().make<GameSession>("GameSession");
        hooks = &tree.root().make<UsageHooks>("UsageHooks");
        hooks->bind(*session);
        // Moves the position past everything logged so far, both by binding and by earlier tests
        // in the same folder.
        heard();
    }

    // The events since the last call, without their times.
    std::string heard() {
        // Each event becomes its name, its remaining fields if there are some, and a space. That
        // is why the expected texts end in a space.
        std::string text;
        const std::vector<Json> events = UsageLog::shared().events();
        for (std::size_t i = seen; i < events.size(); ++i) {
            Json event = events[i];
            event.erase("t");
            const std::string name = event["e"].to_text();
            event.erase("e");
            text += name + (event.empty() ? "" : event.dump()) + " ";
        }
        seen = events.size();
        return text;
    }
    // Commits what edit has touched and nothing else. An untouched section still shares its
    // storage with the session's own and is passed over, so the hooks see the change as the game
    // would make it.
    void change(const std::function<void(Json& profile)>& edit) {
        Json profile = session->snapshot();
        edit(profile);
        Json changes = Json::object();
        for (const auto& [key, value] : profile.entries()) {
            if (value.is_object() && !value.shares_with(session->view(key)))
                changes.set(key, value);
        }
        // A failed assertion leaves this function alone; the calling test goes on.
        ASSERT_TRUE(session->commit_sections(changes)) << session->last_error;
    }

    SceneTree tree;
    GameSession* session = nullptr;
    UsageHooks* hooks = nullptr;
    std::size_t seen = 0;
};

}  // namespace

TEST_F(UsageHooksTest, ReadsFromTheProfileWhatThePlayerDid) {
    hooks->price_of = [](const std::string&) { return 40; };
    const auto own = [](Json& profile, const char* id) {
        profile.edit("inventory").set(id, Json::object({{"owned", true}}));
    };
    // The rows build on each other, so their order matters. Peanuts go from 100 to 60 and then to
    // 45: the shelf costs the 40 of price_of, and the star the 15 that went missing. A second star
    // with no peanuts spent is free and leaves no event. The shelf is not reported as used,
    // because its piece lies in the drawer.
    const struct {
        const char* what;
        std::function<void(Json&)> edit;
        const char* events;
    } cases[] = {
        {"peanuts and a gift",
         [&](Json& p) {
             p.edit("wallet").set("peanuts", 100);
             own(p, "cup");
         },
         R"(item_first_used{"item":"cup"} )"},
        {"a set whose piece arrives in the drawer",
         [&](Json& p) {
             p.edit("wallet").set("peanuts", 60);
             own(p, "shelf");
             p.edit("layout").set("stored", Json::array({"shelf_a"}));
         },
         R"(purchase{"item":"shelf","price":40} furniture_stored{"id":"shelf_a"} )"},
        {"a hanging",
         [](Json& p) {
             p.edit("wallet").set("peanuts", 45);
             p.edit("layout").set("hang_owned", Json::object({{"star", 1}}));
         },
         R"(purchase{"item":"star","price":15} )"},
        {"a free hanging", [](Json& p) { p.edit("layout").edit("hang_owned").set("star", 2); }, ""},
        {"a record",
         [](Json& p) {
             p.edit("collection")
                 .set("entries", Json::object({{"d1", Json::object({{"at", 1}, {"text", "雨"}})}}));
         },
         R"(record_made{"has_photo":false,"has_text":true} )"},
        {"the volume, twice within half a minute",
         [](Json& p) { p.edit("metadata").edit("preferences").set("sfx_volume", 0.5); },
         R"(settings_changed{"what":"volume"} )"},
        {"again", [](Json& p) { p.edit("metadata").edit("preferences").set("sfx_volume", 0.6); },
         ""},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(row.what);
        change(row.edit);
        EXPECT_EQ(heard(), row.events);
    }
    // This setting is kept on the device and not in the profile, so it takes another way to the
    // hooks. The pause after a volume change does not hold it back.
    DeviceSettings::shared().set_value("sound_mix", "rain_v", 0.5);
    EXPECT_EQ(heard(), R"(settings_changed{"what":"mix"} )");
}

TEST_F(UsageHooksTest, MeasuresHowLongTheAppIsInFront) {
    tree.frame(5.0);  // a frame that hung counts as one second
    tree.frame(0.6);
    tree.notify(Notice::paused);
    tree.notify(Notice::resumed);
    // 1 + 0.6 = 1.6 seconds, rounded to 2. Pausing ends the session and resuming opens the next.
    EXPECT_EQ(heard(), R"(session_end{"foreground_s":2} app_open )");
    ASSERT_TRUE(session->erase_all_data().ok);
    // The log was emptied, so the old position would skip whatever came next. Reading from the
    // start shows that neither the erasing nor the closing left an event.
    seen = 0;
    tree.notify(Notice::close_request);
    EXPECT_EQ(heard(), "");
}

TEST_F(UsageHooksTest, KnowsAnEarlyEndOfAFocusSession) {
    bool count_up = false;
    // count_up is captured by reference, so changing it below reaches the hooks without setting
    // the function again.
    hooks->focus_timer = [&] { return UsageHooks::FocusTimer{1500.0, count_up}; };
    const auto early = [&](double elapsed_s) {
        hooks->focus_ended("study", elapsed_s, "");
        return UsageLog::shared().events().back()["early"].to_bool();
    };
    EXPECT_TRUE(early(1499.0));
    // Half a second short of the planned 1500 still counts as finished, a whole second does not. A
    // session that counts up has no planned end, so even one second is not early.
    EXPECT_FALSE(early(1499.5));
    count_up = true;
    EXPECT_FALSE(early(1.0));
}

TEST_F(UsageHooksTest, WatchesTheShopOnlyWhileItIsOpen) {
    UsageHooks::ShopView view;
    hooks->shop_view = [&] { return view; };
    // Each pair is what the shop shows for one frame. The cup counts when it comes into view: not
    // again while it stays, but again after a frame without it. Outside the shop it does not count
    // at all.
    for (const auto& [page, item] : {std::pair("shop", ""),
                                     {"shop", "cup"},
                                     {"shop", "cup"},
                                     {"shop", ""},
                                     {"shop", "cup"},
                                     {"settings", "cup"}}) {
        view = {page, item};
        tree.frame(0.016);
    }
    EXPECT_EQ(heard(), R"(shop_open item_viewed{"item":"cup"} item_viewed{"item":"cup"} )");
}

// What the room's features tell is all listened to.
TEST(UsageOfTheRoom, ComesFromHourAndGamesAndThings) {
    UsageLog::use_root(user_path("hooks/usage")).clear();
    // Everything happens in the constructor, in the order in which the events are expected below.
    struct Room : PlayedRoom {
        Room() {
            run(0.5);
            gameplay->find<PrivacyNotice>("PrivacyNotice")->agreed.emit();
            gameplay->placement->placement_finished.emit("lamp", true);
            auto& games = *as<PlayHub>(gameplay->interactions->play.get());
            games.game_started.emit("find");
            games.game_finished.emit("find");
            gameplay->companion_session->started.emit("study");
            gameplay->companion_session->ended.emit({"study", 59.5, "user"});
        }
    };
    const Room played;
    std::string heard;
    // A field that an event lacks adds no text, so app_open stands alone. The search wants one
    // unbroken run: other events may come before or after it, but not in between.
    for (const Json& event : UsageLog::shared().events())
        heard += event["e"].to_text() + event["id"].to_text() + event["theme"].to_text() + " ";
    EXPECT_NE(heard.find("app_open furniture_movedlamp activity_startfind activity_endfind "
                         "focus_startstudy focus_endstudy "),
              std::string::npos)
        << heard;
}
