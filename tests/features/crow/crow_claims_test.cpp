/*
 * Checks who holds the crow when several claim it: the strongest, and among equals the one who
 * came first. A claim with true as its last argument may wait behind the holder, while one without
 * it is refused if another holds the crow. claims_changed carries the name of the holder after the
 * change.
 */
#include "features/crow/crow_claims.h"

#include <gtest/gtest.h>

using Kind = CrowClaims::Kind;

TEST(CrowClaims, TheStrongestHoldsTheCrowAndTheEarliestOfEquals) {
    CrowClaims crow;
    std::vector<std::string> told;
    crow.claims_changed.connect([&](const std::string& holder) { told.push_back(holder); });

    EXPECT_TRUE(crow.claim("tea", 30, Kind::STAGED));
    EXPECT_FALSE(crow.claim("play", 30, Kind::STAGED));
    EXPECT_TRUE(crow.claim("play", 30, Kind::STAGED, true));
    EXPECT_EQ(crow.holder(), "tea");
    EXPECT_TRUE(crow.claim("play", 31, Kind::STAGED, true));
    EXPECT_EQ(crow.holder(), "play");
    EXPECT_FALSE(crow.claim("tea", 30, Kind::STAGED)) << "also for what it holds already";
    EXPECT_TRUE(crow.claim("play", 31, Kind::STAGED));
    crow.release("nobody");
    // The second tea comes from play joining behind it: the claims changed, the holder did not.
    EXPECT_EQ(told, (std::vector<std::string>{"tea", "tea", "play"})) << "only real changes";
}

TEST(CrowClaims, AWholeKindGoesAtOnce) {
    CrowClaims crow;
    crow.claim("toy", 10, Kind::OBSERVE, true);
    crow.claim("music", 10, Kind::OBSERVE, true);
    crow.claim("shoot", 5, Kind::MOVE, true);
    int changes = 0;
    // Connected after the claims, so just the release is counted: two claims go, one signal comes,
    // and shoot is left with its 5.
    crow.claims_changed.connect([&](const std::string& holder) {
        ++changes;
        EXPECT_EQ(holder, "shoot");
    });
    EXPECT_TRUE(crow.held_by_other("toy", Kind::OBSERVE));
    crow.release_kind(Kind::OBSERVE);
    EXPECT_EQ(changes, 1);
    EXPECT_FALSE(crow.claimed_kind(Kind::OBSERVE));
}
