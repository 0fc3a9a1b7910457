#include "features/at_window/hangings.h"

#include <gtest/gtest.h>

#include "core/game_session.h"
#include "features/shop/shop_service.h"
#include "features/window/hanging_decor.h"
#include "support/played_room.h"

namespace {

class HangingsTest : public testing::Test, protected PlayedRoom {
protected:
    HangingsTest() : PlayedRoom({.tool_run = true, .frame_s = 0.05}) { run(0.5); }

    [[nodiscard]] Hangings& hangings() const { return *gameplay->find<Hangings>("Hangings"); }
    [[nodiscard]] HangingDecor& decor() const { return *room->find<HangingDecor>("HangingDecor"); }
    std::string_view buy_with(int peanuts, const char* item) {
        Json wallet = gameplay->session->section("wallet");
        wallet.set("peanuts", peanuts);
        EXPECT_TRUE(gameplay->session->commit_sections({{"wallet", wallet}}));
        return hangings().buy(item).code;
    }
};

}  // namespace

TEST_F(HangingsTest, AreCountedBoughtHungAndKept) {
    EXPECT_EQ(decor().hung("rod_center"), "hang_star_pendant") << "the first room is not bare";
    EXPECT_EQ(hangings().owned("hang_star_garland"), 4);
    EXPECT_FALSE(hangings().hang("wall_l", "hang_star_garland")) << "a strand needs the rod";
    EXPECT_FALSE(hangings().hang("wall_l", "hang_wind_chime")) << "not owned";

    EXPECT_EQ(buy_with(39, "hang_wind_chime"), "not_enough_peanuts");
    EXPECT_EQ(gameplay->session->view("wallet")["peanuts"], 39);
    EXPECT_EQ(buy_with(100, "hang_star_garland"), "already_owned");
    EXPECT_EQ(buy_with(100, "hang_wind_chime"), "item_purchased");
    EXPECT_TRUE(hangings().hang("wall_l", "hang_wind_chime"));
    EXPECT_TRUE(hangings().hang("rod_center", ""));

    open_again();
    run(0.5);
    EXPECT_EQ(decor().hung("wall_l"), "hang_wind_chime");
    EXPECT_EQ(decor().hung("rod_center"), "");
    EXPECT_EQ(hangings().spare("hang_star_pendant"), 1) << "taken down, it stays the player's";
}
