#include <gtest/gtest.h>

#include "features/crow/crow_behavior.h"
#include "features/crow_anim/crow_animator.h"
#include "lookdev/crow_flicker_probe.h"
#include "lookdev/crow_move_panel.h"
#include "lookdev/layout_preview_dev.h"
#include "lookdev/shoot_dev.h"
#include "support/played_room.h"
#include "ui/dev_tools.h"

namespace {

struct DevPages : testing::Test, protected PlayedRoom {
    template <typename T>
    T& page() {
        return *gameplay->first_below<T>();
    }
};

TEST_F(DevPages, FilmTheCrowAtTheWindowUntilItIsTapped) {
    auto& shoot = page<ShootDev>();
    ASSERT_TRUE(shoot.start_shooting());
    ASSERT_TRUE(until([&] { return shoot.holding(); }, 40));
    EXPECT_GT(distance(gameplay->behavior->position(), Vec3{0, 0.7f, 0.27f}), 0.5f);
    run(20);
    EXPECT_TRUE(shoot.holding());
    tap("crow");
    EXPECT_EQ(shoot.phase(), ShootDev::Phase::OFF);
    EXPECT_FALSE(gameplay->behavior->holds(ShootDev::OWNER));
}

TEST_F(DevPages, PlayAnyClip) {
    auto& panel = page<CrowMovePanel>();
    EXPECT_EQ(CrowMovePanel::group_of("tea_sip_in"), "花花茶");
    EXPECT_EQ(CrowMovePanel::group_of("zzz"), "其他");
    until([&] { return !gameplay->behavior->is_moving(); });
    EXPECT_TRUE(panel.play("preen"));
    EXPECT_EQ(gameplay->animator->current(), "preen");
    EXPECT_FALSE(panel.play("no_such_clip"));
    for (const char* title : {"动作", "乌鸦闪", "拍摄"})
        DevTools::open_panel(title);  // each can be built
    run(1);
    EXPECT_NE(page<LayoutPreviewDev>().camera_text().find("CAM pos"), std::string::npos);
}

TEST(CrowFlicker, CountsWhatIsAwayForOneFrame) {
    std::deque<Vec3> steady(30), flickers;
    for (int i = 0; i < 30; ++i)
        flickers.push_back({i % 2 ? 0.01f : 0.0f, 0, 0});
    EXPECT_EQ(CrowFlickerProbe::jumps(steady, 0.0005f, 0.004f), 0);
    EXPECT_EQ(CrowFlickerProbe::jumps(flickers, 0.0005f, 0.004f), 28);
}

}  // namespace
