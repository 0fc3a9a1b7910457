/*
 * Gives a usage archive out of the app in the way the platform has for it. share() first asks
 * allowed(), then follows kind(): it copies the file to the downloads, has the device show it, or
 * leaves a request note for the sheet. That last way is answered later through a second file,
 * which last_status() reads.
 */
#include "features/share/file_share.h"

#include <cstdlib>
#include <filesystem>

#include "platform/base/text.h"
#include "platform/device/device.h"
#include "platform/device/digest.h"
#include "platform/device/files.h"
#include "platform/device/folders.h"
#include "platform/device/native_notes.h"
#include "platform/device/system_info.h"

namespace {

constexpr std::size_t LONGEST_TITLE = 80;

// Makes paths comparable by their text: "usage/export/../a.zip" becomes "usage/a.zip" and no
// longer lies in the export folder. With the error code a failure does not throw.
std::filesystem::path plain(const std::string& path) {
    std::error_code none;
    return std::filesystem::absolute(path, none).lexically_normal();
}

std::string downloads() {
    // A variable that is unset or empty falls back on "/sdcard".
    const char* storage = std::getenv("EXTERNAL_STORAGE");
    return join_path(storage && *storage ? storage : "/sdcard", "Download");
}

std::string response_file() {
    return user_path("mossglade_share_response.json");
}

}  // namespace

std::string_view FileShare::kind() {
    switch (system_info().kind) {
        case SystemInfo::Kind::IOS:
            return "sheet";
        case SystemInfo::Kind::ANDROID:
            return "downloads";
        default:
            return "reveal";
    }
}

// The parent must be the export folder itself; a zip in a folder below it is refused.
bool FileShare::allowed(const std::string& path) {
    const std::filesystem::path file = plain(path);
    return file.extension() == ".zip" && file.parent_path() == plain(user_path("usage/export")) &&
           Files().exists(path) && !Files().is_folder(path);
}

bool FileShare::share(const std::string& path, std::string_view title) {
    if (!allowed(path))
        return false;
    if (kind() == "downloads")
        return save_copy(path, downloads());
    if (kind() == "reveal")
        return device().show_file(path);
    // Removed before the new request, or last_status() could report the answer to an earlier one.
    Files().remove(response_file());
    // True means that the request was written, not that anything was sent. The note carries the
    // bare file name, not the path.
    return write_native_note(user_path("mossglade_share_request.json"),
                             Json::object({{"id", secure_random_hex(12)},
                                           {"action", "share"},
                                           {"file", file_name_of(path)},
                                           {"title", first_code_points(title, LONGEST_TITLE)}}));
}

bool FileShare::save_copy(const std::string& path, const std::string& folder) {
    // Emptied first, so that a failed copy does not leave the name of an earlier one.
    saved_name.clear();
    const std::string name = file_name_of(path);
    if (!Files().is_folder(folder) || !Files().copy(path, join_path(folder, name)))
        return false;
    saved_name = name;
    return true;
}

std::string FileShare::last_status() {
    return read_native_note(response_file())["status"].to_text();
}
