/*
 * Runs the real WorldUi on a stage with no room behind it and checks layout, messages, pages,
 * help, letters, photos and the menu. The fixture offers the pages, the tests open them or tap
 * entries of the shared `buttons` map, and look() steps frames until movement and layout have come
 * to rest. Buttons are found by id in that map, which changes with the page, so a button has to be
 * looked up after its page is open. Two tests need no stage and check plain tables: the help cards
 * and which pieces of the HUD each moment shows.
 */
#include "features/ui/world_ui.h"

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <thread>

#include "core/input_coordinator.h"
#include "features/collection/photo_chooser.h"
#include "features/collection/photo_picker.h"
#include "features/collection/photo_wait.h"
#include "features/gameplay/gameplay.h"
#include "features/gameplay/pages.h"
#include "features/ui/help/help_page.h"
#include "platform/canvas/stage_fixture.h"
#include "platform/canvas/text_field.h"
#include "platform/device/device.h"
#include "platform/device/files.h"
#include "platform/device/folders.h"

namespace {

// The UI over a room that has nothing but its input.
class WorldUiTest : public StageTest {
protected:
    // The world is set before WorldUi is built from the gameplay, and the pages are offered before
    // a test can open one.
    WorldUiTest() : input(tree.root().make<InputCoordinator>(InputCoordinator::NODE)) {
        gameplay.world = &tree.root();
        ui = &tree.root().add(std::make_unique<WorldUi>(gameplay));
        offer_pages(*ui);
        look(0.0);
    }
    // At 60 frames a second plus one, so look(0) still steps a single frame and look(2.5) steps
    // 151.
    void look(double seconds) {
        frames(static_cast<int>(seconds * 60) + 1);
        stage->settle();
    }
    // A hidden pill reads as an empty message, whatever text its label still holds.
    [[nodiscard]] std::string message() const {
        const auto* pill = ui->find_below<Panel>("Toast");
        return pill->visible() ? pill->find<Label>("Message")->text() : "";
    }

    Gameplay gameplay;
    InputCoordinator& input;
    WorldUi* ui;
};

}  // namespace

TEST_F(WorldUiTest, NoButtonBesideTheCrowLiesOverAnotherHoweverLargeTheText) {
    for (const float text : {1.0f, 1.6f}) {
        Screen screen = stand_in.screen();
        screen.text_scale = text;
        stand_in.set_screen(screen);
        for (const float wide : {320.0f, 360.0f, 390.0f}) {
            SCOPED_TRACE(wide);
            tree.resize({wide, 2 * wide}, {wide, 2 * wide});
            look(0.1);
            const Rect tin = ui->buttons["free_tin"]->screen_rect();
            // An empty rect would overlap nothing, and the checks below would pass without saying
            // anything.
            ASSERT_GT(tin.size.x, 0);
            const Label& words = *ui->buttons["free_lock"]->find<Label>("Caption");
            // The caption grows with the player's text size only as far as the width allows: at
            // 320 wide the limit is 320 / 280, about 1.14, so a scale of 1.6 is cut to that, while
            // 1.0 stays as it is.
            EXPECT_NEAR(words.font_size(), Tokens::TYPE.small * std::min(text, wide / 280), 0.1);
            EXPECT_FALSE(tin.overlaps(words.screen_rect()));
            EXPECT_LE(words.screen_rect().end().x, wide);
            EXPECT_FALSE(tin.overlaps(ui->buttons["free_lock"]->screen_rect()));
            EXPECT_FALSE(tin.overlaps(ui->buttons["free_shutter"]->screen_rect()));
        }
    }
}

TEST_F(WorldUiTest, AMessageLeavesThePagesTitleFree) {
    // A tall screen, a low one and one nearly square, since the sheet and its heading lie
    // differently on each.
    for (const Vec2 screen : {Vec2{450, 975}, Vec2{975, 450}, Vec2{1024, 768}}) {
        tree.resize(screen, screen);
        ui->open_panel("crow");
        ui->toast_now("交换到了，已经收好了。");
        look(1);
        ASSERT_FALSE(message().empty());
        const Rect pill = ui->find_below<Panel>("Toast")->screen_rect();
        EXPECT_FALSE(pill.overlaps(ui->sheet().heading->screen_rect())) << screen.x;
        EXPECT_LE(pill.end().y, screen.y);
        ui->close_panel();
    }
}

TEST_F(WorldUiTest, AMessageComesWhereItStaysHoweverLongTheFrameTook) {
    ui->toast("时间到了。");
    // One long frame of 0.05 s, three times the usual. The pill must already be within 12 units of
    // where it rests a second later.
    tree.frame(0.05);
    stage->settle();
    const Rect first = ui->find_below<Panel>("Toast")->screen_rect();
    look(1);
    EXPECT_NEAR(first.position.y, ui->find_below<Panel>("Toast")->screen_rect().position.y, 12.0f);
}

TEST_F(WorldUiTest, OnALowScreenAMessageStandsAboveTheCrow) {
    const Vec2 screen{844, 390};
    tree.resize(screen, screen);
    ui->toast("时间到了。");
    look(1);
    // A quarter of 390 is 97.5, and the pill's lower edge has to stay above that.
    EXPECT_LT(ui->find_below<Panel>("Toast")->screen_rect().end().y, 0.25f * screen.y);
}

TEST_F(WorldUiTest, AnOpenPageKeepsTheRoomUntilItIsClosed) {
    ui->open_panel("somewhere");
    // One token holds the room's input for as long as any page is open. Going from page to page
    // must keep the same one, or the room would be free in between.
    const int token = ui->token;
    EXPECT_FALSE(input.allows_world_input());
    ui->open_panel("crow");
    ui->open_panel("garden");
    // Asking for "garden" ends on the settings page, so `page` need not be the name that was asked
    // for.
    EXPECT_EQ(ui->page, "settings");
    EXPECT_EQ(ui->token, token);
    look(1);

    tap(*ui->buttons["settings_sound"]);
    look(1);
    EXPECT_EQ(ui->sheet().heading->text(), "声音");
    EXPECT_FALSE(ui->buttons.contains("settings_sound")) << "what lay on the page before";
    // Back must dismiss the question without answering it, hence an answer that fails the test.
    ui->ask("真的吗？", [] { FAIL(); });
    // Back takes the question first, goes back to the page's own list, and closes that.
    for (const bool open : {true, true, false}) {
        InputEvent back;
        back.kind = InputEvent::Kind::key;
        back.key = Key::back;
        back.pressed = true;
        tree.dispatch(back);
        EXPECT_EQ(ui->page.empty(), !open);
    }
    EXPECT_TRUE(input.allows_world_input());
    tap({200, 500});  // the sheet is still on its way out, and no longer there for a finger
    EXPECT_TRUE(ui->page.empty());
}

TEST_F(WorldUiTest, ASwitchGoesBackWhenItsChoiceCouldNotBeSaved) {
    ui->open_panel("settings");  // there is no profile here that could keep it
    look(1);
    tap(*ui->buttons["settings_sound"]);
    look(1);
    // Found by name and not through the map. The tap turns it off; since the choice cannot be
    // stored, it has to show on again by itself.
    auto* sound = ui->find_below<Button>("SoundOn");
    ASSERT_TRUE(sound && sound->is_on());
    tap(*sound);
    look(0.5);
    EXPECT_TRUE(sound->is_on());
    EXPECT_EQ(message(), "没有保存成功，请再试一次。");
}

TEST_F(WorldUiTest, ATouchBesideTheSheetClosesItAndTurningTheDeviceDoesNot) {
    ui->open_panel("settings");
    look(1);
    // Upright, the sheet takes the full width and reaches the lower edge: 144 + 656 = 800.
    EXPECT_EQ(ui->sheet().rect(), (Rect{{0, 144}, {400, 656}}));
    tree.resize({800, 400}, {800, 400});
    look(1);
    // Lying down, it stands at the right edge at full height: 470 + 330 = 800. So x 600 below is
    // on the sheet and x 100 is beside it.
    EXPECT_EQ(ui->sheet().rect(), (Rect{{470, 0}, {330, 400}}));
    tap({600, 300});
    EXPECT_EQ(ui->page, "settings");
    tap({100, 300});
    EXPECT_EQ(ui->page, "");
}

TEST_F(WorldUiTest, MessagesComeOneAfterAnother) {
    ui->toast("一");
    ui->toast("二");
    look(1);
    EXPECT_EQ(message(), "一");
    look(2.5);
    EXPECT_EQ(message(), "二");
    ui->toast("三");
    // Goes ahead of the message that is already waiting, where toast() lines up behind it.
    ui->toast_now("四");
    look(0.2);
    EXPECT_EQ(message(), "四");
    // Long enough that neither this message nor the one that waited is still standing.
    look(4);
    EXPECT_EQ(message(), "");
}

TEST_F(WorldUiTest, HelpLiesOverThePageAndGoesFirst) {
    ui->open_panel("settings");
    look(1);
    tap(*ui->buttons["settings_booklet"]);
    look(1);
    tap(*ui->buttons["booklet_planter"]);
    look(1);
    const auto* page = ui->find_below<HelpPage>("HelpPop");
    ASSERT_TRUE(page);
    EXPECT_EQ(page->card_id(), "planter");
    // Drags 200 units upwards in steps of 10, as a reader scrolls. The lift at the end must not be
    // taken for the tap that closes the help.
    press({200, 600});
    for (float y = 590; y >= 400; y -= 10)
        move({200, y});
    lift({200, 400});
    look(3);
    ASSERT_TRUE(ui->find_below<HelpPage>("HelpPop")) << "reading on does not close it";
    tap({200, 400});
    look(1);
    // Searched for again, because the pointer from before may no longer be used once the help has
    // closed.
    EXPECT_FALSE(ui->find_below<HelpPage>("HelpPop"));
    EXPECT_EQ(ui->page, "settings");
}

// Nobody has set an address to write to.
TEST_F(WorldUiTest, ALetterIsWrittenHereKeptAndCopied) {
    ui->open_panel("settings");
    look(1);
    tap(*ui->buttons["settings_feedback"]);
    look(1);
    EXPECT_EQ(message(), "还没有可以写信的地址。");
    // Typed text goes to whatever has the focus, so the letter must take it before the event is
    // sent.
    ui->find_below<TextArea>("Letter")->take_focus();
    InputEvent typed;
    typed.kind = InputEvent::Kind::text;
    typed.text = "窗外真好看";
    tree.dispatch(typed);
    // Time for the draft to be kept while the page is still open, since nothing here closes it
    // properly before it is opened again.
    look(1.5);
    ui->open_panel("settings");  // as after a call that has ended the app
    ui->buttons["settings_feedback"]->press();
    look(1);
    EXPECT_EQ(ui->find_below<TextArea>("Letter")->text(), "窗外真好看");
    tap(*ui->buttons["letter_copy"]);
    // Searched for and not compared whole, because more text follows the line of dashes.
    EXPECT_NE(device().clipboard().find("窗外真好看\n\n——\n"), std::string::npos);
}

TEST_F(WorldUiTest, ACardTellsThatThePhonesPickerIsOpening) {
    auto& picker = tree.root().add(std::make_unique<PhotoPicker>());
    picker.bridge_everywhere = true;
    // Shares the UI's button map, which is how its cancel button can be tapped by id below.
    ui->add(std::make_unique<PhotoWait>(picker, ui->buttons));
    const auto* card = ui->find<Panel>("PhotoWait/Card");
    look(0);
    EXPECT_FALSE(card->visible());
    picker.start();
    look(0);
    EXPECT_TRUE(card->visible());
    int cancelled = 0;
    picker.cancelled.connect([&] { ++cancelled; });
    tap(*ui->buttons["cancel_photo_wait"]);
    look(0);
    // Cancelling is announced once, and the card goes away with it.
    EXPECT_EQ(cancelled, 1);
    EXPECT_FALSE(card->visible());
}

TEST(HelpCards, AreWholeAndLeadToEachOther) {
    const std::vector<HelpCard> cards = HelpCard::all();
    ASSERT_FALSE(cards.empty());
    for (const HelpCard& card : cards) {
        SCOPED_TRACE(card.id);
        EXPECT_FALSE(card.steps.empty());
        // A card may end the chain with an empty `next`; otherwise the name must lead to a card
        // that has an id.
        EXPECT_TRUE(card.next.empty() || !HelpCard::find(card.next).id.empty());
        for (const HelpCard::Step& step : card.steps) {
            // An opening brace would be a slot in the text that nobody filled.
            EXPECT_EQ(step.line.find('{'), step.line.npos) << step.line;
            for (const std::string& name : step.pictures)
                EXPECT_TRUE(Files().exists(data_path("features/ui/help/pics/" + name + ".jpg")));
        }
    }
}

TEST(RoomHud, EachMomentHasItsButtons) {
    using namespace room_hud;
    using enum Piece;
    // Moments are flags that can be joined, and zero is the plain room. A joined flag can take
    // pieces away: FOLLOWING alone shows three, FOLLOWING | TALKING only END_VIEW.
    struct {
        const char* moment;
        unsigned now;
        std::vector<Piece> shown;
    } const moments[]{
        {"alone with the crow", 0, {MENU, BOTTOM_ROW, ACTIVITIES, STONES}},
        {"a page is open", COVERED, {}},
        {"the first meeting", NOT_MET, {}},
        {"the crow waits there to be stroked", MEETING, {STONES}},
        {"a thing in view", CLOSE_UP, {STONES, CLOSE_UP_ICONS}},
        {"watering it", CLOSE_UP | WATERING, {STONES}},
        {"with the crow", FOLLOWING, {END_VIEW, SHUTTER, FREE_VIEW}},
        {"with the crow, which talks", FOLLOWING | TALKING, {END_VIEW}},
        {"a game with it", FOLLOWING | PLAYING, {END_VIEW}},
        {"a game in the room", PLAYING, {BOTTOM_ROW, STONES, END_VIEW}},
        {"a quiet hour", FOCUS, {TIMER, HOLD_TO_END, SHUTTER}},
        {"its record player in view", FOCUS | CLOSE_UP, {CLOSE_UP_ICONS}},
        {"it at the window", FOCUS | AT_WINDOW, {TIMER, HOLD_TO_END, SHUTTER}},
        {"the planter in view", CLOSE_UP | AT_PLANTER, {STONES, CLOSE_UP_ICONS, PLANTER_HELP}},
        {"arranging the room", EDITING, {EDIT_BAR}},
        {"a thing in hand", EDITING | MOVING, {EDIT_BAR}},
    };
    for (const auto& [moment, now, shown] : moments) {
        SCOPED_TRACE(moment);
        // Goes through the pieces by number up to EDIT_BAR, so a piece placed after it would not
        // be checked. Each row is tested both ways: what it lists must show, and what it leaves
        // out must not.
        for (int piece = 0; piece <= static_cast<int>(EDIT_BAR); ++piece)
            EXPECT_EQ(shows(Piece{piece}, now), std::ranges::count(shown, Piece{piece}) == 1)
                << piece;
    }
}

TEST_F(WorldUiTest, TheMenuTakesNewRowsInTheirPlaces) {
    int chosen = 0;
    bool lights = false;
    // Added before the camera's row but expected below it, so the menu places rows by its own
    // order and not by when they came.
    ui->add_to_menu({.id = "light",
                     .icon = "light",
                     .caption = "关灯",
                     .chosen = [&] { ++chosen; },
                     .offered = [&] { return lights; }});
    ui->add_to_menu({"camera", "camera", "跟着它", [] {}});
    auto& menu = *ui->find_below<RoomMenu>("RoomMenu");
    menu.set_visible(true);
    menu.set_open(true, true);
    EXPECT_FALSE(ui->buttons["light"]->visible());
    // Whether a row is offered is asked on opening, so the menu is closed and opened again after
    // `lights` changes.
    menu.set_open(false);
    lights = true;
    menu.set_open(true, true);
    const auto top = [&](const char* id) { return ui->buttons[id]->position().y; };
    EXPECT_LT(top("window"), top("camera"));
    EXPECT_LT(top("camera"), top("light"));
    ui->buttons["light"]->pressed.emit();
    EXPECT_EQ(chosen, 1);
    EXPECT_FALSE(menu.open());
}

TEST_F(WorldUiTest, PhotosOfTheUsualFoldersCanBeChosen) {
    const std::string home = user_path("home"), summer = home + "/圖片/2026/";
    // Copied into a string, because changing the variable later may spoil the pointer that getenv
    // returned.
    const std::string before = std::getenv("HOME") ? std::getenv("HOME") : "";
    Files().make_folder(summer);
    Files().make_folder(home + "/.config");
    // Names the pictures folder as a Linux desktop does, with a comment line, quotes and $HOME
    // still to be replaced. The photos lie one folder deeper, so the chooser has to look below it.
    Files().write(home + "/.config/user-dirs.dirs", "# 桌面\nXDG_PICTURES_DIR=\"$HOME/圖片\"\n");
    // Encoded once and written 70 times, which gives the ids chooser_0 to chooser_69.
    const std::string lake = encode_jpeg(Image(64, 48, Image::Format::RGB), 0.8f);
    for (int i = 0; i < 70; ++i)
        Files().write(summer + std::to_string(i) + ".jpg", lake);
    ::setenv("HOME", home.c_str(), 1);
    std::string chosen;
    const auto& chooser = ui->add(std::make_unique<PhotoChooser>(
        ui->buttons, [&](const std::string& path) { chosen = path; }, [] {}));
    // Waits for a photo in frames and in real time, up to 500 rounds with 10 ms of sleep in each,
    // so about five seconds before it gives up.
    const auto offers = [&](const char* photo) {
        for (int i = 0; i < 500 && !ui->buttons.contains(photo); ++i) {
            tree.frame(0.02);
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        }
        return ui->buttons.contains(photo);
    };
    // The changed HOME has to stay until the first photo is offered, which shows that the folders
    // have been found.
    ASSERT_TRUE(offers("chooser_0"));
    ::setenv("HOME", before.c_str(), 1);
    look(0.1);
    // Far past the end of what is listed so far, to make the chooser bring the rest.
    chooser.first_below<TouchScroll>()->apply(5000);
    ASSERT_TRUE(offers("chooser_69")) << "at the list's end there are more";
    ui->buttons["chooser_69"]->pressed.emit();
    // Only the folder is checked, since the order of 70 equal photos is not what matters here.
    EXPECT_TRUE(chosen.starts_with(summer));
    Files().remove_all(home);
}
