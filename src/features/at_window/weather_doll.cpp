/*
 * Keeps one number, state_, the place among the kind's wishes, and derives the rest from it: which
 * way up the doll hangs, its mouth, its words, the saved wish and what the sky is asked for. A tap
 * moves the number on, and the other dolls of the group drop their wishes. Whoever changes state_
 * must do so before ask_sky() and show_state(), which both read it. Ownership is polled once a
 * second and decides whether the doll is seen, can be touched and moves.
 */
#include "features/at_window/weather_doll.h"

#include <algorithm>
#include <cmath>

#include "features/household/household.h"
#include "features/shop/shop_service.h"
#include "features/window/weather_dolls.h"
#include "platform/base/numbers.h"
#include "platform/canvas/world_text.h"
#include "platform/space/mesh_shapes.h"
#include "platform/space/model_node.h"
#include "platform/space/space_world.h"
#include "platform/tree/scene_tree.h"
#include "room/inspection.h"
#include "sky/sky_clock.h"
#include "ui/tokens.h"

namespace {

// The knot takes 0.072 m, which leaves 0.628 m of cord above a body hung 0.7 m down.
constexpr float DROP_M = 0.7f, SIZE = 0.8f, KNOT_M = 0.09f * SIZE;
constexpr Color CORD{0.62f, 0.5f, 0.36f};
constexpr Color INK{0.15f, 0.14f, 0.12f};
constexpr Vec3 WORDS_AT{0.0f, -1.0f, 0.05f};
constexpr float TURN_S = 0.55f;
constexpr float SPEAKS_S = 2.5f;
constexpr float POLL_S = 1.0f;

}  // namespace

// Hidden until refresh_owned() finds it owned. The kind is held by reference and must outlive the
// doll.
WeatherDoll::WeatherDoll(Household& gameplay, const WeatherDollKind& kind)
    : SpaceNode("WeatherDoll"), gameplay_(gameplay), kind_(kind) {
    join_group(GROUP);
    set_position(kind.hangs_at);
    set_visible(false);
    build();
}

// Cord and body hang under Swing, whose origin is the hook, so turning that one node swings both.
// The body turns about its own origin when it goes upside down. The words belong to the doll
// itself and do not swing along.
void WeatherDoll::build() {
    swing_ = &make<SpaceNode>("Model").make<SpaceNode>("Swing");
    auto& cord = swing_->make<MeshNode>("Cord");
    const float length = DROP_M - KNOT_M;
    cord.set_mesh(make_cylinder(
        {.bottom_radius = 0.0025f, .top_radius = 0.0025f, .height = length, .around = 6},
        Material::plain(CORD)));
    // Half its length down, so that its upper end is at the hook.
    cord.set_position({0.0f, -length * 0.5f, 0.0f});
    cord.set_casts_shadow(false);
    body_ = &swing_->add(make_model(kind_.model));
    body_->set_name("Body");
    body_->set_position({0.0f, -DROP_M, 0.0f});
    body_->set_scale(SIZE);
    body_->visit([](Node& node) {
        if (auto* visual = as<Visual>(&node))
            visual->set_casts_shadow(false);
    });
    // Either mouth may be missing from a model; show_state() checks for that.
    mouth_flat_ = body_->find_below("MouthFlat");
    mouth_smile_ = body_->find_below("MouthSmile");

    words_ = &make<WorldText>("Words");
    words_->set_position(WORDS_AT);
    words_->set_font_size(48.0f);
    words_->set_pixel_size(0.0016f);
    words_->set_outline(4.0f, INK);
    words_->set_faces_camera(true);
    words_->set_on_top(true);
    words_->set_transparency(1.0f);
}

void WeatherDoll::ready() {
    show_state(false);
    defer([this] { refresh_owned(); });
}

// The kind needs at least one wish, and words_ are picked by the same index, so both lists must be
// equally long.
const std::string& WeatherDoll::current_wish() const {
    return kind_.wishes[state_];
}

// A doll the shop does not list counts as owned and simply hangs there; without a shop none does.
// Nothing happens unless the answer has changed.
void WeatherDoll::refresh_owned() {
    const ShopService* shop = gameplay_.shop;
    const bool owned = shop && (shop->owns(kind_.id) || !shop->item(kind_.id));
    if (owned == owned_)
        return;
    owned_ = owned;
    set_visible(owned);
    if (owned) {
        join_inspection();
        // A saved wish the kind no longer has falls back to the first one.
        const auto saved = std::ranges::find(kind_.wishes, shop->doll_wish(kind_.id));
        state_ = saved == kind_.wishes.end()
                     ? 0
                     : static_cast<std::size_t>(saved - kind_.wishes.begin());
        show_state(false);
        // A doll without a wish keeps silent here, or it would wipe out what another doll has
        // already asked for.
        if (!current_wish().empty())
            ask_sky(true);
    } else if (!current_wish().empty()) {
        // Reset first, since ask_sky() passes on the current wish: the sky is now released from
        // it.
        state_ = 0;
        ask_sky(false);
    }
}

// Registers once and stays registered, so the tap itself checks that the doll is still owned.
void WeatherDoll::join_inspection() {
    Inspection* inspection = gameplay_.inspection;
    if (registered_ || !inspection)
        return;
    registered_ = true;
    InspectionTarget target;
    target.target_id = kind_.id;
    target.display_name = kind_.name;
    target.order_index = 96;
    target.node_path = name();
    target.focus_on_tap = false;
    // Measured from the hook: the touch box reaches from 0.52 to 0.94 m below it, around the body.
    target.bounds_center = {0.0f, -0.73f, 0.0f};
    target.bounds_size = {0.3f, 0.42f, 0.24f};
    target.focus_point = {0.0f, -0.7f, 0.0f};
    target.framing_size_override = {0.8f, 0.8f, 0.1f};
    target.view_direction = {0.0f, 0.0f, 1.0f};
    target.framing_padding = 1.2f;
    inspection->register_target(std::move(target));
    inspection->answer_for(kind_.id, *this, {.tapped = [this] {
                               if (owned_)
                                   tap();
                           }});
}

void WeatherDoll::ask_sky(bool immediate) {
    if (auto* sky = gameplay_.world->find<SkyClock>("SkyClock"))
        sky->set_wish(weather_named(current_wish()), immediate);
}

// After the last wish comes the first again. The others give way without speaking to the sky, so
// this doll's request is the only one it gets.
void WeatherDoll::tap() {
    state_ = (state_ + 1) % kind_.wishes.size();
    if (!current_wish().empty()) {  // only one asks at a time
        tree()->tell<WeatherDoll>(GROUP, [this](WeatherDoll& other) {
            if (&other != this)
                other.let_be();
        });
    }
    ask_sky(false);
    gameplay_.shop->set_doll_wish(kind_.id, current_wish());
    show_state(true);
    asked.emit(current_wish());
}

// Asks nothing of the sky, because the doll that took over does. A doll without a wish stays still
// and says nothing.
void WeatherDoll::let_be() {
    if (current_wish().empty())
        return;
    state_ = 0;
    gameplay_.shop->set_doll_wish(kind_.id, "");
    show_state(true);
}

void WeatherDoll::show_state(bool animate) {
    // Without the check for empty, a kind that has no upside-down wish would hang on its head
    // whenever it asks for nothing.
    const float roll = current_wish() == kind_.upside_down && !current_wish().empty() ? PI : 0.0f;
    // Two turns at once would pull the body to and fro. The new one starts from the angle reached
    // so far, so quick taps make no jump.
    if (turn_)
        turn_->stop();
    if (animate) {
        turn_ = tween();
        turn_->run(TURN_S, Ease::back_out, [this, from = body_->rotation().z, roll](float t) {
            body_->set_rotation({0.0f, 0.0f, lerp(from, roll, t)});
        });
        // Starts the wide swing anew, and the time in which process() keeps the words in view.
        since_kick_s_ = 0.0f;
        say(kind_.words[state_]);
    } else {
        body_->set_rotation({0.0f, 0.0f, roll});
    }
    if (mouth_flat_)
        mouth_flat_->set_visible(current_wish().empty());
    if (mouth_smile_)
        mouth_smile_->set_visible(!current_wish().empty());
}

void WeatherDoll::say(const std::string& words) {
    // The words stay for 1.8 s, so that with both fades they last exactly SPEAKS_S, as process()
    // expects.
    constexpr float IN_S = 0.2f, OUT_S = 0.5f, STAYS_S = SPEAKS_S - IN_S - OUT_S;
    words_->set_text(words);
    if (speech_)
        speech_->stop();
    speech_ = tween();
    speech_->run(IN_S, Ease::linear, [this](float t) { words_->set_transparency(1.0f - t); });
    speech_->wait(STAYS_S).run(OUT_S, Ease::linear,
                               [this](float t) { words_->set_transparency(t); });
}

// It hangs at the side, where an upright phone's picture ends.
void WeatherDoll::keep_words_in_view() {
    constexpr float EDGE_PT = 12.0f;
    const Camera* camera = world() ? world()->camera() : nullptr;
    // Always from the resting place, not from where the words were moved last, or the shifts would
    // add up.
    const Vec3 at = to_global(WORDS_AT);
    if (!camera || !words_->mesh() || camera->behind(at))
        return;
    const Vec3 aside =
        camera->global_transform().basis.x * (words_->mesh()->bounds().size().x * 0.5f);
    const float left = camera->project(at - aside).x, right = camera->project(at + aside).x;
    const float edge = Tokens::pt(*this, EDGE_PT), end = tree()->content_size().x - edge;
    const float off = std::max(edge - left, 0.0f) - std::max(right - end, 0.0f);
    // The text is two `aside` wide, which turns pixels into metres: 200 px wide and 20 px over the
    // edge gives 0.2 of `aside`, again 20 px.
    words_->set_global_position(at + aside * (2.0f * off / (right - left)));
}

void WeatherDoll::process(double dt) {
    const auto seconds = static_cast<float>(dt);
    poll_s_ -= seconds;
    if (poll_s_ <= 0.0f) {
        poll_s_ = POLL_S;
        refresh_owned();
    }
    if (!owned_)
        return;
    // It swings wide after a touch, then hardly; so little need not be drawn in every frame.
    constexpr float CALM_AFTER_S = 4.0f, STEP_S = 0.1f;
    const float before = since_kick_s_;
    since_kick_s_ += seconds;
    if (since_kick_s_ < SPEAKS_S)
        keep_words_in_view();
    // Once calm, the swing is drawn only when a tenth of a second is crossed: 4.31 to 4.33 is
    // passed over, 4.39 to 4.41 is not.
    if (since_kick_s_ > CALM_AFTER_S &&
        std::floor(before / STEP_S) == std::floor(since_kick_s_ / STEP_S))
        return;
    // Four times as wide right after a touch, and within half a percent of the small swing after 4
    // s.
    const float kick = 1.0f + 3.0f * std::exp(-1.6f * since_kick_s_);
    swing_->set_rotation({std::sin(1.3f * since_kick_s_ + 1.0f) * 0.02f * kick, 0.0f,
                          std::sin(1.9f * since_kick_s_) * 0.035f * kick});
}
