/*
 * Keeps the crow's rest on its cushion as a set of phases with one countdown, `left_s_`, which
 * enter() starts. bind() has to come first: it finds cushion and crow, lowers the rest spot into
 * the cushion and offers the top as a surface. Each frame process() first sees to a move of the
 * cushion that waits for the crow, then lets the crow sink in, and then either releases the
 * cushion because the crow is off it or hands over to go_on(), which moves the phases along.
 */
#include "features/companionship/nest_keeper.h"

#include <algorithm>
#include <cmath>

#include "features/companionship/soft_cushion.h"
#include "features/crow/crow_behavior.h"
#include "features/crow/crow_brain.h"
#include "features/crow/crow_landing.h"
#include "features/crow/crow_spot.h"
#include "features/crow/crow_station_resolver.h"
#include "features/crow_anim/crow_animator.h"
#include "features/household/household.h"
#include "features/talk_scenes/room_director.h"
#include "features/touch/world_interactions.h"
#include "features/ui/world_ui.h"
#include "platform/base/frame_step.h"
#include "platform/base/numbers.h"
#include "platform/device/arguments.h"
#include "platform/space/space_node.h"
#include "room/inspection.h"
#include "room/placement.h"

namespace {

constexpr float PERCH_S = 35.0f;
// Between the two the crow counts as off the cushion, but not yet as far enough away for the
// cushion to be moved.
constexpr float ON_IT_M = 0.035f, LEFT_M = 0.05f;
constexpr float STEP_OFF_S = 0.25f;
constexpr Vec2 RADII{0.14f, 0.112f};  // of its top, where the crow may stand

}  // namespace

void NestKeeper::bind(Household& gameplay) {
    gameplay_ = &gameplay;
    crow_ = gameplay.behavior;
    prop_ = gameplay.world->find_below<SoftCushion>(SoftCushion::ID);
    if (!prop_ || !crow_)
        return;
    spot_ = prop_->find<SpaceNode>("CrowSpot");
    // From here on rest_point() lies 3.5 cm inside the cushion. Binding the same cushion twice
    // would lower it twice.
    spot_->set_position(spot_->position() - UP * SINK_M);
    crow_->nest = this;

    if (auto* placement = gameplay.world->find<Placement>(Placement::NODE)) {
        PlacementSurface top;
        top.surface_id = SURFACE;
        top.display_name = "软窝顶面";
        top.surface_kind = "crow_rest";
        top.anchor_path = std::string(SoftCushion::ID) + "/" + SoftCushion::TOP;
        // As deep as the lowered spot, so that whoever snaps to the centre of this surface ends at
        // rest_point().
        top.origin = -UP * SINK_M;
        top.extent = RADII * 2.0f;
        top.support_owner = prop_.get();
        top.inner_ellipse = RADII;
        top.snap_to_rest_center = true;
        placement->add_surface(std::move(top));
        placement->begin_guards.push_back(
            [this](const std::string& id) { return may_be_moved(id); });
    }
    // Now that the cushion can be rested on, the crow may be found there again.
    defer([this] {
        // The stored pose is only tried when the session names the cushion, and only counts if it
        // puts the crow within ON_IT_M.
        const Json& rested = gameplay_->session->view("metadata")["crow_state"];
        if (!arguments().has("--qa") &&
            (rested["spot_id"].to_text() == "cushion.nest" ||
             rested["surface_id"].to_text() == SURFACE) &&
            crow_->brain->restore_resting_pose() && away_m() <= ON_IT_M)
            found_there();
    });
}

bool NestKeeper::occupied() const {
    return prop_ && prop_->occupied();
}

// STANDING is left out: the crow is still on top then, but upright, so prepare_to_leave() lets it
// go at once.
bool NestKeeper::controls_pose() const {
    return phase_ == Phase::SETTLING || phase_ == Phase::PERCHING || phase_ == Phase::SLEEPING ||
           phase_ == Phase::RISING;
}

Vec3 NestKeeper::rest_point() const {
    return spot_ ? spot_->global_position() : Vec3::none();
}

// Its left side to the player: from the right, a sleeping crow is a heap of feathers.
float NestKeeper::best_yaw() const {
    const Vec3 way = crow_->viewer() - rest_point();
    // With the player straight along +z the first term is 0, and the crow turns to -43 degrees.
    return std::atan2(way.x, way.z) - radians(43.0f);
}

float NestKeeper::away_m() const {
    return distance(crow_->position(), rest_point());
}

bool NestKeeper::available() const {
    const Node* model = prop_ ? prop_->find("Model") : nullptr;
    return prop_ && prop_->visible_in_tree() && (!model || model->visible()) && !suspended_ &&
           !carried && !gameplay_->inspection->placing();
}

void NestKeeper::enter(Phase next, float seconds, const char* clip) {
    // Clears `naps_` as well, so a nap has to be marked after this call.
    phase_ = next;
    left_s_ = seconds;
    naps_ = false;
    crow_->animator->set_breathing(true);
    crow_->animator->play(clip);
}

// True means that the crow may go now. Otherwise the rise is started or still running, and the
// caller asks again until go_on() has reached STANDING.
bool NestKeeper::prepare_to_leave() {
    if (phase_ == Phase::RISING)
        return false;
    if (!controls_pose())
        return true;
    const float lead_in_s = crow_->animator->lead_in_seconds();
    enter(Phase::RISING, crow_->locomotion->seconds("cushion_rise") + lead_in_s, "cushion_rise");
    return false;
}

// Does not go through enter(), so no new time is set: coming from a perch, the sleep lasts until
// something ends it.
bool NestKeeper::sleep() {
    if (!occupied() || phase_ == Phase::RISING)
        return false;
    phase_ = Phase::SLEEPING;
    const std::string& clip = crow_->animator->current();
    // A crow already on its back stays so and is not rolled again; only the clip that gets it up
    // does not count.
    if (clip.starts_with("cushion_belly_") && clip != "cushion_belly_rise")
        return true;
    Random random;
    if (random.chance(belly_up_chance) && crow_->has_clip("cushion_belly_roll"))
        return crow_->animator->play("cushion_belly_roll");
    return crow_->animator->play("cushion_sleep");
}

bool NestKeeper::nap(float seconds) {
    if (phase_ != Phase::PERCHING || !crow_->has_clip("cushion_belly_roll"))
        return false;
    enter(Phase::SLEEPING, seconds, "cushion_belly_roll");
    return naps_ = true;
}

bool NestKeeper::wake() {
    // Back to a full perch of 35 s, after which go_on() makes the crow get up by itself.
    if (phase_ != Phase::SLEEPING)
        return false;
    enter(Phase::PERCHING, PERCH_S, "cushion_idle");
    return true;
}

void NestKeeper::release() {
    if (occupied())
        prop_->set_occupied(false);
    phase_ = Phase::IDLE;
    left_s_ = 0.0f;
}

void NestKeeper::found_there() {
    prop_->set_occupied(true);
    crow_->locomotion->restore_pose(rest_point(), best_yaw());
    enter(Phase::PERCHING, PERCH_S, "cushion_idle");
}

bool NestKeeper::request_perch() {
    if (!available() || !crow_->companion_mode.empty() || !crow_->prepare_for_dialogue())
        return false;
    const Node& world = *gameplay_->world;
    const StationResolver places(world, *crow_);
    const auto can_go = [&](Vec3 from, Vec3 to) {
        return crow_->locomotion->choose_kind(from, to, false) != CrowLocomotion::Kind::NONE;
    };
    // Room is checked above the cushion's top, because the rest point itself is inside the
    // cushion.
    const Vec3 land = rest_point() + UP * (SINK_M + StationResolver::FIT_LIFT_M);
    if (!CrowLanding::clear(world, *crow_, land))
        return false;
    std::vector<Vec3> way{rest_point()};
    // Within 3 cm the crow needs no route. Otherwise at most two legs are accepted, and the last
    // one ends at the rest point instead of above it.
    if (away_m() > 0.03f) {
        way = places.legs(crow_->position(), land);
        if (way.empty() || way.size() > 2)
            return false;
        way.back() = rest_point();
    }
    const Vec3 before = way.size() > 1 ? way.front() : crow_->position();
    // If no way of moving reaches the sunken point, the crow goes to the one above, and sink_in()
    // does the rest.
    if (!can_go(before, way.back()))
        way.back() = land;
    // go_on() only starts to settle from IDLE, so an earlier phase must not outlast the trip.
    phase_ = Phase::IDLE;
    for (const Vec3 point : way)
        crow_->move_to(point);
    return true;
}

void NestKeeper::process(double frame_s) {
    if (!prop_ || !spot_ || suspended_ || carried)
        return;
    const float dt = frame_step(frame_s);
    if (move_waits_) {
        move_wait_s_ += dt;
        const bool rests = !crow_->is_moving();
        // Something else wants the crow now, so the waiting move is dropped without a word.
        if (!crow_->free_for(CrowWish::NEST)) {
            move_waits_ = false;
        } else if (rests && away_m() > LEFT_M) {
            move_waits_ = false;
            // With the cushion unoccupied and the crow more than 5 cm away, beyond the 4.5 cm of
            // may_be_moved(), that guard now answers true.
            release();
            if (auto* mover = gameplay_->world->find<Placing>(Placing::NODE))
                mover->begin(SoftCushion::ID);
        } else if (rests && move_wait_s_ > STEP_OFF_S) {
            move_waits_ = false;
            gameplay_->ui->toast("鸦还没有让开，这次先不挪软窝。");
        }
    }
    // Before the distance is tested: a crow that has landed 4 cm above the middle would otherwise
    // be outside ON_IT_M and be released.
    sink_in();
    if (!prop_->visible_in_tree() || crow_->manipulating || crow_->locomotion->held ||
        away_m() > ON_IT_M) {
        if (phase_ != Phase::IDLE || occupied())
            release();
        return;
    }
    if (!crow_->is_moving())
        go_on(dt);
}

void NestKeeper::go_on(float dt) {
    left_s_ -= dt;
    // Comes before the question who may use the crow, so that a rise also ends while something
    // else is waiting for it.
    if (phase_ == Phase::RISING) {
        if (left_s_ <= 0.0f)
            phase_ = Phase::STANDING;
        return;
    }
    if (!crow_->free_for(CrowWish::NEST) || !crow_->companion_mode.empty())
        return;
    switch (phase_) {
        case Phase::IDLE: {
            prop_->set_occupied(true);
            const float settle_s = crow_->locomotion->seconds("cushion_settle");
            // The turn takes 80 % of the clip, so the crow faces the right way before it has
            // settled.
            crow_->locomotion->swivel_to(best_yaw(), 0.8f * settle_s);
            enter(Phase::SETTLING, settle_s, "cushion_settle");
            return;
        }
        case Phase::SETTLING:
            if (left_s_ <= 0.0f)
                enter(Phase::PERCHING, PERCH_S, "cushion_idle");
            return;
        case Phase::PERCHING:
            if (left_s_ <= 0.0f)
                prepare_to_leave();
            else if (!crow_->animator->current().starts_with("cushion_"))
                crow_->animator->play("cushion_idle");
            return;
        case Phase::SLEEPING:
            if (naps_ && left_s_ <= 0.0f)
                wake();
            return;
        // STANDING stays as it is: the crow does not settle again until the phase is back at IDLE,
        // as release() leaves it once the crow is off.
        default:
            return;
    }
}

// A crow that has landed on top, or was set down there, sinks into the middle.
void NestKeeper::sink_in() {
    if (crow_->is_moving() || crow_->manipulating || !prop_->visible_in_tree() ||
        (gameplay_->interactions && gameplay_->interactions->carry &&
         gameplay_->interactions->carry->active()))
        return;
    const Vec3 above = crow_->position() - rest_point();
    // A crow on top is about SINK_M above the rest point. The lower limit keeps one that has
    // already sunk in from being placed anew each frame. It keeps its own yaw.
    if (above.y >= 0.005f && above.y <= 0.055f && above.flat().length() <= ON_IT_M)
        crow_->locomotion->restore_pose(rest_point(), crow_->anchor->rotation().y);
}

bool NestKeeper::may_be_moved(const std::string& id) {
    constexpr float NEAR_M = 0.045f;
    if (id != SoftCushion::ID || !prop_)
        return true;
    // A crow on its way to the cushion blocks the move just as one that sits there.
    const bool comes =
        crow_->is_moving() && distance(crow_->locomotion->destination, rest_point()) <= NEAR_M;
    if (!occupied() && away_m() > NEAR_M && !comes)
        return true;
    // Asked again during the wait, it does not send the crow off a second time.
    if (move_waits_)
        return false;
    const Node& world = *gameplay_->world;
    // The first spot that is free and can be reached in one go is taken. process() then begins the
    // move, so the answer here is still no.
    for (const char* place : {"desk.home", "desk.left", "desk.right"}) {
        const CrowSpot* spot = crow_->spots->get_spot(place);
        if (!spot || !CrowLanding::clear(world, *crow_, spot->global_position()) ||
            !StationResolver(world, *crow_).one_way(crow_->position(), spot->global_position()))
            continue;
        crow_->move_to(spot->global_position());
        move_waits_ = true;
        move_wait_s_ = 0.0f;
        return false;
    }
    gameplay_->ui->toast("鸦还没找到能让开的位置，稍后再试试。");
    return false;
}

void NestKeeper::notice(Notice what) {
    if (what == Notice::paused) {
        suspended_ = true;
        // Otherwise the cushion could start to move on its own after the pause.
        move_waits_ = false;
    } else if (what == Notice::resumed) {
        suspended_ = false;
    }
}
