#pragma once

#include <string>

#include "core/setting.h"

class SceneTree;

// A throwaway profile in which developers meet the game as a new player does, without touching
// their own. Never active in a release build.
struct Trial {
    static constexpr const char* KIND = "trial";
    // Whose profile the app opens with: "player", "demo" or `KIND`.
    static constexpr Setting<std::string_view> PROFILE{"launch", "profile", "player"};

    // Lets a harness see what happens without the developer panel.
    static bool assume_no_dev_tools;

    static bool active();
    static std::string folder();
    static std::string profile_path();
    static void clear();

    // Both build the room again at the end of the frame.
    static void enter(SceneTree* tree);
    static void leave(SceneTree* tree);  // back to the profile in use before

    // Drops the trial when no developer panel is there to leave it by.
    static bool leave_if_unreachable();
};
