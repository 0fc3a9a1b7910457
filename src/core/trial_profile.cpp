/*
 * Switches the device to a trial profile and back through a stored setting, reloading the scene so
 * that the change shows. `enter` notes the profile in use and empties the trial folder before it
 * switches; `leave` reads that note.
 */
#include "core/trial_profile.h"

#include "core/device_settings.h"
#include "core/usage_log.h"
#include "platform/device/arguments.h"
#include "platform/device/folders.h"
#include "platform/device/system_info.h"
#include "platform/tree/scene_tree.h"

bool Trial::assume_no_dev_tools = false;

namespace {

constexpr std::string_view PLAYER = Trial::PROFILE.usual;
constexpr Setting<std::string_view> BEFORE_TRIAL{"launch", "before_trial", PLAYER};

void reload(SceneTree* tree) {
    if (tree && tree->current_scene())
        tree->reload_scene();
}

}  // namespace

bool Trial::active() {
    // A `--qa` run on the default settings is not in a trial, whatever they hold.
    const bool qa = arguments().has("--qa") && DeviceSettings::shared().is_default();
    return debug_build() && !qa && PROFILE.get() == KIND;
}

std::string Trial::folder() {
    const DeviceSettings& settings = DeviceSettings::shared();
    if (!arguments().has("--qa") || settings.is_default())
        return user_path("profiles/trial");
    // A harness with settings of its own keeps its trial beside them.
    const std::string& path = settings.path();
    const std::size_t dot = path.rfind('.');
    // The dot must lie inside the file name, past its first character: `/a/qa.json` gives
    // `/a/qa_trial`, but `/a/.qa` gives `/a/.qa_trial`.
    const bool has_extension = dot != std::string::npos && dot > path.rfind('/') + 1;
    return path.substr(0, has_extension ? dot : std::string::npos) + "_trial";
}

std::string Trial::profile_path() {
    return join_path(folder(), "profile_v1.json");
}

void Trial::clear() {
    Files().remove_all(folder());
}

void Trial::enter(SceneTree* tree) {
    if (!debug_build())
        return;
    // Entering again during a trial must not overwrite the note, or `leave` would forget an
    // earlier "demo".
    if (!active())
        BEFORE_TRIAL.set(PROFILE.get());
    UsageLog::shared().flush();  // what waits there belongs to the real profile
    clear();
    PROFILE.set(KIND);
    reload(tree);
}

void Trial::leave(SceneTree* tree) {
    PROFILE.set(BEFORE_TRIAL.get() == "demo" ? "demo" : PLAYER);
    reload(tree);
}

bool Trial::leave_if_unreachable() {
    if (!active() || !assume_no_dev_tools)  // it is only active where there are such tools
        return false;
    // Unlike `leave`, this ignores the note and reloads nothing.
    PROFILE.set(PLAYER);
    clear();
    return true;
}
