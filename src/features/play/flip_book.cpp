/*
 * Turns a picture book made of two lying sheets and one loose leaf. A turn goes through lift,
 * perhaps a drag, then let_go and land, which settles the page number. Before a new turn, settle
 * brings the last one to its end, so one leaf at most is in the air. Once it lies, process counts
 * down a short stay and then ends the play. A sheet that the model lacks is skipped.
 */
#include "features/play/flip_book.h"

#include <algorithm>
#include <cmath>

#include "platform/base/numbers.h"
#include "platform/space/visual.h"

namespace {

constexpr float WIDTH_M = 0.1f, DEPTH_M = 0.135f;
constexpr float TURN_S = 0.35f, QUICKEST_S = 0.08f;
constexpr float STAY_S = 3.0f;
constexpr float PULL = 1.25f;      // of the leaf's edge for a finger's way
constexpr float FLICK = 0.35f;     // heights of the screen a second
constexpr double RUSTLE_S = 0.08;  // between two hits while it is dragged
constexpr float PEEK = 0.1f;

}  // namespace

void FlipBook::setup() {
    if (const auto* spine = find_below<SpaceNode>("Spine"))
        touch_height = spine->position().y;
    left_ = find_below<MeshNode>("LeftPage");
    right_ = find_below<MeshNode>("RightPage");
    leaf_ = find_below<MeshNode>("Leaf");
    for (MeshNode* sheet : {left_.get(), right_.get(), leaf_.get()}) {
        if (!sheet)
            continue;
        // Copied, so that the new program and settings stay with this sheet and do not reach
        // others that share the material.
        const MaterialRef look = sheet->mesh()->surfaces[0].material->copy();
        look->set_program("features/play_toys/shaders/page_turn");
        sheet->set_material(look);
        sheet->set_casts_shadow(false);
        // Covers both halves and a leaf standing upright, 0.1 m high, so the bounds hold at any
        // turn.
        sheet->set_bounds({{-WIDTH_M, -0.01f, -DEPTH_M / 2.0f}, {WIDTH_M, 0.11f, DEPTH_M / 2.0f}});
    }
    if (left_)
        left_->set_instance("turn", 1.0f);
    if (leaf_)
        leaf_->set_visible(false);
    show_page();
    add_anchor("CrowApproach", {0.2f, 0.0f, -0.06f});
    add_anchor("CrowLookAt", {0.04f, 0.02f, 0.0f});
}

void FlipBook::show_page() {
    if (right_)
        right_->set_instance("cell", static_cast<float>(page_));
    if (left_)  // the back of the last one that lies there
        left_->set_instance("cell", static_cast<float>(page_ - (way_ == Way::NONE ? 1 : 2)));
}

void FlipBook::show_turn(float turn) {
    turn_ = turn;
    if (leaf_)
        leaf_->set_instance("turn", turn);
}

bool FlipBook::can_turn(Way way) const {
    return way == Way::FORWARD ? page_ < PAGES - 1 : page_ > 0;
}

// ---- one leaf

void FlipBook::lift(Way way) {
    settle();
    way_ = way;
    const int shown = way == Way::FORWARD ? page_ : page_ - 1;
    // Going forward the number rises at once; going back it falls on landing. In the air it is
    // thus the page that lies open on the right under the leaf.
    if (way == Way::FORWARD)
        ++page_;
    show_page();
    if (leaf_) {
        leaf_->set_instance("cell", static_cast<float>(shown));
        leaf_->set_instance("way", way == Way::FORWARD ? 1.0f : -1.0f);
        leaf_->set_visible(true);
    }
    show_turn(way == Way::FORWARD ? 0.0f : 1.0f);
    stay_s_ = STAY_S;
    if (!active())
        begin(0.6f);
    set_processing(true);
    tell("flip");
}

void FlipBook::let_go(bool to_left) {
    held_ = false;
    // True if the turn will be completed, false if the leaf falls back to where it came from.
    heading_over_ = to_left == (way_ == Way::FORWARD);
    const float from = turn_, goal = to_left ? 1.0f : 0.0f;
    moving_ = tween();
    // The time shrinks with the way left: from 0.5 to 1 it takes 0.175 s, and no less than 0.08 s.
    moving_
        ->run(std::max(QUICKEST_S, TURN_S * std::abs(goal - from)), Ease::sine_in_out,
              [this, from, goal](float t) { show_turn(lerp(from, goal, t)); })
        .call([this] { land(heading_over_); });
}

void FlipBook::land(bool over) {
    // Lowers the number in two cases: a forward turn that fell back, and a backward turn that went
    // over.
    if ((way_ == Way::FORWARD) != over)
        --page_;
    way_ = Way::NONE;
    held_ = false;
    if (leaf_)
        leaf_->set_visible(false);
    show_page();
    tell("land", over ? 1.0f : 0.5f);
    haptic(8, 0.3f);
    stay_s_ = STAY_S;
}

// Before anything else happens, the last leaf lies down.
void FlipBook::settle() {
    // Stopped first, so that the tween does not go on moving a leaf that has landed.
    if (moving_)
        moving_->stop();
    if (way_ != Way::NONE) {
        // A held leaf goes to the nearer side; one already let go ends where it was heading.
        land(held_ ? (turn_ > 0.5f) == (way_ == Way::FORWARD) : heading_over_);
        return;
    }
    if (right_)
        right_->set_visible(true);  // it may have been peeked under
    if (leaf_)
        leaf_->set_visible(false);
}

bool FlipBook::flip(Way way, bool crow) {
    if (!can_turn(way)) {
        if (way == Way::FORWARD && way_ == Way::NONE)
            peek();
        return false;
    }
    settle();
    // The crow's play must begin before lift, which would otherwise begin it as the player's.
    if (crow && !active())
        begin(0.6f, true);
    lift(way);
    let_go(way == Way::FORWARD);
    return true;
}

// There is nothing below the last page.
void FlipBook::peek() {
    settle();
    if (!leaf_ || !right_)
        return;
    // The leaf takes over the page's own picture and rises by a tenth, with nothing beneath it.
    // The way stays NONE, so the page number does not change, and settle puts the right page back.
    right_->set_visible(false);
    leaf_->set_instance("cell", static_cast<float>(page_));
    leaf_->set_instance("way", 1.0f);
    leaf_->set_visible(true);
    moving_ = tween();
    moving_->run(0.12f, Ease::quad_out, [this](float t) { show_turn(PEEK * t); })
        .run(0.18f, Ease::quad_in, [this](float t) { show_turn(PEEK * (1.0f - t)); })
        .call([this] { settle(); });
}

// ---- a finger, or a beak

void FlipBook::tap(const ToyTouch& touch) {
    flip(touch.local.x >= 0.0f ? Way::FORWARD : Way::BACK);
}

void FlipBook::drag_begin(const ToyTouch& touch) {
    const Way way = touch.local.x >= 0.0f ? Way::FORWARD : Way::BACK;
    // Settled before the check, because landing can change the page and with it whether a turn is
    // possible.
    settle();
    if (!can_turn(way))
        return;
    lift(way);
    held_ = true;
    grab_x_ = touch.local.x;
}

void FlipBook::drag(const ToyTouch& touch) {
    if (!held_)
        return;
    // The edge starts at its own side and moves 1.25 times as far as the finger. Forward, a finger
    // 0.08 m to the left brings it from 0.1 to 0, which acos makes a turn of 0.5, upright; 0.16 m
    // lays it over.
    const float edge =
        (way_ == Way::FORWARD ? WIDTH_M : -WIDTH_M) + (touch.local.x - grab_x_) * PULL;
    show_turn(std::acos(std::clamp(edge / WIDTH_M, -1.0f, 1.0f)) / PI);
    stay_s_ = STAY_S;
    if (touch.speed > 0.02f && clock_s_ - rustled_s_ > RUSTLE_S) {
        rustled_s_ = clock_s_;
        tell("drag", std::clamp(touch.speed / 1.2f, 0.0f, 1.0f));
    }
}

void FlipBook::drag_end(const ToyTouch& touch, bool cancelled) {
    if (!held_)
        return;
    // Back to the side it was lifted from.
    if (cancelled)
        let_go(way_ == Way::BACK);
    else if (std::abs(touch.velocity.x) > FLICK)
        let_go(touch.velocity.x < 0.0f);
    else
        let_go(turn_ > 0.5f);
}

bool FlipBook::crow_use() {
    if (active() || way_ != Way::NONE || !visible_in_tree())
        return false;
    // On the last page the crow turns back instead.
    return flip(can_turn(Way::FORWARD) ? Way::FORWARD : Way::BACK, true);
}

void FlipBook::process(double dt) {
    clock_s_ += dt;
    // The stay does not run out while a leaf is in the air or held.
    if (way_ != Way::NONE)
        return;
    stay_s_ -= static_cast<float>(dt);
    if (stay_s_ > 0.0f)
        return;
    set_processing(false);
    finish();
}

void FlipBook::cancel(Reason reason) {
    // A leaf nobody holds may finish its turn under a modal.
    if (reason == Reason::MODAL && !held_)
        return;
    if (moving_)
        moving_->stop();
    // The turn is undone. A backward one has not changed the number yet, so it needs nothing; with
    // the way cleared, settle below tidies up without landing.
    if (std::exchange(way_, Way::NONE) == Way::FORWARD)
        --page_;  // it falls back
    held_ = false;
    settle();
    show_page();
    if (reason == Reason::MODAL)
        return;
    set_processing(false);
    finish();
}
