/*
 * Hands a phone the reminders it is to show while the app is closed, asks for leave to show them,
 * and tells which one opened the app. Where the plugin is present it is asked directly; otherwise
 * the same exchange goes through small JSON files in the player's folder. The schedule and the
 * request for permission are written there, and the answers are read from there. No reminder is
 * remembered between calls, so a new schedule must be passed as a whole.
 */
#include "features/notify/notifier.h"

#include <cstdlib>

#include "platform/base/log.h"
#include "platform/base/text.h"
#include "platform/device/clock.h"
#include "platform/device/device.h"
#include "platform/device/files.h"
#include "platform/device/folders.h"
#include "platform/device/native.h"
#include "platform/device/native_notes.h"
#include "platform/device/system_info.h"

namespace {

// The id is measured in bytes, title and body in code points, so a cut does not split a character
// of several bytes.
constexpr std::size_t LONGEST_ID = 64, LONGEST_TITLE = 60, LONGEST_BODY = 160;
constexpr std::int64_t FURTHEST_S = 30 * 86400, STALE_S = 600;

constexpr const char* PLUGIN = "MossgladeNotify";

bool known_kind(std::string_view kind) {
    return kind == "harvest" || kind == "crow";
}

bool valid_id(std::string_view id) {
    return !id.empty() && id.size() <= LONGEST_ID &&
           id.find_first_not_of(
               "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789_-") == id.npos;
}

}  // namespace

bool Notifier::available() {
    return force_available || system_info().kind == SystemInfo::Kind::IOS ||
           native().has_plugin(PLUGIN);
}

// An item that fails a check is dropped silently, while a text that is too long is merely cut.
// MOST limits what is kept, not what is looked at: with 3 bad items ahead of 32 good ones, all 32
// still get in.
std::vector<Notifier::Item> Notifier::clean(const std::vector<Item>& items, std::int64_t now) {
    std::vector<Item> kept;
    for (const Item& item : items) {
        if (kept.size() == MOST)
            break;
        // With now at 1000, an item at 1000 is refused and one at 1001 kept, as is one at exactly
        // now + FURTHEST_S.
        if (valid_id(item.id) && known_kind(item.kind) && item.at > now &&
            item.at <= now + FURTHEST_S && !item.title.empty() && !item.body.empty())
            kept.push_back({item.id, item.kind, item.at,
                            first_code_points(item.title, LONGEST_TITLE),
                            first_code_points(item.body, LONGEST_BODY)});
    }
    return kept;
}

std::size_t Notifier::replace_all(const std::vector<Item>& items) {
    return replace_all(items, static_cast<std::int64_t>(Clock::unix_time()));
}

std::size_t Notifier::replace_all(const std::vector<Item>& items, std::int64_t now) {
    const std::vector<Item> kept = clean(items, now);
    if (!available()) {
        log_info(format("NOTIFY replace_all %zu (not shown on %s)", kept.size(),
                        system_info().name.c_str()));
        return kept.size();
    }
    // An empty list is passed on too; that is how clear() takes back earlier reminders.
    Json list = Json::array();
    for (const Item& item : kept)
        list.push(Json::object({{"id", item.id},
                                {"kind", item.kind},
                                {"at", item.at},
                                {"title", item.title},
                                {"body", item.body}}));
    if (native().has_plugin(PLUGIN)) {
        const std::string taken =
            native().ask_plugin(PLUGIN, "replaceAll", list.dump()).value_or("");
        // The plugin answers with its own count as text; no answer, or one that does not begin
        // with a number, becomes 0.
        return std::strtoul(taken.c_str(), nullptr, 10);
    }
    const bool written = write_native_note(user_path("mossglade_notify_schedule.json"),
                                           Json::object({{"items", std::move(list)}}));
    return written ? kept.size() : 0;
}

std::string Notifier::permission() {
    if (!available())
        return "unknown";
    if (native().has_plugin(PLUGIN))
        return native().ask_plugin(PLUGIN, "permission").value_or("unknown");
    const Json state = read_native_note(user_path("mossglade_notify_state.json"));
    const std::string& permission = state["permission"].to_text();
    return permission == "granted" || permission == "denied" ? permission : "unknown";
}

bool Notifier::request_permission() {
    if (native().has_plugin(PLUGIN))
        return native().ask_plugin(PLUGIN, "requestPermission") == "true";
    // True says here that the request was written down, not that the player agreed; permission()
    // tells that.
    return available() &&
           write_native_note(user_path("mossglade_notify_permission.json"), Json::object());
}

void Notifier::open_system_settings() {
    if (system_info().kind == SystemInfo::Kind::IOS)
        device().open_link("app-settings:");
    else if (native().has_plugin(PLUGIN))
        native().ask_plugin(PLUGIN, "openSettings");
}

std::optional<Notifier::Opened> Notifier::take_opened(std::int64_t now) {
    Json opened;
    if (native().has_plugin(PLUGIN)) {
        opened = Json::parse(native().ask_plugin(PLUGIN, "takeOpened").value_or("")).value;
    } else {
        const std::string path = user_path("mossglade_notify_opened.json");
        opened = read_native_note(path);
        // Removed before its content is judged, so a refused note is not met again.
        Files().remove(path);
    }
    const std::int64_t at = opened["at"].to_int();
    // With now at 10000, a reminder of 9400 still counts and one of 9399 is too old.
    if (!known_kind(opened["kind"].to_text()) || at < now - STALE_S)
        return {};
    return Opened{opened["id"].to_text(), opened["kind"].to_text(), at};
}
