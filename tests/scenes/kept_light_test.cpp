/*
 * Commits one entry to the session's collection section and expects a RecordLight node to appear
 * in the tree and, given ten times as long, to be gone again.
 */
#include "core/game_session.h"
#include "features/record_player/record_light.h"
#include "living_room.h"

TEST_F(LivingRoom, TakesWhatIsWrittenDownIntoTheTin) {
    const auto flies = [&] { return tree->root().first_below<RecordLight>() != nullptr; };
    Json collection = gameplay->session->section("collection");
    collection.set("entries",
                   Json::object({{"d1", Json::object({{"at", 9}, {"text", "小雨。"}})}}));
    ASSERT_TRUE(gameplay->session->commit_sections({{"collection", collection}}));
    EXPECT_TRUE(until(flies, 1.0));
    EXPECT_TRUE(until([&] { return !flies(); }, 10.0));
}
