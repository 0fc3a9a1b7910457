/*
 * Offers watering as a close-up tool. The garden's status is read afresh on each call, and the
 * tool is enabled when the plant is growing, no wait is left and the wallet holds a golden drop.
 */
#include "features/gameplay/close_up_tools.h"

#include "core/game_session.h"
#include "features/garden/garden_service.h"

WaterTool::WaterTool(GardenService& garden, GameSession& session)
    : garden_(&garden), session_(&session) {}

int WaterTool::wait_s(const std::string&) const {
    const GardenStatus plant = garden_ ? garden_->status() : GardenStatus();
    // 0 also stands for an empty or ripe planter, so enabled checks those cases itself.
    return plant.planted && !plant.ready ? static_cast<int>(plant.seconds_to_water) : 0;
}

bool WaterTool::enabled(const std::string& id) const {
    const GardenStatus plant = garden_ ? garden_->status() : GardenStatus();
    return plant.available && plant.planted && !plant.ready && wait_s(id) == 0 && session_ &&
           session_->view("wallet")["golden_drops"].to_int() > 0;
}

void WaterTool::run(const std::string&) {
    if (garden_)
        garden_->water();
}
