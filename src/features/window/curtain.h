#pragma once

#include <array>

#include "features/window/window_signals.h"
#include "platform/space/pick_box.h"
#include "platform/space/visual.h"

struct CurtainStyle;

// One of the window's two curtains: its cloth, its rings and its tie. It hangs from the model of
// the pair.
class Curtain final : public SpaceNode, public MovedCurtain {
public:
    static constexpr const char* GROUP = "mossglade_curtain";

    // What the air does to it; see `CurtainWind`.
    struct Air {
        float wind = 0.0f, billow = 0.0f, gust = 0.0f;
        float storm_lift = 0.0f;
        float sway_share = 1.0f;  // less with reduced motion
    };

    Curtain(SpaceNode& pair, bool left);

    // 0 is gathered at its side, 1 drawn across the glass.
    void set_amount(float amount, bool announce = true);
    [[nodiscard]] float amount() const override { return amount_; }
    void wear(const MaterialRef& cloth, const CurtainStyle& style);
    void hang(const Air& air, float seconds);  // swings, settles into its tie, comes out of it
    // It leans against what stands so far before it, and does not blow through.
    void leave_room_for(float metres) { room_wanted_m_ = metres; }
    static constexpr float BLOWS_M = 0.3f;  // into the room, at most

    // Something but the air moves it.
    [[nodiscard]] bool moving() const;

    [[nodiscard]] const PickBox& area() const { return *area_; }
    [[nodiscard]] bool left() const { return side_ < 0.0f; }

private:
    void show();
    [[nodiscard]] MeshRef folded_cloth(const CurtainStyle& style) const;
    void tie_with(const CurtainStyle& style);
    [[nodiscard]] bool can_be_tied() const { return tie_ != nullptr; }

    float side_;  // -1 left, 1 right
    Ref<MeshNode> cloth_;
    MeshRef linen_;  // the pair's own
    Ref<SpaceNode> tie_, hook_;
    std::string tie_model_;
    std::array<Ref<SpaceNode>, 9> rings_;
    PickBox* area_;

    float amount_ = 0.0f, last_amount_ = 0.0f;
    float tied_ = 1.0f;
    float sway_ = 0.0f, sway_speed_ = 0.0f;
    float lift_ = 0.0f, lift_speed_ = 0.0f;
    float blown_ = 0.0f, swung_ = 0.0f;  // into the room and along the rod, at most
    float room_m_ = BLOWS_M, room_wanted_m_ = BLOWS_M;
    float weight_ = 1.0f, length_ = 1.0f;
};
