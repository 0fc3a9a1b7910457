/*
 * Drives the dialogue bubble with taps, keys and passing time and checks what it reports back. The
 * fixture ties its signals to two counters and to the list said, where chosen option ids, written
 * texts and skips arrive in order. A test shows a line, a choice or an input, lets time pass,
 * taps, and then reads these. Much of it is about timing: a tap made too early or out of habit
 * must not answer anything. The last tests call the layout functions alone, for line breaks, text
 * size and the place of a mutter.
 */
#include "features/dialogue/dialogue_bubble.h"

#include "features/dialogue/speech_layout.h"
#include "platform/canvas/stage_fixture.h"
#include "platform/canvas/text_layout.h"

using dialogue::HeadPoint;
using dialogue::Step;

class Bubble : public StageTest {
protected:
    DialogueBubble& bubble = tree.root().make<DialogueBubble>("bubble");
    int continued = 0, elapsed = 0;
    std::vector<std::string> said;

    Bubble() {
        bubble.continue_requested.connect([this] { ++continued; });
        bubble.auto_elapsed.connect([this] { ++elapsed; });
        bubble.option_chosen.connect([this](const std::string& id) { said.push_back(id); });
        bubble.input_submitted.connect([this](const std::string& text) { said.push_back(text); });
        bubble.input_skipped.connect([this] { said.emplace_back("skipped"); });
    }
    // Whole frames at 60 a second: 0.3 s is 18 frames. The added half keeps a product just below a
    // whole number from losing a frame.
    void play(double seconds) { frames(static_cast<int>(seconds * 60.0 + 0.5)); }
    void tap_anywhere() { tap(Vec2{200.0f, 400.0f}); }
    // The control has to exist, as it is dereferenced at once, but it may be hidden: some tests
    // ask just that.
    Control& control(const char* name) { return *bubble.find_below<Control>(name); }
};

TEST_F(Bubble, ATapShowsTheWholeLineAndTheNextGoesOn) {
    bubble.show_line({"盖子外面每天晚上有人问，吃什么。"});
    play(0.3);
    EXPECT_TRUE(bubble.is_typing());
    tap_anywhere();
    EXPECT_FALSE(bubble.is_typing());
    // The line is complete now, so these taps ask for the next one. They are held back at first
    // and together count once, after the pause.
    tap_anywhere();
    tap_anywhere();
    EXPECT_EQ(continued, 0) << "nobody reads so fast";
    play(0.8);
    EXPECT_EQ(continued, 1) << "and nobody has to tap again";

    // A line that moves on by itself lets a tap shorten the rest.
    bubble.auto_after_tap_s = 0.6;
    bubble.show_line({"盖子外面每天晚上有人问，吃什么。", false, 4.0});
    play(0.3);
    tap_anywhere();
    // The line had 4 s of its own, but the tap leaves it 0.6 s: nothing has happened after 0.5 s,
    // and after 0.8 s it is over.
    play(0.5);
    EXPECT_EQ(elapsed, 0);
    play(0.3);
    EXPECT_EQ(elapsed, 1);
}

TEST_F(Bubble, SpaceReadsOnButGivesNoAnswer) {
    const auto press_space = [&] {
        InputEvent space{.kind = InputEvent::Kind::key, .key = Key::space, .pressed = true};
        tree.dispatch(space);
        play(1.0);
    };
    bubble.show_line({"来干什么。"});
    play(2.0);
    press_space();
    EXPECT_EQ(continued, 1);
    bubble.show_line({"来干什么。"});
    bubble.show_choice({{"a", "路过。"}, {"b", "累了。"}}, false);
    // Long enough that it is the open choice, and not the time needed for reading, that makes the
    // key do nothing.
    play(2.0);
    press_space();
    EXPECT_EQ(continued, 1);
    EXPECT_TRUE(said.empty());
}

TEST_F(Bubble, ATapThatComesTooLateForALineCostsTheNextNoTime) {
    bubble.auto_after_tap_s = 0.6;
    // Shows the second line from within the signal that ends the first. This relies on the
    // fixture's counter having run already, and the check keeps the second line from being shown
    // again when it ends too.
    bubble.auto_elapsed.connect([this] {
        if (elapsed == 1)
            bubble.show_line({.text = "鸦看着。", .auto_s = 2.0});
    });
    bubble.show_line({.text = "有人来了。", .auto_s = 1.0});
    while (elapsed == 0)
        play(0.1);
    tap_anywhere();
    // Had the late tap counted for the new line, its rest would have shrunk to 0.6 s and elapsed
    // would be 2 by now. Left alone, its 2 s are not quite over.
    play(1.8);
    EXPECT_EQ(elapsed + continued, 1);
    tap_anywhere();
    EXPECT_EQ(continued, 1) << "this one was meant";
}

TEST_F(Bubble, OnlyTheFirstOfTwoQuickAnswersCounts) {
    bubble.show_line({"来干什么。"});
    bubble.show_choice({{"a", "路过。"}, {"b", "累了。"}}, false);
    Control& a = control("Option_a");
    Control& b = control("Option_b");
    tap(a);
    play(1.0);
    EXPECT_TRUE(said.empty()) << "nobody has read it yet";
    // Three taps with no frame between them: the first one accepted settles the choice, so neither
    // b nor a second a may follow.
    tap(a);
    tap(b);
    tap(a);
    play(1.0);
    EXPECT_EQ(said, std::vector<std::string>({"a"}));
    bubble.show_line({"写“特地”。"});
    play(1.0);
    EXPECT_TRUE(control("Said").visible()) << "it stays for a moment";
    bubble.show_line({"好。"});
    play(1.7);
    EXPECT_FALSE(control("Said").visible()) << "it is no answer to the next line";
}

TEST_F(Bubble, AThumbThatTapsOnGivesNoAnswer) {
    for (const double pace_s : {0.2, 0.4, 0.9}) {
        SCOPED_TRACE(pace_s);
        bubble.show_line({"来干什么。"});
        bubble.show_choice({{"a", "路过。"}, {"b", "累了。"}}, false);
        stage->settle();
        // The thumb stays at this point. The later choice has the same two texts, so its Option_d
        // is expected where Option_b was.
        const Vec2 thumb = control("Option_b").screen_rect().center();
        // The bubble and the list serve all three paces, so the answers from the pace before have
        // to go.
        said.clear();
        // At 0.2 s this makes five taps, at 0.9 s only two. None may answer, although by the last
        // of them the choice has been open for a while.
        for (double passed = 0.0; passed < 0.95; passed += pace_s) {
            tap(thumb);
            play(pace_s);
        }
        EXPECT_TRUE(said.empty());
        // With the pace_s that followed the last tap, the pause is 0.9 s at the quickest pace, and
        // that must be enough.
        play(0.7);
        tap(thumb);
        play(1.0);
        EXPECT_EQ(said, std::vector<std::string>({"b"})) << "it has paused, and means it";

        play(3.0);
        bubble.show_choice({{"c", "路过。"}, {"d", "累了。"}}, false);
        // About four seconds have passed since the last tap, so the thumb no longer counts as
        // tapping on and 0.6 s with the new choice will do.
        play(0.6);
        tap(thumb);
        play(1.0);
        EXPECT_EQ(said, std::vector<std::string>({"b", "d"})) << "it has not tapped on for long";
    }
}

TEST_F(Bubble, ASlowMachineTakesAnAnswerAsSoonAsAFastOne) {
    bubble.show_line({"来干什么。"});
    bubble.show_choice({{"a", "路过。"}, {"b", "累了。"}}, false);
    stage->settle();
    const Vec2 thumb = control("Option_b").screen_rect().center();
    tap(thumb);
    // A second and a half in three frames. The pause has to be measured in time, as a count of
    // frames would still refuse the tap.
    for (int i = 0; i < 3; ++i)
        tree.frame(0.5);
    tap(thumb);
    play(1.0);
    EXPECT_EQ(said, std::vector<std::string>({"b"}));
}

TEST_F(Bubble, NoLargeReplyLiesOverTheWayOutOnALowScreen) {
    Screen screen = stand_in.screen();
    screen.text_scale = 1.6f;
    stand_in.set_screen(screen);
    tree.resize({568.0f, 320.0f}, {568.0f, 320.0f});
    bubble.show_line({"每天少吃一张。"});
    bubble.show_choice(
        {{"a", "是我撕的。"}, {"b", "剩的还多吗？"}, {"c", "今天不要。"}, {"d", "留着。"}}, false);
    play(0.5);
    stage->settle();
    for (const char* reply : {"Option_a", "Option_b", "Option_c", "Option_d"})
        EXPECT_FALSE(control("Close").screen_rect().overlaps(control(reply).screen_rect()))
            << reply;
}

TEST_F(Bubble, ALongLineLeavesTheWayOutFreeInALowWindow) {
    tree.resize({480.0f, 270.0f}, {480.0f, 270.0f});
    bubble.show_line({"外面见面问吃了没有。鸦问别的。"});
    play(0.5);
    stage->settle();
    EXPECT_FALSE(control("Close").screen_rect().overlaps(control("Speech").screen_rect()));
}

TEST_F(Bubble, LargeTextPushesNoAnswerOffTheScreen) {
    Screen screen = stand_in.screen();
    screen.text_scale = 1.6f;
    stand_in.set_screen(screen);
    Step step;
    step.max_len = 8;
    step.submit = "爱吃这个";
    step.skip = "不写。";
    for (const Vec2 view : {Vec2{320, 568}, Vec2{568, 320}}) {
        tree.resize(view, view);
        bubble.show_choice({{"a", "一只很黑的乌鸦呀，在吗？"}, {"b", "叫的是你。"}}, false);
        play(0.5);
        stage->settle();
        for (const char* reply : {"Option_a", "Option_b"}) {
            const Rect at = control(reply).screen_rect();
            // The part shared with the view equals the reply's own rectangle only if the reply
            // lies wholly inside it.
            EXPECT_EQ(Rect({}, view).shared(at), at) << reply << " at " << view.x;
        }
        bubble.show_input(step);
        play(0.5);
        // The field and its buttons are reached through InputWrite, so it has to be tapped in each
        // view before they can be measured.
        tap(control("InputWrite"));
        frames(2);
        stage->settle();
        for (const char* part : {"InputBack", "NameInput", "Submit"}) {
            const Rect at = control(part).screen_rect();
            EXPECT_EQ(Rect({}, view).shared(at), at) << part << " at " << view.x;
        }
        EXPECT_FALSE(control("InputBack").screen_rect().overlaps(control("Submit").screen_rect()));
    }
}

TEST_F(Bubble, ThePlayerMayWriteOrNot) {
    Step step;
    step.max_len = 4;
    step.submit = "好";
    step.skip = "不写。";
    bubble.show_input(step);
    play(0.5);
    tap(control("InputWrite"));
    frames(1);
    // A tap beside the field must not keep it from taking the text that follows.
    tap_anywhere();
    frames(1);
    InputEvent typed;
    typed.kind = InputEvent::Kind::text;
    // Five characters for a max_len of 4: the last is cut. Characters are counted and not bytes,
    // since in UTF-8 each of these takes three.
    typed.text = "一二三四五";
    tree.dispatch(typed);
    tap(control("Submit"));
    EXPECT_EQ(said, std::vector<std::string>({"一二三四"}));
    bubble.show_input_error("换一个。");
    EXPECT_TRUE(control("Error").visible());

    tap(control("InputBack"));
    play(0.5);
    tap(control("InputSkip"));
    play(0.5);
    EXPECT_EQ(said.back(), "skipped");
    play(2);
    // A draft is filed under its topic and node. Once the player has sent a text and then skipped,
    // none may be left.
    EXPECT_FALSE(Draft(dialogue::typed_in(step.topic) + step.node).begun());
}

TEST_F(Bubble, AnAnswerThatWasBrokenOffWaitsUntilItsTopicEnds) {
    Step step;
    step.topic = "s_names";
    step.node = "n2";
    step.max_len = 8;
    // Each call asks the same question again, as if the player had come back to it, and returns
    // the field with whatever it was filled with.
    const auto field = [&] {
        bubble.show_input(step);
        play(0.5);
        return bubble.find_below<TextField>("NameInput");
    };
    field()->take_focus();
    InputEvent typed{.kind = InputEvent::Kind::text};
    typed.text = "小苔";
    tree.dispatch(typed);
    bubble.hide_bubble();
    play(0.5);
    EXPECT_EQ(field()->text(), "小苔");
    // Clears by the topic alone, without naming the node, and must still reach what was written at
    // n2.
    Draft::clear_all(dialogue::typed_in(step.topic));
    EXPECT_EQ(field()->text(), "");
}

TEST_F(Bubble, AMutterLeavesTheRoomToThePlayer) {
    bubble.anchor_provider = [] { return HeadPoint{{200.0f, 500.0f}, true}; };
    bubble.show_choice({{"a", "我要干活了。"}}, false);
    play(1.0);
    // An answer is given first, because that is what leaves Said on the screen for the mutter to
    // clear away.
    tap(control("Option_a"));
    play(1.0);
    bubble.show_line({"下雨了。", true, 2.0});
    play(0.5);
    EXPECT_FALSE(control("Said").visible()) << "the room's buttons are there again";
    press({200.0f, 700.0f});
    // No control lies under a point below the head, so a touch there is left to the room; the
    // mutter itself has to end above the head at y 500.
    EXPECT_EQ(stage->control_at({200.0f, 700.0f}), nullptr);
    EXPECT_LT(control("Mutter").screen_rect().end().y, 500.0f);
    // Only half a second of its 2 s has passed, so it is the tap that ends the mutter.
    tap(control("Mutter"));
    EXPECT_EQ(elapsed, 1);
    bubble.hide_bubble();
    play(0.5);
    EXPECT_FALSE(control("DialogueRoot").visible());
}

TEST(SpeechLayout, BreaksLongLinesWhereOneWouldPause) {
    const FontPtr font = Font::standard();
    // At size 10 a full-width character is about 10 wide, so 85 holds eight. The second text has
    // twelve and breaks after its comma, although one more would fit. A text without a pause to
    // break at is left whole, and so is one with a line break of its own, even where a row has
    // nine.
    const std::pair<const char*, const char*> CASES[] = {
        {"你站了多久", "你站了多久"},
        {"盖子外面有人，问吃什么。", "盖子外面有人，\n问吃什么。"},
        {"墙上多了一只。……是鸦。", "墙上多了一只。\n……是鸦。"},
        {"楼下的店喊“最后三天”。", "楼下的店喊\n“最后三天”。"},
        {"一二三四五六七八九十一二三四五六七八九十", "一二三四五六七八九十一二三四五六七八九十"},
        {"土豆\n窗户湿了。你没有。", "土豆\n窗户湿了。你没有。"},
        {"昨晚冰箱叫了四次吵醒楼上人家", "昨晚冰箱叫了\n四次吵醒楼上人家"},
        {"昨晚它叫了四次楼上有人找东西找到了。", "昨晚它叫了四次\n楼上有人找东西\n找到了。"}};
    for (const auto& [text, rows] : CASES)
        EXPECT_EQ(dialogue::balanced(text, font, 10.0f, 85.0f), rows);
}

TEST(SpeechLayout, ALineShrinksOnlyAsMuchAsItMust) {
    const FontPtr font = Font::standard();
    const std::string line = "昨晚冰箱叫了四次，楼上有人找东西，找到了。";
    const auto rows = [&](float size) {
        return TextLayout(line, font, size, {.width = 200.0f, .wrap = true}).lines().size();
    };
    EXPECT_FLOAT_EQ(dialogue::fitting_size(line, font, 20.0f, 200.0f, 3), 20.0f);
    // Twice the size leaves room for about five characters a row, too few for 21 in three rows, so
    // it has to shrink. The last check keeps it from shrinking too far: 15 percent more must
    // already need a fourth row.
    const float fitting = dialogue::fitting_size(line, font, 40.0f, 200.0f, 3);
    EXPECT_LE(rows(fitting), 3u);
    EXPECT_GT(rows(fitting * 1.15f), 3u);
}

TEST(SpeechLayout, AMutterStaysOnTheScreenAndPointsAtTheCrow) {
    const Vec2 view{400, 800}, size{100, 40};
    const auto over = dialogue::mutter_layout(view, size, {{380, 300}, true}, 10, 20);
    // Centred on the head it would start at 380 - 50 = 330, but the margin of 10 allows 400 - 100
    // - 10 = 290 at most. The height is 300 - 40 - 20 = 240. The tail does not move along and
    // still points at 380.
    EXPECT_EQ(over.position, Vec2(290, 240));
    EXPECT_FLOAT_EQ(over.tail_x, 380);
    const auto under = dialogue::mutter_layout(view, size, {{200, 30}, true, 80}, 10, 20);
    EXPECT_TRUE(under.below) << "over the head there is no room, and the face stays free";
    // Above the head it would start at 30 - 40 - 20 = -30, off the screen. Below, the 80 given
    // with the head and the gap of 20 are added: 30 + 80 + 20 = 130.
    EXPECT_EQ(under.position, Vec2(150, 130));
    const auto beside = dialogue::mutter_layout(view, size, {{900, 400}}, 10, 20);
    EXPECT_TRUE(beside.pinned);
    // The head is out of view to the right, so the mutter is held at that edge, at 290, and
    // centred on its height: 400 - 20 = 380.
    EXPECT_EQ(beside.position, Vec2(290, 380));
}
