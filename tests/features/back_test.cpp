#include <gtest/gtest.h>

#include "core/game_session.h"
#include "core/input_coordinator.h"
#include "features/edit_mode/edit_mode.h"
#include "features/garden/garden_service.h"
#include "features/garden/watering_mode.h"
#include "features/touch/world_interactions.h"
#include "features/ui/world_ui.h"
#include "room/camera_rig.h"
#include "room/inspection.h"
#include "room/placement.h"
#include "support/played_room.h"

namespace {

class BackKey : public testing::Test, protected PlayedRoom {
protected:
    BackKey() : PlayedRoom({.tool_run = true, .frame_s = 1.0 / 30}) {
        run(0.5);
        gameplay->garden->sync_growth();
        Json profile = gameplay->session->snapshot();
        profile.edit("wallet").set("golden_drops", 2);
        profile.edit("events").set("met", Json::object({{"at", 1}}));
        gameplay->session->commit_snapshot(profile);
        run(0.5);
    }
    void go_back() {
        for (const bool pressed : {true, false}) {
            InputEvent event{.kind = InputEvent::Kind::key};
            event.key = Key::back;
            event.pressed = pressed;
            tree->dispatch(event);
        }
    }
    [[nodiscard]] bool in_free_room() const {
        return room->find<InputCoordinator>("InputCoordinator")->allows_world_input() &&
               gameplay->inspection->rig().mode == CameraRig::Mode::ROOM &&
               gameplay->ui->page.empty() && !gameplay->edit_mode->on() &&
               !gameplay->placement->active && !gameplay->interactions->play->active();
    }
};

}  // namespace

TEST_F(BackKey, LeadsOutOfEverything) {
    ASSERT_TRUE(in_free_room());
    const struct {
        const char* name;
        std::function<void()> begin;
    } cases[]{
        {"page", [&] { gameplay->ui->open_panel("shop"); }},
        {"close-up", [&] { gameplay->inspection->activate("lamp"); }},
        {"window", [&] { gameplay->inspection->enter_window_focus(); }},
        {"arranging", [&] { gameplay->edit_mode->begin(); }},
        {"moving a thing",
         [&] {
             gameplay->edit_mode->begin();
             gameplay->placement->begin("cup");
         }},
        {"watering", [&] { gameplay->first_below<WateringMode>()->begin(); }},
        {"game", [&] { gameplay->interactions->play->start("light", {}); }},
    };
    for (const auto& c : cases) {
        c.begin();
        run(1.0);
        EXPECT_FALSE(in_free_room()) << c.name << " did not begin";
        for (int presses = 0; presses < 3 && !in_free_room(); ++presses) {
            go_back();
            run(1.5);
        }
        EXPECT_TRUE(in_free_room()) << c.name;
    }
}
