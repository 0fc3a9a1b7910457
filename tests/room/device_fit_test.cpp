/*
 * Replaces what the program knows of its device and checks what it makes of that: whether it is a
 * phone, which way it may be held, and how finely it draws. The device is shared by the whole
 * process, so every test calls be() first, before it makes the nodes that depend on it.
 */
#include <gtest/gtest.h>

#include "core/device_settings.h"
#include "core/game_session.h"
#include "platform/device/arguments.h"
#include "platform/device/device.h"
#include "platform/device/folders.h"
#include "platform/device/system_info.h"
#include "platform/space/space_world.h"
#include "platform/tree/scene_tree.h"
#include "room/display_context.h"
#include "room/quality_profile.h"

namespace {

using Kind = SystemInfo::Kind;
using Policy = DisplayContext::Policy;

class OnDevice : public testing::Test {
protected:
    // The usual values give 2632 pixels across the diagonal at 420 dpi, about 6.3 inches.
    void be(Kind kind, const char* model = "", Vec2 pixels = {1080, 2400}, float dpi = 420) {
        set_system_info({.kind = kind, .model = model});
        Screen screen;
        screen.window = pixels;
        screen.dpi = dpi;
        device().set_screen(screen);
    }
};

}  // namespace

TEST_F(OnDevice, KnowsAPhoneByItsSizeOrItsName) {
    be(Kind::ANDROID);
    EXPECT_TRUE(DisplayContext::phone_device());
    be(Kind::ANDROID, "", {1600, 2560}, 300);  // ten inches
    EXPECT_FALSE(DisplayContext::phone_device());
    // 933 pixels at 100 dpi come to 9.3 inches, so the measure alone speaks against a phone.
    be(Kind::ANDROID, "", {480, 800}, 100);  // does not know its own size
    EXPECT_FALSE(DisplayContext::phone_device());
    // Both of these have the same screen, the usual one of be(), so only the model name can tell
    // them apart.
    be(Kind::IOS, "iPhone17,1");
    EXPECT_TRUE(DisplayContext::phone_device());
    be(Kind::IOS, "iPad8,1");
    EXPECT_FALSE(DisplayContext::phone_device());
}

TEST_F(OnDevice, APhoneIsHeldUprightUntilTheCrowIsMet) {
    be(Kind::IOS, "iPhone17,1");
    SceneTree tree;
    Node& room = tree.root().make<Node>("Room");
    auto session = std::make_unique<GameSession>();
    session->set_name("GameSession");
    session->initialize(user_path("device_fit/profile.json"));
    auto& game = room.add(std::move(session));
    auto& display = room.make<DisplayContext>("DisplayContext");
    tree.frame(0.02);
    EXPECT_EQ(display.policy, Policy::PORTRAIT);
    EXPECT_EQ(device().allowed_turn(), Device::Turn::PORTRAIT);

    // The policy must change with the saved event itself: no frame runs between this and the
    // checks below.
    ASSERT_TRUE(game.commit_sections({{"events", Json::object({{"onboarding_done", 1767225600}})}}))
        << game.last_error;
    EXPECT_EQ(display.policy, Policy::SENSOR);
    EXPECT_EQ(device().allowed_turn(), Device::Turn::ANY);
    // The next start knows it before it opens the profile.
    EXPECT_FALSE(DeviceSettings::shared().get_value("display", "meeting_portrait").to_bool(true));
}

TEST_F(OnDevice, QualityFollowsTheChoiceAndComesBack) {
    be(Kind::ANDROID);
    SceneTree tree;
    auto& profile = tree.root().make<QualityProfile>("QualityProfile");
    // A reference, so it shows later changes, while the next line keeps a copy to compare with.
    const RenderQuality& quality = SpaceWorld::main(tree).quality;
    const RenderQuality normal = quality;
    EXPECT_EQ(profile.mode, QualityProfile::Mode::BATTERY);
    EXPECT_EQ(device().frame_cap(), 30);

    profile.apply("low");
    EXPECT_FLOAT_EQ(quality.scale, 0.75f);
    EXPECT_EQ(quality.samples, 1);
    profile.apply("smooth");
    EXPECT_EQ(quality, normal);
    EXPECT_EQ(device().frame_cap(), 60);

    Arguments low = arguments();
    // The switch is set before the second profile is made, and has to win over the choice applied
    // to it afterwards.
    low.user = {"--low"};
    set_arguments(low);
    auto& forced = tree.root().make<QualityProfile>("Forced");
    forced.apply("smooth");
    EXPECT_EQ(forced.mode, QualityProfile::Mode::LOW);
}
