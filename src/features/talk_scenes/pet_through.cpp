#include "features/talk_scenes/pet_through.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "features/crow/crow_behavior.h"
#include "features/dialogue/dialogue_director.h"
#include "platform/canvas/label.h"
#include "platform/tree/scene_tree.h"
#include "ui/tokens.h"

using Tokens::pt;

namespace {

constexpr std::array SCENES{"s_onb_2", "s_daily_c", "s_daily_l", "s_pet_head"};
constexpr double TOUCH_GRACE_S = 0.4;
constexpr const char* HINT = "在小鸦身上来回滑动来进行摸摸";

}  // namespace

PetThrough::PetThrough(DialogueDirector& director, const CrowBehavior& crow)
    : CanvasLayer(Tokens::LAYERS.dialogue), director_(director), crow_(crow) {
    director.petting_through = [me = Ref(this)] { return me && me->petting_through(); };
}

void PetThrough::entered() {
    CanvasLayer::entered();
    if (hint_)
        return;
    hint_ = &make<Label>("PetHint", HINT);
    hint_->set_theme(Tokens::make_theme(*this));
    hint_->set_pointer_mode(PointerMode::IGNORE);
    hint_->set_align(Align::CENTER, Align::CENTER);
    hint_->set_color(Tokens::ON_ROOM);
    hint_->set_opacity(0.0f);
}

bool PetThrough::in_scene() const {
    return std::ranges::find(SCENES, director_.current_topic()) != SCENES.end();
}

bool PetThrough::petting_through() const {
    return in_scene() && (crow_.petting || director_.since_pet_touch_s() < TOUCH_GRACE_S);
}

void PetThrough::process(double) {
    if (crow_.petting)
        director_.runner->notify_event("petted");
    const bool asks = director_.waits_for("petted") && !crow_.petting;
    show_hint(asks && (!crow_in_view || crow_in_view(director_.current_topic())));
    // The hand is gone: from here on the talk has the player's touches again.
    if (in_scene() && director_.is_listening() && !petting_through())
        director_.set_blocking_input(true);
}

void PetThrough::show_hint(bool on) {
    if (on) {
        const Vec2 screen = tree()->content_size();
        const float half = std::min(pt(*this, 200), screen.x / 2.0f);
        hint_->set_font_size(std::round(pt(*this, Tokens::TYPE.body)));
        hint_->set_shadow(Tokens::ON_ROOM_SHADOW, {}, pt(*this, 1), pt(*this, 4));
        hint_->set_rect(
            {{screen.x / 2.0f - half, screen.y - pt(*this, 140)}, {2.0f * half, pt(*this, 30)}});
    }
    if (on != hint_shown_)
        hint_->fade_to(on ? 1.0f : 0.0f, 0.2f);
    hint_shown_ = on;
}
