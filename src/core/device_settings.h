#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "platform/device/settings_file.h"

// Choices that belong to the device rather than to the player's profile. One shared instance reads
// the file once and writes the whole of it back with every change.
class DeviceSettings {
public:
    static std::string default_path();  // device_settings.cfg in the player's folder
    static DeviceSettings& shared();
    // A harness keeps its settings elsewhere; from then on that is the shared instance.
    static DeviceSettings& use_path(std::string path);

    // Called after each `set_value` on the shared instance, before the file is written.
    static std::function<void(std::string_view section, std::string_view key)> on_change;

    explicit DeviceSettings(std::string path = default_path()) : file(std::move(path)) {}

    [[nodiscard]] const std::string& path() const { return file.path(); }
    [[nodiscard]] bool is_default() const { return path() == default_path(); }

    [[nodiscard]] Json get_value(std::string_view section, std::string_view key,
                                 Json fallback = {}) const;
    [[nodiscard]] bool has_value(std::string_view section, std::string_view key) const;
    [[nodiscard]] Json section(std::string_view name) const;  // empty when there is none

    enum class Save { now, later };  // later: with the next change that is saved now
    void set_value(std::string_view section, std::string_view key, Json value,  // null removes it
                   Save when = Save::now);
    void reset(std::string_view name = "");  // one section or all, but never what was imported
    int save();                              // 0, or the system's error number

    // Takes the keys of an older settings file over into `section`, once for ever. Keys that are
    // already set stay. Returns how many were copied.
    int import_legacy(std::string_view section, const std::string& legacy_path,
                      std::string_view legacy_section = "");

    SettingsFile file;
};
