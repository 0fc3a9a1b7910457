#pragma once

#include <cstdint>
#include <functional>
#include <initializer_list>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "core/setting.h"
#include "platform/base/json.h"
#include "platform/device/files.h"

// A small record, kept on the device, of how the game is used. Only the events of a fixed table and
// their own fields can be written, so no name, diary text or picture ever gets in. The player may
// look at it, share it, switch it off and clear it.
class UsageLog {
public:
    static constexpr std::uint64_t MAX_BYTES = 2 * 1024 * 1024;  // of all day files together
    static constexpr std::size_t BATCH = 40;                     // lines that force a flush
    static constexpr const char* OUTBOX = "outbox.jsonl";
    static constexpr const char* SEND_PREFIX = "send_";
    static constexpr const char* PACKING_PREFIX = "packing_";  // an outbox that turns into batches

    static UsageLog& shared();
    // A harness records into a folder of its own, whatever the player has agreed to.
    static UsageLog& use_root(std::string path, Files files = Files());

    // False when it was not taken. Fields that the event does not know are left out.
    bool record(std::string_view event, const Json& fields = {});
    bool record(std::string_view event, std::initializer_list<Json::Entry> fields) {
        return record(event, Json::object(fields));
    }
    void flush();

    static constexpr Setting<bool> UPLOAD_IN_DEBUG{"usage", "upload_in_debug", false};

    // The player's switches.
    static bool build_enabled();
    [[nodiscard]] bool enabled() const;
    void set_enabled(bool on);
    [[nodiscard]] bool notice_seen() const;
    void mark_notice_seen();
    [[nodiscard]] bool recording() const;
    [[nodiscard]] std::string upload_consent() const;  // "yes", "no" or nothing
    void set_upload_consent(bool yes);
    [[nodiscard]] std::string upload_url() const;  // empty: nothing is ever sent
    [[nodiscard]] bool uploading() const;

    // What is there.
    [[nodiscard]] std::vector<Json> events() const;         // the oldest first
    [[nodiscard]] std::vector<Json> daily_summary() const;  // {date, opens, foreground_s}
    [[nodiscard]] int days() const { return static_cast<int>(daily_summary().size()); }
    std::string export_file();  // a new zip to share, or nothing
    bool clear();

    // For the upload.
    [[nodiscard]] std::int64_t now() const;
    std::string ensure_install();  // a random number of this installation
    [[nodiscard]] std::vector<std::string> send_files() const;  // names, the oldest first
    void drop_unsent();
    // The event with only what the table allows; null when there is none.
    static Json checked(const Json& raw);

    std::function<std::int64_t()> clock;  // Unix seconds; without it the device's own
    std::string address;                  // where batches go, as the project's settings say

    [[nodiscard]] const std::string& root() const { return root_; }

private:
    UsageLog(std::string root, bool forced, Files files = Files());

    [[nodiscard]] std::string path(std::string_view name) const { return join_path(root_, name); }
    [[nodiscard]] std::vector<std::string> day_files() const;
    [[nodiscard]] std::uint64_t total_bytes() const;
    bool append(const std::string& name, std::vector<std::string>& lines);
    void trim();

    Files files_;
    std::string root_;
    bool forced_;  // neither the privacy notice nor a --qa run stops it
    std::string install_id_;
    std::vector<std::string> buffer_, outbox_;  // lines that wait for their files
    std::set<std::string> torn_;                // files that a full disk left in mid-line
};
