/*
 * Plays eight visits in one portrait room with a single player, so that the camera log checked
 * against the limits at the end covers all of them together.
 */
#include "support/random_visits.h"

#include <gtest/gtest.h>

// `camera_moves visits` makes hundreds of them.
TEST(RandomVisits, ComeHomeAndNeverThrowTheViewAbout) {
    RandomVisits player({.switches = {"--portrait"}, .screen = {390, 844}}, 5);
    for (int visit = 0; visit < 8; ++visit)
        EXPECT_EQ(player.visit(), "");
    EXPECT_GT(player.log.moves.size(), 8u);
    EXPECT_LT(player.log.fastest_m(), CameraLog::FASTEST_M);
    EXPECT_LT(player.log.fastest_deg(), CameraLog::FASTEST_DEG);
    EXPECT_EQ(player.log.inside + player.log.behind, 0) << player.log.inside_what;
}
