/*
 * Watches how many entries the session's collection holds and, once there are more, sends a mote
 * from before the camera into the tin. The listener on the session state merely switches
 * processing on; process then asks each frame whether the room is free, switches itself off and
 * starts the flight. Entries that arrive while it waits therefore share one flight.
 */
#include "features/record_player/kept_light.h"

#include "core/game_session.h"
#include "core/input_coordinator.h"
#include "features/household/household.h"
#include "features/record_player/record_light.h"
#include "features/room_set/tin_box.h"
#include "features/ui/world_ui.h"
#include "platform/space/camera.h"
#include "platform/space/space_world.h"

namespace {

constexpr Vec3 FROM{0.0f, -0.08f, -0.5f};  // before the eye
constexpr double GLOWS_S = 3.5, FADES_S = 3.0;

}  // namespace

void KeptLight::bind(Household& gameplay) {
    gameplay_ = &gameplay;
    set_processing(false);
    const auto kept = [&gameplay] {
        return gameplay.session->view("collection")["entries"].size();
    };
    kept_ = kept();
    gameplay.session->state_changed.connect(this, [this, kept](const auto&) {
        // The count is taken over whether it rose or fell, so entries that go away start nothing
        // and later gains are measured from the lower number.
        const std::size_t now = kept();
        const bool more = std::exchange(kept_, now) < now;
        // A picture of the room flies into the tin beside the shutter.
        if (more && !(gameplay_->ui && gameplay_->ui->shows(room_hud::Piece::SHUTTER)))
            set_processing(true);
    });
}

void KeptLight::process(double) {
    if (!InputCoordinator::room_is_free(*gameplay_->world))
        return;
    set_processing(false);
    start(flight_, fly());
}

Vec2 KeptLight::begins_at() const {
    const Camera* camera = SpaceWorld::of(*gameplay_->world).camera();
    return camera ? camera->project(camera->to_global(FROM)) : Vec2{};
}

Sequence KeptLight::fly() {
    auto* tin = gameplay_->world->find<TinBox>("TinBox");
    const Camera* camera = SpaceWorld::of(*gameplay_->world).camera();
    if (!tin || !camera)
        co_return;
    const Ref light = &gameplay_->world->make<RecordLight>("RecordLight");
    light->setup(*tin);
    // The mark of a page is used up here, so the next flight begins as a sheet again unless
    // follow_page is called anew.
    light->gather(camera->to_global(FROM), std::exchange(after_page_, false)
                                               ? RecordLight::Begins::AS_LIGHT
                                               : RecordLight::Begins::AS_SHEET);
    co_await seconds(GLOWS_S);
    // The light is checked after each wait, as it may have gone with the room meanwhile. A count
    // of 0 lets the leak under the lid fade before the node is freed.
    if (light)
        light->set_count(0);
    co_await seconds(FADES_S);
    if (light)
        light->free_later();
}
