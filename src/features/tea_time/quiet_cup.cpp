/*
 * Keeps a cup of tea hanging in front of the camera and lets taps drink from it. bring() adds the
 * cup to the world, and from then on process() works out its whole transform anew from the camera,
 * the growth factor and the lift of a sip. A tap goes through hit() to sip(), which lowers the
 * tea. take_away() lets go of the cup first and then shrinks it.
 */
#include "features/tea_time/quiet_cup.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "features/household/household.h"
#include "features/tea/tea_table.h"
#include "platform/space/camera.h"
#include "platform/tree/scene_tree.h"
#include "room/camera_rig.h"
#include "ui/tokens.h"

namespace {

constexpr float FILL = 0.9f, SIP = 0.08f, LEAST = 0.2f;
constexpr float AWAY_M = 0.42f;
constexpr float WIDTH = 0.12f;  // of the view's
constexpr float HIT = 36;       // points

}  // namespace

QuietCup::QuietCup(Household& gameplay, MakeCup make_cup)
    : Node("QuietCup"), gameplay_(gameplay), make_cup_(std::move(make_cup)) {
    set_process_priority(10);  // after all others that move the camera
}

void QuietCup::bring(std::string_view flower) {
    if (cup_ || !make_cup_)
        return;
    cup_ = &gameplay_.world->add(make_cup_());
    cup_->set_name("QuietTeaCup");
    if (auto* tea = cup_->first_below<CupTea>()) {
        tea->fill = FILL;
        tea->add_flower(flower, {0.006f, -0.004f});
    }
    lift_ = 0.0f;
    grown_ = 1.0f;
    if (!gameplay_.reduce_motion())
        cup_->tween()->run(0.4f, Ease::back_out, [this](float t) { grown_ = std::max(0.01f, t); });
    place();
}

void QuietCup::take_away() {
    // With cup_ empty, process() stops placing the cup; otherwise it would overwrite the shrinking
    // scale.
    SpaceNode* cup = std::exchange(cup_, {}).get();
    if (!cup)
        return;
    cup->tween()
        ->run(0.3f, Ease::back_in,
              [cup, from = cup->scale()](float t) {
                  cup->set_scale(from * std::max(0.01f, 1.0f - t));
              })
        .call([cup] { cup->free_later(); });
}

void QuietCup::process(double) {
    if (cup_)
        place();
}

void QuietCup::place() {
    const Camera& camera = *gameplay_.rig->camera;
    const Vec2 view = camera.view_size();
    const Vec2 share = view.x >= view.y ? Vec2{0.78f, 0.82f} : Vec2{0.75f, 0.85f};
    const Vec3 at = camera.at_depth({share.x * view.x, share.y * view.y}, AWAY_M);
    const Basis& eyes = camera.global_transform().basis;
    // Twice the drawn length of 5 cm: the pixels that 10 cm take at this depth. If that is 200 in
    // a view 1000 wide, the scale is 0.12 * 1000 / 200 = 0.6. grown_ comes after the clamp, so a
    // growing cup may be smaller than 0.3.
    const float size = 2.0f * distance(camera.project(at), camera.project(at + eyes.x * 0.05f));
    const float scale = std::clamp(WIDTH * view.x / std::max(1.0f, size), 0.3f, 3.0f) * grown_;
    const Vec3 lift = (eyes.z * 0.015f + UP * 0.012f) * lift_;
    // Only the camera's yaw is used, so the cup stays upright when the camera tilts.
    cup_->set_global_transform({Quat::axis_angle(UP, std::atan2(eyes.z.x, eyes.z.z)),
                                at - UP * (0.035f * scale) + lift, Vec3::all(scale)});
}

bool QuietCup::hit(Vec2 point) const {
    if (!cup_ || !cup_->visible_in_tree())
        return false;
    const Camera& camera = *gameplay_.rig->camera;
    const Vec3 at = cup_->global_position();
    const float scale = cup_->scale().x;
    const Vec3 side = camera.global_transform().basis.x * (0.055f * scale);
    const float drawn = distance(camera.project(at), camera.project(at + side));
    // However small the cup is drawn, the radius stays at least HIT.
    return distance(point, camera.project(at + UP * (0.04f * scale))) <=
           std::max(Tokens::pt(*this, HIT), drawn);
}

bool QuietCup::tap(Vec2 point) {
    if (!hit(point))
        return false;
    sip();
    return true;
}

void QuietCup::sip() {
    if (auto* tea = cup_->first_below<CupTea>()) {
        tea->steam = 1.0f;
        // Spaced sips go 0.9, 0.82 and so on to 0.26; the ninth stops at LEAST, and later ones
        // leave it there.
        cup_->tween()->to(0.7f, Ease::linear, &tea->fill, std::max(LEAST, tea->fill - SIP));
        cup_->after(0.8, [tea] { tea->steam = 0.4f; });
    }
    if (!gameplay_.reduce_motion())
        cup_->tween()
            ->to(0.35f, Ease::sine_in_out, &lift_, 1.0f)
            .to(0.45f, Ease::sine_in_out, &lift_, 0.0f);
}
