#include "features/garden/plant_care.h"

#include "core/game_session.h"
#include "features/gameplay/gameplay.h"
#include "features/garden/garden_service.h"
#include "features/garden/peanut_planter.h"
#include "features/sparkle/stone_counter.h"
#include "features/touch/world_interactions.h"
#include "platform/base/text.h"
#include "platform/canvas/containers.h"
#include "platform/canvas/label.h"
#include "platform/canvas/picture_box.h"
#include "platform/device/device.h"
#include "platform/space/camera.h"
#include "platform/space/space_world.h"
#include "room/inspection.h"
#include "room/navigation_hud.h"
#include "ui/stone_widget.h"
#include "ui/tokens.h"

using Tokens::pt;

void PlantCare::bind(Gameplay& gameplay) {
    gameplay_ = &gameplay;
    join_group(HarvestSignals::GROUP);
    gameplay.interactions->add_direct_handler(*this);
    gameplay.interactions->harvest = this;
    if (gameplay.inspection)
        gameplay.inspection->answer_for(TARGET, *this, {.tool = this});
    gameplay.peanuts_given.connect(this, &PlantCare::show_peanuts);
}

bool PlantCare::enabled(const std::string&) const {
    const GardenStatus plant = gameplay_->garden->status();
    return !watering_ && plant.planted && !plant.ready && plant.seconds_to_water <= 0 &&
           gameplay_->session->view("wallet")["golden_drops"].to_int() > 0;
}

int PlantCare::wait_s(const std::string&) const {
    const GardenStatus plant = gameplay_->garden->status();
    return plant.ready ? 0 : static_cast<int>(plant.seconds_to_water);
}

void PlantCare::run(const std::string&) {
    while (gameplay_->form_drop()) {  // what waits to be seen counts as well
    }
    StoneWidget& counter = *gameplay_->stone_counter->widget;
    auto* hud = gameplay_->world->find<NavigationHud>("NavigationHUD");
    watering_ = true;
    if (hud)
        hud->pay_into_primary();
    counter.spend(1, hud ? hud->primary_centre() : counter.target_position(),
                  [this, hud, &counter] {
                      watering_ = false;
                      if (!gameplay_->garden->water().ok)
                          counter.spend_undo();
                      if (hud)
                          hud->primary_landed();
                  });
}

bool PlantCare::ripe() const {
    return gameplay_->garden->status().ready;
}

void PlantCare::pull() {
    const GardenResult harvest = gameplay_->garden->harvest();
    if (!harvest.ok)
        return;
    device().vibrate(20, 0.4f);
    show_peanuts(harvest.peanuts_earned, gameplay_->planter->to_global({0.0f, 0.2f, 0.0f}));
    pulled.emit(gameplay_->planter->global_position());
    start(let_pods_fly());
}

Sequence PlantCare::let_pods_fly() {
    constexpr int PODS = 9;  // three plants with three each
    co_await seconds(0.2);
    for (int pod = 0; pod < PODS; ++pod) {
        pod_flown.emit(pod);
        co_await seconds(0.06);
    }
    co_await seconds(0.3);
    finished.emit();
}

bool PlantCare::tap(Vec2 point) {
    const Inspection* inspection = gameplay_->inspection;
    if (!inspection || (inspection->active_id != TARGET && !awaited) ||
        inspection->target_at(point) != TARGET || !ripe())
        return false;
    pull();
    return true;
}

// "+20" and a peanut, rising from where they come from.
void PlantCare::show_peanuts(int amount, Vec3 from) {
    const Camera* camera = SpaceWorld::of(*gameplay_->world).camera();
    if (!camera || camera->behind(from))
        return;
    auto& row = gameplay_->stone_counter->make<Row>("Peanuts");
    row.set_pointer_mode(PointerMode::IGNORE);
    row.set_gap(pt(*this, 6.0f));
    auto& text = row.make<Label>("Amount", format("+%d", amount));
    text.set_font_size(Tokens::pt_whole(*this, Tokens::TYPE.large));
    text.set_color(Tokens::ON_ROOM);
    text.set_outline(pt(*this, 3.0f), Tokens::SPEECH_OUTLINE);
    auto& peanut = row.make<PictureBox>("Peanut", Graphic(Icon::load("ui/icons/peanut")));
    peanut.set_min_size(Vec2{1.0f, 1.0f} * pt(*this, Tokens::ICON.counter));
    const Vec2 size = row.natural_size(), place = camera->project(from) - size / 2.0f;
    row.set_rect({place, size});
    row.tween()->run(1.6f, Ease::quad_out, [&row, place, rise = pt(*this, 64.0f)](float t) {
        row.set_position(place - Vec2{0.0f, rise * t});
    });
    row.fade_to(0.0f, 0.5f)->delay(1.1f).call([&row] { row.free_later(); });
}
