/*
 * Declares a close-up tool that passes its work on to the garden and reads the wallet from the
 * session. It keeps no state of its own beyond the two references, which the methods test before
 * use.
 */
#pragma once

#include "platform/tree/object.h"
#include "room/room_neighbours.h"

class GameSession;
class GardenService;

// Waters the peanut plant for a golden drop.
class WaterTool final : public CloseUpTool {
public:
    WaterTool(GardenService& garden, GameSession& session);

    [[nodiscard]] std::string icon() const override { return "water"; }
    [[nodiscard]] bool spends_drop() const override { return true; }
    [[nodiscard]] bool enabled(const std::string& target_id) const override;
    [[nodiscard]] int wait_s(const std::string& target_id) const override;
    void run(const std::string& target_id) override;

private:
    Ref<GardenService> garden_;
    Ref<GameSession> session_;
};
