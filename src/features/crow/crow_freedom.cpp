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

bool CrowBehavior::free_for(CrowWish wish, std::string_view owner) const {
    const auto* rule = std::ranges::find(CrowRules::ROWS, wish, &CrowRules::Row::wish);
    assert(rule != std::end(CrowRules::ROWS) && "each wish has its row");
    const auto never = static_cast<unsigned>(rule->never_while);
    for (unsigned what = 1; what <= never; what <<= 1)
        if ((never & what) && is_now(static_cast<CrowNow>(what), owner))
            return false;
    return true;
}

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
        case ELSEWHERE: {
            using enum CameraRig::Mode;
            const CameraRig* camera = rig();
            const auto* inspection = world().find<Inspection>("Inspection");
            return (camera && camera->mode != ROOM && camera->mode != FOLLOW) ||
                   (inspection && inspection->window_mode());
        }
        case AWAY: {
            const Node* crow = anchor->find("Crow");
            return suspended || (crow && !crow->visible_in_tree());
        }
        case OFF:
            return !brain || !brain->enabled || !met();
    }
    return false;
}
