/*
 * Answers one cue from the director: after a pause it asks let_come for a place, passes that to
 * look, and keeps a hint up while the director waits for the event. process() ends this by
 * clearing the hint and the place, so place() is finite only during that wait.
 */
#include "features/talk_scenes/first_sparkle.h"

#include <utility>

#include "features/dialogue/dialogue_director.h"
#include "features/talk_scenes/stage_hint.h"

namespace {

constexpr const char* CUE = "sparkle_now";
constexpr const char* EVENT = "sparkle_collected";
constexpr const char* SPARKLE_HINT = "点一下那颗光";
constexpr double COMES_AFTER_S = 1.6;  // the camera is back at its seat by then

}  // namespace

FirstSparkle::FirstSparkle(DialogueDirector& director, StageHint& hint)
    : director_(director), hint_(hint) {
    director.supported_cues.emplace_back(CUE);
    director.cue_requested.connect(this, [this](const std::string& cue) {
        if (cue != CUE)
            return;
        after(COMES_AFTER_S, [this] {
            // The wait can end during the pause; then nothing may come any more.
            if (!director_.waits_for(EVENT) || !let_come)
                return;
            awaited_ = true;
            place_ = let_come();
            if (place_.finite() && look)
                look(place_);
        });
    });
}

void FirstSparkle::process(double) {
    if (!awaited_)
        return;
    awaited_ = director_.waits_for(EVENT);
    hint_.show(awaited_ ? SPARKLE_HINT : "");
    if (!awaited_)
        place_ = Vec3::none();
}
