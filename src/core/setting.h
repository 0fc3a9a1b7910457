#pragma once

#include <string>
#include <string_view>
#include <type_traits>

#include "core/device_settings.h"

// A choice that belongs to the device, as one row beside the feature that reads it:
//
//     constexpr Setting<bool> CALM_LIFE{"crow", "calm_life", true};
//
// A stored value of another kind counts as none. Texts are `Setting<std::string_view>`.
template <typename T>
struct Setting {
    using Value = std::conditional_t<std::is_same_v<T, std::string_view>, std::string, T>;

    const char* section;
    const char* key;
    T usual;

    [[nodiscard]] Value get() const { return get(usual); }
    // Where the usual value is known only while the app runs.
    [[nodiscard]] Value get(T otherwise) const {
        const Json stored = DeviceSettings::shared().get_value(section, key);
        if constexpr (std::is_same_v<T, bool>)
            return stored.to_bool(otherwise);
        else if constexpr (std::is_floating_point_v<T>)
            return static_cast<T>(stored.to_real(otherwise));
        else if constexpr (std::is_integral_v<T>)
            return static_cast<T>(stored.to_int(otherwise));
        else
            return stored.to_text(otherwise);
    }
    void set(T value) const { DeviceSettings::shared().set_value(section, key, value); }
};
