/*
 * Holds new clothes back while the shop is open, then turns the camera to the crow, dresses it and
 * lets the camera go afterwards. wear() stores the outfit and either applies it or starts the
 * wait; process() takes the phases from there, and input() can lengthen the last one. bind() must
 * come first, since the rest uses the household unchecked.
 */
#include "features/shop/dressing.h"

#include <algorithm>
#include <utility>

#include "features/crow_wear/crow_wardrobe.h"
#include "features/household/household.h"
#include "features/talk_scenes/room_director.h"
#include "features/touch/world_interactions.h"
#include "features/ui/world_ui.h"
#include "platform/tree/input_event.h"
#include "room/camera_rig.h"

namespace {

constexpr double COMES_AFTER_S = 0.3, COMES_WITHIN_S = 3.0;
constexpr double LOOKS_S = 3.5;  // at a crow that says nothing

}  // namespace

void Dressing::bind(Household& gameplay) {
    gameplay_ = &gameplay;
    hear_input();
}

void Dressing::wear(std::vector<std::string> outfit) {
    // Stored before the return below, so a choice made while one is underway replaces it, and
    // put_on() uses the latest.
    outfit_ = std::move(outfit);
    const CrowWardrobe* wardrobe = gameplay_->wardrobe;
    if (!wardrobe || underway())
        return;
    const bool shopping = gameplay_->ui && gameplay_->ui->page == "shop";
    // Only something not yet worn is worth the wait. Taking the hat off a crow with hat and scarf
    // leaves nothing new, so it happens at once.
    if (shopping &&
        !std::ranges::all_of(outfit_, [&](const std::string& id) { return wardrobe->is_worn(id); }))
        phase_ = Phase::SHOP;
    else
        gameplay_->wardrobe->set_outfit(outfit_);
}

void Dressing::process(double dt) {
    if (phase_ == Phase::SHOP && gameplay_->ui->page.empty())
        go_to_crow();
    else if (phase_ == Phase::COMES)
        come(dt);
    else if (phase_ == Phase::SHOWS && !gameplay_->interactions->camera->following())
        phase_ = Phase::NONE;  // the player has gone already
    else if (phase_ == Phase::SHOWS && word_.over(dt, gameplay_->director->is_busy())) {
        phase_ = Phase::NONE;
        gameplay_->interactions->camera->exit_follow();
    }
}

void Dressing::go_to_crow() {
    WorldInteractions& touches = *gameplay_->interactions;
    // With the view or the director taken, the clothes go on without the camera.
    const bool busy = gameplay_->rig->mode != CameraRig::Mode::ROOM ||
                      (touches.play && touches.play->active()) || gameplay_->director->is_busy();
    if (!touches.camera || busy)
        return put_on();
    touches.look_at_crow();
    phase_ = Phase::COMES;
    comes_s_ = 0.0;
}

void Dressing::come(double dt) {
    comes_s_ += dt;
    // At 0.2 s a still camera does not count yet, as its glide may not have begun; at 0.4 s it
    // does. After 3 s, or when the player has left the view, the clothes go on anyway.
    const bool there = comes_s_ > COMES_AFTER_S && !gameplay_->rig->gliding();
    if (!there && comes_s_ < COMES_WITHIN_S && gameplay_->interactions->camera->following())
        return;
    // put_on() sets the phase to NONE, so SHOWS has to be set after it.
    put_on();
    phase_ = Phase::SHOWS;
    word_.expect(LOOKS_S);
}

void Dressing::put_on() {
    phase_ = Phase::NONE;
    gameplay_->wardrobe->set_outfit(outfit_);
}

// Who strokes it stays.
void Dressing::input(InputEvent& event) {
    // Moving a mouse with no button held is not a touch and does not prolong the look.
    const bool hovers =
        event.kind == InputEvent::Kind::mouse_motion && event.button == MouseButton::none;
    if (phase_ == Phase::SHOWS && !hovers)
        word_.expect(LOOKS_S);
}
