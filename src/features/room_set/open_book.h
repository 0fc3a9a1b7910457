#pragma once

#include <array>
#include <memory>
#include <string_view>
#include <vector>

#include "platform/space/visual.h"

// The small book that the crow reads. It lies open or stands with its pages toward a reader, and
// its paper curls when a page turns. Whoever makes one frees it after `vanished`.
class OpenBook final : public SpaceNode {
public:
    static constexpr const char* GROUP = "mossglade_open_book";
    static constexpr float STANDING_SPREAD_DEG = 110.0f;
    static constexpr Vec2 SIZE{0.41f, 0.31f};  // metres, lying open

    // Pops up on a desk, its foot away from `facing`, and opens.
    void appear(Vec3 point, Vec3 facing);
    void vanish();

    void set_open(float amount, float seconds = 0.5f);  // 0 is shut
    void set_spread(float degrees);                     // between the covers; 30 to 180
    void stand_on(Vec3 foot, Vec3 toward_reader, float spread_deg = STANDING_SPREAD_DEG);
    void lay_flat();

    void page_grab();
    void page_drop();
    void turn_page();
    void page_curl(float progress);  // 0 lies on the right, 1 on the left

    [[nodiscard]] float open_amount() const { return open_amount_; }
    [[nodiscard]] bool standing() const { return standing_; }
    [[nodiscard]] Vec3 stand_face() const { return stand_face_; }  // level, toward the reader
    [[nodiscard]] Vec3 read_point() const;
    [[nodiscard]] Vec3 seat_point() const;
    [[nodiscard]] Vec3 seat_facing() const;
    [[nodiscard]] Vec3 leaf_corner(bool low = true) const;  // of the page that turns
    [[nodiscard]] SpaceNode* anchor(std::string_view name) const;

    // What the turning page is made of. Others may exchange them.
    MaterialRef paper_mat, ink_mat;

    Signal<> page_turned;
    Signal<> appeared;
    Signal<> vanished;

protected:
    void entered() override;

private:
    struct Line {  // of writing on the leaf
        float z, half_width, from, to;
    };
    struct Step {  // of the leaf's edge, from the spine outward
        Vec2 at;
        float angle;
    };
    using Curve = std::array<Step, 49>;

    void turn_half(float angle);
    void take_leaf();
    void build_leaf();
    [[nodiscard]] Curve bent(
        float low) const;  // low: 0 at the edge of the low corner, 1 at the other
    [[nodiscard]] float low_at(float z) const;
    void add_paper(Mesh& mesh) const;
    void add_ink(Mesh& mesh) const;
    void curl_to(float progress, float seconds);
    std::shared_ptr<Tween> begin();

    SpaceNode* model_ = nullptr;
    SpaceNode* right_half_ = nullptr;
    SpaceNode* leaf_ = nullptr;
    MeshNode* sheet_ = nullptr;
    SpaceNode* corners_[2] = {};  // low, high
    Vec3 right_base_;
    float angle_ = 0.0f;  // of the right half; half a turn is shut

    float open_amount_ = 1.0f, spread_ = 0.0f, curl_ = 0.0f;
    bool standing_ = false;
    Vec3 stand_at_, stand_face_{0.0f, 0.0f, 1.0f};
    float x0_ = 0.0f, x1_ = 0.0f, y0_ = 0.0f, z0_ = 0.0f, z1_ = 0.0f;
    bool bottom_is_z1_ = true;
    std::vector<Line> lines_;
    std::shared_ptr<Tween> turning_;
};
