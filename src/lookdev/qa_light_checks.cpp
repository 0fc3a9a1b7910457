// Turning the device keeps what the player looks at; the sun throws real shadows.
#include "lookdev/qa_capture.h"
#include "lookdev/qa_checks.h"
#include "lookdev/qa_compare.h"
#include "platform/base/log.h"
#include "platform/base/text.h"
#include "platform/device/device.h"
#include "platform/device/files.h"
#include "platform/space/environment.h"
#include "platform/space/light.h"
#include "platform/space/picture_taker.h"
#include "platform/space/visual.h"
#include "platform/tree/scene_tree.h"
#include "room/inspection.h"
#include "sky/sky_clock.h"

using namespace qa_checks;

namespace {

// Weighs red, green and blue by the Rec. 709 factors, which add up to 1, so white (255, 255, 255)
// gives 1.0 and black 0. The bytes are taken as stored, with no gamma undone. The caller keeps x
// and y within the picture.
float brightness(const Image& image, int x, int y) {
    const std::uint8_t* pixel = image.at(x, y);
    return (0.2126f * pixel[0] + 0.7152f * pixel[1] + 0.0722f * pixel[2]) / 255.0f;
}

}  // namespace

// Each part sets angles and a zoom that differ from the resting ones, notes the desired pose,
// turns the screen and compares. With resting values, a turn that reset the view would go
// unnoticed. The turns alternate, so each part starts from the position the one before left.
Sequence QaChecks::turn_device() {
    const Vec2 window = device().screen().window, content = device().screen().content;
    const bool phone = rig_.phone();
    set_view({.angles = {0.12f, 0.08f}, .seat = {0.1f, -0.05f}, .zoom = 0.91f});
    CameraRig::Pose pose = rig_.desired_pose();
    co_await QaCapture::turn_screen(phone, true);
    tell_(same(rig_.desired_pose(), pose) && near(rig_.room_seat, {0.1f, -0.05f}) &&
              near(rig_.room_zoom, 0.91f),
          "rotation_preserves_room_gaze_zoom_and_position");

    inspection_.activate("cup");
    co_await seconds(CUT_S);
    rig_.focus_angles = {0.02f, -0.03f};
    rig_.focus_zoom = 0.88f;
    pose = rig_.desired_pose();
    co_await QaCapture::turn_screen(phone, false);
    tell_(same(rig_.desired_pose(), pose) && near(rig_.focus_zoom, 0.88f) &&
              inspection_.active_id == "cup",
          "rotation_preserves_inspected_object_and_observation");

    inspection_.return_to_room();
    inspection_.activate("window");
    co_await seconds(CUT_S);
    rig_.focus_angles = {0.02f, 0.015f};
    rig_.focus_zoom = 0.92f;
    pose = rig_.desired_pose();
    co_await QaCapture::turn_screen(phone, true);
    tell_(same(rig_.desired_pose(), pose) && near(rig_.focus_zoom, 0.92f) &&
              rig_.mode == CameraRig::Mode::WINDOW,
          "rotation_preserves_window_eye_gaze_and_zoom");
    // Straight gaze and zoom 1 come first, so that the window is judged by its own framing and not
    // by the offsets set above.
    rig_.focus_angles = {};
    rig_.focus_zoom = 1.0f;
    rig_.apply_pose(1.0f);
    tell_(window_in_picture(), "window_refits_landscape_without_moving_eye");
    // Noted while the window is still open: leaving it must keep this very size. The test of x
    // against y also makes sure that the screen really was lying.
    const Vec2 lying = screen();
    inspection_.return_to_room();
    co_await seconds(CUT_S);
    tell_(screen() == lying && lying.x > lying.y, "back_from_window_does_not_force_portrait");

    device().set_window_size(window);
    device().set_content_size(content);
    co_await frames(2);
    set_view({});
}

// At dusk, when it stands low. Without pictures there is nothing to see.
Sequence QaChecks::cast_shadows() {
    auto& clock = *room_.find<SkyClock>("SkyClock");
    auto& sun = *room_.find<SunLight>("LightingRig/WindowLight");
    clock.set_manual(DayPhase::DUSK, Weather::CLEAR_SKY, true);
    co_await seconds(1.0);
    // The light shines along its negative z axis. At length 1, a y between -0.5 and 0 means that
    // it slants down by less than 30 degrees, since sin 30° is 0.5.
    const Vec3 shines = -sun.global_transform().basis.z.normalized();
    const auto& air = *room_.find<EnvironmentNode>("LightingRig/WorldEnvironment");
    const float from_behind = air.environment.painted.fill.x;
    tell_(sun.shadows && shines.y < 0.0f && shines.y > -0.5f && sun.color.r > 1.7f * sun.color.b &&
              from_behind < 0.55f,
          "sunset_uses_low_warm_key_and_weak_fill");
    // One part that casts a shadow turns this false for good, whatever is visited after it.
    bool lets_through = true;
    room_.find("OutsideVista/Model")->visit([&](Node& part) {
        if (const auto* seen = as<Visual>(&part))
            lets_through &= !seen->casts_shadow();
    });
    tell_(lets_through, "far_backdrop_does_not_block_sunlight");

    if (PictureTaker* taker = picture_taker()) {
        set_view({});
        co_await frames(2);
        // Both of one moment: nothing else may differ.
        const Image with = taker->take_world(*room_.tree());
        sun.shadows = false;
        const Image without = taker->take_world(*room_.tree());
        sun.shadows = true;

        // Samples a grid of 53 by 9 points just above the desk: x from -1.56 to 1.56, z from -0.74
        // to -0.10. A point counts when it is brighter by more than 0.025 without shadows than
        // with them.
        int shadowed = 0;
        for (int across = -26; across <= 26; ++across) {
            for (int deep = 0; deep <= 8; ++deep) {
                // Dividing by the screen size gives a fraction of the view, which fits a picture
                // of another size: 0.5 in a picture 1000 wide is column 500.
                const Vec2 at = project({0.06f * static_cast<float>(across), 0.701f,
                                         -0.74f + 0.08f * static_cast<float>(deep)}) /
                                screen();
                const int x = static_cast<int>(at.x * static_cast<float>(with.width));
                const int y = static_cast<int>(at.y * static_cast<float>(with.height));
                // The lower bounds are tested on the fractions because the casts cut towards zero:
                // -0.0004 of 1000 columns would become column 0 and pass as inside.
                if (at.x >= 0.0f && at.y >= 0.0f && x < with.width && y < with.height)
                    shadowed += brightness(without, x, y) - brightness(with, x, y) > 0.025f;
            }
        }
        print_line("MOSSGLADE_SHADOW_SAMPLES " + std::to_string(shadowed));
        tell_(shadowed > 3, "rendered_desk_samples_show_real_cast_shadows");
        const bool kept = Files().make_folder(folder_).ok &&
                          save_png(with, join_path(folder_, "sunset_shadow_on.png")) &&
                          save_png(without, join_path(folder_, "sunset_shadow_off.png"));
        tell_(kept, "pictures_of_the_light_can_be_saved");
    }
    // Stands outside the branch, so that the clock is released when no pictures are taken as well.
    clock.clear_manual();
}
