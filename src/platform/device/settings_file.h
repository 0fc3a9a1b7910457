#pragma once

#include <string>
#include <string_view>

#include "platform/base/json.h"
#include "platform/device/files.h"

// Sections of keys with typed values, one `key=value` line each, the value written as JSON:
//
//     [display]
//     quality="smooth"
//
// Nothing in the file is ever evaluated. Lines that cannot be read are named in the log and
// skipped; the rest counts. The next save keeps such a file beside the new one.
class SettingsFile {
public:
    explicit SettingsFile(std::string path, Files files = Files());  // reads it at once

    [[nodiscard]] const std::string& path() const { return path_; }
    [[nodiscard]] bool was_read() const { return was_read_; }  // the file was there, and readable

    [[nodiscard]] Json get(std::string_view section, std::string_view key,
                           Json fallback = {}) const;
    [[nodiscard]] bool has(std::string_view section, std::string_view key) const;
    void set(std::string_view section, std::string_view key, Json value);  // null removes the key

    // Objects in file order: one section's keys, or all sections with theirs.
    [[nodiscard]] const Json& section(std::string_view name) const { return sections_[name]; }
    [[nodiscard]] const Json& sections() const { return sections_; }
    void erase_section(std::string_view name) { sections_.erase(name); }

    // Replaces the file as one step. One that is there but could not be read when the app started
    // is read now: what was set since then stands above it. While it cannot, nothing is written.
    FileResult save();

private:
    FileResult read();
    void read(std::string_view text);

    std::string path_;
    Files files_;
    Json sections_ = Json::object();
    bool was_read_ = false, locked_ = false;
    bool damaged_ = false;  // and stands there as it was
};
