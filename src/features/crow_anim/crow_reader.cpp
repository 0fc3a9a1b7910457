/*
 * Makes the crow read an open book by moving its gaze along the lines of two pages. process() runs
 * a small state machine: LINE follows a line, EXTRA pauses or plays a small act, BACK returns to
 * the start of the next line, and TURN waits for the page to be turned after the second page.
 * start() sets it going at a given place, and stop(), or a book that is gone or hidden, ends it.
 * The gaze points are worked out from the book's present position, so they hold if it moves.
 */
#include "features/crow_anim/crow_reader.h"

#include <algorithm>
#include <cmath>

#include "features/crow_anim/crow_animator.h"
#include "features/crow_anim/crow_look_modifier.h"
#include "features/crow_anim/crow_thought_bubble.h"
#include "features/room_set/open_book.h"
#include "platform/base/numbers.h"
#include "platform/space/camera.h"
#include "platform/space/space_world.h"
#include "platform/tree/scene_tree.h"

namespace {

constexpr int LINES = 9;  // on a page
constexpr float LINE_S[] = {6.0f, 9.0f};
constexpr float RETURN_S = 0.7f;  // to the start of a line
constexpr float TURN_S = 3.0f;
// The text's part of a page.
constexpr float TEXT_U[] = {0.14f, 0.9f}, TEXT_V[] = {0.14f, 0.86f};
constexpr const char* IDEAS[] = {"star", "heart",   "note",   "question", "bulb",
                                 "moon", "sun",     "flower", "cloud",    "feather",
                                 "leaf", "sparkle", "book",   "drop"};

}  // namespace

// Chance, seconds and act. The chances add up to 0.56, so 44 of 100 lines end without an act; the
// sum must not pass 1, or the last rows would lose their share.
const CrowReader::Extra CrowReader::EXTRAS[] = {
    {0.13f, 4.2f, &CrowReader::think_of_it}, {0.10f, 1.4f, &CrowReader::nod},
    {0.08f, 0.3f, &CrowReader::reread},      {0.10f, 1.8f, &CrowReader::blink},
    {0.05f, 2.0f, &CrowReader::yawn},        {0.05f, 1.8f, &CrowReader::shift},
    {0.05f, 2.4f, &CrowReader::peek},
};

void CrowReader::setup(CrowAnimator& animator, CrowThoughtBubble& thoughts) {
    animator_ = &animator;
    thoughts_ = &thoughts;
    // The leaf turns at the event inside the clip, not when the clip starts, so that it goes with
    // the movement.
    animator.clip_event.connect(this, [this](const std::string& clip, const std::string& event) {
        if (on_ && book_ && clip == "read_sit_waft" && event == "page_flip")
            book_->turn_page();
    });
}

void CrowReader::start(OpenBook& book, int from_page, int from_line) {
    book_ = &book;
    on_ = true;
    page_ = std::clamp(from_page, 0, 1);
    line_ = std::clamp(from_line, 0, LINES - 1);
    animator_->play("read_sit");
    // Needs book_, page_ and line_, as it looks at the line's first point at once.
    begin_line();
}

void CrowReader::stop() {
    // A second call changes nothing, so it does not disturb a look that others have set since.
    if (!std::exchange(on_, false))
        return;
    book_ = nullptr;
    thoughts_->hide_now();
    animator_->clear_look(0.5f);
}

// u runs from 0 at the spine to 1 at the outer edge, v from 0 at the top to 1 at the foot.
Vec3 CrowReader::page_point(int page, float u, float v) const {
    const SpaceNode* spine = book_->anchor("SpineFoot");
    const Vec3 foot = spine ? spine->global_position() : book_->global_position();
    const Vec3 low = book_->leaf_corner(true), high = book_->leaf_corner(false);
    const Vec3 top = foot + UP * (high.y - low.y);
    const Vec3 point = lerp(lerp(top, high, u), lerp(foot, low, u), v);

    const Vec3 right = cross(-book_->stand_face(), UP).normalized();  // the reader's
    const int leaf_page = dot(low - foot, right) > 0.0f ? 1 : 0;
    // The corners belong to one leaf only. For the other page the point is mirrored across the
    // spine: 0.1 to the right becomes 0.1 - 2 * 0.1, that is 0.1 to the left.
    return page == leaf_page ? point : point - right * (2.0f * dot(point - foot, right));
}

Vec3 CrowReader::read_point(int page, int line, float k) const {
    const float v = lerp(TEXT_V[0], TEXT_V[1], static_cast<float>(line) / (LINES - 1));
    // On page 0 the text begins at the outer edge and on page 1 at the spine, so u runs backwards
    // on page 0 and the eyes go from left to right on both.
    return page_point(page, lerp(TEXT_U[page == 0 ? 1 : 0], TEXT_U[page == 0 ? 0 : 1], k), v);
}

// A from_s below zero lengthens the phase: BACK from -0.6 lasts 0.7 + 0.6 = 1.3 s.
void CrowReader::enter(Phase phase, float from_s) {
    phase_ = phase;
    phase_s_ = from_s;
}

void CrowReader::aim(Vec3 point) {
    animator_->eyes_look_at(point);
    if (CrowLookModifier* look = animator_->look()) {
        look->head_target = point;
        look->head_goal_weight = 1.0f;
    }
}

void CrowReader::process(double dt) {
    if (!on_)
        return;
    if (!book_ || !book_->visible_in_tree()) {
        stop();
        return;
    }
    phase_s_ += static_cast<float>(dt);
    switch (phase_) {
        case Phase::LINE: {
            const float k = std::clamp(phase_s_ / line_s_, 0.0f, 1.0f);
            // A slight wavering on top of the even pace, which fades out towards the end of the
            // line.
            aim(read_point(page_, line_, k + 0.015f * std::sin(5.3f * phase_s_) * (1.0f - k)));
            if (phase_s_ >= line_s_)
                finish_line();
            break;
        }
        case Phase::BACK:
            aim(read_point(page_, line_, 0.0f));
            if (phase_s_ >= RETURN_S)
                begin_line();
            break;
        case Phase::EXTRA:
            // Nothing is aimed here, so that peek() keeps the eyes where it has sent them.
            if (phase_s_ >= extra_s_)
                next_line();
            break;
        case Phase::TURN:
            if (phase_s_ >= TURN_S)
                new_page();
    }
}

void CrowReader::begin_line() {
    enter(Phase::LINE);
    line_s_ = random_.range(LINE_S[0], LINE_S[1]);
    animator_->look_at(read_point(page_, line_, 0.0f), 1.0f, 3.0f);
}

void CrowReader::finish_line() {
    enter(Phase::EXTRA);
    // One draw picks from the table by taking off each chance in turn: 0.20 is not below 0.13,
    // leaves 0.07, and that is below 0.10, so the crow nods.
    float draw = random_.unit();
    for (const Extra& extra : EXTRAS) {
        if (draw < extra.chance) {
            extra_s_ = extra.seconds;
            (this->*extra.act)();
            return;
        }
        draw -= extra.chance;
    }
    extra_s_ = random_.range(0.1f, 0.5f);
}

void CrowReader::next_line() {
    if (++line_ < LINES) {
        enter(Phase::BACK);
        return;
    }
    line_ = 0;
    if (page_ == 0) {
        page_ = 1;
        enter(Phase::BACK, -0.6f);
    } else {
        enter(Phase::TURN);
        animator_->play("read_sit_waft");
    }
}

void CrowReader::new_page() {
    page_ = line_ = 0;
    if (random_.chance(0.5f))
        thoughts_->think({idea(), "exclaim"}, 7.0f);
    enter(Phase::BACK, -0.4f);
}

std::string CrowReader::idea() {
    return random_.pick(IDEAS);
}

// The lower bound holds on both sides, so the tilt is never too small to see.
float CrowReader::either_way(float from_deg, float to_deg) {
    return random_.range(from_deg, to_deg) * (random_.chance(0.5f) ? 1.0f : -1.0f);
}

void CrowReader::think_of_it() {
    animator_->play("read_sit_think");
    std::vector<std::string> ideas{idea()};
    if (random_.chance(0.4f))
        ideas.push_back(idea());
    // 4 s for one idea, 7 s for two. The pause lasts 4.2 s, so two ideas still show while the crow
    // reads on.
    thoughts_->think(ideas, 1.0f + 3.0f * static_cast<float>(ideas.size()));
}

void CrowReader::nod() {
    animator_->tilt_head(either_way(9.0f, 14.0f), 1.0f);
}

void CrowReader::reread() {
    // Can leave -1 after the first line. That is harmless, since EXTRA does not read line_ and
    // next_line() raises it again before it is used.
    --line_;
}  // the next line is this one again

void CrowReader::blink() {
    animator_->blink();
}

void CrowReader::yawn() {
    animator_->play("read_sit_yawn");
    thoughts_->think({"zzz"}, 3.0f);
}

void CrowReader::shift() {
    animator_->play("read_sit_shift");
}

void CrowReader::peek() {
    const auto* crow = as<SpaceNode>(animator_->parent());
    if (const Camera* camera = crow && crow->world() ? crow->world()->camera() : nullptr)
        animator_->eyes_look_at(camera->global_position());
    animator_->tilt_head(either_way(7.0f, 10.0f), 1.6f);
    animator_->set_blush(true);
    // Taken back just before the 2.4 s of this act are over.
    after(2.2, [this] { animator_->set_blush(std::nullopt); });
}
