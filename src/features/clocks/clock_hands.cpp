/*
 * Lets the player turn the hour hand of a clock in close-up to shift the time of the room. While
 * the finger moves, the shift goes straight to the sky clock, and only the release saves it. A
 * cancelled or unsaved turn goes back to the stored shift, with the hands running back over a
 * moment. process() keeps all clocks on the room's time and offers a button to return to now.
 * bind() has to find the sky clock and the inspection first, or nothing here comes alive.
 */
#include "features/clocks/clock_hands.h"

#include <algorithm>
#include <cmath>

#include "features/household/household.h"
#include "features/touch/world_interactions.h"
#include "features/ui/world_ui.h"
#include "platform/base/numbers.h"
#include "platform/device/device.h"
#include "platform/space/model_node.h"
#include "platform/space/space_world.h"
#include "platform/tree/scene_tree.h"
#include "room/inspection.h"
#include "sky/room_environment.h"
#include "sky/sky_clock.h"
#include "ui/sheet.h"

namespace {

// The room can be shifted by up to a day either way, in quarters of an hour.
constexpr int HALF_DAY = 720, STEP = 15, MOST = 1440;  // minutes
constexpr float NEAREST_M = 0.012f, SKIPS_M = 0.01f;   // to the middle, where angles mean little
constexpr float FACE = 0.48f, BESIDE_HAND = 0.09f;     // shares of the clock's width
// A finger must move this far before it turns the hand, so a tap changes nothing.
constexpr float SLOP_PT = 5.0f;
constexpr float RUN_BACK_S = 0.8f;
constexpr Vec2 BUTTON{180, 52};
constexpr float BUTTON_ABOVE = 32, BUTTON_ABOVE_LOW = 12;  // the clock fills a low screen

}  // namespace

// Clockwise from twelve. The second remainder brings negative minutes back into range: -30 becomes
// 690, which is 345 degrees.
float ClockHands::hour_angle(int minutes) {
    return TAU * static_cast<float>((minutes % HALF_DAY + HALF_DAY) % HALF_DAY) / HALF_DAY;
}
float ClockHands::minute_angle(int minutes) {
    return TAU * static_cast<float>((minutes % 60 + 60) % 60) / 60.0f;
}

void ClockHands::bind(Household& gameplay) {
    gameplay_ = &gameplay;
    sky_ = gameplay.world->find<SkyClock>("SkyClock");
    if (!sky_ || !gameplay.inspection)
        return;
    find_clocks();
    for (const Clock& clock : clocks_)
        gameplay.inspection->answer_for(clock.id, *this, {.touches = this});
    // One from the shop comes when it is first put up.
    gameplay.inspection->target_registered.connect(this, [this](const Inspection::Entry& late) {
        // Other things are registered too, and only those with an hour hand matter here.
        if (!late.node || !late.node->find_below("HourHand"))
            return;
        find_clocks();
        gameplay_->inspection->answer_for(late.target.target_id, *this, {.touches = this});
    });
    auto& layer = make<CanvasLayer>("TimeReset", Tokens::LAYERS.hud, CanvasLayer::Unit::POINTS);
    auto& root = layer.make<Control>("Root");
    root.fill_parent();
    // The root covers the whole screen, so it must let touches through to the clock.
    root.set_pointer_mode(PointerMode::IGNORE);
    root.set_theme(Tokens::make_theme(layer));
    reset_ = &root.make<Button>("BackToNow", "回到现在");
    Tokens::style_button(layer, *reset_, Tokens::Kind::secondary);
    reset_->set_visible(false);
    reset_->pressed.connect(this, &ClockHands::reset_time);
    tree()->resized.connect(this, &ClockHands::lay_out);
}

void ClockHands::find_clocks() {
    // A drag points into clocks_, so it has to end before the list is emptied.
    end_pointer(true);
    clocks_.clear();
    for (const Inspection::Entry& entry : gameplay_->inspection->registry()) {
        SpaceNode* node = entry.node.get();
        const Node* model = node ? node->find("Model") : nullptr;
        auto* hour = model ? model->find_below<SpaceNode>("HourHand") : nullptr;
        // The hour hand makes a clock. The minute hand and the glow may be missing, and
        // show_time() checks for them.
        if (hour)
            clocks_.push_back(
                {entry.target.target_id, node, hour, model->find_below<SpaceNode>("MinuteHand"),
                 model->find_below<SpaceNode>("DialCenter"),
                 model->find_below<SpaceNode>("TimeGlow"), bounds_of(*node).size().x});
    }
    // Forgets the shown minute, so that clocks just found get their hands set too.
    shown_minutes_ = -1;
}

const ClockHands::Clock* ClockHands::in_view() const {
    const auto found = std::ranges::find_if(clocks_, [this](const Clock& clock) {
        return clock.node && clock.node->visible_in_tree() &&
               gameplay_->inspection->in_close_up(clock.id);
    });
    return found == clocks_.end() ? nullptr : &*found;
}

// Where the ray through the point meets the dial, measured from its middle in the clock's own
// axes. Gives none() if the dial is seen edge-on or lies behind the camera; callers test for that
// with finite().
Vec2 ClockHands::on_face(const Clock& clock, Vec2 point) const {
    const Ray ray = SpaceWorld::main(*tree()).camera()->ray(point);
    const Vec3 middle = clock.dial->global_position();
    const Vec3 normal = clock.node->global_transform().basis.z.normalized();
    const float slope = dot(ray.direction, normal), way = dot(middle - ray.from, normal) / slope;
    if (std::abs(slope) < 0.0001f || way < 0.0f)
        return Vec2::none();
    return (clock.node->to_local(ray.at(way)) - clock.node->to_local(middle)).xy();
}

void ClockHands::begin_pointer(Vec2 point) {
    end_pointer(true);
    const Clock* clock = in_view();
    if (!clock || gameplay_->inspection->target_at(point) != clock->id)
        return;
    const Vec2 at = on_face(*clock, point);
    const int offset = gameplay_->room_environment->context().room_time_offset_minutes;
    const float angle = hour_angle(static_cast<int>(sky_->room_minutes()));
    const Vec2 hand{std::sin(angle), std::cos(angle)};
    const float from_middle = at.length();
    // The touch must be on the face, on the hand's side of the middle and close beside it. On a
    // clock 0.3 m wide that is within 0.144 m of the middle and 0.027 m of the hand's line.
    if (!at.finite() || from_middle < NEAREST_M || from_middle > FACE * clock->width_m ||
        dot(at, hand) <= 0.0f || std::abs(cross(at, hand)) > BESIDE_HAND * clock->width_m)
        return;
    // The hand was tested at the room's true time, so a run back still under way ends here and the
    // hands go there as well.
    if (running_back_)
        running_back_->stop();
    running_back_ = nullptr;
    shown_offset_ = 0.0f;
    // The angle is taken as atan2(x, y) to count clockwise from twelve, like hour_angle().
    drag_ = {.on = true,
             .clock = clock,
             .start = point,
             .last = std::atan2(at.x, at.y),
             .base = offset,
             .offset = offset};
}

// A turn of the hour hand is half a day, in quarters of an hour.
bool ClockHands::drag_pointer(Vec2 point) {
    // True while a touch is held, even when it has not turned anything yet.
    if (!drag_.on)
        return false;
    if (!drag_.active && distance(point, drag_.start) < Tokens::pt(*this, SLOP_PT))
        return true;
    const Vec2 at = on_face(*drag_.clock, point);
    // Too near the middle the point is skipped and the last angle kept, so the next good point
    // makes up the difference.
    if (!at.finite() || at.length() < SKIPS_M)
        return true;
    drag_.active = true;
    const float angle = std::atan2(at.x, at.y);
    // Adding small wrapped turns carries the drag over six o'clock, where the angle jumps from 180
    // to -180 degrees, and beyond a full round.
    drag_.turned += wrap_angle(angle - std::exchange(drag_.last, angle));
    // A step is 7.5 degrees. A turn of 20 degrees is 2.67 steps and rounds to 3, or 45 minutes.
    const int steps = static_cast<int>(std::lround(drag_.turned / TAU * HALF_DAY / STEP));
    const int offset = std::clamp(drag_.base + steps * STEP, -MOST, MOST);
    if (std::exchange(drag_.offset, offset) != offset) {
        // The sky follows at once, but nothing is stored until end_pointer().
        sky_->room_time_offset_minutes = offset;
        sky_->tick(false);
        device().vibrate(12, 0.2f);
        show_time();
    }
    return true;
}

bool ClockHands::end_pointer(bool cancelled) {
    if (!drag_.on)
        return false;
    // Taken out first, so that whatever is called from here finds no drag under way.
    const Drag drag = std::exchange(drag_, {});
    RoomEnvironment& room = *gameplay_->room_environment;
    if (drag.active && !cancelled && !room.set_room_time_offset_minutes(drag.offset))
        gameplay_->ui->toast_now("没有保存成功，请再试一次。");
    // Brings the room to the stored shift. If 60 minutes were turned and 0 are stored, the hands
    // start 60 ahead and run back; after a good save the difference is 0 and they stay.
    room.sync();
    // What was not kept falls back.
    run_back(drag.offset - room.context().room_time_offset_minutes);
    show_time();
    return drag.active;
}

void ClockHands::reset_time() {
    // Read before the reset, which clears it, as the hands need to know how far to run.
    const int before = gameplay_->room_environment->context().room_time_offset_minutes;
    if (!gameplay_->room_environment->reset_room_time()) {
        gameplay_->ui->toast_now("没有保存成功，请再试一次。");
        return;
    }
    run_back(before);
}

// The room is there at once; its hands take their time.
void ClockHands::run_back(int minutes) {
    if (minutes == 0 || gameplay_->reduce_motion())
        return;
    // Set before the tween's first step, so the hands do not jump to the new time and back. From
    // 90 minutes they are 45 ahead halfway through.
    shown_offset_ = static_cast<float>(minutes);
    running_back_ = tween();
    running_back_->run(RUN_BACK_S, Ease::sine_in_out, [this, minutes](float t) {
        shown_offset_ = static_cast<float>(minutes) * (1.0f - t);
    });
}

void ClockHands::show_time() {
    const int minutes = static_cast<int>(std::floor(sky_->room_minutes() + shown_offset_));
    const int before = std::exchange(shown_minutes_, minutes);
    // Hands move by whole minutes, so frames within the same one end here.
    if (before == minutes)
        return;
    for (const Clock& clock : clocks_) {
        if (!clock.node)
            continue;
        // A positive turn about z goes against the clock, hence the minus.
        clock.hour->set_rotation({0, 0, -hour_angle(minutes)});
        if (clock.minute)
            clock.minute->set_rotation({0, 0, -minute_angle(minutes)});
        if (clock.glow)
            clock.glow->set_visible(sky_->room_time_offset_minutes != 0);
    }
    // Clicks belong to hands that are being turned or run back, not to time that passes by itself.
    const Clock* const turned = drag_.active || shown_offset_ != 0.0f ? in_view() : nullptr;
    // One click for each new quarter, and the flag marks a new hour: from 9:45 to 10:00 it is
    // true, from 10:00 to 10:15 false.
    if (turned && before / STEP != minutes / STEP)
        hand_clicked.emit(*turned->node, before / 60 != minutes / 60);
}

void ClockHands::process(double) {
    if (!gameplay_ || !gameplay_->initialized || clocks_.empty())
        return;
    // A touch that is no longer allowed is dropped without saving.
    if (drag_.on && !gameplay_->inspection->may_touch())
        end_pointer(true);
    show_time();
    const bool moved = gameplay_->room_environment->context().room_time_offset_minutes != 0;
    // Offered only for a stored shift, with the clock in close-up and no finger on the hand.
    const bool shown = moved && !drag_.on && in_view() && gameplay_->inspection->may_touch();
    if (shown != reset_->visible()) {
        reset_->set_visible(shown);
        lay_out();
    }
}

void ClockHands::lay_out() {
    const CanvasLayer& layer = *CanvasLayer::of(*reset_);
    const Vec2 view = layer.room();
    const float above = view.y < Sheet::SHORT ? BUTTON_ABOVE_LOW : BUTTON_ABOVE;
    const float bottom = view.y - above - Tokens::safe_insets(*reset_).bottom;
    // Centred, with its lower edge above the safe area. In a view of 400 by 800 with 20 below and
    // the larger gap, its corner is at 110, 696.
    reset_->set_rect({{(view.x - BUTTON.x) / 2, bottom - BUTTON.y}, BUTTON});
}
