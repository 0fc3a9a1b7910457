#include "features/at_window/hangings.h"

#include <gtest/gtest.h>

#include "core/game_session.h"
#include "features/gameplay/gameplay.h"
#include "features/shop/shop_service.h"
#include "features/window/hanging_decor.h"
#include "platform/canvas/canvas_stage.h"
#include "platform/device/arguments.h"
#include "platform/device/files.h"
#include "platform/device/folders.h"
#include "platform/tree/scene_tree.h"
#include "scenes/main_scene.h"

TEST(Hangings, AreCountedBoughtHungAndKept) {
    const Arguments before = arguments();
    Arguments given = before;
    given.tool_run = true;
    given.user = {"--qa", "--gameplay-qa"};
    set_arguments(given);
    Files().remove_all(user_path("profiles/qa"));
    for (const bool first : {true, false}) {
        SceneTree tree;
        tree.root().make<CanvasStage>("CanvasStage");
        Node& room = tree.root().add(make_main_scene());
        for (int i = 0; i < 10; ++i)
            tree.frame(0.05);
        auto& hangings = *room.find<Hangings>("Gameplay/Hangings");
        auto& decor = *room.find<HangingDecor>("HangingDecor");
        if (!first) {
            EXPECT_EQ(decor.hung("wall_l"), "hang_wind_chime");
            EXPECT_EQ(decor.hung("rod_center"), "");
            EXPECT_EQ(hangings.spare("hang_star_pendant"), 1)
                << "taken down, it stays the player's";
            continue;
        }
        EXPECT_EQ(decor.hung("rod_center"), "hang_star_pendant") << "the first room is not bare";
        EXPECT_EQ(hangings.owned("hang_star_garland"), 4);
        EXPECT_FALSE(hangings.hang("wall_l", "hang_star_garland")) << "a strand needs the rod";
        EXPECT_FALSE(hangings.hang("wall_l", "hang_wind_chime")) << "not owned";

        GameSession& session = *room.find<GameSession>("GameSession");
        const auto buy_with = [&](int peanuts, const char* item) {
            Json wallet = session.section("wallet");
            wallet.set("peanuts", peanuts);
            EXPECT_TRUE(session.commit_sections({{"wallet", wallet}}));
            return hangings.buy(item).code;
        };
        EXPECT_EQ(buy_with(39, "hang_wind_chime"), "not_enough_peanuts");
        EXPECT_EQ(session.view("wallet")["peanuts"], 39);
        EXPECT_EQ(buy_with(100, "hang_star_garland"), "already_owned");
        EXPECT_EQ(buy_with(100, "hang_wind_chime"), "item_purchased");
        EXPECT_TRUE(hangings.hang("wall_l", "hang_wind_chime"));
        EXPECT_TRUE(hangings.hang("rod_center", ""));
    }
    set_arguments(before);
}
