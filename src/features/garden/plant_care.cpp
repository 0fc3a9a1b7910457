/*
 * Lets the player pay one drop to water the peanut plant from its close-up. bind registers this
 * node as the tool for the target and creates the watering mode and its can. run sends the drop to
 * the button, and when it has landed and glowed, watering begins or the payment is undone. paying_
 * covers that whole stretch, so the button cannot be used twice.
 */
#include "features/garden/plant_care.h"

#include "core/game_session.h"
#include "features/garden/garden_service.h"
#include "features/garden/harvest_pop.h"
#include "features/garden/peanut_planter.h"
#include "features/garden/watering_can.h"
#include "features/garden/watering_mode.h"
#include "features/household/household.h"
#include "features/sparkle/companionship.h"
#include "features/sparkle/stone_counter.h"
#include "features/talk_scenes/room_director.h"
#include "room/inspection.h"
#include "room/navigation_hud.h"
#include "room/view_light.h"
#include "ui/stone_widget.h"

namespace {

constexpr double GLOWS_S = 0.35;  // the button that the drop has reached

}  // namespace

void PlantCare::bind(Household& gameplay) {
    gameplay_ = &gameplay;
    if (gameplay.inspection)
        gameplay.inspection->answer_for(TARGET, *this, {.tool = this});
    watering_ = &make<WateringMode>("WateringMode");
    watering_->bind(gameplay);
    gameplay.world->make<WateringCan>("WateringCan").bind(gameplay, *watering_);
    watering_->started.connect(this, [this] {
        gameplay_->planter->set_glow(false);
        gameplay_->director->report_scene_event("watering_started");
    });
    // Giving up the watering undoes the payment as well.
    watering_->cancelled.connect(this, [this] { gameplay_->stone_counter->widget->spend_undo(); });
}

bool PlantCare::offered() const {
    return !gameplay_->harvest->harvestable();
}

bool PlantCare::enabled(const std::string&) const {
    return !paying_ && !watering_->active() && gameplay_->garden->why_no_water().empty();
}

int PlantCare::wait_s(const std::string&) const {
    const GardenStatus plant = gameplay_->garden->status();
    // Fractions of a second are cut off: 90.7 becomes 90.
    return plant.ready ? 0 : static_cast<int>(plant.seconds_to_water);
}

void PlantCare::process(double) {
    const bool close = gameplay_->inspection && gameplay_->inspection->in_close_up(TARGET);
    // exchange stores the new state and yields the old one, so the light is touched only in the
    // frame where the close-up begins or ends.
    if (std::exchange(close_, close) == close)
        return;
    if (auto* light = gameplay_->world->find<ViewLight>("LightingRig/ViewLighting"))
        light->soften_outside(close);
}

void PlantCare::run(const std::string&) {
    while (gameplay_->companionship->form_drop()) {  // what waits to be seen counts as well
    }
    StoneWidget& counter = *gameplay_->stone_counter->widget;
    auto* hud = gameplay_->world->find<NavigationHud>("NavigationHUD");
    paying_ = true;
    if (hud)
        hud->pay_into_primary();
    // Without a navigation HUD the drop flies to the counter's own target position instead of the
    // button.
    counter.spend(1, hud ? hud->primary_centre() : counter.target_position(),
                  [this, hud, &counter] {
                      if (hud)
                          hud->primary_landed();
                      after(GLOWS_S, [this, &counter] {
                          // Cleared before the returns below, so that every outcome frees the
                          // button again.
                          paying_ = false;
                          if (watering_->active())
                              return;  // who could not wait has taken the can
                          // Who has gone back meanwhile is not fetched again.
                          if (!gameplay_->inspection->in_close_up(TARGET) || !watering_->begin())
                              counter.spend_undo();
                      });
                  });
}
