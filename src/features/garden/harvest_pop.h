#pragma once

#include <array>
#include <string>
#include <vector>

#include "features/garden/garden_signals.h"
#include "features/garden/plant_split.h"
#include "platform/space/visual.h"
#include "room/touch.h"

class CanvasLayer;
struct Household;

// The harvest by hand: a tap pulls one plant out of the earth, a swipe all that it passes. The
// first pull brings the whole crop into the wallet; the others only show their share.
class HarvestPop final : public Node,
                         public DirectHandler,
                         public HarvestPull,
                         public HarvestSignals {
public:
    static constexpr int PODS_PER_PLANT = 3;
    static constexpr const char* TARGET = "peanut";

    void bind(Household& gameplay);

    bool tap(Vec2 point) override;
    void begin_pointer(Vec2 point) override;
    bool drag_pointer(Vec2 point) override;
    bool end_pointer(bool cancelled) override;
    [[nodiscard]] bool has_pointer() const override { return swiped_; }

    [[nodiscard]] bool ripe() const override { return harvestable(); }
    void pull() override;  // all that are left, one after another
    [[nodiscard]] bool harvestable() const;
    [[nodiscard]] int remaining() const;
    [[nodiscard]] bool active() const;  // something is coming out of the earth

    void burst_at(int amount, Vec3 at);  // a present of peanuts
    static std::vector<int> split_shares(int total, int count);

    // The crow asks for it: a tap from across the room counts as well, and is enough for all.
    bool awaited = false;

protected:
    void process(double dt) override;

private:
    struct Plant {
        Vec3 foot;                   // in the room
        SpaceNode* pivot = nullptr;  // stands there; null once it is gone
        SpaceNode* body = nullptr;
        std::vector<MeshNode*> parts;
        bool taken = false;
        int share = 5;
        float pressed = 0.0f, press_to = 0.0f;  // by the finger, 0 to 1
        float pull_s = -1.0f;                   // since it was taken; -1: it stands
        bool out = false;                       // it has left the earth
        float roll = 0.0f, swing = 0.0f, swing_speed = 0.0f;
    };

    [[nodiscard]] SpaceNode* ripe_model() const;
    bool ensure_split();
    bool ensure_plants();
    void add_plant(SpaceNode& stage, const SplitPlant& split);
    void show_model(bool on);
    void clear_plants();
    void follow_planter(int stage, bool planted);

    [[nodiscard]] bool touch_allowed() const;
    [[nodiscard]] bool close_up() const;
    [[nodiscard]] bool in_planter(Vec2 point) const;
    [[nodiscard]] int band(Vec2 point) const;
    [[nodiscard]] int nearest_left(Vec2 point) const;
    [[nodiscard]] Vec2 on_screen(const Plant& plant, float above_m) const;

    bool pull_plant(int index);
    void pull_others();  // one after another
    void step(Plant& plant, float dt);
    void come_out(Plant& plant);
    void finish();
    void burst(Vec2 from, Vec2 top, int amount, int pods);
    [[nodiscard]] bool calm() const;

    Household* gameplay_ = nullptr;
    CanvasLayer* layer_ = nullptr;
    std::vector<Plant> plants_;      // from left to right
    std::vector<SplitPlant> split_;  // of the ripe model, for all crops
    Ref<SpaceNode> split_model_;
    bool committed_ = false;
    bool finishing_ = false;
    int pods_flown_ = 0;
    int pressed_ = -1;
    Vec2 last_point_ = Vec2::none();
    Vec2 pressed_at_ = Vec2::none();  // until the finger has moved from there
    bool swiped_ = false;
};
