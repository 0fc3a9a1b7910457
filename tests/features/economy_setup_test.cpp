/*
 * Opens a room under the rules of the shop and looks at what hangs in the window, which pieces are
 * locked and what the save contains. One test starts with a new player, one strips a save of the
 * entries that the newer rules know, and one begins while nothing can be saved. The last two then
 * open the room again, because the choice between a new and an old player shows only there.
 */
#include <gtest/gtest.h>

#include "core/game_session.h"
#include "features/at_window/window_interaction.h"
#include "features/shop/shop_service.h"
#include "features/talk_scenes/room_director.h"
#include "features/window/hanging_decor.h"
#include "platform/device/files.h"
#include "support/faulty_disk.h"
#include "support/played_room.h"

// What a player's room becomes when the rules of the shop are newer than the save.
class EconomySetup : public testing::Test, protected PlayedRoom {
protected:
    EconomySetup()
        : PlayedRoom({.switches = {"--qa", "--gameplay-qa", "--economy", "--weather=Sunny"}}) {
        run(0.5);
    }

    [[nodiscard]] std::string hung(const char* place) const {
        return room->find<HangingDecor>("HangingDecor")->hung(place);
    }
    // Reads the session in memory and not the file. The test with the full disk relies on this, as
    // it asks for the layout while no profile exists.
    [[nodiscard]] const Json& saved(const char* section) const {
        return gameplay->session->view(section);
    }
};

TEST_F(EconomySetup, LeavesTheWindowOfANewPlayerFreeForTheFirstStar) {
    EXPECT_EQ(saved("metadata")["economy"].to_int(), 3);
    EXPECT_EQ(hung("rod_center"), "");
    EXPECT_EQ(saved("layout")["window"]["frame_id"].to_text(), ShopService::default_frame());
    EXPECT_GT(gameplay->find<WindowInteraction>("WindowInteraction")->open_amount(), 0.5f)
        << "it stands open on a dry day, as in every new room";
    EXPECT_EQ(gameplay->shop->hang_count("hang_star_garland"), 0);
    EXPECT_TRUE(gameplay->shop->piece_locked("beanbag_01"));
    const Json& seen = gameplay->director->objects;
    EXPECT_EQ(seen["star"].to_text(), "none") << "nor does the crow speak of one";
}

TEST_F(EconomySetup, TakesNothingFromThoseWhoHadEverything) {
    Json profile = gameplay->session->snapshot();
    // Without these entries the save looks like one from before the economy, and that is what
    // makes its owner an old player when the room opens again.
    profile.edit("metadata").erase("economy");
    profile.edit("layout").erase("hangings");
    profile.edit("layout").erase("hang_owned");
    // The odd purchase time of 7 is a mark: if the pot were given out anew, the number at the end
    // would differ.
    profile.edit("inventory")
        .set("teapot_01",
             Json::object({{"owned", true}, {"displayed", true}, {"purchased_at", 7}}));
    ASSERT_TRUE(gameplay->session->commit_snapshot(profile));
    open_again();
    run(0.5);
    EXPECT_EQ(hung("rod_center"), "hang_star_pendant");
    EXPECT_EQ(gameplay->director->objects["star"].to_text(), "hung");
    EXPECT_EQ(gameplay->shop->hang_count("hang_star_garland"), 4);
    EXPECT_FALSE(gameplay->shop->piece_locked("beanbag_01"));
    EXPECT_TRUE(gameplay->shop->owns(ShopService::fixed_item()));
    EXPECT_EQ(saved("inventory")["teapot_01"]["purchased_at"].to_int(), 7);
}

TEST_F(EconomySetup, MakesNoOldPlayerOfOneWhoBeganOnAFullDisk) {
    const std::string profile = gameplay->session->storage->path;
    const Files files;
    // Removes the profile that the first room has saved. With the disk full no new one can take
    // its place, so the next room begins with nothing.
    files.remove_all(folder_of(profile));
    static FaultyDisk disk(1);  // for whoever keeps its files
    disk.full = true;
    open_again(End::KILLED);
    run(0.5);
    ASSERT_FALSE(files.exists(profile)) << "nothing could be saved";
    EXPECT_EQ(hung("rod_center"), "") << "as every new room";
    EXPECT_EQ(saved("layout")["window"]["frame_id"].to_text(), ShopService::default_frame());

    disk.full = false;
    know_player();
    ASSERT_TRUE(files.exists(profile));
    // Now a profile exists, written by a room that began without one. It must still count as a new
    // player's: the beanbag stays locked and the rod stays empty.
    open_again(End::KILLED);
    run(0.5);
    EXPECT_TRUE(gameplay->shop->piece_locked("beanbag_01")) << "it is to be bought";
    EXPECT_EQ(hung("rod_center"), "");
    EXPECT_EQ(saved("layout")["window"]["frame_id"].to_text(), ShopService::default_frame());
}
