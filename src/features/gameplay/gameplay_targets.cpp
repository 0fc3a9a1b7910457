// What `Gameplay` does about the things that the player taps and looks at.
#include <algorithm>

#include "features/collection/collection_service.h"
#include "features/crow/crow_behavior.h"
#include "features/crow_anim/crow_animator.h"
#include "features/gameplay/gameplay.h"
#include "features/room_set/tin_box.h"
#include "features/talk_scenes/room_director.h"
#include "features/touch/world_interactions.h"
#include "features/ui/world_ui.h"
#include "room/inspection.h"
#include "room/lamp_switch.h"
#include "room/placement.h"
#include "room/tap_feedback.h"

RoomGestures* Gameplay::room_gestures() {
    // Until initialization is done the caller gets null, even if the interactions already exist.
    return initialized ? interactions : nullptr;
}

bool Gameplay::drags_past_edge() const {
    // An active placement counts as such a drag too, but without interactions the answer is false
    // whatever the placement does.
    return interactions && (interactions->drags_past_edge() || (placement && placement->active));
}

bool Gameplay::holds_view() const {
    return director && director->meeting_in_progress();
}

bool Gameplay::closeup_switch_locked() const {
    return interactions && interactions->focusing();
}

void Gameplay::join_room_things() {
    inspection = world->find<Inspection>("Inspection");
    placement = world->find<Placement>(Placement::NODE);
    tin = world->find<TinBox>("TinBox");
    // The placement and the tin are looked up before this return, so they are set even in a world
    // without an inspection.
    if (!inspection)
        return;
    // Activations that do not come from the player stop here and never reach the director.
    // `open_closeup` passes true, so it counts as a tap.
    inspection->target_activated.connect(this, [this](const std::string& id, bool user_tap) {
        if (user_tap)
            director->on_object(id);  // for some the crow has a word
    });
    inspection->answer_for("tin", *this, {.tapped = [this] { open_tin(); }});
    inspection->answer_for("lamp", *this, {.tapped = [this] { lamp_switched(); }});
    if (behavior)
        inspection->answer_for(
            "crow", *behavior, {.tapped = [this] {
                inspection->find_target("crow")->feedback->reset();  // it answers with its own body
                behavior->light_touch(behavior->viewer());
            }});
}

bool Gameplay::open_closeup(const std::string& id) {
    // These checks come before anything is changed, so a refused call leaves watching and
    // following as they were.
    if (!inspection || !inspection->find_target(id) || !inspection->may_touch())
        return false;
    if (interactions->window && interactions->window->watching_with_crow())
        interactions->window->stop_watching();
    if (interactions->camera && interactions->camera->following())
        interactions->camera->exit_follow();
    inspection->activate(id, true);
    return true;
}

void Gameplay::lamp_switched() {
    const auto* lamp = world->find<LampSwitch>("Lamp/Controller");
    const bool on = lamp && lamp->is_on;
    // A missing lamp counts as off. The state is set before the event goes out, so whatever the
    // event starts can already read "on".
    director->objects.set("lamp", on ? "on" : "off");
    if (on)
        director->report_scene_event("lamp_on");
}

// A story may wait for the player to look inside.
void Gameplay::open_tin() {
    if (!tin)
        return;
    // Asked once, before anything opens, so that every later step goes by the same answer.
    const bool awaited = director->waits_for("tin_opened");
    // A tap on an open tin shuts it only when no page is showing and no story waits for it.
    if (tin->opened() && !awaited && ui->page.empty()) {
        tin->shut();
        return;
    }
    if (!awaited) {
        ui->open_panel(CollectionService::records_enabled() ? "collection" : "tin");
        // An empty page after the call means that the panel did not open, so the tin stays as it
        // is and only rattles.
        if (ui->page.empty()) {
            tin->rattle();  // nothing would shut it without its page
            return;
        }
    }
    tin->open();
    // A waiting story gets the open tin without a panel, and hears of it only after the tin was
    // told to open.
    if (awaited)
        director->report_scene_event("tin_opened");
}

// What happens in the room while the crow speaks.
void Gameplay::on_cue(const std::string& cue) {
    if (tin && (cue == "tin_rattle" || cue == "tin_glow")) {
        tin->rattle();
    } else if (cue == "crow_tumble_out") {
        // Each part is looked up separately, so a missing tin does not keep the crow from
        // appearing.
        if (tin)
            tin->open();
        if (Node* crow = world->find("CrowAnchor/Crow"))
            crow->set_visible(true);
        if (auto* found = inspection ? inspection->find_target("crow") : nullptr)
            found->feedback->play(true);
    }
}
