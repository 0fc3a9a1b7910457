/*
 * Takes the player from the loader's first frame to the room, with a scene tree, a stage and
 * made-up touches. The clock goes by frames, so nothing timed moves on until run() steps the tree,
 * and tap() steps it once more after the release. The tests cover the first consent, a later
 * start, an erased profile, a profile that cannot be kept and a room that fails to appear. Consent
 * sits in shared settings, not in the fixture, so the tests that skip the notice accept it before
 * the loader opens.
 */
#include <gtest/gtest.h>

#include "core/device_settings.h"
#include "core/privacy_consent.h"
#include "features/gameplay/gameplay.h"
#include "platform/canvas/button.h"
#include "platform/canvas/label.h"
#include "platform/device/clock.h"
#include "platform/device/files.h"
#include "platform/device/folders.h"
#include "platform/tree/scene_tree.h"
#include "scenes/boot_loader.h"
#include "scenes/launch_reveal.h"
#include "support/faulty_disk.h"
#include "ui/legal_reader.h"
#include "ui/privacy_notice.h"

// The real opening and the real room, without a picture.
class Opening : public testing::Test {
protected:
    Opening() {
        Clock::start({.by_frames = true});
        tree.resize({900.0f, 1950.0f}, {900.0f, 1950.0f});
        stage = &tree.root().make<CanvasStage>("CanvasStage");
    }

    BootLoader& open(std::function<std::unique_ptr<Node>()> make_room = {}) {
        auto loader = std::make_unique<BootLoader>();
        loader->make_room = std::move(make_room);
        boot = loader.get();
        tree.set_current_scene(&tree.root().add(std::move(loader)));
        return *boot;
    }
    void run(float seconds) {
        // Thirty frames make a second, rounded to the nearest whole frame: run(0.1f) steps 3 and
        // run(1.0f) steps 30.
        for (int frame = 0; frame < std::lround(seconds * 30.0f); ++frame)
            tree.frame(1.0 / 30.0);
    }
    void tap(const Control* control) {
        ASSERT_NE(control, nullptr);
        // Places must be settled before the rectangle is read, or the touch could land where the
        // control used to be.
        stage->settle();
        InputEvent touch;
        touch.position = control->screen_rect().center();
        touch.pressed = true;
        tree.dispatch(touch);
        // The same event serves as the release, so a mark that the press was handled has to come
        // off first.
        touch.pressed = touch.handled = false;
        tree.dispatch(touch);
        tree.frame(1.0 / 30.0);
    }
    [[nodiscard]] Control* named(std::string_view name) const {
        return tree.root().find_below<Control>(name);
    }

    SceneTree tree;
    CanvasStage* stage;
    // Turns false once the loader is freed, which is how the tests see that the opening is over.
    Ref<BootLoader> boot;
};

TEST_F(Opening, HandsTheRoomOverOnceThePlayerHasAgreed) {
    open();
    // Six frames short of the reveal's end: the room must be there while the notice still holds
    // back.
    run(LaunchReveal::length_s() - 0.2f);
    const auto* gameplay = tree.root().find_below<Gameplay>("Gameplay");
    ASSERT_TRUE(gameplay && gameplay->initialized) << "the room is ready before the reveal ends";
    const auto* notice = tree.root().find_below<PrivacyNotice>("PrivacyNotice");
    ASSERT_NE(notice, nullptr);
    EXPECT_FALSE(notice->showing());

    run(2.0f);
    ASSERT_TRUE(boot) << "it waits for the player";
    EXPECT_TRUE(notice->showing());
    for (const Vec2 view : {Vec2{568, 320}, Vec2{320, 568}}) {
        tree.resize(view, view);
        run(1.0f);
        EXPECT_FALSE(named("PrivacyCard")->screen_rect().overlaps(named("Frame")->screen_rect()))
            << "it lies over the crow, " << view.x << " wide";
    }

    tap(named("terms"));
    const auto* reader = tree.root().find_below<LegalReader>("PrivacyReader");
    ASSERT_TRUE(reader && reader->visible());
    EXPECT_EQ(named("Title") ? as<Label>(named("Title"))->text() : "", "用户协议");
    tap(named("Back"));
    EXPECT_FALSE(reader->visible());

    tap(named("Agree"));
    EXPECT_TRUE(PrivacyConsent::accepted());
    run(BootLoader::FADE_S + 0.2f);
    EXPECT_FALSE(boot);
    EXPECT_EQ(tree.current_scene()->name(), "Room");
    EXPECT_TRUE(tree.group(BootPage::GROUP).empty());
}

TEST_F(Opening, GoesStraightInTheNextTime) {
    PrivacyConsent::accept();
    open();
    float last = 0.0f;
    boot->progressed.connect([&](float value) {
        // Strictly upwards from 0, so a value sent twice fails as well.
        EXPECT_GT(value, last);
        last = value;
    });
    run(LaunchReveal::length_s() + 0.5f * BootLoader::FADE_S);
    stage->settle();
    ASSERT_TRUE(named("Base"));
    EXPECT_FALSE(named("Crow")->visible_in_tree()) << "it would show through its box";
    run(0.5f * BootLoader::FADE_S + 0.4f);
    EXPECT_FALSE(boot);
    EXPECT_EQ(last, 1.0f);
    DeviceSettings::shared().set_value("legal", "accepted", nullptr);
}

TEST_F(Opening, BeginsAnewWhenEverythingWasErased) {
    PrivacyConsent::accept();
    tree.change_scene([] { return std::make_unique<BootLoader>(); });
    run(LaunchReveal::length_s() + BootLoader::FADE_S + 0.4f);
    auto* gameplay = tree.root().find_below<Gameplay>("Gameplay");
    ASSERT_NE(gameplay, nullptr);
    // The loader came in through change_scene and not open(), so `boot` is empty here; the empty
    // page group shows that it has gone.
    ASSERT_TRUE(tree.group(BootPage::GROUP).empty());

    EXPECT_TRUE(gameplay->erase_all_data().ok);
    run(0.1f);
    EXPECT_EQ(tree.current_scene()->name(), "Boot");
    EXPECT_EQ(tree.root().find("Room"), nullptr);
    run(2.0f);
    const auto* notice = tree.root().find_below<PrivacyNotice>("PrivacyNotice");
    EXPECT_TRUE(notice && notice->showing()) << "it asks again";
}

TEST_F(Opening, SaysSoWhenNothingWillBeKept) {
    PrivacyConsent::accept();
    const std::string folder = user_path("profiles/player");
    const auto asks = [&] {
        open();
        run(LaunchReveal::length_s() + BootLoader::FADE_S + 0.4f);
        ASSERT_TRUE(boot) << "before the crow takes its friend for a stranger";
        tap(named("GoOn"));
        run(BootLoader::FADE_S + 0.2f);
        EXPECT_FALSE(boot);
        EXPECT_TRUE(tree.root().find_below<Gameplay>("Gameplay")->session->read_only);
    };
    // Cut off in the middle of a key, so it cannot be read as JSON.
    Files().replace(join_path(folder, "profile_v1.json"), "{\"wallet\": {\"pea");
    asks();
    tree.current_scene()->free_later();
    // The damaged profile goes first, so that the second round has only the read-only disk to
    // complain of.
    Files().remove_all(folder);
    FaultyDisk disk(1);
    disk.read_only = true;
    asks();
}

TEST_F(Opening, SaysSoWhenThereIsNoRoom) {
    int attempts = 0;
    tree.change_scene([&] {
        auto loader = std::make_unique<BootLoader>();
        loader->make_room = [&]() -> std::unique_ptr<Node> { return ++attempts, nullptr; };
        return loader;
    });
    run(1.0f);
    // Thirty frames and still one attempt: the loader waits for a tap on Again and does not retry
    // by itself.
    EXPECT_EQ(attempts, 1);
    ASSERT_TRUE(named("Words"));
    EXPECT_NE(as<Label>(named("Words"))->text(), "");
    tap(named("Again"));
    run(1.0f);
    EXPECT_EQ(attempts, 2);
}
