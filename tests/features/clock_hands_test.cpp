/*
 * Turns the hour hand of the wall clock by its pointer calls and checks that the time of the room
 * moves when the finger lifts, and not for a gesture that was taken away. A second fixture opens
 * the room again after its clock was moved, and looks at the weather and at a sound the player had
 * set. Points on the face are worked out from an hour and a distance, and go to begin_pointer(),
 * drag_pointer() and end_pointer() in that order.
 */
#include "features/clocks/clock_hands.h"

#include <gtest/gtest.h>

#include "features/audio/ambience_audio.h"
#include "platform/base/numbers.h"
#include "platform/space/space_world.h"
#include "room/inspection.h"
#include "sky/room_environment.h"
#include "sky/sky_clock.h"
#include "support/played_room.h"

namespace {

class RoomClock : public testing::Test, protected PlayedRoom {
protected:
    RoomClock()
        : PlayedRoom({.switches = {"--qa"},
                      .screen = {1200.0f, 900.0f},
                      .start_unix = 1'780'272'000}) {  // eight in the morning
        tree->root().set_meta("qa_ui_scale", 1.0);
        run(1);
        gameplay->inspection->activate("shop_wall_clock_01");
        run(2);
    }
    // A point of the face on the screen: an hour, and how far from the middle.
    [[nodiscard]] Vec2 at(float hour, float metres) const {
        const float angle = TAU * hour / 12;
        return on_screen(face->to_global({std::sin(angle) * metres, std::cos(angle) * metres, 0}));
    }
    [[nodiscard]] int offset() const {
        return gameplay->room_environment->context().room_time_offset_minutes;
    }

    // These searches run after the PlayedRoom base is built and before the constructor body, so
    // the room is already there.
    ClockHands* hands = gameplay->first_below<ClockHands>();
    SpaceNode* face = gameplay->world->find_below<SpaceNode>("DialCenter");
};

}  // namespace

TEST_F(RoomClock, TurnsTheDayWithItsHourHand) {
    hands->begin_pointer(at(2, 0.06f));
    EXPECT_FALSE(hands->has_pointer()) << "not on the hand";
    hands->begin_pointer(at(8, 0.06f));
    ASSERT_TRUE(hands->has_pointer());
    // Seven points, half an hour apart. From eight to eleven makes the 180 minutes expected below.
    for (float hour = 8; hour <= 11; hour += 0.5f)
        hands->drag_pointer(at(hour, 0.07f));
    EXPECT_EQ(offset(), 0) << "not before the finger lifts";
    EXPECT_TRUE(hands->end_pointer(false));
    EXPECT_EQ(offset(), 180);
    run(0.1);
    EXPECT_TRUE(hands->reset_button().visible());
    tree->resize({1200.0f, 500.0f}, {1200.0f, 500.0f});
    EXPECT_LT(hands->reset_button().screen_rect().end().y, 500.0f) << "the phone was turned";
    tree->resize({1200.0f, 900.0f}, {1200.0f, 900.0f});
    run(2);

    hands->begin_pointer(at(11, 0.06f));
    ASSERT_TRUE(hands->has_pointer());
    hands->drag_pointer(at(9, 0.07f));
    hands->end_pointer(true);
    EXPECT_EQ(gameplay->world->find<SkyClock>("SkyClock")->room_time_offset_minutes, 180)
        << "a gesture that was taken away changes nothing";
    const SpaceNode& hour = *gameplay->world->find_below<SpaceNode>("HourHand");
    // The hand turns clockwise by a negative angle. At nine that is minus three quarters of a
    // turn, which wraps to plus one quarter, and 12 - 3 gives 9. At two it gives 14, hence the
    // fmod below.
    const auto shown = [&] { return 12 - 12 * wrap_angle(hour.rotation().z) / TAU; };
    run(0.05);
    EXPECT_NEAR(std::fmod(shown(), 12), 9, 0.3) << "its hand turns back, and does not leap";
    run(1);
    EXPECT_NEAR(std::fmod(shown(), 12), 11, 0.1);
    hands->reset_time();
    EXPECT_EQ(offset(), 0);
}

class ReopenedRoom : public testing::Test, protected PlayedRoom {
protected:
    // Looked up anew at each call, because open_again() replaces the room and a reference kept
    // from before would dangle.
    [[nodiscard]] SkyClock& sky() const { return *room->find<SkyClock>("SkyClock"); }
    [[nodiscard]] AmbienceAudio& ambience() const {
        return *gameplay->find<AmbienceAudio>("AmbienceAudio");
    }
};

TEST_F(ReopenedRoom, HasTheWeatherOfItsMovedClockAtOnceAndTheSoundsThatWereSetInIt) {
    const Weather before = sky().current_weather();
    // Moves the clock an hour at a time, up to a whole day, until the weather is another one. The
    // assertion below ends the test if it never changes.
    for (int minutes = 60; minutes <= 1440 && sky().current_weather() == before; minutes += 60)
        gameplay->room_environment->set_room_time_offset_minutes(minutes);
    const Weather moved = sky().current_weather();
    ASSERT_NE(moved, before);
    sky().tick(true);
    ambience().set_mix("wind", 0.8f);

    open_again();
    EXPECT_EQ(sky().state().weather, moved);
    EXPECT_EQ(sky().state().weather_from, moved) << "it does not come up only now";
    run(2);
    EXPECT_EQ(ambience().mix_state("wind"), AmbienceAudio::MixState::HELD);
}
