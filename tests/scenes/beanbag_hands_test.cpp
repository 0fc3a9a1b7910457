/*
 * Presses, swipes and squeezes a beanbag with simulated fingers and compares the strengths that it
 * reports for its sounds. A listener in the group of those sounds keeps the latest values and
 * counts the releases. The fixture first opens the close-up of the beanbag and works out where its
 * seat is on the screen; the tests aim all their touches from there, except one that is meant to
 * miss.
 */
#include "features/room_set/soft_beanbag.h"
#include "living_room.h"
#include "platform/device/device.h"
#include "room/inspection.h"

namespace {

class Ear final : public Node, public BeanbagSounds {
public:
    using Node::Node;
    void on_press(float strength) override { pressed = strength; }
    void on_squeeze(float amount, float) override { squeezed = amount; }
    void on_release(float) override { ++releases; }
    void on_rustle(float) override {}
    void on_push(float strength) override { pushed = strength; }

    float pressed = 0.0f, squeezed = 0.0f, pushed = 0.0f;
    int releases = 0;
};

class KneadedBeanbag : public LivingRoom {
protected:
    KneadedBeanbag() {
        ear.join_group("beanbag_audio");
        gameplay->inspection->activate("beanbag_01");
        // The view needs time to arrive. A point taken from the screen before that would no longer
        // lie on the seat afterwards.
        run(2.0);
        const auto* bag = tree->first<SoftBeanbag>(SoftBeanbag::GROUP);
        middle = on_screen(bag->seat_point());
    }
    void drag(int finger, Vec2 to) {
        InputEvent event{.kind = InputEvent::Kind::drag, .position = to, .index = finger};
        tree->dispatch(event);
        run(0.05);
    }

    Ear& ear = tree->root().make<Ear>("Ear");
    Vec2 middle;
};

}  // namespace

TEST_F(KneadedBeanbag, GivesWayUnderAFingerTheLongerTheMore) {
    touch({5.0f, 5.0f}, true);
    EXPECT_EQ(ear.pressed, 0.0f) << "beside it";
    touch({5.0f, 5.0f}, false);
    touch(middle, true);
    EXPECT_NEAR(ear.pressed, 0.35f, 0.05f);
    run(1.2);
    EXPECT_FLOAT_EQ(ear.squeezed, 1.0f);
    // The finger is still down here, so the release has to come from leaving the close-up and not
    // from lifting it.
    gameplay->inspection->return_to_room();
    run(0.1);
    EXPECT_EQ(ear.releases, 1) << "the player has left it";
}

TEST_F(KneadedBeanbag, SwaysAfterASwipeAndIsSqueezedByTwoFingers) {
    for (const float density : {1.0f, 3.0f}) {
        device().set_screen({.window = tree->content_size(), .scale = density});
        // The way in pixels grows with the density, 65 at 1.0 and 195 at 3.0, which is the same
        // way on the glass. So the push has to be equally strong.
        const Vec2 way{density * 65.0f, 0.0f};
        touch(middle, true);
        drag(0, middle + way);
        touch(middle + way, false);
        EXPECT_NEAR(ear.pushed, 0.25f, 0.001f) << "as far on the glass";
    }
    // The distances below are meant for the default screen.
    device().set_screen({});

    touch(middle, true);
    touch(middle + Vec2{100.0f, 0.0f}, true, 1);
    // The fingers come from 100 to 75 apart, and these 25 make half a squeeze.
    drag(1, middle + Vec2{75.0f, 0.0f});
    EXPECT_NEAR(ear.squeezed, 0.5f, 0.001f);
    touch(middle, false, 1);
    // Counted after the second finger has gone: lifting the one that is left must not add a
    // release.
    const int releases = ear.releases;
    touch(middle, false);
    EXPECT_EQ(ear.releases, releases);
}
