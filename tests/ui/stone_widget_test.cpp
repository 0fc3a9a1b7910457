/*
 * Feeds a StoneWidget the state of a wallet, lets time pass, and checks what it tells, how many
 * drops it shows and when it is out. Both signals write into one string, so a test sees at once
 * their order, their number and that nothing more came.
 */
#include "ui/stone_widget.h"

#include <gtest/gtest.h>

#include "platform/canvas/canvas_stage.h"
#include "platform/tree/scene_tree.h"

namespace {

class StoneWidgetTest : public testing::Test {
protected:
    void SetUp() override {
        auto& layer = tree.root().add(std::make_unique<CanvasLayer>());
        stone = &layer.add(std::make_unique<StoneWidget>());
        stone->received.connect([&](int count) { heard += "+" + std::to_string(count); });
        stone->became_full.connect([&] { heard += "full"; });
    }
    // Goes in small steps, so that what is timed or moving passes through its stages instead of
    // leaping to the end.
    void wait(double seconds) {
        for (double t = 0.0; t < seconds; t += 0.05)
            tree.frame(0.05);
    }

    SceneTree tree;
    StoneWidget* stone = nullptr;
    std::string heard;
};

}  // namespace

TEST_F(StoneWidgetTest, TellsOfEachArrivalOnceThenHides) {
    // The first wallet is just the starting point; later ones are compared with it.
    stone->update_wallet(2, 5, 15);
    wait(0.5);
    EXPECT_FALSE(stone->out()) << "nothing has happened yet";
    stone->arrived(1);
    // The wallet's step from 5 to 6 is the arrival already announced, so it is told once. The step
    // from 6 to 8 was not announced and is told as +2.
    stone->update_wallet(2, 6, 15);
    EXPECT_EQ(heard, "+1");
    stone->update_wallet(2, 8, 15);
    EXPECT_EQ(heard, "+1+2");
    wait(1.0);
    EXPECT_TRUE(stone->out());
    wait(6.0);
    EXPECT_FALSE(stone->out());
}

TEST_F(StoneWidgetTest, WaitsForATapUntilItsDropsAreFormed) {
    stone->set_unformed(0);
    stone->update_wallet(1, 14, 15);
    stone->update_wallet(2, 0, 30);
    stone->set_unformed(1);
    EXPECT_EQ(heard, "full");
    // The wallet holds two drops, but one is still unformed: 2 - 1 = 1.
    EXPECT_EQ(stone->shown_count(), 1);
    // Longer than the seven seconds after which a mere arrival has hidden again.
    wait(8.0);
    EXPECT_TRUE(stone->out());
    EXPECT_EQ(stone->pointer_mode(), PointerMode::STOP);
    // Patience hides the waiting widget without ending the wait: it comes out again afterwards.
    for (const bool quiet_hour : {true, false}) {
        stone->patient = quiet_hour;
        wait(1.0);
        EXPECT_EQ(stone->out(), !quiet_hour);
    }
    stone->set_unformed(0);
    EXPECT_EQ(stone->shown_count(), 2);
}

TEST_F(StoneWidgetTest, ADearerDropAloneBringsNothing) {
    stone->update_wallet(2, 5, 15);
    stone->update_wallet(2, 5, 30);
    EXPECT_EQ(heard, "");
}

TEST_F(StoneWidgetTest, GivesASpentDropBackWhenNothingCameOfIt) {
    stone->update_wallet(3, 0, 15);
    bool landed = false;
    stone->spend(1, {200.0f, 300.0f}, [&] { landed = true; });
    // The drop leaves the count at once, before it lands and before the wallet knows.
    EXPECT_EQ(stone->shown_count(), 2);
    wait(1.0);
    EXPECT_TRUE(landed);
    stone->spend_undo();
    EXPECT_EQ(stone->shown_count(), 3);
    stone->spend(1, {200.0f, 300.0f}, nullptr);
    // The wallet confirms the spending, so the undo after it has nothing to give back.
    stone->update_wallet(2, 0, 15);
    stone->spend_undo();
    EXPECT_EQ(stone->shown_count(), 2) << "it was really spent";
}
