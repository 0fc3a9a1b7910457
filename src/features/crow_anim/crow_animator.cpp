/*
 * Plays the crow's clips and lays breath, talk, gaze and other modifiers over them. Requests by
 * action or cue word are resolved to a clip and go through play(), which may first put in the clip
 * that leaves the present pose; switch_to() then starts the clip and resets what belongs to the
 * one before. Every frame process() runs the timers and the face, and tick() announces events,
 * plays small inserts and hands over to the next clip near the end. entered() has to find the
 * skeleton before anything can play; current_, queue_ and after_rise_ carry the state between
 * calls.
 */
#include "features/crow_anim/crow_animator.h"

#include <algorithm>
#include <array>
#include <cassert>

#include "features/crow_anim/crow_bag_modifier.h"
#include "features/crow_anim/crow_carry_modifier.h"
#include "features/crow_anim/crow_eye_shape_modifier.h"
#include "features/crow_anim/crow_give_modifier.h"
#include "features/crow_anim/crow_look_modifier.h"
#include "features/crow_anim/crow_materials.h"
#include "features/crow_anim/crow_neck_modifier.h"
#include "features/crow_anim/crow_switch_blend.h"
#include "features/crow_anim/crow_tail_wag_modifier.h"
#include "features/crow_anim/crow_wing_modifier.h"
#include "platform/base/log.h"
#include "platform/base/text.h"
#include "platform/canvas/button.h"
#include "platform/figure/skeleton.h"
#include "ui/dev_tools.h"

namespace {

constexpr int BUSY_SWITCHES = 6;  // more in one second: two features play over each other

}  // namespace

CrowAnimator::CrowAnimator(CrowAnimatorSettings settings)
    : settings_(std::move(settings)), current_(settings_.default_clip) {}

CrowAnimator::~CrowAnimator() = default;

const CrowClip& CrowAnimator::playing() const {
    // An empty clip stands in for an unknown one, so callers can read fields such as leave_by
    // without a null check.
    static const CrowClip nothing;
    const CrowClip* clip = manifest.clip(current_);
    return clip ? *clip : nothing;
}

void CrowAnimator::entered() {
    if (skeleton_)
        return;  // it only moved within the room
    manifest = CrowManifest::load();
    auto* crow = as<SpaceNode>(parent());
    Node* model = find(settings_.model_path);
    crow_ = crow;
    skeleton_ = model ? model->first_below<Skeleton>() : nullptr;
    if (!crow_ || !skeleton_) {
        log_error("The crow has no model to move");
        return;
    }
    // The manifest decides which clips loop, and the skeleton must know before the mixer starts
    // the first one.
    for (const CrowClip& clip : manifest.clips)
        if (const int found = skeleton_->clips().find(clip.id); found >= 0)
            skeleton_->clips().set_loops(found, clip.loop);
    build_layers();
    offer_switch_button();
    install_modifiers(*crow, *model);
    beak_.setup(*skeleton_, manifest.runtime.beak_tip_rest.value_or(Vec3{}));
    CrowMaterials::shared().wear(*model);
    // Needs eye_shape_, so it has to come after install_modifiers().
    face_.setup(*model, eye_shape_.get());
    face_.blinks_by_itself = settings_.blinking;
    face_.blink_interval = settings_.blink_interval;
    face_.set_shine(settings_.eye_shine);
    make_props(*crow);

    skeleton_->mixer().start(skeleton_->clips().find(current_));
    // The settings may have been changed before there was a skeleton; these calls bring them to
    // the breath layer that build_layers() has made.
    set_breathing(settings_.breathing);
    set_breath_rate(settings_.breath_rate);
}

// Developers see how much of a switch is the fade.
void CrowAnimator::offer_switch_button() {
    switch_button_ = DevTools::register_button(
        this, "动作切换平滑：开",
        [this] {
            settings_.smooth_switch = !settings_.smooth_switch;
            switch_blend_->active = settings_.smooth_switch;
            tell_switches();
        },
        900);
}

void CrowAnimator::tell_switches() {
    if (!switch_button_)
        return;
    std::string last;
    // More than BUSY_SWITCHES switches have left at least two names in recent_, so stepping back
    // two from its end stays within it.
    if (switch_rate_ > BUSY_SWITCHES)
        last = "：" + join({recent_.end() - 2, recent_.end()}, "/");
    switch_button_->set_text(format("动作切换平滑：%s（每秒切 %d 次%s）",
                                    settings_.smooth_switch ? "开" : "关", switch_rate_,
                                    last.c_str()));
}

void CrowAnimator::build_layers() {
    const auto layer = [&](const char* id, ClipMixer::LayerSetup setup) {
        const CrowClip* clip = manifest.clip(id);
        setup.clip = skeleton_->clips().find(id);
        // The index -1 marks a layer that is absent from the manifest or the skeleton; breathing
        // and talking test for it before they use the mixer.
        if (!clip || setup.clip < 0)
            return -1;
        // Holds a pointer into manifest.clips, so that list must not be reloaded or reordered
        // while the mixer can still ask.
        setup.moves = [clip](std::string_view bone) {
            return std::ranges::find(clip->bones, bone) != clip->bones.end();
        };
        return skeleton_->mixer().add_layer(setup);
    };
    breath_layer_ = layer("layer_breath", {});
    talk_layer_ = layer("layer_talk", {.once = true, .fade_in_s = 0.05f, .fade_out_s = 0.1f});
}

// The order decides what each sees: only what the clips do is cross-faded, the bag and the wings
// feel every turn of the body, and the neck spreads the head's final one.
void CrowAnimator::install_modifiers(SpaceNode& crow, Node& model) {
    Skeleton& skeleton = *skeleton_;
    switch_blend_ = &skeleton.make<CrowSwitchBlend>("CrowSwitchBlend");
    tail_wag_ = &skeleton.make<CrowTailWagModifier>("CrowTailWag");
    eye_shape_ = &skeleton.make<CrowEyeShapeModifier>("CrowEyeShape");
    look_ = &skeleton.make<CrowLookModifier>("CrowLook");
    carry_ = &skeleton.make<CrowCarryModifier>("CrowCarry");
    give_ = &skeleton.make<CrowGiveModifier>("CrowGive");
    neck_ = &skeleton.make<CrowNeckModifier>("CrowNeck");
    bag_ = &skeleton.make<CrowBagModifier>("CrowBag");
    wing_flex_ = &skeleton.make<CrowWingModifier>("CrowWingFlex");

    const CrowManifest::Runtime& runtime = manifest.runtime;
    switch_blend_->active = settings_.smooth_switch;
    look_->yaw_limit = radians(runtime.look_yaw_deg);
    look_->pitch_limit = radians(runtime.look_pitch_deg);
    // A side without limits in the manifest keeps those that the look modifier starts with.
    for (std::size_t side = 0; side < 2; ++side)
        if (const auto& most = runtime.pupils[side])
            look_->pupil_max[side] = {radians(most->up_deg), radians(most->down_deg),
                                      radians(most->front_deg), radians(most->back_deg)};
    look_->setup(crow);
    carry_->setup(crow);
    give_->setup(crow);
    neck_->setup(skeleton.rig(), runtime.neck, runtime.neck_front);
    bag_->setup(model);
    wing_flex_->setup();
    tail_wag_->setup(*this);
    eye_shape_->setup(model);
}

std::vector<std::string> CrowAnimator::base_clips() const {
    std::vector<std::string> all;
    for (const CrowClip& clip : manifest.clips)
        if (has_clip(clip.id))
            all.push_back(clip.id);
    return all;
}

bool CrowAnimator::has_clip(std::string_view id) const {
    const CrowClip* clip = manifest.clip(id);
    // Also false before entered() has found the skeleton, which keeps play() from reaching the
    // mixer and modifiers too early.
    return clip && clip->layer == "base" && skeleton_ && skeleton_->clips().has(id);
}

float CrowAnimator::clip_position() const {
    return skeleton_ && skeleton_->mixer().playing() >= 0 ? skeleton_->mixer().position() : -1.0f;
}

float CrowAnimator::lead_in_seconds() const {
    return manifest.seconds(playing().leave_by);
}

// Returns true as soon as the request is accepted, even if another clip has to play first. Say a
// sitting clip has leave_by "rise": a request for a walk starts "rise" and keeps the walk in
// after_rise_ for hand_over(). A clip with the same leave_by, or "rise" itself, starts at once.
// The speed and cut asked for do not survive the detour.
bool CrowAnimator::play(std::string_view clip, float speed, bool cut) {
    if (!has_clip(clip)) {
        log_warning("CrowAnimator: no base clip " + std::string(clip));
        return false;
    }
    // A new request drops the rest of a running sequence, so play_action() may fill the queue only
    // after its call to play().
    queue_.clear();
    const std::string& first = playing().leave_by;
    const bool leaves = clip != first && manifest.clip(clip)->leave_by != first;
    if (has_clip(first) && leaves) {
        switch_to(first, 1.0f, false);
        after_rise_ = clip;
        return true;
    }
    // Asking again for the clip that is already playing must not lose the one that waits behind
    // it.
    if (clip != current_)
        after_rise_.clear();
    switch_to(clip, speed, cut);
    return true;
}

// Expects an id that the manifest knows. The same clip without a cut plays on and just takes the
// new speed and weights; another clip, or a cut, starts from the beginning.
void CrowAnimator::switch_to(std::string_view id, float speed, bool cut) {
    end_freeze();
    const bool other = id != current_;
    const CrowClip& clip = *manifest.clip(id);
    if (other || cut) {
        const CrowClip* left = manifest.clip(current_);
        const auto fade_out_s = [&](float otherwise) {
            return left && left->fade_out_s ? *left->fade_out_s : otherwise;
        };
        float fade_s = 0.0f;  // the modifier fades the pose, if it may
        // With smooth switching the mixer changes at once and the blend modifier does the fading,
        // so a cut then only forces the restart. Otherwise the mixer fades over the time named by
        // the clip being left, or the general crossfade, and a cut takes no time.
        if (settings_.smooth_switch)
            switch_blend_->mark(fade_out_s(std::numeric_limits<float>::infinity()));
        else if (!cut)
            fade_s = fade_out_s(settings_.crossfade_s);
        skeleton_->mixer().start(skeleton_->clips().find(id), fade_s);
        // One that plays on keeps its time, or its events so far would be heard again.
        last_position_ = 0.0f;
    }
    if (other) {
        ++switches_;
        recent_.emplace_back(id);
        if (recent_.size() > 4)
            recent_.erase(recent_.begin());
    }
    current_ = clip.id;
    route_tears(clip);
    // A stop left by an earlier glide would halt the new clip, so glide() sets its own after this
    // has run.
    glide_stop_s_ = -1.0f;
    speed_ = speed;
    skeleton_->mixer().set_speed(speed);
    look_->clip_weight = clip.look_weight;
    look_->seated = clip.pose == CrowClip::Pose::SITS;
    skeleton_->mixer().set_layer_speed(breath_layer_, breath_rate_of(&clip));
}

// Special actions come first, then sequences, then the mapping to single clips. For a sequence a,
// b, c it plays a and queues b and c; if the crow must rise first, a waits in after_rise_ and the
// queue stays behind it.
bool CrowAnimator::play_action(std::string_view action) {
    if (const std::optional<bool> done = play_special(action))
        return *done;
    const auto sequence = manifest.sequences.find(action);
    if (sequence == manifest.sequences.end() || sequence->second.empty())
        return play_mapped(action);
    if (!play(sequence->second.front()))
        return false;
    queue_.assign(sequence->second.begin() + 1, sequence->second.end());
    return true;
}

// An unknown action is played as "idle", and without that as the default clip. Where a clip has
// variants one of them is drawn, so the clip itself is played only if it is in its own list.
bool CrowAnimator::play_mapped(std::string_view action) {
    const auto& actions = manifest.dialogue_actions;
    auto found = actions.find(action);
    if (found == actions.end())
        found = actions.find("idle");
    const std::string& clip = found == actions.end() ? settings_.default_clip : found->second;
    const auto variants = manifest.variants.find(clip);
    if (variants == manifest.variants.end() || variants->second.empty())
        return play(clip);
    return play(random_.pick(variants->second));
}

bool CrowAnimator::play_cue(std::string_view word) {
    // An unknown word returns false here and does not fall back to "idle", so the caller can tell
    // that it was no cue.
    const auto found = manifest.cue_words.find(trim(word));
    return found != manifest.cue_words.end() && play_action(found->second);
}

float CrowAnimator::breath_rate_of(const CrowClip* clip) const {
    // A clip's own rate wins over the setting, so changing the setting may not be heard until
    // another clip plays.
    return clip ? clip->breath_rate.value_or(settings_.breath_rate) : settings_.breath_rate;
}

void CrowAnimator::set_breathing(bool on) {
    settings_.breathing = on;
    if (skeleton_ && breath_layer_ >= 0)
        skeleton_->mixer().set_amount(breath_layer_, on ? 1.0f : 0.0f);
}

void CrowAnimator::set_breath_rate(float rate) {
    settings_.breath_rate = rate;
    if (skeleton_ && breath_layer_ >= 0)
        skeleton_->mixer().set_layer_speed(breath_layer_, breath_rate_of(manifest.clip(current_)));
}

void CrowAnimator::talk_pulse() {
    if (skeleton_ && talk_layer_ >= 0)
        skeleton_->mixer().fire(talk_layer_);
    // Sent even without a skeleton or talk layer, so listeners do not depend on either.
    talk_pulsed.emit();
}

void CrowAnimator::set_speed(float speed) {
    // Must come first: an unfinished freeze would leave the breath standing while the clip moves
    // again.
    end_freeze();
    speed_ = speed;
    skeleton_->mixer().set_speed(speed);
}

void CrowAnimator::freeze(float seconds) {
    if (!skeleton_)
        return;
    freeze_left_s_ = seconds;
    // speed_ is left as it was, since end_freeze() takes the speed to return to from it.
    skeleton_->mixer().set_speed(0.0f);
    if (breath_layer_ >= 0)
        skeleton_->mixer().set_layer_speed(breath_layer_, 0.0f);
}

void CrowAnimator::end_freeze() {
    // Negative means that nothing is frozen, so switches and speed changes may call this at any
    // time.
    if (freeze_left_s_ < 0.0f)
        return;
    freeze_left_s_ = -1.0f;
    skeleton_->mixer().set_speed(speed_);
    set_breath_rate(settings_.breath_rate);
}

// Plays a stretch of a clip so that it takes exactly the given time. Frame -1 is the clip's end.
void CrowAnimator::glide(std::string_view id, int from_frame, int to_frame, float seconds) {
    if (!has_clip(id))
        return;
    const float from_s = manifest.event_seconds(from_frame);
    const float to_s = to_frame < 0 ? manifest.seconds(id) : manifest.event_seconds(to_frame);
    // A stretch from 0.4 s to 1.6 s in 3 seconds runs at 0.4. The limits win over the time asked
    // for: 1.2 s of clip in 0.1 seconds would need 12, gets 4 and takes 0.3 seconds.
    const float speed = std::clamp((to_s - from_s) / std::max(seconds, 0.1f), 0.05f, 4.0f);
    // The second part of a clip goes on from where the first stopped, with only the speed changed.
    // From frame 0 the clip is started again, with a cut if it is already the current one.
    if (id == current_ && from_frame > 0)
        set_speed(speed);
    else
        play(id, speed, id == current_);
    glide_stop_s_ = to_frame < 0 ? -1.0f : to_s;
}

// The special kinds are tested before the plain phase, which would otherwise catch them. A sigh
// uses one clip twice: "in" glides to SIGH_TOP and is held there by tick(), and "in2" carries on
// from that frame to the end. An unknown phase brings the crow to "idle_still".
void CrowAnimator::breathe_beat(std::string_view phase, float seconds, std::string_view kind) {
    constexpr int SIGH_TOP = 12;  // frame at which the second, shorter breath begins
    if (phase == "in" && kind == "scrunch")
        play("scrunch_ball");
    else if (phase == "in" && kind == "sigh")
        glide("sigh_in", 0, SIGH_TOP, seconds);
    else if (phase == "in")
        glide("breathe_in", 0, -1, seconds);
    else if (phase == "in2")
        glide("sigh_in", SIGH_TOP, -1, seconds);
    else if (phase == "hold" && current_ == "breathe_full")
        set_speed(1.0f);
    else if (phase == "hold")
        play("breathe_full");
    else if (phase == "out" && kind == "scrunch")
        play("release_pop");
    else if (phase == "out")
        glide("breathe_out", 0, -1, seconds);
    else
        play("idle_still");
}

void CrowAnimator::process(double dt) {
    if (!skeleton_)
        return;
    const auto seconds = static_cast<float>(dt);
    count_down(seconds);
    if (look_->sets_off())
        blink();
    const CrowClip* clip = manifest.clip(current_);
    face_.update(seconds, clip_face());
    show_props();
    count_switches(seconds);
    if (freeze_left_s_ >= 0.0f && (freeze_left_s_ -= seconds) <= 0.0f) {
        // The countdown has usually gone below zero, which end_freeze() reads as not frozen; back
        // at zero it will restore the speeds.
        freeze_left_s_ = 0.0f;
        end_freeze();
    }
    if (clip)
        tick(*clip, seconds);
}

void CrowAnimator::count_switches(float dt) {
    counted_s_ += dt;
    if (counted_s_ < 1.0f)
        return;
    counted_s_ = 0.0f;
    // The count is taken and cleared in one step, so each rate covers just the time since the
    // last.
    switch_rate_ = std::exchange(switches_, 0);
    if (switch_rate_ > BUSY_SWITCHES)
        log_warning(
            format("CrowAnimator: %d clip switches in a second (%s) -- two systems playing "
                   "clips over each other?",
                   switch_rate_, join(recent_, ", ").c_str()));
    tell_switches();
}

void CrowAnimator::tick(const CrowClip& clip, float dt) {
    const float position = clip_position();
    const float before = std::exchange(last_position_, position);
    // The last key already reached wins, so a clip's keys have to be in order of time.
    for (const CrowClip::LookKey& key : clip.look_keys)
        if (key.at_s <= position)
            look_->clip_weight = key.weight;
    if (glide_stop_s_ >= 0.0f && position >= glide_stop_s_) {
        // Cleared before the speed goes to zero, so the pose is held and later frames do not stop
        // it again.
        glide_stop_s_ = -1.0f;
        set_speed(0.0f);
    }
    announce_events(clip, before, position);
    if (current_ != clip.id)
        return;  // a listener has played another one
    run_inserts(clip, dt);
    // An insert may also have changed the clip. Loops and the default clip have no end at which to
    // hand over.
    if (current_ != clip.id || clip.loop || current_ == settings_.default_clip)
        return;
    // Begins early so that the fade overlaps the end: a clip of 2 s with a fade-out of 0.3 s hands
    // over at 1.7 s.
    if (position >= clip.seconds - clip.fade_out_s.value_or(settings_.crossfade_s))
        hand_over(clip);
}

void CrowAnimator::announce_events(const CrowClip& clip, float from, float to) {
    if (to == from)
        return;
    for (const CrowClip::Event& event : clip.events)
        for (const int frame : event.frames) {
            const float at = manifest.event_seconds(frame);
            // The start counts and the end does not, so an event on the border of two frames is
            // heard once. When a loop wraps, say from 1.9 s to 0.1 s, events at 1.95 s and at 0
            // both count.
            const bool passed = to > from ? at >= from && at < to : at >= from || at < to;
            if (passed)
                clip_event.emit(clip.id, event.name);
            if (current_ != clip.id)
                return;
        }
}

void CrowAnimator::hand_over(const CrowClip& clip) {
    const std::string finished = clip.id;
    std::string next = clip.next;
    // The clip that waited for the rise goes before the queue, which stays whole for later. Queued
    // clips that cannot be played are skipped.
    if (!after_rise_.empty()) {
        next = std::exchange(after_rise_, "");
    } else {
        while (!queue_.empty()) {
            next = queue_.front();
            queue_.erase(queue_.begin());
            if (has_clip(next))
                break;
        }
    }
    // Not through play(), which would clear the queue in the middle of a sequence.
    switch_to(has_clip(next) ? next : settings_.default_clip, 1.0f, false);
    // Told after the switch, so a listener that plays something replaces the new clip and is not
    // overridden by it.
    clip_finished.emit(finished);
}

void CrowAnimator::quiet(bool on) {
    quiet_ = on;
    // Makes run_inserts() draw a new wait, as the one running was drawn from the other span.
    insert_clip_.clear();
    if (tail_wag_)
        tail_wag_->quiet = on;
}

void CrowAnimator::run_inserts(const CrowClip& clip, float dt) {
    // Runs before the checks below, so a glance at the viewer also ends when inserts are off or
    // the clip does not loop.
    if (peek_left_s_ >= 0.0f && (peek_left_s_ -= dt) <= 0.0f) {
        peek_left_s_ = -1.0f;
        clear_look(0.6f);
    }
    if (!inserts_enabled || !clip.loop || clip.inserts.empty())
        return;
    const CrowClip::Span every = quiet_ ? CrowClip::Span{25.0f, 60.0f} : clip.insert_every;
    if (insert_clip_ != clip.id) {
        insert_clip_ = clip.id;
        next_insert_s_ = random_.range(every.from_s, every.to_s);
    }
    if ((next_insert_s_ -= dt) > 0.0f)
        return;
    next_insert_s_ = random_.range(every.from_s, every.to_s);

    std::vector<std::string> choice;
    // Avoids the same insert twice in a row, and glances while quiet. If that leaves nothing, as
    // with a single insert that has just played, the whole list is used.
    for (const std::string& insert : clip.inserts)
        if (insert != last_insert_ && !(quiet_ && insert == "@peek"))
            choice.push_back(insert);
    const std::string pick = random_.pick(choice.empty() ? clip.inserts : choice);
    last_insert_ = pick;
    if (play_insert(pick))
        clip_event.emit(pick, "insert");
}

bool CrowAnimator::play_insert(const std::string& pick) {
    if (pick == "@peek") {
        const std::optional<Vec3> camera = viewer();
        if (!camera)
            return false;
        face_viewer(*camera, 0.8f);
        peek_left_s_ = random_.range(1.2f, 2.0f);
        return true;
    }
    if (pick == "@wag") {
        set_mood("happy", random_.range(2.0f, 3.5f));
        return true;
    }
    // The manifest is asked first so that an insert it does not know is passed over without the
    // warning from play().
    return manifest.clip(pick) && play(pick);
}
