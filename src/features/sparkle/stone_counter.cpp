/*
 * Keeps the stone widget in the room's corner in step with the wallet, the sparkles in flight and
 * the drops that wait to be formed. bind() makes the widget and joins it to the signals that lead
 * to refresh(), which hands it numbers, while process() sets its place and visibility. A wish to
 * form goes to a ritual over the crow or, where that cannot play, to a timed sequence; both end in
 * form_drop() and formed_one(). bind() has to come before the first process(), which reads
 * gameplay_ unchecked.
 */
#include "features/sparkle/stone_counter.h"

#include "core/game_session.h"
#include "features/crow/crow_behavior.h"
#include "features/household/household.h"
#include "features/sparkle/companionship.h"
#include "features/sparkle/sparkle_integration.h"
#include "features/sparkle/stone_sounds.h"
#include "features/talk_scenes/room_director.h"
#include "features/ui/world_ui.h"
#include "platform/space/space_world.h"
#include "platform/tree/scene_tree.h"
#include "room/camera_rig.h"
#include "room/inspection.h"
#include "ui/dev_tools.h"
#include "ui/stone_widget.h"
#include "ui/tokens.h"

namespace {

constexpr float CORNER = 14.0f;
constexpr float BESIDE_BACK = 60.0f;  // in a close-up, whose way back stands in the corner
constexpr double FORM_EVERY_S = 0.42;

// Metres, for a crow of this size.
constexpr float CROW_M = 0.275f, ABOVE_CROW_M = 0.17f, TOWARD_EYE_M = 0.1f;

}  // namespace

StoneCounter::StoneCounter() : CanvasLayer(Tokens::LAYERS.hud, Unit::POINTS) {}

void StoneCounter::bind(Household& gameplay) {
    gameplay_ = &gameplay;
    widget = &add(std::make_unique<StoneWidget>());
    SparkleIntegration& sparkles = *gameplay.sparkles;
    sparkles.target = [this] { return widget->target_position(); };
    sparkles.landed.connect(this, [this] {
        widget->arrived(1);
        refresh();
    });
    gameplay.session->state_changed.connect(this, [this](const auto&) { refresh(); });
    gameplay.companionship->unformed_changed.connect(this, [this](int) { refresh(); });
    const auto sound = [this](auto call) {
        return [this, call](auto...) { tree()->tell<StoneSounds>("stone_audio", call); };
    };
    widget->received.connect(this, sound([](StoneSounds& stones) { stones.on_received(1); }));
    widget->became_full.connect(this, sound([](StoneSounds& stones) { stones.on_full(); }));
    widget->condensed.connect(this, sound([](StoneSounds& stones) { stones.on_condense(); }));
    widget->form_requested.connect(this, &StoneCounter::form);
    DevTools::register_button(
        this, "凝石·水滴",
        [this] {
            DevTools::close_panel();
            show_drop();
        },
        303);
    refresh();
}

// While sparkles fly, it shows what there was before the first of them left.
void StoneCounter::refresh() {
    const SparkleIntegration& sparkles = *gameplay_->sparkles;
    // A signal can lead here in mid-flight; then the kept pair goes to the widget unchanged, and
    // unformed_ cannot run ahead of the visual wallet.
    const bool flying = !sparkles.collecting().empty();
    if (!flying) {  // a drop that the last one fills also changes these two
        unformed_ = gameplay_->companionship->unformed_drops();
        per_drop_ = gameplay_->companionship->sparkles_per_drop();
    }
    const Json& wallet = flying ? sparkles.visual_wallet() : gameplay_->session->view("wallet");
    widget->set_unformed(unformed_);
    widget->update_wallet(static_cast<int>(wallet["golden_drops"].to_int()),
                          static_cast<int>(wallet["sparkles"].to_int()), per_drop_);
    widget->set_speed(gameplay_->companionship->speed_tier());
    widget->reduce_motion = gameplay_->reduce_motion();
}

void StoneCounter::process(double) {
    const Sides safe = Tokens::safe_insets(*this);
    const auto* rig = gameplay_->rig;
    const Inspection* inspection = gameplay_->inspection;
    const bool close = rig && rig->mode != CameraRig::Mode::ROOM;
    // On the left the larger of inset and margin counts, at the top their sum: insets of 20 and 20
    // give x = 20 in the room, 80 in a close-up, and y = 34.
    widget->home = {std::max(safe.left, CORNER) + (close ? BESIDE_BACK : 0.0f), safe.top + CORNER};
    widget->pinned = close && inspection && inspection->active_id == "peanut";
    widget->incoming = static_cast<int>(gameplay_->sparkles->collecting().size());
    widget->set_visible(gameplay_->ui->shows(room_hud::Piece::STONES) || widget->spending() ||
                        widget->incoming > 0 || widget->out());
}

void StoneCounter::form() {
    // A second request while a ritual runs cuts it short; ritual_ is null again once finished has
    // come.
    if (ritual_)
        ritual_->skip();
    else if (widget->reduce_motion || !play_ritual(StoneRitual::Form::GEM))
        start(forming_, form_waiting());
}

void StoneCounter::show_drop() {
    if (!ritual_ && !widget->reduce_motion)
        play_ritual(StoneRitual::Form::DROP);
}

// Over the crow's head, and a little nearer than that.
bool StoneCounter::play_ritual(StoneRitual::Form form) {
    const CrowBehavior* crow = gameplay_->behavior;
    const Camera* camera = SpaceWorld::of(*gameplay_->world).camera();
    // Leaves before anything is made, so that form() can turn to the plain sequence; show_drop()
    // then just shows nothing.
    if (!crow || !camera || !crow->anchor->visible_in_tree())
        return false;
    const Vec3 feet = crow->position();
    const Vec3 toward = (camera->global_position() - feet).flat().normalized();
    ritual_ = &gameplay_->world->make<StoneRitual>("StoneRitual");
    ritual_->form = form;
    ritual_->stone_arrived.connect(this, &StoneCounter::formed);
    // The signal comes from inside the ritual's own process(), so the node is freed later rather
    // than at once; clearing ritual_ lets the next request start a new one.
    ritual_->finished.connect(this, [this] {
        ritual_->free_later();
        ritual_ = nullptr;
        seen();
    });
    // At 0.275 + 0.17 = 0.445 m above the feet. At least one stone is shown, since show_drop() can
    // ask with no drop waiting.
    ritual_->play({.at = feet + UP * (CROW_M + ABOVE_CROW_M) + toward * TOWARD_EYE_M,
                   .desk_height = feet.y,
                   .counter = widget->target_position()},
                  std::max(1, gameplay_->companionship->unformed_drops()));
    return true;
}

void StoneCounter::formed() {
    // Only a drop that was really formed is counted, so an arrival with none waiting leaves the
    // widget as it was.
    if (gameplay_->companionship->form_drop())
        widget->formed_one();
}

void StoneCounter::seen() {
    gameplay_->director->note_event("stone_formed_seen");
}

// Each in its turn, so that the player sees them all.
Sequence StoneCounter::form_waiting() {
    while (gameplay_->companionship->form_drop()) {
        widget->formed_one();
        // Checked before the pause, so that seen() follows the last stone at once: three drops
        // take two pauses, 0.84 s.
        if (gameplay_->companionship->unformed_drops() == 0)
            break;
        co_await seconds(FORM_EVERY_S);
    }
    seen();
}
