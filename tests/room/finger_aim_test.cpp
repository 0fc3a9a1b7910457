/*
 * Checks which thing aimed_at() picks for a finger on a small screen, in a played room. Most
 * answers are compared with Glimpse, which samples the picture around a point and tells which
 * visual is seen there, and thing_of() turns that visual into a target id. Positions are pixels of
 * a 1950 by 900 screen, while the size of a finger is given in points of an 845 by 390 window, so
 * the tests convert between the two.
 */
#include "room/finger_aim.h"

#include <map>

#include <gtest/gtest.h>

#include "features/talk_scenes/room_director.h"
#include "platform/base/numbers.h"
#include "platform/device/device.h"
#include "platform/space/glimpse.h"
#include "platform/space/mesh_shapes.h"
#include "platform/space/space_world.h"
#include "room/camera_rig.h"
#include "support/played_room.h"

namespace {

// The furnished room on a phone that lies, where everything is small and close together.
class FingerAim : public testing::Test, protected PlayedRoom {
protected:
    FingerAim() : PlayedRoom({.switches = {"--portrait"}, .screen = {1950.0f, 900.0f}}) {
        settle_in();
        device().set_window_size({845.0f, 390.0f});  // in points
        run(0.05);
        inspection = gameplay->inspection;
    }
    // Climbs from the visual through its parents, so a part gets the id of the nearest registered
    // thing around it. The window is passed over and the climb goes on; with nothing found the id
    // is empty.
    [[nodiscard]] std::string thing_of(const Visual& visual) const {
        for (const Node* node = &visual; node; node = node->parent())
            for (const auto& entry : inspection->registry())
                if (entry.node.get() == node && entry.target.target_id != "window")
                    return entry.target.target_id;
        return {};
    }

    Inspection* inspection = nullptr;
};

}  // namespace

TEST_F(FingerAim, GetsTheThingThatIsSeenThere) {
    // A visual without a material counts as solid; blended ones are left out of the comparison.
    const auto solid = [](const Visual&, const Material* material) {
        return !material || material->state.blend == Blend::SOLID;
    };
    const SpaceWorld& space = SpaceWorld::main(*tree);
    const Vec2 middle{975, 450};
    struct Taps {
        // At most eight samples are asked for a thing, and at least half must be right: four of
        // eight, or two of three.
        int all = 0, right = 0;
    };
    std::map<std::string, Taps> asked;
    // The radius is half the width, so the samples reach from side to side but also above and
    // below the picture. Those more than 440 pixels off the middle are dropped before the map is
    // touched, so an entry means that the thing was really seen.
    Glimpse(space, middle, 975.0f, 50, solid).each([&](const Glimpse::Sample& seen, Vec2 offset) {
        const std::string thing = seen.visual ? thing_of(*seen.visual) : "";
        if (std::abs(offset.y) > 440 || thing.empty() || asked[thing].all == 8)
            return;
        ++asked[thing].all;
        asked[thing].right += aimed_at(space, inspection->registry(), middle + offset) == thing;
    });
    // Large neighbours leave small ones some of their border, and no more.
    for (const auto& [thing, taps] : asked)
        EXPECT_GE(2 * taps.right, taps.all) << thing << " " << taps.right;
    // A thing that was not seen has no entry and would slip through the loop above, so these are
    // asked for by name.
    for (const char* hidden_once : {"peanut", "snake_plant_01", "jar_01", "cork_board_01", "crow"})
        EXPECT_TRUE(asked.contains(hidden_once)) << hidden_once;
}

// A program may draw both sides though its material says nothing of it.
TEST_F(FingerAim, PaperAndLeavesCountFromBehindToo) {
    const SpaceWorld& space = SpaceWorld::main(*tree);
    const Vec2 cup = point_of("cup");
    // As a child of the tin's node the sheet counts as part of the tin, although it hangs in front
    // of the cup.
    auto& sheet = inspection->find_target("tin")->node->make<MeshNode>("Sheet");
    const Camera& camera = *space.camera();
    sheet.set_mesh(
        make_quad({0.2f, 0.2f}, std::make_shared<Material>("features/mood_fx/book_toon_double")));
    // Placed on the ray to the cup, 0.8 from its start and facing along it, so that it covers the
    // point aimed at.
    sheet.set_global_transform(
        Transform::looking_at(camera.ray(cup).at(0.8f), camera.ray(cup).at(2.0f)));
    for (const float turned : {0.0f, PI}) {
        // Adds to the present rotation: the first round leaves the sheet as placed, the second
        // shows its other side.
        sheet.set_rotation(sheet.rotation() + Vec3{0.0f, turned, 0.0f});
        EXPECT_EQ(aimed_at(space, inspection->registry(), cup), "tin") << turned;
    }
}

TEST_F(FingerAim, FingertipOnASmallThingMeansIt) {
    constexpr float PT = 900.0f / 390.0f;
    for (const char* small : {"cup", "jar_01", "music_box", "spinning_top", "snow_globe"}) {
        const Vec2 middle = point_of(small);
        int right = 0;
        // The middle and four points 9 points away, about 21 pixels. One of the five may miss.
        for (const Vec2 off : {Vec2{}, Vec2{9, 0}, Vec2{-9, 0}, Vec2{0, 9}, Vec2{0, -9}})
            right += aimed_at(SpaceWorld::main(*tree), inspection->registry(), middle + off * PT) ==
                     small;
        EXPECT_GE(right, 4) << small;
    }
}

// Its box goes on where a thing has left the picture: a thumb that rested there opened the cushion.
TEST_F(FingerAim, WhatIsOutOfThePictureIsNotMeantAtItsEdge) {
    constexpr float PT = 900.0f / 390.0f;
    const SpaceWorld& space = SpaceWorld::main(*tree);
    const Rect picture{{}, space.camera()->view_size()};
    const auto any = [](const Visual&, const Material*) { return true; };
    CameraRig& rig = inspection->rig();
    gameplay->director->close();
    // The angles set below are those of the room view, so the close-up must be over and the rig
    // free of a held pose.
    ASSERT_TRUE(until([&] { return rig.mode == CameraRig::Mode::ROOM && !rig.hold_pose; }));
    // Counts the answers that were checked; without it the test would pass if the thumb met
    // nothing at all.
    int met = 0;
    for (int turn = 0; turn < 8; ++turn) {
        rig.room_angles.x = 0.4f + 0.02f * static_cast<float>(turn);
        rig.by_hand();
        run(0.05);
        // Nineteen heights along the lower left edge, three points in from it.
        for (float y = 206.0f; y < 390.0f; y += 10.0f) {
            const Vec2 thumb = Vec2{3.0f, y} * PT;
            const std::string thing = aimed_at(space, inspection->registry(), thumb);
            if (thing.empty())
                continue;
            bool seen = false;
            // Looks some 152 pixels around the thumb. Samples beyond the edge of the picture do
            // not count, so the thing must show at least a bit of itself inside.
            Glimpse(space, thumb, 66.0f * PT, 33, any).each([&](const auto& sample, Vec2 offset) {
                seen |= sample.visual && picture.contains(thumb + offset) &&
                        thing_of(*sample.visual) == thing;
            });
            EXPECT_TRUE(seen) << thing << " at " << y << ", turn " << turn;
            ++met;
        }
    }
    EXPECT_GT(met, 0);
}
