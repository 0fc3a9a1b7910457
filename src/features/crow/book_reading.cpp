/*
 * Lets the crow call up a book, read it and send it away again, one step at a time. begin turns
 * the crow and has it call; tick then makes the book appear, walks the crow to its place and emits
 * on_pages, while leave runs the way back and ends with left. Clip events arrive through hear:
 * they end a wait early and move the page. READ is also the state of rest when there is no book.
 * stop_now breaks off at any step and emits neither signal.
 */
#include "features/crow/book_reading.h"

#include <algorithm>
#include <cmath>

#include "features/crow/crow_behavior.h"
#include "features/crow_anim/crow_animator.h"
#include "features/dialogue/dialogue_director.h"
#include "features/room_set/open_book.h"
#include "platform/base/frame_step.h"
#include "platform/base/numbers.h"

namespace {

constexpr float TURN_S = 3.0f;  // it has turned by then, or never will
constexpr float AWAY_M = 0.03f;
constexpr float AHEAD_M = 0.3f;
// The first two give the vanishing time to be seen before the book is freed, after a break and
// after a proper farewell. The third is the longest wait for the book to report that it has
// appeared.
constexpr float VANISH_S = 0.8f, GONE_S = 0.7f, APPEAR_S = 1.2f;
constexpr float EDGE_GAP_M = 0.09f, PAGE_SIDE_M = 0.1f;
constexpr float GRABBED = 0.12f, HALF_OVER = 0.5f;  // of a page

}  // namespace

void BookReading::bind(CrowBehavior& actor) {
    actor_ = &actor;
    actor.animator->clip_event.connect(this, &BookReading::hear);
}

// A book that is vanishing no longer counts, though book_ holds it until it is freed.
OpenBook* BookReading::book() const {
    return vanishing_ ? nullptr : book_.get();
}

// called_ is cleared so that an event from an earlier step cannot end the new one.
void BookReading::enter(Step step) {
    step_ = step;
    step_s_ = 0.0f;
    called_ = false;
}

bool BookReading::still() const {
    return !actor_->is_moving();
}

std::string BookReading::clip_or(const char* wanted, const char* otherwise) const {
    return actor_->has_clip(wanted) ? wanted : otherwise;
}

// Measured from the crow, not from the book: it stands beside the middle and looks parallel to the
// book's direction, not across the pages.
Vec3 BookReading::read_target() const {
    return actor_->position() + (book_ ? book_->seat_facing() : place_.facing);
}

void BookReading::begin(const BookPlace& place, Play play) {
    stop_now();
    place_ = place;
    play_ = std::move(play);
    enter(Step::TURN);
    actor_->face_body(actor_->position() + place.facing);
}

void BookReading::leave(Play play) {
    // Ignored before the book exists and once the farewell has begun, so a repeated call cannot
    // start it over.
    if (!book() || step_ == Step::OFF || step_ == Step::DISMISS || step_ == Step::GONE)
        return;
    play_ = std::move(play);
    end_travel();
    enter(Step::OFF);
    actor_->face_body(book_->global_position());
}

// The book is let go at once but frees itself after it has faded, so begin can call up another one
// straight away.
void BookReading::stop_now() {
    end_travel();
    curl_s_ = -1.0f;
    step_ = Step::READ;
    if (book_ && !vanishing_) {
        book_->vanish();
        book_->after(VANISH_S, [book = book_.get()] { book->free_later(); });
    }
    book_ = nullptr;
    vanishing_ = false;
}

void BookReading::spawn() {
    OpenBook& made = actor_->world().make<OpenBook>("SummonedBook");
    book_ = &made;
    // Reset before appear is called, so that a signal given at once is not lost.
    vanishing_ = appeared_ = false;
    made.appeared.connect(this, [this] { appeared_ = true; });
    made.appear(place_.point, place_.facing);
}

// Beside the page that turns, behind the book as the player sees it.
Vec3 BookReading::reading_spot() const {
    // The turning leaf may lie on either side: a corner at a local x of -0.05 puts the crow 0.1 m
    // to that same side. The height comes from the approach, as the crow does not stand at the
    // book's own height.
    const float side = book_->to_local(book_->leaf_corner(true)).x >= 0.0f ? 1.0f : -1.0f;
    Vec3 spot = book_->to_global({side * PAGE_SIDE_M, 0.0f, OpenBook::SIZE.y / 2 + EDGE_GAP_M});
    spot.y = place_.approach.y;
    return spot;
}

void BookReading::tick(double frame_s, Vec3 stands) {
    const float dt = frame_step(frame_s);
    step_s_ += dt;
    if (step_ != Step::READ) {
        advance_step();
    } else if (book()) {
        follow_page(dt);
        travel(dt, stands);
        if (face_again_ && still()) {
            face_again_ = false;
            actor_->face_body(read_target());
        }
    }
}

void BookReading::advance_step() {
    // The time limit keeps a turn that never comes to rest from holding up the whole sequence.
    const bool turned = still() || step_s_ >= TURN_S;
    switch (step_) {
        case Step::READ:
            return;
        case Step::TURN:
            if (!turned)
                return;
            enter(Step::CALL);
            actor_->face_point(read_target() - UP * 0.1f);
            play_(clip_or("book_summon", "look_around"), 1.0f);
            return;
        case Step::CALL:
            // The clip's event decides the moment; the time is for clips that do not send it. The
            // substitute clip gets a shorter wait.
            if (called_ || step_s_ >= (actor_->has_clip("book_summon") ? 2.0f : 0.6f)) {
                spawn();
                enter(Step::APPEAR);
            }
            return;
        case Step::APPEAR:
            if (!appeared_ && step_s_ < APPEAR_S)
                return;
            enter(Step::PLACE);
            stand = reading_spot();
            // Too near for a walk, it stays, and PLACE finds it still on the next tick.
            if (distance(stand, actor_->position()) > AWAY_M)
                actor_->move_to(stand);
            return;
        case Step::PLACE:
            if (still()) {
                enter(Step::FACE);
                actor_->face_body(read_target());
            }
            return;
        case Step::FACE:
            if (turned) {
                enter(Step::READ);
                actor_->face_point(stand + book_->seat_facing() * AHEAD_M);
                // Emitted after READ is entered, so the listener finds the book ready and nothing
                // here overwrites what it starts.
                on_pages.emit(*book_);
            }
            return;
        case Step::OFF:
            if (turned) {
                enter(Step::DISMISS);
                actor_->face_point(book_->global_position());
                play_(clip_or("book_dismiss", "shake"), 1.0f);
            }
            return;
        case Step::DISMISS:
            if (called_ || step_s_ >= (actor_->has_clip("book_dismiss") ? 2.0f : 0.5f)) {
                book_->vanish();
                vanishing_ = true;
                enter(Step::GONE);
            }
            return;
        case Step::GONE:
            if (step_s_ >= GONE_S) {
                // The book is dropped and the step reset before left goes out, because the
                // listener asks book() and may begin another one.
                book_->free_later();
                book_ = nullptr;
                vanishing_ = false;
                enter(Step::READ);
                left.emit();
            }
            return;
    }
}

// Events count only in the step they belong to. called_ is set before the check for a book, since
// during CALL there is none yet.
void BookReading::hear(const std::string& clip, const std::string& event) {
    if ((step_ == Step::CALL && event == "book_appear") ||
        (step_ == Step::DISMISS && event == "book_vanish"))
        called_ = true;
    if (!book())
        return;
    if (step_ == Step::DISMISS && event == "book_close")
        book_->set_open(0.0f);
    if (step_ != Step::READ || !clip.starts_with("book_page"))
        return;
    if (event == "page_grab") {
        const CrowClip* row = actor_->animator->manifest.clip(clip);
        const auto frame = [&](const char* name, int otherwise) {
            const CrowClip::Event* found = row ? row->event(name) : nullptr;
            return found && !found->frames.empty() ? found->frames.front() : otherwise;
        };
        book_->page_grab();
        // The span from grabbing to dropping the page, taken from the clip's frames or else from
        // 36 and 92. The floor of 0.3 s keeps follow_page from dividing by zero.
        curl_span_s_ = std::max(0.3f, actor_->animator->manifest.event_seconds(
                                          frame("page_drop", 92) - frame("page_grab", 36)));
        curl_s_ = 0.0f;
    } else if (event == "page_drop") {
        curl_s_ = -1.0f;
        book_->page_drop();
    }
}

// A negative curl_s_ means that no page is held. Otherwise the page is lifted evenly from 0.12 to
// 0.5, so halfway through the span it stands at 0.31, and page_drop does the rest.
void BookReading::follow_page(float dt) {
    if (curl_s_ < 0.0f)
        return;
    if (!actor_->animator->current().starts_with("book_page")) {  // called away, it lets go
        curl_s_ = -1.0f;
        book_->page_drop();
        return;
    }
    curl_s_ += dt;
    book_->page_curl(lerp(GRABBED, HALF_OVER, std::min(curl_s_ / curl_span_s_, 1.0f)));
}

// Some clips step about while they turn the page.

void BookReading::clip_started(const std::string& clip, float speed) {
    end_travel();
    const CrowClip* row = actor_->animator->manifest.clip(clip);
    if (!row || row->step_travel.empty() || actor_->is_moving())
        return;
    const Vec3 forward = actor_->anchor->global_transform().basis.z.flat().normalized();
    travel_ = {clip, 0.0f, std::max(speed, 0.1f), actor_->position(), forward, cross(forward, UP)};
}

void BookReading::travel(float dt, Vec3 stands) {
    if (!travel_)
        return;
    const auto* words = actor_->world().find<DialogueDirector>("DialogueDirector");
    const CrowClip* row = actor_->animator->manifest.clip(travel_->clip);
    // Hands on the crow, a conversation or another clip end the stepping, so two things never move
    // it at once.
    if (actor_->petting || actor_->manipulating || (words && words->is_busy()) ||
        actor_->animator->current() != travel_->clip) {
        end_travel();
        return;
    }
    travel_->at_s += dt * travel_->speed;
    const float at_s =
        row->loop ? std::fmod(travel_->at_s, row->seconds) : std::min(travel_->at_s, row->seconds);
    const float scale = actor_->anchor->scale().x;
    Vec3 offset;
    bool stepping = false;
    for (const CrowClip::Step& step : row->step_travel) {
        // The offset is summed anew from the start on each frame, so it does not depend on the
        // frame rate. At scale 1, a step of 0.04 m between seconds 1 and 2 has covered 0.02 m at
        // 1.5.
        offset += (travel_->forward * step.forward_m + travel_->right * step.right_m) *
                  (scale * smoothstep(step.from_s, step.to_s, at_s));
        stepping = stepping || (at_s >= step.from_s && at_s <= step.to_s);
    }
    const Vec3 at = travel_->from + offset;
    CrowLocomotion& legs = *actor_->locomotion;
    // The crow's position is held only while a foot moves. Between steps the hold is given back at
    // the place reached.
    if (stepping && !travel_->holding)
        travel_->holding = legs.begin_hold();
    if (travel_->holding && stepping)
        legs.hold_at(at);
    if (travel_->holding && !stepping) {
        legs.end_hold(at);
        travel_->holding = false;
    }
    if (row->loop || travel_->at_s < row->seconds)
        return;
    end_travel();
    // The steps may have carried it off its place. More than 3 cm away it walks back, and tick
    // turns it to the book once it has stopped.
    if (stands.finite() && distance(stands, actor_->position()) > AWAY_M) {
        actor_->move_to(stands);
        face_again_ = true;
    }
}

// A hold must not outlive the clip, so it ends where the crow is now.
void BookReading::end_travel() {
    if (travel_ && travel_->holding)
        actor_->locomotion->end_hold(actor_->position());
    travel_.reset();
}
