/*
 * Checks the gestures that go with the crow's words: gesture_for picks a clip from text and tone
 * alone, and gesture() plays one unless the crow is busy. The tests in the room call setup_life()
 * before they use the crow's talk or brain.
 */
#include "features/crow/crow_talk.h"

#include "features/crow/crow_brain.h"
#include "features/crow/crow_room.h"

TEST(CrowTalk, MovesAsItsWordsSay) {
    struct {
        const char *text, *tone, *clip;
    } const lines[] = {
        {"鸦喜欢你，你呢？", "say", "talk_shy"}, {"哈哈！！", "say", "talk_wiggle"},
        {"好玩吗～～✨", "say", "talk_tilt"},    {"好，走吧。", "say", "talk_nod"},
        {"嗯嗯，鸦在。", "say", "talk_soft"},    {"……花生呢？", "say", "talk_think"},
        {"I counted them", "say", "talk_proud"}, {"花生", "shout", "talk_excited"},
        {"花生在这里。", "say", "talk_bob"},
    };
    // The first and the sixth text both end in 呢？ and still get different clips, so the question
    // mark alone does not settle it.
    for (const auto& line : lines)
        EXPECT_EQ(CrowTalk::gesture_for(line.text, line.tone), line.clip) << line.text;
}

TEST_F(CrowRoom, OnlyACalmCrowGestures) {
    crow->setup_life();
    EXPECT_TRUE(crow->talk->gesture("talk_nod"));
    EXPECT_EQ(crow->animator->current(), "talk_nod");
    crow->animator->play("happy_hop");
    EXPECT_FALSE(crow->talk->gesture("talk_nod"));
    // The flag lets a gesture break into another clip, but not into a move.
    EXPECT_TRUE(crow->talk->gesture("talk_nod", true));
    crow->move_to({0.5f, 0, 0});
    EXPECT_FALSE(crow->talk->gesture("talk_nod", true));
}

TEST_F(CrowRoom, ACrowThatMadeItselfBigRunsOutOfAir) {
    crow->setup_life();
    // With the brain off, it cannot be the brain that ends the puffing.
    crow->brain->enabled = false;
    crow->animator->play("puff_ball_in");
    run(10.0f);
    EXPECT_EQ(crow->animator->current(), "puff_ball");
    run(10.0f);
    EXPECT_EQ(crow->animator->current(), "idle_still") << "a question may wait for minutes";
}
