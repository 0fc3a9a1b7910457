/*
 * Runs talks made of a few JSON nodes through a real DialogueDirector and checks what the helpers
 * beside it do meanwhile: handing over peanuts, petting, the close view of the planter, the first
 * sparkle and the hint. The lines go to a Page instead of a bubble, and a test moves on by
 * emitting continue_requested or by reporting a scene event. The helpers reach the outside through
 * callbacks, which the tests replace with local variables. The last test needs no director and
 * shows the hint alone.
 */
#include "core/input_coordinator.h"
#include "features/crow/crow_room.h"
#include "features/dialogue/dialogue_director.h"
#include "features/dialogue/page.h"
#include "features/dialogue/stage.h"
#include "features/talk_scenes/first_sparkle.h"
#include "features/talk_scenes/food_peanuts.h"
#include "features/talk_scenes/harvest_view.h"
#include "features/talk_scenes/pet_through.h"
#include "features/talk_scenes/stage_hint.h"
#include "platform/canvas/stage_fixture.h"

namespace {

// What the room does while the crow talks.
class TalkStaging : public CrowRoom {
protected:
    // The session and the input coordinator are in the room before the director joins it, and
    // auto_arrive is off by then too, so that only the topics a test starts are played.
    TalkStaging() {
        room->make<dialogue::TrialSession>("GameSession");
        input = &room->make<InputCoordinator>(InputCoordinator::NODE);
        auto made = std::make_unique<DialogueDirector>(
            [this](DialogueDirector&) -> dialogue::SpeechView& { return page; });
        made->auto_arrive = false;
        made->set_name("DialogueDirector");
        director = &room->add(std::move(made));
    }
    // Stores a topic and starts it at once. The nodes must end with a comma, because the end node
    // is put right behind them.
    void topic(const char* id, const std::string& nodes) {
        director->content->topics.set(
            id, read(R"({"nodes": [)" + nodes + R"({"id": "end", "type": "end"}]})"));
        EXPECT_TRUE(director->start_topic(id));
    }
    // Leaves out peanuts that do not exist, so the size tells how many lie there. An index matches
    // the number in the name only when all three are present, hence the size check before
    // indexing.
    [[nodiscard]] std::vector<Vec3> peanuts() const {
        std::vector<Vec3> places;
        for (const char* name : {"FoodPeanut1", "FoodPeanut2", "FoodPeanut3"}) {
            if (const auto* peanut = room->find<SpaceNode>(name))
                places.push_back(peanut->global_position());
        }
        return places;
    }

    Page page;
    InputCoordinator* input;
    DialogueDirector* director;
};

}  // namespace

TEST_F(TalkStaging, TheCrowGivesThreePeanutsOnce) {
    int given = 0;
    Vec3 from;
    director->make<FoodPeanuts>("FoodPeanuts", *director, *crow).give =
        [&](int amount, const std::string&, Vec3 at) {
            given += amount;
            from = at;
        };
    const std::string nodes = R"({"id": "a", "type": "say", "text": {"zh": "鸦没有面。"}},
        {"id": "b", "type": "say", "text": {"zh": "有这个。"}, "cue": "give:peanuts"},)";
    topic("s_hook_food", R"({"id": "a", "type": "say", "text": {"zh": "先吃小的。"}},)");
    run(0.1f);
    EXPECT_EQ(peanuts().size(), 3u);
    page.continue_requested.emit();
    // The crow is moved between the two talks, so that peanuts left at the old place would fail
    // the distance check below.
    crow->anchor->set_position({1.0f, 0.0f, 0.0f});
    topic("s_main_food", nodes);
    run(0.1f);
    const std::vector<Vec3> before = peanuts();
    ASSERT_EQ(before.size(), 3u);
    EXPECT_NEAR((before[0] - before[2]).length(), 0.072f, 0.001f);
    EXPECT_NEAR((before[1] - crow->position()).length(), 0.075f, 0.001f) << "it brought them along";

    // Moves on to the second line, whose cue hands the peanuts over.
    page.continue_requested.emit();
    run(2.0f);
    EXPECT_EQ(given, 3);
    // The direction from the middle peanut to the viewer, without height. The dot product then
    // counts only the way made towards the player: 9 cm.
    const Vec3 to_player = (crow->viewer() - before[1]).flat().normalized();
    EXPECT_NEAR(dot(peanuts()[1] - before[1], to_player), 0.09f, 0.001f);
    EXPECT_NEAR((from - peanuts()[1]).length(), 0.0f, 0.001f);

    page.continue_requested.emit();
    run(0.1f);
    EXPECT_TRUE(peanuts().empty());
    // The same topic with the same cue again: the total must stay at 3, not grow to 6.
    topic("s_main_food", nodes);
    page.continue_requested.emit();
    run(2.0f);
    EXPECT_EQ(given, 3);
}

TEST_F(TalkStaging, PettingGoesOnWhileTheCrowTalks) {
    auto& hint = director->make<StageHint>("StageHint");
    director->make<PetThrough>("PetThrough", *director, *crow, hint);
    topic("s_onb_2", R"({"id": "w", "type": "wait", "event": "petted"},
                        {"id": "a", "type": "say", "text": {"zh": "盖歪了。"}},)");
    run(0.5f);
    EXPECT_TRUE(hint.shown());
    // Setting the flag is enough to end the wait for "petted"; the test reports no event itself.
    crow->petting = true;
    run(0.5f);
    EXPECT_EQ(page.shown, "盖歪了。");
    EXPECT_FALSE(hint.shown());
    // A line is showing by now, which would close the world to input. That is put off until the
    // petting stops, so that the stroke is not cut short.
    EXPECT_TRUE(input->allows_world_input()) << "the hand is still on the crow";
    crow->petting = false;
    run(0.1f);
    EXPECT_FALSE(input->allows_world_input());
}

TEST_F(TalkStaging, ThePlanterComesCloseUntilThePeanutIsPulled) {
    auto& hint = director->make<StageHint>("StageHint");
    auto& view = director->make<HarvestView>("HarvestView", *director, hint);
    // These two stand in for the inspection view: close_up is changed by the view's own open and
    // close, and by the test when it plays the part of the player.
    bool close_up = false, seen = false;
    view.open = [&] { close_up = true; };
    view.close = [&] { close_up = false; };
    view.is_open = [&] { return close_up; };
    view.in_sight = [&] { return seen; };
    int turned = 0;
    view.face = [&] { ++turned; };
    topic("s_onb_3", R"({"id": "w", "type": "wait", "event": "plant_harvested"},
                        {"id": "a", "type": "say", "text": {"zh": "嘎。"}},)");
    run(1.0f);
    EXPECT_FALSE(close_up);
    run(1.0f);
    EXPECT_TRUE(close_up && hint.shown());
    close_up = false;  // the player went back
    // Seven seconds after the player left, the view has turned to the planter once but not opened
    // again. It does so within the next two.
    run(7.0f);
    EXPECT_TRUE(!close_up && hint.shown());
    EXPECT_EQ(turned, 1) << "once: then the player looks where they like";
    run(2.0f);
    EXPECT_TRUE(close_up) << "from here it cannot be seen";
    close_up = false;
    seen = true;
    // Well beyond the nine seconds after which it came back before, so it is the planter being in
    // sight that keeps it closed.
    run(20.0f);
    EXPECT_FALSE(close_up) << "the player may look at it from afar";

    // Opened by hand, to see that the harvest closes it with a delay: still open after 0.5
    // seconds, closed after 2.5.
    close_up = true;
    director->report_scene_event("plant_harvested");
    run(0.5f);
    EXPECT_TRUE(close_up && !hint.shown()) << "the peanuts fly out";
    run(2.0f);
    EXPECT_FALSE(close_up) << "and the crow is seen while it rejoices";
    EXPECT_TRUE(director->is_busy());
}

TEST_F(TalkStaging, TheFirstSparkleIsPointedOut) {
    auto& hint = director->make<StageHint>("StageHint");
    auto& first = director->make<FirstSparkle>("FirstSparkle", *director, hint);
    first.let_come = [] { return Vec3{1, 2, 3}; };
    Vec3 seen;
    first.look = [&](Vec3 place) { seen = place; };
    topic("spark", R"({"id": "w", "type": "wait", "event": "sparkle_collected",
                       "cue": "sparkle_now"},)");
    run(2.0f);
    EXPECT_EQ(seen, Vec3(1, 2, 3));
    EXPECT_TRUE(hint.shown());
    director->report_scene_event("sparkle_collected");
    run(0.1f);
    // Both must be over: the hint is gone, and place() no longer gives a finite point.
    EXPECT_FALSE(hint.shown() || first.place().finite());
}

TEST_F(StageTest, AHintLiesBesideTheCrowWhereverThatGoes) {
    tree.resize({360, 640}, {360, 640});
    auto& hint = tree.root().add(std::make_unique<StageHint>());
    Rect crow;
    // Asked anew while the hint is up, so it follows the crow although show is called only once.
    hint.crow = [&] { return crow; };
    hint.show("来回摸摸小煤");
    for (const float height : {200.0f, 460.0f, 80.0f}) {
        crow = Rect::around({180, height}, {70, 110});
        frames(2);
        const Rect pill = hint.find<Control>("Pill")->screen_rect();
        EXPECT_FALSE(pill.overlaps(crow)) << height;
        EXPECT_TRUE(Rect({}, {360, 640}).contains(pill.end())) << height;
    }
}
