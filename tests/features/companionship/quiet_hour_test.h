/*
 * Opens a played room and gives tests a quiet hour in it: begin() asks for a mode and runs the
 * room until the session is ACTIVE, and ends gathers how sessions finished.
 */
#pragma once

#include <gtest/gtest.h>

#include "core/device_settings.h"
#include "features/companionship/companion_session.h"
#include "features/crow/crow_behavior.h"
#include "features/crow_anim/crow_animator.h"
#include "support/played_room.h"

// A quiet hour in the real room.
class QuietHourTest : public testing::Test, protected PlayedRoom {
protected:
    using Phase = CompanionSession::Phase;

    explicit QuietHourTest(double frame_s = 0.1)
        : PlayedRoom({.switches = {}, .tool_run = true, .frame_s = frame_s}) {
        meet();
    }
    // The shared settings outlive the room, so what is stored about a running hour is cleared for
    // the next test.
    ~QuietHourTest() override { DeviceSettings::shared().set_value("focus", "running", {}); }

    // Needed once for each opened game: it takes the pointers from the new gameplay and listens to
    // the new session, while ends keeps its earlier entries.
    void meet() {
        crow = gameplay->behavior;
        session = gameplay->companion_session;
        session->ended.connect([this](const CompanionSession::Result& result) {
            ends.push_back(result.mode + " " + result.reason);
        });
    }
    void kill_and_open() {
        open_again(End::KILLED);
        meet();
    }
    void begin(const char* mode) {
        // ASSERT_TRUE leaves with a bare return, so begin() has to stay void.
        ASSERT_TRUE(gameplay->companion_from_star(mode));
        ASSERT_TRUE(until([&] { return session->context().phase == Phase::ACTIVE; }, 30.0));
    }

    // How far from the player its beak points, in degrees.
    [[nodiscard]] float beak_aside() const {
        const Transform beak = crow->animator->beak_tip();
        const Vec3 way = (crow->viewer() - beak.origin).normalized();
        // Rounding can push the dot product past 1, where acos gives NaN, hence the clamp. 0 is
        // straight at the player, 90 is side-on.
        return degrees(std::acos(std::clamp(dot(beak.basis.z.normalized(), way), -1.0f, 1.0f)));
    }

    CrowBehavior* crow = nullptr;
    CompanionSession* session = nullptr;
    std::vector<std::string> ends;
};
