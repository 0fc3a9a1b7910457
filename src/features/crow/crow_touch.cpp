/*
 * Turns taps, strokes and a resting hand into clips, head tilts and floating words. A full tap
 * finds its body zone, raises that zone's count and a shared irritation, and ends in a clip, a
 * stumble or a sulk. A stroke runs from begin_pet() through pet_move() to end_pet(), and the
 * comfort it earns picks the clip until the crow flops. process() advances the clock for taps,
 * lets counts and irritation fade, applies comfort and plays what was put off. Taps and strokes
 * both write touch_left on the behaviour to claim time for their clips.
 */
#include "features/crow/crow_touch.h"

#include <algorithm>
#include <cmath>

#include "core/game_session.h"
#include "core/preferences.h"
#include "core/setting.h"
#include "features/crow/crow_behavior.h"
#include "features/crow/neighbours.h"
#include "features/crow_anim/crow_animator.h"
#include "features/crow_anim/crow_give_modifier.h"
#include "features/crow_anim/crow_look_modifier.h"
#include "features/crow_anim/crow_thought_bubble.h"
#include "features/dialogue/dialogue_director.h"
#include "platform/base/frame_step.h"
#include "platform/base/numbers.h"
#include "platform/canvas/canvas_stage.h"
#include "platform/canvas/label.h"
#include "platform/device/clock.h"
#include "platform/space/space_world.h"
#include "room/placing.h"
#include "ui/tokens.h"

namespace {

constexpr Setting<bool> QUICK_ROLL{"pet", "quick_roll", true};
constexpr int WORD_LAYER = 4;
// Irritation falls by one in this time, so steady taps 1.6 s apart never add up.
constexpr float FORGIVE_S = 1.6f;                         // for one tap too many
constexpr float TOO_FAST_PT = 1500.0f, SLOW_PT = 500.0f;  // per second
constexpr float MIDDLE_M = 0.2f, RADIUS_M = 0.17f;        // of its body, at full size
constexpr float HAND_S = 0.25f;                           // it feels a hand that rests so long
constexpr float TO_SIDE_S = 0.4f;                         // to show its better side
constexpr float AWAY_S = 600.0f;  // its own life waits while it lies under the hand

constexpr std::string_view PET_CLIPS[]{"pet_react", "pet_lean", "pet_bliss"};  // by comfort

struct Word {
    std::string_view clip, text;
};
// Looked up by clip in pop_word(); a clip that is not listed here shows no word.
constexpr Word WORDS[]{
    {"flatten_pop", "啪叽"},  {"bite_hold", "嘎！"},  {"dizzy_spin", "晕～"},
    {"wing_flail", "扑扑扑"}, {"plop_sit", "噗"},     {"one_leg_wobble", "晃～"},
    {"shake", "抖抖"},        {"pet_topple", "啪叽"}, {"tail_startle", "？"},
    {"cheek_rub", "咕～"},    {"peck_finger", "嗒"},  {"tap_head_duck", "咕"},
    {"chest_puff", "哼～"},   {"stomp", "嗒嗒"},      {"fake_out_catch", "扑！"},
};

// Comfort per second of stroking, and where the crow flops.
struct PetPace {
    // `against` is a factor on the other two, not a rate: with the quick roll, slow strokes the
    // wrong way give 1.1 * 0.8 = 0.88 per second.
    float slow, normal, against, flops_at = 3.0f;
};
// At an even, slow stroke the crow flops after 3 / 1.1, about 2.7 s, with the quick roll and after
// 3 / 0.55, about 5.5 s, without it.
PetPace pet_pace() {
    const bool quick = QUICK_ROLL.get();
    return quick ? PetPace{1.1f, 1.0f, 0.8f} : PetPace{0.55f, 0.3f, 0.3f};
}

float cooled(float left_s, float dt) {
    return std::max(0.0f, left_s - dt);
}

}  // namespace

CrowTouch::CrowTouch(CrowBehavior& actor, const CrowTouchTuning& tuning)
    : Node("CrowTouch"), actor_(actor), tuning_(tuning) {
    words_ = &make<CanvasLayer>("CrowTouchWords", WORD_LAYER, CanvasLayer::Unit::POINTS);
}

CrowTouch::~CrowTouch() = default;

bool CrowTouch::lying() const {
    return actor_.lying_down();
}

// Without a preferences node, motion is not reduced.
bool CrowTouch::reduced_motion() const {
    const auto* choices = actor_.world().find<Preferences>("Gameplay");
    return choices && choices->reduce_motion();
}

// Taps.

Vec3 CrowTouch::side_of(Vec2 point) const {
    // Gives a direction from the crow's middle towards the finger, as if the body were a ball;
    // without a camera it is simply up.
    const Camera* camera = SpaceWorld::of(*this).camera();
    if (!camera)
        return UP;
    const float size = actor_.anchor->global_transform().basis.y.length();
    // The length of the up axis is the crow's scale, so the ball grows and shrinks with it.
    const Vec3 middle = actor_.position() + UP * (MIDDLE_M * size);
    const Ray ray = camera->ray(point);
    // Where the ray meets a ball as wide as the crow.
    const Vec3 past = ray.at(dot(middle - ray.from, ray.direction)) - middle;
    // A ray that passes 0.085 m from the middle at full size gives 0.5, and the result leans half
    // sideways and 0.87 towards the camera. Beyond the ball it stays at 1, which is purely
    // sideways.
    const float aside = std::min(past.length() / (RADIUS_M * size), 1.0f);
    return past.normalized() * aside - ray.direction * std::sqrt(1.0f - aside * aside);
}

void CrowTouch::touch_down(Vec2 point) {
    CrowAnimator& body = *actor_.animator;
    if (!body.parent()->visible_in_tree() || body.is_carried())
        return;
    // The body gives way even in sleep; the blink and the look below are for a crow that is awake.
    if (CrowGiveModifier* give = body.give())
        give->poke(side_of(point));
    if (actor_.is_sleeping())
        return;
    body.blink();
    body.eyes_look_at(actor_.viewer());
}

void CrowTouch::hand_at(Vec2 point) {
    CrowAnimator& body = *actor_.animator;
    if (body.is_carried() || !body.give())
        return;
    body.give()->lean(side_of(point));
    // Each call starts the time again, so the hand must keep reporting. When the calls stop,
    // process() takes the lean back after 0.25 s.
    hand_s_ = HAND_S;
    if (actor_.seated() && !actor_.is_sleeping())
        body.set_mood("happy", HAND_S);
}

// Whoever taps on and on gets more than blinks, whatever else keeps the crow.
bool CrowTouch::third_tap() {
    // Measures the gap to the previous light tap and stores this one in the same step. Taps at 1,
    // 2 and 3 s make the third count; one at 10 s comes after a gap of more than 3 s and starts
    // again at one.
    if (time_s_ - std::exchange(last_light_s_, time_s_) > tuning_.count_hold_s)
        light_taps_ = 0;
    return ++light_taps_ % 3 == 0;
}

void CrowTouch::tap_in_talk(Vec2 point) {
    const Camera* camera = SpaceWorld::of(*this).camera();
    if (!camera)
        return;
    const float size = actor_.anchor->global_transform().basis.y.length();
    const Vec3 middle = actor_.position() + UP * (MIDDLE_M * size);
    const Ray ray = camera->ray(point);
    // The finger may miss the middle by 0.204 m at full size, a little more than the ball that
    // side_of() uses.
    if (distance(ray.at(dot(middle - ray.from, ray.direction)), middle) > 1.2f * RADIUS_M * size)
        return;  // beside it
    touch_down(point);
    // third_tap() is asked first, so a tap counts even while the crow is not free for a gesture.
    if (!third_tap() || !actor_.free_for(CrowWish::GESTURE))
        return;
    const CrowZone& zone = CrowZone::at(actor_, *camera, point);
    react(zone.small[random_.whole(0, zone.small_count() - 1)], false);
    actor_.face_viewer(actor_.viewer());
}

// A crow that keeps its seat answers with all of it.
void CrowTouch::stir_seat() {
    // Beanbag and cushion have answers of their own, given only from their idle clips. Elsewhere
    // it fluffs up, unless it sleeps, is in a companion mode or plays a soft or a cushion clip
    // that this would cut off.
    const std::string& clip = actor_.animator->current();
    if (clip == "beanbag_idle")
        actor_.animator->play(random_.chance(0.5f) ? "beanbag_jolt" : "beanbag_boing");
    else if (clip == "cushion_idle")
        actor_.animator->play("cushion_settle");
    else if (!actor_.animator->playing().soft && !clip.starts_with("cushion_") &&
             !actor_.is_sleeping() && actor_.companion_mode.empty())
        actor_.animator->play("fluff_sit");
}

void CrowTouch::light_answer() {
    if (actor_.animator->current() == "curl_up" && actor_.companion_mode.empty()) {
        actor_.see_who_comes(actor_.viewer());  // its beak in its back, it would only seem deaf
        return;
    }
    actor_.animator->blink();
    // A lying crow leaves before third_tap(), so these taps do not count towards a bigger answer.
    if (lying())
        return;
    if (third_tap() && actor_.seated() && sulk_left_s_ <= 0.0f && !reduced_motion())
        stir_seat();
    const float angle = random_.range(8.0f, 13.0f);
    actor_.animator->tilt_head(random_.chance(0.7f) ? angle : -angle, 0.8f);
    if (actor_.seated() && sulk_left_s_ <= 0.0f) {  // and it looks who that was
        actor_.animator->set_mood("curious", 1.6f);
        actor_.animator->face_viewer(actor_.viewer());
        // The same 1.6 s as the mood, so look and mood end together.
        after(1.6, [this] { actor_.animator->clear_look(); });
    }
}

std::string CrowTouch::tap(Vec2 point) {
    const Camera* camera = SpaceWorld::of(*this).camera();
    // Without a camera nobody can say where the finger is, and the back stands in.
    return tap_zone(camera ? CrowZone::at(actor_, *camera, point) : CrowZone::named("back"));
}

std::string CrowTouch::tap_zone(const CrowZone& zone) {
    if (actor_.is_moving())
        actor_.stop_for_user();  // a walk or a turn can wait, a flight goes on
    // While it sulks or is busy, a tap gets the light answer and even takes half a point of
    // irritation away.
    if (sulk_left_s_ > 0.0f || !actor_.free_for(CrowWish::ANSWER_TOUCH)) {
        light_answer();
        irritation_ = std::max(0.0f, irritation_ - 0.5f);
        return "";
    }
    // The index comes from the zone's address, so `zone` must be an element of CrowZone::ALL
    // itself; a copy would point outside zones_.
    Zone& state = zones_[static_cast<std::size_t>(&zone - CrowZone::ALL.data())];
    irritation_ += 1.0f;
    // Chosen before irritation is looked at, so a tap that ends in a trip or a sulk still raises
    // the zone's count and may start its cooldown.
    const std::string clip(choose(zone, state));
    // With the default tuning and full answers throughout, taps 0.4 s apart add 1 and lose 0.25 in
    // between: the eighth reaches 6.25 and may trip it, the sixteenth reaches 12.25 and makes it
    // sulk.
    if (irritation_ >= tuning_.trip_at && irritation_ < tuning_.sulk_at &&
        time_s_ - last_trip_s_ >= tuning_.trip_gap_s && !reduced_motion())
        return trip();
    if (irritation_ >= tuning_.sulk_at) {
        sulk();
        return "annoyed";
    }
    react(clip, CrowZone::is_big(clip));
    // It sits for two seconds after the clip and then gets up. chain_seconds() adds the same two
    // seconds, so change both together.
    if (clip == "plop_sit")
        later_.push_back({time_s_ + actor_.locomotion->seconds(clip) + 2.0f, "stand_up"});
    return clip;
}

// The order of the cases matters: a zone in cooldown gives its first small clip, then comes the
// big answer, then from the third tap the last small one, and only before that a random one. Each
// zone needs at least one small clip.
std::string_view CrowTouch::choose(const CrowZone& zone, Zone& state) {
    // The count fades in fractions, and the cast drops them: with 2.4 left, this tap is the third.
    const int taps = static_cast<int>(state.taps) + 1, kinds = zone.small_count();
    state.taps = static_cast<float>(taps);
    state.last_tap_s = time_s_;
    std::string_view clip;
    if (state.cooldown_s > 0.0f) {
        clip = zone.small[0];
    } else if (taps >= tuning_.big_at && !zone.big.empty() && !reduced_motion()) {
        clip = zone.big;
        // The count starts again, but taps during the cooldown add to it.
        state.cooldown_s = tuning_.cooldown_s;
        state.taps = 0.0f;
    } else if (taps >= 3 && kinds > 1) {
        clip = zone.small[kinds - 1];
    } else {
        // Takes the next clip round when the draw repeats the last one. With a single clip, (0 +
        // 1) % 1 is 0 and it repeats after all.
        const int pick = random_.whole(0, kinds - 1);
        clip = zone.small[pick];
        if (clip == state.last_clip)
            clip = zone.small[(pick + 1) % kinds];
    }
    return state.last_clip = clip;
}

float CrowTouch::chain_seconds(std::string_view id) const {
    const CrowManifest& manifest = actor_.animator->manifest;
    float total = id == "plop_sit" ? 2.0f + manifest.seconds("stand_up") : 0.0f;
    const CrowClip* clip = manifest.clip(id);
    // Follows the `next` links until a looping clip or the end of the chain; the limit of four
    // ends it even if the links form a ring.
    for (int i = 0; i < 4 && clip && !clip->loop; ++i) {
        total += clip->seconds;
        clip = manifest.clip(clip->next);
    }
    return total;
}

// Plays an answer and holds the crow for the whole chain plus 0.2 s, never shortening a longer
// hold. The clip must be in the manifest, because its entry is read without a check.
void CrowTouch::react(std::string_view clip, bool big) {
    actor_.notice_user();
    actor_.touch_left = std::max(actor_.touch_left, chain_seconds(clip) + 0.2f);
    CrowAnimator& body = *actor_.animator;
    body.clear_look(0.15f);
    if (body.manifest.clip(clip)->one_sided)
        actor_.show_left_side(TO_SIDE_S);
    body.play(clip, 1.0f, body.current() == body.default_clip());
    if (big)
        note_first(clip);
    // Big answers and the topple bring their word each time, the others about one time in seven.
    pop_word(clip, big || clip == "pet_topple" ? 1.0f : 0.15f);
}

std::string CrowTouch::trip() {
    last_trip_s_ = time_s_;
    // One draw split three ways: 55 % topple, 25 % fake-out, 20 % wobble.
    const float drawn = random_.unit();
    const std::string_view clip = drawn < 0.55f  ? "pet_topple"
                                  : drawn < 0.8f ? "fake_out_catch"
                                                 : "one_leg_wobble";
    react(clip, true);
    // Due 0.1 s after the chain, when the hold set by react() is nearly over; run_later() lets the
    // preen start with up to 0.3 s of it left.
    if (clip == "pet_topple" && random_.chance(0.4f))
        later_.push_back({time_s_ + chain_seconds(clip) + 0.1f, "preen"});
    return std::string(clip);
}

// Clears the irritation, so the count begins at zero when the sulk is over. For its length
// tap_zone() gives light answers only.
void CrowTouch::sulk() {
    irritation_ = 0.0f;
    sulk_left_s_ = actor_.touch_left = tuning_.sulk_s;
    actor_.animator->play("annoyed");
    const Vec3 to_player = actor_.viewer() - actor_.position();
    // The heading to the player plus half a turn, fixed now: a player straight along z gives 0 +
    // PI. It keeps this even if the viewer moves before the hop.
    const float away = std::atan2(to_player.x, to_player.z) + PI;
    after(0.9 * actor_.locomotion->seconds("annoyed"), [this, away] {
        // The sulk may have ended or a move begun before this runs.
        if (sulk_left_s_ > 0.0f && !actor_.is_moving())
            actor_.locomotion->hop_turn_to(away);
    });
}

void CrowTouch::note_first(std::string_view clip) {
    GameSession* session = actor_.session();
    const std::string event = "first_touch_" + std::string(clip);
    // No session, or an event already on record, ends it here, so the profile is written just once
    // for each clip.
    if (!session || session->view("events").find(event))
        return;
    Json profile = session->snapshot();
    session->mark_first(profile, event);
    session->commit_snapshot(profile);
}

// Strokes.

void CrowTouch::begin_pet(Vec2 point) {
    // Comfort is kept from the stroke before, less what has faded, so a quick return goes on from
    // there.
    stroking_ = true;
    if (!actor_.seated())
        actor_.show_left_side(TO_SIDE_S);
    against_pt_ = fast_s_ = 0.0f;
    const Camera* camera = SpaceWorld::of(*this).camera();
    const std::string_view zone = camera ? CrowZone::at(actor_, *camera, point).name : "back";
    // Settled by where the stroke begins; a hand that wanders later does not change it.
    on_chin_ = actor_.has_clip("pet_chin") && (zone == "beak" || zone == "cheek");
    last_move_s_ = 1e-6 * static_cast<double>(Clock::ticks_us());
    set_pet_clip();
}

void CrowTouch::pet_move(Vec2 movement, Vec2 point) {
    if (!stroking_)
        return;
    const double now_s = 1e-6 * static_cast<double>(Clock::ticks_us());
    // A finger that rested for two seconds counts as 0.1 s, so the pause earns nothing, and two
    // movements at nearly the same moment do not give a huge speed.
    const auto dt = static_cast<float>(std::clamp(now_s - last_move_s_, 0.005, 0.1));
    last_move_s_ = now_s;
    const float way_pt = movement.length() / Tokens::pt(*this, 1.0f);
    const Camera* camera = SpaceWorld::of(*this).camera();
    // The time is already noted above, so a movement too small to count does not lengthen the next
    // one.
    if (way_pt < 0.5f || !camera)
        return;
    stroke(dot(movement.normalized(), CrowZone::grain(actor_, *camera)), way_pt, dt);
    if (!actor_.petting || lying())
        return;
    CrowAnimator& body = *actor_.animator;
    const float to_beak = distance(camera->global_position(), body.beak_tip().origin);
    // One that sits has no clip for this: it lifts its face to the hand.
    const float weight = actor_.seated() ? 1.0f : 0.45f;
    // A point under the finger, 60 % of the way from the camera to the beak, so the crow looks out
    // at the hand and not at something behind itself.
    body.look_at(camera->ray(point).at(0.6f * to_beak), weight, 4.0f);
    if (CrowLookModifier* look = body.look())
        look->clip_weight = std::max(look->clip_weight, weight);
}

void CrowTouch::stroke(float along, float way_pt, float seconds) {
    if (lying())
        return;
    const float speed = way_pt / std::max(seconds, 0.001f);
    // Only strokes clearly against the feathers add up; all others take off half their length.
    // After 60 points it blinks, then does not mind again for 6 s.
    against_pt_ = along < -0.55f ? against_pt_ + way_pt : std::max(0.0f, against_pt_ - way_pt / 2);
    if (against_pt_ > 60.0f && ruffle_s_ <= 0.0f) {
        against_pt_ = 0.0f;
        ruffle_s_ = 6.0f;
        actor_.animator->blink();
    }
    const bool too_fast = speed > TOO_FAST_PT;
    // Fast time runs down as quickly as it builds, so a short swipe passes and only more than 0.35
    // s of it brings the head tilt.
    fast_s_ = too_fast ? fast_s_ + seconds : std::max(0.0f, fast_s_ - seconds);
    if (fast_s_ > 0.35f && sneeze_s_ <= 0.0f) {
        fast_s_ = 0.0f;
        sneeze_s_ = 8.0f;
        const float angle = random_.range(6.0f, 9.0f);
        actor_.animator->tilt_head(random_.chance(0.5f) ? angle : -angle, 0.5f);
    }
    // Strokes this fast earn no comfort at all.
    if (too_fast)
        return;
    const PetPace pace = pet_pace();
    // 10 points in 0.025 s are 400 per second, which is slow: 1.1 * 0.025 = 0.0275 with the quick
    // roll. The factor for the wrong way sets in at -0.2, well before -0.55, where against_pt_
    // begins to grow.
    comfort_ += (speed < SLOW_PT ? pace.slow : pace.normal) * seconds *
                (along > -0.2f ? 1.0f : pace.against);
}

// Nothing else plays that a stroke would cut off.
bool CrowTouch::strokable() const {
    const CrowAnimator& body = *actor_.animator;
    return body.current() == body.default_clip() ||
           body.playing().manner == CrowClip::Manner::PETTED;
}

void CrowTouch::set_pet_clip() {
    const std::string& current = actor_.animator->current();
    if (!actor_.petting || lying())
        return;
    // Whole comfort is the index: 0.8 reacts, 1.7 leans, and from 2 on it is bliss. From 1 on, the
    // chin clip replaces either of the last two.
    std::string_view wanted = PET_CLIPS[std::clamp(static_cast<int>(comfort_), 0, 2)];
    if (wanted == "pet_bliss" && actor_.has_clip("pet_bliss_paddle"))
        wanted = "pet_bliss_paddle";
    if (on_chin_ && comfort_ >= 1.0f)
        wanted = "pet_chin";
    // This is called at each step, so a clip already playing must not be started again.
    if (wanted != current && strokable())
        actor_.animator->play(wanted);
}

void CrowTouch::pet(float dt) {
    if (!stroking_) {
        // Half a point per second, and only between strokes; a hand that rests during one costs
        // nothing.
        comfort_ = std::max(0.0f, comfort_ - 0.5f * dt);
        return;
    }
    if (belly_ || !actor_.petting)
        return;
    if (!actor_.companion_mode.empty() || reduced_motion())
        comfort_ = std::min(comfort_, 2.95f);
    if (!strokable())  // it sits, and stays where it is
        comfort_ = std::min(comfort_, 2.95f);
    if (comfort_ >= pet_pace().flops_at)
        flop();
    else
        set_pet_clip();
}

void CrowTouch::flop() {
    // Stops pet() from flopping again at the next step and tells end_pet() to bring the crow up.
    belly_ = true;
    note_first("pet_belly_flop");
    actor_.show_left_side(TO_SIDE_S);
    actor_.animator->play("pet_belly_flop");
    // The word table has no entry for the flop, so it borrows that of the topple.
    pop_word("pet_topple", 1.0f);
    actor_.touch_left = AWAY_S;
}

void CrowTouch::end_pet() {
    stroking_ = false;
    if (actor_.seated())
        actor_.animator->clear_look();
    if (belly_) {
        belly_ = false;
        actor_.animator->play("pet_belly_rise");
        // Replaces the long hold from flop(), which would otherwise keep the crow for ten minutes.
        actor_.touch_left = actor_.locomotion->seconds("pet_belly_rise") + 0.2f;
        // The next stroke soon after begins at the lean, not from nothing.
        comfort_ = 1.0f;
    } else if (comfort_ >= 1.0f && !lying() && actor_.has_clip("pet_ask")) {
        after(0.3, [this] { ask_for_more(); });
    }
}

void CrowTouch::ask_for_more() {
    CrowAnimator& body = *actor_.animator;
    // 0.3 s have passed since the stroke ended, so everything is checked again: a new stroke, a
    // move or another clip cancels the asking.
    if (stroking_ || actor_.petting || lying() || actor_.is_moving() || !strokable())
        return;
    actor_.touch_left = std::max(actor_.touch_left, actor_.locomotion->seconds("pet_ask") + 0.2f);
    body.play("pet_ask");
    body.eyes_look_at(actor_.viewer());
}

// As time goes by.

void CrowTouch::process(double dt) {
    const float step = frame_step(dt);
    // The sum of the steps, on which taps, trips and put-off clips are timed. Strokes read the
    // device clock instead, because movements come between steps.
    time_s_ += step;
    // Acts only in the step that reaches zero. hand_s_ is set in hand_at() alone, after it found a
    // give modifier, and that is relied on here.
    if (hand_s_ > 0.0f && (hand_s_ -= step) <= 0.0f)
        actor_.animator->give()->lean({}, 0.0f);
    calm_down(step);
    pet(step);
    run_later();
}

void CrowTouch::calm_down(float dt) {
    for (Zone& zone : zones_) {
        // With the default tuning, four taps are remembered for 3 s and then go one per second, so
        // the zone has forgotten them after about 7 s.
        if (time_s_ - zone.last_tap_s > tuning_.count_hold_s)
            zone.taps = cooled(zone.taps, dt);
        zone.cooldown_s = cooled(zone.cooldown_s, dt);
    }
    ruffle_s_ = cooled(ruffle_s_, dt);
    sneeze_s_ = cooled(sneeze_s_, dt);
    irritation_ = cooled(irritation_, dt / FORGIVE_S);
    // Happens once, as the sulk runs out: the hold is lifted and the crow turns back to the
    // player, unless it moves or sleeps.
    if (sulk_left_s_ > 0.0f && (sulk_left_s_ -= dt) <= 0.0f) {
        actor_.touch_left = 0.0f;
        if (!actor_.is_moving() && !actor_.is_sleeping())
            actor_.present_to(actor_.viewer());
    }
}

void CrowTouch::run_later() {
    // Entries go in the order they were added. Each is removed before its clip is considered and
    // dropped if the crow does something else by then; it is not tried again.
    while (!later_.empty() && later_.front().at_s <= time_s_) {
        const std::string_view clip = later_.front().clip;
        later_.erase(later_.begin());
        const std::string& current = actor_.animator->current();
        if (clip == "stand_up" && (current == "sit_idle" || current == "plop_sit")) {
            actor_.animator->play(clip);
        } else if (clip == "preen" && current == actor_.animator->default_clip() &&
                   actor_.touch_left <= 0.3f) {
            actor_.animator->play(clip);
            actor_.touch_left = actor_.locomotion->seconds(clip);
        }
    }
}

// Words.

void CrowTouch::pop_word(std::string_view clip, float chance) {
    const auto* word = std::ranges::find(WORDS, clip, &Word::clip);
    // The draw is made only when there is a word.
    if (word != std::end(WORDS) && random_.chance(chance))
        float_text(word->text, 24.0f, 0.9f, 0.22f);
}

void CrowTouch::float_text(std::string_view text, float size, float seconds, float above) {
    const auto* figure = as<const SpaceNode>(actor_.animator->parent());
    const Camera* camera = SpaceWorld::of(*this).camera();
    if (!camera || !figure->visible_in_tree())
        return;
    const Vec3 head = CrowZone::named("head").place(actor_).value_or(actor_.position());
    // The up axis carries the crow's scale, so the word keeps its distance to a small crow as
    // well.
    const Vec3 at = head + figure->global_transform().basis.y * above;
    // A point behind the camera has no sensible place on the screen.
    if (camera->behind(at))
        return;
    auto& label = words_->make<Label>("Word", text);
    label.set_font_size(size);
    label.set_color(Tokens::INK);
    label.set_outline(3.0f, Tokens::PAPER);
    // Otherwise the word could catch the next tap meant for the crow.
    label.set_pointer_mode(PointerMode::IGNORE);
    label.set_pivot({0.5f, 0.5f});
    label.set_rotation(radians(random_.range(-6.0f, 6.0f)));
    const Vec2 room = label.natural_size();
    label.set_size(room);
    Vec2 place = words_->from_screen(camera->project(at)) + Vec2{26.0f, 0.0f} - room * 0.5f;
    // With the thought bubble open, the word moves above it. The upper bound is its old place, so
    // this lifts it and never pushes it down, unless it was above the top edge.
    if (const auto* cloud = actor_.animator->thought_bubble(); cloud && cloud->open())
        place.y = std::clamp(words_->from_screen(cloud->head_screen()).y - room.y -
                                 cloud->reach() * words_->room().y,
                             0.0f, std::max(place.y, 0.0f));
    // The player may look elsewhere just now.
    const float rise = reduced_motion() ? 0.0f : 26.0f;
    const Vec2 edge{Tokens::SPACE.md, Tokens::SPACE.md};
    // The top margin includes the rise, so the word is still inside when it has floated up. The
    // outer max comes last: if a word is too large for the room, its left and top edges win.
    place = max(edge + Vec2{0.0f, rise}, min(place, words_->room() - edge - room));
    label.set_position(place);
    label.set_opacity(0.0f);

    Label* word = &label;
    // The fade out waits for 0.55 of the time and takes 0.45: for 0.9 s that is 0.495 + 0.405, so
    // it ends together with the rise, and then the label goes.
    label.tween()
        ->run(seconds, Ease::cubic_out,
              [word, place, rise](float t) { word->set_position(place - Vec2{0.0f, rise * t}); })
        .with()
        .run(0.08f, Ease::linear, [word](float t) { word->set_opacity(t); })
        .with()
        .run(0.45f * seconds, Ease::linear, [word](float t) { word->set_opacity(1.0f - t); })
        .delay(0.55f * seconds)
        .call([word] { word->free_later(); });
}
