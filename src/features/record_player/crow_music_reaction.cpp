/*
 * Lets the crow enjoy music that plays nearby. Each frame process() looks for a playing source and
 * runs one phase: it waits, comes nearer or just turns, goes through a row of moods, then lives on
 * for a while and waits again. wait() claims the crow and let_go() gives it back, with leads_
 * telling whether it is held. Waiting, moods and living on share the countdown left_s_, so each
 * sets it on entry. Nothing happens until bind() has supplied the crow and its animator.
 */
#include "features/record_player/crow_music_reaction.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "features/crow/crow_behavior.h"
#include "features/crow_anim/crow_animator.h"
#include "features/household/household.h"
#include "platform/base/frame_step.h"
#include "platform/base/numbers.h"
#include "platform/space/space_node.h"
#include "platform/tree/scene_tree.h"

namespace {

// Tried from the nearest outwards.
constexpr float NEAR_M[]{0.16f, 0.22f, 0.28f};
constexpr float AGAIN = 0.3f;       // how likely a mood follows itself
constexpr float AHEAD_DEG = 25.0f;  // no further off it need not turn to listen

struct Style {
    std::string_view id;
    float dances = 1.0f;  // how much more it likes to
    float speed = 1.0f;   // of the dance, where nobody tells the beat
};
constexpr Style STYLES[]{{"jazz_1920s", 1.0f, 1.0f},   {"lounge_jazz", 0.6f, 0.8f},
                         {"swing_jazz", 1.5f, 1.15f},  {"bossa_nova", 1.0f, 0.9f},
                         {"old_waltz", 0.7f, 0.75f},   {"classical_piano", 0.3f, 0.8f},
                         {"ragtime_piano", 1.4f, 1.1f}};

Style style_of(std::string_view id) {
    const auto* known = std::ranges::find(STYLES, id, &Style::id);
    // An unknown style gets 1.0 for both factors. Its id only views the caller's text, so the
    // result must not outlive that.
    return known != std::end(STYLES) ? *known : Style{id};
}

// Beats in one round of a clip.
int beats_of(std::string_view clip) {
    // Has to match how the clips are made: keep_time() divides by it to find the speed.
    return clip == "dance_old_waltz" || clip == "music_listen" ? 12 : 8;
}

}  // namespace

void CrowMusicReaction::bind(Household& gameplay) {
    crow_ = gameplay.behavior;
    animator_ = gameplay.animator;
}

MusicSource* CrowMusicReaction::find_source() const {
    for (Node* node : tree()->group(MusicSource::GROUP)) {
        auto* source = as<MusicSource>(node);
        if (source && source->playing())
            return source;
    }
    return nullptr;
}

void CrowMusicReaction::process(double dt) {
    if (!crow_ || !animator_)
        return;
    const float step = frame_step(dt);
    // Looked up anew each frame, so the phases below can use source_ without a test of their own.
    source_ = find_source();
    if (!source_) {
        if (phase_ != Phase::OFF)
            let_go(Phase::OFF);
        return;
    }
    if (phase_ == Phase::OFF) {
        phase_ = Phase::WAITING;
        left_s_ = tuning_.notice_s.draw(random_);
    }
    // If the crow isn't held, WAITING and LIVES_ON merely stand still: their countdown goes on
    // when it is free again.
    if (!crow_->free_for(CrowWish::MUSIC, OWNER)) {
        if (leads_)
            let_go(Phase::WAITING);
        return;
    }
    switch (phase_) {
        case Phase::OFF:
            break;
        case Phase::WAITING:
            wait(step);
            break;
        case Phase::APPROACHING:
            approach();
            break;
        case Phase::TURNING:
            turn();
            break;
        case Phase::ENJOYING:
            enjoy(step);
            break;
        case Phase::LIVES_ON:
            live_on(step);
            break;
    }
}

void CrowMusicReaction::let_go(Phase then) {
    // Only its own clip is stopped, so that one started by somebody else plays on.
    if (in_own_clip())
        crow_->idle();
    // The exchange makes sure that a claim is given back once, and none that was never made.
    if (std::exchange(leads_, false)) {
        crow_->release(OWNER);
        crow_->notice_user();
    }
    phase_ = then;
    left_s_ = tuning_.notice_s.draw(random_) + (then == Phase::WAITING ? tuning_.retry_s : 0.0f);
}

float CrowMusicReaction::yaw() const {
    return crow_->anchor->rotation().y;
}

bool CrowMusicReaction::in_own_clip() const {
    const std::string& clip = animator_->current();
    return clip == "music_listen" || clip.starts_with("dance");
}

// ---- on the way

void CrowMusicReaction::wait(float dt) {
    left_s_ -= dt;
    // Once run out, the countdown stays below zero, so this is tried again every frame until the
    // crow is ready.
    if (left_s_ > 0.0f || crow_->is_moving() || !crow_->prepare_for_dialogue())
        return;
    crow_->claim(OWNER, CrowBehavior::PRIORITY_OBSERVE, CrowBehavior::Kind::OBSERVE, true);
    leads_ = true;
    // No spot means that it is near enough already or can't get nearer; it then listens from where
    // it is.
    if (const auto spot = spot_near(*source_)) {
        crow_->move_to(*spot, CrowLocomotion::Kind::HOPS);
        phase_ = Phase::APPROACHING;
    } else {
        crow_->locomotion->hop_turn_to(bearing());
        phase_ = Phase::TURNING;
    }
}

void CrowMusicReaction::approach() {
    if (crow_->is_moving())
        return;
    crow_->locomotion->hop_turn_to(bearing());
    phase_ = Phase::TURNING;
}

void CrowMusicReaction::turn() {
    if (crow_->is_moving())
        return;
    phase_ = Phase::ENJOYING;
    // Drawn once for the whole visit; each mood has its own, shorter countdown in left_s_.
    enjoys_s_ = tuning_.enjoys_s.draw(random_);
    next_mood();
}

std::optional<Vec3> CrowMusicReaction::spot_near(const MusicSource& source) const {
    const Vec3 here = crow_->position();
    // Taken at the crow's height, so only the level distance counts.
    const Vec3 there{source.place().x, here.y, source.place().z};
    const Vec3 way = here - there;
    if (way.length() < tuning_.far_m)
        return {};
    const auto reachable = [&](Vec3 point) {
        const auto kind = crow_->locomotion->choose_kind(here, point, false);
        return kind != CrowLocomotion::Kind::NONE && crow_->locomotion->spot_clear(point);
    };
    for (const float metres : NEAR_M) {
        // A point on the line from the source to the crow: at 0.8 m, the first try lies 0.16 / 0.8
        // = 0.2 of the way out.
        const Vec3 point = there + way * (metres / way.length());
        if (reachable(point))
            return point;
    }
    // What stands high up has a place before it from which it is heard well.
    const auto place = source.listening_place();
    if (place && distance(*place, here) >= tuning_.far_m && reachable(*place))
        return place;
    return {};
}

float CrowMusicReaction::bearing() const {
    constexpr float ASIDE = radians(105.0f);  // so far its face is seen
    const auto to = [this](Vec3 point) {
        const Vec3 way = point - crow_->position();
        return std::atan2(way.x, way.z);
    };
    const float player = to(crow_->viewer());
    // Faces the source but turns at most 105 degrees from the player. With the player at 0, a
    // source at 150 gives 105, and one at 200 wraps to -160 and gives -105.
    return player + std::clamp(wrap_angle(to(source_->place()) - player), -ASIDE, ASIDE);
}

// ---- there

void CrowMusicReaction::enjoy(float dt) {
    if (crow_->is_moving())
        return;
    // The mood begins only after the turn that next_mood() may have started, or its clip would
    // play during the hops.
    if (!std::exchange(begun_, true))
        begin_mood();
    if (mood_ == Mood::DANCE) {
        // Tried each frame until a bar begins. After a change of style the old dance goes on until
        // then.
        if (dance_.empty() || last_style_ != source_->manner())
            begin_dance();
        else
            keep_time();
    }
    // Must come after the mood has begun, since before that the clip of the last one may still be
    // current.
    if ((mood_ == Mood::LISTEN || mood_ == Mood::DANCE) && !in_own_clip()) {
        let_go(Phase::WAITING);  // somebody else has found it something to do
        return;
    }
    left_s_ -= dt;
    enjoys_s_ -= dt;
    // A dance is left only at the start of a bar, even when its time is up.
    if (left_s_ > 0.0f || (mood_ == Mood::DANCE && !bar_begins()))
        return;
    if (enjoys_s_ > 0.0f)
        return next_mood();
    let_go(Phase::LIVES_ON);
    // Set after let_go(), which draws a countdown of its own.
    left_s_ = tuning_.lives_on_s.draw(random_);
}

void CrowMusicReaction::live_on(float dt) {
    if ((left_s_ -= dt) > 0.0f)
        return;
    phase_ = Phase::WAITING;
    left_s_ = tuning_.notice_s.draw(random_);
}

// True all the time where nobody tells the beat.
bool CrowMusicReaction::bar_begins() const {
    const auto beat = source_->beat();
    // A window of a quarter beat, because a frame seldom meets the beat exactly: in bars of four,
    // 8.1 is a beginning and 8.3 is not. Before the first beat it counts as 0, a beginning too.
    return !beat || std::fmod(std::max(0.0, beat->at), beat->in_bar) < 0.25;
}

std::array<float, 4> CrowMusicReaction::mood_weights(std::string_view style) const {
    // The order must be that of Mood, which serves as the index. A dance to swing_jazz weighs 1.1
    // * 1.5 = 1.65, and right after another dance 0.495. Listening may follow itself at full
    // weight.
    std::array<float, 4> weights{1.0f, 1.1f * style_of(style).dances, 0.55f,
                                 animator_ && animator_->has_clip("happy_hop") ? 0.25f : 0.0f};
    if (mood_ != Mood::LISTEN)
        weights[static_cast<std::size_t>(mood_)] *= AGAIN;
    return weights;
}

void CrowMusicReaction::next_mood() {
    const auto weights = mood_weights(source_->manner());
    // pick() gives back a reference into weights, so its distance from the start is the index; a
    // copy of the array would break this.
    mood_ = static_cast<Mood>(&random_.pick(weights, std::identity()) - weights.data());
    begun_ = false;
    // It listens to the music, and dances for whoever looks on.
    if (mood_ == Mood::LISTEN && std::abs(wrap_angle(bearing() - yaw())) > radians(AHEAD_DEG))
        crow_->locomotion->hop_turn_to(bearing());
    else if (mood_ == Mood::DANCE)
        crow_->present_to(crow_->viewer());
}

void CrowMusicReaction::begin_mood() {
    switch (mood_) {
        case Mood::LISTEN:
            left_s_ = tuning_.listen_s.draw(random_);
            animator_->play("music_listen", random_.range(0.9f, 1.1f));
            break;
        case Mood::DANCE:
            left_s_ = tuning_.dance_s.draw(random_);
            // An empty name makes enjoy() call begin_dance(). The time of the dance already runs
            // while it waits for the bar.
            dance_.clear();
            if (!in_own_clip())
                animator_->play("music_listen");  // until the bar begins
            break;
        case Mood::HOP_ROUND:
            // A short rest after the hops: enjoy() doesn't count while the crow moves.
            left_s_ = 0.3f;
            hop_round();
            break;
        case Mood::HAPPY:
            left_s_ = crow_->locomotion->seconds("happy_hop");
            animator_->play("happy_hop");
            break;
    }
}

void CrowMusicReaction::hop_round() {
    const float side = random_.chance(0.5f) ? 1.0f : -1.0f;
    const float ahead = bearing();
    const auto away =
        crow_->locomotion->hop_turn_to(ahead + side * radians(tuning_.round_deg.draw(random_)));
    if (!away)
        return;
    // It turns back to the bearing from before the hop. By then it may have been let go, so the
    // claim and the phase are tested again.
    away->finished.connect(this, [this, ahead] {
        if (phase_ == Phase::ENJOYING && leads_)
            crow_->locomotion->hop_turn_to(ahead);
    });
}

// ---- on the beat

// On the first beat of a bar.
void CrowMusicReaction::begin_dance() {
    const std::string style = source_->manner();
    if (!bar_begins())
        return;
    const std::string own = "dance_" + style;
    // Styles without a clip of their own share the plain dance, at the speed of the style.
    dance_ = animator_->has_clip(own) ? own : "dance";
    // keep_time() reads the style from here, so it is set first. Without a beat that call changes
    // nothing, and the speed given to play() remains.
    last_style_ = style;
    animator_->play(dance_, style_of(style).speed, true);
    keep_time();
}

// Half as fast or twice as fast when that is nearer to how the style is danced; and a little faster
// or slower for a moment, as dancers do who have lost the beat.
void CrowMusicReaction::keep_time() {
    const auto beat = source_->beat();
    const float round_s = crow_->locomotion->seconds(dance_);
    if (!beat || round_s <= 0.0f)
        return;
    const auto beats = static_cast<float>(beats_of(dance_));
    const float usual = style_of(last_style_).speed;
    // A round of 4 s with 8 beats, at 3 beats a second, needs speed 1.5. For classical_piano,
    // usually 0.8, that is above 1.2, so it steps on every other beat at 0.75.
    float speed = beat->per_second * round_s / beats;
    float steps = 1.0f;  // of the dance on one beat of the music
    if (speed > 1.5f * usual)
        steps = 0.5f;
    else if (speed < usual / 1.5f)
        steps = 2.0f;
    speed *= steps;

    const float danced = animator_->clip_position() / round_s * beats;
    const auto heard = static_cast<float>(std::fmod(beat->at * steps, beats));
    // Only the place within a beat matters, not which beat it is: heard 0.1 and danced 7.9 differ
    // by 0.2, so it dances 20% faster until it has caught up. The result lies within half a beat,
    // and the correction stops at 30%.
    const float behind = std::remainder(heard - danced, 1.0f);
    animator_->play(dance_, speed * (1.0f + std::clamp(behind, -0.3f, 0.3f)));
}
