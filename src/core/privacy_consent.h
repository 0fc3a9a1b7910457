#pragma once

#include "core/device_settings.h"

// The player's answer to the privacy notice, kept on the device.
struct PrivacyConsent {
    static constexpr int VERSION = 1;  // a new version of the notice asks again

    static bool accepted() {
        return DeviceSettings::shared().get_value("legal", "accepted").to_int() >= VERSION;
    }
    static void accept() { DeviceSettings::shared().set_value("legal", "accepted", VERSION); }
};
