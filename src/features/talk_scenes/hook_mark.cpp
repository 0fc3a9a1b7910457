/*
 * Shows a swaying sign in the room above the crow's head, paired with a flat touch area on the
 * canvas. process() decides from the head's screen point and wanted() whether it shows, then
 * place_glyph() fits the glyph to the area. The area also carries the fade and the sway, and the
 * glyph copies its opacity and rotation. input() recognises a tap on the area and hands it to
 * on_pressed(), which opens the talk.
 */
#include "features/talk_scenes/hook_mark.h"

#include <algorithm>
#include <cmath>

#include "core/input_coordinator.h"
#include "features/crow_anim/round_glyphs.h"
#include "features/talk_scenes/room_director.h"
#include "platform/base/numbers.h"
#include "platform/space/material.h"
#include "platform/tree/input_event.h"
#include "platform/tree/scene_tree.h"
#include "room/camera_rig.h"
#include "ui/tokens.h"

namespace {

constexpr float SIDE_PT = 84, LIFT_PT = 30, SLOP_PT = 8;
constexpr float SHARE = 0.82f;   // of the touch area that the sign fills
constexpr float MOST_M = 0.16f;  // in the room, or it would outgrow the crow on a lying phone
constexpr float SWAY_DEG = 6.0f;
constexpr double SWAY_S = 3.2;
constexpr double WORDS_FADE_S = 0.35;

}  // namespace

HookMark::HookMark(RoomDirector& director)
    : CanvasLayer(Tokens::LAYERS.hud, Unit::POINTS), director_(director) {
    set_name("HookMark");
}

void HookMark::entered() {
    CanvasLayer::entered();
    hear_input();
    // On a second entry the nodes from the first are kept.
    if (area_)
        return;
    area_ = &make<Control>("HookMark");
    // The area only lends its rectangle; input() does the hit test itself.
    area_->set_pointer_mode(PointerMode::IGNORE);
    area_->set_pivot({0.5f, 1.0f});
    area_->set_visible(false);
    area_->set_opacity(0.0f);
    paint_ = round_glyphs::material(0.0f);
    auto& glyph = director_.parent()->make<MeshNode>("HookMark3D");
    glyph.set_mesh(round_glyphs::bang_mesh());
    glyph.set_material(paint_);
    glyph.set_casts_shadow(false);
    glyph.set_visible(false);
    glyph.set_sort_offset(0.02f);
    // White alone is lost before a bright window.
    rim_ = round_glyphs::material(0.0f);
    auto& rim = glyph.make<MeshNode>("Rim");
    rim.set_mesh(round_glyphs::bang_rim());
    rim.set_material(rim_);
    rim.set_casts_shadow(false);
    glyph_ = &glyph;
}

CameraRig* HookMark::rig() const {
    return director_.parent()->find<CameraRig>("CameraRig");
}

// Needs director_.bubble to be set: process() gets here only with a head point, which comes from
// the bubble. A missing callback, input access or camera rig is no objection.
bool HookMark::wanted() const {
    const auto* view = rig();
    // Its place is taken while a line floats over the crow's head.
    if (director_.bubble->is_showing())
        return false;
    return director_.has_pending_hook() && !director_.is_busy() && !director_.is_listening() &&
           director_.queued_moment.empty() && director_.place_pending.empty() &&
           (!allowed || allowed()) && !(director_.placing && director_.placing()) &&
           (!director_.input_access || director_.input_access->allows_world_input()) &&
           (!view || view->mode == CameraRig::Mode::ROOM);
}

void HookMark::set_shown(bool on) {
    shown_ = on;
    // A fade-out still under way would hide the area at its end, even though the sign had been
    // called back.
    if (fade_)
        fade_->stop();
    if (on) {
        area_->set_visible(true);
        clock_s_ = 0.0;
        fade_ = area_->fade_to(1.0f, reduce_motion ? 0.2f : 0.35f);
    } else {
        // Words come up in its place.
        fade_ = area_->fade_to(0.0f, director_.bubble->is_showing() ? 0.05f : 0.2f);
        // The area stays visible until the fade is over, because process() hides the glyph along
        // with it.
        fade_->call([this] { area_->set_visible(false); });
    }
}

void HookMark::process(double dt) {
    const auto head = director_.bubble && director_.bubble->anchor_provider
                          ? director_.bubble->anchor_provider()
                          : std::nullopt;
    // Refilled while words show, then run down. With frames of 0.1 s, 0.35 drops to -0.05 on the
    // fourth, and the sign may return.
    words_s_ = director_.bubble && director_.bubble->is_showing() ? WORDS_FADE_S : words_s_ - dt;
    const bool want = head && head->on_screen && words_s_ <= 0.0 && wanted();
    if (want != shown_)
        set_shown(want);
    if (!glyph_)
        return;
    // A sign that is fading out still follows the head, but it goes at once when there is no head
    // point.
    const bool visible = area_->visible() && head;
    glyph_->set_visible(visible);
    if (!visible)
        return;

    clock_s_ += dt;
    // One full swing takes 3.2 s: at 0.8 s the sine is 1 and the sign leans by 6 degrees.
    const auto swing = static_cast<float>(std::sin(clock_s_ * 2.0 * PI / SWAY_S));
    area_->set_rotation(reduce_motion ? 0.0f : radians(SWAY_DEG) * swing);
    place_glyph(head->point);
}

// As tall as most of the touch area, at the distance of the crow.
void HookMark::place_glyph(Vec2 head) {
    const auto* view = rig();
    const auto* crow = director_.parent()->find<SpaceNode>("CrowAnchor");
    // The square is centred on the head, its lower edge lift points above it: a lift of 30 makes
    // it reach from 30 to 114 points up.
    const auto place_area = [&](float lift) {
        area_->set_rect(
            {from_screen(head) - Vec2{SIDE_PT / 2.0f, SIDE_PT + lift}, {SIDE_PT, SIDE_PT}});
    };
    if (!view || !view->camera || !crow)
        return place_area(LIFT_PT);
    const Vec3 eye = view->camera->global_position();
    const float depth = (crow->global_position() - eye).length();
    // Finds the place in the room, at the crow's distance, that appears this many points above the
    // head.
    const auto above = [&](float points) {
        return view->camera->at_depth(head - Vec2{0.0f, points * scale()}, depth);
    };
    const float full_m = distance(above(0.0f), above(SHARE * SIDE_PT));
    // full_m is what 0.82 * 84 = 68.88 points span at that distance. If that is 0.32 m, size is
    // 0.5: the sign shrinks to 0.16 m and the lift to 15 points, while the touch area keeps its
    // 84.
    const float size = std::min(1.0f, MOST_M / full_m), lift = LIFT_PT * size;
    place_area(lift);
    const Vec3 low = above(lift), high = above(lift + SHARE * SIDE_PT * size);
    const float height = full_m * size;
    const Vec3 toward = eye - low;
    glyph_->set_global_position((low + high) / 2.0f);
    // It turns to the eye by yaw alone, so it stays upright when the camera looks from above.
    glyph_->set_rotation({0.0f, std::atan2(toward.x, toward.z), -area_->rotation()});
    glyph_->set_scale({height, height, height * round_glyphs::FLAT});
    paint_->set_color(WHITE.with_alpha(area_->opacity()));
    rim_->set_color(Tokens::SPEECH_OUTLINE.with_alpha(0.85f * area_->opacity()));
}

void HookMark::input(InputEvent& event) {
    const auto pointer = pointer_of(event);
    if (!shown_ || !area_->visible()) {
        // Drops a press begun earlier, or its lift could count as a tap once the sign is back.
        press_ = {};
        return;
    }
    if (!pointer)
        return;
    const bool mouse = pointer->finger == Pointer::MOUSE;
    touch_seen_ = touch_seen_ || !mouse;
    if (mouse && touch_seen_)
        return;
    // A further finger spoils the tap under way.
    if (!mouse && pointer->finger != 0) {
        press_ = {};
        return;
    }
    const bool near = (pointer->point - press_.point).length() <= SLOP_PT * scale();
    switch (pointer->phase) {
        case Pointer::Phase::PRESS:
            press_ = {area_->screen_rect().contains(pointer->point), false, pointer->point};
            break;
        case Pointer::Phase::MOVE:
            // Stays set, so a finger that strays beyond the slop and comes back makes no tap.
            press_.far = press_.far || !near;
            break;
        case Pointer::Phase::LIFT:
            if (std::exchange(press_.on, false) && !press_.far && near) {
                event.handled = true;
                on_pressed();
            }
            break;
        case Pointer::Phase::CANCEL:
            press_ = {};
    }
}

void HookMark::on_pressed() {
    if (!shown_)
        return;
    tapped.emit();
    // Comes before open_chat(), so that another call in the meantime stops at the check above.
    set_shown(false);
    director_.open_chat(true);
    // The touch is passed on only if open_chat() left nothing running, queued or waiting for its
    // place.
    if (!director_.is_busy() && director_.queued_moment.empty() && director_.place_pending.empty())
        director_.on_touch();
}
