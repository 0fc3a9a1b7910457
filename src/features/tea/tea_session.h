#pragma once

#include <array>
#include <optional>
#include <vector>

#include "core/setting.h"
#include "features/tea/tea_table.h"
#include "platform/space/camera.h"

class TeaFx;
class TeaPour;

// What one finger does with the cups and the pot: touch the tea, stir it, drink, carry the pot and
// pour. It knows nothing of how far the ceremony has come.
class TeaSession final : public Node, public TeaSessionSignals {
public:
    enum class Mode { IDLE, CUP, POT, DRAG };
    enum class Pouring {
        HOLD,  // the pot stands at a cup, and tips while it is held
        DRAG,  // it is carried to a cup, and tips by itself
    };
    struct Things {
        std::vector<TeaFx*> cups;  // the player's first; each below its own cup
        TeaPour* stream = nullptr;
        SpaceNode* pot = nullptr;  // what carries the pot; its origin is where it tips
    };
    explicit TeaSession(Things things, Pouring pouring = Pouring::DRAG);

    void place_pot(const std::array<Transform, 2>& spots, const Transform& home);

    // Points in content units.
    void handle_input(const InputEvent& event);
    void press(Vec2 point);
    void move(Vec2 point);
    void release();
    void go_on(Vec2 point);  // after a release that the finger did not mean
    [[nodiscard]] bool hit_pot(Vec2 point) const;
    [[nodiscard]] std::optional<std::size_t> cup_at(Vec2 point) const;

    [[nodiscard]] Vec3 pot_centre() const;
    [[nodiscard]] float fill_rate(std::size_t cup) const;  // per second at full flow
    static constexpr Setting<bool> SIP_TO_EMPTY{"tea", "sip_to_empty", true};
    [[nodiscard]] static float sip_floor();
    [[nodiscard]] Mode mode() const { return mode_; }
    [[nodiscard]] bool drinking() const { return drinking_; }
    [[nodiscard]] std::optional<TeaCup> pot_over() const;

    Signal<TeaCup> cup_full, pot_latched;
    Signal<> pot_picked_up;

protected:
    void process(double dt) override;

private:
    [[nodiscard]] const SpaceNode& cup(std::size_t index) const;
    [[nodiscard]] std::optional<Ray> ray(Vec2 point) const;
    [[nodiscard]] Vec3 tea_point(std::size_t cup, Vec2 point) const;
    [[nodiscard]] Vec3 point_at(std::size_t cup, Vec2 point, float height) const;
    [[nodiscard]] bool inside(std::size_t cup, Vec3 point) const;
    [[nodiscard]] float angle_of(std::size_t cup, Vec3 point) const;
    [[nodiscard]] bool full(std::size_t cup) const;
    [[nodiscard]] const Transform& spot(std::size_t cup) const;  // home past the last one

    void stir_tea(Vec2 point);
    void drink(float dt);
    void stop_drinking();
    void swirl(float dt);

    void pick_up(Vec2 point);
    void follow_finger(Vec2 point);
    void send_pot(std::size_t to);
    void stand(float dt);
    void carry(float dt);
    void latch(std::optional<std::size_t> cup);
    [[nodiscard]] float pot_to(std::size_t cup) const;  // metres, as the player sees it
    [[nodiscard]] std::optional<std::size_t> nearest_cup() const;
    void tip(float wanted, float dt);
    [[nodiscard]] Transform tipped(const Transform& base, float near) const;
    void pour(std::optional<std::size_t> cup, float flow, float dt);
    void end_pour();

    const Things things_;
    const Pouring way_;
    std::array<Transform, 2> spots_;
    Transform home_;
    Mode mode_ = Mode::IDLE;

    // The finger.
    bool pressed_ = false;
    Mode released_ = Mode::IDLE;  // what it did before
    Vec2 rests_at_, last_;
    float rests_s_ = 0.0f;
    std::optional<std::size_t> cup_;  // that was touched last
    float angle_ = 0.0f, swirl_ = 0.0f, trail_ = 0.0f;
    bool drinking_ = false;

    // The pot.
    std::size_t at_cup_ = 0;  // as many as there are cups: at home
    float glide_ = 1.0f;      // 0 to 1
    Transform glide_from_;
    float tilt_ = 0.0f;  // radians
    std::optional<std::size_t> pours_into_;

    struct Carried {
        Ray sight;          // through the finger
        Vec3 finger, grip;  // on the plane in which it is carried, and where it was taken
        Vec3 place, start;
        Quat turn;
        float lift = 0.0f, snap = 0.0f;  // 0 to 1
        bool moved = false;
        std::optional<std::size_t> latched, latched_last;
        bool found_full = false;  // that cup, when the pot came to it
    } carried_;
};
