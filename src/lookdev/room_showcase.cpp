/*
 * Arranges listed things at fixed places in debug runs where everything in the shop is unlocked.
 * `bind` hands the development rules a way to ask what has moved, then starts a sequence that
 * waits for the game to be initialized and applies the poses twice. Later questions are answered
 * by comparing nodes with their placement records, not with the table. This object and the
 * household must outlive both the hook and the sequence, which use them by pointer.
 */
#include "lookdev/room_showcase.h"

#include <cmath>

#include "core/game_session.h"
#include "features/edit_mode/room_things.h"
#include "features/household/household.h"
#include "features/shop/shop_service.h"
#include "platform/base/numbers.h"
#include "platform/device/arguments.h"
#include "platform/device/system_info.h"
#include "platform/space/space_node.h"
#include "room/inspection.h"
#include "room/placement.h"
#include "sky/candles.h"

namespace {

constexpr double SETTLES_S = 1.0;  // what comes late is put in its place too

// `at` is a position in the world, not relative to the parent; the yaw is in degrees around the
// upright axis and replaces the node's whole rotation.
struct Pose {
    const char* id;
    Vec3 at;
    float yaw_deg = 0.0f;
};
constexpr Pose POSES[]{
    {"plant", {-1.0f, 0.897f, -0.73f}},
    {"polaroid", {-0.28f, 0.703f, -0.62f}, 8},
    {"tin", {-0.36f, 0.703f, -0.69f}},
    {"shop_teapot_01", {-1.44f, 0.725f, -0.23f}, 25},
    {"cup", {-0.8f, 0.704f, 0.1f}},
    {"temp_record_player", {1.513f, 0.962f, -0.27f}, -90},
    {"photo_left", {-0.853f, 0.914f, -0.959f}, 12},
    {"shop_vase_wildflowers_01", {0.25f, 0.9f, -0.98f}},
    {"peanut", {0.65f, 0.9f, -0.995f}},
    {"photo_right", {1.095f, 0.919f, -0.959f}, -9},
    {"lamp", {-1.53f, 0.703f, 0.26f}},
    {"shop_candle_tray_01", {0.16f, 0.703f, -0.66f}},
    {"cushion_nest_01", {0.82f, 0.703f, 0.25f}},
    {"shop_wall_clock_01", {-1.82f, 1.716f, -0.313f}, 90},
    {"shop_wall_art_pair_02", {1.84f, 1.44f, 0.36f}, -90},
    {"shop_shelf_extra_01", {1.84f, 1.86f, 0.36f}, -90},
    {"shop_floor_rug_01", {0.0f, 0.0f, 1.0f}},
};
// The first keeps the place from a saved layout, if there is one. The second is put in place, but
// its visibility is left alone.
constexpr std::string_view PLAYER_MOVES = "temp_record_player", OWN_VISIBILITY = "polaroid";

}  // namespace

bool RoomShowcase::enabled() {
    return debug_build() && !arguments().has("--no-showcase") && ShopService::unlock_all();
}

void RoomShowcase::bind(Household& gameplay) {
    gameplay_ = &gameplay;
    if (!enabled())
        return;
    if (auto* rules = gameplay.modules->first_below<RulesDev>())
        rules->showroom_moved = [this] { return out_of_place(); };
    start(begin());
}

// Things that turn up within the second after the first pass are caught by the second one.
Sequence RoomShowcase::begin() {
    while (!gameplay_->initialized)
        co_await frames(1);
    co_await frames(3);
    apply();
    co_await seconds(SETTLES_S);
    apply();
}

std::vector<RulesDev::Moved> RoomShowcase::out_of_place() const {
    constexpr float LEAST_M = 0.02f;
    std::vector<RulesDev::Moved> all;
    for (const Pose& pose : POSES) {
        const auto* entry = gameplay_->inspection->find_target(pose.id);
        const auto* put = gameplay_->placement->thing(pose.id);
        // Things that are hidden, not found or without a recorded transform have nothing to be
        // compared with and are left out.
        if (!entry || !entry->node || !entry->node->visible_in_tree() || !put || !put->placement ||
            !put->placement->transform)
            continue;
        const float way =
            distance(entry->node->global_position(), put->placement->transform->origin);
        // Up to 2 cm counts as in place. Beyond that the way is told in whole centimetres: 0.034 m
        // becomes 3.
        if (way > LEAST_M) {
            const std::string& name = entry->target.display_name;
            all.push_back({pose.id, name.empty() ? pose.id : name,
                           static_cast<int>(std::lround(way * 100.0f))});
        }
    }
    return all;
}

void RoomShowcase::apply() {
    const Json& saved = gameplay_->session->view("layout")["items"];
    for (const Pose& pose : POSES) {
        const auto* entry = gameplay_->inspection->find_target(pose.id);
        if (!entry || !entry->node || (pose.id == PLAYER_MOVES && saved.contains(pose.id)))
            continue;
        entry->node->set_global_position(pose.at);
        entry->node->set_rotation({0.0f, radians(pose.yaw_deg), 0.0f});
        if (pose.id == OWN_VISIBILITY)
            continue;
        const std::string sold = gameplay_->things->catalog_of(pose.id);
        // Things with no catalogue entry are always shown; the others only if their item is to be
        // shown.
        entry->node->set_visible(sold.empty() || gameplay_->things->shows_item(sold));
    }
    if (auto* candles = gameplay_->world->first_below<Candles>())
        candles->burn_by_day = true;
}
