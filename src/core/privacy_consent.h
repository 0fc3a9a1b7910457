#pragma once

#include "core/setting.h"

// The player's answer to the privacy notice, kept on the device.
struct PrivacyConsent {
    static constexpr int VERSION = 1;  // a new version of the notice asks again

    static constexpr Setting<int> ACCEPTED{"legal", "accepted", 0};

    static bool accepted() { return ACCEPTED.get() >= VERSION; }
    static void accept() { ACCEPTED.set(VERSION); }
};
