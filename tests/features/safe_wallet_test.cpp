/*
 * Runs six actions of a PlayerLife against a TestDisk and compares the wallet with a table. For
 * each action the failing disk call moves on by one until the action gets by without meeting it,
 * once with plain failures and once with a power cut. After the first attempt the disk is healed
 * and the same action is repeated, so the totals show both a loss and a double payment.
 */
#include <functional>

#include <gtest/gtest.h>

#include "support/player_life.h"

// What earns or spends something, on a disk that fails at each of its calls in turn, with and
// without a power cut. The player tries again afterwards: in the end it has happened exactly once.
TEST(SafeWallet, NeverPaysTwiceAndNeverLosesAnything) {
    const struct {
        const char* what;
        std::function<void(PlayerLife&)> act;
        int peanuts, sparkles, drops;  // afterwards; before there are 40, 3 and 1
    } cases[]{
        {"harvest", [](PlayerLife& life) { life.garden->harvest(); }, 60, 3, 1},
        {"gift", [](PlayerLife& life) { life.garden->gift_peanuts(3, "food"); }, 43, 3, 1},
        {"purchase", [](PlayerLife& life) { life.shop->purchase("teapot_01"); }, 0, 3, 1},
        {"sparkle", [](PlayerLife& life) { life.companionship->collect_one(); }, 40, 4, 1},
        {"last sparkle of a stone",
         [](PlayerLife& life) {
             // With four sparkles to a stone, the three in the wallet and the new one complete it:
             // sparkles go to 0 and drops from 1 to 2.
             life.companionship->fixed_per_drop = 4;
             life.companionship->collect_one();
         },
         40, 0, 2},
        {"watering",
         [](PlayerLife& life) {
             // Only a ripe plant is set back. A second attempt after a successful watering thus
             // finds the stage as it was left and cannot spend another drop on a fresh plant.
             if (life.garden->status().stage == GardenService::RIPE)
                 life.set("garden", "stage", 0);
             life.garden->water();
         },
         40, 3, 0},
    };
    for (const auto& c : cases) {
        for (const bool cut : {false, true}) {
            for (int fail_at = 0;; ++fail_at) {
                SCOPED_TRACE(std::string(c.what) + (cut ? ", power cut at " : ", failing at ") +
                             std::to_string(fail_at));
                PlayerLife life;
                // A single sparkle waits, so a repeated collect_one finds nothing more once the
                // first has counted.
                life.set("metadata", "pending_sparkles", 1);
                life.session->commit_sections(
                    {{"garden", Json::object({{"planted", true},
                                              {"stage", 4},
                                              {"last_growth_at", std::int64_t(life.now)}})},
                     {"wallet",
                      Json::object({{"peanuts", 40}, {"sparkles", 3}, {"golden_drops", 1}})}});

                // Counting starts after the preparation, so fail_at refers to calls of the action
                // alone.
                life.disk.calls = 0;
                life.disk.fail_at = fail_at;
                life.disk.cut = cut;
                c.act(life);
                // Calls count from 0: an action of five calls meets failures 0 to 4 and gets
                // through at 5. Read this before the restart, which uses the disk again.
                const bool went_through = life.disk.calls <= fail_at;
                if (cut) {
                    life.disk.restart(TestDisk::Names::AS_FLUSHED);
                    life.open_app();
                }
                // No call has this number, so the second attempt meets a working disk.
                life.disk.fail_at = -1;
                c.act(life);
                EXPECT_EQ(life.wallet("peanuts"), c.peanuts);
                EXPECT_EQ(life.wallet("sparkles"), c.sparkles);
                EXPECT_EQ(life.wallet("golden_drops"), c.drops);
                if (went_through)
                    break;
                // Later failure points would mostly repeat the same report.
                if (testing::Test::HasFailure())
                    return;
            }
        }
    }
}
