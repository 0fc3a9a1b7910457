/*
 * Plays the activities panel by taps and button presses, with a stub in place of the game hub and
 * a callback for the together modes, so that whatever the panel asks for can be read back as plain
 * strings. The one test goes from a tap on an entry that is not learned yet, through a refused and
 * a granted request, to a game begun once its event is in the session.
 */
#include "features/activities/activities.h"

#include <gtest/gtest.h>

#include "core/game_session.h"
#include "features/touch/world_interactions.h"
#include "features/ui/world_ui.h"
#include "support/played_room.h"

namespace {

class ActivitiesTest : public testing::Test, protected PlayedRoom {
protected:
    ActivitiesTest() {
        tree->root().set_meta("qa_ui_scale", 1.0);
        tree->resize({640, 360}, {640, 360});  // the smallest phone, and lying
    }
};

}  // namespace

TEST_F(ActivitiesTest, TellWhatIsNotLearnedYetAndBeginWhatIs) {
    run(1);

    // Is never active and takes no touch. Its one trace is the last start, the name with the
    // dumped options put straight behind it.
    struct Games final : Node, PlayTouch {
        std::string started;
        [[nodiscard]] bool active() const override { return false; }
        bool start(std::string_view game, const Json& options) override {
            started = std::string(game) + options.dump();
            return true;
        }
        [[nodiscard]] bool finger_leads() const override { return false; }
        bool tap(Vec2) override { return false; }
        bool pointer_down(Vec2) override { return false; }
        void drag(Vec2) override {}
        void pointer_up(Vec2) override {}
        void stop() override {}
    };
    auto& games = gameplay->make<Games>("PlayHub");
    gameplay->interactions->play = &games;
    std::string asked;
    // Captured by reference, so changing it later turns the next request from refused to granted.
    bool free = false;
    gameplay->find<Activities>(Activities::NODE)->start_together = [&](std::string_view mode) {
        asked += mode;
        return free;
    };
    WorldUi& ui = *gameplay->ui;
    const auto press = [&](const char* id) {
        run(0.1);
        ui.buttons[id]->press();
        run(0.1);
    };

    ui.open_panel("activities");
    run(0.5);
    CanvasStage::of(ui)->settle();
    const Node& cell = *ui.buttons["activity_breathe"]->parent();
    tap(as<const Label>(cell.children().back().get())->screen_rect().center());  // its name
    run(0.5);
    CanvasStage::of(ui)->settle();
    const auto* line = ui.sheet().column->find<Label>("UnlockLine");
    ASSERT_TRUE(line);
    EXPECT_LT(line->screen_rect().end().y, tree->content_size().y) << "in sight";
    press("activity_breathe");
    EXPECT_FALSE(ui.sheet().column->find("UnlockLine"));

    press("together_study");
    EXPECT_EQ(ui.page, "activities") << "refused";
    free = true;
    press("together_relax");
    EXPECT_EQ(ui.page, "");
    // Refused modes are written down too: study comes from the refusal and relax from the grant.
    EXPECT_EQ(asked, "studyrelax");

    gameplay->session->commit_sections(
        {{"events", Json::object({{"breath_learned", Json::object({{"at", 1}})}})}});
    ui.open_panel("activities");
    press("activity_breathe");
    press("breath_5");
    EXPECT_EQ(games.started, R"(breathe{"mode":"calm","seconds":300})");
}
