/*
 * Reads and writes small JSON notes through Files, and answers null for what is no usable note.
 */
#include "platform/device/native_notes.h"

#include "platform/device/files.h"
#include "platform/device/system_info.h"

Json read_native_note(const std::string& path) {
    constexpr std::size_t LONGEST = 64 * 1024;
    std::string text;
    if (!Files().exists(path) || !Files().read(path, text, LONGEST))
        return {};
    Json note = Json::parse(text).value;
    // Valid JSON of another kind, such as a list, counts as none.
    return note.is_object() ? note : Json();
}

bool write_native_note(const std::string& path, Json note) {
    note.set("process_id", process_id());
    return static_cast<bool>(Files().replace(path, note.dump()));
}
