#include "features/gameplay/gameplay.h"

#include <cassert>

#include "core/boot_mark.h"
#include "core/game_session.h"
#include "features/crow_anim/crow_animator.h"
#include "ui/privacy_notice.h"

void Gameplay::ready() {
    world = parent();
    session = world->find<GameSession>("GameSession");
    assert(session && "a room with a profile");
    boot_mark("scene_ready");
    defer([this] { initialize(); });
}

void Gameplay::initialize() {
    if (Node* crow = world->find("CrowAnchor/Crow"))
        animator = &crow->make<CrowAnimator>("CrowAnimator");
    boot_mark("crow_ready");

    boot_mark("room_ready");

    make<PrivacyNotice>("PrivacyNotice");
    boot_mark("ui_ready");

    initialized = true;

    boot_mark("game_ready");
    start(mark_first_frames());
}

Sequence Gameplay::mark_first_frames() {
    co_await seconds(0.0);
    co_await frames(3);
    boot_mark("first_frames");
}
