/*
 * Assembles the room and keeps it in step with the saved profile. ready collects the nodes that
 * exist and defers initialize, which makes services, crow, talk and interface in dependency order.
 * From then on a change of the session's state runs through follow_profile to refresh_scene, while
 * process syncs the garden once a second. The arrival starts at the end of initialize, or by way
 * of complete_box_entry when an entry scene is active.
 */
#include "features/gameplay/gameplay.h"

#include <algorithm>
#include <cassert>

#include "core/arrival.h"
#include "core/boot_mark.h"
#include "features/collection/collection_service.h"
#include "features/companionship/companion_session.h"
#include "features/crow/crow_behavior.h"
#include "features/crow_anim/crow_animator.h"
#include "features/crow_wear/crow_wardrobe.h"
#include "features/crow_wear/wearables.h"
#include "features/edit_mode/room_things.h"
#include "features/gameplay/gameplay_dialogue.h"
#include "features/gameplay/gameplay_modules.h"
#include "features/gameplay/pages.h"
#include "features/garden/garden_service.h"
#include "features/garden/peanut_planter.h"
#include "features/room_set/room_defaults.h"
#include "features/shop/dressing.h"
#include "features/shop/shop_service.h"
#include "features/sparkle/companionship.h"
#include "features/talk_scenes/room_director.h"
#include "features/touch/world_interactions.h"
#include "features/ui/world_ui.h"
#include "features/window/curtain_wind.h"
#include "platform/space/space_node.h"
#include "platform/tree/scene_tree.h"
#include "room/camera_rig.h"
#include "ui/draft.h"
#include "ui/privacy_notice.h"

namespace {

constexpr double AFTER_HOUR_S = 15.0;

}  // namespace

void Gameplay::ready() {
    world = parent();
    session = world->find<GameSession>("GameSession");
    assert(session && "a room with a profile");
    rig = world->find<CameraRig>("CameraRig");
    planter = world->find<PeanutPlanter>("PeanutPlanter");
    boot_mark("scene_ready");
    // Deferred, so the setup runs after this call has returned and not in the middle of it.
    defer([this] { initialize(); });
}

template <typename T>
T& Gameplay::make_service(const char* label) {
    // The session is bound before the service is handed out, so later steps get one that can
    // already read the profile.
    T& service = make<T>(label);
    service.bind_session(*session);
    return service;
}

// One pass within one frame, so nobody sees a half-made room. The order matters: each step may use
// what the ones before it made.
void Gameplay::initialize() {
    Draft::lie_beside(session->storage->path);
    garden = &make_service<GardenService>("GardenService");
    shop = &make_service<ShopService>("ShopService");
    collection = &make_service<CollectionService>("CollectionService");
    companionship = &make_service<Companionship>("Companionship");
    auto* anchor = world->find<SpaceNode>("CrowAnchor");
    // A room without a crow is allowed: animator, wardrobe and behavior are then not made here,
    // and later steps test for them.
    if (Node* crow = anchor ? anchor->find("Crow") : nullptr) {
        animator = &crow->make<CrowAnimator>("CrowAnimator");
        wardrobe = &crow->make<CrowWardrobe>("CrowWardrobe");
        behavior = &world->add(std::make_unique<CrowBehavior>());
        behavior->bind(*anchor, *animator);
    }
    boot_mark("crow_ready");

    join_room_things();
    add_room_modules(*this);
    economy_setup();
    things->refresh();
    room_defaults->install();
    things->bring_back();
    boot_mark("room_ready");

    director = &add_dialogue(*this);
    director->cue_requested.connect(this, &Gameplay::on_cue);
    director->topic_started.connect(garden, [this](const std::string& topic) {
        if (topic == "s_onb_3")  // the first meeting ends with a harvest
            garden->ripen_for_first_harvest();
    });
    // Asked anew on each call, so the talk gets the rate that holds at that moment.
    director->extra_facts = [this] {
        return Json::object({{"sparkles_per_drop", companionship->sparkles_per_drop()}});
    };
    ui = &add(std::make_unique<WorldUi>(*this));
    offer_pages(*ui);
    make<PrivacyNotice>("PrivacyNotice");
    boot_mark("ui_ready");

    if (behavior)
        behavior->setup_life();

    // Connected after the setup steps, because follow_profile needs the things, the shop and the
    // rest to exist. The refresh_scene below catches up with whatever changed before.
    session->state_changed.connect(this, &Gameplay::follow_profile);
    initialized = true;
    add_late_modules(*this);
    interactions->chrome = ui;
    garden->sync_growth();
    refresh_scene();
    Wearables::put_away();
    boot_mark("game_ready");
    start(mark_first_frames());
    const auto* entry = world->find<Arrival>(Arrival::NODE);
    if (auto_arrive && !PrivacyNotice::tool_run() && !arguments().has("--qa") &&
        !(entry && entry->active())) {
        // Where nobody opens the box for the player, it has been open all along.
        director->note_event("box_opened");
        start_arrival();
    }
}

void Gameplay::show_crow(bool on) {
    if (Node* crow = world->find("CrowAnchor/Crow"))
        crow->set_visible(on);
}

void Gameplay::start_arrival() {
    const Json& events = session->view("events");
    // On a first visit the crow stays hidden until the box has been opened. A read-only visit
    // cannot record that, so it shows the crow at once.
    show_crow(session->read_only || events.contains("met") || events.contains("box_opened"));
    if (companion_session && companion_session->phase() != CompanionSession::Phase::IDLE) {
        // The app was killed in a quiet hour, which goes on first. What the crow has to tell waits,
        // also for what it says at the end.
        companion_session->ended.connect_once(this, [this](const CompanionSession::Result&) {
            // The whole method runs again, so an hour begun within these 15 seconds is waited out
            // as well.
            after(AFTER_HOUR_S, [this] { start_arrival(); });
        });
        return;
    }
    director->arrive();
}

// Records the opening before showing the crow. False means that the save failed: the crow has not
// been shown here, no talk has been started, and the call can be repeated. If the event is already
// recorded, its first time stays and the call goes straight on to the talk.
bool Gameplay::complete_box_entry() {
    if (session->read_only) {
        // Nothing can be saved in this visit, and it goes on all the same.
        show_crow(true);
        director->report_scene_event("box_opened", true);
    } else if (!session->view("events").contains("box_opened")) {
        // The section is copied and extended, so the commit keeps the events that were there
        // before.
        Json events = session->section("events");
        events.set("box_opened", Json::object({{"at", session->clock.now_unix()}}));
        if (!session->commit_sections({{"events", events}}))
            return false;
        show_crow(true);
    }
    if (!director->is_busy())
        director->arrive();
    return true;
}

// Once a second is enough for what grows for hours.
void Gameplay::process(double dt) {
    if (!initialized)
        return;
    tick_ += dt;
    if (tick_ >= 1.0) {
        // Reset to zero, not reduced by one: a frame of 2.5 s gives one sync, and the rest is
        // dropped.
        tick_ = 0.0;
        // Taken before the sync, which may bring the planter to a new stage within the call. The
        // comparison below then sees, say, 1 become 2 and plays the rise.
        const int stage = planter ? planter->growth_stage() : 0;
        garden->sync_growth();
        if (planter && planter->growth_stage() > stage && !reduce_motion())
            planter->come_up();
    }
}

void Gameplay::notice(Notice what) {
    // Time has passed while the app was away, so growth is caught up at once without waiting for
    // the next tick.
    if (initialized && what == Notice::resumed)
        garden->sync_growth();
}

void Gameplay::follow_profile(const std::vector<std::string>& sections) {
    refresh_scene();
    // The scene is refreshed after any change, but listeners to the layout hear of it just when
    // the layout or the inventory was touched.
    if (std::ranges::count(sections, "layout") || std::ranges::count(sections, "inventory"))
        things->layout_changed.emit();
}

// Brings the room in line with the profile.
void Gameplay::refresh_scene() {
    things->refresh();
    dressing->wear(shop->worn_ids());
    if (auto* wind = world->find<CurtainWind>("CurtainWind"))
        wind->use_saved_style(shop->current_curtain_style());
    const Json& plant = session->view("garden");
    if (planter)
        planter->show_growth(static_cast<int>(plant["stage"].to_int()), plant["planted"].to_bool());
}

Sequence Gameplay::mark_first_frames() {
    // These waits put the mark after several frames have run, not at the end of the setup.
    co_await seconds(0.0);
    co_await frames(3);
    boot_mark("first_frames");
}

GameSession::EraseResult Gameplay::erase_all_data(const std::string& root) {
    // Drafts are cleared and the scene is reloaded only after a successful erase; on failure both
    // stay as they are and the caller gets the result to show.
    GameSession::EraseResult result = session->erase_all_data(root);
    if (result.ok)
        Draft::clear_all("");  // also what never reached the disk
    if (result.ok && tree()->current_scene())
        tree()->reload_scene();  // the app's first scene, which made way for the room
    return result;
}
