#include "features/gameplay/leaving.h"

#include "core/game_session.h"
#include "core/input_coordinator.h"
#include "features/gameplay/talk_hookup.h"
#include "features/household/household.h"
#include "features/talk_scenes/room_director.h"
#include "platform/tree/input_event.h"
#include "room/camera_rig.h"
#include "room/inspection.h"

namespace {

constexpr double SAID_FOR_S = 60.0;

// Inspection hears the key later, and leads back to the room. A quiet hour at the window is as good
// as one in the room.
bool looks_closely(const Household& gameplay) {
    const CameraRig::Mode mode = gameplay.inspection->rig().mode;
    return mode != CameraRig::Mode::ROOM && mode != CameraRig::Mode::LISTEN &&
           !(mode == CameraRig::Mode::WINDOW && gameplay.in_focus()) &&
           gameplay.inspection->may_touch();
}

}  // namespace

// It joins before all that goes back by itself, and so hears a key after them.
void Leaving::bind(Household& gameplay) {
    gameplay_ = &gameplay;
    said_s_ = SAID_FOR_S;
    hear_unhandled_input();
}

void Leaving::process(double dt) {
    said_s_ += dt;
}

void Leaving::unhandled_input(InputEvent& event) {
    if (!event.is_cancel() || !gameplay_->initialized || looks_closely(*gameplay_))
        return;
    DialogueDirector& director = *gameplay_->director;
    if (director.is_busy()) {  // it waits for something in the room, or its bubble would have heard
        event.handled =
            director.content->topics[director.current_topic()]["moment"].to_text() != "onboarding";
        if (event.handled)
            director.close();
    } else if (gameplay_->in_focus()) {
        if (auto* talk = gameplay_->modules->first_below<TalkHookup>()) {
            talk->open_companion_menu();
            event.handled = director.is_busy();
        }
    } else {
        event.handled = say_goodbye();
    }
}

bool Leaving::say_goodbye() {
    RoomDirector& director = *gameplay_->director;
    if (said_s_ < SAID_FOR_S || !gameplay_->session->view("events").contains("onboarding_done") ||
        !InputCoordinator::room_is_free(*gameplay_->world) || director.placing() ||
        (director.can_remark && !director.can_remark()) || !director.say_goodbye())
        return false;
    said_s_ = 0.0;
    return true;
}
