#pragma once

#include "features/garden/garden_signals.h"
#include "platform/tree/node.h"
#include "room/thing_answers.h"
#include "room/touch.h"

class Gameplay;

// What the player does for the peanut plant: a button waters it when it is looked at closely, and a
// touch pulls it when it is ripe.
class PlantCare final : public Node,
                        public CloseUpTool,
                        public HarvestPull,
                        public DirectHandler,
                        public HarvestSignals {
public:
    static constexpr const char* TARGET = "peanut";

    void bind(Gameplay& gameplay);

    [[nodiscard]] std::string icon() const override { return "water"; }
    [[nodiscard]] bool offered() const override { return !ripe(); }  // then it wants a hand
    [[nodiscard]] bool spends_drop() const override { return true; }
    [[nodiscard]] bool enabled(const std::string& target_id) const override;
    [[nodiscard]] int wait_s(const std::string& target_id) const override;
    void run(const std::string& target_id) override;

    [[nodiscard]] bool ripe() const override;
    void pull() override;
    bool tap(Vec2 point) override;

    bool awaited = false;  // the crow asks for it: a tap from across the room counts as well

private:
    void show_peanuts(int amount, Vec3 from);
    Sequence let_pods_fly();

    Gameplay* gameplay_ = nullptr;
    bool watering_ = false;  // the drop is on its way
};
