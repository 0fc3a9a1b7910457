#pragma once

#include <cstdint>
#include <initializer_list>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "core/game_clock.h"
#include "core/profile_store.h"
#include "platform/base/json.h"
#include "platform/device/arguments.h"
#include "platform/device/folders.h"
#include "platform/tree/node.h"

// Owns the player's profile: opens it on entering the tree, hands it out and saves every change.
//
// A writer takes a section or the whole profile, changes its copy and commits the changed sections,
// naming the revision that it started from when another's commit in between must not be lost:
//
//     Json wallet = session.section("wallet");
//     wallet.set("peanuts", wallet["peanuts"].to_int() + 20);
//     if (!session.commit_sections({{"wallet", wallet}})) ...
//
// When a commit has returned true, no crash and no power cut takes it back.
class GameSession : public Node {
public:
    static constexpr std::int64_t ANY_REVISION = -1;

    struct ProfilePaths {
        std::string kind;     // "player", "demo", "qa", "trial" or "lookdev"
        std::string profile;  // the file
        std::string legacy;   // an older version's room layout, or nothing
    };
    struct EraseResult {
        bool ok = false;
        std::vector<std::string> removed;
        std::vector<std::string> failed;
    };

    // Opens the profile at `file_path`. Entering the tree does it by itself when nobody has before.
    void initialize(const std::string& file_path, const std::string& legacy_layout_path = "",
                    GameClock::Source time_source = {}, GameClock::ZoneSource zone_source = {},
                    Files files = Files());
    static ProfilePaths profile_paths(const Arguments& given, std::string_view qa_run_id);
    static ProfilePaths borrowed(const ProfilePaths& from);

    [[nodiscard]] Json snapshot() const { return live_; }  // all of it, `revision` included
    [[nodiscard]] Json section(std::string_view section_id) const;  // {} when there is none
    // To read in every frame. It lasts until the next commit.
    [[nodiscard]] const Json& view(std::string_view section_id) const { return live_[section_id]; }

    // Replaces whole sections and saves. A refusal changes nothing and leaves its reason in
    // `last_error`.
    bool commit_sections(const Json& changes, std::int64_t expected_revision = ANY_REVISION);
    bool commit_sections(std::initializer_list<Json::Entry> changes,
                         std::int64_t expected_revision = ANY_REVISION) {
        return commit_sections(Json::object(changes), expected_revision);
    }
    // Commits the sections in which a changed `snapshot` differs, unless somebody else has
    // committed since it was taken.
    bool commit_snapshot(const Json& changed);
    // Counted time stands in `metadata` at once and lies beside the file until the next commit.
    bool keep_counted(std::string_view key, double seconds);
    // Commits what a new player starts out with. On a full disk it holds all the same and is saved
    // with whatever comes next: the next start would take the player for an old one.
    bool begin_with(const Json& changed);
    // Notes in a snapshot's `events` when something happened for the first time.
    void mark_first(Json& profile, std::string_view event, Json details = Json::object()) const;

    // Removes all that the player has made. A few preferences wait in the device settings for the
    // next profile. While the throwaway trial profile is open, only that one goes. Cut short, it
    // goes on at the next start.
    EraseResult erase_all_data(const std::string& root = user_folder());

    bool report_error(std::string message, const std::string& cause = "");  // always false

    std::unique_ptr<ProfileStore> storage;  // its `path` tells where files beside the profile go
    GameClock clock;
    std::string profile_kind = "player";
    std::string load_status;  // "new", "loaded", "recovered" or "blocked"
    std::string last_error;   // for the log; empty after a successful commit
    bool read_only = false;   // the profile could not be trusted, or was erased
    bool initialized = false;

    Signal<const std::vector<std::string>&> state_changed;  // the sections, as they were committed
    Signal<const std::string&> storage_failed;
    Signal<> data_erased;

protected:
    void entered() override;
    void notice(Notice what) override;

private:
    void hold(Json profile);
    void take_kept_preferences();
    bool import_legacy_layout(const std::string& legacy_path);
    bool keep_preferences();
    void start_over();
    void finish_erasing(const std::string& file_path);

    Json live_;
};
