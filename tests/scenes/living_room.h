#pragma once

#include <gtest/gtest.h>

#include "platform/sound/sound_system.h"
#include "support/played_room.h"

struct RoomWithSound {
    SoundSystem sound{{.pace = SoundOptions::Pace::FRAMES}};
};

// The played room with its crow and its sounds. Nobody asks the crow to talk.
class LivingRoom : public testing::Test, protected RoomWithSound, protected PlayedRoom {
protected:
    LivingRoom()
        : PlayedRoom({.switches = {},
                      .tool_run = true,
                      .screen = {844.0f, 390.0f},
                      .frame_s = 1.0 / 30.0}) {
        room->find("CrowAnchor/Crow")->set_visible(true);
    }
};
