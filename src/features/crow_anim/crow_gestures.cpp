// What the crow does with its eyes, its head and its moods: the other half of CrowAnimator.

#include <algorithm>
#include <cmath>

#include "features/crow_anim/crow_animator.h"
#include "features/crow_anim/crow_carry_modifier.h"
#include "features/crow_anim/crow_eye_shape_modifier.h"
#include "features/crow_anim/crow_look_modifier.h"
#include "features/crow_anim/crow_mood.h"
#include "features/crow_anim/crow_reader.h"
#include "features/crow_anim/crow_tail_wag_modifier.h"
#include "platform/base/numbers.h"
#include "platform/space/space_world.h"

namespace {

constexpr float OFF_BEAK = radians(43.0f);  // how the crow shows itself to the player
// Turns the frames marked in the clip into seconds: frame 15 comes at 0.625 s.
constexpr float DISCOVER_FPS = 24.0f;

}  // namespace

std::optional<Vec3> CrowAnimator::viewer() const {
    // Outside the tree there is no world to ask, so the answer is empty, just as it is without a
    // camera.
    const Camera* camera = inside_tree() ? SpaceWorld::of(*this).camera() : nullptr;
    return camera ? std::optional(camera->global_position()) : std::nullopt;
}

// Looking. Without a model there is nothing to turn, and nobody should fall over that.

void CrowAnimator::look_at(Vec3 point, float weight, float speed) {
    if (!look_)
        return;
    // Whoever asked for a glance before must not end this look.
    peek_left_s_ = look_back_left_s_ = -1.0f;
    look_->pupil_reach_goal = 1.0f;
    // The eyes go at once. The head waits in head_look_ until count_down() hands it over, so it
    // trails the eyes by about a tenth of a second.
    eyes_look_at(point);
    // Whoever leads its gaze about asks in every frame: the head must come along, not start anew.
    head_look_ = {point, weight, speed,
                  head_look_ ? head_look_->delay_s : random_.range(0.08f, 0.15f)};
}

void CrowAnimator::face_viewer(Vec3 viewer, float weight) {
    if (!look_)
        return;
    // These stay in force until clear_look() or look_away() changes them; look_at() itself does
    // not touch them.
    look_->side_eye = true;
    look_->side_offset = radians(manifest.runtime.side_offset_deg);
    look_->side_tilt = radians(manifest.runtime.side_tilt_deg);
    look_->body_share = manifest.runtime.body_share;
    look_at(viewer, weight);
}

void CrowAnimator::clear_look(float blend_s) {
    if (!look_)
        return;
    look_->side_eye = false;
    look_->body_share = 0.0f;
    // A head turn still waiting for its delay is dropped too, or it would bring the look back
    // after it was cleared.
    head_look_.reset();
    // A shorter blend gives a higher speed: 0.6 s makes 5, and the floor of 0.05 s caps it at 60.
    look_->head_speed = 3.0f / std::max(blend_s, 0.05f);
    look_->head_goal_weight = look_->eye_goal_weight = 0.0f;
}

void CrowAnimator::eyes_look_at(Vec3 point) {
    if (!look_)
        return;
    look_->eye_target = point;
    look_->eye_goal_weight = 1.0f;
}

void CrowAnimator::eyes_saccade(float strength) {
    if (look_)
        look_->saccade(strength);
}

void CrowAnimator::look_away(bool ahead, float hold_s, bool turn_body) {
    if (!look_)
        return;
    const Transform& crow = crow_->global_transform();
    const float height = crow.basis.y.length();
    // The height is the crow's scale, so the head is taken to sit at 0.32 of it above the origin.
    const Vec3 head = crow.origin + UP * (0.32f * height);
    const Vec3 forward = crow.basis.z.normalized();
    Vec3 away = -forward;
    if (const std::optional<Vec3> camera = viewer())
        away = ((*camera - head).flat().normalized() * -0.7f - forward * 0.5f).normalized();
    // Ahead means down at the ground before the crow, about 66 degrees below level. Otherwise the
    // point lies away from the camera and somewhat behind, or straight behind without a camera,
    // and a little low.
    const Vec3 there = ahead ? forward * 0.45f - UP : away - UP * 0.3f;
    const Vec3 point = head + there * std::max(height, 0.2f);

    look_->side_eye = false;
    look_->body_share = turn_body ? 0.3f : 0.0f;
    look_at(point, turn_body ? 0.9f : 0.35f, 3.0f);
    // look_at() has just filled head_look_, so it can be reached into here; the fixed delay
    // replaces the random or the kept one.
    if (!turn_body)
        head_look_->delay_s = 0.12f;
    // Both of these must follow look_at(), which sets the reach back to 1 and stops the timer for
    // looking back.
    look_->pupil_reach_goal = ahead ? 1.35f : 0.9f;
    look_back_left_s_ = hold_s;
}

void CrowAnimator::tilt_head(float angle_deg, float hold_s) {
    if (!look_)
        return;
    // Either way the tilt ends at 1.4 times the manifest's angle, whatever is asked for.
    const float most = 1.4f * manifest.runtime.tilt_deg;
    look_->tilt_goal = radians(std::clamp(angle_deg, -most, most));
    tilt_left_s_ = hold_s;
}

void CrowAnimator::signature_tilt(float hold_s) {
    tilt_head(manifest.runtime.signature_tilt_deg, hold_s);
}

void CrowAnimator::count_down(float dt) {
    // True just once, in the step where the time runs out; the timer then rests at -1, and a
    // negative one is not counted.
    const auto over = [dt](float& left_s) {
        if (left_s < 0.0f || (left_s -= dt) > 0.0f)
            return false;
        left_s = -1.0f;
        return true;
    };
    if (over(moment_left_s_)) {
        // Released before the shine is set, because set_eye_shine() applies the face at once and
        // would otherwise still show the forced one.
        face_.force("");
        set_eye_shine("water");
        tail_wag_->refresh_face();
    }
    if (over(look_back_left_s_)) {
        clear_look(0.6f);
        look_->pupil_reach_goal = 1.0f;
    }
    // If another clip has taken over meanwhile, it is left to play on.
    if (over(lean_back_left_s_) && current_.starts_with("peer_close"))
        play("idle_still");
    if (over(shape_left_s_))
        eye_shape_->set_shape("");
    // When the delay is over, the target, speed and weight go to the modifier together. Emptying
    // head_look_ lets the next look draw a fresh delay.
    if (head_look_ && (head_look_->delay_s -= dt) <= 0.0f) {
        look_->head_target = head_look_->point;
        look_->head_speed = head_look_->speed;
        look_->head_goal_weight = head_look_->weight;
        head_look_.reset();
    }
    if (over(tilt_left_s_))
        look_->tilt_goal = 0.0f;
}

// The face.

std::string CrowAnimator::expression() const {
    // A forced face wins over the clip, as it does in CrowFace.
    if (!face_.forced().empty())
        return face_.forced();
    const CrowClip* clip = manifest.clip(current_);
    return clip && clip->closes_eyes_at(clip_position()) ? clip->eyes_expression : "open";
}

CrowFace::ClipFace CrowAnimator::clip_face() const {
    const CrowClip* clip = manifest.clip(current_);
    if (!clip)
        return {};
    const bool closed = clip->closes_eyes_at(clip_position());
    // The view points into the manifest's own string, so it holds only as long as that clip does.
    return {closed ? std::string_view(clip->eyes_expression) : "open", clip->blush};
}

void CrowAnimator::blink(bool slow) {
    face_.blink(slow);
}

void CrowAnimator::blink_double() {
    face_.blink_double();
}

void CrowAnimator::set_blinking(bool on) {
    face_.blinks_by_itself = on;
}

void CrowAnimator::set_eye_shape(std::string_view shape, float hold_s) {
    if (!eye_shape_)
        return;
    // Only wide gets through; any other name, known or not, opens the eyes again.
    const std::string_view shown = shape == "wide" ? shape : "";  // the others are the moods' own
    eye_shape_->set_shape(shown);
    // Without a hold time the timer stays idle and the shape remains until the next call.
    shape_left_s_ = !shown.empty() && hold_s > 0.0f ? hold_s : -1.0f;
}

void CrowAnimator::set_eye_shine(std::string_view shine) {
    face_.set_shine(shine);
    face_.apply(clip_face());
}

void CrowAnimator::set_eye_expression(std::string_view expression) {
    face_.force(expression);
    face_.apply(clip_face());
}

void CrowAnimator::eye_moment(std::string_view kind, float hold_s) {
    // A star is not a face of its own but open eyes with another shine. The force comes first,
    // since set_eye_shine() applies both together.
    face_.force(kind == "smile" || kind == "comfy" ? kind : "open");
    set_eye_shine(kind == "star" ? "star" : "water");
    moment_left_s_ = hold_s;
}

void CrowAnimator::set_smile_turn(float degrees) {
    face_.turn_smiles(degrees);
}

void CrowAnimator::set_blush(std::optional<bool> on) {
    face_.set_blush(on);
    face_.apply(clip_face());
}

bool CrowAnimator::face_held() const {
    // A shape set without a hold time does not count, as its timer rests at -1.
    return moment_left_s_ > 0.0f || shape_left_s_ > 0.0f || is_carried();
}

// Gestures.

void CrowAnimator::set_mood(std::string_view mood, float hold_s) {
    if (tail_wag_)
        tail_wag_->set_mood(mood, hold_s);
}

void CrowAnimator::dodge(float direction) {
    play(direction < 0.0f ? "dodge_L" : "dodge_R");
}

// Actions that are more than a clip. Nothing when it is an ordinary one.
std::optional<bool> CrowAnimator::play_special(std::string_view action) {
    // True means the action was dealt with, false that its clip would not play. Empty leaves it to
    // the caller.
    const auto begins = [&](std::string_view prefix) { return action.starts_with(prefix); };
    if (action == "tilt_head") {
        // Seven times in ten it is the usual tilt, otherwise one to the other side, up to 1.4
        // times as far; tilt_head() still limits it.
        if (random_.chance(0.7f))
            signature_tilt(1.0f);
        else
            tilt_head(-manifest.runtime.signature_tilt_deg * random_.range(1.0f, 1.4f), 1.0f);
    } else if (action == "blink") {
        blink_double();
    } else if (action == "blink_slow") {
        if (const std::optional<Vec3> camera = viewer())
            face_viewer(*camera);
        blink(true);
    } else if (begins("eyes_") && CrowEyeShapeModifier::known(action.substr(5))) {
        // The names of the shapes are tried first. Normal, star, open, smile and comfy are not
        // among them and so reach their own branches below.
        set_eye_shape(action.substr(5), 3.0f);
    } else if (begins("mood_") && CrowMood::known(action.substr(5))) {
        set_mood(action.substr(5), 4.0f);
    } else if (action == "eyes_normal") {
        set_eye_shape("");
    } else if (action == "eyes_star" || action == "eyes_open" || action == "eyes_smile" ||
               action == "eyes_comfy") {
        eye_moment(action.substr(5), 3.0f);
    } else if (action == "ellipsis" || action == "……") {
        look_away(random_.chance(0.5f), 1.4f);
    } else if (action == "shifty") {
        look_away(false, 1.9f, true);
        play("talk_bob", 0.85f);
    } else if (action == "shy") {
        play("talk_shy");
        look_away(false, 1.3f, true);
    } else if (action == "clap_tap") {
        return play("wing_clap_tap", 1.0f, true);
    } else if (action == "discover") {
        return discover();
    } else if (action == "hops") {
        // The second hop is queued only when the first one has begun.
        if (!play("talk_excited"))
            return false;
        queue_ = {"talk_excited"};
    } else if (action == "worried") {
        // Three clocks run side by side: the lean ends after 2.2 s, the open eyes after 4 s and
        // the mood after 5 s.
        set_mood("worried", 5.0f);
        eye_moment("open", 4.0f);
        play("peer_close_in");
        lean_back_left_s_ = 2.2f;
    } else if (action == "freeze") {
        freeze();
    } else if (action == "puff_ball" && current_.starts_with("puff_ball") &&
               current_ != "puff_ball_out") {
        // Asking again while puffed up lets the air out. When it is not puffed up, or already on
        // the way out, the name counts as an ordinary clip.
        return play("puff_ball_out");
    } else {
        return std::nullopt;
    }
    return true;
}

CrowAnimator::DiscoverTimes CrowAnimator::discover_times() const {
    const CrowClip* clip = manifest.clip("discover_jump");
    const auto at = [&](std::string_view event, int frame) {
        // The first marked frame counts; a missing clip or mark falls back to the given frame,
        // such as 4 for the call, about 0.17 s.
        const CrowClip::Event* found = clip ? clip->event(event) : nullptr;
        const int marked = found && !found->frames.empty() ? found->frames.front() : frame;
        return static_cast<float>(marked) / DISCOVER_FPS;
    };
    return {at("call", 4), at("takeoff", 5), at("land", 15), manifest.seconds("discover_jump")};
}

bool CrowAnimator::discover() {
    if (reader_)
        reader_->stop();
    const bool seated = current_.starts_with("read_sit") && has_clip("discover_jump_sit");
    if (!play(seated ? "discover_jump_sit" : "discover_jump", 1.0f, true))
        return false;
    if (const std::optional<Vec3> camera = viewer())
        look_at(*camera, 1.0f, 14.0f);

    const DiscoverTimes times = discover_times();
    // A discovery begun earlier is stopped, or its remaining steps would turn the crow and emit
    // the signal in the midst of this one.
    if (discovery_)
        discovery_->stop();
    discovery_ = tween();
    discovery_->wait(times.turn).call([this, times] {
        if (const std::optional<Vec3> camera = viewer())
            turn_to_viewer(*camera, times.faced - times.turn);
    });
    // Each wait starts where the last one ended, so the differences add up to times.end. The
    // viewer is asked for anew at each step, as the camera may have moved or gone.
    discovery_->wait(times.faced - times.turn).call([this] {
        if (const std::optional<Vec3> camera = viewer())
            face_viewer(*camera);
    });
    discovery_->wait(times.end - times.faced).call([this] { discovered.emit(); });
    return true;
}

void CrowAnimator::turn_to_viewer(Vec3 viewer, float seconds) {
    auto* anchor = as<SpaceNode>(crow_->parent());
    if (!anchor)
        return;
    const Vec3 way = viewer - anchor->global_position();
    const float from = anchor->rotation().y;
    // With the viewer straight along +z and the anchor at yaw 0, this gives -43 degrees. Wrapping
    // takes the short way round: from 170 to -170 degrees is a turn of 20, not of -340.
    const float by = wrap_angle(std::atan2(way.x, way.z) - OFF_BEAK - from);
    anchor->tween()->run(seconds, Ease::sine_in_out,
                         [anchor, from, by](float t) { anchor->set_yaw(from + by * t); });
}

// Carrying.

void CrowAnimator::begin_carry(std::optional<Vec3> grab_point) {
    if (!carry_)
        return;
    // Without a point, the pivot of the last time stays.
    if (grab_point)
        carry_->pivot_model = *grab_point;
    // Only the first pickup saves the face. A second call while carried would find the empty one
    // set below and lose what was saved.
    if (!is_carried()) {
        // A face that was only lent for a moment is not given back after it.
        face_before_carry_ = moment_left_s_ < 0.0f ? face_.forced() : "";
        // The lent face ends here, so that its timer does not run out in the middle of the
        // carrying and change the face again.
        moment_left_s_ = -1.0f;
        set_eye_shine("water");
    }
    carry_->carrying = true;
    set_eye_expression("");  // shut, but for a crack now and then
    play("pickup_start");
}

void CrowAnimator::set_struggle(bool on) {
    if (is_carried())
        play(on ? "carried_struggle" : "carried");
}

void CrowAnimator::end_carry(bool can_stand) {
    if (!carry_)
        return;
    // Asked before the flag is cleared, because is_carried() reads it; a crow that was not carried
    // keeps its face, though the landing clip plays all the same.
    if (is_carried())
        set_eye_expression(face_before_carry_);
    carry_->carrying = false;
    play(can_stand ? "placed_land" : "placed_wobble");
}

bool CrowAnimator::is_carried() const {
    return carry_ && carry_->carrying;
}
