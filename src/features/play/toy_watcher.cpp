/*
 * Lets the crow take an interest in toys. Signals from the toys set target_, queued_ and live_,
 * and process() moves one phase machine on by a step each frame: waiting, approaching, turning,
 * watching, lingering, or glancing from afar when there is no way to the toy. When all is quiet,
 * idle() may start play of its own, which goes through USING. lead() claims the crow and leads_
 * remembers it; release() gives it back. clock_ measures every gap and cooldown here.
 */
#include "features/play/toy_watcher.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <span>

#include "features/crow/crow_behavior.h"
#include "features/crow/crow_brain.h"
#include "features/crow/crow_station_resolver.h"
#include "features/crow/neighbours.h"
#include "features/crow_anim/crow_animator.h"
#include "features/household/household.h"
#include "features/play/play_toys.h"
#include "features/talk_scenes/room_director.h"
#include "platform/base/frame_step.h"
#include "platform/base/log.h"

namespace {

constexpr std::string_view NOT_MINE[]{"cushion"};  // what it never minds

constexpr float TRICK_CHANCE = 0.4f;  // once it has been shown

constexpr float THERE_M = 0.04f;
constexpr float LEVEL_M = 0.03f;
constexpr float HERE_M = 0.06f;        // from a place beside a toy: it need not move
constexpr float BEAK_M = 0.03f;        // so much farther off it still touches the toy
constexpr std::size_t MOST_SIDES = 5;  // of a toy that it tries: each costs a search for a way
constexpr std::size_t WELL_SEEN = 8;   // of the places beside a toy
constexpr float LOOK_EVERY_S = 0.4f, GLANCE_EVERY_S = 3.0f;
constexpr float LOOK_STEP_M = 0.03f;
constexpr float TRY_AGAIN_S = 20.0f;
constexpr float NOT_AT_ONCE_S = 60.0f;
constexpr float RETRY_S = 2.0f;

template <typename List, typename Value>
bool holds(const List& list, const Value& value) {
    return std::ranges::find(list, value) != std::end(list);
}

}  // namespace

ToyWatcher::ToyWatcher(Household& gameplay, PlayToys& toys)
    : Node("ToyWatcher"), gameplay_(gameplay), toys_(toys) {}

void ToyWatcher::ready() {
    crow_ = gameplay_.behavior;
    animator_ = gameplay_.animator;
    draw_quiet();
    for (const Ref<PlayToy>& toy : toys_.toys()) {
        if (toy)
            watch(*toy);
    }
    // Toys that come later arrive through the signal; watch() ignores one it knows, so nothing is
    // connected twice.
    toys_.toy_ready.connect(this, &ToyWatcher::watch);
}

void ToyWatcher::watch(PlayToy& toy) {
    if (holds(known_, &toy))
        return;
    known_.emplace_back(&toy);
    const PlayToy::CrowPlay play = toy.crow_play();
    // A toy that names no ways at all is warned of too, since none_of() is true for an empty list.
    if (crow_ && toy.crow_can_use() && std::ranges::none_of(play.ways, [this](const auto& way) {
            return crow_->has_clip(way.clip);
        }))
        log_warning("the crow comes to " + toy.toy_id +
                    " and only stands there: its crow_play() names no clip that the crow has");
    toy.started.connect(this, [this, &toy](float) { toy_started(toy); });
    toy.hit.connect(this, [this, &toy](const std::string& kind, float) { toy_hit(toy, kind); });
    toy.stopped.connect(this, [this, &toy] { toy_stopped(toy); });
}

// ---- what the toys tell

void ToyWatcher::toy_started(PlayToy& toy) {
    // A new start makes the toy interesting again. It must come before player_touched(), which
    // ignores sated toys.
    std::erase(sated_, &toy);
    if (!holds(live_, &toy))
        live_.push_back(&toy);
    if (!toy.by_crow)
        player_touched(toy);
}

void ToyWatcher::toy_hit(PlayToy& toy, const std::string& kind) {
    // This goes first because it can turn lingering back into watching, and react() answers only
    // while watching.
    if (!toy.by_crow)
        player_touched(toy);
    if (target_ == &toy) {
        last_event_ = clock_;
        react(kind);
    }
}

void ToyWatcher::toy_stopped(PlayToy& toy) {
    std::erase(live_, &toy);
    std::erase(sated_, &toy);
    if (target_ != &toy)
        return;
    // Far in the past, so that alive() does not keep the toy going for a recent hit.
    last_event_ = -1000.0f;
    // While waiting the crow has not been claimed yet, so the target is simply dropped. Own play
    // in USING is left to finish by itself.
    if (phase_ == Phase::WAITING) {
        target_ = nullptr;
        phase_ = Phase::IDLE;
        take_queued();
    } else if (phase_ != Phase::USING && phase_ != Phase::LINGERING && phase_ != Phase::IDLE) {
        linger();
    }
}

void ToyWatcher::player_touched(PlayToy& toy) {
    // Before the checks, so that any touch by the player puts off the crow's own play, even one of
    // a cushion or of a toy it has seen enough of.
    draw_quiet();
    if (suspended_ || holds(NOT_MINE, toy.toy_id) || sated(toy))
        return;
    if (target_ == &toy) {
        last_event_ = clock_;
        // leads_ tells how it was looking on: with the crow claimed it watches again, without it
        // just glances.
        if (phase_ == Phase::LINGERING)
            phase_ = leads_ ? Phase::WATCHING : Phase::GLANCING;
    } else if (!target_ || phase_ == Phase::IDLE || phase_ == Phase::WAITING) {
        // Nothing is under way yet, so the newer toy can take the place of the old one without
        // release().
        notice_toy(toy);
    } else if (clock_ - engaged_at_ >= tuning_.switch_gap_s) {
        release();
        notice_toy(toy);
    } else {
        // Too soon after the last engagement: the toy waits until process() finds the gap over. A
        // later touch of another toy takes its place.
        queued_ = &toy;
    }
}

void ToyWatcher::notice_toy(PlayToy& toy) {
    target_ = &toy;
    queued_ = nullptr;
    own_play_ = false;
    // The crow itself is not touched here. wait() claims it when left_s_ has run out.
    phase_ = Phase::WAITING;
    last_event_ = clock_;
    left_s_ = tuning_.interest_s.draw(random_);
}

void ToyWatcher::take_queued() {
    const Ref<PlayToy> next = std::exchange(queued_, {});
    // The queue is emptied even if the toy has gone quiet meanwhile, so a stale one is not tried
    // again.
    if (next && alive(*next) && !sated(*next))
        notice_toy(*next);
}

// ---- may it, can it

bool ToyWatcher::sated(const PlayToy& toy) const {
    return holds(sated_, &toy);
}

bool ToyWatcher::alive(const PlayToy& toy) const {
    // A toy lives while it is active, while it has started and not stopped, or, for the target
    // alone, shortly after a hit. Hidden ones do not count.
    return toy.visible_in_tree() &&
           (toy.active() || holds(live_, &toy) ||
            (target_ == &toy && clock_ - last_event_ < tuning_.hit_lasts_s));
}

bool ToyWatcher::safe() const {
    return !suspended_ && crow_->free_for(CrowWish::PLAY, OWNER);
}

bool ToyWatcher::likes(const PlayToy& toy) const {
    // The cooldown goes by toy_id, so two toys with the same id share it.
    const auto used = used_at_.find(toy.toy_id);
    return !holds(NOT_MINE, toy.toy_id) && toy.crow_can_use() && !alive(toy) &&
           (used == used_at_.end() || clock_ - used->second >= tuning_.toy_cooldown_s) &&
           toy.visible_in_tree();
}

bool ToyWatcher::can_use(const PlayToy& toy) const {
    // The cheap questions come first, since way_to() searches for paths.
    return likes(toy) && !way_to(toy, true).empty();
}

Vec3 ToyWatcher::look_point(const PlayToy& toy) const {
    const SpaceNode* look = toy.anchor("CrowLookAt");
    return (look ? *look : toy).global_position();
}

// Straight moves to the place beside it; none: there is no way. Some toys are played with from one
// side only. To watch, any side is good that the crow can reach on foot.
std::vector<Vec3> ToyWatcher::way_to(const PlayToy& toy, bool to_play) const {
    const SpaceNode* approach = toy.anchor("CrowApproach");
    if (!approach)
        return {};
    const Vec3 here = crow_->position();
    const auto on_my_level = [here](Vec3 there) {
        // Small steps are levelled out: from a height of 0.80 a place at 0.82 becomes 0.80, while
        // one at 0.85 keeps its height.
        return Vec3{there.x, std::abs(there.y - here.y) <= LEVEL_M ? here.y : there.y, there.z};
    };
    const auto can_go = [this, to_play](Vec3 from, Vec3 to) {
        using Kind = CrowLocomotion::Kind;
        const Kind way = crow_->locomotion->choose_kind(from, to, false);
        // Flying is good enough for playing, but a crow that would just watch stays on foot.
        return way == Kind::HOPS || way == Kind::WALK || way == Kind::HOP ||
               (to_play && way == Kind::FLY);
    };
    const StationResolver ways(crow_->world(), *crow_);
    const auto way = [&](Vec3 there) {
        // Being there already gives one leg to where it stands, because an empty list means that
        // there is no way.
        return distance(here, there) <= THERE_M ? std::vector{here}
                                                : ways.legs(here, there, can_go);
    };
    std::vector<Vec3> legs = way(on_my_level(approach->global_position()));
    // The toy's own approach is preferred. Other sides are tried if that fails, and for play just
    // when the toy allows any side.
    if (!legs.empty() || (to_play && !toy.crow_play().any_side))
        return legs;

    std::vector<Vec3> places = ways.beside(toy.toy_id, toy);
    // The anchor's distance from the toy is how far off the crow can play: with an anchor at 0.12
    // m, places up to 0.15 m are kept.
    const float reach = approach->position().length() + BEAK_M;
    std::erase_if(places, [&](Vec3 place) {
        return to_play && distance(place.flat(), toy.global_position().flat()) > reach;
    });
    std::ranges::transform(places, places.begin(), on_my_level);
    if (std::ranges::any_of(places, [here](Vec3 place) { return distance(place, here) < HERE_M; }))
        return {here};
    // At once where it is seen well, or to the near side and perhaps round the toy from there.
    const auto seen_from = [&](Vec3 from) {
        const auto few = std::span(places).first(std::min(places.size(), WELL_SEEN));
        const auto found = std::ranges::find_if(few, [&](Vec3 to) { return can_go(from, to); });
        return found != few.end() ? std::vector{*found} : std::vector<Vec3>();
    };
    legs = seen_from(here);
    if (!legs.empty())
        return legs;
    // Sorted in a copy, because seen_from() needs places in its first order and is called again in
    // the loop.
    std::vector<Vec3> near = places;
    std::ranges::sort(near, {}, [here](Vec3 place) { return distance(place, here); });
    // The nearest sides are tried until one has a way. A last leg to a well seen place is added if
    // it can be reached straight from there.
    for (std::size_t i = 0; i < std::min(near.size(), MOST_SIDES) && legs.empty(); ++i) {
        legs = way(near[i]);
        if (!legs.empty())
            std::ranges::copy(seen_from(near[i]), std::back_inserter(legs));
    }
    return legs;
}

bool ToyWatcher::go_on() {
    while (!legs_.empty()) {
        const Vec3 next = legs_.front();
        legs_.erase(legs_.begin());
        // Legs that end where the crow already stands are skipped. False means that none is left,
        // which approach() takes as having arrived.
        if (distance(crow_->position(), next) > THERE_M) {
            crow_->move_to(next,
                           own_play_ ? CrowLocomotion::Kind::NONE : CrowLocomotion::Kind::HOPS);
            return true;
        }
    }
    return false;
}

// ---- taking the crow, and giving it back

void ToyWatcher::lead() {
    crow_->claim(OWNER, CrowBehavior::PRIORITY_OBSERVE, CrowBehavior::Kind::OBSERVE, true);
    leads_ = true;
}

void ToyWatcher::release(bool retry) {
    forced_trick_.clear();
    playing_trick_.clear();
    // The flag is cleared first and guards the claim, so release() may also be called when the
    // crow was not taken.
    if (std::exchange(leads_, false)) {
        const std::string& clip = animator_->current();
        // It is sent to idle just when it still shows a clip of this class or stands still, so a
        // clip begun elsewhere is not cut off.
        if (clip == my_clip_ || clip == "idle_still")
            crow_->idle();
        crow_->release(OWNER);
        crow_->notice_user();
    } else if (looked_at_.finite() && !gameplay_.director->is_busy()) {
        animator_->clear_look();
    }
    my_clip_.clear();
    legs_.clear();
    own_play_ = false;
    looked_at_ = Vec3::none();
    // An interruption need not end the interest: the toy goes back to WAITING, with a fresh delay
    // and 2 s more.
    if (retry && target_ && alive(*target_) && !sated(*target_)) {
        phase_ = Phase::WAITING;
        left_s_ = tuning_.interest_s.draw(random_) + RETRY_S;
    } else {
        target_ = nullptr;
        phase_ = Phase::IDLE;
    }
}

void ToyWatcher::linger() {
    phase_ = Phase::LINGERING;
    left_s_ = tuning_.linger_s.draw(random_);
}

// ---- frame by frame

void ToyWatcher::process(double dt) {
    if (suspended_ || !crow_ || !animator_)
        return;
    const float step = frame_step(dt);
    // The clock stands still while suspended, so cooldowns and gaps do not run out during a pause.
    clock_ += step;
    // The target may have vanished since the last frame, and the phases below use it without
    // asking.
    if (phase_ != Phase::IDLE && !target_)
        release();
    // No release() here: that could send the crow to idle under its new owner. The state is just
    // dropped.
    if (leads_ && !crow_->holds(OWNER)) {  // the crow belongs to somebody else now
        leads_ = own_play_ = false;
        my_clip_.clear();
        target_ = queued_ = nullptr;
        phase_ = Phase::IDLE;
    }
    // TURNING and USING are left out, so a queued toy does not break into a turn or into the
    // crow's own play.
    const bool may_switch = phase_ == Phase::APPROACHING || phase_ == Phase::WATCHING ||
                            phase_ == Phase::GLANCING || phase_ == Phase::LINGERING;
    if (queued_ && may_switch && clock_ - engaged_at_ >= tuning_.switch_gap_s) {
        const Ref<PlayToy> next = std::exchange(queued_, {});
        if (alive(*next) && !sated(*next)) {
            release();
            notice_toy(*next);
        }
    }
    switch (phase_) {
        case Phase::IDLE:
            idle(step);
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
        case Phase::WATCHING:
            look_on(step);
            break;
        case Phase::USING:
            use(step);
            break;
        case Phase::GLANCING:
            glance(step);
            break;
        case Phase::LINGERING:
            stay(step);
            break;
    }
}

void ToyWatcher::idle(float dt) {
    if (queued_) {
        take_queued();
        return;
    }
    // Toys it has had enough of are forgotten once the crow is far enough away from them.
    std::erase_if(enough_, [this](const Ref<PlayToy>& toy) {
        return !toy || distance(toy->global_position(), crow_->position()) > tuning_.elsewhere_m;
    });
    // Its wish to roam grows meanwhile, but it does not leave as soon as an hour or a talk is over.
    roam_left_ = safe() ? roam_left_ - dt : std::max(roam_left_ - dt, NOT_AT_ONCE_S);
    if (!live_.empty() || reads_or_rests() || !safe() || !crow_->free_for(CrowWish::GO))
        return;
    quiet_left_ -= dt;
    if (roam_left_ <= 0.0f) {
        // Set before the attempt: a failed one is repeated in 20 s, while a successful one has
        // draw_quiet() draw both delays anew.
        roam_left_ = TRY_AGAIN_S;
        if (start_own_play())
            draw_quiet();
    } else if (quiet_left_ <= 0.0f) {
        // play_beside() is tried only if there was no new trick to show. If both fail, it asks
        // again after 20 s.
        quiet_left_ =
            show_new_trick() || play_beside() ? tuning_.quiet_s.draw(random_) : TRY_AGAIN_S;
    }
}

// It does not leave a book after a page, nor when a word has interrupted it.
bool ToyWatcher::reads_or_rests() const {
    const CrowBrain* life = crow_->brain;
    return life && (life->activity == "tend" || (life->tend() && life->tend()->resumable()));
}

void ToyWatcher::draw_quiet() {
    quiet_left_ = tuning_.quiet_s.draw(random_);
    roam_left_ = tuning_.roam_s.draw(random_);
}

void ToyWatcher::wait(float dt) {
    if (!alive(*target_) || sated(*target_)) {
        target_ = nullptr;
        phase_ = Phase::IDLE;
        return;
    }
    // The delay runs only while the crow is free, so a talk does not use it up.
    if (!safe())
        return;
    left_s_ -= dt;
    if (left_s_ > 0.0f || crow_->is_moving())
        return;
    legs_ = way_to(*target_, false);
    // With no way to the toy it looks from where it is, and the crow is not claimed. look_left_ at
    // zero makes the first glance due at once.
    if (legs_.empty()) {
        engaged_at_ = clock_;
        look_left_ = 0.0f;
        phase_ = Phase::GLANCING;
        return;
    }
    // A refusal leaves left_s_ at or below zero, so this is asked again in the next frame.
    if (!crow_->prepare_for_dialogue())
        return;
    lead();
    engaged_at_ = clock_;
    // If it is there already, no move begins and approach() goes straight on to the turn.
    go_on();
    phase_ = Phase::APPROACHING;
}

void ToyWatcher::approach() {
    if (!safe()) {
        release(true);
        return;
    }
    // The order matters: go_on() would drop the leg under way and start the next one if it were
    // asked while the crow still moves.
    if (crow_->is_moving() || go_on())
        return;
    crow_->turn_to(look_point(*target_));
    phase_ = Phase::TURNING;
}

void ToyWatcher::turn() {
    if (!safe()) {
        release(true);
        return;
    }
    if (crow_->is_moving())
        return;
    crow_->face_point(look_point(*target_));
    looked_at_ = look_point(*target_);
    if (own_play_) {
        // Noted before the play begins, so the cooldown in likes() holds even if nothing comes of
        // it.
        used_at_[target_->toy_id] = clock_;
        if (!holds(enough_, target_))
            enough_.push_back(target_);
        uses_ = 0;
        const std::string_view trick = target_->crow_play().trick;
        // The trick needs its clip, and either has been forced for this toy or was shown before
        // and wins a chance of 0.4.
        const bool shows = !trick.empty() && crow_->has_clip(trick) &&
                           (forced_trick_ == target_->toy_id ||
                            (trick_shown(target_->toy_id) && random_.chance(TRICK_CHANCE)));
        if (shows)
            playing_trick_ = target_->toy_id;
        // Without a clip to play the toy may still be used through crow_use(), and the crow then
        // looks on at its own play. If that fails too, it gives up.
        if (begin_use(shows ? trick : ""))
            return;
        if (!target_->crow_use()) {
            release();
            return;
        }
    }
    phase_ = Phase::WATCHING;
    clip_left_ = 0.0f;
    // A toy can go quiet while the crow is on its way. Own play is exempt, as likes() picks toys
    // that are not alive.
    if (!own_play_ && !alive(*target_))
        linger();
}

void ToyWatcher::look_on(float dt) {
    if (!safe()) {
        release(true);
    } else if (crow_->is_moving()) {
        // Nothing moves the crow in this phase, so a move comes from elsewhere and the toy is
        // given up without a retry.
        release();
    } else if (!alive(*target_)) {
        linger();
    } else if (clock_ - engaged_at_ > tuning_.longest_watch_s) {
        // The time counts from engaged_at_, so the way there is included. A sated toy is ignored
        // until it stops or starts anew.
        sated_.push_back(target_.get());
        linger();
    } else {
        follow_look(dt);
        clip_left_ -= dt;
        if (clip_left_ <= 0.0f)
            next_watch_clip();
    }
}

void ToyWatcher::glance(float dt) {
    if (!safe()) {
        release(true);
    } else if (!alive(*target_)) {
        linger();
    } else if (clock_ - engaged_at_ > tuning_.longest_watch_s) {
        sated_.push_back(target_.get());
        // The glance timer runs in the condition itself. If the crow is moving when it is due, the
        // glance waits for the first frame of rest.
        linger();
    } else if ((look_left_ -= dt) <= 0.0f && !crow_->is_moving()) {
        look_left_ = GLANCE_EVERY_S;
        looked_at_ = look_point(*target_);
        crow_->face_point(looked_at_);
    }
}

void ToyWatcher::stay(float dt) {
    if (!safe()) {
        release();
        return;
    }
    if (crow_->is_moving())
        return;
    if (leads_)  // it may have come too late to see more
        follow_look(dt);
    if ((left_s_ -= dt) > 0.0f)
        return;
    if (!own_play_) {
        // Having watched from close by counts as being shown the trick, so turn() may pick it
        // later. Glances from afar do not.
        if (leads_ && !target_->crow_play().trick.empty() && !trick_shown(target_->toy_id))
            count_play(target_->toy_id);  // it has seen how that is done
        // A new trick takes over target and phase, so release() must not follow.
        if (show_new_trick())
            return;
        if (random_.chance(tuning_.remark_chance))
            gameplay_.director->remark("toy");
    }
    // In this order, since release() clears the target that take_queued() may set.
    release();
    take_queued();
}

// ---- watching

void ToyWatcher::follow_look(float dt) {
    look_left_ -= dt;
    if (look_left_ > 0.0f)
        return;
    look_left_ = LOOK_EVERY_S;
    const Vec3 point = look_point(*target_);
    // A move of 3 cm or less does not start a new look. With nothing looked at yet, the first one
    // goes through.
    if (looked_at_.finite() && distance(looked_at_, point) <= LOOK_STEP_M)
        return;
    looked_at_ = point;
    animator_->look_at(point);
}

void ToyWatcher::next_watch_clip() {
    std::vector<std::string> clips = target_->watch_clips();
    std::erase_if(clips, [&](const std::string& clip) { return !crow_->has_clip(clip); });
    // The last clip is left out if there is another, so none is seen twice running when there is a
    // choice.
    if (clips.size() > 1)
        std::erase(clips, last_watch_clip_);
    // Set ahead of the ways out below, so that a failure is tried again after 3 s and not in every
    // frame.
    clip_left_ = 3.0f;
    if (clips.empty())
        return;
    const std::string clip = random_.pick(clips);
    if (!animator_->play(clip))
        return;
    my_clip_ = last_watch_clip_ = clip;
    const CrowClip* about = animator_->manifest.clip(clip);
    // A loop has no end of its own and is held for a drawn time; another clip gets its length plus
    // a pause, so 2 s and a pause of 1 s make 3 s.
    clip_left_ = about->loop ? tuning_.loop_hold_s.draw(random_)
                             : about->seconds + tuning_.between_clips_s.draw(random_);
}

void ToyWatcher::react(const std::string& kind) {
    if (phase_ != Phase::WATCHING || !leads_ || clock_ < react_until_)
        return;
    const std::string clip = target_->react_clip(kind);
    if (clip.empty() || !crow_->has_clip(clip))
        return;
    const auto since = [&](const auto& table, const std::string& key) {
        const auto found = table.find(key);
        // What has not happened yet counts as 1000 s ago.
        return found == table.end() ? 1000.0f : clock_ - found->second;
    };
    if (since(rolled_at_, kind) < tuning_.react_roll_s)
        return;
    // The roll is noted whether or not it succeeds, or a quick run of hits would get a new chance
    // with each one and a reaction would be nearly certain.
    rolled_at_[kind] = clock_;
    if (since(reacted_at_, clip) < tuning_.react_repeat_s || !random_.chance(tuning_.react_chance))
        return;
    if (!animator_->play(clip))
        return;
    my_clip_ = clip;
    reacted_at_[clip] = clock_;
    const CrowClip* about = animator_->manifest.clip(clip);
    const float lasts = about->loop ? 2.0f : about->seconds;
    react_until_ = clock_ + lasts;
    // The next watching clip waits for the end of the reaction and a little longer: a clip of 1.2
    // s holds it back for 1.5 to 2.0 s.
    clip_left_ = lasts + random_.range(0.3f, 0.8f);
}

void ToyWatcher::notice(Notice what) {
    if (what == Notice::paused && crow_) {
        // The toy is dropped without a retry, and the queue, which release() leaves alone, is
        // cleared by hand. Toy signals still keep live_ up to date during the pause.
        release();
        queued_ = nullptr;
        suspended_ = true;
    } else if (what == Notice::resumed) {
        suspended_ = false;
        // Fresh delays, so that the crow does not begin to play the moment the pause is over.
        draw_quiet();
    }
}
