#include "features/dialogue/word_store.h"

#include "features/dialogue/stage.h"

using dialogue::WordStore;

TEST(WordStore, ListsChangesAndForgetsWhatThePlayerTaught) {
    dialogue::TrialProfile profile;
    profile.state.set("identity", read(R"({"player_name": "阿文", "crow_name": "小豆"})"));
    profile.state.set("memories", read(R"({
        "greeting": {"text": "土豆", "active": false},
        "object_names": {"lamp": {"text": "老王"}, "cup": {"text": "加班"}},
        "words": {"w1": {"text": "甲", "by": "user"}, "w2": {"text": "乙", "kind": "food"},
                  "w3": {"text": "丙", "by": "user"}, "c_x": {"text": "丁", "by": "crow"}}})"));
    std::string refs;
    for (const auto& entry : WordStore::entries(profile.state))
        refs += entry.ref + " ";
    EXPECT_EQ(refs,
              "name:player name:crow greeting object:lamp object:cup word:w1 word:w2 word:w3 ");
    EXPECT_TRUE(WordStore::is_full(profile.state, {}));
    EXPECT_FALSE(WordStore::is_full(profile.state, read(R"({"max_user_words": 9})")));

    EXPECT_TRUE(WordStore::edit(profile, "object:lamp", "  小李 "));
    EXPECT_EQ(profile.state["memories"]["object_names"]["lamp"]["text"].to_text(), "小李");
    EXPECT_TRUE(WordStore::edit(profile, "name:crow", "豆豆"));
    EXPECT_TRUE(WordStore::remove(profile, "word:w1"));
    EXPECT_TRUE(WordStore::remove(profile, "greeting"));
    const Json before = profile.state;
    for (const char* ref : {"name:player", "object:chair", "word:gone", "greeting", "nonsense"})
        EXPECT_FALSE(WordStore::remove(profile, ref)) << ref;
    EXPECT_FALSE(WordStore::edit(profile, "object:cup", "  "));
    profile.refuse = true;
    EXPECT_FALSE(WordStore::edit(profile, "object:cup", "下班"));
    EXPECT_EQ(profile.state, before);
}
