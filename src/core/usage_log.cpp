/*
 * Takes named events, reduces them to what a fixed table allows, and holds them as JSON lines in
 * memory until a flush appends them to a file for the local day. While uploading is on, a copy of
 * the line goes through a separate queue to the outbox file, so dropping unsent data leaves the
 * player's record as it is. Consent, the settings and the trial profile are asked when an event is
 * recorded, not at the flush. Summaries and the export read the day files together with the lines
 * still in memory.
 */
#include "core/usage_log.h"

#include <algorithm>
#include <cerrno>
#include <cmath>
#include <map>
#include <memory>

#include "core/privacy_consent.h"
#include "core/setting.h"
#include "core/trial_profile.h"
#include "platform/base/text.h"
#include "platform/device/arguments.h"
#include "platform/device/clock.h"
#include "platform/device/digest.h"
#include "platform/device/folders.h"
#include "platform/device/system_info.h"
#include "platform/device/zip.h"

namespace {

enum class Kind { id, whole, flag };

struct Field {
    std::string_view name;
    Kind kind;
};
struct Event {
    std::string_view name;
    std::vector<Field> fields;
};

// An event missing here makes record() return false, and an unlisted field is left out silently,
// so new ones have to be entered first.
const std::vector<Event>& table() {
    static const std::vector<Event> all{
        {"app_open", {}},
        {"session_end", {{"foreground_s", Kind::whole}}},
        {"focus_start",
         {{"theme", Kind::id}, {"planned_min", Kind::whole}, {"count_up", Kind::flag}}},
        {"focus_end",
         {{"theme", Kind::id},
          {"planned_min", Kind::whole},
          {"count_up", Kind::flag},
          {"stayed_s", Kind::whole},
          {"early", Kind::flag},
          {"reason", Kind::id}}},
        {"record_made", {{"has_photo", Kind::flag}, {"has_text", Kind::flag}}},
        {"closeup", {{"id", Kind::id}}},
        {"activity_start", {{"id", Kind::id}}},
        {"activity_end", {{"id", Kind::id}}},
        {"pet", {}},
        {"follow_view", {}},
        {"camera_mode", {}},
        {"sparkle_collected", {}},
        {"peanut_harvested", {{"bonus", Kind::whole}}},
        {"peanut_gifted", {{"from", Kind::id}, {"amount", Kind::whole}}},
        {"purchase", {{"item", Kind::id}, {"price", Kind::whole}}},
        {"item_first_used", {{"item", Kind::id}}},
        {"snapshot_taken", {}},
        {"furniture_moved", {{"id", Kind::id}}},
        {"furniture_stored", {{"id", Kind::id}}},
        {"scene_played", {{"id", Kind::id}}},
        {"mood_answered", {}},
        {"settings_changed", {{"what", Kind::id}}},
        {"shop_open", {}},
        {"item_viewed", {{"item", Kind::id}}},
        {"stone_formed", {}},
        {"watered", {{"buff", Kind::id}}},
        {"onboarding_done", {}},
        {"app_error",
         {{"kind", Kind::id}, {"script", Kind::id}, {"line", Kind::whole}, {"func", Kind::id}}},
    };
    return all;
}

const Event* find_event(std::string_view name) {
    const auto found = std::ranges::find(table(), name, &Event::name);
    return found == table().end() ? nullptr : &*found;
}

// One to 64 characters from a lower-case set without spaces: "teapot_01" passes, "Tea pot" does
// not. The stored installation number has to pass too.
bool valid_id(const Json& value) {
    const std::string& id = value.to_text();
    return !id.empty() && id.size() <= 64 &&
           id.find_first_not_of("abcdefghijklmnopqrstuvwxyz0123456789_.:-") == std::string::npos;
}

// Null when the kind does not take it.
Json clean(Kind kind, const Json& value) {
    if (kind == Kind::id)
        return valid_id(value) ? value : Json();
    if (kind == Kind::flag)
        return value.is_bool() ? value : Json();
    // What cannot be read as a number becomes NAN, for which the comparison is false, so the
    // result is null. The limit also keeps llround within 64 bits; 2.6 is stored as 3.
    const double number = value.to_real(NAN);
    return std::abs(number) < 1e15 ? Json(std::llround(number)) : Json();
}

// No event in the table has a field called `t` or `e`, so the given fields cannot overwrite the
// two set here. A value of the wrong kind costs its own field, not the line.
Json event_line(const Event& event, std::int64_t at, const Json& fields) {
    Json line = Json::object({{"t", at}, {"e", event.name}});
    for (const auto& [name, value] : fields.entries()) {
        const auto field = std::ranges::find(event.fields, name, &Field::name);
        if (field == event.fields.end())
            continue;
        if (Json cleaned = clean(field->kind, value); !cleaned.is_null())
            line.set(name, std::move(cleaned));
    }
    return line;
}

std::string local_date(std::int64_t unix_time) {
    const DateTime day = date_time(static_cast<double>(unix_time), Clock::zone_minutes());
    return date_text(day);
}

// use_root() destroys the log held here: references taken from shared() before it become invalid,
// and lines not yet flushed are gone.
std::unique_ptr<UsageLog> shared_log;

constexpr Setting<bool> ENABLED{"usage", "enabled", true};
constexpr Setting<bool> NOTICE_SEEN{"usage", "notice_seen", false};
constexpr Setting<std::string_view> CONSENT{"usage", "upload_consent", ""};  // "": not asked yet

}  // namespace

UsageLog::UsageLog(std::string root, bool forced, Files files)
    : address(project_setting("mossglade/usage_upload/url").to_text()),
      files_(files),
      root_(std::move(root)),
      forced_(forced) {}

UsageLog& UsageLog::shared() {
    if (!shared_log)
        shared_log.reset(new UsageLog(user_path("usage"), false));
    return *shared_log;
}

UsageLog& UsageLog::use_root(std::string path, Files files) {
    shared_log.reset(new UsageLog(std::move(path), true, files));
    return *shared_log;
}

std::int64_t UsageLog::now() const {
    return clock ? clock() : static_cast<std::int64_t>(Clock::unix_time());
}

bool UsageLog::build_enabled() {
    return project_setting("mossglade/usage_log/enabled").to_bool(true);
}

bool UsageLog::enabled() const {
    return ENABLED.get();
}

void UsageLog::set_enabled(bool on) {
    if (!on)
        flush();
    ENABLED.set(on);
}

bool UsageLog::notice_seen() const {
    return (!forced_ && arguments().has("--qa")) || NOTICE_SEEN.get();
}

void UsageLog::mark_notice_seen() {
    if (forced_ || !arguments().has("--qa"))
        NOTICE_SEEN.set(true);
}

// The build, the player's switch and a trial profile stop even a forced log. Being forced stands
// in for the privacy consent and lifts the ban on --qa runs, nothing more.
bool UsageLog::recording() const {
    if (!build_enabled() || !enabled() || Trial::active())
        return false;
    return forced_ || (PrivacyConsent::accepted() && !arguments().has("--qa"));
}

// A stored answer wins. Without one, an accepted privacy notice counts as yes; an empty result
// means the question is still open.
std::string UsageLog::upload_consent() const {
    const std::string stored = CONSENT.get();
    if (stored == "yes" || stored == "no")
        return stored;
    return PrivacyConsent::accepted() ? "yes" : "";
}

void UsageLog::set_upload_consent(bool yes) {
    if (!yes)
        drop_unsent();
    CONSENT.set(yes ? "yes" : "no");
}

std::string UsageLog::upload_url() const {
    const std::string url(::trim(address));
    if (url.starts_with("https://"))
        return url;
    // A developer's own machine may do without encryption: its name, a port, and nothing more.
    for (const std::string_view start : {"http://127.0.0.1:", "http://localhost:"}) {
        if (!url.starts_with(start))
            continue;
        // `end` is where the digits of the port stop. A port of 8080 followed by a path puts it
        // four places past the start, on the slash, which passes; no digits, or "80x", are
        // refused.
        const std::size_t end = url.find_first_not_of("0123456789", start.size());
        if (end > start.size() && (end == std::string::npos || url[end] == '/'))
            return url;
    }
    return "";
}

// Asked again for each recorded event, so one that was taken before the consent is not queued
// afterwards. A debug build needs UPLOAD_IN_DEBUG on top of the rest.
bool UsageLog::uploading() const {
    return recording() && upload_consent() == "yes" && !upload_url().empty() &&
           (!debug_build() || UPLOAD_IN_DEBUG.get());
}

bool UsageLog::record(std::string_view name, const Json& fields) {
    const Event* event = find_event(name);
    if (!event || !recording())
        return false;
    buffer_.push_back(event_line(*event, now(), fields).dump());
    if (uploading())
        outbox_.push_back(buffer_.back());
    if (buffer_.size() >= BATCH)
        flush();
    return true;
}

Json UsageLog::checked(const Json& raw) {
    const Event* event = find_event(raw["e"].to_text());
    return event && raw["t"].is_number() ? event_line(*event, raw["t"].to_int(), raw) : Json();
}

// Removes from `lines` what reached the file, so the caller can try again later with the rest. A
// file left in mid-line by a failed write gets a newline first, which closes the fragment and
// keeps the next line readable.
bool UsageLog::append(const std::string& name, std::vector<std::string>& lines) {
    if (lines.empty())
        return false;
    files_.make_folder(root_);
    const std::uint64_t before = files_.facts(path(name)).size;
    const std::string start = torn_.erase(name) > 0 ? "\n" : "";
    if (files_.append(path(name), start + join(lines, "\n") + "\n")) {
        lines.clear();
        return true;
    }
    // A full disk took the first of them; half a line may stand at the end.
    std::uint64_t fitted = files_.facts(path(name)).size - before;
    if (fitted > 0 || !start.empty())
        torn_.insert(name);
    fitted -= std::min<std::uint64_t>(fitted, start.size());
    // A line counts as written only when its newline fitted too. With lines of 3 and 5 characters
    // and 6 bytes written, the first costs 4 and is dropped; the 2 left over do not cover the
    // second, which stays for the next try.
    while (!lines.empty() && fitted > lines.front().size()) {
        fitted -= lines.front().size() + 1;
        lines.erase(lines.begin());
    }
    return false;
}

// A failure of the outbox does not hold back the day file. That file is named by the time of the
// flush, so an event from just before midnight may land in the next day's, while daily_summary()
// counts it by its own time.
void UsageLog::flush() {
    append(OUTBOX, outbox_);
    if (buffer_.empty())
        return;
    ensure_install();
    if (append(local_date(now()) + ".jsonl", buffer_))
        trim();
}

std::vector<std::string> UsageLog::day_files() const {
    std::vector<std::string> names = files_.list(root_);
    std::erase_if(names, [](const std::string& name) {
        // YYYY-MM-DD.jsonl has 16 characters, with dashes at 4 and 7. The outbox, the batches and
        // install.json thus stay out of the record and its size limit.
        return name.size() != 16 || name[4] != '-' || name[7] != '-' || !name.ends_with(".jsonl");
    });
    return names;
}

std::uint64_t UsageLog::total_bytes() const {
    std::uint64_t total = 0;
    for (const std::string& name : day_files())
        total += files_.facts(path(name)).size;
    return total;
}

// Removes whole days from the front of the list, which has to come oldest first, but keeps the
// last file. If that one alone is too big, the later half of its lines stays: of 5 lines, 5 / 2 =
// 2 go and 3 remain.
void UsageLog::trim() {
    std::vector<std::string> names = day_files();
    while (names.size() > 1 && total_bytes() > MAX_BYTES) {
        files_.remove(path(names.front()));
        names.erase(names.begin());
    }
    if (names.size() != 1 || total_bytes() <= MAX_BYTES)
        return;
    std::string text;
    if (!files_.read(path(names.front()), text))
        return;
    std::vector<std::string_view> lines = split(text, '\n');
    std::erase(lines, "");
    std::string kept;
    for (std::size_t i = lines.size() / 2; i < lines.size(); ++i)
        kept.append(lines[i]).append("\n");
    files_.replace(path(names.front()), kept);
}

std::string UsageLog::ensure_install() {
    if (!install_id_.empty())
        return install_id_;
    std::string text;
    const std::string file = path("install.json");
    const FileResult read = files_.read(file, text);
    const Json known = Json::parse(text).value["id"];
    if (valid_id(known))
        return install_id_ = known.to_text();
    install_id_ = secure_random_hex(16);
    if (read || read.code == ENOENT || files_.never_readable(file))  // else the next start has it
        files_.replace(file, Json::object({{"id", install_id_}, {"created", now()}}).dump());
    return install_id_;
}

// The buffer comes after the files because its lines are newer. Text that does not parse as an
// object is passed over, such as a torn line or the empty piece after the last newline.
std::vector<Json> UsageLog::events() const {
    std::vector<Json> all;
    const auto add = [&](std::string_view line) {
        const Json::Parsed parsed = Json::parse(line);
        if (parsed.ok && parsed.value.is_object())
            all.push_back(parsed.value);
    };
    for (const std::string& name : day_files()) {
        std::string text;
        files_.read(path(name), text);
        for (const std::string_view line : split(text, '\n'))
            add(line);
    }
    std::ranges::for_each(buffer_, add);
    return all;
}

// The map sorts by its text key, which for these dates is also the order in time. A day without an
// `app_open` still gets a row if it has another event.
std::vector<Json> UsageLog::daily_summary() const {
    struct Day {
        std::int64_t opens = 0, foreground_s = 0;
    };
    std::map<std::string, Day> days;
    for (const Json& event : events()) {
        Day& day = days[local_date(event["t"].to_int())];
        if (event["e"].to_text() == "app_open")
            ++day.opens;
        if (event["e"].to_text() == "session_end")
            day.foreground_s += event["foreground_s"].to_int();
    }
    std::vector<Json> rows;
    for (const auto& [date, day] : days)
        rows.push_back(Json::object(
            {{"date", date}, {"opens", day.opens}, {"foreground_s", day.foreground_s}}));
    return rows;
}

// Lines that a failed flush leaves in the buffer are still found by events(). The text starts with
// a line about app and device, then come the day summaries, then the events.
std::string UsageLog::export_file() {
    flush();
    const std::vector<Json> all = events();
    if (all.empty())
        return "";
    const SystemInfo& system = system_info();
    const std::string install = ensure_install();
    std::string text = Json::object({{"app_version", project_setting("app/version").to_text()},
                                     {"app_build", project_setting("app/build").to_text()},
                                     {"os", system.name},
                                     {"os_version", system.version},
                                     {"model", system.model},
                                     {"locale", system.locale},
                                     {"e", "export"},
                                     {"t", now()},
                                     {"install", install},
                                     {"format", 1}})
                           .dump() +
                       "\n";
    for (Json row : daily_summary()) {
        row.set("e", "day_summary");
        text += row.dump() + "\n";
    }
    for (const Json& event : all)
        text += event.dump() + "\n";

    files_.remove_all(path("export"));
    const std::string file =
        path(format("export/mossglade_usage_%s_%lld.zip", install.substr(0, 8).c_str(),
                    static_cast<long long>(now())));
    const std::string zip = make_zip({{"usage.jsonl", std::move(text)}});
    return !zip.empty() && files_.replace(file, zip) ? file : "";
}

// Takes the installation number along, so the next ensure_install() makes a new one. True only
// when the folder is really gone.
bool UsageLog::clear() {
    buffer_.clear();
    outbox_.clear();
    install_id_.clear();
    files_.remove_all(root_);
    return !files_.exists(root_);
}

std::vector<std::string> UsageLog::send_files() const {
    std::vector<std::string> names = files_.list(root_);
    std::erase_if(names, [](const std::string& name) {
        return !name.starts_with(SEND_PREFIX) || !name.ends_with(".json");
    });
    return names;
}

// Covers unsent lines in memory, in the outbox, and in files being packed or ready to send. The
// day files stay.
void UsageLog::drop_unsent() {
    outbox_.clear();
    for (const std::string& name : files_.list(root_)) {
        if (name == OUTBOX || name.starts_with(SEND_PREFIX) || name.starts_with(PACKING_PREFIX))
            files_.remove(path(name));
    }
}
