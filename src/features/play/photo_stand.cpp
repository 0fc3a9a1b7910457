/*
 * Moves the card of a photo stand: a new picture slides in, a quick swipe makes it shiver, and a
 * drag sets it askew and saves that. The motions only change rise_m_, shiver_ and skew_, and
 * pose() alone sets the card from them, so they can overlap. During a slide the new print wears
 * the old mesh until the card is up, so each way out of a slide must pass change_print().
 * process() lets the shiver run and finishes the play when stay_s_ is used up.
 */
#include "features/play/photo_stand.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "core/game_session.h"
#include "platform/base/numbers.h"
#include "platform/device/folders.h"
#include "platform/device/settings_file.h"
#include "platform/space/visual.h"

namespace {

constexpr const char* PRINT = "PersonalPhoto";  // hung on the card by whoever frames the photos
constexpr float LEAN = radians(-7.0f);          // backwards
constexpr float MAX_SKEW = radians(8.0f);       // to either side
// A tenth of the height gives 0.14 radians, which is already the full 8 degrees.
constexpr float SKEW_PER_HEIGHT = 1.4f;         // of a finger's way across the screen
constexpr float OUT_M = 0.3f;                   // from where a new picture comes
constexpr float OUT_S = 0.2f, EMPTY_S = 0.12f;
constexpr float STAY_S = 3.0f, FLICK_STAY_S = 1.2f;
constexpr float FAST_FLICK = 0.5f;
constexpr const char *SECTION = "photo_stand", *SKEW = "skew";

std::string settings_path() {
    return user_path("mossglade_play_toys.cfg");
}

}  // namespace

void PhotoStand::setup() {
    card_ = parent()->find_below<SpaceNode>("CardPivot");
    // Without a card nothing is set up, and the methods below ask for it before they move
    // anything.
    if (!card_)
        return;
    rest_ = card_->position();
    foot_ = parent()->find_below<SpaceNode>("FrameStand");
    if (foot_)
        foot_->shown_changed.connect(this, [this](bool) { pose(); });
    add_anchor("CrowApproach", {0.0f, 0.0f, 0.24f});
    add_anchor("CrowLookAt", {0.0f, 0.17f, 0.0f});
    // The file may hold nothing or too much: the first gives 0, the second is cut to the limit.
    skew_ = std::clamp(SettingsFile(settings_path()).get(SECTION, SKEW).to_float(0.0f), -MAX_SKEW,
                       MAX_SKEW);
    pose();
}

void PhotoStand::bind(GameSession& session) {
    // Holds the session by reference, and so does the connection below; the session must outlive
    // both.
    const auto photo = [&session] {
        return session.view("collection")["frame_bindings"][PhotoStand::CARRIER].to_text();
    };
    shown_ = photo();
    session.state_changed.connect(this, [this, photo](const auto&) {
        const std::string now = photo();
        // Other changes of the state come by here too; only a new picture goes on. An emptied
        // frame is noted but slides nothing.
        if (std::exchange(shown_, now) == now || now.empty())
            return;
        // While a slide still holds the new mesh back, the print wears an older one, which must
        // not be taken for the picture last shown.
        if (const MeshNode* old = print(); old && visible_in_tree() && !sliding_print_)
            old_print_ = old->mesh();  // the frame will take it away
        expect_slide();
    });
    // What stood there when the room was opened does not come in again.
    defer([this] {
        shown_changed.connect(this, [this](bool shown) {
            if (shown && !shown_.empty())
                expect_slide();
        });
    });
}

MeshNode* PhotoStand::print() const {
    return card_ ? card_->find<MeshNode>(PRINT) : nullptr;
}

void PhotoStand::pose() {
    // About 4.8 swings a second; after 0.6 s 5 % of them is left.
    const float shiver = shiver_ * std::sin(30.0f * shiver_s_) * std::exp(-5.0f * shiver_s_);
    const bool hangs = foot_ && !foot_->visible();  // flat on its wall
    card_->set_rotation({0.0f, hangs ? 0.0f : LEAN, skew_ + shiver});
    // Set after the rotation, whose basis it reads: the card rises along its own lean, not
    // straight up.
    card_->set_position(rest_ + card_->transform().basis * UP * rise_m_);
}

// Once the frame has the new print.
void PhotoStand::expect_slide() {
    // Several changes before the deferred call make one slide.
    if (!std::exchange(slide_expected_, true))
        defer([this] { slide(); });
}

void PhotoStand::slide() {
    // Cleared before the early return, or no later slide would ever be called for.
    slide_expected_ = false;
    const MeshRef old = std::exchange(old_print_, {});
    if (!card_ || !visible_in_tree())
        return;
    // Must come before print() is read: it gives a print of a broken-off slide its true mesh back.
    end_slide();
    const auto rise_to = [this](float height) {
        // The start height is read at the run's first step, since the runs are lined up here long
        // before the later ones begin.
        return [this, from = std::optional<float>(), height](float t) mutable {
            if (!from)
                from = rise_m_;
            rise_m_ = lerp(*from, height, t);
            pose();
        };
    };
    sliding_ = tween();
    MeshNode* const now = print();
    // Only with a different old picture does the card go up first. Otherwise it starts at the top
    // and just comes down.
    if (old && now && now->mesh() != old) {
        sliding_print_ = now;
        new_print_ = now->mesh();
        now->set_mesh(old);
        sliding_->run(OUT_S, Ease::quad_in, rise_to(OUT_M))
            .call([this] { change_print(); })
            .wait(EMPTY_S);
    } else {
        rise_m_ = OUT_M;
        pose();
    }
    sliding_->run(0.3f, Ease::quad_in, rise_to(0.0f)).call([this] {
        tell("slide_in");
        haptic(8, 0.4f);
        // The stay counts anew from the landing.
        stay_s_ = STAY_S;
    });
    // A little hop of 6 mm after the landing. Then sliding_ is emptied, which tells flick() and
    // process() that the slide is over.
    sliding_
        ->run(0.16f, Ease::linear,
              [this](float t) {
                  rise_m_ = 0.006f * std::sin(PI * t);
                  pose();
              })
        .call([this] { sliding_.reset(); });
    stay_s_ = STAY_S;
    if (!active())
        begin(0.8f);
    set_processing(true);
}

// Gives the print its new mesh. A second call changes nothing, so end_slide() may follow the
// slide's own call.
void PhotoStand::change_print() {
    if (sliding_print_)
        std::exchange(sliding_print_, {})->set_mesh(new_print_);
    new_print_.reset();
}

void PhotoStand::end_slide() {
    if (sliding_)
        std::exchange(sliding_, {})->stop();
    change_print();
}

void PhotoStand::flick(float strength) {
    if (!card_ || sliding_)
        return;
    shiver_ = radians(lerp(1.5f, 4.0f, strength));
    shiver_s_ = 0.0f;
    tell("flick", strength);
    haptic(6, 0.2f);
    // The longer stay after a slide is not cut short by a flick.
    stay_s_ = std::max(stay_s_, FLICK_STAY_S);
    if (!active())
        begin(strength);
    set_processing(true);
}

void PhotoStand::drag_begin(const ToyTouch&) {
    skew_before_ = skew_;
    dragging_ = true;
}

void PhotoStand::drag(const ToyTouch& touch) {
    if (!card_ || !dragging_)
        return;
    // Reckoned from the skew at the start and the whole way of the finger, so no error adds up and
    // a cancelled drag can go back.
    skew_ = std::clamp(skew_before_ - touch.total.x * SKEW_PER_HEIGHT, -MAX_SKEW, MAX_SKEW);
    pose();
}

void PhotoStand::drag_end(const ToyTouch& touch, bool cancelled) {
    if (!card_ || !std::exchange(dragging_, false))
        return;
    if (cancelled) {
        skew_ = skew_before_;
        pose();
        return;
    }
    // A speed of 0.6 gives the least strength, 0.3; from 2 on it is the full 1.
    if (touch.speed > FAST_FLICK)
        flick(std::clamp(touch.speed / 2.0f, 0.3f, 1.0f));
    SettingsFile file(settings_path());
    file.set(SECTION, SKEW, skew_);
    file.save();
}

void PhotoStand::process(double dt) {
    const auto step = static_cast<float>(dt);
    shiver_s_ += step;
    pose();
    // The stay does not run down under a finger or during a slide.
    if (!dragging_ && !sliding_)
        stay_s_ -= step;
    if (stay_s_ > 0.0f)
        return;
    // Takes away the last trace of the shiver, so the card stands exactly at its skew.
    shiver_ = 0.0f;
    pose();
    set_processing(false);
    finish();
}

void PhotoStand::cancel(Reason reason) {
    if (reason == Reason::MODAL || !card_)
        return;
    // First of all, so that the new picture is not left with the old mesh.
    end_slide();
    rise_m_ = shiver_ = stay_s_ = 0.0f;
    dragging_ = false;
    pose();
    set_processing(false);
    finish();
}
