/*
 * Keeps settings as a JSON object of sections, parsed from a text file on construction and written
 * back whole by `save`. Reading goes line by line and hands each good line to `set`, so a null
 * value in the file removes a key just as a call would, and a section that loses its last key goes
 * too. Two flags carry trouble from reading to saving: `locked_` for a file that is there but
 * would not open, `damaged_` for lines left out. `save` settles both before it replaces the file.
 */
#include "platform/device/settings_file.h"

#include <cerrno>
#include <optional>
#include <utility>

#include "platform/base/log.h"
#include "platform/base/text.h"

namespace {

// A name stands as it is unless that could be misread; then it is written as JSON text.
std::string written_name(std::string_view name) {
    // Edge spaces would be trimmed away, `;` would make the line a remark, and `=` or `]` would
    // end the name early. So `a=b` is written as `"a=b"`, quotes included.
    const bool plain = !name.empty() && trim(name) == name && name.front() != '"' &&
                       name.front() != '[' && name.front() != ';' &&
                       name.find_first_of("=]\n\r") == std::string_view::npos;
    return plain ? std::string(name) : Json(name).dump();
}

// Undoes `written_name`: a leading quote means JSON text, which must parse as such, and anything
// else is the name itself.
std::optional<std::string> read_name(std::string_view text) {
    text = trim(text);
    if (text.empty() || !valid_utf8(text))  // such a name could be written but never read again
        return std::nullopt;
    if (text.front() != '"')
        return std::string(text);
    const Json::Parsed parsed = Json::parse(text);
    return parsed.ok && parsed.value.is_text() ? std::optional(parsed.value.to_text())
                                               : std::nullopt;
}

// Where the name ends: at the first `=` that does not stand inside quotes.
std::size_t name_end(std::string_view line) {
    // In `"a=b"=1` the first `=` lies inside the quotes, so the answer is 5. A backslash inside
    // quotes skips the character after it, or `\"` would seem to close the name.
    bool quoted = false;
    const bool starts_quoted = !line.empty() && line.front() == '"';
    for (std::size_t i = 0; i < line.size(); ++i) {
        if (quoted && line[i] == '\\')
            ++i;
        else if (starts_quoted && line[i] == '"')
            quoted = !quoted;
        else if (line[i] == '=' && !quoted)
            return i;
    }
    return std::string_view::npos;
}

}  // namespace

SettingsFile::SettingsFile(std::string path, Files files) : path_(std::move(path)), files_(files) {
    if (const FileResult result = read(); locked_)
        log_warning(result.error);
}

FileResult SettingsFile::read() {
    std::string text;
    FileResult result = files_.read(path_, text);
    was_read_ = result.ok;
    // A missing file is no fault: it locks nothing, and the first save creates it.
    locked_ = !result && result.code != ENOENT;
    if (result)
        read(text);
    return result;
}

void SettingsFile::read(std::string_view text) {
    std::optional<std::string> section;
    int number = 0;
    for (std::string_view line : split(text, '\n')) {
        ++number;
        line = trim(line);
        if (line.empty() || line.front() == ';')
            continue;
        bool fine = false;
        if (line.front() == '[') {
            // A header that cannot be read leaves no section at all, so the keys below it are left
            // out too instead of landing in the section before.
            section =
                line.back() == ']' ? read_name(line.substr(1, line.size() - 2)) : std::nullopt;
            fine = section.has_value();
        } else if (const std::size_t end = name_end(line); end != std::string_view::npos) {
            const std::optional<std::string> key = read_name(line.substr(0, end));
            Json::Parsed value = Json::parse(line.substr(end + 1));
            fine = section && key && value.ok;
            if (fine)
                set(*section, *key, std::move(value.value));
        }
        damaged_ |= !fine;
        if (!fine)
            log_warning(path_ + ":" + std::to_string(number) + ": cannot be read and is left out");
    }
}

Json SettingsFile::get(std::string_view section, std::string_view key, Json fallback) const {
    const Json* value = sections_[section].find(key);
    return value ? *value : fallback;
}

bool SettingsFile::has(std::string_view section, std::string_view key) const {
    return sections_[section].contains(key);
}

void SettingsFile::set(std::string_view section, std::string_view key, Json value) {
    if (!value.is_null()) {
        sections_.edit(section).set(key, std::move(value));
    } else if (has(section, key)) {
        sections_.edit(section).erase(key);
        if (sections_[section].empty())
            sections_.erase(section);
    }
}

FileResult SettingsFile::save() {
    if (locked_) {
        // What was set so far is lifted out, the file is read into the empty object, and then the
        // newer values go on top: `a=1` in the file and 2 set meanwhile end as 2.
        const Json since = std::exchange(sections_, Json::object());
        const FileResult result = read();
        for (const auto& [section, keys] : since.entries())
            for (const auto& [key, value] : keys.entries())
                set(section, key, value);
        // The lock ends if the file opened this time, or if it counts as never readable and could
        // be put aside. Otherwise the error goes back, and the values stay in memory for the next
        // try.
        if (locked_ && !(files_.never_readable(path_) && files_.put_aside(path_)))
            return result;
        locked_ = false;
    }
    if (damaged_) {
        // The lines left out are not in `sections_`, so writing would lose them. If the old file
        // cannot be kept, nothing is written and the flag stays for the next save.
        if (const FileResult kept = files_.keep_aside(path_); !kept)
            return kept;
        damaged_ = false;
    }
    std::string text;
    for (const Json::Entry& section : sections_.entries()) {
        if (!text.empty())
            text += '\n';
        text += '[' + written_name(section.key) + "]\n";
        for (const Json::Entry& entry : section.value.entries())
            text += written_name(entry.key) + '=' + entry.value.dump() + '\n';
    }
    return files_.replace(path_, text);
}
