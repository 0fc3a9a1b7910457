/*
 * Puts a RoomDirector over a plain page and an input coordinator and checks when the crow may
 * speak or show its mark. The tests write pools and topics straight into the director's content,
 * hold or release the panel's token, flip the conditions the director asks for, and step frames;
 * what got through is read from the page. The ways to speak differ in patience: play_bark speaks
 * now or refuses, while remark and play_own_bark can wait for the crow.
 */
#include "features/talk_scenes/room_director.h"

#include "core/input_coordinator.h"
#include "features/dialogue/page.h"
#include "features/dialogue/profile_ops.h"
#include "features/dialogue/stage.h"
#include "features/talk_scenes/hook_mark.h"
#include "platform/canvas/stage_fixture.h"

using dialogue::HeadPoint;

class WorldDialogue : public StageTest {
protected:
    dialogue::TrialSession& session = tree.root().make<dialogue::TrialSession>("GameSession");
    InputCoordinator& input = tree.root().make<InputCoordinator>(InputCoordinator::NODE);
    Page page;
    // Members are built in the order they are declared, so the page has to stand above the
    // director that is given it.
    RoomDirector& director = tree.root().add(make_director<RoomDirector>(page));
};

TEST_F(WorldDialogue, TheCrowWaitsUntilTheRoomIsFreeAndItIsReady) {
    director.content->config.set("pools", read(R"({"arrive": "greet"})"));
    director.content->pools.set("greet",
                                read(R"({"lines": [{"id": "a", "text": {"zh": "到了。"}}]})"));
    bool ready = false, looks_closely = true;
    int lines = 0;
    director.crow_ready = [&] { return ready; };
    director.in_close_up = [&] { return looks_closely; };
    director.line_spoken.connect([&](const std::string&, bool) { ++lines; });

    const int panel = input.acquire(&tree.root(), "gameplay_panel");
    director.arrive();
    EXPECT_EQ(director.queued_moment, "arrive");
    EXPECT_FALSE(director.play_bark("greet")) << "a short line is dropped, not kept";
    frames(1);
    input.release(panel);
    frames(1);
    EXPECT_EQ(page.all, "") << "the crow still gets up";
    ready = true;
    frames(1);
    EXPECT_EQ(page.all, "") << "the player has come for something else first";
    looks_closely = false;
    // The last of three gates: the panel was let go, then the crow got ready, now the close look
    // ends, and the queued arrival is spoken.
    frames(1);
    EXPECT_EQ(page.all, "~到了。 ");
    EXPECT_EQ(lines, 1);
    EXPECT_EQ(director.queued_moment, "");
}

TEST_F(WorldDialogue, TheCrowGetsUpForAWordOfItsOwn) {
    director.content->pools.set("remark_rain",
                                read(R"({"lines": [{"id": "a", "text": {"zh": "下雨。"}}]})"));
    bool ready = false;
    director.crow_ready = [&] { return ready; };

    const int panel = input.acquire(&tree.root(), "gameplay_panel");
    EXPECT_FALSE(director.remark("rain"));
    input.release(panel);
    EXPECT_FALSE(director.play_bark("remark_rain")) << "an answer comes at once or not at all";
    EXPECT_TRUE(director.remark("rain"));
    frames(1);
    EXPECT_EQ(page.all, "");
    ready = true;
    frames(1);
    EXPECT_EQ(page.all, "~下雨。 ");

    ready = false;
    page.all.clear();
    EXPECT_TRUE(director.play_own_bark("remark_rain"));
    // A single frame of 30 seconds outlasts the waiting line, so the crow getting ready afterwards
    // brings nothing.
    tree.frame(30.0);
    ready = true;
    frames(1);
    EXPECT_EQ(page.all, "") << "half a minute later nobody knows what it is about";
}

TEST_F(WorldDialogue, ATapOnTheMarkOpensWhatTheCrowHasToTell) {
    page.anchor_provider = [] { return HeadPoint{{200, 400}, true}; };
    director.content->topics.set("tale", read(R"({"nodes": [
        {"id": "a", "type": "say", "text": {"zh": "听。"}}, {"id": "end", "type": "end"}]})"));
    director.runner->commit_ops({dialogue::change(
        "activity_raise", {{"id", "tale"}, {"topic", "tale"}, {"at", session.now}})});
    auto& mark = tree.root().add(std::make_unique<HookMark>(director));
    // Words stand on the page for one frame and are then cleared, so the mark has to wait a little
    // longer than the text itself.
    page.shown = "嗯。";
    frames(1);
    page.shown.clear();
    frames(2);
    EXPECT_FALSE(mark.shown()) << "the last words still fade in its place";
    tree.frame(0.4);
    EXPECT_TRUE(mark.shown());

    // Sixty units above the head point given at {200, 400}.
    const Vec2 on_it{200, 340};
    press(on_it);
    // Twelve units of sliding are enough to spoil the tap, even though the finger comes back
    // before it lifts.
    move(on_it + Vec2{12, 0});
    lift(on_it);
    press(on_it);
    press({50, 700}, 1);
    lift(on_it);
    frames(1);
    EXPECT_TRUE(mark.shown()) << "a slide or a second finger is no tap";
    tap(on_it);
    frames(1);
    EXPECT_EQ(page.shown, "听。");
    EXPECT_FALSE(mark.shown());
}
