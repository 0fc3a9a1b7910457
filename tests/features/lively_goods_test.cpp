/*
 * Touches goods that stand in the room and checks how they answer. The hit signal of LivelyGoods
 * counts the touches, and the part that moves or shines is read from the nodes of the model. Two
 * tests set the goods down with put() and call touch() themselves. The other goes the player's
 * way, from purchase and placement to a tap.
 */
#include "features/play/lively_goods.h"

#include <gtest/gtest.h>

#include "core/game_session.h"
#include "features/edit_mode/room_things.h"
#include "features/shop/shop_service.h"
#include "platform/space/light.h"
#include "room/inspection.h"
#include "room/placement.h"
#include "room/room_furniture.h"
#include "support/played_room.h"

class LivelyGoodsTest : public testing::Test, protected PlayedRoom {
protected:
    LivelyGoodsTest() { run(0.5); }

    // Skips shop and placement; the id is both the name that touch() takes and the name of the
    // model.
    SpaceNode& put(const char* id) {
        return add_furniture(*room, {.name = id,
                                     .model = std::string("assets/generated/goods/") + id,
                                     .position = {0.3f, 0.703f, 0.3f}});
    }
    [[nodiscard]] LivelyGoods& goods() const {
        return *gameplay->find<LivelyGoods>(LivelyGoods::NODE);
    }
};

TEST_F(LivelyGoodsTest, ADuckComesBackHoweverHastilyItIsPushed) {
    const SpaceNode& duck = *put("pull_duck_01").find<SpaceNode>("Model");
    const Vec3 home = duck.position();
    int quacks = 0;
    goods().hit.connect([&](const std::string&, float) { ++quacks; });
    Vec3 last = home;
    // Two seconds at 60 frames, with pushes at frames 0, 20, 40, 60 and 80, hence five quacks. The
    // limit of 0.004 a frame, 0.24 a second, catches a push that begins the roll anew from home
    // while the duck is still away.
    for (int frame = 0; frame < 120; ++frame) {
        if (frame % 20 == 0 && frame < 100) {
            EXPECT_TRUE(goods().touch("pull_duck_01"));
        }
        run(1.0 / 60);
        EXPECT_LT(distance(duck.position(), last), 0.004f) << "it rolls, and never darts back";
        last = duck.position();
    }
    EXPECT_EQ(quacks, 5);
    EXPECT_TRUE(until([&] { return goods().still(); }, 3));
    // Exactly home and not nearly, or small errors could add up from push to push.
    EXPECT_EQ(duck.position(), home);
}

TEST_F(LivelyGoodsTest, WhatWasBoughtAnswersInTheRoomAndCloseBy) {
    know_player();
    Json wallet = gameplay->session->section("wallet");
    wallet.set("peanuts", 200);
    ASSERT_TRUE(gameplay->session->commit_sections({{"wallet", wallet}}));
    ASSERT_TRUE(gameplay->shop->purchase("globe_01").ok);
    gameplay->things->begin_item_placement("globe_01");
    run(1);
    ASSERT_TRUE(gameplay->placement->active);
    gameplay->placement->confirm();
    run(12);  // until the crow has said something about it
    int turns = 0;
    // Connected after the placing, so the count begins with the first tap, which both turns the
    // globe and brings it near.
    goods().hit.connect([&](const std::string&, float) { ++turns; });
    tap("globe_01");
    EXPECT_EQ(turns, 1);
    run(3);
    EXPECT_TRUE(gameplay->inspection->in_close_up("globe_01"));
    tap("globe_01");
    EXPECT_EQ(turns, 2) << "a globe is turned again and again";
}

TEST_F(LivelyGoodsTest, ATouchChangesTheLighthouseAndBack) {
    const SpaceNode& lighthouse = put("lighthouse_01");
    run(1);
    const auto* light = lighthouse.find<PointLight>("Light");
    ASSERT_TRUE(light);
    const bool shone = light->visible();
    // Works from either state: if the light shone, the first touch puts it out and the second
    // lights it again.
    for (const bool on : {!shone, shone}) {
        goods().touch("lighthouse_01");
        EXPECT_EQ(light->visible(), on);
    }
}
