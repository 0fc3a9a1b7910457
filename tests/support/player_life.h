#pragma once

#include <memory>

#include "core/game_session.h"
#include "features/garden/garden_service.h"
#include "features/shop/shop_service.h"
#include "features/sparkle/companionship.h"
#include "platform/tree/scene_tree.h"
#include "support/test_disk.h"

// A player with a clock and a disk of their own, who can close the app and open it again.
struct PlayerLife {
    static constexpr double MONDAY_NOON = 1'767'585'600;  // by the player's clock

    PlayerLife() { open_app(); }

    void open_app() {
        tree = std::make_unique<SceneTree>();
        auto opened = std::make_unique<GameSession>();
        opened->initialize(
            "profile.json", "", [this] { return now; },
            [] { return GameClock::Zone{480, "Asia/Shanghai"}; }, Files(disk));
        session = &tree->root().add(std::move(opened));
        garden = &service<GardenService>();
        shop = &service<ShopService>();
        companionship = &service<Companionship>();
    }
    template <typename T>
    T& service() {
        T& made = tree->root().make<T>("Service");
        made.bind_session(*session);
        return made;
    }

    // Writes into a section as nobody in the game would.
    void set(const char* section, const char* key, Json value) {
        Json changed = session->section(section);
        changed.set(key, std::move(value));
        session->commit_sections({{section, changed}});
    }
    [[nodiscard]] std::int64_t wallet(const char* key) const {
        return session->view("wallet")[key].to_int();
    }

    TestDisk disk;
    double now = MONDAY_NOON;
    std::unique_ptr<SceneTree> tree;
    GameSession* session = nullptr;
    GardenService* garden = nullptr;
    ShopService* shop = nullptr;
    Companionship* companionship = nullptr;
};
