/*
 * Checks how a photo gets from the phone into the player's records, first with a PhotoPicker alone
 * in a small tree, then through the record panel of a played room. The picker and the imitated
 * iPhone talk through files: a request goes out, a response and a photo come back, and a later
 * tree frame turns them into a selected, cancelled or failed signal. For Android, a plugin is
 * asked instead and its answer is fetched frame by frame. In the room, a picked photo waits in the
 * queue's inbox until the record is kept, and must then be gone from there.
 */
#include "features/collection/photo_picking.h"

#include <gtest/gtest.h>

#include "core/device_settings.h"
#include "core/game_session.h"
#include "core/profile_schema.h"
#include "features/collection/cork_board.h"
#include "features/collection/photo_import_queue.h"
#include "features/collection/selected_photos.h"
#include "features/ui/world_ui.h"
#include "platform/base/image.h"
#include "platform/canvas/canvas_stage.h"
#include "platform/canvas/text_field.h"
#include "platform/device/device.h"
#include "platform/device/native.h"
#include "platform/device/native_notes.h"
#include "support/played_room.h"

namespace {

// Serves as request id and, with .jpg behind it, as the name of the photo that is asked for.
constexpr const char* ID = "0123456789abcdef01234567";

// An iPhone's picker, as far as its files go.
struct Phone {
    // The three signals end up in one string, which holds the last outcome; empty means that none
    // has come. The handlers keep this object's address, so a Phone must not be copied or moved
    // while the picker can still signal.
    explicit Phone(PhotoPicker& of) : picker(of) {
        picker.bridge_everywhere = true;
        picker.selected.connect([this](const std::string& path) { told = "selected " + path; });
        picker.cancelled.connect([this] { told = "cancelled"; });
        picker.failed.connect([this](std::string_view code) { told = code; });
    }
    // Clears notes and inbox, so that the next case doesn't read an old answer. It reads the paths
    // from the picker, so a Phone is declared after the tree that owns the picker and goes first.
    ~Phone() {
        for (const std::string& file :
             {picker.files.request, picker.files.state, picker.files.response, picker.files.inbox})
            Files().remove_all(file);
    }
    // Only leaves the note; the picker takes notice of it in a later frame.
    void answers(const std::string& id, const char* status, const std::string& file = "") const {
        write_native_note(picker.files.response,
                          Json::object({{"id", id}, {"status", status}, {"file", file}}));
    }
    // The one that is asked for.
    void takes_photo(int width = 40) const {
        // The photo is written before the note that names it, so the file is there when the answer
        // is read. The width lets a test tell one photo from another.
        const std::string name = picker.active_id + ".jpg";
        Files().make_folder(picker.files.inbox);
        Files().write(join_path(picker.files.inbox, name),
                      encode_jpeg(Image(width, 30, Image::Format::RGB), 0.5f));
        answers(picker.active_id, "selected", name);
    }
    PhotoPicker& picker;
    std::string told;
};

}  // namespace

TEST(PhotoPickerTest, TakesFromThePhoneOnlyWhatItAskedFor) {
    // An empty told stands for an answer that must be left alone. The first two name the right
    // request but still fail: one has the wrong ending, the other names a file that does not
    // exist.
    const struct {
        const char *id, *status, *file, *told;
    } cases[]{
        {ID, "selected", "0123456789abcdef01234567.png", "invalid_response"},
        {ID, "selected", "0123456789abcdef01234567.jpg", "invalid_response"},  // it is not there
        {ID, "cancelled", "", "cancelled"},
        {ID, "no idea", "", "picker_failed"},
        {ID, "camera_unavailable", "", "camera_unavailable"},
        {"another", "cancelled", "", ""},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.told);
        SceneTree tree;
        Phone phone(tree.root().add(std::make_unique<PhotoPicker>()));
        phone.picker.start(ID);
        phone.answers(c.id, c.status, c.file);
        tree.frame(0.1);
        EXPECT_EQ(phone.told, c.told);
        // An answer to the open request ends it, whether good or bad: the id is cleared and the
        // response file removed. With the id "another" nothing is told, and both the request and
        // the file stay.
        EXPECT_EQ(phone.picker.active_id.empty(), *c.told != '\0');
        EXPECT_EQ(Files().exists(phone.picker.files.response), *c.told == '\0');
    }
    SceneTree tree;
    Phone phone(tree.root().add(std::make_unique<PhotoPicker>()));
    phone.picker.start(ID, PhotoPicker::Source::CAMERA);
    EXPECT_EQ(read_native_note(phone.picker.files.request)["source"], "camera");
    phone.takes_photo();
    tree.frame(0.1);
    EXPECT_EQ(phone.told,
              "selected " + join_path(phone.picker.files.inbox, ID + std::string(".jpg")));
}

TEST(PhotoPickerTest, GivesUpOnAPhoneThatShowsNothing) {
    SceneTree tree;
    Phone phone(tree.root().add(std::make_unique<PhotoPicker>()));
    // Goes in frames of one second, so the seconds given are also the number of frames.
    const auto wait = [&tree](int seconds) {
        for (int i = 0; i < seconds; ++i)
            tree.frame(1.0);
    };
    phone.picker.start(ID);
    // Ten seconds before the pause and five after it make fifteen, still silent; the sixteenth
    // ends the wait. The sixty in between are spent paused and do not count.
    wait(10);
    tree.notify(Notice::paused);
    wait(60);
    tree.notify(Notice::resumed);
    wait(5);
    EXPECT_EQ(phone.told, "") << "a pause does not count";
    wait(1);
    EXPECT_EQ(phone.told, "cancelled");
    // Giving up also writes a cancel into the request file, so the phone learns of it.
    EXPECT_EQ(read_native_note(phone.picker.files.request)["action"], "cancel");

    phone.told.clear();
    phone.picker.start(ID);
    // One second short of the limit the phone reports that its picker is on screen. From then on
    // the wait has no end here, as the next hundred seconds show.
    wait(14);
    write_native_note(phone.picker.files.state, Json::object({{"id", ID}, {"phase", "presented"}}));
    wait(100);
    EXPECT_EQ(phone.told, "") << "the player may browse as long as they like";
}

TEST(PhotoPickerTest, OpensAndroidsOwnList) {
    // Stands in for the device's native side as long as it lives. It is declared before the tree
    // and so destroyed after it, which keeps it in place while the picker is taken down.
    struct Android final : Native {
        Android() { use_native(this); }
        ~Android() override { use_native(nullptr); }
        bool has_plugin(const std::string& name) override { return name == "MossgladePhotos"; }
        std::optional<std::string> ask_plugin(const std::string&, const std::string& operation,
                                              const std::string& given) override {
            // Hands out an answer once and then blanks again, which the picker takes as nothing
            // picked yet. The argument of any other operation is kept as the path where the photo
            // is wanted.
            if (operation == "takePicked")
                return std::exchange(answer, "");
            file = given;
            return "true";
        }
        std::string file, answer;
    } android;
    SceneTree tree;
    auto& picker = tree.root().add(std::make_unique<PhotoPicker>());
    std::string told;
    picker.selected.connect([&](const std::string& path) { told = "selected " + path; });
    picker.cancelled.connect([&] { told = "cancelled"; });
    picker.failed.connect([&](std::string_view code) { told = code; });
    Files().make_folder(picker.files.inbox);
    for (const char* answer : {"cancelled", "failed", "selected"}) {
        SCOPED_TRACE(answer);
        told.clear();
        picker.start(ID);
        // A single frame of a hundred seconds, far beyond the limit that holds for the file
        // exchange.
        tree.frame(100.0);
        EXPECT_EQ(told, "") << "the player looks as long as they like";
        // The answer is a status, a space and a path. This path is not the one asked for, so the
        // request must stay open and still accept the right answer below.
        android.answer = "selected another photo";  // of a list that was given up
        tree.frame(0.1);
        EXPECT_EQ(told, "");
        Files().write(android.file, "a photo");
        // The brackets make a std::string first; two plain character pointers can't be added.
        android.answer = answer + (" " + android.file);
        tree.frame(0.1);
        EXPECT_EQ(told, answer == std::string("failed")     ? "picker_failed"
                        : answer == std::string("selected") ? "selected " + android.file
                                                            : answer);
        EXPECT_TRUE(picker.active_id.empty());
    }
    EXPECT_EQ(android.file, join_path(picker.files.inbox, ID + std::string(".jpg")));
}

namespace {

// Works the record panel in a whole room, by button names and typed text, and then looks at the
// collection and at the queue's inbox.
class RecordOfADay : public testing::Test, protected PlayedRoom {
protected:
    // Looks for the button at the moment of pressing, since pages change their buttons, and then
    // runs 0.3 seconds. Where something must happen before the next frame, the button has to be
    // pressed directly.
    void press(const char* id) {
        Button* button = gameplay->ui->buttons[id].get();
        ASSERT_TRUE(button) << id;
        button->press();
        run(0.3);
    }
    [[nodiscard]] std::vector<CollectionService::Record> records() const {
        return gameplay->collection->records();
    }
    [[nodiscard]] std::vector<std::string> inbox() const {
        return Files().list(gameplay->photos->queue->inbox());
    }
    // Needs an open sheet with a text area. The words arrive as one text event for the focused
    // field, and the focus stays there afterwards.
    void write(const char* words) {
        gameplay->ui->sheet().first_below<TextArea>()->take_focus();
        InputEvent text;
        text.kind = InputEvent::Kind::text;
        text.text = words;
        tree->dispatch(text);
        run(0.1);
    }
};

}  // namespace

TEST_F(RecordOfADay, AnotherPhotoTakesThePlaceOfTheFirst) {
    Phone phone(*gameplay->photos->picker);
    gameplay->ui->open_panel("record");
    run(0.5);
    // The second photo, 50 wide, must push out the first, 40 wide, so the inbox holds one file
    // after each round.
    for (const int width : {40, 50}) {
        press("record_album");
        ASSERT_FALSE(phone.picker.active_id.empty());
        phone.takes_photo(width);
        run(0.5);
        EXPECT_EQ(inbox().size(), 1u);
    }
    // A third pick is broken off. The width of 50 found below shows that the photo chosen before
    // it is still the one kept.
    press("record_album");
    phone.answers(phone.picker.active_id, "cancelled");
    run(0.5);
    press("record_keep");
    run(1);
    ASSERT_EQ(records().size(), 1u) << "a pick that was broken off leaves the last photo";
    const Json& photos = gameplay->session->view("collection")["photos"];
    EXPECT_EQ(photos[records()[0].photo_id]["width"], 50);
    EXPECT_TRUE(inbox().empty());
    EXPECT_EQ(gameplay->photos->queue->request_id(), "");
    EXPECT_TRUE(gameplay->ui->page.empty());
}

TEST_F(RecordOfADay, NoKeyboardLiesOverTheListOfPhotos) {
    gameplay->ui->open_panel("record");
    run(0.5);
    write("今天有风");
    press("record_album");
    // No Phone is set up here, so the album button opens a list in the game with its own close
    // button. The text area had the focus from write, and opening the list must take it away.
    run(0.1);
    ASSERT_TRUE(gameplay->ui->buttons.contains("chooser_close"));
    EXPECT_EQ(CanvasStage::of(*gameplay->ui)->focus(), nullptr);
    press("chooser_close");
}

TEST_F(RecordOfADay, WordsStayWhateverHappensToTheirPhoto) {
    const std::string good = user_path("good.jpg"), bad = user_path("bad.jpg");
    Files().write(good, encode_jpeg(Image(40, 30, Image::Format::RGB), 0.5f));
    // Has the name of a photo but not its content, so it fails when it is read. The record must
    // still be kept with its words, and nothing may stay pending.
    Files().write(bad, "no picture");
    gameplay->ui->open_panel("record");
    run(0.5);
    write("今天有风");
    device().drop(bad);
    run(0.5);
    press("record_keep");
    run(1);
    ASSERT_EQ(records().size(), 1u) << "a damaged photo is let go";
    EXPECT_TRUE(gameplay->photos->queue->pending().empty());

    gameplay->ui->open_panel("record");
    run(0.5);
    write("明天也是");
    device().drop(good);
    run(0.5);
    // Pressed directly, because press would run frames and give the photo time to arrive before
    // the panel closes.
    gameplay->ui->buttons["record_keep"]->press();
    gameplay->ui->close_panel();  // before the photo is in
    gameplay->ui->open_panel("settings");
    run(1);
    ASSERT_EQ(records().size(), 2u);
    // Checks both records in one go: the first text must have no photo, the other one must have
    // one.
    for (const auto& record : records())
        EXPECT_EQ(record.photo_id.empty(), record.text == "今天有风");
}

TEST_F(RecordOfADay, WithoutTheDiaryAPhotoGoesStraightIntoItsFrame) {
    // The settings are shared by the whole process, so the diary is switched on again at the end
    // for the tests that follow.
    DeviceSettings::shared().set_value("records", "enabled", false);
    const std::string photo = user_path("good.jpg");
    Files().write(photo, encode_jpeg(Image(40, 30, Image::Format::RGB), 0.5f));
    const std::string id = gameplay->collection->import_photo(photo).id;
    gameplay->ui->open_panel("tin");
    run(0.5);
    press(("photo_" + id).c_str());
    press("bind_left");
    press("bind_polaroid");
    // Reads the bindings anew at each call. bind_left fills photo_left and bind_polaroid fills
    // polaroid; clearing takes the key out altogether.
    const auto frames = [this] {
        return gameplay->session->section("collection")["frame_bindings"];
    };
    EXPECT_EQ(frames()["photo_left"], id);
    press("clear_polaroid");
    EXPECT_FALSE(frames().contains("polaroid"));
    press("delete_photo");
    press("confirm");
    EXPECT_TRUE(records().empty());
    EXPECT_TRUE(gameplay->ui->buttons["import_photo"]) << "back at the pile";
    DeviceSettings::shared().set_value("records", "enabled", true);
}

TEST_F(RecordOfADay, PhotosChosenInARunOfTheGameItselfComeOnce) {
    // Lays out a folder like that of a separate run, with its own profile, fixture picture and
    // photos. The photo named with a's shows the fixture's picture, 60 by 40; the one with b's is
    // another, 30 by 40.
    const std::string folder = user_path("chosen"), photos = join_path(folder, "photos");
    const SelectedPhotos chosen{join_path(folder, "profile_v1.json"), join_path(folder, "own.png")};
    const Image own(60, 40, Image::Format::RGB);
    Files().make_folder(photos);
    ProfileStore(chosen.profile).save_profile(Schema::empty_profile());
    save_png(own, chosen.fixture);
    Files().write(join_path(photos, std::string(32, 'a') + ".jpg"), encode_jpeg(own, 0.9f));
    Files().write(join_path(photos, std::string(32, 'b') + ".jpg"),
                  encode_jpeg(Image(30, 40, Image::Format::RGB), 0.9f));
    // Two photos lie there but only one is to be taken over. The second call finds nothing new and
    // leaves a single record.
    EXPECT_EQ(chosen.recover(*gameplay->collection, *gameplay->session), 1);
    EXPECT_EQ(chosen.recover(*gameplay->collection, *gameplay->session), 0);
    EXPECT_EQ(records().size(), 1u);
    Files().remove_all(folder);
}
