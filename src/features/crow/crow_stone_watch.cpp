/*
 * Makes the crow follow the forming stone with its eyes and, when the behavior lets it, play one
 * gaze clip. The search for the behavior also decides which ancestor is listened to for a ritual
 * being added. From then on the ritual's clock, read in process(), steers the eyes and opens a
 * short window for the gaze. The clip's end, the ritual's end and a jump in its clock lead to
 * end(), which gives back the claim.
 */
#include "features/crow/crow_stone_watch.h"

#include "features/crow/crow_behavior.h"
#include "features/crow_anim/crow_animator.h"

namespace {

constexpr const char* CLIP = "stone_gaze";
constexpr const char* OWNER = "stone_watch";
constexpr int PRIORITY = 20;
constexpr float EYES_FROM_S = 0.15f;
constexpr float START_S = 0.5f, START_WINDOW_S = 0.4f;
constexpr float STONE_FROM_S = 1.9f;  // before that there are only motes
constexpr float SKIPPED_S = 0.5f;

}  // namespace

void CrowStoneWatch::setup(CrowAnimator& animator) {
    animator_ = &animator;
    animator.clip_event.connect(this, [this](const std::string& clip, const std::string& event) {
        if (clip != CLIP || event != "wow")
            return;
        animator_->set_eye_shape("wide", 1.0f);
        animator_->set_mood("happy", 2.5f);
    });
    animator.clip_finished.connect(this, [this](const std::string& clip) {
        if (gazing_ && clip == CLIP)
            end();
    });
}

void CrowStoneWatch::entered() {
    defer([this] { find_world(); });
}

void CrowStoneWatch::find_world() {
    if (behavior_)
        return;
    for (Node* above = parent(); above; above = above->parent())
        if (auto* found = above->find<CrowBehavior>("CrowBehavior")) {
            behavior_ = found;
            above->child_added.connect(this, [this](Node& child) {
                if (as<StoneRitualView>(&child))
                    ritual_ = &child;
            });
            return;
        }
}

bool CrowStoneWatch::behavior_holds() const {
    return behavior_ && behavior_->holds(OWNER);
}

Vec3 CrowStoneWatch::watch_point(float t) const {
    const auto* ritual = as<StoneRitualView>(ritual_.get());
    if (!ritual)
        return {};
    // Up to 1.9 s a stone is ignored even if there is one: at 1.5 s the eyes go to the mean of the
    // flying motes, or to the center when none fly.
    if (const std::optional<Vec3> stone = ritual->stone(); stone && t > STONE_FROM_S)
        return *stone;
    const std::vector<Vec3> motes = ritual->flying_motes();
    if (motes.empty())
        return ritual->center();
    Vec3 sum;
    for (const Vec3 mote : motes)
        sum += mote;
    return sum / static_cast<float>(motes.size());
}

void CrowStoneWatch::process(double dt) {
    if (auto* ritual = as<StoneRitualView>(ritual_.get()))
        watch(*ritual, static_cast<float>(dt));
    else if (watching_ || gazing_)
        end();
}

void CrowStoneWatch::watch(StoneRitualView& ritual, float dt) {
    watching_ = true;
    const float t = ritual.clock();
    // The clock is negative before and after, so only arrived() tells a ritual that is over from
    // one yet to start.
    if (t < 0.0f) {
        if (ritual.arrived())
            end();
        return;
    }
    if (t >= EYES_FROM_S)
        animator_->eyes_look_at(watch_point(t));
    if (gazing_) {
        gaze_s_ += dt;
        // The clock has run ahead of the frames counted here. With 1.0 s counted, a clock 1.6 s
        // past the start exceeds 1.5 and ends the gaze.
        if (t - gaze_from_ > gaze_s_ + SKIPPED_S)
            end();
    } else if (t >= START_S && t <= START_S + START_WINDOW_S && !behavior_holds() && behavior_ &&
               behavior_->free_for(CrowWish::WATCH)) {
        begin_gaze(t);
    }
}

void CrowStoneWatch::begin_gaze(float t) {
    if (!behavior_->claim(OWNER, PRIORITY))
        return;
    if (!animator_->play(CLIP)) {
        behavior_->release(OWNER);
        return;
    }
    gazing_ = true;
    gaze_s_ = 0.0f;
    gaze_from_ = t;
}

void CrowStoneWatch::end() {
    ritual_ = nullptr;
    watching_ = false;
    animator_->clear_look(0.6f);
    // Cleared before release() and idle(), so a clip_finished they set off finds no gaze to end
    // again.
    if (!std::exchange(gazing_, false) || !behavior_)
        return;
    behavior_->release(OWNER);
    // Another clip may have taken over by now, and idle() would cut it off.
    if (animator_->current() == CLIP)
        behavior_->idle();
}
