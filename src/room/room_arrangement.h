#pragma once

#include <string>
#include <utility>
#include <vector>

#include "platform/base/vec.h"

// What stands in the room when a player first opens it. Objects come in the order in which they
// are built: one that hangs under another comes after it.
struct RoomArrangement {
    struct Object {
        std::string name;   // what the game calls it
        std::string model;  // "assets/generated/props/lamp"
        std::string under;  // the name of another object; empty: the room itself
        Vec3 position;
        float yaw_deg = 0.0f;
        Vec3 scale = Vec3::all(1.0f);
        std::vector<std::string> hidden;                    // nodes of the model
        std::vector<std::pair<std::string, float>> shapes;  // blend shapes of all its meshes
        std::vector<std::string> shadowless;                // nodes of the model
        bool shown = true;
        bool casts_shadow = true;
        bool stands = true;  // on something, which it darkens softly under its foot
    };
    struct Seat {
        Vec3 eye, look_at;
        float fov_deg = 50.0f;  // vertical
    };

    Seat seat;  // where the player sits
    std::vector<Object> objects;

    // Reads data/scenes/main.json. What cannot be read is left out, with a line in the log.
    static RoomArrangement read();
};
