// What the player has bought is seen: the view stays with it until the crow has spoken of it.

#include <gtest/gtest.h>

#include "core/game_session.h"
#include "features/companionship/companion_session.h"
#include "features/crow/crow_behavior.h"
#include "features/crow/crow_spot.h"
#include "features/crow_views/crow_camera_adapter.h"
#include "features/crow_views/view_room.h"
#include "features/crow_wear/crow_wardrobe.h"
#include "features/edit_mode/room_things.h"
#include "features/shop/shop_service.h"
#include "features/talk_scenes/room_director.h"
#include "features/touch/world_interactions.h"
#include "features/ui/world_ui.h"
#include "platform/space/camera.h"
#include "room/camera_rig.h"
#include "room/placement.h"
#include "support/played_room.h"
#include "support/typing.h"

namespace {

// A played room with a portrait screen in which the red flower is owned before each test. Tests
// reach the view through the camera rig, and what is being talked about through the director's
// current topic.
class NewThings : public testing::Test, protected PlayedRoom {
protected:
    // Getting the flower may set off something of its own, so three more seconds run before the
    // test body begins. The talk that opens the visit is closed first, so it can't hold the stage
    // when the test starts.
    NewThings() : PlayedRoom({.switches = {"--portrait"}, .screen = {450.0f, 975.0f}}) {
        settle_in();
        open_again();
        run(1.0);
        gameplay->director->close();
        own("wear_red_flower");
        run(3.0);
    }

    [[nodiscard]] bool sees(Vec3 point) const { return rig().camera->in_view(point); }
    [[nodiscard]] CameraRig& rig() const { return *gameplay->rig; }
    [[nodiscard]] bool speaks_of(std::string_view topic) const {
        return gameplay->director->current_topic() == topic;
    }

    // Skips the shop page and puts the thing down wherever the placement first offers it. A
    // refused confirm ends only this helper: ASSERT returns from the function it stands in, and
    // the test goes on.
    void place(const std::string& thing) {
        own(thing);
        gameplay->things->begin_item_placement(thing);
        run(0.5);
        ASSERT_TRUE(gameplay->placement->confirm());
    }
    // Goes the player's way through the shop. The button's name is prefix plus thing:
    // use("teapot_01", "place_") presses item_teapot_01, then place_teapot_01. The second button
    // is looked up only after the first press has had a second to take effect.
    void use(const std::string& thing, const std::string& button) {
        WorldUi& ui = *gameplay->ui;
        ui.open_panel("shop");
        run(0.5);
        ui.buttons["item_" + thing]->press();
        run(1.0);
        ui.buttons[button + thing]->press();
    }
    void dress() { use("wear_red_flower", "wear_"); }
};

}  // namespace

TEST_F(NewThings, StayInThePictureUntilTheCrowHasSpokenOfThem) {
    place("cactus_cup_01");
    const SpaceNode& cactus = *gameplay->placement->thing("cactus_cup_01")->node;
    // Asks for the position anew on each call, so the check follows both camera and cactus.
    const auto seen = [&] { return sees(cactus.global_position()); };
    ASSERT_TRUE(until([&] { return speaks_of("s_new_cactus"); }, 15)) << "it comes to see it";
    EXPECT_TRUE(sees(gameplay->behavior->position()));
    // Looks again every 0.2 seconds for as long as the topic lasts, so a view that leaves halfway
    // is noticed too.
    while (speaks_of("s_new_cactus")) {
        ASSERT_TRUE(seen());
        run(0.2);
    }
}

TEST_F(NewThings, AreSpokenOfByACrowThatNoLampHides) {
    const CrowBehavior& crow = *gameplay->behavior;
    crow.locomotion->restore_pose(crow.spots->get_spot("desk.home")->global_position(), 0.0f);
    gameplay->session->commit_sections(
        {{"inventory", Json::object({{"teapot_01", Json::object({{"owned", true}})}})}});
    use("teapot_01", "place_");
    run(1.0);
    ASSERT_TRUE(gameplay->placement->confirm());
    ASSERT_TRUE(until([&] { return speaks_of("s_new_teapot"); }, 15));
    // Being within the camera's frame does not rule out something standing in between. The second
    // check therefore also takes the room, the camera's place and the crow's size.
    EXPECT_TRUE(sees(crow.position() + UP * 0.1f));
    EXPECT_TRUE(ViewRoom::shows_crow(*room, rig().camera->global_position(), crow.position(),
                                     crow.anchor->scale().y, 1));
}

TEST_F(NewThings, GiveTheViewBackWhenNoWordComesOrThePlayerGoesBack) {
    // With an empty on_placed list no topic answers the placing, so the view has to return without
    // a talk to end it.
    gameplay->director->content->config.set("on_placed", Json::array());
    for (const bool goes_back : {false, true}) {
        // Taken anew in each round and compared exactly, so the view must return to the very same
        // angles. The first round waits five seconds, the second presses back.
        const Vec2 before = rig().room_angles;
        place(goes_back ? "paper_boat_01" : "cactus_cup_01");
        EXPECT_NE(rig().room_angles, before);
        if (goes_back)
            press_key(*tree, Key::back);
        else
            run(5.0);
        EXPECT_EQ(rig().room_angles, before);
    }
}

TEST_F(NewThings, AreSeenAtTheWindow) {
    const std::string curtain = "curtain_lace_sheer";
    own(curtain);
    // Hangs the default curtain first, so that the lace one is a change. The button pressed below
    // is hang_curtain_curtain_lace_sheer, prefix and id together.
    gameplay->shop->set_curtain("default");
    const Vec3 cloth{1.1f, 1.5f, -0.8f};
    EXPECT_FALSE(sees(cloth)) << "upright, the seat shows none";
    use(curtain, "hang_curtain_");
    run(2.0);
    EXPECT_TRUE(gameplay->ui->page.empty());
    EXPECT_TRUE(sees(cloth));
    run(5.0);
    EXPECT_FALSE(sees(cloth));
}

TEST_F(NewThings, ArePutOnTheCrowWhereThePlayerWatches) {
    CrowBehavior& crow = *gameplay->behavior;
    for (const char* place : {"window.perch", "desk.right"}) {
        SCOPED_TRACE(place);
        crow.locomotion->restore_pose(crow.spots->get_spot(place)->global_position(), 0.0f);
        dress();
        ASSERT_TRUE(until([&] { return gameplay->wardrobe->is_worn("wear_red_flower"); }, 5));
        EXPECT_TRUE(sees(crow.position()));
        EXPECT_TRUE(gameplay->interactions->camera->following());
        EXPECT_TRUE(until([&] { return rig().mode == CameraRig::Mode::ROOM; }, 20));
        // Takes the flower off again, or the next place would find it worn at once and prove
        // nothing.
        gameplay->shop->set_worn("wear_red_flower", false);
    }
}

TEST_F(NewThings, LeaveNoViewBehindWhateverComesBetween) {
    // Things that may cut in while the view follows the crow. The resize is not undone here, so
    // the rounds after it go on in the wide window.
    const std::vector<std::function<void()>> between{
        [&] { press_key(*tree, Key::back); },
        [&] {
            tree->notify(Notice::paused);
            Clock::advance(300);
            tree->notify(Notice::resumed);
        },
        [&] { tree->resize({975, 450}, {975, 450}); },
        [&] { gameplay->director->start_topic("chat_hub"); },
        [&] { gameplay->companion_session->companion_from_star("study"); },
    };
    for (std::size_t i = 0; i < between.size(); ++i)
        for (const double after_s : {0.2, 2.0}) {
            SCOPED_TRACE(i);
            dress();
            run(after_s);
            between[i]();
            run(3);
            // Ends any talk that the interruption began, such as chat_hub, before waiting for the
            // camera to let go. The flower must be worn all the same.
            gameplay->director->close();
            EXPECT_TRUE(until([&] { return !gameplay->interactions->camera->following(); }, 20));
            EXPECT_TRUE(gameplay->wardrobe->is_worn("wear_red_flower"));
            gameplay->shop->set_worn("wear_red_flower", false);
        }
}
