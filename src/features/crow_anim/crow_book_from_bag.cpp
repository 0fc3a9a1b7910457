/*
 * Runs a book through a small state machine, from hidden in the bag to standing open on the floor.
 * Events of the pulling clip drive the first half: they show the book, make it swell with each tug
 * and finally let it go. From then on process() runs flight and landing on its own clock, without
 * the clip. Each run closes with either done or cancelled, and both paths set the phase to IDLE
 * before they emit, so a listener already finds this object free.
 */
#include "features/crow_anim/crow_book_from_bag.h"

#include <algorithm>
#include <cmath>

#include "features/crow_anim/crow_animator.h"
#include "features/room_set/open_book.h"
#include "platform/base/numbers.h"
#include "platform/figure/skeleton.h"

namespace {

constexpr const char* CLIP = "book_bag_pull";
constexpr float PAGES_HEIGHT_M = 0.31f;
constexpr float SHUT_DEG = 30.0f;
constexpr float FLIGHT_S = 0.5f, LANDING_S = 0.45f;

float clamp01(float x) {
    return std::clamp(x, 0.0f, 1.0f);
}

}  // namespace

void CrowBookFromBag::setup(CrowAnimator& animator) {
    animator_ = &animator;
    animator.clip_event.connect(this, [this](const std::string& clip, const std::string& event) {
        if (clip == CLIP && book_ && busy())
            hear(event);
    });
}

void CrowBookFromBag::pull_out(OpenBook& book, Vec3 foot, Vec3 toward_reader) {
    // Settles a run still under way, with its signal, before its book and final place are
    // overwritten.
    cancel();
    book_ = &book;
    // The book is stood at its destination once just to record that transform, then shut and
    // hidden until the grab.
    book.stand_on(foot, toward_reader);
    final_ = book.global_transform();
    book.set_spread(SHUT_DEG);
    book.set_visible(false);
    grow_ = 0.06f;
    stretch_ = 1.0f;
    phase_ = Phase::WAIT;
    // The cut restarts a clip that already plays, so its events come again from the beginning.
    animator_->play(CLIP, 1.0f, true);
}

void CrowBookFromBag::cancel() {
    if (phase_ == Phase::WAIT || phase_ == Phase::HELD)
        give_back();
    else if (busy())
        finish();
}

void CrowBookFromBag::give_back() {
    phase_ = Phase::IDLE;
    if (book_)
        book_->set_visible(false);
    cancelled.emit();
}

void CrowBookFromBag::finish() {
    phase_ = Phase::IDLE;
    if (book_) {
        book_->set_global_transform(final_);
        book_->set_spread(OpenBook::STANDING_SPREAD_DEG);
    }
    done.emit();
}

void CrowBookFromBag::hear(const std::string& event) {
    // Each event counts only in its own phase, so a tug before the grab or a second "out" does
    // nothing.
    if (event == "grab" && phase_ == Phase::WAIT) {
        phase_ = Phase::HELD;
        book_->set_visible(true);
        swell(0.08f, 1.0f, 0.1f);
    } else if (event == "tug" && phase_ == Phase::HELD) {
        swell(0.13f, 1.6f, 0.12f);
        after(0.18, [this] { swell(0.1f, 1.0f, 0.15f); });
    } else if (event == "tug2" && phase_ == Phase::HELD) {
        swell(0.22f, 1.9f, 0.12f);
        after(0.2, [this] { swell(0.18f, 1.1f, 0.15f); });
    } else if (event == "out" && phase_ == Phase::HELD) {
        phase_ = Phase::FLY;
        phase_s_ = 0.0f;
        left_bag_at_ = book_->global_position();
    }
}

void CrowBookFromBag::swell(float grow, float stretch, float seconds) {
    // Two running tweens would both write grow_ and stretch_.
    if (swelling_)
        swelling_->stop();
    swelling_ = tween();
    swelling_->to(seconds, Ease::back_out, &grow_, grow)
        .with()
        .to(seconds, Ease::back_out, &stretch_, stretch);
}

Vec3 CrowBookFromBag::bag_mouth() const {
    const Skeleton* skeleton = animator_->skeleton_node();
    const int bag = skeleton ? skeleton->rig().find("bag") : -1;
    return bag < 0 ? animator_->beak_tip().origin
                   : skeleton->bone_in_world(bag).origin + UP * 0.012f;
}

void CrowBookFromBag::process(double dt) {
    if (!busy())
        return;
    const bool in_bag = phase_ == Phase::WAIT || phase_ == Phase::HELD;
    // Another clip would never send the remaining events, so a book still in the bag goes back; in
    // the air the clip no longer matters.
    if (!book_ || (in_bag && animator_->current() != CLIP)) {
        give_back();
        return;
    }
    phase_s_ += static_cast<float>(dt);
    if (phase_ == Phase::HELD) {
        const Vec3 mouth = bag_mouth(), pull = animator_->beak_tip().origin - mouth;
        // The centre sits half the book's present length from the mouth, so its near end stays
        // there: at grow 0.1 and stretch 1 that is 0.0155 m.
        shape(grow_, stretch_, pull,
              mouth + pull.normalized() * (PAGES_HEIGHT_M * grow_ * stretch_ / 2.0f));
    } else if (phase_ == Phase::FLY) {
        fly();
    } else if (phase_ == Phase::LAND) {
        land();
    }
}

void CrowBookFromBag::fly() {
    const float k = clamp01(phase_s_ / FLIGHT_S);
    // Fast at first, then slowing: halfway through the time, about 79% of the way is done.
    const float gone = 1.0f - std::pow(1.0f - k, 1.0f / 0.45f);
    // Grows past full size to 1.1 at 70% of the flight, then settles to 1.
    const float size = k < 0.7f ? lerp(0.2f, 1.1f, 1.0f - std::pow(1.0f - k / 0.7f, 1.0f / 0.35f))
                                : lerp(1.1f, 1.0f, (k - 0.7f) / 0.3f);
    shape(size, lerp(1.4f, 1.0f, gone), final_.origin - left_bag_at_,
          lerp(left_bag_at_, final_.origin, gone) + UP * (0.2f * std::sin(PI * k)));
    if (k >= 1.0f) {
        phase_ = Phase::LAND;
        phase_s_ = 0.0f;
    }
}

void CrowBookFromBag::land() {
    const float k = clamp01(phase_s_ / LANDING_S);
    if (k >= 1.0f) {
        finish();
        return;
    }
    // Squashes on impact, down to 0.86 of its height at k = 0.175, and is back to full height at
    // 0.35.
    const float height = k < 0.35f ? 1.0f - 0.14f * std::sin(PI * k / 0.35f) : 1.0f;
    // Its foot stays on the floor.
    shape(1.0f, height, UP, final_.origin - UP * (PAGES_HEIGHT_M / 2.0f * (1.0f - height)));
    const float open = 1.0f - std::pow(1.0f - clamp01((k - 0.25f) / 0.75f), 2.5f);
    book_->set_spread(lerp(SHUT_DEG, OpenBook::STANDING_SPREAD_DEG, open));
}

void CrowBookFromBag::shape(float size, float stretch, Vec3 along, Vec3 at) {
    const Vec3 axis = along.length() < 0.001f ? UP : along.normalized();
    // Thinning both other directions by the root keeps the volume: stretch 1.6 gives about 0.79
    // across.
    const float across = 1.0f / std::sqrt(std::max(stretch, 0.01f));
    const auto shaped = [&](Vec3 column) {
        return (column * across + axis * (dot(column, axis) * (stretch - across))) * size;
    };
    // Starts from the final orientation each time, so the distortion of earlier frames does not
    // build up.
    const Basis upright = final_.basis.orthonormalized();
    book_->set_global_transform({{shaped(upright.x), shaped(upright.y), shaped(upright.z)}, at});
}
