#include "features/gameplay/world_dialogue_adapter.h"

#include "core/input_coordinator.h"
#include "features/dialogue/page.h"
#include "features/dialogue/stage.h"
#include "platform/tree/scene_tree.h"

TEST(WorldDialogue, TheCrowWaitsUntilTheRoomIsFreeAndItIsReady) {
    SceneTree tree;
    tree.root().make<dialogue::TrialSession>("GameSession");
    auto& input = tree.root().make<InputCoordinator>("InputCoordinator");
    Page page;
    auto made = std::make_unique<WorldDialogueAdapter>(
        [&](DialogueDirector&) -> dialogue::SpeechView& { return page; });
    made->auto_arrive = false;
    made->content_root = "no such folder";
    auto& director = tree.root().add(std::move(made));
    director.content->config.set("pools", read(R"({"arrive": "greet"})"));
    director.content->pools.set("greet",
                                read(R"({"lines": [{"id": "a", "text": {"zh": "到了。"}}]})"));
    bool ready = false;
    int pulses = 0;
    director.crow_ready = [&] { return ready; };
    director.talk_pulse = [&] { ++pulses; };

    const int panel = input.acquire(&tree.root(), "gameplay_panel");
    director.arrive();
    EXPECT_EQ(director.queued_moment, "arrive");
    EXPECT_FALSE(director.play_bark("greet")) << "a short line is dropped, not kept";
    tree.frame(0.1);
    input.release(panel);
    tree.frame(0.1);
    EXPECT_EQ(page.all, "") << "the crow still gets up";
    ready = true;
    tree.frame(0.1);
    EXPECT_EQ(page.all, "~到了。 ");
    EXPECT_EQ(pulses, 1);
    EXPECT_EQ(director.queued_moment, "");
}
