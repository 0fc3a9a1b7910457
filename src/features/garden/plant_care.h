#pragma once

#include "platform/tree/node.h"
#include "room/thing_answers.h"

struct Household;
class WateringMode;

// What the player does for the peanut plant: a button brings the can when it is looked at
// closely.
class PlantCare final : public Node, public CloseUpTool {
public:
    static constexpr const char* TARGET = "peanut";

    void bind(Household& gameplay);

    [[nodiscard]] std::string icon() const override { return "water"; }
    [[nodiscard]] bool offered() const override;  // a ripe plant wants a hand, not a can
    [[nodiscard]] bool spends_drop() const override { return true; }
    [[nodiscard]] bool enabled(const std::string& target_id) const override;
    [[nodiscard]] int wait_s(const std::string& target_id) const override;
    void run(const std::string& target_id) override;

protected:
    void process(double dt) override;

private:
    Household* gameplay_ = nullptr;
    WateringMode* watering_ = nullptr;
    bool close_ = false;   // the plant fills the view
    bool paying_ = false;  // the drop is on its way
};
