#pragma once

#include <optional>

#include "platform/base/vec.h"
#include "platform/tree/node.h"
#include "room/camera_rig.h"

class CrowBehavior;
struct Household;

struct RestingGazeTuning {
    float settled_s = 2.5f;  // the crow has been in its new place
    float quiet_s = 8.0f;    // nobody has touched the screen
    CameraPace turn{.least_s = 2.5f, .deg_per_s = 14.0f};

    // Shares of half the picture's width, from its middle.
    struct Frame {
        float well_within;  // there it may stand
        float put_at;       // there the view puts it
    };
    Frame upright{.well_within = 0.5f, .put_at = 0.4f};
    Frame lying{.well_within = 0.92f, .put_at = 0.8f};  // it shows the room: the crow is part of it
    float least_high_pt = 44.0f;  // the crow: a picture that shows it smaller comes nearer
    float near_below = 0.2f;      // then it stands so far below the middle, in halves of the height
    // Further aside, upright, a corner makes the picture, with its lamp or its records.
    float corner_deg = 27.0f;
};

// An upright phone shows a third of the room, a lying one shows the crow at the window as a speck,
// and few screens show the corners. Whoever opens it, or comes back from another view, finds the
// crow in the picture, and large enough; when it settles out of sight or far away and nobody
// touches the screen, the view goes after it, slowly. Players who have turned away from it are left
// alone, and so is the lens that they have chosen.
class RestingGaze final : public Node {
public:
    void bind(Household& gameplay);

    RestingGazeTuning tuning;

protected:
    void process(double dt) override;
    void input(InputEvent& event) override;
    void notice(Notice what) override;

private:
    void watch_player();
    void look_anew();
    [[nodiscard]] bool nobody_looks() const;
    [[nodiscard]] bool settled() const;
    [[nodiscard]] const RestingGazeTuning::Frame& frame() const;
    [[nodiscard]] bool well_placed() const;
    [[nodiscard]] bool near_enough() const;
    [[nodiscard]] float lens_to_crow() const;
    [[nodiscard]] Vec2 half_picture(float nearer) const;
    [[nodiscard]] Vec2 crow_in_picture() const;
    [[nodiscard]] Vec2 angles_to_crow() const;
    [[nodiscard]] float pitch_to_crow() const;

    Household* gameplay_ = nullptr;
    CrowBehavior* crow_ = nullptr;
    CameraRig* rig_ = nullptr;
    Vec3 at_;                           // the crow, or where it flies to
    std::optional<Vec2> turns_to_;      // the rig's angles
    bool aside_ = false;                // lying, the view has left the middle for the crow
    bool chosen_ = false;               // the player looks at something else
    Vec3 arranged_for_ = Vec3::none();  // where the crow was when they last turned the view
    Vec2 screen_;
    float unseen_s_ = 0.5f;  // so long nobody has looked yet
    bool unseen_ = true;     // in this frame
    float quiet_s_ = 0.0f;
    double left_at_ = 0.0;  // Unix seconds
};
