#include "core/profile_store.h"

#include <algorithm>
#include <cerrno>
#include <utility>

#include "core/profile_schema.h"
#include "platform/base/text.h"

namespace {

using Status = ProfileStore::Document::Status;

// What systems answer that give a file only one name, or have no room for another.
constexpr int NO_SECOND_NAMES[]{EPERM, EACCES, ENOTSUP, ENOSYS, EMLINK, ENOSPC, EDQUOT};
constexpr const char* UNSUPPORTED = "Unsupported profile version; original preserved";

bool full(int code) {
    return code == ENOSPC || code == EDQUOT;
}

}  // namespace

ProfileStore::ProfileStore(std::string profile_path, Files files)
    : path(std::move(profile_path)), files_(files) {}

ProfileStore::Document ProfileStore::judge(std::string text) const {
    if (known_.is_object() && text == known_text_)
        return {Status::valid, "", known_, std::move(text)};
    Json::Parsed parsed = Json::parse(text);
    if (!parsed.ok || !parsed.value.is_object())
        return {Status::invalid, "Profile JSON is invalid", {}, {}};
    const Json* version = parsed.value.find("schema_version");
    if (version && *version != Schema::VERSION)
        return {Status::unsupported, UNSUPPORTED, {}, {}};
    if (std::string error = Schema::validate(parsed.value); !error.empty())
        return {Status::invalid, std::move(error), {}, {}};
    return {Status::valid, "", Schema::normalize(std::move(parsed.value)), std::move(text)};
}

ProfileStore::Document ProfileStore::read_document(const std::string& file_path) const {
    std::string text;
    const FileResult read = files_.read(file_path, text, MAX_BYTES);
    if (read)
        return judge(std::move(text));
    if (read.code == ENOENT)
        return {};
    return {Status::invalid,
            read.code == EFBIG ? "Profile exceeds size limit" : "Cannot read profile",
            {},
            {}};
}

Json ProfileStore::load_profile() {
    last_error.clear();
    Document primary = read_document(path);
    if (primary.status == Status::valid) {
        last_load_status = "loaded";
        remember(primary.state, std::move(primary.text), {});
        add_counted(primary.state);
        return primary.state;
    }
    if (primary.status == Status::unsupported) {
        last_load_status = "blocked";
        last_error = primary.error;
        return {};
    }
    const Document backup = read_document(path + ".bak");
    if (backup.status == Status::valid) {
        last_load_status = "recovered";
        return backup.state;
    }
    if (primary.status == Status::missing && backup.status == Status::missing) {
        last_load_status = "new";
        return {};
    }
    last_load_status = "blocked";
    last_error = primary.error.empty() ? backup.error : primary.error;
    return {};
}

bool ProfileStore::save_counted(std::int64_t revision, const Json& values) {
    const std::string file = path + COUNTED, next = file + ".tmp";
    const Json content = Json::object({{"revision", revision}, {"metadata", values}});
    last_call = files_.write(next, content.dump());
    if (last_call)
        last_call = files_.rename(next, file, Files::Keep::SOON);
    if (!last_call)
        files_.remove(next);
    return last_call || fail("Cannot save counted time", last_call);
}

void ProfileStore::add_counted(Json& state) const {
    std::string text;
    if (!files_.read(path + COUNTED, text, MAX_BYTES))
        return;
    const Json counted = Json::parse(text).value;
    if (counted["revision"] != state["revision"])
        return;  // a later save knows better
    Json next = state;
    for (const auto& [key, value] : counted["metadata"].entries())
        next.edit("metadata").set(key, value);
    if (Schema::validate(next, state).empty())
        state = Schema::normalize(std::move(next));
}

std::string ProfileStore::write_out(const Json& state, Pieces& pieces) const {
    std::string text;
    text.reserve(known_text_.size() + 4096);
    for (const auto& [key, value] : state.entries()) {
        text.append(text.empty() ? "{\n  \"" : ",\n  \"").append(key).append("\": ");
        Piece& piece = pieces[key];
        piece.from = text.size();
        const auto known = known_pieces_.find(key);
        if (known != known_pieces_.end() && value.shares_with(known_[key]))
            text.append(known_text_, known->second.from, known->second.size);
        else
            value.dump_to(text, 2, 1);
        piece.size = text.size() - piece.from;
    }
    return text += "\n}\n";
}

bool ProfileStore::save_profile(const Json& state) {
    last_call = {};
    last_error = Schema::validate(state, known_);
    if (!last_error.empty())
        return false;
    const Document before = read_document(path);
    if (before.status == Status::unsupported)
        return fail(UNSUPPORTED);
    // The app may have been started twice, or the file could not be read when we looked first.
    if (before.status == Status::valid && before.text != known_text_ &&
        before.state["revision"].to_int() >= state["revision"].to_int())
        return fail(OTHER_RUN);
    if (const FileResult made = files_.make_folder(folder_of(path)); !made)
        return fail("Cannot create profile directory", made);

    Pieces pieces;
    std::string text = write_out(state, pieces);
    const std::string next = path + ".tmp";
    if (text.size() > MAX_BYTES)
        return fail(
            "Temporary profile verification failed",
            {false, EFBIG, format("%zu bytes are too many for %s", text.size(), next.c_str())});
    // Reading the same bytes back is as good as judging the file again: they came from a valid one.
    FileResult written = files_.write_verified(next, text);
    // The profile that is being replaced is sound and becomes the backup in a moment: on a full
    // disk the old backup gives its room to the new profile.
    if (!written && full(written.code) && before.status == Status::valid &&
        files_.remove(path + ".bak"))
        written = files_.write_verified(next, text);
    if (!written) {
        const bool opens = files_.append(next, "").ok;
        files_.remove(next);  // half a file on a full disk would only take room
        return fail(
            opens ? "Temporary profile verification failed" : "Cannot write temporary profile",
            written);
    }
    if (!keep_backup(before))
        return false;
    if (const FileResult renamed = files_.rename(next, path); !renamed) {
        if (before.status == Status::valid && !files_.exists(path))
            files_.rename(path + ".bak", path);
        // With the name already changed, the new profile is in place but might not outlast a power
        // cut. The caller hears that it was not saved, so the old one returns.
        // Unless another run of the app has saved its own since.
        std::string standing;
        const bool readable = files_.read(path, standing, MAX_BYTES).ok;
        if (!files_.exists(next) && (!readable || standing == text)) {
            constexpr int TRIES = 3;  // whoever was told of a refusal must not find it kept
            bool back = false;
            for (int i = 0; i < TRIES && readable && !back; ++i)
                back = before.status == Status::valid
                           ? files_.replace(path, before.text).ok
                           : before.status == Status::missing && files_.remove(path).ok;
            if (!back)
                remember(state, std::move(text), std::move(pieces));  // what is there is ours
        }
        return fail("Cannot replace primary profile", renamed);
    }
    remember(state, std::move(text), std::move(pieces));
    return true;
}

void ProfileStore::remember(const Json& state, std::string text, Pieces pieces) {
    known_ = state;
    known_text_ = std::move(text);
    known_pieces_ = std::move(pieces);
}

bool ProfileStore::keep_backup(const Document& before) {
    if (before.status == Status::valid) {
        // The old file stays and gets another name: a nearly full disk needs room for one save, not
        // for two. Where no file can have two names it moves; whoever is killed before the new one
        // has taken its place finds the same profile in the backup.
        const std::string next = path + ".bak.tmp";
        const FileResult linked = files_.link(path, next);
        const bool moves = std::ranges::count(NO_SECOND_NAMES, linked.code) > 0;
        if (!linked && !moves)
            return fail("Cannot prepare profile backup", linked);
        // The flush that follows the primary's own rename covers this one as well.
        const FileResult kept =
            files_.rename(moves ? path : next, path + ".bak", Files::Keep::SOON);
        if (!kept)
            return fail("Cannot replace profile backup", kept);
    }
    if (before.status == Status::invalid) {
        // What cannot be read just now may be sound, and newer than what we have.
        std::string damaged;
        FileResult kept = files_.read(path, damaged, MAX_BYTES);
        if (kept && judge(std::move(damaged)).status != Status::invalid)
            return fail("Profile can be read again; it is kept");  // the next save looks at it
        if (kept || kept.code == EFBIG || files_.never_readable(path))
            kept = files_.keep_aside(path);
        if (!kept)
            return fail("Cannot preserve damaged profile", kept);
    }
    return true;
}

bool ProfileStore::may_write() const {
    const std::string trial = path + ".tmp";  // as the next save would begin
    FileResult result = files_.make_folder(folder_of(path));
    if (result)
        result = files_.write(trial, "");
    if (result)
        result = files_.remove(trial);
    return result || full(result.code);
}

bool ProfileStore::fail(std::string_view reason, const FileResult& call) {
    last_error = reason;
    last_call = call;
    return false;
}
