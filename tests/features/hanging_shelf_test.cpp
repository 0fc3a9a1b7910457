/*
 * Buys a chime in the shop panel and hangs it, pressing buttons by their ids as a player would and
 * reading the outcome from the room's HangingDecor. Buttons come and go with the page on show, so
 * the order of the presses matters. After a press some time passes, which lets the next page
 * appear.
 */
#include "features/shop/hanging_shelf.h"

#include <gtest/gtest.h>

#include "core/game_session.h"
#include "features/ui/world_ui.h"
#include "features/window/hanging_decor.h"
#include "support/played_room.h"

class HangingShelfTest : public testing::Test, protected PlayedRoom {
protected:
    void press(const std::string& id) {
        // A failed ASSERT leaves press() but not the test, so the id is printed to tell which step
        // broke.
        ASSERT_TRUE(gameplay->ui->buttons[id]) << id;
        gameplay->ui->buttons[id]->press();
        run(0.3);
    }
    [[nodiscard]] std::string hung(const char* place) const {
        return room->find<HangingDecor>("HangingDecor")->hung(place);
    }
};

TEST_F(HangingShelfTest, AChimeIsBoughtAndHungAndTakenDown) {
    run(1);
    GameSession& session = *gameplay->session;
    Json wallet = session.section("wallet");
    wallet.set("peanuts", 60);
    ASSERT_TRUE(session.commit_sections({{"wallet", wallet}}));
    gameplay->ui->open_panel("shop");
    run(0.5);
    press("item_hang_wind_chime");  // among what belongs to the window
    press("hang_spot_wall_r");
    EXPECT_EQ(hung("wall_r"), "") << "not the player's yet";
    press("buy_hang_wind_chime");
    EXPECT_LT(session.view("wallet")["peanuts"].to_int(), 60);
    press("hang_spot_rod_l1");
    EXPECT_EQ(hung("rod_l1"), "hang_star_garland") << "only strands have room there";
    press("hang_spot_wall_r");
    EXPECT_EQ(hung("wall_r"), "hang_wind_chime");

    // The place is pressed once more, now that it is taken, to get at hang_take_down.
    press("hang_spot_wall_r");
    press("hang_take_down");
    EXPECT_EQ(hung("wall_r"), "");
    EXPECT_FALSE(gameplay->ui->buttons["item_hang_wind_chime"]);
    press("shelf_window");
    EXPECT_TRUE(gameplay->ui->buttons["item_hang_wind_chime"]) << "back from the places";
    press("item_hang_star_garland");
    EXPECT_FALSE(gameplay->ui->buttons["buy_hang_star_garland"]) << "one hangs in every place";
    press("shelf_all");  // the shop opens where it was left
}
