/*
 * Exercises ShopService without any screen, through a PlayerLife that brings the session, wallet
 * and disk. The tests check the catalog itself, then buying, displaying and storing, series that
 * must be bought in order, and what hangs at the window. Most calls answer with a code, and the
 * tests compare it to tell one refusal from another. The last test changes the program arguments
 * to see who is given the whole room.
 */
#include "features/shop/shop_service.h"

#include <set>

#include <gtest/gtest.h>

#include "platform/device/arguments.h"
#include "platform/space/model_library.h"
#include "support/player_life.h"

namespace {

// A valid place: the middle of the desk, not turned. Displaying a thing for the first time needs
// one.
const Json ON_DESK =
    Json::object({{"surface_id", "desk"}, {"uv", Json::array({0.5, 0.5})}, {"turns", 0}});

}  // namespace

TEST(Shop, SellsOnlyWhatHasAModelAndAPrice) {
    const PlayerLife life;
    std::set<std::string> objects;
    int on_sale = 0;
    for (const CatalogItem& item : life.shop->catalog) {
        SCOPED_TRACE(item.id);
        // Checked before the unavailable ones are skipped: two items sharing an instance would
        // collide in the layout whether or not they are on sale.
        EXPECT_TRUE(objects.insert(item.instance_id).second);
        if (!item.available)
            continue;
        ++on_sale;
        EXPECT_TRUE(models().exists(item.scene));
        EXPECT_GE(item.price, 10);
        EXPECT_FALSE(item.name.empty() || item.description.empty());
        // A set for the room without pieces would take peanuts and give nothing.
        EXPECT_FALSE(item.kind == CatalogItem::Kind::ROOM && item.pieces.empty());
    }
    // Keeps the loop from passing because nearly everything was skipped.
    EXPECT_GT(on_sale, 15);
}

TEST(Shop, SellsOnceAndOnlyForPeanuts) {
    PlayerLife life;
    ShopService& shop = *life.shop;
    // A new player cannot pay for the teapot yet; the refusal names the money, not the item.
    EXPECT_EQ(shop.purchase("teapot_01").code, "not_enough_peanuts");
    life.set("wallet", "peanuts", 100);
    EXPECT_EQ(shop.purchase("kite").code, "unknown_item");
    EXPECT_EQ(shop.purchase("little_cup").code, "asset_unavailable");
    EXPECT_EQ(shop.purchase("window_fixed").code, "asset_unavailable");
    EXPECT_EQ(shop.purchase("casement_window_01").code, "asset_unavailable") << "everybody has it";
    EXPECT_EQ(shop.purchase("teapot_01").code, "item_purchased");
    EXPECT_EQ(shop.purchase("teapot_01").code, "already_owned");
    // The teapot costs 40. 100 - 40 = 60 shows that the refusals and the second attempt cost
    // nothing.
    EXPECT_EQ(life.wallet("peanuts"), 60);

    EXPECT_EQ(shop.set_displayed("teapot_01", true).code, "placement_required");
    EXPECT_EQ(shop.set_displayed("teapot_01", true, ON_DESK).code, "item_displayed");
    // From here on the shop is reached through life, since the reference above belongs to the time
    // before the app was opened again.
    life.open_app();
    EXPECT_TRUE(life.shop->displayed("teapot_01"));
    // In the layout the thing is kept under its id with "shop_" in front; storing it takes the
    // entry out.
    EXPECT_TRUE(life.session->view("layout")["items"].contains("shop_teapot_01"));
    EXPECT_EQ(life.shop->set_displayed("teapot_01", false).code, "item_stored");
    EXPECT_FALSE(life.session->view("layout")["items"].contains("shop_teapot_01"));
}

// A mistyped name there would take the flowers out of every new player's room.
TEST(Shop, GivesEverybodyTheFirstRoom) {
    const PlayerLife life;
    for (const std::string& id : economy_list("default_owned", "ids"))
        EXPECT_TRUE(life.shop->displayed(id)) << id;
}

TEST(Shop, SellsASeriesInOrderAndPutsSetsIntoTheDrawer) {
    PlayerLife life;
    ShopService& shop = *life.shop;
    life.set("wallet", "peanuts", 1000);
    EXPECT_TRUE(shop.piece_locked("poster_frame_01"));
    // There is money enough. The second set waits until the first is owned.
    EXPECT_EQ(shop.purchase("set_poster_2").code, "asset_unavailable");
    ASSERT_TRUE(shop.purchase("set_poster_1").ok);
    EXPECT_FALSE(shop.piece_locked("poster_frame_01"));
    ASSERT_TRUE(shop.purchase("set_poster_2").ok);
    // Pieces of a set go into the drawer in the order they were bought, and a second copy gets a
    // number of its own.
    EXPECT_EQ(life.session->view("layout")["stored"],
              Json::array({"poster_frame_01", "poster_frame_01_2"}));
    EXPECT_FALSE(shop.displayed("set_poster_1"));
    // Even with a valid place a set cannot be displayed as one thing; its pieces are placed one by
    // one.
    EXPECT_EQ(shop.set_displayed("set_poster_1", true, ON_DESK).code, "use_store_item");
}

TEST(Shop, ChangesWhatHangsByTheWindow) {
    PlayerLife life;
    ShopService& shop = *life.shop;
    life.set("wallet", "peanuts", 1000);
    EXPECT_EQ(shop.set_curtain("curtain_cafe_lace").code, "not_owned");
    for (const char* id : {"curtain_cafe_lace", "curtain_lace_sheer", "weather_doll"})
        ASSERT_TRUE(shop.purchase(id).ok) << id;
    // One curtain hangs at a time, so the later choice replaces the earlier. "default" needs no
    // purchase and brings back linen_natural.
    ASSERT_TRUE(shop.set_curtain("curtain_cafe_lace").ok);
    ASSERT_TRUE(shop.set_curtain("curtain_lace_sheer").ok);
    EXPECT_EQ(shop.current_curtain_style(), "lace_sheer");
    ASSERT_TRUE(shop.set_curtain("default").ok);
    EXPECT_EQ(shop.current_curtain_style(), "linen_natural");

    // A wish outside the known ones is refused, and repeating the present one reports that nothing
    // changed.
    EXPECT_EQ(shop.set_doll_wish("weather_doll", "hail").code, "invalid_wish");
    EXPECT_EQ(shop.set_doll_wish("weather_doll", "rain").code, "wish_saved");
    EXPECT_EQ(shop.set_doll_wish("weather_doll", "rain").code, "wish_unchanged");
    EXPECT_EQ(shop.set_doll_wish("weather_doll", "").code, "wish_saved");
    EXPECT_EQ(shop.doll_wish("weather_doll"), "");

    const Json round = Json::object({{"id", "round_window"},
                                     {"kind", "window_frame"},
                                     {"name", "圆窗"},
                                     {"price", 60},
                                     {"scene", "assets/generated/props/casement_window_01"}});
    EXPECT_TRUE(shop.register_window_frame(round));
    // An id can be registered once; the second attempt is refused, not taken as an update.
    EXPECT_FALSE(shop.register_window_frame(round));
    EXPECT_EQ(shop.purchase("round_window").code, "asset_unavailable") << "not built in yet";
    // The shop asks this before it sells a frame. Until it says yes, a registered frame stays
    // unavailable, whatever the wallet holds.
    shop.window_frame_ready = [](const std::string&) { return true; };
    ASSERT_TRUE(shop.purchase("round_window").ok);
    ASSERT_TRUE(shop.set_window_frame("round_window").ok);
    EXPECT_TRUE(shop.displayed("round_window"));
    EXPECT_EQ(shop.set_window_frame("fixed").code, "not_owned");
    ASSERT_TRUE(shop.set_window_frame(ShopService::default_frame()).ok) << "it is never lost";
    // Going back to the default frame takes the other off display but does not sell it back.
    EXPECT_FALSE(shop.displayed("round_window"));
}

TEST(Shop, LeavesTestsAndToolsTheWholeRoom) {
    // Arguments hold for the whole process, so they are kept here and put back at the end. The
    // checks between are EXPECT, as an ASSERT would leave before that.
    const Arguments normal = arguments();
    Arguments given = normal;
    given.user = {"--qa"};
    set_arguments(given);
    PlayerLife life;
    EXPECT_TRUE(life.shop->owns("set_beanbag"));
    EXPECT_TRUE(life.shop->locked_pieces().empty());
    // "--economy" beside "--qa" brings back ordinary ownership, so a tool can test buying. The
    // life is opened again to take up the change.
    given.user = {"--qa", "--economy"};
    set_arguments(given);
    life.open_app();
    EXPECT_FALSE(life.shop->owns("set_beanbag"));
    set_arguments(normal);
}
