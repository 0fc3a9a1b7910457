/*
 * Reports petting to the running dialogue, shows a hint while the dialogue waits for it, and lets
 * the director ask whether petting may go on during the talk. process() does the first two and
 * blocks input again when the petting is over; the constructor installs the question.
 */
#include "features/talk_scenes/pet_through.h"

#include <algorithm>
#include <array>
#include <utility>

#include "core/game_session.h"
#include "features/crow/crow_behavior.h"
#include "features/dialogue/dialogue_director.h"
#include "features/talk_scenes/stage_hint.h"
#include "platform/base/text.h"

namespace {

constexpr std::array SCENES{"s_onb_2", "s_daily_c", "s_daily_l", "s_pet_head"};
constexpr double TOUCH_GRACE_S = 0.4;
constexpr const char* NO_NAME = "小鸦";  // until the player has given it one
constexpr const char* HINT = "来回摸摸%s";

}  // namespace

PetThrough::PetThrough(DialogueDirector& director, const CrowBehavior& crow, StageHint& hint)
    : director_(director), crow_(crow), hint_(hint) {
    // Captures a Ref instead of a bare pointer, so the answer is false once this node is gone.
    director.petting_through = [me = Ref(this)] { return me && me->petting_through(); };
}

bool PetThrough::in_scene() const {
    return std::ranges::find(SCENES, director_.current_topic()) != SCENES.end();
}

bool PetThrough::petting_through() const {
    // The grace of 0.4 s bridges a short lift of the hand between two strokes.
    return in_scene() && (crow_.petting || director_.since_pet_touch_s() < TOUCH_GRACE_S);
}

std::string PetThrough::hint() const {
    const std::string name(trim(director_.session->view("identity")["crow_name"].to_text()));
    const bool named = !name.empty() && director_.runner->speakable("crow_name", name);
    return format(HINT, named ? name.c_str() : NO_NAME);
}

void PetThrough::process(double) {
    if (crow_.petting)
        director_.runner->notify_event("petted");
    const bool asks = director_.waits_for("petted") && !crow_.petting;
    // The hint is written only on a change, not in every frame.
    if (std::exchange(hinted_, asks) != asks)
        hint_.show(asks ? hint() : "");
    // The hand is gone: from here on the talk has the player's touches again.
    if (in_scene() && director_.is_listening() && !petting_through())
        director_.set_blocking_input(true);
}
