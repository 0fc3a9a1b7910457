/*
 * Checks how a place for the crow is found and judged. A landing is a surface id with a uv on it,
 * taken from an id, a screen point or saved JSON, and valid tells whether the crow may stand
 * there. A probe keeps its hit even where the place is taken, because nearest_valid starts from
 * that hit to look for room beside it.
 */
#include "features/crow/crow_landing.h"

#include "features/crow/crow_room.h"
#include "features/crow/crow_spot.h"
#include "platform/base/numbers.h"
#include "platform/space/camera.h"
#include "support/stage_placement.h"

namespace {

class Landing : public CrowRoom {
protected:
    Landing() { surfaces = &room->make<StagePlacement>(Placing::NODE); }
    [[nodiscard]] CrowLanding at(const char* id, Vec2 uv) const {
        return CrowLanding::candidate(*room, *crow, id, uv);
    }
    StagePlacement* surfaces;
};

}  // namespace

TEST_F(Landing, NeedsFootroomOnSomethingLevel) {
    surfaces->put("desk", {}, {1, 1});
    // Tilted by 30 degrees: the axis is {0, 0.5, -0.87}, where a level one would have no y.
    surfaces->put("roof", {}, {1, 1}).axis_v = {0, std::sin(radians(30.0f)),
                                                -std::cos(radians(30.0f))};
    block({0.2f, 0.1f, 0}, {0.1f, 0.2f, 0.1f});
    // The edge is 0.5 from the middle, so 5 cm of footroom is enough and 4 cm is not.
    EXPECT_TRUE(at("desk", {-0.45f, 0}).valid);
    EXPECT_FALSE(at("desk", {-0.46f, 0}).valid) << "over the edge";
    EXPECT_FALSE(at("desk", {0.2f, 0}).valid) << "taken";
    EXPECT_FALSE(at("roof", {}).valid);
    EXPECT_FALSE(at("nowhere", {}).valid);
}

TEST_F(Landing, SettlesInTheMiddleOfANestWhoseOwnCushionIsNoObstacle) {
    SpaceNode& cushion = block({0, 0.1f, 0}, {0.4f, 0.2f, 0.4f});
    // The cushion fills heights 0 to 0.2, so the nest at 0.15 lies 5 cm inside it until the
    // cushion is named as its support.
    PlacementSurface& nest = surfaces->put("nest", {0, 0.15f, 0}, {0.34f, 0.3f});
    EXPECT_FALSE(at("nest", {}).valid) << "sunk in a block";
    nest.support_owner = &cushion;
    nest.inner_ellipse = {0.15f, 0.14f};
    nest.snap_to_rest_center = true;
    // Inside the ellipse: 0.1/0.15 and 0.05/0.14 squared add up to 0.57. The 0.14 and 0.1 further
    // down give 1.38, past the 1 of the rim.
    const CrowLanding landing = at("nest", {0.1f, 0.05f});
    EXPECT_TRUE(landing.valid);
    EXPECT_EQ(landing.uv, Vec2{});
    EXPECT_FALSE(at("nest", {0.14f, 0.1f}).valid) << "outside the bay";
    cushion.set_visible(false);
    EXPECT_FALSE(at("nest", {}).valid);
}

TEST_F(Landing, TheFingerMeetsTheNearestSurfaceAndTheCrowTheNearestRoom) {
    surfaces->put("desk", {}, {2, 2});
    surfaces->put("shelf", {0, 0.5f, 0}, {0.6f, 0.6f});
    block({0, 0.6f, 0}, {0.2f, 0.2f, 0.2f});
    auto& camera = room->make<Camera>("Camera");
    camera.set_transform(Transform::looking_at({0, 2, 0.01f}, {}));
    camera.make_current();
    tree.resize({400, 400}, {400, 400});

    const CrowLanding found = CrowLanding::probe(*room, *crow, {200, 200});
    EXPECT_TRUE(found.hit);
    EXPECT_FALSE(found.valid);
    EXPECT_EQ(found.surface_id, "shelf") << "it hides the desk below";
    const CrowLanding beside = CrowLanding::nearest_valid(*room, *crow, found);
    ASSERT_TRUE(beside.valid);
    // The block reaches 10 cm from the middle and the crow needs about 6 more.
    EXPECT_NEAR(beside.uv.length(), 0.16f, 0.01f);
    EXPECT_FALSE(CrowLanding::probe(*room, *crow, {-900, 200}).hit);
}

TEST_F(Landing, OnlySoundSavedPlacesCount) {
    surfaces->put("desk", {}, {1, 1});
    const auto valid = [&](const char* text) {
        return CrowLanding::saved(*room, *crow, Json::parse(text).value).valid;
    };
    EXPECT_TRUE(valid(R"({"surface_id": "desk", "uv": [0.1, 0]})"));
    EXPECT_FALSE(valid(R"({"surface_id": "desk", "uv": [0.1, 0, 0]})"));
    // 1e99 fits a double but not a float, which ends near 3.4e38.
    EXPECT_FALSE(valid(R"({"surface_id": "desk", "uv": [1e99, 0]})"));
    EXPECT_FALSE(valid(R"({"surface_id": 3, "uv": [0, 0]})"));
}
