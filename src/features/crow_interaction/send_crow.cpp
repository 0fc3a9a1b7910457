/*
 * Turns a long press beside the crow into a place to go, and leads the crow there. While the
 * finger is down process counts the hold and starts the aiming; drags then move the target, and
 * lifting the finger calls send. From then on process drives the journey: each frame it checks the
 * claim and the camera, then hands out the next leg, waits out the stay or lets the crow settle. A
 * journey under way ends in release, which clears its state and gives the claim back.
 */
#include "features/crow_interaction/send_crow.h"

#include "features/crow/crow_behavior.h"
#include "features/crow/crow_landing.h"
#include "features/crow/crow_station_resolver.h"
#include "features/crow_anim/crow_animator.h"
#include "features/crow_views/crow_camera_adapter.h"
#include "features/household/household.h"
#include "features/room_set/beanbag.h"
#include "platform/base/frame_step.h"
#include "platform/space/camera.h"
#include "platform/space/mesh_shapes.h"
#include "platform/tree/scene_tree.h"
#include "room/camera_rig.h"
#include "room/inspection.h"
#include "ui/tokens.h"

namespace {

constexpr float RING_M = 0.0525f, LINE_M = 0.0075f, ABOVE_M = 0.004f;
constexpr Color FREE{1.0f, 0.86f, 0.55f, 0.9f}, TAKEN{0.6f, 0.6f, 0.6f, 0.7f};
constexpr float THERE_M = 0.08f;
constexpr const char* BEANBAG = "beanbag_01";

}  // namespace

void SendCrow::bind(Household& gameplay, CrowCameraAdapter& camera) {
    gameplay_ = &gameplay;
    crow_ = gameplay.behavior;
    camera_ = &camera;
}

// The finger.

void SendCrow::begin_pointer(Vec2 point) {
    press_.reset();
    if (crow_ && camera_->beside() && gameplay_->inspection->target_at(point) != "crow")
        press_ = Press{point};
}

// Until the hold is complete a drag is reported as unused, even the one that ends the press by
// moving too far.
bool SendCrow::drag_pointer(Vec2 point) {
    if (!press_)
        return false;
    if (press_->aiming) {
        aim(point);
        return true;
    }
    if (distance(point, press_->start) > Tokens::pt(*this, SLOP_PT))
        press_.reset();  // it turns the view
    return false;
}

bool SendCrow::end_pointer(bool cancelled) {
    // Read before the reset wipes it. A press that ends before the hold sends nothing and is
    // reported as unused.
    const bool aimed = press_ && press_->aiming;
    press_.reset();
    if (aimed)
        cancelled ? hide_ring() : send();
    return aimed;
}

SendCrow::Target SendCrow::target_at(Vec2 point) const {
    const Camera& camera = *gameplay_->inspection->rig().camera;
    const Vec3 eye = camera.global_position();
    Target found;
    float nearest = std::numeric_limits<float>::infinity();
    if (const CrowLanding landing = CrowLanding::probe(*gameplay_->world, *crow_, point);
        landing.hit) {
        found = {landing.valid, false, landing.point};
        nearest = distance(eye, landing.point);
    }
    const auto* bag = tree()->first<Beanbag>("mossglade_beanbag");
    const Inspection::Entry* thing = bag ? gameplay_->inspection->find_target(BEANBAG) : nullptr;
    if (thing && thing->node && thing->node->visible_in_tree()) {
        constexpr float FAR_M = 10.0f;
        const Ray ray = camera.ray(point);
        const Box box = thing->node->global_transform() * thing->target.bounds();
        // The entry is a share of the 10 m ray, so it becomes metres before it is compared: 0.2 is
        // 2 m and beats a landing 2.5 m away. Without a landing nearest is infinite, and the
        // beanbag wins wherever the ray enters it.
        if (const auto enters = box.enter(ray.from, ray.at(FAR_M));
            enters && *enters * FAR_M < nearest)
            found = {true, true, bag->seat_point()};
    }
    return found;
}

void SendCrow::aim(Vec2 point) {
    target_ = target_at(point);
    target_.point.finite() ? show_ring(target_) : hide_ring();
}

void SendCrow::show_ring(const Target& target) {
    if (!ring_) {
        paint_ = Material::plain(FREE, {.blend = Blend::ALPHA,
                                        .faces = Faces::BOTH,
                                        .depth_test = false,
                                        .unshaded = true,
                                        .priority = 10});
        ring_ = &gameplay_->world->make<MeshNode>("SendRing");
        ring_->set_mesh(make_torus(RING_M, LINE_M, paint_));
        ring_->set_casts_shadow(false);
    }
    paint_->set_color(target.valid ? FREE : TAKEN);
    ring_->set_visible(true);
    ring_->set_global_position(target.point + UP * ABOVE_M);
}

void SendCrow::hide_ring() {
    if (ring_)
        ring_->set_visible(false);
}

// The way.

void SendCrow::refuse() {
    last_result_ = "refused";
    hide_ring();
    crow_->animator->play_action("tilt_head");
}

void SendCrow::send() {
    if (!target_.valid) {
        refuse();
        return;
    }
    // The claim comes before anything that disturbs the crow: if it is denied, a sleeping crow
    // sleeps on.
    if (!crow_->claim(CLAIM, CrowClaims::PRIORITY_STAGED + 5, CrowClaims::Kind::STAGED)) {
        last_result_ = "refused";
        hide_ring();
        return;
    }
    if (crow_->is_sleeping())
        crow_->wake();
    crow_->stop_for_user();
    // A copy, because a new press may move target_ while the crow is still on its way.
    goal_ = target_;
    route_ = StationResolver(*gameplay_->world, *crow_).legs(crow_->position(), goal_.point);
    if (route_.empty()) {
        crow_->release(CLAIM);
        refuse();
        return;
    }
    going_ = true;
    arrived_ = sits_down_ = false;
    stay_s_ = STAY_S;
    last_result_ = "sent";
}

// One leg is handed out whenever the crow stands still. With two legs, the third time it stands
// still finds the route empty and compares the place reached with the goal.
void SendCrow::travel() {
    if (crow_->is_moving())
        return;
    if (!route_.empty()) {
        const Vec3 next = route_.front();
        route_.erase(route_.begin());
        crow_->move_to(next);
        return;
    }
    if (distance(crow_->position(), goal_.point) > THERE_M) {
        release();
        crow_->animator->play_action("tilt_head");
        return;
    }
    arrive();
}

void SendCrow::arrive() {
    going_ = false;
    arrived_ = true;
    last_result_ = "arrived";
    hide_ring();
    crow_->present_to(crow_->viewer());
    sits_down_ = goal_.seat;  // once it has turned
    if (!sits_down_)
        crow_->animator->play_action("tilt_head");
}

void SendCrow::sit_down() {
    sits_down_ = false;
    if (auto* bag = tree()->first<Beanbag>("mossglade_beanbag"))
        bag->play("beanbag_settle");
    if (!crow_->animator->play("beanbag_settle"))
        crow_->animator->play_action("tilt_head");
}

void SendCrow::release() {
    going_ = arrived_ = sits_down_ = false;
    route_.clear();
    hide_ring();
    // Asked while the claim may still be held. If another has taken the crow, the last result
    // stays as it was.
    if (crow_->holds(CLAIM))
        last_result_ = "released";
    crow_->release(CLAIM);
}

void SendCrow::process(double dt) {
    const float step = frame_step(dt);
    if (press_ && !press_->aiming && (press_->seconds += step) >= HOLD_S) {
        if (camera_->beside()) {
            press_->aiming = true;
            // The finger may have strayed within the slop, so the ring first shows where the press
            // began; the next drag moves it.
            aim(press_->start);
        } else {
            press_.reset();
        }
    }
    // The stay is counted only once going_ is false, so its 180 s run from the arrival, however
    // long the way was.
    if (!going_ && !arrived_)
        return;
    // A talk may come in between; whoever leaves the crow leaves it free.
    if (!crow_->holds(CLAIM) || (!camera_->beside() && !camera_->listening()))
        release();
    else if (going_)
        travel();
    else if ((stay_s_ -= step) <= 0.0f)
        release();
    else if (sits_down_ && !crow_->is_moving())
        sit_down();
}
