#pragma once

#include <string>

// What the app can learn about where it runs.
struct SystemInfo {
    enum class Kind { LINUX, WINDOWS, MAC, ANDROID, IOS };

    Kind kind = Kind::LINUX;
    std::string name;     // "Linux", "Android"
    std::string version;  // of the system
    std::string model;    // of the device
    std::string locale;   // "zh_CN"

    [[nodiscard]] bool mobile() const { return kind == Kind::ANDROID || kind == Kind::IOS; }
};

// A test may set its own, to see how the game behaves on another device.
[[nodiscard]] const SystemInfo& system_info();
void set_system_info(SystemInfo info);

[[nodiscard]] int process_id();
// True in the builds that developers work with, unless they look at what players get.
[[nodiscard]] bool debug_build();
