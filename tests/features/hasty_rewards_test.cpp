// A player who touches everything at once while the room rewards them.

#include <gtest/gtest.h>

#include "core/input_coordinator.h"
#include "platform/base/random.h"
#include "room/camera_rig.h"
#include "support/played_garden.h"

namespace {

// The parameter is the seed of the random acts, so a failing run is known by its number.
class HastyHands : public testing::TestWithParam<int>, protected PlayedGarden {
protected:
    void key(Key pressed) {
        InputEvent event{.kind = InputEvent::Kind::key};
        event.key = pressed;
        event.pressed = true;
        tree->dispatch(event);
    }
    // Swaps width and height, as turning a phone on its side does.
    void turn() {
        const Vec2 size = tree->content_size();
        tree->resize({size.y, size.x}, {size.y, size.x});
    }
    // Six points in ten fall near the plant, within 200 to the side and 100 up or down; the others
    // fall anywhere on the screen, measured as it stands after the last turn.
    [[nodiscard]] Vec2 anywhere(Random& random) const {
        const Vec2 size = tree->content_size();
        const Vec2 plant = on_screen(gameplay->planter->global_position() + UP * 0.1f);
        return random.chance(0.6f) ? plant + Vec2{random.range(-200, 200), random.range(-100, 100)}
                                   : Vec2{random.range(0, size.x), random.range(0, size.y)};
    }
};

}  // namespace

TEST_P(HastyHands, LeaveTheRoomUsableAndTheWalletRight) {
    Random random(static_cast<std::uint64_t>(GetParam()));
    begin_day();
    std::int64_t harvests = 0, waterings = 0;
    // Counts what the garden reports as done and not what was asked for, since an act may be
    // refused. A comparison adds 1 or 0.
    gameplay->garden->action_completed.connect(gameplay, [&](const GardenResult& done) {
        harvests += done.code == "peanuts_harvested";
        waterings += done.code == "plant_watered";
    });
    // Tapping stands here twice and so takes two of the twelve places.
    const std::vector<std::function<void()>> acts{
        [&] { tap(anywhere(random)); },
        [&] { tap(anywhere(random)); },
        [&] { touch(anywhere(random), true, random.whole(0, 1)); },
        [&] { touch(anywhere(random), false, random.whole(0, 1)); },
        [&] { gameplay->stone_counter->widget->form_requested.emit(); },
        [&] { gameplay->inspection->activate("peanut", true); },
        [&] { gameplay->plant_care->run("peanut"); },
        [&] { wipe(random.unit()); },
        [&] { gameplay->garden->ripen_for_first_harvest(); },
        [&] { key(Key::back); },
        [&] { turn(); },
        [&] { tree->notify(random.chance(0.5f) ? Notice::paused : Notice::resumed); },
    };
    // Acts follow one another by 0.4 s at most, so the next can begin while the last is still
    // running.
    for (int i = 0; i < 200; ++i) {
        random.pick(acts)();
        run(random.range(0.0f, 0.4f));
    }
    // Lifts both fingers and resumes the app, since the acts may have ended with a finger down or
    // in a pause.
    touch({}, false, 0);
    touch({}, false, 1);
    tree->notify(Notice::resumed);
    run(3.0);  // what the last touches began
    const auto* input = room->find<InputCoordinator>(InputCoordinator::NODE);
    // Goes back, five times at most, until the world takes touches again.
    for (int i = 0; i < 5 && !input->allows_world_input(); ++i) {
        key(Key::back);
        run(2.0);
    }
    run(8.0);
    EXPECT_TRUE(input->allows_world_input());
    EXPECT_FALSE(watering->active());
    EXPECT_FALSE(gameplay->inspection->rig().hold_pose);
    EXPECT_EQ(gameplay->world->find("StoneRitual"), nullptr);
    const Purse purse = Purse::of(gameplay->session->snapshot());
    // A watering costs one drop, and a harvest pays from 20 to 50 peanuts: after two harvests the
    // purse must hold 45 to 105.
    EXPECT_EQ(purse.drops, 2 - waterings);
    EXPECT_GE(purse.peanuts, 5 + 20 * harvests);
    EXPECT_LE(purse.peanuts, 5 + 50 * harvests);
}
// Range leaves out its end, so the seeds are 1, 2 and 3.
INSTANTIATE_TEST_SUITE_P(Seeds, HastyHands, testing::Range(1, 4));
