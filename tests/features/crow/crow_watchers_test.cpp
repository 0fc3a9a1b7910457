/*
 * Puts a soft seat and a forming stone into the crow's room and checks how the crow answers them.
 * Both are test doubles that implement the room's own interfaces. The tests let time pass with
 * run, then read what the bag was told or which clip the crow plays.
 */
#include "features/crow/crow_room.h"
#include "features/crow/crow_stone_watch.h"
#include "features/crow_anim/crow_seat_press.h"
#include "features/room_set/beanbag.h"

namespace {

class SoftBag final : public SpaceNode, public Beanbag {
public:
    void play(const std::string&) override {}
    [[nodiscard]] bool soft() const override { return true; }
    [[nodiscard]] Vec3 seat_point() const override { return global_position(); }
    // The last point given stays until rest_release sets it back to none, so pressed_at.finite()
    // tells whether weight lies on the bag.
    void rest_at(Vec3 point, float) override { pressed_at = point; }
    void rest_release() override { pressed_at = Vec3::none(); }
    Vec3 pressed_at = Vec3::none();
};

class FormingStone final : public SpaceNode, public StoneRitualView {
public:
    [[nodiscard]] float clock() const override { return t; }
    [[nodiscard]] bool arrived() const override { return over; }
    [[nodiscard]] std::optional<Vec3> stone() const override { return Vec3{0.0f, 0.6f, 0.0f}; }
    [[nodiscard]] std::vector<Vec3> flying_motes() const override {
        // The mean of these two is (0.5, 0.5, 0), which the watch test expects at second 1.
        return {{1.0f, 0.0f, 0.0f}, {0.0f, 1.0f, 0.0f}};
    }
    [[nodiscard]] Vec3 center() const override { return {}; }
    void process(double dt) override {
        if (t >= 0.0f)
            t += static_cast<float>(dt);
    }
    float t = 0.0f;
    bool over = false;
};

}  // namespace

TEST_F(CrowRoom, ASoftSeatGivesWayWhileTheCrowSitsOnIt) {
    auto& bag = room->make<SoftBag>("Beanbag");
    bag.join_group("mossglade_beanbag");
    bag.set_position({0.0f, 0.05f, 0.0f});
    auto& far_bag = room->make<SoftBag>("Elsewhere");
    // Same group, but two metres away: belonging to the group must not be enough to be pressed.
    far_bag.join_group("mossglade_beanbag");
    far_bag.set_position({2.0f, 0.05f, 0.0f});
    run(0.2f);
    EXPECT_FALSE(bag.pressed_at.finite()) << "it only stands there";
    crow->animator->play("cushion_sleep");
    run(0.5f);
    EXPECT_LT((bag.pressed_at - bag.global_position()).length(), 0.22f);
    EXPECT_FALSE(far_bag.pressed_at.finite());
    crow->animator->play("idle_still");
    run(0.1f);
    EXPECT_FALSE(bag.pressed_at.finite());
}

TEST_F(CrowRoom, WatchesAStoneFormWhenItIsFree) {
    auto& watch = *crow->animator->find<CrowStoneWatch>("CrowStoneWatch");
    FormingStone* stone = &room->make<FormingStone>("Ritual");
    run(0.3f);
    EXPECT_EQ(watch.watch_point(1.0f), (Vec3{0.5f, 0.5f, 0.0f})) << "the motes";
    EXPECT_EQ(watch.watch_point(2.0f), (Vec3{0.0f, 0.6f, 0.0f})) << "then the stone";
    run(0.4f);
    EXPECT_EQ(crow->animator->current(), "stone_gaze");
    EXPECT_TRUE(watch.behavior_holds());
    // From about 0.7 to 2.7 in one step, so the watch sees the clock leap.
    stone->t += 2.0f;  // the player skips it
    run(0.1f);
    EXPECT_FALSE(watch.behavior_holds());
    EXPECT_EQ(crow->animator->current(), "idle_still");
    stone->free_later();

    crow->claim("tea", 30, CrowClaims::Kind::STAGED);
    stone = &room->make<FormingStone>("Ritual");
    // Longer than the 0.7 s within which the free crow was already gazing.
    run(1.2f);
    EXPECT_NE(crow->animator->current(), "stone_gaze") << "busy, it only looks up";
    stone->free_later();
    run(0.1f);
}
