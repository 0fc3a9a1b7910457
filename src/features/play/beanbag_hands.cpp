/*
 * Turns touches and the left mouse button into presses, squeezes and pokes of the soft beanbag.
 * Input events keep the list of fingers up to date and decide between one pressing finger and a
 * squeeze by two; process() then repeats the press each frame, so that it deepens while the finger
 * rests. Places on the cloth are found by casting the camera's ray through its triangles. Whenever
 * the close-up is lost, from either path, let_go() drops all fingers and frees the bag.
 */
#include "features/play/beanbag_hands.h"

#include <algorithm>
#include <cmath>

#include "features/household/household.h"
#include "features/room_set/soft_beanbag.h"
#include "platform/canvas/points.h"
#include "platform/space/camera.h"
#include "platform/space/space_world.h"
#include "platform/tree/scene_tree.h"
#include "room/inspection.h"

namespace {

constexpr const char* TARGET = "beanbag_01";

// How far along the ray it meets the triangle; none: infinity.
float meets(const Ray& ray, Vec3 a, Vec3 b, Vec3 c) {
    // The point met is a + u * ab + v * ac, inside the triangle while u and v are not negative and
    // their sum is at most 1. A volume near 0 means that the ray runs along the plane, and it must
    // not be divided by. Its sign is ignored, so the cloth is met from either side.
    const Vec3 ab = b - a, ac = c - a;
    const Vec3 across = cross(ray.direction, ac);
    const float volume = dot(ab, across);
    if (std::abs(volume) > 1e-12f) {
        const Vec3 from = ray.from - a;
        const float u = dot(from, across) / volume;
        const Vec3 beside = cross(from, ab);
        const float v = dot(ray.direction, beside) / volume;
        const float far = dot(ac, beside) / volume;
        if (u >= 0.0f && v >= 0.0f && u + v <= 1.0f && far > 0.0f)
            return far;
    }
    return INFINITY;
}

}  // namespace

void BeanbagHands::bind(Household& gameplay) {
    gameplay_ = &gameplay;
    // Without an inspection no input is heard, fingers_ stays empty, and focused(), which needs
    // the inspection, is not reached.
    if (gameplay.inspection)
        hear_unhandled_input();
}

SoftBeanbag* BeanbagHands::focused() {
    const Inspection& room = *gameplay_->inspection;
    if (!room.in_close_up(TARGET) || !room.world_input_allowed())
        return nullptr;
    auto* bag = tree()->first<SoftBeanbag>(SoftBeanbag::GROUP);
    return bag && bag->soft() ? bag : nullptr;
}

Vec3 BeanbagHands::cloth_at(const SoftBeanbag& bag, Vec2 point) const {
    const MeshNode& cloth = *bag.cloth();
    const Camera* camera = SpaceWorld::of(cloth).camera();
    if (!camera)
        return Vec3::none();
    const Ray seen = camera->ray(point);
    const Vec3 from = cloth.to_local(seen.from);
    // The ray is moved into the cloth's own space, which spares moving every corner into the room.
    // Its direction comes from two moved points, so the node's turn and scale are in it; the
    // distance found is then in local units and goes back through to_global().
    const Ray ray{from, (cloth.to_local(seen.at(1.0f)) - from).normalized()};
    float nearest = INFINITY;
    for (const Surface& surface : cloth.mesh()->surfaces) {
        const auto corner = [&](std::size_t i) { return surface.positions[surface.indices[i]]; };
        for (std::size_t i = 0; i + 2 < surface.indices.size(); i += 3)
            nearest = std::min(nearest, meets(ray, corner(i), corner(i + 1), corner(i + 2)));
    }
    return std::isfinite(nearest) ? cloth.to_global(ray.at(nearest)) : Vec3::none();
}

Vec3 BeanbagHands::in_room(Vec2 way) const {
    const Camera* camera = SpaceWorld::of(*gameplay_->world).camera();
    if (!camera)
        return {1.0f, 0.0f, 0.0f};
    const Vec3 right = (camera->to_global({1.0f, 0.0f, 0.0f}) - camera->global_position()).flat();
    const Vec3 ahead = (camera->to_global({0.0f, 0.0f, -1.0f}) - camera->global_position()).flat();
    // Down the screen is positive y and means toward the viewer, hence the minus: a way of (0,
    // 100) becomes the opposite of ahead. A way of no length, as with two fingers on one spot,
    // falls back to the right.
    const Vec3 there = right.normalized() * way.x - ahead.normalized() * way.y;
    return there.length() > 0.001f ? there.normalized() : right.normalized();
}

float BeanbagHands::strength() const {
    const auto held_s = static_cast<float>(now_s_ - pressed_s_);
    return std::min(1.0f, lerp(tuning_.first_press, 1.0f, held_s / tuning_.press_s));
}

BeanbagHands::Finger* BeanbagHands::find_finger(int index) {
    const auto found = std::ranges::find(fingers_, index, &Finger::index);
    return found == fingers_.end() ? nullptr : &*found;
}

// ---- the fingers

void BeanbagHands::unhandled_input(InputEvent& event) {
    const bool mouse = event.kind == InputEvent::Kind::mouse_button ||
                       event.kind == InputEvent::Kind::mouse_motion;
    const bool moves =
        event.kind == InputEvent::Kind::drag || event.kind == InputEvent::Kind::mouse_motion;
    const bool button =
        event.kind == InputEvent::Kind::touch ||
        (event.kind == InputEvent::Kind::mouse_button && event.button == MouseButton::left);
    if (!moves && !button)
        return;
    SoftBeanbag* const bag = focused();
    if (!bag) {
        let_go();
        return;
    }
    const int index = mouse ? MOUSE : event.index;
    // A finger that was not taken in by press() leaves the event to others; so does a mouse that
    // moves with no button held.
    event.handled = moves           ? move(*bag, index, event.position)
                    : event.pressed ? press(*bag, index, event.position)
                                    : lift(*bag, index);
}

bool BeanbagHands::press(SoftBeanbag& bag, int index, Vec2 point) {
    const Vec3 at = cloth_at(bag, point);
    // The first finger must meet the cloth, but a second may come down beside it and still
    // squeeze.
    if (!at.finite() && fingers_.empty())
        return false;
    fingers_.push_back({index, point, point, now_s_, at});
    if (fingers_.size() == 2) {
        // The single press ends before the squeeze begins; pressing_ is cleared so that process()
        // does not renew it.
        if (pressing_ != NOBODY)
            bag.release();
        pressing_ = NOBODY;
        squeezing_ = true;
        pinch_from_ = distance(fingers_[0].at, fingers_[1].at);
    } else if (at.finite() && !squeezing_) {
        pressing_ = index;
        pressed_s_ = now_s_;
        bag.press_at(at, strength());
    }
    return true;
}

bool BeanbagHands::move(SoftBeanbag& bag, int index, Vec2 point) {
    Finger* const finger = find_finger(index);
    if (!finger)
        return false;
    finger->at = point;
    if (squeezing_) {
        const Vec2 apart = fingers_[1].at - fingers_[0].at;
        const float closer = pinch_from_ - apart.length();
        // Fingers that began 200 apart and are now 150 apart give 0.5, and 100 apart gives 1;
        // spreading them gives a negative value. The lower bound of 1 keeps two fingers that began
        // on one spot from dividing by 0.
        bag.squeeze(2.0f * closer / std::max(pinch_from_, 1.0f), in_room(apart));
    } else if (index == pressing_) {
        // A finger that slides off the cloth goes on pressing where it last touched it.
        if (const Vec3 at = cloth_at(bag, point); at.finite())
            finger->on_cloth = at;
    }
    return true;
}

bool BeanbagHands::lift(SoftBeanbag& bag, int index) {
    const Finger* const found = find_finger(index);
    if (!found)
        return false;
    // A copy, since erasing from fingers_ shifts what found points to.
    const Finger finger = *found;
    std::erase_if(fingers_, [&](const Finger& one) { return one.index == index; });
    if (squeezing_ && fingers_.size() < 2) {
        bag.release();
        squeezing_ = false;
        // A finger left over from a squeeze does not press again until it is lifted and put down
        // anew.
        pressing_ = NOBODY;
    } else if (index == pressing_) {
        bag.release();
        pressing_ = NOBODY;
        const Vec2 way = finger.at - finger.start;
        const float way_pt = way.length() / point_size(*this);
        // A quick 130 points poke with 0.5; 50 points would give 0.19 and are raised to
        // least_poke, 0.25.
        if (now_s_ - finger.down_s < tuning_.swipe_s && way_pt > tuning_.swipe_pt)
            bag.poke(in_room(way),
                     std::clamp(way_pt / tuning_.full_swipe_pt, tuning_.least_poke, 1.0f));
    }
    return true;
}

void BeanbagHands::let_go() {
    if (pressing_ != NOBODY || squeezing_) {
        // The bag is looked up without focused(), which gives none just when the close-up has
        // ended and the bag still has to be released.
        if (auto* bag = tree()->first<SoftBeanbag>(SoftBeanbag::GROUP))
            bag->release();
    }
    fingers_.clear();
    pressing_ = NOBODY;
    squeezing_ = false;
}

void BeanbagHands::process(double dt) {
    // The clock runs on without fingers too; only differences between its readings are used.
    now_s_ += dt;
    if (fingers_.empty())
        return;
    SoftBeanbag* const bag = focused();
    if (!bag)
        let_go();
    else if (const Finger* finger = find_finger(pressing_))
        bag->press_at(finger->on_cloth, strength());
}
