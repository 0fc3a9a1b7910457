/*
 * Checks what the game asks of the phone: reminders, the album, the sharing of files and of the
 * usage record. On iOS the talk goes through notes, JSON files in the user's folder; on Android
 * through plugins, which the class Plugins plays here. Some tests call Notifier, PhoneAlbum and
 * FileShare directly, others start from a pause of the app or from a button in a played room. The
 * kind of system and the plugins in use hold for the whole process, hence the two classes that put
 * them back when they go out of scope.
 */
#include <gtest/gtest.h>

#include <map>

#include "core/game_session.h"
#include "core/usage_log.h"
#include "features/collection/phone_album.h"
#include "features/gameplay/reminders.h"
#include "features/garden/garden_service.h"
#include "features/notify/notifier.h"
#include "features/share/file_share.h"
#include "features/ui/world_ui.h"
#include "platform/device/clock.h"
#include "platform/device/device.h"
#include "platform/device/files.h"
#include "platform/device/folders.h"
#include "platform/device/native.h"
#include "platform/device/native_notes.h"
#include "platform/device/system_info.h"
#include "room/inspection.h"
#include "support/faulty_disk.h"
#include "support/played_room.h"

namespace {

constexpr std::int64_t NOW = 1'800'000'000;

// Fit to be shown with an id alone, so that a test can spoil one thing at a time.
Notifier::Item reminder(std::string id, std::int64_t at = NOW + 60,
                        std::string title = "花生熟了") {
    return {std::move(id), "harvest", at, std::move(title), "去看看吧。"};
}

// Changes the kind of system for as long as it lives and leaves the rest as it was. before_ is
// filled before the constructor's body changes anything, and the destructor puts it back even when
// a failed ASSERT leaves the test early.
class On {
public:
    explicit On(SystemInfo::Kind kind) {
        SystemInfo other = before_;
        other.kind = kind;
        set_system_info(other);
    }
    ~On() { set_system_info(before_); }

private:
    const SystemInfo before_ = system_info();
};

}  // namespace

TEST(NotifierTest, SchedulesOnlyWhatCanBeShown) {
    // One reason each: due now and not later, 31 days ahead, a space in the id, an id of 65
    // letters, no title, no id.
    const std::vector<Notifier::Item> refused{
        reminder("now", NOW),           reminder("late", NOW + 31 * 86400), reminder("a b"),
        reminder(std::string(65, 'a')), reminder("no_title", NOW + 60, ""), reminder("")};
    EXPECT_TRUE(Notifier::clean(refused, NOW).empty());
    std::vector<Notifier::Item> many;
    // Too much is cut and not refused: of 40 the first 32 stay, r0 to r31, and a title of 70
    // letters is shortened to 60.
    for (int i = 0; i < 40; ++i)
        many.push_back(reminder("r" + std::to_string(i), NOW + 60, std::string(70, 't')));
    const auto kept = Notifier::clean(many, NOW);
    ASSERT_EQ(kept.size(), 32u);
    EXPECT_EQ(kept.back().id, "r31");
    EXPECT_EQ(kept[0].title.size(), 60u);
}

TEST(NotifierTest, SpeaksWithThePhoneThroughFiles) {
    const On phone(SystemInfo::Kind::IOS);
    const std::string schedule = user_path("mossglade_notify_schedule.json"),
                      opened = user_path("mossglade_notify_opened.json");
    // Answers 1, since the id with a space is dropped and the other still goes out.
    EXPECT_EQ(Notifier::replace_all({reminder("ripe"), reminder("a b")}, NOW), 1u);
    const Json note = read_native_note(schedule);
    EXPECT_EQ(note["items"].items().size(), 1u);
    EXPECT_EQ(note["items"].items()[0]["at"], NOW + 60);
    EXPECT_EQ(note["process_id"], process_id());
    // Clearing leaves a note with an empty list, not a missing one, so the phone can read that
    // nothing is to be shown.
    Notifier::clear();
    EXPECT_TRUE(read_native_note(schedule)["items"].is_array());
    EXPECT_TRUE(read_native_note(schedule)["items"].items().empty());

    {
        // The disk is full within these braces. The answer counts what could be written, so it
        // must be 0 though the reminder itself is fit.
        FaultyDisk disk(1);
        disk.full = true;
        EXPECT_EQ(Notifier::replace_all({reminder("ripe")}, NOW), 0u) << "nothing was scheduled";
    }

    EXPECT_EQ(Notifier::permission(), "unknown");
    write_native_note(user_path("mossglade_notify_state.json"),
                      Json::object({{"permission", "denied"}}));
    EXPECT_EQ(Notifier::permission(), "denied");
    // An opened reminder counts for 600 seconds, so the one of 601 is too old. The note is removed
    // in both cases, or it would be found again at the next look.
    for (const std::int64_t age : {600, 601}) {
        write_native_note(opened,
                          Json::object({{"id", "ripe"}, {"kind", "harvest"}, {"at", NOW - age}}));
        EXPECT_EQ(Notifier::take_opened(NOW).has_value(), age == 600);
        EXPECT_FALSE(Files().exists(opened));
    }
    // Left behind, the note would answer for the permission in later tests.
    Files().remove(user_path("mossglade_notify_state.json"));
}

namespace {

// An Android package with both plugins.
class Plugins final : public Native {
public:
    // Puts itself in use, and the destructor leaves none in use, so two of these must not overlap.
    Plugins() { use_native(this); }
    ~Plugins() override { use_native(nullptr); }
    bool has_plugin(const std::string& name) override {
        return name == "MossgladeAlbum" || name == "MossgladeNotify";
    }
    // Keeps the last argument given for an operation. One without a prepared answer gets an empty
    // text and not nullopt, since operator[] adds the entry; whether something was asked is
    // therefore read from asked, not from answers.
    std::optional<std::string> ask_plugin(const std::string&, const std::string& operation,
                                          const std::string& given) override {
        asked[operation] = given;
        return answers[operation];
    }
    std::map<std::string, std::string> answers, asked;
};

}  // namespace

TEST(NotifierTest, SpeaksWithAndroidThroughItsPlugins) {
    Plugins phone;
    // The time in takeOpened lies 10 seconds before NOW, well within the 600 that count.
    phone.answers = {{"replaceAll", "1"},
                     {"permission", "granted"},
                     {"requestPermission", "true"},
                     {"takeOpened", R"({"id":"ripe","kind":"harvest","at":1799999990})"},
                     {"saveToAlbum", "denied"}};
    EXPECT_EQ(Notifier::replace_all({reminder("ripe")}, NOW), 1u);
    // The plugin is given the bare list, without the process_id that goes into the note on iOS.
    EXPECT_EQ(Json::parse(phone.asked["replaceAll"]).value.items()[0]["id"], "ripe");
    EXPECT_EQ(Notifier::permission(), "granted");
    EXPECT_TRUE(Notifier::request_permission());
    EXPECT_EQ(Notifier::take_opened(NOW)->id, "ripe");
    // An empty answer means that no reminder was opened.
    phone.answers["takeOpened"] = "";
    EXPECT_FALSE(Notifier::take_opened(NOW));
    Notifier::open_system_settings();
    EXPECT_TRUE(phone.asked.contains("openSettings"));

    PhoneAlbum album;
    const std::string picture = user_path("room.png");
    Files().write(picture, "pixels");
    // save() tells whether it worked, and result() keeps the plugin's own word for it.
    EXPECT_FALSE(album.save(picture));
    EXPECT_EQ(album.result(), "denied");
    EXPECT_EQ(phone.asked["saveToAlbum"], picture);
    phone.answers["saveToAlbum"] = "saved";
    EXPECT_TRUE(album.save(picture));
    Files().remove(picture);
}

namespace {
class RemindersTest : public testing::Test, protected PlayedRoom {
protected:
    // 20604 whole days of 86400 seconds, so midnight by UTC.
    RemindersTest() : PlayedRoom({.start_unix = 1780185600}) {}  // midnight
};
}  // namespace

TEST_F(RemindersTest, TellOfRipePeanutsByDay) {
    Plugins phone;
    // Pausing the app hands over the list, and an empty one is handed over too, which takes back
    // whatever stood there before.
    tree->notify(Notice::paused);
    EXPECT_EQ(phone.asked["replaceAll"], "[]") << "a stranger is left alone";
    tree->notify(Notice::resumed);
    know_player();
    tree->notify(Notice::paused);
    const Json items = Json::parse(phone.asked["replaceAll"]).value;
    ASSERT_EQ(items.items().size(), 2u);
    const Json& ripe = items.items()[0];
    EXPECT_EQ(ripe["kind"], "harvest");
    GardenService& garden = *gameplay->garden;
    const std::int64_t now = gameplay->session->clock.now_unix();
    const auto* reminders = gameplay->modules->first_below<Reminders>();
    // Stretches the growth from one hour to 24, so the ripe time moves round the clock while the
    // session's own time stands still. The reminder may not come before the next stage, and its
    // hour must be from 9 to 20; one that falls into the night has to be put off.
    for (int hours = 1; hours <= 24; ++hours) {  // until it is ripe
        SCOPED_TRACE(hours);
        garden.rules.seconds_per_stage = hours * 3600 / static_cast<int>(GardenService::RIPE);
        const std::int64_t at = reminders->coming().front().at;
        EXPECT_GE(at, now + garden.status().seconds_to_next_stage);
        EXPECT_GE(date_time(static_cast<double>(at), 480).hour, 9);
        EXPECT_LT(date_time(static_cast<double>(at), 480).hour, 21);
    }

    // Stamped with the present time, as an old opening is passed over. The game looks for it when
    // it is resumed.
    phone.answers["takeOpened"] =
        Json::object({{"id", "peanut_ripe"}, {"kind", "harvest"}, {"at", Clock::unix_time()}})
            .dump();
    tree->notify(Notice::resumed);
    EXPECT_TRUE(until([&] { return gameplay->inspection->active_id == "peanut"; }, 5));

    gameplay->session->data_erased.emit();
    EXPECT_EQ(phone.asked["replaceAll"], "[]") << "nothing is left to come back to";
}

TEST_F(RemindersTest, AreAskedForOnceTheFirstMeetingIsOver) {
    Plugins phone;
    know_player();
    gameplay->garden->ripen_for_first_harvest();
    ASSERT_TRUE(gameplay->garden->harvest().ok);
    // Twenty seconds after the harvest nothing may have been asked; the request comes once
    // settle_in() has gone by as well.
    run(20);
    EXPECT_FALSE(phone.asked.contains("requestPermission"));
    settle_in();
    EXPECT_TRUE(until([&] { return phone.asked.contains("requestPermission"); }, 20));
}

TEST(FileShareTest, SharesOnlyArchivesOfTheLog) {
    const std::string folder = user_path("usage/export"), archive = folder + "/log.zip";
    Files().make_folder(folder + "/deeper");
    // One archive, and two files to be refused: a log that is no zip, and a zip in a folder
    // further down.
    for (const char* name : {"/log.zip", "/log.json", "/deeper/log.zip"})
        Files().write(folder + name, "bytes");
    EXPECT_FALSE(FileShare::share(folder + "/log.json"));
    EXPECT_FALSE(FileShare::share(folder + "/deeper/log.zip"));
    EXPECT_FALSE(FileShare::share(folder + "/none.zip"));
    EXPECT_TRUE(FileShare::share(archive));
    EXPECT_EQ(device().last_link(), archive) << "a desktop shows it";

    const On phone(SystemInfo::Kind::IOS);
    // An answer left from an earlier request. It must not pass for the answer to the next one,
    // hence the empty last_status() below.
    write_native_note(user_path("mossglade_share_response.json"),
                      Json::object({{"status", "of another time"}}));
    EXPECT_TRUE(FileShare::share(archive, std::string(90, 't')));
    const Json request = read_native_note(user_path("mossglade_share_request.json"));
    // The note names the file without its folder, and the title of 90 letters is cut to 80.
    EXPECT_EQ(request["file"].to_text(), "log.zip");
    EXPECT_EQ(request["action"].to_text(), "share");
    EXPECT_EQ(request["id"].to_text().size(), 24u);
    EXPECT_EQ(request["title"].to_text().size(), 80u);
    EXPECT_EQ(FileShare::last_status(), "");

    const std::string downloads = user_path("downloads");
    // save_copy() does not make the folder it is given. Once the folder is there, the copy keeps
    // the name of the archive.
    EXPECT_FALSE(FileShare::save_copy(archive, downloads)) << "no such folder";
    Files().make_folder(downloads);
    EXPECT_TRUE(FileShare::save_copy(archive, downloads));
    EXPECT_EQ(FileShare::saved_name, "log.zip");
    Files().remove_all(downloads);
    Files().remove_all(user_path("usage"));
}

namespace {
class UsageRecord : public testing::Test, protected PlayedRoom {};
}  // namespace

TEST_F(UsageRecord, IsThePlayersToShareAndToClear) {
    UsageLog& log = UsageLog::use_root(user_path("usage"));
    // Empties the log first, so the event recorded next is what is shared and later cleared.
    log.clear();
    ASSERT_TRUE(log.record("shop_open"));
    gameplay->ui->open_panel("settings");
    run(0.5);
    // The sharing is reached by way of settings_usage, so the order counts, and so does the pause
    // that lets the page change.
    for (const char* id : {"settings_usage", "usage_share"}) {
        gameplay->ui->buttons[id]->press();
        run(0.3);
    }
    EXPECT_TRUE(device().last_link().ends_with(".zip")) << device().last_link();
    // usage_clear asks first; the log has to be empty after confirm.
    for (const char* id : {"usage_clear", "confirm"}) {
        gameplay->ui->buttons[id]->press();
        run(0.3);
    }
    EXPECT_TRUE(log.events().empty());
}
