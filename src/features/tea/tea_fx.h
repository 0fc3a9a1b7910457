#pragma once

#include <array>

#include "features/tea/tea_flowers.h"
#include "features/tea/tea_table.h"

class MeshNode;

// The tea in one cup: its level, what touches it, what floats on it and what rises from it.
class TeaFx final : public SpaceNode, public CupTea {
public:
    // `cup`: the model, which holds the disc `Tea` and the point `SteamAnchor`.
    explicit TeaFx(SpaceNode& cup);

    void add_flower(std::string_view kind, Vec2 spot) override;
    void set_flowers(std::string_view kind, int count = -1);  // -1: as many as suit it
    void clear_flowers() { flowers_.clear(); }
    void tint(std::string_view kind);  // or its season; an unknown one changes nothing
    [[nodiscard]] Color colour() const { return tea_->parameters().color("tea_color"); }

    // Points of the world, strengths from 0 to 1.
    void poke(Vec3 point, float strength = 1.0f);
    void set_pour(Vec3 point, float strength);  // for this frame

    [[nodiscard]] float shown_fill() const { return shown_fill_; }
    [[nodiscard]] float surface_y() const;                // in the world
    [[nodiscard]] float surface_radius() const;           // there too
    [[nodiscard]] float capacity() const;                 // cubic metres there
    [[nodiscard]] float now_s() const { return now_s_; }  // the clock that its ripples follow
    [[nodiscard]] bool calm() const;                      // nobody touches it, nothing flows

    float stir = 0.0f;
    bool steams = true;
    TeaFlowers::Style flower_style = TeaFlowers::Style::MODEL;
    // A cup that stands there for hours: left alone, it stops steaming and is drawn no more.
    bool rests = false;

    Signal<> flower_added;

protected:
    void ready() override;
    void process(double dt) override;

private:
    [[nodiscard]] float surface_height() const { return shape_.height_for(shown_fill_); }
    void steam_up(float wet, float dt);
    void show(float height);

    SpaceNode& cup_;
    SpaceNode* anchor_;  // of the steam
    MeshNode* disc_;
    const float disc_height_, disc_radius_;
    TeaCupShape shape_;
    MaterialRef tea_;
    TeaFlowers flowers_;

    struct Wisp {
        MeshNode* quad = nullptr;
        MaterialRef look;
    };
    std::array<Wisp, 2> wisps_;

    std::vector<Vec4> rings_{8, Vec4{0.0f, 0.0f, -10.0f, 0.0f}};  // x, z, when, how strong
    std::size_t next_ring_ = 0;
    Vec4 pour_;  // x, z, how strong
    float now_s_ = 0.0f;
    float seen_s_ = 0.0f;  // the moment that is drawn
    float calm_s_ = 0.0f;
    float shown_fill_ = 0.0f, shown_stir_ = 0.0f, shown_steam_ = 0.0f;
    float scatter_ = 0.0f, spin_ = 0.0f;
};

// A cup on its saucer, with its tea below it.
[[nodiscard]] std::unique_ptr<SpaceNode> make_tea_cup(TeaCup whose);
