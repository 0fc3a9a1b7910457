#include "core/game_session.h"

#include <algorithm>
#include <functional>

#include "core/device_settings.h"
#include "core/erase.h"
#include "core/preference_rows.h"
#include "core/profile_schema.h"
#include "core/trial_profile.h"
#include "core/usage_log.h"
#include "platform/base/log.h"
#include "platform/base/text.h"
#include "platform/device/system_info.h"

namespace {

constexpr const char* KEPT_SECTION = "kept_preferences";
constexpr const char* BORROWED = "lookdev";  // a copy of what the player has
constexpr const char* ERASING = ".erasing";  // the end of the save's name while all else goes

// A tool's run must not leave marks in the device's settings, nor take any from there.
bool qa_on_real_settings() {
    return arguments().has("--qa") && DeviceSettings::shared().is_default();
}

// Each run of a tool has a profile of its own. Whoever ran it may look at what it has saved, until
// some more runs have been.
void forget_old_runs(const std::string& folder) {
    constexpr std::size_t KEPT = 8;
    const Files files;
    std::vector<std::pair<double, std::string>> runs;
    for (const std::string& name : files.list(folder)) {
        const std::string path = join_path(folder, name);
        if (name.starts_with("run_"))
            runs.emplace_back(files.facts(path).modified_unix, path);
    }
    std::ranges::sort(runs, std::greater());
    for (std::size_t i = KEPT; i < runs.size(); ++i)
        files.remove_all(runs[i].second);
}

}  // namespace

GameSession::ProfilePaths GameSession::profile_paths(const Arguments& given,
                                                     std::string_view qa_run_id) {
    const auto file_in = [](const std::string& folder) {
        return user_path("profiles/" + folder + "/profile_v1.json");
    };
    if (given.has("--qa") && given.has("--gameplay-qa"))
        return {"qa", file_in("qa/gameplay_test"), ""};
    if (given.has("--qa"))
        return {"qa", file_in("qa/run_" + std::string(qa_run_id)), ""};
    if (given.has("--demo"))
        return {"demo", file_in("demo"), ""};
    return {"player", file_in("player"), user_path("layout_v1.json")};
}

// A copy of what the player has, to look at: whatever happens to it, theirs stays as it is.
GameSession::ProfilePaths GameSession::borrowed(const ProfilePaths& from) {
    const std::string folder = user_path("profiles/lookdev");
    const Files files;
    const std::function<bool(const std::string&, const std::string&)> copy =
        [&](const std::string& source, const std::string& target) {
            if (!files.is_folder(source))
                return files.copy(source, target).ok;
            bool all = files.make_folder(target).ok;
            for (const std::string& name : files.list(source))
                all &= copy(join_path(source, name), join_path(target, name));
            return all;
        };
    files.remove_all(folder);
    const std::string source = folder_of(from.profile);
    if (files.exists(source) && !copy(source, folder))
        log_warning("Not all of the player's room could be copied");
    return {BORROWED, join_path(folder, file_name_of(from.profile)), ""};
}

// Whoever has set the clock right finds the room at the right hour, as after a start.
void GameSession::notice(Notice what) {
    if (what == Notice::resumed)
        clock.begin_anew();
}

void GameSession::entered() {
    if (initialized)
        return;
    Arguments given = arguments();
    Trial::leave_if_unreachable();
    if (!given.has("--qa")) {
        DeviceSettings::shared().import_legacy("launch", user_path("runtime_settings.cfg"),
                                               "launch");
        if (given.has("--demo") || given.has("--player"))
            Trial::PROFILE.set(given.has("--demo") ? "demo" : "player");
        else if (debug_build() && Trial::PROFILE.get() == "demo")
            given.user.push_back("--demo");
    }
    ProfilePaths paths = profile_paths(
        given, format("%d_%lld", process_id(), static_cast<long long>(Clock::real_us())));
    if (Trial::active())
        paths = {Trial::KIND, Trial::profile_path(), ""};
    if (given.has("--lookdev"))
        paths = borrowed(paths);
    profile_kind = paths.kind;
    if (paths.kind == "qa" && !given.has("--gameplay-qa"))
        forget_old_runs(folder_of(folder_of(paths.profile)));
    finish_erasing(paths.profile);
    initialize(paths.profile, paths.legacy);
}

// Half a room without its photos would be what comes back.
void GameSession::finish_erasing(const std::string& file_path) {
    const Files files;
    if (!files.exists(file_path + ERASING))
        return;
    if (files.exists(file_path)) {  // somebody has begun anew since
        files.remove(file_path + ERASING);
        return;
    }
    initialize(file_path);
    erase_all_data();
}

void GameSession::initialize(const std::string& file_path, const std::string& legacy_layout_path,
                             GameClock::Source time_source, GameClock::ZoneSource zone_source,
                             Files files) {
    last_error.clear();
    storage = std::make_unique<ProfileStore>(file_path, files);
    clock = GameClock(std::move(time_source), std::move(zone_source));
    const Json loaded = storage->load_profile();
    load_status = storage->last_load_status;
    read_only = load_status == "blocked";
    live_ = loaded.is_object() ? loaded : Schema::empty_profile();
    initialized = true;
    if (read_only)
        report_error(storage->last_error, storage->path);
    if (load_status != "new")
        return;
    if (!legacy_layout_path.empty())
        import_legacy_layout(legacy_layout_path);
    take_kept_preferences();
}

Json GameSession::section(std::string_view section_id) const {
    const Json* found = live_.find(section_id);
    return found ? *found : Json::object();
}

bool GameSession::commit_sections(const Json& changes, std::int64_t expected_revision) {
    if (!initialized || read_only)
        return report_error("Profile is not writable; original files preserved");
    const std::int64_t revision = live_["revision"].to_int();
    if (expected_revision >= 0 && expected_revision != revision)
        return report_error("Profile changed before this operation completed");

    Json next = live_;
    std::vector<std::string> sections;
    for (const auto& [key, value] : changes.entries()) {
        if (!std::ranges::count(Schema::SECTIONS, key) || !value.is_object())
            return report_error("Invalid state section");
        next.set(key, value);
        sections.push_back(key);
    }
    // Only a save that was edited by hand has come so far.
    next.set("revision", revision < Schema::LARGEST_WHOLE ? revision + 1 : 0);
    if (std::string error = Schema::validate(next, live_); !error.empty())
        return report_error(std::move(error));
    next = Schema::normalize(std::move(next));
    if (!storage->save_profile(next))
        return report_error(storage->last_error, storage->last_call.error);

    live_ = std::move(next);
    last_error.clear();
    state_changed.emit(sections);
    return true;
}

bool GameSession::commit_snapshot(const Json& changed) {
    Json changes = Json::object();
    for (const std::string_view section : Schema::SECTIONS) {
        if (!changed[section].shares_with(live_[section]))
            changes.set(section, changed[section]);
    }
    return commit_sections(changes, changed["revision"].to_int());
}

bool GameSession::keep_counted(std::string_view key, double seconds) {
    Json next = live_;
    next.edit("metadata").set(key, seconds);
    if (!initialized || read_only ||
        storage->saved_bytes() == 0)  // nothing that it could lie beside
        return commit_sections({{"metadata", next["metadata"]}});
    if (!storage->save_counted(live_["revision"].to_int(),
                               Json::object({{std::string(key), seconds}})))
        return report_error(storage->last_error, storage->last_call.error);
    hold(std::move(next));
    return true;
}

bool GameSession::begin_with(const Json& changed) {
    if (commit_snapshot(changed))
        return true;
    hold(changed);
    state_changed.emit({Schema::SECTIONS.begin(), Schema::SECTIONS.end()});
    return false;
}

// It reaches the file with the next commit.
void GameSession::hold(Json profile) {
    if (Schema::validate(profile, live_).empty())
        live_ = Schema::normalize(std::move(profile));
}

void GameSession::mark_first(Json& profile, std::string_view event, Json details) const {
    if (profile["events"].contains(event))
        return;
    details.set("at", clock.now_unix());
    profile.edit("events").set(event, std::move(details));
}

bool GameSession::report_error(std::string message, const std::string& cause) {
    if (message != last_error)  // a feature may try again every few seconds
        log_warning(cause.empty() ? message : message + ": " + cause);
    last_error = std::move(message);
    storage_failed.emit(last_error);
    return false;
}

void GameSession::take_kept_preferences() {
    if (qa_on_real_settings())
        return;
    const Json kept = DeviceSettings::shared().section(KEPT_SECTION);
    Json next = live_;
    for (const PreferenceRow& row : PREFERENCES) {
        if (const Json* value = row.kept ? kept.find(row.key) : nullptr)
            next.edit("metadata").edit("preferences").set(row.key, *value);
    }
    hold(std::move(next));
}

bool GameSession::import_legacy_layout(const std::string& legacy_path) {
    std::string text;
    const FileResult read = Files().read(legacy_path, text, ProfileStore::MAX_BYTES);
    if (!read && read.code == ENOENT)
        return false;
    const Json layout = read ? Json::parse(text).value : Json();
    if (layout["version"] != 1 || !Schema::layout_error(layout["items"]).empty())
        return report_error("Legacy layout is invalid; original preserved");
    Json next = live_;
    next.set("layout", Json::object({{"items", layout["items"]}}));
    next.set("metadata", Json::object({{"legacy_layout_imported", true}}));
    return begin_with(next);
}

GameSession::EraseResult GameSession::erase_all_data(const std::string& root) {
    EraseResult result;
    if (!initialized)
        return result;
    if (root == user_folder() && arguments().has("--qa")) {
        result.failed.push_back(root + " (refused in a --qa run)");
        return result;
    }
    Eraser eraser(result.removed, result.failed);
    const std::string folder = folder_of(storage->path);
    if (profile_kind == Trial::KIND || profile_kind == BORROWED) {
        eraser.erase(folder);
        start_over();
        result.ok = result.failed.empty();
        data_erased.emit();
        return result;
    }

    // As long as something refuses to go, the profile itself stays and can be used.
    const std::string erasing = storage->path + ERASING;
    const std::vector<std::string> save_files{storage->path,
                                              storage->path + ".bak",
                                              storage->path + ".tmp",
                                              storage->path + ".bak.tmp",
                                              storage->path + ProfileStore::COUNTED,
                                              erasing};
    const Files files;
    files.rename(storage->path, erasing);
    eraser.spare(save_files);
    eraser.erase(join_path(folder, "photos"));
    eraser.erase(join_path(folder, "photos_pending"));
    eraser.erase_own_files(root);
    if (result.failed.empty() && !keep_preferences())
        result.failed.push_back(DeviceSettings::shared().path());
    if (!result.failed.empty()) {
        files.rename(erasing, storage->path);
        return result;
    }

    UsageLog::shared().clear();
    eraser.spare({});
    for (const std::string& file : save_files)
        eraser.erase(file);
    eraser.erase_empty_folders(folder, root);
    start_over();
    result.ok = result.failed.empty();
    data_erased.emit();
    return result;
}

// False when there was something to keep and it could not be written down.
bool GameSession::keep_preferences() {
    DeviceSettings& settings = DeviceSettings::shared();
    for (const char* section : {"onboarding", "launch", KEPT_SECTION})
        settings.file.erase_section(section);
    for (const auto& [section, key] :
         {std::pair("ui", "tea_pour_learned"), std::pair("ui", "focus_timers"),
          std::pair("usage", "notice_seen"), std::pair("usage", "upload_consent"),
          std::pair("legal", "accepted")})
        settings.file.set(section, key, nullptr);

    const Json& preferences = view("metadata")["preferences"];
    bool any = false;
    for (const PreferenceRow& row : PREFERENCES) {
        if (const Json* value = row.kept ? preferences.find(row.key) : nullptr) {
            settings.file.set(KEPT_SECTION, row.key, *value);
            any = true;
        }
    }
    return settings.save() == 0 || !any;
}

void GameSession::start_over() {
    read_only = true;
    live_ = Schema::empty_profile();
    load_status = "new";
    last_error.clear();
}
