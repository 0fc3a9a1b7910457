/*
 * Makes the crow celebrate a harvest, once the room shows it and it is free. A successful harvest
 * result sets pending_ and the level of gladness; process then calls wait_for_moment each frame
 * until that gives up, flaps once at work, or turns the crow to the viewer and starts the
 * celebration. From there clip_ended moves through queue_ clip by clip, while watch_interruption
 * deals with a clip that was pushed aside. Apart from this, the end of the pulling by hand may
 * turn the camera towards the crow.
 */
#include "features/garden/harvest_reaction.h"

#include <algorithm>
#include <array>

#include "features/crow/crow_behavior.h"
#include "features/crow_anim/crow_animator.h"
#include "features/garden/garden_service.h"
#include "features/garden/harvest_pop.h"
#include "features/garden/peanut_planter.h"
#include "features/household/household.h"
#include "features/talk_scenes/room_director.h"
#include "features/ui/world_ui.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"
#include "platform/space/camera.h"
#include "room/camera_rig.h"
#include "room/inspection.h"

namespace {

// One row for each yield tier, 0 to 3: the clips in playing order, the topic of its own and the
// length of the happy mood. An empty topic means the general one, and 0 seconds leaves the mood
// alone.
struct Gladness {
    std::vector<std::string> clips;
    const char* topic;
    float mood_s;
};
const std::array<Gladness, 4> GLADNESS{{
    {{"happy_hop"}, "", 0.0f},
    {{"happy_flap", "happy_hop"}, "s_harvest_plus_1", 3.0f},
    {{"happy_flap", "happy_hop", "spin"}, "s_harvest_plus_2", 4.5f},
    {{"happy_flap", "happy_hop", "spin", "happy_hop", "happy_flap"}, "s_harvest_plus_3", 6.0f},
}};

constexpr const char *ANY_TOPIC = "harvest_cheer", *FLAP = "happy_flap";
constexpr double TURNS_AFTER_S = 0.9;
constexpr float BACK_IN_ROOM_S = 0.6f, RESUME_S = 0.35f;

}  // namespace

void HarvestReaction::bind(Household& gameplay) {
    gameplay_ = &gameplay;
    crow_ = gameplay.behavior;
    // Without a crow nothing is connected, so pending_, work_clip_ and playing_ keep their start
    // values and process never reaches for crow_.
    if (!crow_)
        return;
    gameplay.garden->action_completed.connect(this, &HarvestReaction::harvested);
    crow_->animator->clip_finished.connect(this, &HarvestReaction::clip_ended);
    gameplay.harvest->finished.connect(this, [this] {
        if (gameplay_->inspection->active_id.empty())
            turn_to_crow();
        else
            after(TURNS_AFTER_S, [this] { turn_to_crow(); });
    });
}

// In the close-up nobody would see it cheer, nor from a corner of the room. Whoever can water the
// new seeds is left there: it cheers once they come back.
void HarvestReaction::turn_to_crow() {
    Inspection& room = *gameplay_->inspection;
    // In the room the camera stays if the crow is already in the picture. In a close-up it stays
    // for any other target, and for the peanut as long as watering is possible.
    const bool stays = room.active_id.empty() ? crow_in_picture()
                                              : room.active_id != HarvestPop::TARGET ||
                                                    gameplay_->garden->why_no_water().empty();
    if (!pending_ || !room.world_input_allowed() || stays)
        return;
    if (!room.active_id.empty())
        room.return_to_room();
    if (!room.rig().crop_on())
        return;
    // A narrow picture holds both only from between them, and must hold the crow.
    constexpr float TO_PLANTER = 0.36f, MOST_ASIDE_M = 0.26f;
    const Vec3 way = gameplay_->planter->global_position() - crow_->position();
    // Up to 0.72 m of sideways distance the share is 0.36; beyond that the shift is held at 0.26
    // m. A planter 0.5 m aside moves the view 0.18 m, one 1 m aside 0.26 m. The floor of 0.01
    // keeps the division from zero.
    const float share = std::min(TO_PLANTER, MOST_ASIDE_M / std::max(std::abs(way.x), 0.01f));
    room.rig().look_at_room_point(crow_->position() + way * share + UP * 0.2f);
}

bool HarvestReaction::crow_in_picture() const {
    constexpr float EDGE = 0.1f;
    const Camera& camera = *gameplay_->inspection->rig().camera;
    const Vec3 crow = crow_->position() + UP * 0.15f;
    const Vec2 share = camera.project(crow) / camera.view_size();
    // A point behind the camera can still project into the picture, so that is tested on its own.
    // Only the width counts: the crow must be between 10 and 90 percent of it.
    return !camera.behind(crow) && share.x > EDGE && share.x < 1.0f - EDGE;
}

void HarvestReaction::harvested(const GardenResult& result) {
    if (!result.ok || result.code != "peanuts_harvested")
        return;
    gladness_ = std::clamp(result.yield_tier, 0, 3);
    // A talk that runs now has waited for it, and is glad by itself.
    pending_ = !crow_->is_sleeping() && !gameplay_->director->is_busy();
    turned_ = false;
    room_delay_s_ =
        gameplay_->inspection->rig().mode == CameraRig::Mode::ROOM ? 0.0f : BACK_IN_ROOM_S;
}

void HarvestReaction::process(double frame_s) {
    const auto dt = static_cast<float>(frame_s);
    if (pending_)
        wait_for_moment(dt);
    if (!work_clip_.empty() && crow_->animator->current() != FLAP &&
        crow_->animator->current() != crow_->animator->default_clip())
        work_clip_.clear();  // its work has gone on without it
    if (!playing_.empty() && crow_->animator->current() != playing_)
        watch_interruption(dt);
    else
        stood_s_ = 0.0f;
}

// The checks run anew each frame, and a return with pending_ still set means trying again in the
// next one. Only a sleeping crow gives the wish up without any cheer.
void HarvestReaction::wait_for_moment(float dt) {
    const Inspection& room = *gameplay_->inspection;
    if (crow_->is_sleeping()) {
        pending_ = false;
        return;
    }
    const auto* harvest = gameplay_->modules->first_below<HarvestPop>();
    if (harvest && harvest->active())
        return;
    if (room.rig().mode != CameraRig::Mode::ROOM || room.window_mode() || !room.active_id.empty()) {
        // Set again in every frame away from the plain room view, so the 0.6 s begin only after
        // the return.
        room_delay_s_ = BACK_IN_ROOM_S;
        return;
    }
    if (!room.may_touch() || !gameplay_->ui->world_hud_available() ||
        gameplay_->director->is_busy())
        return;
    if ((room_delay_s_ -= dt) > 0.0f || !crow_->free_for(CrowWish::CHEER))
        return;
    if (!crow_->companion_mode.empty()) {
        pending_ = false;
        flap_at_work();
        return;
    }
    // Turning and cheering fall in different frames: once turned_ is set, all the checks above
    // must pass again before the crow celebrates.
    if (!turned_) {
        if (crow_->stop_for_user() && crow_->prepare_for_dialogue()) {
            crow_->present_to(crow_->viewer());
            turned_ = true;
        }
        return;
    }
    pending_ = turned_ = false;
    (void)says_something();  // a talk that cannot begin must not keep it from being glad
    celebrate();
}

bool HarvestReaction::says_something() {
    RoomDirector& director = *gameplay_->director;
    if (!director.initiative_allows("harvest_words"))
        return false;
    const std::string own = GLADNESS[static_cast<std::size_t>(gladness_)].topic;
    return director.start_topic(!own.empty() && director.content->is_available(own) ? own
                                                                                    : ANY_TOPIC);
}

void HarvestReaction::flap_at_work() {
    work_mode_ = crow_->companion_mode;
    // Has to be read before play, which replaces the current clip.
    work_clip_ = crow_->animator->current();
    crow_->animator->play(FLAP);
}

void HarvestReaction::celebrate() {
    const Gladness& how = GLADNESS[static_cast<std::size_t>(gladness_)];
    queue_ = how.clips;
    // Clips that this crow lacks are dropped. If none is left, there is no mood, no claim and no
    // signal either.
    std::erase_if(queue_, [this](const std::string& clip) { return !crow_->has_clip(clip); });
    if (queue_.empty())
        return;
    if (how.mood_s > 0.0f)
        crow_->animator->set_mood("happy", how.mood_s);
    if (queue_.size() > 1)
        crow_->claim(CLAIM, CrowClaims::PRIORITY_OBSERVE, CrowClaims::Kind::STAGED);
    // play_next takes the first clip out of queue_, so the signal needs a copy made before it.
    const std::vector<std::string> clips = queue_;
    play_next();
    celebrated.emit(gladness_, clips);
}

// Needs a queue_ that is not empty; the callers see to that.
void HarvestReaction::play_next() {
    playing_ = queue_.front();
    queue_.erase(queue_.begin());
    replayed_ = false;
    crow_->animator->play(playing_, 1.0f, true);
}

void HarvestReaction::end() {
    queue_.clear();
    playing_.clear();
    replayed_ = false;
    crow_->release(CLAIM);
}

void HarvestReaction::clip_ended(const std::string& clip) {
    if (clip == FLAP && !work_clip_.empty()) {
        const std::string before = std::exchange(work_clip_, "");
        // The earlier clip comes back only if the crow is still in the same mode and stands still;
        // otherwise it would overwrite what it does now.
        if (crow_->companion_mode == work_mode_ && !crow_->is_moving())
            crow_->animator->play(before);
    }
    if (clip != playing_ || playing_.empty())
        return;
    if (queue_.empty() || !crow_->free_for(CrowWish::CHEER))
        end();
    else
        play_next();
}

// Runs while another clip plays than the celebration wants. If the crow just stands for 0.35 s,
// the lost clip is played once more; if that one is lost too, the next in queue_ follows. Talk,
// other work or a last clip lost twice end it all.
void HarvestReaction::watch_interruption(float dt) {
    const std::string& clip = crow_->animator->current();
    const bool stands = clip == crow_->animator->default_clip() || clip == "idle_breath";
    if (!crow_->free_for(CrowWish::CHEER) || gameplay_->director->is_busy() || !stands ||
        (queue_.empty() && replayed_)) {
        end();
        return;
    }
    if ((stood_s_ += dt) < RESUME_S)
        return;
    stood_s_ = 0.0f;
    if (replayed_) {
        play_next();
    } else {
        replayed_ = true;
        crow_->animator->play(playing_, 1.0f, true);
    }
}
