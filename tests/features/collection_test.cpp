/*
 * Tests how photos and diary records are kept, framed, pinned and deleted, and how a picture is
 * handed to the album of the phone. The small tests use a Keeper, which sets up the session, the
 * collection and the import queue on a test disk that can be made to fail. A second Keeper on the
 * same disk, or another open(), stands for the app being started again. A photo comes in directly
 * or through the queue, which holds on to one that could not be taken. KeptThings plays the whole
 * room where the pages and frames take part.
 */
#include "features/collection/collection_service.h"

#include <gtest/gtest.h>

#include "core/device_settings.h"
#include "core/game_session.h"
#include "features/collection/cork_board.h"
#include "features/collection/phone_album.h"
#include "features/collection/photo_import_queue.h"
#include "features/collection/photo_picking.h"
#include "features/collection/tin_cards.h"
#include "features/ui/world_ui.h"
#include "platform/base/text.h"
#include "platform/device/clock.h"
#include "platform/device/device.h"
#include "platform/device/folders.h"
#include "platform/tree/scene_tree.h"
#include "room/inspection.h"
#include "support/played_room.h"
#include "support/test_disk.h"

namespace {

// A player with a disk of their own. The app can end at any moment and open again.
struct Keeper {
    explicit Keeper(TestDisk& of) : disk(of) { open(); }
    // Also called on a Keeper in use: the new tree replaces the old one and destroys its services,
    // and the three pointers are then set again. The order matters, since the collection is bound
    // to the session and the queue to both. The clock reads this object's now, so a test moves
    // time by changing it, and the Keeper has to stay where it is.
    void open() {
        Clock::start({.by_frames = true});
        tree = std::make_unique<SceneTree>();
        auto opened = std::make_unique<GameSession>();
        opened->initialize(
            "profile.json", "", [this] { return now; }, [] { return GameClock::Zone{480, "CST"}; },
            Files(disk));
        session = &tree->root().add(std::move(opened));
        collection = &tree->root().make<CollectionService>("CollectionService");
        collection->bind_session(*session, Files(disk));
        queue = &tree->root().make<PhotoImportQueue>("PhotoImportQueue");
        queue->bind(*session, *collection, Files(disk));
    }
    void picture(const std::string& path, int width, int height) {
        Files(disk).write(path, encode_jpeg(Image(width, height, Image::Format::RGB), 0.5f));
    }
    // The callback writes into a local, so the answer counts only if it comes within this one
    // frame. Otherwise the result stays as it was made.
    CollectionService::Result bring(const std::string& path, const std::string& id = "") {
        CollectionService::Result result;
        queue->import_selected(path, id, [&](const auto& told) { result = told; });
        tree->frame(1.0 / 60);
        return result;
    }
    [[nodiscard]] std::vector<std::string> files() const {
        return Files(disk).list(collection->folder());
    }
    [[nodiscard]] const Json& photos() const { return session->view("collection")["photos"]; }

    TestDisk& disk;
    // Seconds in UTC. In the zone above, 480 minutes ahead, this is noon on the fifth of the
    // month, which the journey test counts on.
    double now = 1'767'585'600;
    std::unique_ptr<SceneTree> tree;
    GameSession* session = nullptr;
    CollectionService* collection = nullptr;
    PhotoImportQueue* queue = nullptr;
};

// Given twice, the same request id has to lead to one photo only.
constexpr const char* REQUEST = "0123456789abcdef01234567";

}  // namespace

TEST(Collection, KeepsPhotosInASensibleSizeAndOnlyOnce) {
    TestDisk disk;
    Keeper player(disk);
    // The longer side is held to 2048 and nothing is enlarged: 4000 by 3000 is scaled by 0.512 to
    // 2048 by 1536. A width of 1 would shrink to 0.4 beside a height of 5000, but it stays at
    // least 1.
    const struct {
        int width, height, kept_width, kept_height;
    } cases[]{{4000, 3000, 2048, 1536}, {100, 50, 100, 50}, {1, 5000, 1, 2048}};
    for (const auto& c : cases) {
        player.picture("p.jpg", c.width, c.height);
        const auto result = player.collection->import_photo("p.jpg");
        ASSERT_TRUE(result.ok) << result.code;
        EXPECT_EQ(player.photos()[result.id]["width"], c.kept_width);
        EXPECT_EQ(player.photos()[result.id]["height"], c.kept_height);
    }
    // The three cases above and one for both of these make the four photos expected.
    const auto first = player.bring("p.jpg", REQUEST), second = player.bring("p.jpg", REQUEST);
    EXPECT_EQ(first.id, second.id);
    EXPECT_EQ(player.photos().size(), 4u);
    EXPECT_TRUE(player.queue->pending().empty());

    Files(disk).write("bad.jpg", "not a picture");
    EXPECT_EQ(player.bring("bad.jpg").code, "invalid_image");
    ASSERT_EQ(player.queue->pending().size(), 1u) << "it waits for another try";
    EXPECT_TRUE(player.queue->discard(player.queue->pending()[0].id));
    EXPECT_EQ(player.bring("none.jpg").code, "missing_image");

    // EMFILE means that no more files can be opened. The picture itself is sound, but it cannot be
    // read, and the code has to say so.
    disk.refuses = EMFILE;
    EXPECT_EQ(PhotoPrint::make("p.jpg", Files(disk)).code, "missing_image") << "not a large one";
}

TEST(Collection, AFramedPhotoIsKeptOnceAndNoFinerThanItIsShown) {
    TestDisk disk;
    Keeper player(disk);
    player.picture("p.jpg", 1600, 1200);
    const std::string id = player.collection->import_photo("p.jpg").id;
    TextureRef framed;
    // The photo is 1600 by 1200 and the frame asks for 300 by 300. A quarter of it, 400 by 300, is
    // the smallest size that still fills the frame.
    player.collection->texture_later(id, {300, 300},
                                     [&](const TextureRef& read) { framed = read; });
    player.tree->frame(1.0 / 60);
    ASSERT_TRUE(framed);
    EXPECT_EQ(framed->width(), 400);
    // Copied before the pixels are given back, so there is something to compare with what image()
    // brings afterwards.
    const std::vector<std::uint8_t> pixels = framed->image().pixels;
    EXPECT_TRUE(framed->can_be_read_again()) << "the driver has it as well";
    framed->give_back_pixels();
    EXPECT_EQ(framed->image().pixels, pixels);
}

TEST(Collection, TakesNoHalfPhotoAndLaysWhatIsClearOnPaper) {
    TestDisk disk;
    const Files files(disk);
    // Noise hardly compresses, so half of the file ends well inside the picture data and not in
    // the header. The fixed seed makes the same picture each time.
    Image noise(200, 200, Image::Format::RGB);
    Random random(1);
    for (std::uint8_t& channel : noise.pixels)
        channel = static_cast<std::uint8_t>(random.range(0.0f, 255.0f));
    const std::string whole = encode_jpeg(noise, 0.9f);
    files.write("half.jpg", whole.substr(0, whole.size() / 2));
    EXPECT_EQ(PhotoPrint::make("half.jpg", files).code, "invalid_image");

    files.write("clear.png", encode_png(Image(8, 8)));
    const PhotoPrint print = PhotoPrint::make("clear.png", files);
    ASSERT_TRUE(print.ok());
    // The middle has to come out nearly white, above 240 of 255.
    EXPECT_GT(print.image.at(4, 4)[0], 240);
}

TEST(Collection, TakesADeletedPhotoOutOfEveryFrameAndRecord) {
    TestDisk disk;
    Keeper player(disk);
    player.picture("p.jpg", 40, 30);
    const std::string photo = player.collection->import_photo("p.jpg").id;
    const auto entry = player.collection->add_entry({.text = "  晴  ", .photo_id = photo});
    ASSERT_TRUE(entry.ok);
    // The photo now hangs in two frames and belongs to a record, so the deletion below has three
    // places to clear.
    for (const char* frame : {"photo_left", "polaroid"})
        EXPECT_TRUE(player.collection->bind_frame(frame, photo).ok);
    // A frame name that is not known is refused and leaves no binding behind.
    EXPECT_EQ(player.collection->bind_frame("window", photo).code, "invalid_binding");
    ASSERT_EQ(player.collection->records().size(), 1u);
    EXPECT_EQ(player.collection->records()[0].text, "晴");

    // The bindings and the files go with the photo. The record stays with its words and only loses
    // the photo id.
    EXPECT_TRUE(player.collection->delete_photo(photo).ok);
    EXPECT_TRUE(player.session->view("collection")["frame_bindings"].empty());
    EXPECT_EQ(player.collection->records()[0].photo_id, "");
    EXPECT_TRUE(player.files().empty());
    // Text is trimmed before it is judged, so spaces alone count as nothing written.
    EXPECT_EQ(player.collection->add_entry({.text = "   "}).code, "empty_entry");
}

TEST(Collection, ARecordThatCouldNotBeSavedLeavesItsPhotoForAnotherTry) {
    TestDisk disk;
    Keeper player(disk);
    player.picture("p.jpg", 40, 30);
    const std::string photo = player.collection->import_photo("p.jpg").id;
    // Makes the very next call to the disk fail. The calls after it work again, so the same record
    // can be added a second time.
    disk.fail_at = disk.calls;
    EXPECT_EQ(player.collection->add_entry({.text = "晴", .photo_id = photo}).code, "save_failed");
    ASSERT_TRUE(player.collection->add_entry({.text = "晴", .photo_id = photo}).ok);
    EXPECT_TRUE(player.collection->texture(player.collection->records()[0].photo_id));
}

TEST(Collection, WordsLeaveRoomInTheSaveForAllElse) {
    TestDisk disk;
    Keeper player(disk);
    std::string page;
    // The character takes three bytes in UTF-8, so the page stops at exactly 6000 bytes, or 2000
    // characters.
    while (page.size() < 6000)
        page += "雨";
    Json pages = Json::object(), collection = player.session->section("collection");
    // 645 pages of 6000 bytes are nearly 3.9 million. They are written straight into the section,
    // so the diary is almost full before add_entry() is asked at all.
    for (int i = 0; i < 645; ++i)
        pages.set("page_" + std::to_string(i), Json::object({{"at", 1}, {"text", page}}));
    collection.set("entries", pages);
    ASSERT_TRUE(player.session->commit_sections({{"collection", collection}}));

    std::string last;
    CollectionService::Result written;
    // Adds pages until one is refused and remembers the last that was taken. At least one has to
    // fit, or the update below would have no record to change.
    while ((written = player.collection->add_entry({.text = page})).ok)
        last = written.id;
    EXPECT_EQ(written.code, "diary_full");
    // A full diary still lets a page be made shorter.
    EXPECT_TRUE(player.collection->update_entry(last, "shorter").ok);
    // A life of 200,000 letters in another section must still be saved, so the diary has to stop
    // well before the save itself is full.
    const Json life = Json::object({{"at", 1}, {"told", std::string(200'000, 'a')}});
    EXPECT_TRUE(player.session->commit_sections({{"events", Json::object({{"life", life}})}}));
}

TEST(Collection, AJourneyMovesNoPageToAnotherDay) {
    TestDisk disk;
    Keeper player(disk);
    // Tells the diary as one string: the day of the month, which starts at the ninth character of
    // the date, then each text with its hour, in the order the collection gives them.
    const auto days = [&] {
        std::string told;
        for (const CollectionService::Day& day : player.collection->records_by_date()) {
            told += day.date.substr(8) + ":";
            for (const CollectionService::Record& record : day.records)
                told += " " + record.text + format("%02d", record.local.hour);
            told += "; ";
        }
        return told;
    };
    player.collection->add_entry({.text = "noon"});
    // Ten hours behind UTC from here on. The first record keeps the day and hour it was written
    // at, in the old zone.
    player.session->clock.zone_source = [] { return GameClock::Zone{-600, "HST"}; };
    EXPECT_EQ(days(), "05: noon12; ");
    // It was 04:00 UTC and is now 09:00, which in the new zone is 23:00 on the fourth. Fifteen
    // hours later it is 14:00 on the fifth, so that record joins the noon one though a day lies
    // between them.
    player.now += 5 * 3600;  // over the date line it is still the day before
    player.collection->add_entry({.text = "landed"});
    player.now += 15 * 3600;
    player.collection->add_entry({.text = "again"});
    EXPECT_EQ(days(), "05: again14 noon12; 04: landed23; ");
}

TEST(Collection, AnEditedPhotoBecomesARecord) {
    TestDisk disk;
    Keeper player(disk);
    player.picture("p.jpg", 40, 30);
    const std::string photo = player.collection->import_photo("p.jpg").id;
    // The note falls on the next day, so the photo's own day comes second in the list.
    player.now += 86400;
    player.collection->add_entry({.text = "第二天"});
    ASSERT_EQ(player.collection->records_by_date().size(), 2u);
    // A photo without a record is addressed as "photo:" and its id. Giving it words makes a true
    // record, which has to stay on the day of the photo and not move to today.
    const auto edited = player.collection->update_entry("photo:" + photo, "那天");
    ASSERT_TRUE(edited.ok);
    const auto days = player.collection->records_by_date();
    EXPECT_EQ(days[1].records[0].id, edited.id);
    EXPECT_FALSE(days[1].records[0].legacy);
    // Deleting the record takes its photo along, unlike deleting the photo, which leaves the
    // record.
    EXPECT_TRUE(player.collection->delete_entry(edited.id).ok);
    EXPECT_TRUE(player.photos().empty());
}

// The app dies at any call to the disk while a photo comes in or goes. Afterwards each photo has
// both its files, each file its photo, and nothing that the player had picked is gone.
TEST(Collection, NoKillLosesAPhotoOrLeavesAFile) {
    // After the cut the disk comes back in either of two states of its file names, and the promise
    // has to hold for both.
    for (const TestDisk::Names names :
         {TestDisk::Names::AS_FLUSHED, TestDisk::Names::AS_LAST_SEEN}) {
        // The failing call moves on by one each round, so the cut falls at each step in turn. If
        // the work takes fewer than sixty calls, the rounds beyond run through undisturbed.
        for (int at = 0; at < 60; ++at) {
            SCOPED_TRACE(at);
            TestDisk disk;
            std::string old;
            {
                // Lives only in this block, so the app is gone with its disk before the disk is
                // restarted and opened by a new Keeper.
                Keeper player(disk);
                player.picture("old.jpg", 40, 30);
                player.picture("new.jpg", 30, 40);
                Files(disk).make_folder("photos");
                old = player.collection->import_photo("old.jpg").id;
                // Counting starts here: the old photo is already kept, and only the import and the
                // deletion can be cut short.
                disk.calls = 0;
                disk.fail_at = at;
                disk.cut = true;
                // The old photo goes only once the new one is in. A cut before that has to leave
                // the old one whole.
                if (player.bring("new.jpg", REQUEST).ok)
                    player.collection->delete_photo(old);
            }
            disk.restart(names);
            Keeper player(disk);
            ASSERT_NE(player.session->load_status, "blocked");
            // What was under way at the cut waits in the queue. One more try has to settle it, so
            // that nothing is pending at the end.
            for (const auto& item : player.queue->pending())
                player.queue->retry(item.id, [](const auto&) {});
            player.tree->frame(1.0 / 60);
            // Two files for each photo: more would be leftovers, fewer would mean a photo without
            // its picture.
            EXPECT_EQ(player.files().size(), 2 * player.photos().size());
            for (const auto& [id, photo] : player.photos().entries())
                EXPECT_TRUE(player.collection->texture(id));
            EXPECT_TRUE(player.queue->pending().empty());
        }
    }
}

TEST(Collection, APhotoThatADamagedProfileKnewWaitsToBeKept) {
    TestDisk disk;
    Keeper player(disk);
    player.picture("p.jpg", 100, 50);
    for (int i = 0; i < 3; ++i)
        ASSERT_TRUE(player.collection->import_photo("p.jpg").ok);
    // The profile breaks off in the middle, so the session has to open without it and may know
    // less than before. The photo files are still on the disk.
    Files(disk).write("profile.json", "{\"wal");
    player.open();
    EXPECT_LT(player.photos().size(), 3u);
    // Photos the session no longer knows are found by their files and put in the queue: if two are
    // known, one waits.
    ASSERT_EQ(player.queue->pending().size(), 3 - player.photos().size());
    CollectionService::Result result;
    // Only the first is tried again, yet all three are expected after the next opening, so just
    // one may have been missing.
    player.queue->retry(player.queue->pending()[0].id, [&](const auto& told) { result = told; });
    player.tree->frame(1.0 / 60);
    EXPECT_TRUE(result.ok) << result.code;
    player.open();
    EXPECT_EQ(player.photos().size(), 3u);
    EXPECT_EQ(player.files().size(), 6u);
}

TEST(CorkBoardTest, CardsThatStayNeverMove) {
    const auto photo = [](const char* id) { return CorkBoard::Record{.id = id, .photo_id = id}; };
    const auto first = CorkBoard::arrange({}, {photo("a"), photo("b"), photo("c")}, {});
    EXPECT_EQ(first, (CorkBoard::Cards{{"P3", "c"}, {"P1", "b"}, {"P2", "a"}}));
    // There are three places and d is new at the head of the list, which leaves c in fourth place.
    // c gives up P3 to d, while a and b keep theirs.
    const std::vector<CorkBoard::Record> more{photo("d"), photo("a"), photo("b"), photo("c")};
    EXPECT_EQ(CorkBoard::arrange(first, more, {}),
              (CorkBoard::Cards{{"P3", "d"}, {"P1", "b"}, {"P2", "a"}}));
    // With c and b pinned, only P2 is free to change, and d comes before a.
    EXPECT_EQ(CorkBoard::arrange(first, more, {"c", "b"}),
              (CorkBoard::Cards{{"P3", "c"}, {"P1", "b"}, {"P2", "d"}}))
        << "pinned ones stay";
    // Without a photo and with nothing but white space there is nothing to show, so even a pin
    // gives no card.
    EXPECT_TRUE(CorkBoard::arrange(first, {{.id = "blank", .text = " \n"}}, {"blank"}).empty());
}

TEST(CardPileTest, EveryCardComesToLieWhereItBelongsAndStays) {
    const Rect room{{}, {880, 580}};
    CardPile pile(room);
    // Each card falls 0.05 s after the one before, so the last starts 1.15 s after the first.
    for (int number = 0; number < 24; ++number)
        pile.cards.push_back(pile.falling(number, 0.05f * static_cast<float>(number)));
    // Allows four seconds of steps at most, so a pile that never comes to rest fails instead of
    // running for ever.
    const auto settles = [&] {
        for (int frame = 0; frame < 240 && !pile.still(); ++frame)
            pile.step(1.0f / 60);
        return pile.still();
    };
    ASSERT_TRUE(settles());
    for (int number = 0; number < 24; ++number)
        EXPECT_LT((pile.cards[number].at - pile.resting(number).at).length(), 12.0f) << number;
    const Vec2 before = pile.cards[0].at;
    // Knocked from 30 to the right of the first card. It has to shift by more than 5, and no card
    // may leave the room.
    pile.knock(before + Vec2{30, 0});
    ASSERT_TRUE(settles());
    EXPECT_GT((pile.cards[0].at - before).length(), 5.0f);
    for (const CardPile::Card& card : pile.cards)
        EXPECT_TRUE(room.contains(card.at));
    const Vec2 after = pile.cards[0].at;
    // Compared exactly, since a pile at rest must not creep at all.
    pile.step(1.0f / 60);
    EXPECT_EQ(pile.cards[0].at, after);
}

namespace {
class KeptThings : public testing::Test, protected PlayedRoom {};
}  // namespace

TEST_F(KeptThings, AFrameGivesItsPhotoBack) {
    GameSession& session = *gameplay->session;
    Json kept = session.section("collection");
    // The photo is only an entry in the save and has no files. That is enough here, where only the
    // binding is looked at.
    kept.set("photos",
             Json::object(
                 {{"p1", Json::object({{"width", 8}, {"height", 8}, {"added_at", 1780000000}})}}));
    ASSERT_TRUE(session.commit_sections({{"collection", kept}}));
    ASSERT_TRUE(gameplay->collection->bind_frame("poster_frame_01", "p1").ok);
    run(0.1);
    gameplay->ui->open_panel("collection", "poster_frame_01");
    run(0.5);
    gameplay->ui->buttons["clear_frame"]->press();
    run(0.1);
    EXPECT_TRUE(session.view("collection")["frame_bindings"].empty());
    // Once the frame is empty the page no longer offers the button, and its entry is null.
    EXPECT_FALSE(gameplay->ui->buttons["clear_frame"]) << "nothing is left to take out";
}

TEST_F(KeptThings, AMessageLeavesTheTickOfARecordFree) {
    WorldUi& ui = *gameplay->ui;
    ui.open_panel("record");
    CanvasStage::of(ui)->settle();
    ui.toast("还没保存好，可以稍后再试一次。");
    run(0.5);
    const Rect pill = ui.find_below<Panel>("Toast")->screen_rect();
    EXPECT_FALSE(pill.overlaps(ui.buttons["record_keep"]->screen_rect()));
}

TEST_F(KeptThings, TheLittlePictureOnTheSillMakesRoomForAPhoto) {
    const std::string photo = user_path("photo.jpg");
    Files().write(photo, encode_jpeg(Image(40, 30, Image::Format::RGB), 0.5f));
    const std::string id = gameplay->collection->import_photo(photo).id;
    ASSERT_TRUE(gameplay->open_closeup("sill_photo_01"));
    run(2);
    tap("sill_photo_01");
    run(0.5);
    // The little picture and the frame photo_right share one place. A tap on the picture therefore
    // chooses a photo for the frame.
    EXPECT_EQ(gameplay->ui->frame_target, "photo_right");
    ASSERT_TRUE(gameplay->collection->bind_frame("photo_right", id).ok);
    gameplay->ui->close_panel();
    run(0.5);
    // The close-up follows the change and now looks at the frame, without the player opening it
    // again.
    EXPECT_EQ(gameplay->inspection->active_id, "photo_right");

    tap("photo_right");
    run(0.5);
    // Binding an empty id takes the photo out of the frame.
    ASSERT_TRUE(gameplay->collection->bind_frame("photo_right", "").ok);
    gameplay->ui->close_panel();
    run(0.5);
    EXPECT_EQ(gameplay->inspection->active_id, "sill_photo_01") << "and takes its place again";
    EXPECT_TRUE(room->find<SpaceNode>("sill_photo_01")->visible());
}

TEST_F(KeptThings, APhotoDroppedOntoTheWindowIsPicked) {
    const std::string photo = user_path("dropped.jpg"), words = user_path("dropped.txt");
    Files().write(photo, encode_jpeg(Image(40, 30, Image::Format::RGB), 0.5f));
    Files().write(words, "no photo");
    const auto kept = [&] { return gameplay->session->view("collection")["photos"].size(); };
    // A file that is no picture is passed over and leaves nothing behind.
    device().drop(words);
    run(0.5);
    EXPECT_EQ(kept(), 0u);
    // With no page open the photo goes straight into the collection. With the record page open it
    // waits there until the player keeps the record.
    device().drop(photo);
    run(0.5);
    EXPECT_EQ(kept(), 1u);
    EXPECT_TRUE(gameplay->photos->picker->active_id.empty());

    gameplay->ui->open_panel("record");
    run(0.5);
    device().drop(photo);
    run(0.5);
    EXPECT_EQ(kept(), 1u) << "the page has it until the player keeps it";
    gameplay->ui->buttons["record_keep"]->press();
    run(0.5);
    // The same file dropped twice makes two photos: they are not told apart by their content.
    EXPECT_EQ(kept(), 2u);
}

TEST_F(KeptThings, WithoutTheDiaryThePhotosLieInTheTin) {
    // The settings are shared beyond this test, so the last line turns the diary on again. The
    // checks between are EXPECTs, which do not leave the test before that line.
    DeviceSettings::shared().set_value("records", "enabled", false);
    gameplay->ui->open_panel("collection");
    run(0.5);
    EXPECT_TRUE(gameplay->ui->first_below<TinCards>());
    EXPECT_TRUE(gameplay->ui->buttons["import_photo"]);
    DeviceSettings::shared().set_value("records", "enabled", true);
}

TEST_F(KeptThings, TheCorkBoardHasRoomForTwoPinnedNotes) {
    CorkBoard& board = *gameplay->first_below<CorkBoard>();
    std::vector<std::string> notes;
    for (const char* text : {"风", "茶", "雨"})
        notes.push_back(gameplay->collection->add_entry({.text = text}).id);
    EXPECT_EQ(board.pin("nobody").code, "unknown_record");
    EXPECT_EQ(board.pin(notes[0]).code, "pinned");
    // Pinning the same note again takes no second place, so the next one still fits.
    EXPECT_EQ(board.pin(notes[0]).code, "unchanged");
    EXPECT_EQ(board.pin(notes[1]).code, "pinned");
    EXPECT_EQ(board.pin(notes[2]).code, "board_full");
    // Deleting a pinned note frees its place, with no need to unpin it first.
    ASSERT_TRUE(gameplay->collection->delete_entry(notes[0]).ok);
    EXPECT_FALSE(board.is_pinned(notes[0]));
    EXPECT_EQ(board.pin(notes[2]).code, "pinned");
}

TEST_F(KeptThings, APinnedPhotoStaysOnTheBoardWithItsFirstWords) {
    const std::string file = user_path("photo.jpg");
    Files().write(file, encode_jpeg(Image(40, 30, Image::Format::RGB), 0.5f));
    // A photo without a record is pinned under the prefix and its own id.
    const std::string photo =
        std::string(CollectionService::LONE_PHOTO) + gameplay->collection->import_photo(file).id;
    CorkBoard& board = *gameplay->first_below<CorkBoard>();
    ASSERT_TRUE(board.pin(photo, true).ok);
    // The first words turn the photo into a record with its own id, and the pin has to go over to
    // that id.
    const std::string record = gameplay->collection->update_entry(photo, "雨停了").id;
    EXPECT_TRUE(board.is_pinned(record));
}

TEST(PhoneAlbumTest, AsksThePhoneAndTakesOnlyItsAnswer) {
    SceneTree tree;
    auto& album = tree.root().make<PhoneAlbum>("PhoneAlbum");
    const std::string picture = user_path("snapshots/room.png"),
                      request = user_path("mossglade_album_request.json"),
                      response = user_path("mossglade_album_response.json");
    Files().make_folder(user_path("snapshots"));
    Files().write(picture, "pixels");
    // Without a folder for pictures there is no album to save to, and the result says so.
    album.pictures.clear();
    EXPECT_FALSE(album.save(picture)) << "no album here";
    EXPECT_EQ(album.result(), "unsupported");
    // The folder has to exist already, as save() does not make it. Once it is there, the picture
    // is copied under its own name with "mossglade_" before it.
    album.pictures = user_path("pictures");
    EXPECT_FALSE(album.save(picture)) << "no such folder";
    Files().make_folder(album.pictures);
    EXPECT_TRUE(album.save(picture));
    EXPECT_EQ(album.result(), "saved");
    EXPECT_TRUE(Files().exists(album.pictures + "/mossglade_room.png"));
    Files().remove_all(album.pictures);
    // From here on nothing is copied. save() writes a request file instead, and the result stays
    // open until the response file is read.
    album.everywhere = true;
    // Neither a file that is missing nor one outside the user's folder may be asked for.
    EXPECT_FALSE(album.save(user_path("snapshots/none.png")));
    EXPECT_FALSE(album.save("/etc/room.png"));
    ASSERT_TRUE(album.save(picture));
    std::string asked;
    Files().read(request, asked);
    const Json wish = Json::parse(asked).value;
    // The path in the request is relative to the user's folder.
    EXPECT_EQ(wish["file"].to_text(), "snapshots/room.png");
    // Plays the part of the phone: it writes the response, lets the album see it in one frame and
    // gives back the result.
    const auto answer = [&](const std::string& id, const char* status) {
        Files().write(response, Json::object({{"id", id}, {"status", status}}).dump());
        tree.frame(1.0 / 60);
        return album.result();
    };
    // The id has to match the request, so the answer to another one changes nothing and the wait
    // goes on.
    EXPECT_EQ(answer("somebody else", "saved"), "");
    EXPECT_EQ(answer(wish["id"].to_text(), "denied"), "denied");
    // An answer that was taken is removed, so it cannot be read a second time.
    EXPECT_FALSE(Files().exists(response));
    Files().remove(picture);
    Files().remove(request);
}
