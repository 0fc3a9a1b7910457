#include "core/device_settings.h"

#include <memory>

#include "platform/device/folders.h"

namespace {

constexpr std::string_view MIGRATED = "_migrated";

std::unique_ptr<DeviceSettings> shared_settings;

}  // namespace

std::function<void(std::string_view, std::string_view)> DeviceSettings::on_change;

std::string DeviceSettings::default_path() {
    return user_path("device_settings.cfg");
}

DeviceSettings& DeviceSettings::shared() {
    return shared_settings ? *shared_settings : use_path(default_path());
}

DeviceSettings& DeviceSettings::use_path(std::string path) {
    shared_settings = std::make_unique<DeviceSettings>(std::move(path));
    return *shared_settings;
}

Json DeviceSettings::get_value(std::string_view section, std::string_view key,
                               Json fallback) const {
    return file.get(section, key, std::move(fallback));
}

bool DeviceSettings::has_value(std::string_view section, std::string_view key) const {
    return file.has(section, key);
}

Json DeviceSettings::section(std::string_view name) const {
    const Json& found = file.section(name);
    return found.is_object() ? found : Json::object();
}

void DeviceSettings::set_value(std::string_view section, std::string_view key, Json value,
                               Save when) {
    file.set(section, key, std::move(value));
    if (this == shared_settings.get() && on_change)
        on_change(section, key);
    if (when == Save::now)
        save();
}

void DeviceSettings::reset(std::string_view name) {
    const Json sections = file.sections();
    for (const auto& [section, keys] : sections.entries()) {
        if (section != MIGRATED && (name.empty() || section == name))
            file.erase_section(section);
    }
    save();
}

int DeviceSettings::save() {
    return file.save().code;
}

int DeviceSettings::import_legacy(std::string_view section, const std::string& legacy_path,
                                  std::string_view legacy_section) {
    const std::string marker = file_name_of(legacy_path);
    if (file.get(MIGRATED, marker).to_bool())
        return 0;
    int copied = 0;
    const SettingsFile legacy(legacy_path);
    for (const auto& [name, keys] : legacy.sections().entries()) {
        if (!legacy_section.empty() && name != legacy_section)
            continue;
        for (const auto& [key, value] : keys.entries()) {
            if (!file.has(section, key)) {
                file.set(section, key, value);
                ++copied;
            }
        }
    }
    file.set(MIGRATED, marker, true);
    save();
    return copied;
}
