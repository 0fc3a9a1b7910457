/*
 * Answers whether something keeps the crow from a wish, and what. why_not() takes the wish's row
 * from CrowRules::ROWS and puts the flags of its mask one by one to is_now(), which reads the
 * present state of the crow and of nodes found in the world. No answer is kept, so each holds for
 * the moment of the call. The name_of() functions give wishes and states a text for developers.
 */
#include "features/crow/crow_freedom.h"

#include <algorithm>
#include <cassert>

#include "core/input_coordinator.h"
#include "features/crow/crow_behavior.h"
#include "features/crow/crow_brain.h"
#include "features/crow/neighbours.h"
#include "features/crow_anim/crow_animator.h"
#include "features/dialogue/dialogue_director.h"
#include "platform/space/space_node.h"
#include "room/camera_rig.h"
#include "room/inspection.h"
#include "room/placing.h"

// Goes through the mask from the lowest bit up and returns the first state that is true, so the
// order of CrowNow decides which reason is reported. For GESTURE, with just SLEEPS (8) and PETTED
// (64) true, the answer is SLEEPS. Each wish needs a row in ROWS, because the lookup relies on
// finding one.
std::optional<CrowNow> CrowBehavior::why_not(CrowWish wish, std::string_view owner) const {
    const auto* rule = std::ranges::find(CrowRules::ROWS, wish, &CrowRules::Row::wish);
    assert(rule != std::end(CrowRules::ROWS) && "each wish has its row");
    const auto never = static_cast<unsigned>(rule->never_while);
    for (unsigned what = 1; what <= never; what <<= 1)
        if ((never & what) && is_now(static_cast<CrowNow>(what), owner))
            return static_cast<CrowNow>(what);
    return std::nullopt;
}

// Expects a single flag: a combined mask such as NO_LIFE matches no case and gives false. The
// owner is passed on for STAGED and WATCHES and makes no difference to the other states.
bool CrowBehavior::is_now(CrowNow what, std::string_view owner) const {
    using enum CrowNow;
    using Manner = CrowClip::Manner;
    switch (what) {
        case MOVES:
            return is_moving();
        case SITS:
            return seated();
        case LIES:
            return lying_down();
        case SLEEPS:
            return is_sleeping();
        case RISES:
            // settling_left also covers the time after a drop, when CrowFooting plays the landing
            // clip.
            return is_waking() || settling_left > 0.0f;
        case ACTS: {
            const Manner manner = animator->playing().manner;
            return manner != Manner::CALM && manner != Manner::TALKS;
        }
        case PETTED:
            return petting;
        case CARRIED:
            return manipulating || animator->is_carried();
        case TOUCHED:
            return touch_left > 0.0f;
        case STAGED:
            return held_by_other(owner, Kind::STAGED);
        case WATCHES:
            return held_by_other(owner, Kind::OBSERVE);
        case IN_NEST:
            return nest && nest->controls_pose();
        case FOCUS:
            return !companion_mode.empty();
        case FOCUS_BEGINS:
            // A narrower form of FOCUS: a rule that names just this one, like WATCH, opens again
            // as soon as the crow has settled.
            return !companion_mode.empty() && !companion_settled;
        case TALKS: {
            const auto* words = world().find<DialogueDirector>("DialogueDirector");
            return words && words->is_busy();
        }
        case PLACING: {
            const auto* placement = world().find<Placing>(Placing::NODE);
            return placement && placement->active;
        }
        case COVERED:
            return !InputCoordinator::room_is_free(world());
        // The modes ROOM and FOLLOW both count as looking at the room. An inspection in window
        // mode makes this true whatever the camera does.
        case ELSEWHERE: {
            using enum CameraRig::Mode;
            const CameraRig* camera = rig();
            const auto* inspection = world().find<Inspection>("Inspection");
            return (camera && camera->mode != ROOM && camera->mode != FOLLOW) ||
                   (inspection && inspection->window_mode());
        }
        case AWAY: {
            // Without a node of this name under the anchor, only suspended decides.
            const Node* crow = anchor->find("Crow");
            return suspended || (crow && !crow->visible_in_tree());
        }
        case OFF:
            return !brain || !brain->enabled || !met();
    }
    return false;
}

const char* name_of(CrowWish wish) {
    using enum CrowWish;
    switch (wish) {
        case OWN_LIFE:
            return "过自己的日子";
        case GO:
            return "自己去别处";
        case WAKE:
            return "睡醒";
        case TURN:
            return "换个朝向";
        case GESTURE:
            return "说话时比划";
        case REMARK:
            return "随口一句";
        case FACE_PLAYER:
            return "转向玩家";
        case SHOW_ITSELF:
            return "让镜头看见";
        case ANSWER_TOUCH:
            return "回应触碰";
        case WATCH:
            return "看一眼发生的事";
        case MUSIC:
            return "听音乐";
        case PLAY:
            return "玩玩具";
        case CHEER:
            return "高兴一下";
        case WORK:
            return "专注时接着做事";
        case NEST:
            return "进出垫子";
        case BE_FOLLOWED:
            return "镜头跟着它";
    }
    // Each wish returns from its case, so only a value outside the enumerators gets here.
    return "";
}

const char* name_of(CrowNow what) {
    using enum CrowNow;
    switch (what) {
        case MOVES:
            return "在动";
        case SITS:
            return "坐着";
        case LIES:
            return "躺着";
        case SLEEPS:
            return "睡着";
        case RISES:
            return "正醒来或起身";
        case ACTS:
            return "在做动作";
        case PETTED:
            return "在被摸";
        case CARRIED:
            return "被拿着";
        case TOUCHED:
            return "在回应手指";
        case STAGED:
            return "有功能在用它演";
        case WATCHES:
            return "在看东西";
        case IN_NEST:
            return "在垫子上";
        case FOCUS:
            return "专注中";
        case FOCUS_BEGINS:
            return "专注刚开始";
        case TALKS:
            return "在对话";
        case PLACING:
            return "玩家在摆东西";
        case COVERED:
            return "有页面盖着";
        case ELSEWHERE:
            return "镜头在别处";
        case AWAY:
            return "它不在，或应用在后台";
        case OFF:
            return "它的日常没开";
    }
    // A combination of flags ends here too, since the cases match single ones.
    return "";
}
