/*
 * Picks the crow's body language for a conversation. The director's signals deliver a requested
 * action and then the spoken line, whose wording, tone and size choose a clip; a clip that cannot
 * play at once waits briefly in a queue. Meanwhile process() follows the dialogue's current step,
 * poses the crow while a reply is awaited and fills quiet stretches with small movements. The
 * countdown idle_s_ ties these together: gestures and actions push it back, so that fillers do not
 * crowd them.
 */
#include "features/crow/crow_talk.h"

#include <algorithm>
#include <span>

#include "core/preferences.h"
#include "features/crow/crow_behavior.h"
#include "features/crow_anim/crow_animator.h"
#include "features/crow_anim/crow_tail_wag_modifier.h"
#include "features/dialogue/dialogue_director.h"
#include "platform/base/frame_step.h"
#include "platform/base/text.h"
#include "platform/tree/scene_tree.h"

namespace {

using Words = std::span<const std::string_view>;

// Anywhere in a line.
constexpr std::string_view SHY[]{"喜欢你", "好朋友", "做朋友",   "幸福",   "爱上",
                                 "有朋友", "鸦喜欢", "love you", "friend", "like you"};
constexpr std::string_view GIGGLE[]{"嘿嘿", "哈哈", "嘻嘻", "hehe", "haha"};
constexpr std::string_view PROUD[]{"记住",   "数过",   "厉害",   "大师",     "鸦帮你",
                                   "鸦会帮", "准备好", "交给鸦", "remember", "i counted"};
constexpr std::string_view SOFT[]{"这样呀", "没关系", "辛苦", "陪你",      "慢慢",    "休息",
                                  "真好",   "好好听", "嗯嗯", "it's okay", "with you"};
constexpr std::string_view THINK[]{"嗯……", "想……", "hmm"};
constexpr std::string_view LOUD[]{"！！", "!!"};
// At its start, at its end.
constexpr std::string_view PAUSE[]{"……", "..."};
constexpr std::string_view NOD[]{"嗯", "好", "对", "是", "ok", "yes", "sure"};
constexpr std::string_view QUESTION[]{"？", "?", "？！", "吗"};
constexpr std::string_view TAIL[]{" ", "～", "~", "✨", "♪", "…"};

constexpr float WAITING_S = 600.0f;  // until the answer, however long it takes
constexpr float EAGER_S = 25.0f;     // from then on it passes the time
constexpr float SITS_S = 60.0f;      // and then sits down
constexpr float PUFFED_S = 14.0f;    // then it runs out of air

bool has_any(std::string_view text, Words words) {
    return std::ranges::any_of(words, [&](auto word) { return text.find(word) != text.npos; });
}
bool begins(std::string_view text, Words words) {
    return std::ranges::any_of(words, [&](auto word) { return text.starts_with(word); });
}
bool ends(std::string_view text, Words words) {
    return std::ranges::any_of(words, [&](auto word) { return text.ends_with(word); });
}

// Marks can be mixed, so passes repeat until one removes nothing: "ok?~ ~" loses "~", then " " and
// "~", and leaves "ok?". Each removal shortens the text, so the loop ends on an empty one too.
std::string_view without_tail(std::string_view text) {
    for (bool shorter = true; shorter;) {
        shorter = false;
        for (const std::string_view mark : TAIL) {
            if (text.ends_with(mark)) {
                text.remove_suffix(mark.size());
                shorter = true;
            }
        }
    }
    return text;
}

}  // namespace

// The first match wins, so the order of the tests is the priority: "hmm, haha" thinks rather than
// giggles, and "i like you!!" is shy rather than excited. The text is lowered first because the
// Latin words in the lists are lower case. A line that matches nothing gets the plain bob.
std::string_view CrowTalk::gesture_for(std::string_view text, std::string_view tone) {
    const std::string line = lower(trim(text));
    if (tone == "think" || begins(line, PAUSE) || has_any(line, THINK))
        return "talk_think";
    if (has_any(line, SHY))
        return "talk_shy";
    if (has_any(line, GIGGLE))
        return "talk_wiggle";
    if (has_any(line, PROUD))
        return "talk_proud";
    if (has_any(line, LOUD) || tone == "shout")
        return "talk_excited";
    if (ends(without_tail(line), QUESTION))
        return "talk_tilt";
    if (has_any(line, SOFT))
        return "talk_soft";
    return begins(line, NOD) ? "talk_nod" : "talk_bob";
}

bool CrowTalk::can_gesture() const {
    return actor_.free_for(CrowWish::GESTURE);
}

bool CrowTalk::reduced_motion() const {
    const auto* choices = actor_.world().find<Preferences>("Gameplay");
    return choices && choices->reduce_motion();
}

// The chance decides the sign only: 6 to 13 degrees with 0.65 leans to the positive side in 65 of
// 100 cases. Equal bounds give a fixed angle to either side.
float CrowTalk::either_way(float from_deg, float to_deg, float first_chance) {
    const float angle = random_.range(from_deg, to_deg);
    return random_.chance(first_chance) ? angle : -angle;
}

// Returns whether the clip was started. With over_content it may also replace a happy hop or flap,
// as long as the crow is not moving from its place. An empty clip, a busy crow or a missing clip
// only sets a new delay before the next filler.
bool CrowTalk::gesture(std::string_view clip, bool over_content) {
    const std::string current = actor_.animator->current();
    const bool free = can_gesture() || (over_content && !actor_.is_moving() &&
                                        (current == "happy_hop" || current == "happy_flap"));
    if (clip.empty() || !free || !actor_.has_clip(clip)) {
        idle_s_ = random_.range(1.6f, 2.8f);
        return false;
    }
    if (clip == "talk_excited" && reduced_motion())
        clip = "talk_bob";
    actor_.animator->set_breathing(true);
    actor_.animator->play(clip, random_.range(0.92f, 1.08f), current == "idle_still");
    if (clip == "talk_shy")
        actor_.animator->look_away(false, 1.3f, true);
    last_gesture_ = actor_.animator->manifest.clip(clip)->id;  // lasts as long as the manifest
    // The pause counts from the end of the clip: one of 2 s leaves 3.2 to 4.4 s until the next
    // filler.
    idle_s_ = actor_.locomotion->seconds(clip) + random_.range(1.2f, 2.4f);
    return true;
}

void CrowTalk::find_director() {
    // Called on every process(), so this return is what keeps the signals from being connected
    // twice.
    if (director_)
        return;
    director_ = actor_.world().find<DialogueDirector>("DialogueDirector");
    if (!director_)
        return;
    director_->action_requested.connect(this,
                                        [this](const std::string& action, const std::string&) {
                                            asked_action_ = action;
                                            asked_frame_ = tree()->frame_number();
                                        });
    director_->line_spoken.connect(this,
                                   [this](const std::string& tone, bool) { line_spoken(tone); });
}

void CrowTalk::line_spoken(const std::string& tone) {
    std::string action = std::exchange(asked_action_, "");
    // An action belongs to a line only if both came in the same frame; an older one is dropped,
    // having been taken out above. "idle" and "talk" count as no action, which leaves the choice
    // to the words.
    if (asked_frame_ != tree()->frame_number() || action == "idle" || action == "talk")
        action.clear();
    const SpokenWords::Line line = director_->shown_line();
    const bool big = tone == "shout" || line.big;

    if (action == "happy" || action == "flap") {  // the talk moves the crow already
        std::string_view clip = gesture_for(line.text, tone);
        // Proud, giggling and shy lines keep their clip over the hop or flap. Of the others 70 in
        // 100 add nothing, and the rest get an excited clip, or a wiggle if excitement came last.
        if (clip != "talk_proud" && clip != "talk_wiggle" && clip != "talk_shy")
            clip = !random_.chance(0.3f)             ? ""
                   : last_gesture_ == "talk_excited" ? "talk_wiggle"
                                                     : "talk_excited";
        if (!gesture(clip, true))
            idle_s_ = 2.5f;
        return;
    }
    std::string_view clip = "talk_tilt";
    if (action.empty()) {
        if (begins(trim(line.text), PAUSE)) {
            actor_.animator->play_action("ellipsis");
            idle_s_ = 2.0f;
            last_gesture_ = "";
            return;
        }
        clip = clip_for(line.text, tone, big, line.small);
    } else if (action != "tilt_head") {
        idle_s_ = 2.5f;
        return;
    }
    // An empty clip is a choice to stay still and is not queued. The refusal has just set idle_s_
    // to at least 1.6 s, so a filler does not get in before the queued clip runs out.
    if (!gesture(clip) && !clip.empty()) {
        queued_ = clip;
        queued_s_ = 1.6f;
    }
}

std::string_view CrowTalk::clip_for(std::string_view text, std::string_view tone, bool big,
                                    bool small) {
    std::string_view clip = gesture_for(text, tone);
    if (big) {
        if (clip != "talk_think")
            clip = "talk_excited";
        actor_.animator->set_mood("happy", 1.6f);
    } else if (small) {
        if (clip == "talk_nod" || clip == "talk_excited" || clip == "talk_wiggle" ||
            clip == "talk_soft")
            clip = "talk_bob";
        actor_.animator->look_away(random_.chance(0.5f), 1.5f);
    }
    // Avoids showing the same clip twice running. A second talk_bob becomes a nod in 60 of 100
    // cases, nothing in 12 (0.4 times 0.3) and a bob again in 28. A repeated nod stays as it is.
    if (clip != last_gesture_)
        return clip;
    if (clip != "talk_nod" && random_.chance(0.6f))
        return clip == "talk_bob" ? "talk_nod" : "talk_bob";
    return clip == "talk_bob" && random_.chance(0.3f) ? "" : clip;
}

std::string_view CrowTalk::waits_for() const {
    const std::string& type = director_->runner->current["type"].to_text();
    return type == "wait" || type == "choice" || type == "input" ? std::string_view(type) : "";
}

// Called only when waiting starts or stops. The long times hold the pose until the second call
// replaces them with 0.1 s.
void CrowTalk::wait_for_you(bool on) {
    CrowAnimator& body = *actor_.animator;
    if (on) {
        if (can_gesture())
            actor_.face_viewer(actor_.viewer());
        body.tilt_head(either_way(13.0f, 13.0f), WAITING_S);
        body.set_mood("listen", WAITING_S);
        idle_s_ = random_.range(2.5f, 4.0f);
        return;
    }
    if (std::exchange(sat_down_, false) && actor_.seated())
        actor_.prepare_for_dialogue();  // gets up for what it says next
    body.tilt_head(0.0f, 0.1f);
    // Another mood may have been set since, and that one is left alone.
    if (body.tail_wag() && body.tail_wag()->mood() == "listen")
        body.set_mood("", 0.1f);
}

void CrowTalk::process(double dt) {
    const float step = frame_step(dt);
    puffed_s_ = actor_.animator->current() == "puff_ball" ? puffed_s_ + step : 0.0f;
    if (puffed_s_ > PUFFED_S)
        actor_.animator->play("puff_ball_out");
    find_director();
    if (!director_)
        return;
    if (!queued_.empty()) {
        queued_s_ -= step;
        if (queued_s_ <= 0.0f) {
            queued_ = "";
        } else if (can_gesture()) {
            // The queue is emptied before the attempt, so a queued clip gets one try.
            gesture(std::exchange(queued_, ""));
            return;
        }
    }
    const bool busy = director_->is_busy();
    const std::string_view step_type = busy ? waits_for() : "";
    const bool waiting = step_type == "choice" || step_type == "input";
    // was_waiting_ is updated before the call, so this runs once per change and not on each frame.
    if (waiting != was_waiting_)
        wait_for_you(was_waiting_ = waiting);
    waited_s_ = waiting ? waited_s_ + step : 0.0f;
    // The order matters: idle_s_ runs down only while the director is busy, and stands still
    // between conversations. A "wait" step keeps waited_s_ at 0, so it gets fill_pause() however
    // long it lasts.
    if (busy && (idle_s_ -= step) <= 0.0f && can_gesture() &&
        actor_.animator->playing().manner == CrowClip::Manner::CALM)
        waited_s_ < EAGER_S ? fill_pause() : pass_time();
}

// Nobody keeps asking for an hour: it looks down at the replies, shifts a foot, takes a breath.
void CrowTalk::pass_time() {
    if (waited_s_ > SITS_S && actor_.animator->current() == actor_.animator->default_clip()) {
        sat_down_ = actor_.animator->play("sit_down");
        return;
    }
    const float drawn = random_.unit(), down_s = random_.range(1.2f, 2.4f);
    if (drawn < 0.5f) {
        actor_.animator->look_away(true, down_s);
        after(down_s + 0.1f, [this] {
            // The answer may have come while it looked down; then the crow is no longer turned to
            // the player from here.
            if (was_waiting_)
                actor_.face_viewer(actor_.viewer());
        });
    } else {
        gesture(drawn < 0.8f ? "talk_shift" : "idle_breath");
    }
    // Replaces the shorter delay that gesture() may have set, so these movements stay rare.
    idle_s_ = random_.range(7.0f, 18.0f);
}

void CrowTalk::fill_pause() {
    CrowAnimator& body = *actor_.animator;
    const std::string step_type(waits_for());
    const float drawn = random_.unit();
    const float next_s = random_.range(2.2f, 4.2f);
    if (step_type == "wait" && drawn < 0.5f) {
        gesture("talk_excited");
    } else if (!step_type.empty() && step_type != "wait" && drawn < 0.55f) {
        body.tilt_head(either_way(11.0f, 16.0f), 1.8f);
        if (drawn < 0.2f)
            gesture("talk_tilt");
    } else if (drawn < 0.35f) {
        body.tilt_head(either_way(6.0f, 13.0f, 0.65f), random_.range(1.0f, 1.8f));
    } else if (drawn < 0.6f) {
        gesture("talk_shift");
    } else if (drawn < 0.85f) {
        body.eyes_saccade(0.6f);
        body.blink();
    } else {
        actor_.face_viewer(actor_.viewer());
        body.blink_double();
    }
    // Keeps the longer delay: if a gesture set 4.0 s and 2.5 s was drawn here, 4.0 s stays and the
    // clip can finish.
    idle_s_ = std::max(idle_s_, next_s);
}
