#include "features/crow_interaction/send_crow.h"

#include <gtest/gtest.h>

#include "features/crow/crow_behavior.h"
#include "features/crow/crow_brain.h"
#include "features/crow_anim/crow_animator.h"
#include "features/crow_views/crow_camera_adapter.h"
#include "features/gameplay/gameplay.h"
#include "platform/canvas/canvas_stage.h"
#include "platform/device/arguments.h"
#include "platform/tree/scene_tree.h"
#include "room/camera_rig.h"
#include "scenes/main_scene.h"

namespace {

class Send : public testing::Test {
protected:
    Send() : given(arguments()) {
        Arguments qa = given;
        qa.user = {"--qa", "--gameplay-qa"};
        set_arguments(qa);
        tree.root().make<CanvasStage>("CanvasStage");
        tree.resize({900, 1950}, {900, 1950});
        gameplay = tree.root().add(make_main_scene()).find<Gameplay>("Gameplay");
        run(1.0f);
        crow = gameplay->behavior;
        camera = gameplay->first_below<CrowCameraAdapter>();
        send = gameplay->first_below<SendCrow>();
        camera->start_follow();
        run(2.0f);
    }
    ~Send() override { set_arguments(given); }

    void run(float seconds) {
        for (int frame = 0; frame < std::lround(seconds * 60.0f); ++frame)
            tree.frame(1.0 / 60);
    }
    // Rests there until the ring shows, then lifts.
    bool press_at(Vec3 place) {
        send->begin_pointer(crow->rig()->camera->project(place));
        run(0.6f);
        const bool aimed = send->end_pointer(false);
        run(0.1f);
        return aimed;
    }

    const Arguments given;
    SceneTree tree;
    Gameplay* gameplay;
    CrowBehavior* crow;
    CrowCameraAdapter* camera;
    SendCrow* send;
};

}  // namespace

TEST_F(Send, GoesWhereTheRingWasAndStaysUntilThePlayerLeaves) {
    const Vec3 there = crow->position() + Vec3{0.2f, 0.0f, 0.02f};
    EXPECT_TRUE(press_at(there));
    EXPECT_TRUE(send->going());
    run(6.0f);
    EXPECT_TRUE(send->arrived());
    EXPECT_LT(distance(crow->position(), there), 0.03f);
    EXPECT_FALSE(crow->ambient_allowed());
    camera->exit_follow();
    run(1.0f);
    EXPECT_FALSE(send->arrived());
    EXPECT_TRUE(crow->holder().empty());
}

TEST_F(Send, ADragOrAShortPressTurnsTheViewOnly) {
    const Vec2 place = crow->rig()->camera->project(crow->position() + Vec3{0.2f, 0.0f, 0.0f});
    send->begin_pointer(place);
    run(0.2f);
    EXPECT_FALSE(send->drag_pointer(place + Vec2{80.0f, 0.0f}));
    run(0.6f);
    EXPECT_FALSE(send->end_pointer(false));
    send->begin_pointer(place);
    run(0.2f);
    EXPECT_FALSE(send->end_pointer(false));
    EXPECT_FALSE(send->going());
}
