/*
 * Plays the clapping or breathing that a talk asks for and brings the outcome back to it. A cue
 * reaches on_cue, which holds the camera and hands the matching function a callback made by
 * ending. That callback frees the camera, then either reports an event so that the talk goes on or
 * jumps to the talk's end.
 */
#include "features/talk_scenes/talk_activity.h"

#include "features/dialogue/dialogue_director.h"
#include "features/dialogue/dialogue_fixes.h"
#include "platform/base/log.h"

namespace {

constexpr std::string_view BREATHE = "act:breathe_";
constexpr double BREATHE_ALONG_S = 42.0;

}  // namespace

TalkActivity::TalkActivity(DialogueDirector& director) : director_(director) {
    for (const char* cue : {"act:clap", "act:breathe_calm", "act:breathe_box", "act:breathe_sigh",
                            "act:breathe_scrunch", "breathe_together"})
        director.supported_cues.emplace_back(cue);
    director.cue_requested.connect(this, &TalkActivity::on_cue);
}

// A cue that is none of these gives true, since it needs no function that could be unset.
bool TalkActivity::can_play(std::string_view cue) const {
    return cue == "act:clap"           ? bool(clap)
           : cue == "breathe_together" ? bool(breathe_along)
           : cue.starts_with(BREATHE)  ? bool(breathe)
                                       : true;
}

void TalkActivity::on_cue(const std::string& cue) {
    const bool in_rhythm = cue.starts_with(BREATHE);
    const bool along = cue == "breathe_together";
    if (!in_rhythm && !along && cue != "act:clap")
        return;
    // Held before anything starts: a refusal below calls the ending at once, and that lets go
    // again.
    if (hold_talk)
        hold_talk(true);
    const Over over = ending(along ? "breathe_done" : "activity_over");
    // "act:breathe_box" hands on "box".
    if (in_rhythm && breathe)
        breathe(cue.substr(BREATHE.size()), over);
    else if (along && breathe_along)
        breathe_along(BREATHE_ALONG_S, over);
    else if (cue == "act:clap" && clap)
        clap(over);
    else
        over(Outcome::REFUSED);
}

TalkActivity::Over TalkActivity::ending(const std::string& event) {
    return
        [me = Ref(this), run = ++run_, event, topic = director_.runner->topic_id](Outcome outcome) {
            // With run 3 captured, the first call moves run_ to 4, so a second call stops here. So
            // does an ending that a newer cue has overtaken: it must not free the camera that the
            // newer run holds.
            if (!me || me->run_ != run)
                return;
            ++me->run_;
            if (me->hold_talk)
                me->hold_talk(false);
            if (outcome == Outcome::REFUSED)
                log_warning("dialogue: what " + topic + " waits for could not begin; it goes on");
            if (me->director_.current_topic() != topic)
                return;
            // Breathing along goes on however it ended; only the "act:" cues can break a talk off.
            if (event == "breathe_done" || outcome == Outcome::DONE || outcome == Outcome::REFUSED)
                me->go_on(event);
            else
                me->break_off(outcome == Outcome::STOPPED);
        };
}

// Later in the frame: the talk may only be about to wait.
void TalkActivity::go_on(const std::string& event) {
    defer([this, event] { director_.report_scene_event(event); });
}

// Without words the writes and the jump to the end still happen, only the topic afterwards is left
// out.
void TalkActivity::break_off(bool with_words) {
    const std::string topic = director_.current_topic();
    const std::string afterwards = dialogue::after_stopped(topic);
    director_.runner->buffer_writes(director_.content->config["activity_stopped_writes"][topic]);
    director_.runner->go_to("end");
    if (with_words && director_.content->topics.contains(afterwards))
        defer([this, afterwards] { director_.start_topic(afterwards); });
}
