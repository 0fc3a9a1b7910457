/*
 * Changes light, crow and scenery on the director's cues, and reports room_dark, eyes_moved and
 * eyes_found so that a waiting talk can go on. In the dark scene darken() borrows the lights, the
 * crow hops aside, tap() looks for its eyes, and process() brightens the room once the lamp is on
 * or the talk has moved on without it. The end of a topic, whichever it is, runs end_all(), which
 * undoes what is still borrowed. bind() has to come before the first frame, because process() uses
 * both pointers unasked.
 */
#include "features/talk_scenes/scene_moments.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "features/crow/crow_behavior.h"
#include "features/crow/crow_landing.h"
#include "features/crow/crow_station_resolver.h"
#include "features/crow_anim/crow_animator.h"
#include "features/household/household.h"
#include "features/talk_scenes/dark_room.h"
#include "features/talk_scenes/room_director.h"
#include "platform/base/numbers.h"
#include "platform/space/camera.h"
#include "platform/space/space_world.h"
#include "room/lamp_switch.h"
#include "sky/outside_vista.h"
#include "sky/room_lights.h"
#include "ui/tokens.h"

namespace {

constexpr float EYE_TAP_PX = 70.0f, SLOP_PT = 12.0f;
constexpr float DARKEN_S = 1.2f, BRIGHTEN_S = 1.0f;
constexpr double DARK_AFTER_S = 1.3;
// As far as one still has to look for it; only a step where there is no room.
constexpr float ASIDE_M[]{0.27f, -0.27f, 0.2f, -0.2f, 0.13f, -0.13f, 0.15f, -0.15f, 0.12f, -0.12f};
constexpr double BLINK_S = 0.6;
constexpr float BLINK_FADE_S = 0.12f, BLINK_DEPTH = 0.8f, SECRET_DEPTH = 0.55f;
constexpr float FAR_BLINK_S = 0.35f;
constexpr float SMOKE_LEANS = radians(16.0f), SMOKE_S = 1.1f;
constexpr const char* CUES[]{"dark_on",    "eyes_move", "find_eyes",  "dark_lamp",
                             "lamp_blink", "lamp_off",  "hill_blink", "smoke_leans"};

LampSwitch* lamp_of(const Household& gameplay) {
    return gameplay.world->find<LampSwitch>("Lamp/Controller");
}

}  // namespace

void SceneMoments::bind(Household& gameplay) {
    gameplay_ = &gameplay;
    director_ = gameplay.director;
    for (const char* cue : CUES) {
        // Another feature may have announced the same cue; it is listed once.
        if (std::ranges::find(director_->supported_cues, cue) == director_->supported_cues.end())
            director_->supported_cues.emplace_back(cue);
    }
    director_->cue_requested.connect(this, &SceneMoments::on_cue);
    director_->topic_finished.connect(
        this, [this](const std::string&, DialogueDirector::Status) { end_all(); });
}

void SceneMoments::on_cue(const std::string& cue) {
    if (cue == "dark_on") {
        darken();
    } else if (cue == "eyes_move") {
        move_eyes();
    } else if (cue == "find_eyes") {
        seeks_eyes_ = true;
    } else if (cue == "dark_lamp") {
        wants_lamp_ = true;
    } else if (cue == "lamp_blink") {
        dim(BLINK_FADE_S, BLINK_DEPTH);
        // If the talk ends within these 0.6 s, end_all() has undimmed already and this call finds
        // nothing to do.
        after(BLINK_S, [this] { undim(BLINK_FADE_S); });
    } else if (cue == "lamp_off") {
        // Has no timer of its own: the end of the topic brings the light back.
        dim(DARKEN_S, SECRET_DEPTH);
    } else if (cue == "hill_blink") {
        blink_far_lamp();
    } else if (cue == "smoke_leans") {
        lean_smoke();
    }
}

void SceneMoments::blink_far_lamp() {
    const auto* outside = gameplay_->world->find<OutsideVista>("OutsideVista");
    const MaterialRef windows = outside ? outside->material("ExteriorLitWindow") : nullptr;
    if (!windows)
        return;
    windows->set("lamp", 0.0f);
    after(FAR_BLINK_S, [windows] { windows->set("lamp", 1.0f); });
}

// Over its chimney, and back.
void SceneMoments::lean_smoke() {
    auto* smoke = gameplay_->world->find_below<Visual>("Smoke");
    if (!smoke)
        return;
    const Box puffs = smoke->local_bounds();
    // The pivot is the lower edge of the puffs on the side of the smallest x, not their middle.
    const Vec3 foot{puffs.min.x, puffs.min.y, puffs.center().z};
    smoke->tween()->run(3.0f * SMOKE_S, Ease::linear, [smoke, foot](float share) {
        // The squared sine begins and ends gently: 0 degrees at the start, 8 after a quarter, 16
        // halfway, and back to 0 after 3.3 s.
        const float lean = SMOKE_LEANS * std::pow(std::sin(PI * share), 2.0f);
        const Quat turn = Quat::axis_angle({0.0f, 0.0f, 1.0f}, -lean);
        // The offset keeps the foot where it is while the rest turns about it. With no lean left
        // this is the identity transform.
        smoke->set_transform({turn, foot - turn * foot});
    });
}

void SceneMoments::dim(float seconds, float depth) {
    // The dark room is darker than a dimmed one, and a second dimming would lose hold of the
    // first.
    if (dark_ || dim_)
        return;
    set_lamp(false);
    dim_ = &gameplay_->world->make<DarkRoom>("SceneDimRoom");
    dim_->enter(seconds, depth);
}

void SceneMoments::undim(float seconds) {
    if (!dim_)
        return;
    dim_->exit(seconds);
    // Let go of while it still fades, so that the next dimming need not wait for the end.
    dim_ = nullptr;
    give_lights_back();
}

void SceneMoments::set_lamp(bool on) {
    LampSwitch* lamp = lamp_of(*gameplay_);
    if (!lamp)
        return;
    // Remembers the first state alone. If the lamp burned, darkening stores true, and later calls
    // in the same scene do not overwrite it with false.
    if (!lamp_before_)
        lamp_before_ = lamp->is_on;
    if (lamp->is_on != on)
        lamp->toggle();
}

// Only borrowed: an app that is killed in the dark starts with the light that the player chose.
void SceneMoments::set_room_lights(bool on) {
    auto* lights = gameplay_->world->find<RoomLights>("LightingRig/RoomLights");
    if (!lights)
        return;
    if (!room_lights_before_)
        room_lights_before_ = lights->is_on();
    if (lights->is_on() != on)
        lights->toggle(RoomLights::Until::GIVEN_BACK);
}

void SceneMoments::give_lights_back() {
    if (lamp_before_)
        set_lamp(*lamp_before_);
    if (room_lights_before_)
        set_room_lights(*room_lights_before_);
    // Forgotten last: the calls above would otherwise note the scene's own light as the player's.
    // Empty again, they let the next scene take a fresh note.
    lamp_before_.reset();
    room_lights_before_.reset();
}

void SceneMoments::darken() {
    if (dark_)
        return;
    set_lamp(false);
    set_room_lights(false);
    dark_ = &gameplay_->world->make<DarkRoom>("SceneDarkRoom");
    dark_->enter(DARKEN_S);
    // The room is dark after 1.2 s; the talk hears of it a tenth of a second later.
    after(DARK_AFTER_S, [this] { director_->report_scene_event("room_dark"); });
    if (take_touches)
        take_touches(true);
    // Set just when somebody listens, so end_search() may call search_room without testing it.
    if (search_room)
        search_room(searches_ = true);
}

void SceneMoments::move_eyes() {
    CrowBehavior& crow = *gameplay_->behavior;
    const Vec3 here = crow.position();
    const Vec3 side = crow.anchor->global_transform().basis.x.flat().normalized();
    // From the widest step to the smallest, to either side of the crow. The first that is clear
    // and that its locomotion can reach is taken, so 0.12 m comes last.
    for (const float step : ASIDE_M) {
        const Vec3 there = here + side * step;
        if (!CrowLanding::clear(*gameplay_->world, crow,
                                there + UP * StationResolver::FIT_LIFT_M) ||
            crow.locomotion->choose_kind(here, there) == CrowLocomotion::Kind::NONE)
            continue;
        // Marks the hop as one of this scene; process() calls landed() when the crow stands still
        // again.
        hops_ = true;
        if (hush_steps)
            hush_steps(true);
        crow.move_to(there, CrowLocomotion::Kind::HOP);
        return;
    }
    // Nowhere to go. The talk is only about to wait for it.
    defer([this] { director_->report_scene_event("eyes_moved"); });
}

// It stays there: while it talks it has no life of its own.
void SceneMoments::landed() {
    end_hop();
    gameplay_->behavior->animator->play_action("blink");
    director_->report_scene_event("eyes_moved");
}

void SceneMoments::end_hop() {
    // Landing and the end of a talk both come here; the steps are given back their sound once.
    if (std::exchange(hops_, false) && hush_steps)
        hush_steps(false);
}

bool SceneMoments::tap(Vec2 point) {
    const Camera* camera = SpaceWorld::of(*gameplay_->world).camera();
    if (!seeks_eyes_ || !dark_ || !camera)
        return false;
    const std::vector<Vec2> eyes = dark_->eye_screen_points(*camera);
    // One eye within reach of the finger is enough.
    if (std::ranges::any_of(eyes, [&](Vec2 eye) { return distance(eye, point) <= EYE_TAP_PX; })) {
        seeks_eyes_ = false;
        end_search();
        director_->report_scene_event("eyes_found");
    }
    // A miss is swallowed as well, so that a search does not set off other things in the room.
    return true;
}

// A lift also comes as a last move: one that went nowhere is a tap.
bool SceneMoments::drag_pointer(Vec2 point) {
    return seeks_eyes_ && distance(point, start_) > Tokens::pt(*this, SLOP_PT);
}

void SceneMoments::process(double) {
    if (hops_ && !gameplay_->behavior->is_moving())
        landed();
    const bool waits = director_->waits_for("eyes_found");
    // True in the one frame in which the waiting ends, whether the player found the eyes or the
    // talk went on by itself.
    if (std::exchange(awaited_, waits) && !waits)  // it has told where it is
        end_search();
    const LampSwitch* lamp = lamp_of(*gameplay_);
    // Ends the dark when the lamp burns, or when a running talk no longer waits for it.
    if (wants_lamp_ && dark_ &&
        ((director_->is_busy() && !director_->waits_for("lamp_on")) || (lamp && lamp->is_on)))
        brighten();
}

void SceneMoments::end_search() {
    if (std::exchange(searches_, false))
        search_room(false);
}

void SceneMoments::brighten() {
    end_search();
    // Search and touches are given back before the dark is asked for, because end_all() also comes
    // here when the eyes are sought without a dark room.
    seeks_eyes_ = wants_lamp_ = false;
    if (take_touches)
        take_touches(false);
    if (!dark_)
        return;
    dark_->exit(BRIGHTEN_S);
    dark_ = nullptr;
    give_lights_back();
}

void SceneMoments::end_all() {
    end_hop();
    if (dark_ || seeks_eyes_)
        brighten();
    undim(BRIGHTEN_S);
}
