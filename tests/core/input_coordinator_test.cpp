/*
 * Takes leases on the touch input and checks when taps reach the room again. The fixture puts a
 * router, the coordinator and a panel as owner under one root; taps and notices sent to the tree
 * then show whether the room is open and how often pending input was cancelled.
 */
#include "core/input_coordinator.h"

#include <gtest/gtest.h>

#include "platform/canvas/stage_fixture.h"

namespace {

struct Router final : Node, PendingInput {
    void cancel_pending_input() override { ++cancelled; }
    int cancelled = 0;
};

class InputCoordinatorTest : public StageTest {
protected:
    void SetUp() override {
        hears_ = input.input_access_changed.connect(
            [this](bool allowed) { told += allowed ? "+" : "-"; });
    }
    // The lambda writes to told, which dies before the tree of the base class.
    void TearDown() override { input.input_access_changed.disconnect(hears_); }
    // Whether a tap on the empty screen reaches the room.
    bool reaches_room() {
        // press tells whether something took the touch. The lift follows either way, so no finger
        // stays down for the next tap.
        const bool taken = press({200.0f, 400.0f});
        lift({200.0f, 400.0f});
        return !taken;
    }

    Router& router = tree.root().make<Router>("GestureRouter");
    InputCoordinator& input = tree.root().make<InputCoordinator>(InputCoordinator::NODE);
    Node& panel = tree.root().make<Node>("Panel");
    std::string told;

private:
    Connection hears_;
};

}  // namespace

TEST_F(InputCoordinatorTest, TheRoomHearsTouchesOnceAllLeasesAreBack) {
    EXPECT_TRUE(reaches_room());
    const int first = input.acquire(&panel, "gameplay_panel");
    const int second = input.acquire(&panel, "dialogue");
    EXPECT_EQ(input.active_overlays(), (std::vector<std::string>{"gameplay_panel", "dialogue"}));
    EXPECT_FALSE(reaches_room());
    input.release(first);
    input.release(first);
    EXPECT_FALSE(input.allows_world_input());
    input.release(second);
    EXPECT_TRUE(reaches_room());
    // Heard only when the first lease closes the room and the last one opens it.
    EXPECT_EQ(told, "-+");
    // Two acquires and two releases; the repeated release of first adds nothing.
    EXPECT_EQ(router.cancelled, 4);
    EXPECT_EQ(input.acquire(&panel, "again"), 3);
}

TEST_F(InputCoordinatorTest, AnOwnerThatLeavesGivesEverythingBack) {
    Node stranger;
    EXPECT_EQ(input.acquire(&stranger, "dialogue"), 0);
    EXPECT_EQ(input.acquire(&panel, ""), 0);
    EXPECT_EQ(router.cancelled, 0);

    input.acquire(&panel, "tea_time");
    input.acquire(&panel, "clap");
    // The panel is freed in the next frame, and both leases go back without a release.
    panel.free_later();
    tree.frame(0.016);
    EXPECT_TRUE(reaches_room());
    EXPECT_EQ(told, "-+");
}

TEST_F(InputCoordinatorTest, APausedAppTakesNoTouches) {
    tree.notify(Notice::focus_lost);
    tree.resize({800, 400}, {800, 400});
    // Losing focus and the resize each cancel once but leave the room open.
    EXPECT_EQ(router.cancelled, 2);
    EXPECT_TRUE(input.allows_world_input());
    tree.notify(Notice::paused);
    EXPECT_FALSE(input.allows_world_input());
    tree.notify(Notice::resumed);
    EXPECT_TRUE(input.allows_world_input());
    EXPECT_EQ(told, "-+");
}
