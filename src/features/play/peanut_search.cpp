/*
 * Runs a search in which the crow's hints grow plainer until it fetches the peanut itself. step()
 * leads through the stages in one direction, by the clock and at last by the crow's walk, while
 * tap() answers the player's guesses until that walk begins. Whoever finds the peanut, the game
 * ends in the next step().
 */
#include "features/play/peanut_search.h"

#include <algorithm>

#include "features/crow/crow_behavior.h"
#include "features/crow_anim/crow_animator.h"
#include "features/household/household.h"
#include "features/play/hidden_peanut.h"
#include "features/touch/world_interactions.h"
#include "platform/space/camera.h"
#include "platform/space/space_world.h"

namespace {

// All counted from the start of the game, not from the stage before: the pauses between the hints
// are 10, 10 and 20 s.
constexpr float SETTLES_S = 1.2f, GLANCES_S = 11.2f, TURNS_S = 21.2f, GOES_S = 41.2f;
constexpr float PECKS_S = 0.9f;
constexpr float WORD_EVERY_S = 3.0f;

}  // namespace

void PeanutSearch::begin(const Json&) {
    peanut_ = hub.first_below<HiddenPeanut>();
    if (gameplay.interactions->camera && gameplay.interactions->camera->following())
        gameplay.interactions->camera->exit_follow();
    gameplay.behavior->stop_for_user();
    hub.show_caption("鸦把花生藏起来了，找找看", 3.0f);
}

void PeanutSearch::finish() {
    gameplay.animator->clear_look();
}

void PeanutSearch::step(float dt) {
    CrowBehavior& crow = *gameplay.behavior;
    // Comes first, as the stages below all use the peanut.
    if (!peanut_ || !peanut_->to_be_found()) {
        done = true;
        return;
    }
    clock_s_ += dt;
    // Asked in each step of this stage with the answer left aside, since the clock alone decides
    // when it goes on.
    if (stage_ == Stage::SETTLES)
        (void)crow.prepare_for_dialogue();  // it gets up
    quiet_s_ = std::max(0.0f, quiet_s_ - dt);
    // Moves on only from the given stage and once its time has come. With the else-if chain below,
    // a step makes one change at most.
    const auto comes = [this](Stage now, float at_s, Stage next) {
        if (stage_ != now || clock_s_ < at_s)
            return false;
        stage_ = next;
        return true;
    };
    if (comes(Stage::SETTLES, SETTLES_S, Stage::WAITS)) {
        crow.face_viewer(crow.viewer());
        gameplay.animator->tilt_head(12.0f, 1.2f);
    } else if (comes(Stage::WAITS, GLANCES_S, Stage::GLANCED)) {
        crow.face_point(peanut_->place());
        gameplay.animator->play("find_glance");
    } else if (comes(Stage::GLANCED, TURNS_S, Stage::TURNED)) {
        crow.face_body(peanut_->place());
    } else if (comes(Stage::TURNED, GOES_S, Stage::GOES)) {
        crow.move_to(peanut_->beside());
    } else if (stage_ == Stage::GOES && !crow.is_moving()) {
        stage_ = Stage::PECKS;
        // PECKS_S counts from the peck; on the old clock, long past 41 s, it would be over at
        // once.
        clock_s_ = 0.0f;
        crow.face_point(peanut_->place());
        gameplay.animator->play("peck");
    } else if (stage_ == Stage::PECKS && clock_s_ >= PECKS_S) {
        peanut_->find(false);
    }
}

bool PeanutSearch::tap(Vec2 point) {
    // The peanut is asked before the quiet time and the crow's walk, so it can be found during
    // both.
    if (!peanut_ || peanut_->tap(point))
        return true;
    // Relies on the order of the stages: from GOES on the crow no longer answers wrong guesses.
    if (quiet_s_ > 0.0f || stage_ > Stage::TURNED || gameplay.behavior->is_moving())
        return false;
    const Ray ray = SpaceWorld::of(*gameplay.world).camera()->ray(point);
    // Only a ray that falls gives a useful point at the peanut's height.
    if (ray.direction.y > -0.001f)
        return false;
    quiet_s_ = WORD_EVERY_S;
    // Where the ray reaches the peanut's height, so the crow looks at the guessed spot. From 1.2 m
    // down to 0.2 m with a direction.y of -0.5, that is 2 along the ray.
    gameplay.behavior->face_point(ray.at((peanut_->place().y - ray.from.y) / ray.direction.y) +
                                  UP * 0.03f);
    gameplay.animator->tilt_head(-14.0f, 1.4f);
    hub.say("不在那", 2.0f);
    return true;
}
