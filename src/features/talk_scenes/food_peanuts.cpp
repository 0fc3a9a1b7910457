/*
 * Keeps three models lying before the crow while wanted() holds, and slides them toward the viewer
 * on the give cue. process() lays them out and clears them; push_over() sets given_, after which
 * process() leaves them alone until wanted() turns false. When the scene has ended, they are
 * cleared and the crow makes a last gesture. lying_ is either empty or holds three, and the
 * methods rely on index 1 being the middle one.
 */
#include "features/talk_scenes/food_peanuts.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "features/crow/crow_behavior.h"
#include "features/crow_anim/crow_animator.h"
#include "features/dialogue/dialogue_director.h"
#include "platform/base/text.h"
#include "platform/space/model_node.h"

namespace {

constexpr const char* HOOK = "s_hook_food";
constexpr const char* SCENE = "s_main_food";
constexpr const char* GIVE = "give:peanuts";

constexpr float LENGTH = 0.034f, APART = 0.036f, AHEAD = 0.075f, PUSH = 0.09f;  // metres
constexpr float IN_REACH = 0.05f;

}  // namespace

FoodPeanuts::FoodPeanuts(DialogueDirector& director, CrowBehavior& crow)
    : director_(director), crow_(crow) {
    director.supported_cues.emplace_back(GIVE);
    director.cue_requested.connect(this, [this](const std::string& cue) {
        if (cue == GIVE)
            push_over();
    });
    director.topic_started.connect(this,
                                   [this](const std::string& topic) { begun_ = topic == SCENE; });
    director.topic_finished.connect(
        this, [this](const std::string& topic, DialogueDirector::Status status) {
            if (topic == SCENE && status == DialogueDirector::Status::ENDED)
                turn_away();
        });
}

// The murmured hook and the pending mark count as well, or process() would clear the peanuts while
// neither topic is the current one.
bool FoodPeanuts::wanted() const {
    const std::string topic = director_.current_topic();
    return topic == HOOK || topic == SCENE || director_.murmur_topic == HOOK ||
           director_.pending_mark()["topic"].to_text() == SCENE;
}

void FoodPeanuts::process(double) {
    if (!wanted())
        return clear();
    if (given_ || crow_.is_moving())
        return;
    // It may have walked on since it laid them out, and takes them along for the scene.
    if (std::exchange(begun_, false) && !lying_.empty() &&
        (lying_[1]->global_position() - before_it()).length() > IN_REACH)
        clear();
    if (lying_.empty())
        lay_out();
}

Vec3 FoodPeanuts::before_it() const {
    return crow_.position() + crow_.anchor->global_transform().basis.z.flat().normalized() * AHEAD;
}

void FoodPeanuts::lay_out() {
    const Vec3 middle = before_it();
    const Vec3 ahead = (middle - crow_.position()).normalized();
    // A quarter turn on the floor: ahead (0, 0, 1) gives side (1, 0, 0), so the row lies across
    // the crow's way.
    const Vec3 side{ahead.z, 0.0f, -ahead.x};
    for (const int place : {-1, 0, 1}) {
        auto peanut = make_model("assets/generated/props/hidden_peanut_01");
        peanut->join_group("food_peanuts");
        const Vec3 size = bounds_of(*peanut).size();
        // Brings the longest side to LENGTH: 0.068 gives a scale of 0.5. Bounds near zero would
        // make the scale explode, so the model then keeps its own.
        if (const float length = std::max({size.x, size.y, size.z}); length > 0.0001f)
            peanut->set_scale(LENGTH / length);
        peanut->set_yaw(std::atan2(side.x, side.z) + random_.range(-0.3f, 0.3f));
        SpaceNode& laid = crow_.world().add(std::move(peanut));
        laid.set_name(format("FoodPeanut%d", place + 2));
        laid.set_global_position(middle + side * (APART * static_cast<float>(place)));
        lying_.emplace_back(&laid);
    }
}

void FoodPeanuts::clear() {
    for (const Ref<SpaceNode>& peanut : lying_) {
        if (peanut)
            peanut->free_later();
    }
    lying_.clear();
}

void FoodPeanuts::push_over() {
    if (given_)
        return;
    // The cue can come before process() has laid anything out, and lying_[1] below needs the row.
    if (lying_.empty())
        lay_out();
    const Vec3 middle = lying_[1]->global_position();
    const Vec3 way = (crow_.viewer() - middle).flat().normalized() * PUSH;
    crow_.animator->play_action("peck");
    given_ = true;
    const auto slide = tween();
    // The delays are 0.25, 0.37 and 0.49 s, so the last one rests after 1.04 s. Each step holds
    // its own Ref, since clear() may empty lying_ during the slide.
    for (std::size_t i = 0; i < lying_.size(); ++i) {
        slide->with()
            .run(0.55f, Ease::quad_out,
                 [peanut = lying_[i], from = lying_[i]->global_position(), way](float t) {
                     if (peanut)
                         peanut->set_global_position(from + way * t);
                 })
            .delay(0.25f + 0.12f * static_cast<float>(i));
    }
    slide->call([this, at = middle + way] {
        if (give)
            give(3, SCENE, at);
    });
}

// It has not seen anything, and counts what is left.
void FoodPeanuts::turn_away() {
    clear();
    after(1.2, [this] {
        // Another talk may begin during either pause, so both steps ask again.
        if (director_.is_busy())
            return;
        const Vec3 here = crow_.position();
        // The viewer's place mirrored through the crow: crow at x = 1 and viewer at x = 3 give x =
        // -1.
        const Vec3 away = here + (here - crow_.viewer()).flat();
        crow_.turn_to(away);
        after(0.8, [this] {
            if (!director_.is_busy())
                crow_.animator->play_action("count");
        });
    });
}
