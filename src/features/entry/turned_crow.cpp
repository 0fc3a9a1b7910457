/*
 * Turns the crow's back to the camera with a book before it, and delays one line of the talk until
 * it has turned round. turn_away sets back_turned_; discovered clears it and sends the book away a
 * little later, called by the animator's signal or by the fallback in find_in_the_end. Meanwhile
 * the gate set in entered can hold the cry, and process takes it through WAITING and FINDING back
 * to FREE. If turn_away gives up early, be_found starts nothing and the gate holds back nothing of
 * its own.
 */
#include "features/entry/turned_crow.h"

#include "features/crow_anim/crow_animator.h"
#include "features/dialogue/dialogue_director.h"
#include "features/room_set/open_book.h"
#include "platform/base/numbers.h"
#include "platform/space/space_node.h"
#include "platform/tree/input_event.h"
#include "room/camera_rig.h"

namespace {

constexpr float ASIDE_DEG = 15.0f;  // its back is so far off the player's line of sight
constexpr float BOOK_AHEAD_M = 0.3f;
constexpr double BOOK_AWAY_S = 1.8;   // after it has seen the player
constexpr double LOOK_AGAIN_S = 6.0;  // it asks itself whether somebody is there
constexpr double TALK_LIMIT_S = 30.0;
constexpr const char* READS = "book_read_stand";

}  // namespace

TurnedCrow::TurnedCrow(Node& world, CrowAnimator& body, DialogueDirector& director)
    : world_(world), body_(body), director_(director) {}

void TurnedCrow::entered() {
    hear_input();
    body_.discovered.connect(this, &TurnedCrow::discovered);
    // The director has one slot for a gate, so the earlier gate is wrapped and asked first.
    director_.line_gate = [crow = Ref(this),
                           before = director_.line_gate](const dialogue::Step& line) {
        if (before && before(line))
            return true;
        return crow && crow->holds_back(line);
    };
}

void TurnedCrow::turn_away() {
    auto* anchor = world_.find<SpaceNode>("CrowAnchor");
    const auto* rig = world_.find<CameraRig>("CameraRig");
    if (!anchor || !rig || !rig->camera)
        return;
    const Vec3 way = (anchor->global_position() - rig->camera->global_position()).flat();
    if (way.length() < 0.01f)
        return;
    const Vec3 away = Quat::axis_angle(UP, radians(ASIDE_DEG)) * way.normalized();
    // Yaw counts from +z: a crow straight down -z from the camera would get atan2(0, -1), which is
    // 180 degrees, before the 15 degrees aside.
    anchor->set_yaw(std::atan2(away.x, away.z));
    back_turned_ = true;
    if (!read(anchor->global_position(), away))
        body_.play("idle_still");
}

bool TurnedCrow::read(Vec3 at, Vec3 facing) {
    if (!body_.has_clip(READS))
        return false;
    auto& book = world_.make<OpenBook>("OpeningBook");
    book.stand_on(at + facing * BOOK_AHEAD_M, -facing);
    book.vanished.connect(&book, [&book] { book.free_later(); });
    book_ = &book;
    return body_.play(READS, 1.0f, true);
}

void TurnedCrow::discovered() {
    // The signal and the fallback can both arrive here; the exchange lets the first one through
    // and makes the second do nothing.
    if (!std::exchange(back_turned_, false))
        return;
    after(BOOK_AWAY_S, [this] {
        if (OpenBook* book = std::exchange(book_, {}).get())
            book->vanish();
    });
}

void TurnedCrow::be_found() {
    if (back_turned_)
        start(find_in_the_end());
}

Sequence TurnedCrow::find_in_the_end() {
    for (double waited = LOOK_AGAIN_S;; waited += LOOK_AGAIN_S) {
        co_await seconds(LOOK_AGAIN_S);
        if (!back_turned_ || body_.current().starts_with("discover"))
            co_return;
        // Looks come at 6, 12, 18, 24 and 30 s. A running talk puts the turn off until the last of
        // them.
        if (!director_.runner->active || waited >= TALK_LIMIT_S)
            break;
    }
    // When the gesture cannot play, the turned state and the book still have to be cleared.
    if (!body_.play_action("discover"))
        discovered();
}

// --- The cry ---

bool TurnedCrow::holds_back(const dialogue::Step& line) {
    if (!back_turned_ || line.topic != "onb_meet" || line.text != CRY)
        return false;
    cry_ = Cry::WAITING;
    cry_s_ = 0.0f;
    touched_ = false;
    return true;
}

void TurnedCrow::input(InputEvent& event) {
    touched_ |=
        (event.kind == InputEvent::Kind::touch || event.kind == InputEvent::Kind::mouse_button) &&
        event.pressed;
}

void TurnedCrow::process(double dt) {
    if (cry_ == Cry::FREE)
        return;
    if (!director_.runner->active) {
        cry_ = Cry::FREE;
        return;
    }
    cry_s_ += static_cast<float>(dt);
    if (cry_ == Cry::WAITING) {
        const float patience = director_.content->config["discover_wait_s"].to_real(3.0);
        if (!touched_ && cry_s_ < patience)
            return;
        // The clock starts again because the call time is measured from the start of the gesture.
        cry_s_ = 0.0f;
        cry_ = Cry::FINDING;
        if (!back_turned_ || !body_.play_action("discover"))
            release_cry();
    } else if (cry_s_ >= body_.discover_times().call) {
        release_cry();
    }
}

// Turning round is the gesture that goes with it.
void TurnedCrow::release_cry() {
    cry_ = Cry::FREE;
    director_.release_gated([](dialogue::Step& line) {
        line.action.clear();
        line.look.clear();
        line.also.clear();
    });
}
