// The diary in the hands of somebody who writes.
#include <tuple>

#include <gtest/gtest.h>

#include "core/game_session.h"
#include "features/collection/collection_service.h"
#include "features/collection/cork_board.h"
#include "features/collection/printed_photo.h"
#include "features/companionship/focus_timers.h"
#include "features/ui/world_ui.h"
#include "platform/base/text.h"
#include "platform/canvas/label.h"
#include "platform/canvas/stage_fixture.h"
#include "platform/canvas/text_field.h"
#include "platform/device/clock.h"
#include "support/faulty_disk.h"
#include "support/played_room.h"

namespace {

constexpr Vec2 PHONE{390, 844};

// Each test plays on a phone of 390 by 844. Pages are opened by name and then followed by button
// ids, and the text goes in as events, so a test takes the same way through the pages as a player.
class Diary : public testing::Test, protected PlayedRoom {
protected:
    Diary() : PlayedRoom({.screen = PHONE}) { hold_phone(); }

    void hold_phone() {
        tree->root().set_meta("qa_ui_scale", 1.0);
        // Goes to 392 by 846 first, so that the second resize is a real change even where the tree
        // already has the size of the phone. Tests that open the room again call hold_phone()
        // afterwards to get scale and size back.
        for (const Vec2 screen : {PHONE + Vec2{2, 2}, PHONE})
            tree->resize(screen, screen);
        run(0.1);
    }
    // A page, and the buttons that lead to the place to write on it.
    void open(const std::vector<std::string>& way) {
        // The first entry names a panel, the others are ids of buttons. Each step runs half a
        // second, so that the next button is there when it is looked up.
        gameplay->ui->open_panel(way.front());
        run(0.5);
        for (std::size_t i = 1; i < way.size(); ++i)
            press(way[i]);
    }
    void press(const std::string& id) {
        Button* button = gameplay->ui->buttons[id].get();
        // A failed ASSERT leaves press() alone and not the test that called it; the test goes on
        // with whatever page is open.
        ASSERT_TRUE(button) << id;
        button->press();
        run(0.5);
    }
    // Looks the field up anew on each call, because the sheet may have been filled again since. It
    // does not check the result, so a page with a TextArea has to be open.
    [[nodiscard]] TextArea& field() const { return *gameplay->ui->sheet().first_below<TextArea>(); }
    void type(std::string_view words) {
        // The text event names no receiver, so the field needs the focus before it is sent.
        field().take_focus();
        InputEvent typed{.kind = InputEvent::Kind::text};
        typed.text = words;
        tree->dispatch(typed);
        run(0.1);
    }
    [[nodiscard]] std::vector<CollectionService::Record> records() const {
        return gameplay->collection->records();
    }
};

}  // namespace

TEST_F(Diary, WordsWaitUntilTheyAreKept) {
    const std::string old = gameplay->collection->add_entry({.text = "雨"}).id;
    // The way back can be shorter than the way in: once words wait for a record, opening that
    // record leads straight to them without "record_more" and "record_edit".
    const struct {
        std::vector<std::string> way, again;
        const char* done;
    } pages[]{{{"record"}, {"record"}, "record_keep"},
              {{"collection", "record_" + old, "record_more", "record_edit"},
               {"collection", "record_" + old},
               "record_edit_save"}};
    // The three ways of leaving a page without keeping its words. They reach the room through the
    // fixture when they are called, so they still work after open_again().
    const std::pair<const char*, std::function<void()>> ends[]{
        {"another page", [&] { gameplay->ui->open_panel("settings"); }},
        {"closed", [&] { gameplay->ui->close_panel(); }},
        {"killed", [&] {
             // A phone tells an app that it pauses before it ends it, so the kill comes after that
             // notice.
             tree->notify(Notice::paused);
             open_again(End::KILLED);
             hold_phone();
         }}};
    for (const auto& page : pages) {
        // The address picks out the first page, which starts blank; the second edits a record that
        // already holds "雨". Each of the three ends adds one "停", so the words grow to "停停停" and
        // "雨停停停". A round that lost the text or doubled it would show at once.
        std::string words = &page == pages ? "" : "雨";
        open(page.way);
        for (const auto& [what, end] : ends) {
            SCOPED_TRACE(std::string(page.done) + ", " + what);
            type("停");
            words += "停";
            end();
            run(0.5);
            EXPECT_FALSE(device().typing()) << "the keyboard has gone";
            open(page.again);
            EXPECT_EQ(field().text(), words);
        }
        press(page.done);
        // Counts records whose whole text equals the words, so neither a cut text nor a second
        // copy of it passes.
        EXPECT_EQ(std::ranges::count(records(), words, &CollectionService::Record::text), 1);
        gameplay->ui->close_panel();
        open(page.way);
        // After keeping, the first page has to be blank again, while the second shows the text
        // that is now in the record.
        EXPECT_EQ(field().text(), &page == pages ? "" : words) << "nothing is left over";
        gameplay->ui->close_panel();
    }
}

TEST_F(Diary, TellsWhoWritesMuchThatThePageIsNearlyFull) {
    open({"record"});
    const auto* length = gameplay->ui->sheet().find_below<Label>("Length");
    ASSERT_TRUE(length);
    // One short of the 450 characters at which the count appears. "雨" takes three bytes in UTF-8
    // but moves the count by one, to 450. The 80 letters after it would make 530, and the field
    // stops at 500.
    type(std::string(449, 'a'));
    EXPECT_EQ(length->text(), "");
    type("雨");
    EXPECT_EQ(length->text(), "450/500");
    type(std::string(80, 'b'));
    EXPECT_EQ(length->text(), "500/500");
}

TEST_F(Diary, WordsThatAFullDiskRefusesWaitAsWell) {
    // Static, so that it outlives the body of this test and the room that still uses it.
    static FaultyDisk disk(1);  // for whoever keeps its files
    disk.full = true;
    open({"record"});
    type("停电");
    gameplay->ui->close_panel();
    run(0.5);
    // The disk has room again before the page is opened, so this first look cannot tell whether
    // the words came from memory or from a file. The kill that follows can.
    disk.full = false;
    open({"record"});
    EXPECT_EQ(field().text(), "停电");
    open_again(End::KILLED);
    hold_phone();
    open({"record"});
    EXPECT_EQ(field().text(), "停电") << "there was room again";

    disk.full = true;
    type("了");
    gameplay->ui->close_panel();
    run(0.5);
    disk.full = false;
    // This commit names no section at all. The words that the disk refused have to go out with it,
    // because the kill that follows leaves only what was saved.
    ASSERT_TRUE(gameplay->session->commit_sections({}));
    open_again(End::KILLED);
    hold_phone();
    open({"record"});
    EXPECT_EQ(field().text(), "停电了") << "they went along with the next save";
}

TEST_F(Diary, OtherFieldsKeepTheirWordsToo) {
    // Gives the player a name, so that the new character has to be added to words that are already
    // there.
    Json identity = gameplay->session->section("identity");
    identity.set("player_name", "小满");
    ASSERT_TRUE(gameplay->session->commit_sections({{"identity", identity}}));
    const std::string timer = focus_timers::all().front().id;
    const std::vector<std::string> ways[]{{"settings", "settings_words", "word_name:player"},
                                          {"focus", "edit_" + timer}};
    for (const auto& way : ways) {
        open(way);
        // A function and not a pointer, since the field from before open_again() is not the one
        // that is looked at afterwards.
        const auto written = [&] { return gameplay->ui->sheet().first_below<TextField>(); };
        const std::string before = written()->text();
        written()->take_focus();
        InputEvent typed{.kind = InputEvent::Kind::text};
        typed.text = "停";
        tree->dispatch(typed);
        // The test runs no frame between the typed character and the kill and sends no notice of a
        // pause. Words that waited for either would be lost here.
        open_again(End::KILLED);
        hold_phone();
        open(way);
        EXPECT_EQ(written()->text(), before + "停");
        gameplay->ui->close_panel();
    }
}

TEST_F(Diary, AFingerThatRestsOnWordsMayCarryThemAway) {
    open({"record"});
    type("停电");
    // Rests a finger just beside the caret for 0.7 seconds, long enough to count as a hold and
    // bring up the choices.
    const auto hold = [&] {
        const Vec2 at = field().to_screen() * field().caret_rect().center() + Vec2{5, 0};
        touch(at, true);
        run(0.7);
        touch(at, false);
        run(0.1);
    };
    const auto choose = [&](std::string_view words) {
        // Buttons of an earlier menu can still hang in the tree although they are freed, so those
        // are passed over. If no button has the words, the test fails by name instead of going on
        // in silence.
        for (Node* choice : tree->root().find_all_below("Clip"))
            if (auto* button = as<Button>(choice); button->text() == words && !button->freed())
                return button->press();
        ADD_FAILURE() << words;
    };
    // One hold serves two choices: after "全选" the menu has to offer "剪切" without another touch.
    // The second hold is made on the empty field, where the caret is the only thing left to aim
    // at.
    hold();
    choose("全选");
    run(0.1);
    choose("剪切");
    run(0.1);
    EXPECT_EQ(field().text(), "");
    hold();
    choose("粘贴");
    EXPECT_EQ(field().text(), "停电");
}

TEST_F(Diary, TheLineBeingWrittenAndItsTickStayAboveTheKeyboard) {
    constexpr float KEYBOARD = 336;
    const std::string old = gameplay->collection->add_entry({.text = "雨"}).id;
    const std::pair<std::vector<std::string>, const char*> pages[]{
        {{"record"}, "record_keep"},
        {{"collection", "record_" + old, "record_more", "record_edit"}, "record_edit_save"}};
    after_frame = [this] { gameplay->ui->sheet().settle(); };  // as each picture does
    for (const auto& [way, done] : pages) {
        SCOPED_TRACE(done);
        open(way);
        // Ten times ten characters in each round make 200 after two, well below the limit of 500,
        // so the field takes them all. The second round finds out whether the page recovers after
        // the keyboard has gone.
        for (int time = 0; time < 2; ++time) {  // it comes while there are words, and goes again
            for (int line = 0; line < 10; ++line)
                type("今天下了一整天的雨，");
            tree->root().set_meta("qa_keyboard_height", static_cast<double>(KEYBOARD));
            run(0.5);
            const Rect tick = gameplay->ui->buttons[done]->screen_rect();
            // The upper edge of the keyboard lies at 844 - 336 = 508, and the whole button has to
            // end above it.
            EXPECT_LE(tick.end().y, PHONE.y - KEYBOARD);
            const Rect list = gameplay->ui->sheet().scroll->screen_rect();
            // The lower end of the caret is brought to screen coordinates and has to keep 10 units
            // from the lower edge of the list, so the line is not cut off there.
            EXPECT_LE((field().to_screen() * field().caret_rect().end()).y, list.end().y - 10);
            tree->root().set_meta("qa_keyboard_height", 0.0);
            run(0.5);
        }
        gameplay->ui->close_panel();
        run(0.5);
    }
}

TEST_F(Diary, ALyingPhoneShowsTheWayOutAboveItsKeyboard) {
    constexpr float KEYBOARD = 199;
    const Vec2 lying{568, 320};
    tree->resize(lying, lying);
    open({"record"});
    // With the keyboard only 320 - 199 = 121 units of height are left. It comes, goes and comes
    // again, so a layout that adapts just once fails in the second or third round.
    for (const float keyboard : {KEYBOARD, 0.0f, KEYBOARD}) {
        tree->root().set_meta("qa_keyboard_height", static_cast<double>(keyboard));
        run(0.5);
        gameplay->ui->sheet().settle();
        const Button& close = *gameplay->ui->buttons["close"];
        EXPECT_TRUE(close.visible_in_tree());
        const Rect free{{}, {lying.x, lying.y - keyboard}}, at = close.screen_rect();
        // The part that two rectangles share equals one of them only if that one lies wholly
        // inside the other. This demands the whole button in the free area and not just a corner
        // of it.
        EXPECT_EQ(free.shared(at), at) << keyboard;
        for (const char* other : {"record_album", "record_keep"})
            EXPECT_FALSE(at.overlaps(gameplay->ui->buttons[other]->screen_rect())) << other;
        EXPECT_FALSE(at.overlaps(field().screen_rect()));
    }
    press("close");
    EXPECT_TRUE(gameplay->ui->page.empty());
}

TEST_F(Diary, AFingerMeetsARecordOfOneLine) {
    constexpr float FINGER = 38;  // as high as the line and half the gaps around it
    const std::string id = gameplay->collection->add_entry({.text = "雨"}).id;
    open({"collection"});
    gameplay->ui->sheet().settle();
    const Button& record = *gameplay->ui->buttons["record_" + id];
    // Touches 19 units above and 19 below the middle of the record, the two ends of what a finger
    // should reach.
    for (const float off : {-FINGER / 2, FINGER / 2})
        EXPECT_TRUE(record.holds(record.screen_rect().center() + Vec2{0, off}));
}

TEST_F(Diary, IsLeafedThroughAndItsListIsWhereItWasLeft) {
    Json profile = gameplay->session->snapshot();
    // Sixty records, each a day older the higher its number: day29 is one day newer than day30.
    // The text is the number itself, so the field tells which record is open.
    for (int day = 10; day < 70; ++day)
        profile.edit("collection")
            .edit("entries")
            .set("day" + std::to_string(day),
                 Json::object({{"at", 1780200000 - day * 86400}, {"text", std::to_string(day)}}));
    ASSERT_TRUE(gameplay->session->commit_snapshot(profile));
    open({"collection"});
    // The same scroll serves the list and a single record. It therefore has to go to 0 for the
    // record and find its way back to 1200 afterwards.
    TouchScroll& list = *gameplay->ui->sheet().scroll;
    gameplay->ui->sheet().settle();
    list.apply(1200);
    press("record_day30");
    EXPECT_EQ(list.position_now(), 0) << "a record is read from its beginning";
    // A stroke to the left, from 300 to 100, leads from day30 to the newer day29, and the stroke
    // back to the right returns to day30. The 10 units of height between touch and release must
    // not turn it into scrolling.
    for (const auto& [from, to, day] : {std::tuple{300.0f, 100.0f, "29"}, {100.0f, 300.0f, "30"}}) {
        touch({from, 140}, true);
        run(0.1);
        touch({to, 150}, false);
        run(0.5);
        EXPECT_EQ(field().text(), day);
    }
    press("record_back");
    EXPECT_NEAR(list.position_now(), 1200, 1);
}

TEST_F(Diary, TellsTheTimeAlsoToWhoLeftItOpenOvernight) {
    open({"record"});
    // Moves the clock on by nine hours while the page stays open. The 1.5 seconds after it give
    // the heading time to notice, and nothing is pressed in between.
    Clock::advance(9 * 3600);
    run(1.5);
    const LocalTime now = gameplay->session->clock.local_datetime();
    EXPECT_TRUE(
        gameplay->ui->sheet().heading->text().ends_with(format("%02d:%02d", now.hour, now.minute)));
}

TEST_F(Diary, NoMessageLiesOverTheSwitchThatItAnswers) {
    std::vector<std::string> notes;
    for (const int lines : {1, 1, 13, 15, 17, 19}) {  // so far down the switch lies
        std::string words;
        for (int i = 0; i < lines; ++i)
            words += "雨\n";
        notes.push_back(gameplay->collection->add_entry({.text = words + "停"}).id);
    }
    auto* board = gameplay->modules->first_below<CorkBoard>();
    // The two short notes are pinned here. The loop below takes the other four, whose 13 to 19
    // lines push the switch further down each time.
    for (int i = 0; i < 2; ++i)
        ASSERT_TRUE(board->pin(notes[i]).ok);
    const Toasts& messages = *gameplay->ui->first_below<Toasts>();
    for (std::size_t i = 2; i < notes.size(); ++i) {
        open({"collection", "record_" + notes[i]});
        gameplay->ui->sheet().settle();
        const Rect pin = gameplay->ui->buttons["board_pin"]->screen_rect();
        tap(Vec2{pin.end().x - 30, pin.center().y});
        run(0.5);
        ASSERT_TRUE(messages.pill->visible()) << i;
        EXPECT_FALSE(messages.pill->screen_rect().overlaps(pin)) << i;
        gameplay->ui->close_panel();
        // Lets time pass between two notes, so that a message left from one is not taken for the
        // answer to the next.
        run(3.5);
    }
}

class PrintTest : public StageTest {
protected:
    // As a player does who scrolls this list.
    void scroll_to(Control& list, float y, int steps) {
        // Sets the same place again for each step, draws it and runs one frame. The number of
        // steps is thus how long the list rests there: 1 is a list flying by, 20 one that has come
        // to a stop.
        for (int i = 0; i < steps; ++i) {
            list.set_position({0, -y});
            Canvas canvas;
            canvas.begin({400, 800}, {400, 800});
            stage->draw(canvas);
            frames(1);
        }
    }
};

TEST_F(PrintTest, ALongListOfPhotosKeepsOnlyThoseAround) {
    auto& list = layer->make<Control>("list");
    list.set_size({400, 10000});
    // Weak pointers see whether a texture still lives without keeping it alive themselves.
    std::vector<std::weak_ptr<Texture>> read;
    for (int i = 0; i < 50; ++i) {
        const auto load = [&read] {
            auto photo = std::make_shared<Texture>(Image(8, 6));
            read.push_back(photo);
            return photo;
        };
        list.make<LazyPhoto>("photo", load)
            .set_rect({{0, 200.0f * static_cast<float>(i)}, {190, 190}});
    }
    // The last stop is 8700, where the window of 800 ends at 9500, so photos 0 to 47 come into
    // sight at some time and at least 45 have to be loaded. At that stop only five are in view; up
    // to 14 may stay for those around.
    for (float y = 0; y < 9000; y += 300)
        scroll_to(list, y, 1);
    EXPECT_GE(read.size(), 45u);
    EXPECT_LE(std::ranges::count_if(read, [](const auto& photo) { return !photo.expired(); }), 14);
}

TEST_F(PrintTest, AFineCopyIsAskedForWhereTheListRestsAndLetGoFarOff) {
    auto& list = layer->make<Control>("list");
    list.set_size({400, 10000});
    std::vector<int> asked;
    std::weak_ptr<Texture> fine;
    for (int i = 0; i < 10; ++i) {
        const auto small = std::make_shared<Texture>(Image(8, 6));
        // The number is captured by value, since the loop variable is gone when the print asks.
        // The large texture is handed on at once and otherwise held only by a weak pointer, so it
        // lives just as long as the print keeps it.
        const auto sharpen = [&, i](Vec2, const std::function<void(const TextureRef&)>& done) {
            const auto large = std::make_shared<Texture>(Image(80, 60));
            asked.push_back(i);
            fine = large;
            done(large);
        };
        list.make<PrintedPhoto>("print",
                                PrintedPhoto::Source{false, [small] { return small; }, sharpen},
                                PrintedPhoto::Look{}, 1)
            .set_rect({{0, 1000.0f * static_cast<float>(i)}, {400, 300}});
    }
    // Twenty frames at print 0 make it ask for its fine copy; three at print 1 are too short, and
    // the copy of print 0 is still held. Twenty at 4000 bring the request of print 4, hence {0,
    // 4}. From 9000 print 4 is so far off that its copy has to go.
    scroll_to(list, 0, 20);
    scroll_to(list, 1000, 3);
    EXPECT_FALSE(fine.expired());
    scroll_to(list, 4000, 20);
    EXPECT_EQ(asked, (std::vector{0, 4}));
    scroll_to(list, 9000, 3);
    EXPECT_TRUE(fine.expired());
}
