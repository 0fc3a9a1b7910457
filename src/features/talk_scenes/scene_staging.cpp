/*
 * Brings the crow to the place a talk is set in, turns it to what is spoken of, and holds the talk
 * back meanwhile. bind() hangs two gates on the director: one puts off a whole topic until the
 * crow has arrived, the other holds a line while it is under way. Cues and requests feed the same
 * few waiting fields, which process() and walk() work off frame by frame, one errand at a time and
 * while the crow stands still. The claim marks a way as staged; it is taken in go_beside() and
 * given back when nothing is left to do. The tour of the tin runs beside all this.
 */
#include "features/talk_scenes/scene_staging.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

#include "core/input_coordinator.h"
#include "features/crow/crow_behavior.h"
#include "features/crow/crow_brain.h"
#include "features/crow/crow_spot.h"
#include "features/crow/crow_station_resolver.h"
#include "features/crow/crow_tend.h"
#include "features/crow_anim/crow_animator.h"
#include "features/household/household.h"
#include "features/room_set/tin_box.h"
#include "features/talk_scenes/first_sparkle.h"
#include "features/talk_scenes/room_director.h"
#include "features/talk_scenes/stage_hint.h"
#include "platform/base/numbers.h"
#include "platform/space/camera.h"
#include "platform/space/space_world.h"
#include "room/camera_rig.h"
#include "room/inspection.h"
#include "room/navigation_hud.h"
#include "room/room_solids.h"

namespace {

constexpr float AT_PLACE_M = 0.06f;
constexpr float HIDDEN = 0.4f;  // of the crow
constexpr double LONGEST_WAY_S = 15.0;
constexpr double LONGEST_PAUSE_S = 6.0;  // of a talk, while the crow is under way
constexpr double FACE_S = 2.0;
constexpr float OFF_BEAK_DEG = 43.0f, FACING = 0.15f;  // radians that nobody sees
constexpr const char* CLAIM = "talk_staging";
constexpr const char* TOUR_HINT = "点一下打开";
constexpr double ROOM_AGAIN_S = 3.0;  // in which the camera lets go of a crow that is sent away
constexpr double TOUR_AFTER_S = 1.4, TOUR_BACK_S = 0.35, STAY_WITHIN_S = 40.0, POSE_AFTER_S = 0.8;
constexpr const char* CUES[]{
    "go:peanut",    "go:tin",       "go:sill",   "look:desk", "look:peanut",
    "look:counter", "look:sparkle", "look:lamp", "look:cup",  "look:tear_calendar_01",
    "face:you"};

}  // namespace

void SceneStaging::bind(Household& gameplay, StageHint& hint) {
    gameplay_ = &gameplay;
    director_ = gameplay.director;
    crow_ = gameplay.behavior;
    hint_ = &hint;
    for (const char* cue : CUES) {
        if (std::ranges::find(director_->supported_cues, cue) == director_->supported_cues.end())
            director_->supported_cues.emplace_back(cue);
    }
    director_->cue_requested.connect(this, &SceneStaging::on_cue);
    director_->request_made.connect(this, &SceneStaging::on_request);
    director_->topic_started.connect(this, &SceneStaging::look_at_new_thing);
    // The gate that was there before is kept and asked first. The Ref becomes empty with this
    // node, so the director may go on without it.
    director_->line_gate = [me = Ref(this), before = director_->line_gate](const auto& line) {
        return (before && before(line)) || (me && me->hold_line());
    };
    // Once this node is gone, topics begin wherever the crow is.
    director_->place_gate = [me = Ref(this)](const std::string& topic) {
        return !me || me->place_gate(topic);
    };
}

bool SceneStaging::hold_line() {
    // Ways the crow takes for itself do not hold a line, just those under this claim.
    const bool under_way = crow_ && crow_->holds(CLAIM) && (on_its_way() || crow_->is_moving());
    // Starts the clock that process() runs; below 0 means that no line is held.
    if (under_way)
        held_s_ = 0.0;
    return under_way;
}

// Places.

SceneStaging::Spot SceneStaging::spot_of(std::string_view place) const {
    if (!crow_ || !crow_->spots)
        return {};
    // Both names mean the home spot on the desk.
    if (place == "you" || place == "desk") {
        const CrowSpot* home = crow_->spots->get_spot("desk.home");
        return home ? Spot{home->global_position(), home->global_position() + UP * 0.05f} : Spot{};
    }
    CrowStation station;
    if (place == "sill")
        station.kind = CrowStation::Kind::SILL;
    else
        station.props.emplace_back(place);
    // Any other name is taken for a prop, and the resolver finds a stand beside it. An empty Spot
    // means there is none; callers test whether stand is finite.
    const StationSpot found = StationResolver(*gameplay_->world, *crow_).resolve(station);
    if (!found.valid)
        return {};
    // Just the place to stand is changed for a new thing; the crow still looks at the same point.
    return {place == new_ ? seen_beside(found) : found.stand, found.look};
}

// The usual place beside a thing may lie behind the lamp. Of what is new the crow speaks in sight.
Vec3 SceneStaging::seen_beside(const StationSpot& spot) const {
    const StationResolver ways(*gameplay_->world, *crow_);
    const Camera* eye = SpaceWorld::of(*gameplay_->world).camera();
    auto* room = gameplay_->world->find<RoomSolids>("RoomSolids");
    const auto seen = [&](Vec3 stand) {
        // Low, middle and high on the body: each has to be in the picture with nothing in front of
        // it.
        return std::ranges::all_of(std::array{0.08f, 0.14f, 0.2f}, [&](float high) {
            const Vec3 body = stand + UP * high;
            return eye->in_view(body) && !room->between(ways.viewer(), body);
        });
    };
    // The tests for eye and room have to stand before seen(), which uses both without asking.
    if (!eye || !room || !spot.prop || seen(spot.stand))
        return spot.stand;
    // The first place in sight that the crow can reach from here. If there is none, the usual one
    // stays.
    for (const Vec3 place : ways.beside(spot.prop_id, *spot.prop))
        if (seen(place) && ways.reachable(crow_->position(), place))
            return place;
    return spot.stand;
}

bool SceneStaging::at_place(std::string_view place) const {
    const Spot spot = spot_of(place);
    return spot.stand.finite() && distance(spot.stand, crow_->position()) <= AT_PLACE_M;
}

bool SceneStaging::go_beside(std::string_view place) {
    const Spot spot = spot_of(place);
    if (!spot.stand.finite())
        return false;
    // A step under way is not broken off. The new goal is noted, the rest of the old way dropped,
    // and walk() sets out when the crow stands.
    if (crow_->is_moving()) {
        go_next_ = place;
        legs_.clear();
        return true;
    }
    // Already within 6 cm: that counts as success, but there are no legs and no claim.
    if (distance(spot.stand, crow_->position()) <= AT_PLACE_M)
        return true;
    legs_ = StationResolver(*gameplay_->world, *crow_).legs(crow_->position(), spot.stand);
    // False means that there is no such place or no way to it, and the caller goes on without the
    // walk.
    if (legs_.empty())
        return false;
    if (crow_->brain) {
        // What the crow tends at the moment is ended first, so that it does not compete with the
        // way.
        if (auto* stays = crow_->brain->find<CrowTend>("CrowTend"); stays && stays->active())
            stays->stop();
    }
    crow_->claim(CLAIM, CrowClaims::PRIORITY_STAGED, CrowClaims::Kind::STAGED);
    // After the last leg the crow gets up to two seconds to turn to the player.
    face_left_ = FACE_S;
    return true;
}

void SceneStaging::stop_walking() {
    // Drops what still lies ahead; the step in progress is not called off here.
    legs_.clear();
    go_next_.clear();
    crow_->release(CLAIM);
}

// What has just come into the room, if the topic is about that.
std::string SceneStaging::new_thing(const std::string& topic) const {
    // The topic has to be listed under on_placed. The first condition that names a placed thing
    // gives the answer, otherwise it is empty.
    if (dialogue::holds_text(director_->content->config["on_placed"], topic))
        for (const Json& need : director_->content->topics[topic]["when"]["all"].items())
            if (need.contains("placed"))
                return need["placed"].to_text();
    return "";
}

// What is new is spoken of beside it, while the player looks there and would see the crow.
std::string SceneStaging::place_of(const std::string& topic) const {
    const std::string thing = new_thing(topic);
    const Camera* eye = SpaceWorld::of(*gameplay_->world).camera();
    // The place beside the new thing is chosen if the crow is free to go, the stand is in view,
    // and less than 0.4 of the crow would be hidden. If one of these fails, the topic's own place
    // counts.
    if (!thing.empty() && eye && crow_->free_for(CrowWish::GO)) {
        const Vec3 stand = spot_of(thing).stand;
        if (stand.finite() && eye->in_view(stand) &&
            StationResolver(*gameplay_->world, *crow_).hidden(stand) < HIDDEN)
            return thing;
    }
    return director_->content->topics[topic]["place"].to_text();
}

// A topic that belongs somewhere waits until the crow is there. "False" tells the director that it
// will begin later.
bool SceneStaging::place_gate(const std::string& topic) {
    // begin_pending() starts the topic once more, and that comes through this gate again. The mark
    // lets it pass one time, even if the crow did not get quite there.
    if (std::exchange(arrived_for_, {}) == topic)
        return true;
    const Json& record = director_->content->topics[topic];
    // Set before place_of(), because spot_of() compares with it to choose a stand in sight.
    new_ = new_thing(topic);
    const std::string place = crow_ ? place_of(topic) : "";
    if (place.empty() || record["place_by_line"].to_bool())
        return true;
    // Asked again while the crow is on its way: still waiting, and the clock is not set back.
    if (topic == pending_)
        return false;
    // Without a way there the topic begins at once, where the crow is.
    if (at_place(place) || !go_beside(place))
        return true;
    pending_ = director_->place_pending = topic;
    // The start comes later, so the trial mark that holds now is kept for it.
    pending_trial_ = director_->runner->trial_next;
    pending_s_ = 0.0;
    // An ambient topic does not move the player's view.
    if (!record["ambient"].to_bool())
        look_ahead(spot_of(place).stand);
    return false;
}

// An upright phone would show the corner that the crow has just left.
void SceneStaging::look_ahead(Vec3 goal) {
    CameraRig& rig = gameplay_->inspection->rig();
    // Close-ups and a goal that is already in view are left as they are.
    if (rig.mode == CameraRig::Mode::ROOM && !rig.camera->in_view(goal))
        rig.look_at_room_point(goal);
}

// By a page that the player opened while the crow was on its way.
bool SceneStaging::covered() const {
    const auto* input = director_->input_access;
    return input && std::ranges::any_of(input->active_overlays(), [](const std::string& purpose) {
               return purpose != "dialogue" && purpose != "entry";
           });
}

void SceneStaging::begin_pending() {
    stop_walking();
    // The gate's mark is set and the pending topic cleared before the start. Were it still
    // pending, process() would take its own talk for another one that came first.
    arrived_for_ = std::exchange(pending_, {});
    director_->place_pending.clear();
    // Put back for this one start, and cleared right after it so that it does not reach the next
    // topic.
    director_->runner->trial_next = pending_trial_;
    director_->start_topic(arrived_for_);
    director_->runner->trial_next = false;
}

// Each frame, one thing after the other.

void SceneStaging::process(double dt) {
    // Before the test for the crow, since the tour does not need one.
    if (touring_)
        tour(dt);
    if (!crow_)
        return;
    if (room_left_ > 0.0) {
        // Ends early once the camera no longer follows; until then the request to let go is
        // repeated each frame for up to 3 s.
        room_left_ = camera && camera->following() ? room_left_ - dt : 0.0;
        if (room_left_ > 0.0)
            camera->exit_follow();
    }
    if (!pending_.empty()) {
        pending_s_ += dt;
        // The other talk wins: the waiting topic is dropped here, not put behind it.
        if (director_->is_busy()) {  // another talk came first
            pending_.clear();
            director_->place_pending.clear();
            stop_walking();
        } else if (pending_s_ > LONGEST_WAY_S && !crow_->manipulating && !covered()) {
            // After 15 s the topic begins wherever the crow has got to, unless it is handling
            // something or a page lies over the room.
            begin_pending();
        }
    }
    if (held_s_ >= 0.0) {
        held_s_ += dt;
        // Released on arrival, or after 6 s so that a long way does not stall the talk.
        if (held_s_ > LONGEST_PAUSE_S || (!crow_->is_moving() && !on_its_way())) {
            // Reset before the release: if that brings another line to the gate, the clock it
            // starts must not be wiped out afterwards.
            held_s_ = -1.0;
            director_->release_gated();
        }
    }
    if (!crow_->is_moving())
        walk(dt);
}

void SceneStaging::walk(double dt) {
    // The noted goal comes first. If the crow turns out to be there already, no legs result and
    // the steps below go on.
    if (!go_next_.empty() && go_beside(std::exchange(go_next_, {})) && !legs_.empty())
        return;
    if (!legs_.empty()) {
        const Vec3 next = legs_.front();
        // One leg for each call. A way of three legs takes three calls, and each waits until the
        // crow stands again.
        legs_.erase(legs_.begin());
        crow_->move_to(next);
        return;
    }
    // Before the pending topic and before facing the player, for this errand ends with the crow's
    // back to them.
    if (std::exchange(hook_due_, false))
        return show_back_and_hook();
    if (!pending_.empty()) {  // the camera will see to it that they face each other
        if (!covered())
            begin_pending();
        return;
    }
    if (face_left_ > 0.0) {
        // Tried again each frame until it works or the two seconds are over.
        face_left_ = face_you() ? 0.0 : face_left_ - dt;
        return;
    }
    // Given back last, so that the claim covers the turn to the player as well.
    if (crow_->holds(CLAIM))
        crow_->release(CLAIM);
    if (!stay_.empty())
        stay(dt);
}

// True when the crow shows itself to the player, or may not be asked to.
bool SceneStaging::face_you() {
    // A crow that may not be asked counts as done, or walk() would go on trying for the whole two
    // seconds.
    if (!crow_->free_for(CrowWish::SHOW_ITSELF))
        return true;
    const Vec3 eye = camera ? camera->final_eye() : crow_->viewer();
    const Vec3 way = (eye - crow_->position()).flat();
    // With the viewer straight above there is no direction to turn to.
    if (way.length() < 0.01f)
        return true;
    // The body stands 43 degrees off the line to the viewer, so the beak does not point right at
    // them.
    const float wanted = std::atan2(way.x, way.z) - radians(OFF_BEAK_DEG);
    const Vec3 ahead = crow_->anchor->global_transform().basis.z;
    // Brings the difference into half a turn either way. Wanted 3.0 and ahead -3.0 differ by 6.0,
    // which becomes about -0.28: a small turn, not nearly a whole one.
    const float off = std::remainder(wanted - std::atan2(ahead.x, ahead.z), TAU);
    // Within 0.15 radians, about 9 degrees, the body stays as it is.
    if (std::abs(off) < FACING)
        crow_->face_viewer(eye);
    else if (crow_->is_moving())
        return false;
    else
        crow_->present_to(eye, OFF_BEAK_DEG);
    return true;
}

// What a line asks for.

void SceneStaging::on_cue(const std::string& cue) {
    if (!crow_)
        return;
    // Just starts the clock; walk() does the turning once the legs are done.
    if (cue == "face:you")
        face_left_ = FACE_S;
    else if (cue.starts_with("go:"))
        go_beside(cue.substr(3));
    else if (cue.starts_with("look:"))
        look(std::string_view(cue).substr(5));
    else if (cue == "tin_rattle")
        look("tin");
}

// The announced one, or any that is there.
Vec3 SceneStaging::sparkle() const {
    const auto* first = director_->find<FirstSparkle>("FirstSparkle");
    const Vec3 announced = first ? first->place() : Vec3::none();
    // With neither of them the point is not finite, and look() leaves the crow as it is.
    return announced.finite() || !any_sparkle ? announced : any_sparkle();
}

void SceneStaging::look(std::string_view at) {
    constexpr Vec2 COUNTER{0.12f, 0.08f};  // shares of the screen
    constexpr float HEAD_M = 0.15f;
    Vec3 point = Vec3::none();
    if (at == "counter") {
        if (const Camera* eye = SpaceWorld::of(*gameplay_->world).camera()) {
            // The counter is a spot on the screen, not in the room. The ray through 12 and 8
            // percent of the view is followed as far as the crow's head is from the camera, which
            // gives a point at a like distance.
            const Vec3 head = crow_->position() + UP * HEAD_M;
            point = eye->ray(eye->view_size() * COUNTER).at(distance(eye->global_position(), head));
        }
    } else if (at == "sparkle") {
        point = sparkle();
    } else if (const Inspection::Entry* thing = gameplay_->inspection->find_target(at)) {
        point = thing->node->to_global(thing->target.focus_point);
    } else {
        point = spot_of(at).look;
    }
    if (point.finite())
        crow_->face_point(point);
}

// What has just come into the room is looked at while the crow speaks of it, unless it speaks with
// the player.
void SceneStaging::look_at_new_thing(const std::string& topic) {
    constexpr double TURNS_TO_PLAYER_S = 0.9;
    const std::string thing = new_thing(topic);
    if (!crow_ || director_->is_listening() || thing.empty())
        return;
    after(TURNS_TO_PLAYER_S, [this, topic, thing] {
        // In these 0.9 s the talk may have changed or the crow set off; then the glance is left
        // out.
        if (director_->current_topic() == topic && !crow_->is_moving())
            look(thing);
    });
}

// What the player chose in the end.

void SceneStaging::on_request(const std::string& request) {
    if (request == "stay_sunbathe" || request == "stay_sill_sun") {
        // Either request accepts both stations, with the first preferred. For 40 s walk() looks
        // for a chance.
        stay_ = {"relax.sunbathe", "relax.sill"};
        stay_left_ = STAY_WITHIN_S;
    } else if (request == "hook_now") {
        hook_now();
    } else if (request == "tin_tour") {
        const auto hold = [this](bool on) {  // or it would go by way of the whole room
            if (hold_talk)
                hold_talk(on);
        };
        // Held before the wait and let go after the tour has begun, so that there is no gap
        // between talk and close-up.
        hold(true);
        after(TOUR_AFTER_S, [this, hold] {
            start_tour();
            hold(false);
        });
    } else if (request.starts_with("go_")) {
        room_left_ = ROOM_AGAIN_S;
        go_beside(request.substr(3));
    }
}

void SceneStaging::stay(double dt) {
    stay_left_ -= dt;
    auto* stays = crow_->brain ? crow_->brain->find<CrowTend>("CrowTend") : nullptr;
    if (stay_left_ <= 0.0 || !stays)
        return stay_.clear();
    const auto offers = stays->options(stay_.front());
    // Goes by the order in stay_, not by that of the offers: if both are offered, relax.sunbathe
    // is taken.
    const auto wanted = std::ranges::find_if(stay_, [&](const std::string& id) {
        return std::ranges::any_of(offers, [&](const CrowTend::Offer& offer) {
            return offer.station && offer.station->id == id;
        });
    });
    // Nothing on offer yet; the next frame asks again until the time is up.
    if (wanted == stay_.end())
        return;
    // Busy at another station: that has to end before the wanted one can start.
    if (stays->active() && stays->station_id != *wanted)
        stays->stop();
    // Being there already is enough. Otherwise start() stands last in the chain, so it is tried
    // when the other conditions hold.
    if (stays->active() || (crow_->activity_allowed("tend") && crow_->ambient_allowed() &&
                            crow_->prepare_for_dialogue() && stays->start(*wanted))) {
        crow_->brain->activity = "tend";
        stay_.clear();
    }
}

// The crow goes to where its next story is set, turns its back and begins to murmur.
void SceneStaging::hook_now() {
    if (!crow_) {
        director_->consider_main_hook();
        return;
    }
    if (director_->long_talk_today())
        return;
    const std::vector<std::string> queued = director_->queued_mains();
    if (queued.empty()) {
        director_->consider_main_hook();
        return;
    }
    // An entry without a pose, or no entry for this scene, must not inherit the pose of an earlier
    // hook.
    hook_pose_.clear();
    for (const Json& entry : director_->mainline().items()) {
        if (entry["scene"].to_text() == queued.front())
            hook_pose_ = entry["pose"].to_text();
    }
    // A story without a place is set at the home spot.
    const std::string place = director_->content->topics[queued.front()]["place"].to_text("you");
    if (!at_place(place) && go_beside(place)) {
        // go_beside() has just asked for a turn to the player. That would follow the hook and undo
        // the turned back, so it is taken out again.
        face_left_ = 0.0;
        hook_due_ = true;
    } else {
        show_back_and_hook();
    }
}

void SceneStaging::show_back_and_hook() {
    // The viewer mirrored through the crow: with the crow at x = 1 and the viewer at x = 3 this
    // gives -1, right behind it. The height is the crow's own, so it turns without tilting.
    const Vec3 crow = crow_->position(), away = 2.0f * crow - crow_->viewer();
    crow_->turn_to({away.x, crow.y, away.z});
    if (!hook_pose_.empty()) {
        after(POSE_AFTER_S, [this] {
            // A talk that is running by then goes before the pose.
            if (!director_->is_busy())
                crow_->animator->play_action(hook_pose_);
        });
    }
    director_->consider_main_hook();
}

// The tin, close by: its lid wants to be opened.
void SceneStaging::start_tour() {
    Inspection* inspection = gameplay_->inspection;
    const auto* entry = inspection ? inspection->find_target("tin") : nullptr;
    // The tour is left out, not put off, when it cannot begin now.
    if (!entry || director_->is_busy() || !gameplay_->tin)
        return;
    inspection->active_id = "tin";
    inspection->set_window_mode(false);
    inspection->rig().focus_target(entry->target, *entry->node);
    if (auto* hud = gameplay_->world->find<NavigationHud>("NavigationHUD"))
        hud->refresh();
    // Set last, after the checks, so tour() can count on the inspection being there. Both marks
    // start afresh for a second tour.
    touring_ = true;
    looked_in_ = false;
    toured_s_ = 0.0;
}

// Until the player has looked inside and has shut it again.
void SceneStaging::tour(double dt) {
    Inspection& inspection = *gameplay_->inspection;
    const bool there = inspection.in_close_up("tin") && !director_->is_busy();
    const bool reads = covered();
    // A page over the room during the tour counts as a look inside, and that stays so after it is
    // shut.
    looked_in_ = looked_in_ || reads;
    hint_->show(there && !looked_in_ ? TOUR_HINT : "");
    // Runs once the player has looked in and the page is gone; opening it again sets the clock
    // back to 0.
    toured_s_ = looked_in_ && !reads ? toured_s_ + dt : 0.0;
    if (there && toured_s_ < TOUR_BACK_S)
        return;
    touring_ = false;
    // If the player has left the close-up or a talk has begun, the camera is not moved from here.
    if (there)
        inspection.return_to_room();
}
