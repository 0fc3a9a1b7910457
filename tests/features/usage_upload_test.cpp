/*
 * Lets the uploader pack logged events into batch files and send them, with the network replaced
 * by a list and the clock by a number the tests move. Events go from the outbox through a packing
 * file to numbered send files; each sent batch waits for an answer, which decides whether it is
 * deleted, given up or tried again later. The last tests look at the developer's page and at how
 * errors become events.
 */
#include "features/usage/usage_upload.h"

#include <thread>

#include <gtest/gtest.h>

#include "core/device_settings.h"
#include "core/usage_log.h"
#include "platform/base/log.h"
#include "platform/device/folders.h"
#include "platform/tree/scene_tree.h"
#include "ui/dev_panel.h"

namespace {

class UsageUploadTest : public testing::Test {
protected:
    // Both settings must allow the upload before anything is sent. The folder is emptied because
    // files of an earlier run would count as waiting batches.
    void SetUp() override {
        DeviceSettings::shared().set_value("usage", "upload_in_debug", true);
        DeviceSettings::shared().set_value("usage", "upload_consent", "yes");
        files.remove_all(log.root());
        log.address = "https://example.org/usage";
        log.clock = [this] { return now; };
        upload.post = [this](const std::string&, std::string body) {
            sent.push_back(Json::parse(body).value);
            return true;
        };
    }
    // The log is shared and its clock captures this fixture, so it must be replaced before the
    // fixture is gone.
    void TearDown() override { UsageLog::use_root(user_path("usage")); }  // without this clock

    // Code 0 stands for no answer at all. The frame afterwards lets the uploader act on it.
    void answer(int code) {
        upload.on_answer({.arrived = code != 0, .code = code});
        tree.frame(0.016);
    }
    void write_outbox(int events, const std::string& line) {
        std::string text;
        for (int i = 0; i < events; ++i)
            text += line + "\n";
        ASSERT_TRUE(files.replace(join_path(log.root(), UsageLog::OUTBOX), text));
    }

    Files files;
    std::int64_t now = 1'780'000'000;
    UsageLog& log = UsageLog::use_root(user_path("upload_test"));
    SceneTree tree;
    UsageUpload& upload = tree.root().make<UsageUpload>("UsageUpload");
    std::vector<Json> sent;
};

}  // namespace

TEST_F(UsageUploadTest, SendsBatchByBatchAndWaitsLongerAfterFailures) {
    // 1200 events make batches of 500, 500 and 200. On the way 5.0 becomes 5 and the field secret
    // is left out, since it is not one that may be sent.
    write_outbox(1200, R"({"t": 5.0, "e": "closeup", "id": "lamp", "secret": "x"})");
    // The first frame uses up the delay after the start, and the second one sends.
    tree.frame(UsageUpload().start_delay);
    tree.frame(0.016);
    ASSERT_EQ(sent.size(), 1u);
    EXPECT_EQ(sent[0]["events"].size(), 500u);
    EXPECT_EQ(sent[0]["events"][0], Json::object({{"t", 5}, {"e", "closeup"}, {"id", "lamp"}}));

    // The wait doubles with each failure: 60, 120, 240. 429 has its own hour and does not count as
    // a step, or 503 would have to wait longer than 240.
    for (const auto& [code, wait_s] : {std::pair(500, 60), {0, 120}, {429, 3600}, {503, 240}}) {
        answer(code);
        EXPECT_EQ(upload.next_try_at, now + wait_s) << code;
        // One second too early nothing goes out; at the exact second the same batch is sent again.
        now += wait_s - 1;
        upload.send_now();
        EXPECT_TRUE(sent.size() == 1 || sent.back() == sent.front());
        const std::size_t before = sent.size();
        now += 1;
        upload.send_now();
        EXPECT_EQ(sent.size(), before + 1);
    }
    answer(200);
    answer(400);  // given up, and the next one follows at once
    answer(200);
    EXPECT_EQ(sent.back()["events"].size(), 200u);
    // The refused batch is not counted as sent, yet its file is gone as well.
    EXPECT_EQ(upload.sent_batches, 2);
    EXPECT_TRUE(log.send_files().empty());
}

TEST_F(UsageUploadTest, PacksWithinTheBudgetAndLosesNothingOnTheWay) {
    write_outbox(300, R"({"t": 1, "e": "pet"})");
    upload.pack();
    ASSERT_EQ(log.send_files().size(), 1u);

    // Interrupted after the first batch was written, it is packed again under the same name.
    const std::string packing = join_path(log.root(), std::string(UsageLog::PACKING_PREFIX) + "x");
    std::string line = R"({"t":1,"e":"pet"})";
    std::string text;
    for (int i = 0; i < 700; ++i)
        text += line + "\n";
    // 700 lines make 500 and 200, which with the batch from before gives three files.
    ASSERT_TRUE(files.write(packing, text));
    upload.pack();
    const std::vector<std::string> once = log.send_files();
    EXPECT_EQ(once.size(), 3u);
    ASSERT_TRUE(files.write(packing, text));
    // Leaves the state of an interruption: the first batch is written, the second is not, and the
    // packing file is still there. The clock moves on as well, so a name made from the time would
    // give a fourth file.
    ASSERT_TRUE(files.remove(join_path(log.root(), once.back())));
    now += 100;
    upload.pack();
    EXPECT_EQ(log.send_files().size(), 3u);
    EXPECT_FALSE(files.exists(packing));

    // With the three from before 48 files would wait. The oldest by name are dropped and
    // send_9144, the newest, stays.
    for (int i = 0; i < 45; ++i)
        ASSERT_TRUE(
            files.write(join_path(log.root(), "send_9" + std::to_string(100 + i) + ".json"), "{}"));
    upload.pack();
    EXPECT_EQ(log.send_files().size(), UsageUpload::MAX_WAITING);
    EXPECT_EQ(log.send_files().back(), "send_9144.json");
}

TEST_F(UsageUploadTest, ADeveloperCanSendAtOnce) {
    DevTools::attach(tree.root())->open("上传");
    log.record("pet");
    // An hour's wait is pending, and the button sends in spite of it.
    upload.next_try_at = now + 3600;
    tree.root().find_below<Button>("SendNow")->press();
    EXPECT_EQ(sent.size(), 1u);
    // SetUp switched this on, so pressing switches it off. That alone stops the upload, although
    // the consent still stands.
    tree.root().find_below<Toggle>("InDebug")->press();
    EXPECT_FALSE(log.uploading());
}

TEST_F(UsageUploadTest, EachPlaceOfAnErrorIsRecordedOnce) {
    for (int i = 0; i < 3; ++i)
        log_warning("the same every frame");
    // Joined before the frame, so the worker's entry is there when the frame gathers them. Three
    // equal warnings and this one make two events.
    std::thread([] { log_error("from a worker"); }).join();
    tree.frame(0.016);
    const std::vector<Json> events = log.events();
    ASSERT_EQ(events.size(), 2u);
    EXPECT_EQ(events[0]["kind"], "warning");

    // Thirty lines of one shader are thirty places, but the two events from above use up part of
    // the same limit.
    for (int line = 0; line < 30; ++line)
        log_entry({LogKind::shader, "", "data/materials/leaf.frag", "", line});
    tree.frame(0.016);
    EXPECT_EQ(log.events().size(), ErrorReport::MAX_PER_RUN);

    EXPECT_EQ(ErrorReport::place("../../src/core/usage_log.cpp"), "core.usage_log");
    EXPECT_EQ(ErrorReport::place("../../src/platform/tree/node.cpp"), "engine.node");
    // A path outside the source folders is not passed on, because it could tell somebody's name.
    EXPECT_EQ(ErrorReport::place("/home/somebody/secret.cpp"), "other");
    EXPECT_EQ(ErrorReport::name_of("bool ProfileStore::save_profile(const Json&)"), "save_profile");
}
