/*
 * Puts names, a greeting, object names and taught words into a session and works on them through
 * WordStore. Entries are addressed by refs such as "object:lamp" or "word:w1", the same ones that
 * entries() lists and that edit() and remove() take. The steps share one session and build on each
 * other.
 */
#include "features/dialogue/word_store.h"

#include "features/dialogue/stage.h"

using dialogue::WordStore;

TEST(WordStore, ListsChangesAndForgetsWhatThePlayerTaught) {
    Stage stage;
    auto& session = stage.session;
    stage.put("identity", R"({"player_name": "阿文", "crow_name": "小豆"})");
    stage.put("memories", R"({
        "greeting": {"text": "土豆", "active": false, "at": 1, "lang": "zh", "source_topic": "t"},
        "object_names": {"lamp": {"text": "老王", "active": true, "at": 1}, "cup": {"text": "加班", "active": true, "at": 1}},
        "words": {"w1": {"text": "甲", "by": "user"}, "w2": {"text": "乙", "kind": "food"},
                  "w3": {"text": "丙", "by": "user"}, "c_x": {"text": "丁", "by": "crow"}}})");
    std::string refs;
    for (const auto& entry : WordStore::entries(session.snapshot()))
        refs += entry.ref + " ";
    // The greeting is listed although it is inactive, and w2 although it names no author; c_x,
    // which the crow made, is left out.
    EXPECT_EQ(refs,
              "name:player name:crow greeting object:lamp object:cup word:w1 word:w2 word:w3 ");
    EXPECT_TRUE(WordStore::is_full(session.snapshot(), {}));
    EXPECT_FALSE(WordStore::is_full(session.snapshot(), read(R"({"max_user_words": 9})")));

    EXPECT_TRUE(WordStore::edit(session, "object:lamp", "  小李 "));
    EXPECT_EQ(stage.saved("memories")["object_names"]["lamp"]["text"].to_text(), "小李");
    EXPECT_TRUE(WordStore::edit(session, "name:crow", "豆豆"));
    EXPECT_TRUE(WordStore::remove(session, "word:w1"));
    EXPECT_TRUE(WordStore::remove(session, "greeting"));
    // Taken after the changes that succeed, so the comparison at the end covers each refusal
    // below: refs that cannot be removed, a blank text and a full disk.
    const Json before = session.snapshot();
    for (const char* ref : {"name:player", "object:chair", "word:gone", "greeting", "nonsense"})
        EXPECT_FALSE(WordStore::remove(session, ref)) << ref;
    EXPECT_FALSE(WordStore::edit(session, "object:cup", "  "));
    session.disk_full = true;
    EXPECT_FALSE(WordStore::edit(session, "object:cup", "下班"));
    EXPECT_EQ(session.snapshot(), before);
}
