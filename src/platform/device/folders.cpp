/*
 * Finds the player's folder and the app's data folder, and reads the app's JSON files from the
 * latter. native() is asked first; the environment and the program's own place count only if it
 * names no folder. What was found is kept in static variables, so a later change of the
 * environment does not move it. project_setting() rests on read_data(), and that on data_folder().
 */
#include "platform/device/folders.h"

#include <pwd.h>
#include <unistd.h>

#include <climits>
#include <cstdlib>

#include "platform/base/log.h"
#include "platform/base/text.h"
#include "platform/device/arguments.h"
#include "platform/device/files.h"
#include "platform/device/native.h"

namespace {

constexpr const char* APP_FOLDER = "mossglade";
constexpr const char* PROJECT_FILE = "project.json";

// A relative HOME would depend on where the app was started, so the user database is asked
// instead, and /tmp is the last resort.
std::string home_folder() {
    const char* home = std::getenv("HOME");
    if (home && *home == '/')
        return home;
    const passwd* user = ::getpwuid(::getuid());
    return user && user->pw_dir && *user->pw_dir ? user->pw_dir : "/tmp";
}

std::string find_user_folder() {
    if (std::string folder = native().user_folder(); !folder.empty())
        return folder;
    const char* data_home = std::getenv("XDG_DATA_HOME");  // counts only when absolute
    const std::string base =
        data_home && *data_home == '/' ? std::string(data_home) : home_folder() + "/.local/share";
    return join_path(base, APP_FOLDER);
}

// Beside the program or above it (a build tree), or where packages put it.
std::string find_data_folder() {
    if (std::string folder = native().data_folder(); !folder.empty())
        return folder;
    char program[PATH_MAX];
    // readlink() puts no zero at the end, so its count has to give the length. Without such a link
    // it returns -1, and the empty folder skips the search upwards.
    const ssize_t length = ::readlink("/proc/self/exe", program, sizeof program);
    const Files files;
    std::string folder = length > 0 ? std::string(program, static_cast<std::size_t>(length)) : "";
    // For "/opt/app/bin/game" this looks in "/opt/app/bin", "/opt/app", "/opt" and "/". A
    // candidate counts only if the project file lies in it.
    while (!folder.empty() && folder != "/" && folder != ".") {
        folder = folder_of(folder);
        for (const char* place : {"data", "share/mossglade/data"}) {
            std::string candidate = join_path(folder, place);
            if (files.exists(join_path(candidate, PROJECT_FILE)))
                return candidate;
        }
    }
    // The last try is relative to the folder that the app was started in.
    if (files.exists(join_path("data", PROJECT_FILE)))
        return "data";
    log_error("The app's data folder was not found beside the program");
    return {};
}

}  // namespace

const std::string& user_folder() {
    static const std::string folder = find_user_folder();
    // The argument is looked at on each call and wins over the folder found before.
    return arguments().user_dir.empty() ? folder : arguments().user_dir;
}

const std::string& data_folder() {
    static std::string folder;
    if (folder.empty())  // also when the last start found no room to unpack it
        folder = find_data_folder();
    return folder;
}

std::string user_path(std::string_view name) {
    return join_path(user_folder(), name);
}

std::string data_path(std::string_view name) {
    return join_path(data_folder(), name);
}

Json read_data(std::string_view name) {
    std::string text;
    const std::string path = data_path(name);
    const FileResult read = Files().read(path, text);
    Json::Parsed parsed = Json::parse(text);
    // If the read failed, its reason is logged rather than the parser's.
    if (!read || !parsed.ok) {
        log_error(read ? path + ": " + parsed.error : read.error);
        return {};
    }
    return parsed.value;
}

const Json& project_setting(std::string_view path) {
    static const Json project = read_data(PROJECT_FILE);
    const Json* value = &project;
    // "app/version" steps into "app" and from there into "version".
    for (const std::string_view part : split(path, '/'))
        value = &(*value)[part];
    return *value;
}
