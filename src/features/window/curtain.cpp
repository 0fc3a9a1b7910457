#include "features/window/curtain.h"

#include <algorithm>
#include <cmath>

#include "features/window/curtain_styles.h"
#include "platform/base/numbers.h"
#include "platform/space/model_library.h"
#include "platform/space/model_node.h"
#include "room/covers.h"

namespace {

// The pair's own space: the rod runs along x, each cloth is gathered at its outer end.
constexpr float GATHERED_M = 0.38f, DRAWN_M = 1.72f;
constexpr float GATHERED_AT = 1.53f, DRAWN_AT = 0.86f;
// The folded cloth ends at its outer and inner ring; drawn, the inner one is in the middle.
constexpr float OUTER_RING = 1.71f, INNER_RING = 1.4f;
constexpr float TOP_Y = 1.72f, HEM_Y = 0.02f, CLOTH_Z = 0.06f;

constexpr float HOOK_X = 1.66f;
const std::string ASSETS = "assets/generated/room_set/";

constexpr float SPAN = 0.7f;  // how far its middle goes
constexpr float TIED_BELOW = 0.08f, STILL_SPEED = 0.05f;
constexpr float OUT_OF_TIE_S = 0.12f, INTO_TIE_S = 0.35f;
constexpr float ROOM_M_PER_S = 0.5f;

float middle(float amount) {
    return lerp(GATHERED_AT, DRAWN_AT, amount);
}
float width(float amount) {
    return lerp(GATHERED_M, DRAWN_M, amount);
}

// Steps too small to be seen would have the cloth drawn anew in every frame.
float rounded(float value) {
    return std::round(value * 400.0f) / 400.0f;
}

// In wide steps: each time the bounds change, the whole room's things are listed anew.
float stepped(float metres) {
    constexpr float STEP_M = 0.1f;
    return std::ceil(metres / STEP_M) * STEP_M;
}

// How far `curtain_cloth` moves the cloth at most, nearly all of it into the room.
float blown_by(float wind, float billow, float gust) {
    const float folds = 1.45f * (0.036f * wind + 0.042f * gust) + 0.014f * wind,
                belly = 1.25f * (billow + 0.05f * gust);
    return folds + belly;
}

}  // namespace

Curtain::Curtain(SpaceNode& pair, bool left)
    : SpaceNode(left ? "Curtain_left" : "Curtain_right"),
      side_(left ? -1.0f : 1.0f),
      area_(&make<PickBox>("Area")) {
    const std::string which = left ? "left" : "right";
    cloth_ = pair.find_below<MeshNode>("Cloth_" + which);
    if (Node* own = pair.find_below("Tie_" + which))
        own->set_visible(false);  // each style brings its own
    for (std::size_t i = 0; i < rings_.size(); ++i)
        rings_[i] = pair.find_below<SpaceNode>("Ring_" + which + "_" + std::to_string(i));
    join_group(GROUP);
    if (cloth_) {
        linen_ = cloth_->mesh();
        cloth_->set_instance("side", side_);
        cloth_->set_instance("tied", 0.0f);  // it is told less wind instead
    }
    show();
}

void Curtain::set_amount(float amount, bool announce) {
    const float clamped = std::clamp(amount, 0.0f, 1.0f);
    if (clamped == amount_)
        return;
    amount_ = clamped;
    show();
    if (announce)
        curtain_moved.emit(amount_);
}

void Curtain::wear(const MaterialRef& cloth, const CurtainStyle& style) {
    weight_ = style.weight;
    length_ = style.length;
    if (!cloth_)
        return;
    cloth_->set_mesh(folded_cloth(style));
    cloth_->set_surface_material(0, cloth);
    tie_with(style);
    show();
}

MeshRef Curtain::folded_cloth(const CurtainStyle& style) const {
    const ModelRef model = style.fabric.model ? models().get(ASSETS + style.fabric.model) : nullptr;
    const int node = model ? model->find_node(left() ? "Cloth_left" : "Cloth_right") : -1;
    if (node < 0)
        return linen_;
    const int mesh = model->nodes[static_cast<std::size_t>(node)].mesh;
    return mesh < 0 ? linen_ : model->meshes[static_cast<std::size_t>(mesh)];
}

void Curtain::tie_with(const CurtainStyle& style) {
    const std::string wanted = style.tie ? style.tie : "";
    if (wanted == tie_model_)
        return;
    tie_model_ = wanted;
    for (Ref<SpaceNode>* old : {&tie_, &hook_}) {
        if (*old)
            (*old)->free_later();
        *old = {};
    }
    if (wanted.empty())
        return;
    const auto hang = [this](const std::string& model, Vec3 at) {
        SpaceNode& made = add(make_model(ASSETS + model));
        made.set_position(at);
        made.set_scale({-side_, 1.0f, 1.0f});
        return &made;
    };
    tie_ = hang(wanted, {side_ * style.tie_x, style.tie_y, CLOTH_Z});
    if (style.hook)
        hook_ = hang("holdback_01", {side_ * HOOK_X, style.tie_y, 0.0f});
}

void Curtain::show() {
    const float x = side_ * middle(amount_), wide = width(amount_);
    const float high = (TOP_Y - HEM_Y) * length_;
    area_->set_position({x, TOP_Y - high * 0.5f, CLOTH_Z});
    area_->size = {wide, high, 0.14f};
    // Taps are found by the window's own rays. Drawn, it makes way for whoever looks closely.
    constexpr float GATHERED = 0.02f;
    area_->layers = amount_ < GATHERED ? COVERS_LAYER : 0;
    for (std::size_t i = 0; i < rings_.size(); ++i) {
        if (!rings_[i])
            continue;
        const float share = static_cast<float>(i) / (rings_.size() - 1);
        const Vec3 at = rings_[i]->position();
        rings_[i]->set_position(
            {side_ * lerp(INNER_RING * (1.0f - amount_), OUTER_RING, share), at.y, at.z});
    }
    if (tie_)
        tie_->set_visible(tied_ > 0.5f);
    if (!cloth_)
        return;
    cloth_->set_shape("Close", amount_);
    cloth_->set_shape("Tied", tied_ * (1.0f - amount_));
    // A gathered cloth falls wide before its tie catches it; wind and storm swing it farther.
    const float reach = wide * 0.5f + 0.14f * tied_ + 0.05f + std::abs(sway_);
    constexpr float LEAST_M = 0.01f;  // a faint lift comes without new bounds
    const float deep = 0.1f + 0.2f * lift_;
    cloth_->set_bounds({{x - reach, HEM_Y - 0.02f, CLOTH_Z - deep},
                        {x + reach, TOP_Y + 0.03f, CLOTH_Z + deep + blown_ + 0.4f * lift_}},
                       LEAST_M + blown_ + swung_ + 0.66f * lift_);
}

bool Curtain::moving() const {
    return amount_ != last_amount_ || std::abs(sway_) > 0.002f || std::abs(sway_speed_) > 0.01f ||
           (tied_ > 0.0f && tied_ < 1.0f);
}

void Curtain::hang(const Air& air, float seconds) {
    const float moved = (amount_ - last_amount_) / std::max(seconds, 0.001f) * -SPAN * side_;
    last_amount_ = amount_;

    const bool rests = can_be_tied() && amount_ < TIED_BELOW && std::abs(moved) < STILL_SPEED;
    const float tied =
        move_toward(tied_, rests ? 1.0f : 0.0f, seconds / (rests ? INTO_TIE_S : OUT_OF_TIE_S));
    const float light = 1.0f / std::sqrt(weight_);
    const float lift_to = air.storm_lift * air.sway_share * light;
    lift_speed_ += (9.0f * (lift_to - lift_) - 2.2f * lift_speed_) * seconds;
    lift_ = std::clamp(lift_ + lift_speed_ * seconds, 0.0f, 1.1f);
    // The cloth swings back against the way it is drawn, and settles.
    const float sway_to = std::clamp(-0.07f * moved, -0.11f, 0.11f) * air.sway_share * light;
    sway_speed_ += (55.0f * (sway_to - sway_) - 6.5f * sway_speed_) * seconds;
    sway_ += sway_speed_ * seconds;

    const float spread = (0.55f + 0.45f * amount_) / weight_;  // a drawn one catches more
    const float wind = rounded((air.wind + std::min(0.6f * std::abs(moved), 0.5f)) * spread),
                billow = rounded(air.billow * spread), gust = rounded(air.gust);
    // A tied one only breathes, and its shadow may wait for longer.
    const float loose = 1.0f - 0.72f * tied, would = blown_by(wind, billow, gust) * loose;
    room_m_ = move_toward(room_m_, room_wanted_m_, ROOM_M_PER_S * seconds);
    const float free = would > room_m_ ? loose * room_m_ / would : loose;
    const float blown = stepped(std::min(would, room_m_));
    const float swung = stepped(std::abs(rounded(sway_)));
    const bool reshape = tied != tied_ || lift_ > 0.01f || blown != blown_ || swung != swung_;
    tied_ = tied;
    blown_ = blown;
    swung_ = swung;
    if (reshape)
        show();
    if (!cloth_)
        return;
    cloth_->set_instance("wind", wind * free);
    cloth_->set_instance("billow", billow * free);
    cloth_->set_instance("gust", gust * free);
    cloth_->set_instance("sway", rounded(sway_) * free);
    cloth_->set_instance("lift", rounded(lift_) * free * free);
}
