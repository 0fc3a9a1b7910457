/*
 * Checks what may hang on the rod and on the walls beside the window: who owns it, what blocks its
 * place, how it swings and how it follows a finger. Hangings decides and counts, HangingDecor
 * shows what is in each slot, so a test can ask the one and look at the other. Frames last 0.05 s,
 * and a change of visibility or a drag is followed by a run before its result is read.
 */
#include "features/at_window/hangings.h"

#include <gtest/gtest.h>

#include "core/game_session.h"
#include "features/edit_mode/edit_mode.h"
#include "features/shop/shop_service.h"
#include "features/window/curtain.h"
#include "features/window/curtain_wind.h"
#include "features/window/hanging_decor.h"
#include "platform/base/numbers.h"
#include "platform/device/clock.h"
#include "platform/sound/sound_system.h"
#include "room/placement.h"
#include "sky/outside_vista.h"
#include "support/played_room.h"

namespace {

class HangingsTest : public testing::Test, protected PlayedRoom {
protected:
    HangingsTest() : PlayedRoom({.tool_run = true, .screen = {1600.0f, 900.0f}, .frame_s = 0.05}) {
        run(0.5);
    }

    [[nodiscard]] Hangings& hangings() const { return *gameplay->find<Hangings>("Hangings"); }
    [[nodiscard]] HangingDecor& decor() const { return *room->find<HangingDecor>("HangingDecor"); }
    // Sets the whole balance and does not add to it, so the purchase starts with exactly this many
    // peanuts.
    std::string_view buy_with(int peanuts, const char* item) {
        Json wallet = gameplay->session->section("wallet");
        wallet.set("peanuts", peanuts);
        EXPECT_TRUE(gameplay->session->commit_sections({{"wallet", wallet}}));
        return hangings().buy(item).code;
    }
};

}  // namespace

TEST_F(HangingsTest, AreCountedBoughtHungAndKept) {
    EXPECT_EQ(decor().hung("rod_center"), "hang_star_pendant") << "the first room is not bare";
    EXPECT_EQ(hangings().owned("hang_star_garland"), 4);
    EXPECT_FALSE(hangings().hang("wall_l", "hang_star_garland")) << "a strand needs the rod";
    EXPECT_FALSE(hangings().hang("wall_l", "hang_wind_chime")) << "not owned";

    // 39 is too little and 100 is enough, and the refusal must leave the 39 in the wallet.
    EXPECT_EQ(buy_with(39, "hang_wind_chime"), "not_enough_peanuts");
    EXPECT_EQ(gameplay->session->view("wallet")["peanuts"], 39);
    EXPECT_EQ(buy_with(100, "hang_star_garland"), "already_owned");
    EXPECT_EQ(buy_with(100, "hang_wind_chime"), "item_purchased");
    EXPECT_TRUE(hangings().hang("wall_l", "hang_wind_chime"));
    // An empty item name takes down whatever hangs in the slot.
    EXPECT_TRUE(hangings().hang("rod_center", ""));

    open_again();
    run(0.5);
    EXPECT_EQ(decor().hung("wall_l"), "hang_wind_chime");
    EXPECT_EQ(decor().hung("rod_center"), "");
    EXPECT_EQ(hangings().spare("hang_star_pendant"), 1) << "taken down, it stays the player's";
}

TEST_F(HangingsTest, HangInNoClockAndNoClockInThem) {
    constexpr const char* CLOCK = "cuckoo_clock_01";
    own(CLOCK);
    run(0.5);
    EXPECT_EQ(buy_with(100, "hang_wind_chime"), "item_purchased");
    Placement& placement = *gameplay->placement;
    const auto beside_window = [&] {
        return placement.evaluate(
            {.id = CLOCK, .surface_id = "wall_back_left", .uv = {0.0f, -0.1f}});
    };
    // Hidden so that it cannot be what blocks the clock. Should something else do so, the
    // assertion prints its id.
    gameplay->world->find("tear_calendar_01")->set_visible(false);
    const PlacementEvaluation there = beside_window();
    ASSERT_TRUE(there.valid()) << there.blocker_id;
    placement.apply_placement(CLOCK, there);
    run(0.1);
    EXPECT_FALSE(hangings().hang("wall_l", "hang_wind_chime"));
    EXPECT_TRUE(hangings().hang("wall_r", "hang_wind_chime"));
    EXPECT_TRUE(hangings().hang("wall_r", ""));

    // With the clock hidden its place is free, and the rule is tried the other way round: before,
    // the clock kept the chime off the wall, now the chime keeps the clock away.
    gameplay->world->find(CLOCK)->set_visible(false);
    run(0.1);
    EXPECT_TRUE(hangings().hang("wall_l", "hang_wind_chime"));
    EXPECT_EQ(beside_window().blocker_id, "hanging_wall_l");
    EXPECT_TRUE(hangings().hang("wall_l", ""));
    EXPECT_TRUE(beside_window().valid());
}

// Programs count the seconds of an hour; what hangs here must not begin anew with them.
TEST_F(HangingsTest, SwingOnHoweverLongTheAppIsOpen) {
    constexpr double HOUR_S = 3600.0;
    room->find<OutsideVista>("OutsideVista")->set_weather("Sunny", true);
    run(5.0);
    const auto& star = *decor().find<SpaceNode>("rod_center");
    // Brings the clock to 2 s before the full hour wherever it stands: at 10 s, 3600 - 2 - 10 =
    // 3588 s are added. After the half second below, the loop of 100 steps crosses the hour about
    // 1.5 s after it begins.
    Clock::advance(HOUR_S - 2.0 - static_cast<double>(Clock::ticks_us()) * 1e-6);
    run(0.5);
    float least = star.rotation().z, most = least, farthest = 0.0f;
    for (int i = 0; i < 100; ++i) {
        const float before = star.rotation().z;
        run(0.05);
        farthest = std::max(farthest, std::abs(star.rotation().z - before));
        least = std::min(least, star.rotation().z), most = std::max(most, star.rotation().z);
    }
    EXPECT_GT(most - least, 0.01f) << "the window is open";
    // A swing that began anew would show as one big jump. The largest step may be a fifth of the
    // whole swing, so with a swing of 0.05 no step may reach 0.01.
    EXPECT_LT(farthest, 0.2f * (most - least));
}

TEST_F(HangingsTest, SwingToTheWindowBehindDrawnCloth) {
    room->find<OutsideVista>("OutsideVista")->set_weather("Sunny", true);
    Curtain& cloth = *room->find<CurtainWind>("CurtainWind")->curtain(true);
    const auto& garland = *decor().find<SpaceNode>("rod_l2");
    for (const bool drawn : {false, true}) {
        cloth.set_amount(drawn ? 1.0f : 0.0f);
        // Keeps the lowest tilt of 200 steps, 10 s in all. With the cloth open it must fall below
        // zero at some time, with the cloth drawn it must not.
        float toward_window = 1.0f;
        for (int i = 0; i < 200; ++i) {
            run(0.05);
            toward_window = std::min(toward_window, garland.rotation().x);
        }
        EXPECT_EQ(toward_window >= 0.0f, drawn);
    }
}

TEST_F(HangingsTest, AChimeRingsOnlyForWhoWantsToHearIt) {
    const SoundSystem sounds({.pace = SoundOptions::Pace::FRAMES});
    decor().hang("wall_l", "hang_wind_chime");
    // The ring is looked for with no frame in between, so the pluck itself has to heed the
    // preference.
    const auto rings = [this] {
        decor().pluck("wall_l");
        return decor().find_below("ChimeRing") != nullptr;
    };
    ASSERT_TRUE(gameplay->set_preference("sound_enabled", false));
    EXPECT_FALSE(rings());
    run(1.5);
    ASSERT_TRUE(gameplay->set_preference("sound_enabled", true));
    EXPECT_TRUE(rings());
}

TEST_F(HangingsTest, FollowAFingerWhileTheRoomIsArranged) {
    const auto at = [this](std::string_view slot) {
        return on_screen(HangingDecor::slot(slot)->at + Vec3{0.0f, -0.1f, 0.0f});
    };
    // One finger from touch to lift, stopping at 20, 60 and 100 percent of the way, with a frame
    // before each move and before the lift.
    const auto drag = [&](std::string_view from, Vec2 to) {
        touch(at(from), true);
        for (const float way : {0.2f, 0.6f, 1.0f}) {
            run(0.05);
            InputEvent moved{.kind = InputEvent::Kind::drag,
                             .position = lerp(at(from), to, way),
                             .pressed = true};
            tree->dispatch(moved);
        }
        run(0.05);
        touch(to, false);
        run(0.1);
    };
    gameplay->edit_mode->begin();
    run(0.5);
    drag("rod_center", at("wall_l"));
    EXPECT_EQ(decor().hung("wall_l"), "hang_star_pendant");
    // The finger lifts 500 above the slot on the screen, where nothing can take the star. It is
    // still on its way back when the drag returns, and the half second below must move it by more
    // than 0.1.
    drag("wall_l", at("wall_r") - Vec2{0, 500});
    EXPECT_EQ(decor().hung("wall_l"), "hang_star_pendant") << "nothing hangs in the air";
    const auto& star = *decor().find<SpaceNode>("wall_l");
    const Vec3 on_its_way = star.position();
    run(0.5);
    EXPECT_GT(distance(star.position(), on_its_way), 0.1f) << "it swings back, and does not leap";

    // Two taps do the same as a drag: the first picks the star up and offers the other slots, the
    // second puts it into one of them.
    tap(at("wall_l"));
    run(0.2);
    EXPECT_EQ(hangings().moving(), "wall_l");
    EXPECT_EQ(hangings().move_targets("wall_l"),
              (std::vector<std::string>{"rod_center", "wall_r"}));
    tap(at("wall_r"));
    run(0.2);
    EXPECT_EQ(decor().hung("wall_r"), "hang_star_pendant");
    // Picks the star up once more, so that leaving has to drop a move under way as well as undo
    // the finished ones.
    tap(at("wall_r"));
    run(0.2);
    ASSERT_TRUE(gameplay->edit_mode->end(false)) << "none of it counts";
    EXPECT_TRUE(hangings().moving().empty());
    EXPECT_EQ(decor().hung("rod_center"), "hang_star_pendant");
    open_again();
    run(0.5);
    EXPECT_EQ(decor().hung("rod_center"), "hang_star_pendant");
}
