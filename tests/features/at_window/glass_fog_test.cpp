/*
 * Forces fog on and off the glass and lets the crow dab at it, to see where a dab wipes and what
 * it does to the time since the last wipe.
 */
#include "features/at_window/glass_fog.h"

#include <gtest/gtest.h>

#include "support/played_room.h"

namespace {

class GlassFogTest : public testing::Test, protected PlayedRoom {
protected:
    GlassFogTest() : PlayedRoom({.switches = {"--qa", "--gameplay-qa", "--fog"}}) { run(1.0); }
};

}  // namespace

TEST_F(GlassFogTest, ACrowsBeakLeavesOneSmallClearSpot) {
    auto& fog = *gameplay->first_below<GlassFog>();
    const Vec3 perch = room->find<SpaceNode>("WindowUnit/PerchAnchor")->global_position();
    const Vec3 at = fog.dab_point(perch);
    ASSERT_TRUE(at.finite());
    EXPECT_LT(distance(at, perch), 0.7f) << "on the pane next to it";

    fog.force_fog(false, true);
    EXPECT_FALSE(fog.crow_dab(at)) << "the glass is clear";
    fog.force_fog(true, true);
    EXPECT_FALSE(fog.crow_dab(at + Vec3{0, 0, 0.5f})) << "out of its reach";
    EXPECT_GT(fog.since_wiped(), 900.0f);
    EXPECT_TRUE(fog.crow_dab(at));
    EXPECT_FALSE(fog.crow_dab(at)) << "there is nothing left to wipe";
    // At 0.06 to the side there is still fog, although the first spot is used up. This dab also
    // starts the 2 seconds counted below.
    EXPECT_TRUE(fog.crow_dab(at + Vec3{0.06f, 0, 0}));
    run(2.0);
    EXPECT_NEAR(fog.since_wiped(), 2.0f, 0.1f);
    fog.clear_marks();
    EXPECT_TRUE(fog.crow_dab(at));
}
