/*
 * Keeps the player's photos and diary entries: pictures as files in a folder, everything else in
 * the session's profile. Each change edits a copy of the profile and goes through commit(), which
 * saves it and then emits `changed`. Files are written before their entry and removed after it, so
 * a break in between leaves stray files rather than an entry without a picture. Slow reading goes
 * through read_later(), and process() hands over the results, so it has to run regularly.
 * bind_session() comes first, since nearly everything else uses the session.
 */
#include "features/collection/collection_service.h"

#include <algorithm>
#include <chrono>
#include <set>

#include "core/game_session.h"
#include "core/setting.h"
#include "platform/base/text.h"
#include "platform/device/clock.h"
#include "platform/device/digest.h"

namespace {

constexpr Setting<bool> RECORDS{"records", "enabled", true};
constexpr std::size_t FOR_THE_REST = 256 * 1024;  // bytes of the save that words leave free

// The length has to match exactly, so an empty or shortened id fails too.
bool hexadecimal(std::string_view text, std::size_t length) {
    return text.size() == length && std::ranges::all_of(text, [](char c) {
               return (c >= '0' && c <= '9') || (c >= 'a' && c <= 'f') || (c >= 'A' && c <= 'F');
           });
}

std::string short_text(std::string_view text) {
    // Trimmed before it is cut, so blanks at the front do not use up the limit. The cut counts
    // code points and splits none.
    return first_code_points(trim(text), CollectionService::LONGEST_TEXT);
}

}  // namespace

bool CollectionService::records_enabled() {
    return RECORDS.get();
}

void CollectionService::bind_session(GameSession& session, Files files) {
    session_ = &session;
    files_ = files;
    // Session, files and folder must be set before strays(), which uses all three.
    folder_ = join_path(folder_of(session.storage->path), "photos");
    // The app may have ended between a photo's files and its entry. A profile that is not the
    // newest one says nothing about files.
    if (!session.read_only && session.load_status == "loaded")
        for (const std::string& id : strays())
            remove_files(id);
    // Profiles with photos but no first-photo event get one here. The comparison saves a write on
    // starts where nothing changed.
    Json profile = session.snapshot();
    mark_first_photo(profile);
    if (profile != session.snapshot())
        session.commit_snapshot(profile);
}

const Json& CollectionService::photos() const {
    return session_->view("collection")["photos"];
}

std::vector<std::string> CollectionService::strays() const {
    std::vector<std::string> ids;
    for (const std::string& name : files_.list(folder_)) {
        // A name shorter than 32 characters is taken whole, leaves no rest and fails the test
        // below.
        const std::string_view id = std::string_view(name).substr(0, 32);
        const std::string_view rest = std::string_view(name).substr(id.size());
        const bool ours =
            hexadecimal(id, 32) && (rest.starts_with(".jpg") || rest.starts_with("_thumb.jpg"));
        // A photo has two files, so its id can turn up twice in a row; the look at the last id
        // drops the repeat.
        if (ours && !photos().contains(id) && (ids.empty() || ids.back() != id))
            ids.emplace_back(id);
    }
    return ids;
}

// --- Photos ---

std::string CollectionService::image_path(std::string_view id, Size size) const {
    // Only 32 hexadecimal digits become part of a path, so an id cannot lead out of the folder.
    // Callers must expect an empty path.
    if (!hexadecimal(id, 32))
        return "";
    return join_path(folder_, std::string(id) + (size == Size::THUMB ? "_thumb.jpg" : ".jpg"));
}

void CollectionService::remove_files(std::string_view id) const {
    for (const Size size : {Size::FULL, Size::THUMB}) {
        if (const std::string path = image_path(id, size); !path.empty())
            files_.remove(path);
    }
}

TextureRef CollectionService::texture(const std::string& id, Size size, Where where) const {
    const std::string path = photos().contains(id) ? image_path(id, size) : "";
    if (path.empty())
        return nullptr;
    // The weak pointer lets a texture go with its last user, and until then every caller shares
    // it. The room's version has its own key because it is made with `to_linear`.
    std::weak_ptr<Texture>& kept = textures_[path + (where == Where::ROOM ? "@room" : "")];
    if (const TextureRef alive = kept.lock())
        return alive;
    // The texture receives this closure as well and may outlive the call, so it holds copies and
    // not `this`.
    const auto read = [path, files = files_] {
        std::string bytes;
        return files.read(path, bytes, PhotoPrint::MOST_BYTES)
                   ? decode_image(bytes, PhotoPrint::MOST_PIXELS)
                   : Image();
    };
    Image image = read();
    // A failed read is not remembered; the next call tries again.
    if (image.empty())
        return nullptr;
    auto made = std::make_shared<Texture>(
        std::move(image), TextureOptions{.to_linear = where == Where::ROOM, .repeat = false}, read);
    kept = made;
    return made;
}

void CollectionService::texture_later(const std::string& id, Vec2 covers,
                                      std::function<void(const TextureRef&)> done) {
    // May run on another thread, so it holds copies and touches neither the profile nor the
    // texture cache. The texture itself is made in the callback, which process() calls; a failed
    // read gives it null.
    const auto read = [path = image_path(id, Size::FULL), covers, files = files_] {
        return PhotoPrint::kept(path, covers, files);
    };
    read_later(read, [read, done = std::move(done)](PhotoPrint& print) {
        done(print.ok() ? std::make_shared<Texture>(std::move(print.image),
                                                    TextureOptions{.repeat = false},
                                                    [read] { return read().image; })
                        : nullptr);
    });
}

bool CollectionService::upright(const std::string& id) const {
    const Json& photo = photos()[id];
    // A square photo does not count as upright.
    return photo["height"].to_int() > photo["width"].to_int();
}

// An empty code means that the import may go ahead. Any other code is the final answer, either a
// refusal or the photo that the same request brought in before, so repeating a request adds no
// second copy.
CollectionService::Result CollectionService::known(const std::string& request_id) const {
    if (!session_ || !session_->initialized)
        return {false, "not_available"};
    // Without a request id there is nothing to compare, and the same picture can be imported
    // again.
    if (request_id.empty())
        return {};
    if (!hexadecimal(request_id, 24))
        return {false, "invalid_request"};
    for (const auto& [id, photo] : photos().entries()) {
        if (photo["import_request_id"].to_text() == request_id)
            return {true, "photo_imported", id};
    }
    return {};
}

CollectionService::Result CollectionService::import_photo(const std::string& path,
                                                          const std::string& request_id) {
    if (const Result before = known(request_id); !before.code.empty())
        return before;
    // A print that failed passes through write() untouched, and keep() turns its code into the
    // result.
    PhotoPrint print = PhotoPrint::make(path, files_);
    write(print);
    return keep(print, request_id);
}

void CollectionService::import_later(const std::string& path, const std::string& request_id,
                                     std::function<void(const Result&)> done) {
    // In this case `done` runs at once, before import_later() returns; otherwise it waits for
    // process().
    if (const Result before = known(request_id); !before.code.empty())
        return done(before);
    read_later(path, Then::WRITE, [this, request_id, done = std::move(done)](PhotoPrint& print) {
        // Two readings for one request can both pass the first check. The one that finishes second
        // finds the other's entry here, removes its own files and reports the first photo.
        const Result before = known(request_id);  // asked twice meanwhile
        if (before.code.empty())
            return done(keep(print, request_id));
        remove_files(print.id);
        done(before);
    });
}

void CollectionService::preview(
    const std::string& path, std::function<void(const TextureRef&, std::string_view code)> done) {
    // Nothing is written and no entry made, so a preview that is dropped leaves nothing to clear
    // away.
    read_later(path, Then::NOTHING, [done = std::move(done)](PhotoPrint& print) {
        done(print.ok() ? std::make_shared<Texture>(std::move(print.image),
                                                    TextureOptions{.repeat = false})
                        : nullptr,
             print.code);
    });
}

void CollectionService::read_later(const std::string& path, Then then,
                                   std::function<void(PhotoPrint&)> done) {
    // May run beside the main thread. write() therefore only touches the print and its files, and
    // the profile is left to `done`. The service must outlive the reading, as `this` is held.
    const auto read = [this, path, then] {
        PhotoPrint print = PhotoPrint::make(path, files_);
        if (then == Then::WRITE)
            write(print);
        return print;
    };
    read_later(read, std::move(done));
}

void CollectionService::read_later(std::function<PhotoPrint()> read,
                                   std::function<void(PhotoPrint&)> done) {
    // In a scripted run nothing may depend on how fast the machine is.
    const auto how = Clock::by_frames() ? std::launch::deferred : std::launch::async;
    // A deferred reading does not start here but when process() asks for its result.
    readings_.push_back({std::async(how, std::move(read)), std::move(done)});
}

// Without an entry in the profile its files do not count, and the next start takes them away.
void CollectionService::write(PhotoPrint& print) const {
    if (!print.ok())
        return;
    // 16 bytes make the 32 digits that image_path() demands.
    print.id = secure_random_hex(16);
    // Stops at the first step that fails; the removal below then takes back a full picture whose
    // thumb could not be written.
    if (files_.make_folder(folder_) &&
        files_.write(image_path(print.id, Size::FULL), print.full, Files::Keep::NOW) &&
        files_.write(image_path(print.id, Size::THUMB), print.thumb, Files::Keep::NOW))
        return;
    remove_files(print.id);
    print.code = "image_write_failed";
}

void CollectionService::process(double) {
    for (std::size_t i = 0; i < readings_.size();) {
        // A deferred reading answers `deferred` and not `timeout`, so it counts as ready and get()
        // does the work right here.
        if (readings_[i].print.wait_for(std::chrono::seconds(0)) == std::future_status::timeout) {
            ++i;
            continue;
        }
        // Taken out of the list before `done` runs, because `done` may start another reading and
        // so move the list's memory. The index stays, since the next reading has slid into this
        // place.
        Reading ready = std::move(readings_[i]);
        readings_.erase(readings_.begin() + static_cast<std::ptrdiff_t>(i));
        PhotoPrint print = ready.print.get();
        ready.done(print);
    }
}

// First the files, then the entry that makes them count.
CollectionService::Result CollectionService::keep(const PhotoPrint& print,
                                                  const std::string& request_id) {
    if (!print.ok())
        return {false, print.code};
    Json profile = session_->snapshot();
    // The offset from UTC is stored with the time, so the photo keeps its local day wherever it is
    // looked at later.
    Json photo = Json::object({{"width", print.width},
                               {"height", print.height},
                               {"added_at", session_->clock.now_unix()},
                               {"zone", session_->clock.local_datetime().utc_offset_minutes},
                               {"source_sha256", print.sha256}});
    if (!request_id.empty())
        photo.set("import_request_id", request_id);
    profile.edit("collection").edit("photos").set(print.id, std::move(photo));
    mark_first_photo(profile);
    const Result result = commit(profile, "photo_imported", print.id);
    // Without a saved entry nothing would lead to the files, so they go again.
    if (!result.ok)
        remove_files(print.id);
    return result;
}

void CollectionService::mark_first_photo(Json& profile) const {
    std::int64_t first = 0;
    for (const auto& [id, photo] : profile["collection"]["photos"].entries()) {
        const Json& at = photo["added_at"];
        // One photo without a whole number as its time makes the earliest unknowable, and no event
        // is written.
        if (!at.is_integer())
            return;
        // 0 stands for none yet. Photos added at 500 and 300 give 300.
        first = first == 0 ? at.to_int() : std::min(first, at.to_int());
    }
    // An event that is there stays as it is, even when that first photo has been deleted.
    if (first > 0 && !profile["events"].contains("first_photo_added"))
        profile.edit("events").set("first_photo_added", Json::object({{"at", first}}));
}

CollectionService::Result CollectionService::commit(const Json& profile, std::string_view code,
                                                    std::string id) {
    // `changed` is emitted only after a successful save, so listeners read the new state from the
    // session.
    if (!session_->commit_snapshot(profile))
        return {false, "save_failed"};
    changed.emit();
    return {true, code, std::move(id)};
}

CollectionService::Result CollectionService::delete_photo(const std::string& id) {
    if (!photos().contains(id))
        return {false, "missing_image"};
    Json profile = session_->snapshot();
    Json& collection = profile.edit("collection");
    collection.edit("photos").erase(id);
    // Walks a copy, since the loop edits the entries it goes through. An entry loses its photo but
    // keeps its words.
    for (const auto& [entry_id, entry] : Json(collection["entries"]).entries()) {
        if (entry["photo_id"].to_text() == id)
            collection.edit("entries").edit(entry_id).erase("photo_id");
    }
    // No stop at the first match: one photo may hang in several frames.
    for (const auto& [frame, bound] : Json(collection["frame_bindings"]).entries()) {
        if (bound.to_text() == id)
            collection.edit("frame_bindings").erase(frame);
    }
    const Result result = commit(profile, "photo_deleted");
    // After a failed save the profile still names the photo, so its files have to stay.
    if (result.ok)
        remove_files(id);
    return result;
}

CollectionService::Result CollectionService::bind_frame(const std::string& frame,
                                                        const std::string& photo_id) {
    // Only frames listed in FRAMES are accepted. An empty photo id is valid and takes the picture
    // down.
    if (!std::ranges::count(FRAMES, frame) || (!photo_id.empty() && !photos().contains(photo_id)))
        return {false, "invalid_binding"};
    Json profile = session_->snapshot();
    Json& bindings = profile.edit("collection").edit("frame_bindings");
    if (photo_id.empty())
        bindings.erase(frame);
    else
        bindings.set(frame, photo_id);
    return commit(profile, "frame_updated");
}

// --- Words ---

// A save that is full of words would keep neither a purchase nor a harvest any more.
bool CollectionService::fits(std::size_t more) const {
    // Counted in bytes, not characters: a Chinese character usually takes three in UTF-8.
    return session_->storage->saved_bytes() + more <= ProfileStore::MAX_BYTES - FOR_THE_REST;
}

CollectionService::Result CollectionService::add_entry(const NewEntry& entry) {
    if (!session_ || !session_->initialized)
        return {false, "not_available"};
    const std::string text = short_text(entry.text);
    // A photo alone is enough for an entry, and so are words alone; blanks do not count as words.
    if (text.empty() && entry.photo_id.empty())
        return {false, "empty_entry"};
    if (!fits(text.size()))
        return {false, "diary_full"};
    Json written = Json::object({{"at", session_->clock.now_unix()},
                                 {"zone", session_->clock.local_datetime().utc_offset_minutes},
                                 {"text", text}});
    // No mood given means today's from the log; an empty one given on purpose means none, and then
    // the field is left out.
    const std::string mood = first_code_points(entry.mood.value_or(default_mood()), LONGEST_MOOD);
    if (!mood.empty())
        written.set("mood", mood);
    if (!entry.photo_id.empty())
        written.set("photo_id", entry.photo_id);
    const std::string id = secure_random_hex(16);
    Json profile = session_->snapshot();
    profile.edit("collection").edit("entries").set(id, std::move(written));
    return commit(profile, "entry_added", id);
}

CollectionService::Result CollectionService::update_entry(const std::string& record_id,
                                                          std::optional<std::string_view> text,
                                                          std::optional<std::string_view> mood) {
    // All edits go into this copy, so the early returns below leave the saved profile as it was.
    Json profile = session_->snapshot();
    Json& collection = profile.edit("collection");
    std::string id = record_id;
    // A photo without an entry is listed under a made-up id. Its first edit creates a real entry
    // with the photo's time, which keeps its place in the diary. The result carries the new id,
    // and callers must go on with that one.
    if (record_id.starts_with(LONE_PHOTO)) {
        const std::string photo_id = record_id.substr(LONE_PHOTO.size());
        const Json* photo = photos().find(photo_id);
        if (!photo)
            return {false, "missing_entry"};
        id = secure_random_hex(16);
        collection.edit("entries").set(
            id, Json::object({{"at", (*photo)["added_at"].to_int(session_->clock.now_unix())},
                              {"text", ""},
                              {"photo_id", photo_id}}));
        // An older photo may have no zone; the entry then has none either, and local_time() falls
        // back for both.
        if (photo->contains("zone"))
            collection.edit("entries").edit(id).set("zone", (*photo)["zone"]);
    }
    if (!collection["entries"].contains(id))
        return {false, "missing_entry"};
    Json& entry = collection.edit("entries").edit(id);
    // A missing text or mood leaves that field alone, while an empty mood removes it.
    if (text) {
        const std::string written = short_text(*text);
        // Only growth is measured, so a full diary can still be shortened. From 40 bytes to 30
        // always passes; from 40 to 55 asks for 15.
        if (const std::size_t before = entry["text"].to_text().size();
            written.size() > before && !fits(written.size() - before))
            return {false, "diary_full"};
        entry.set("text", written);
    }
    if (mood && mood->empty())
        entry.erase("mood");
    else if (mood)
        entry.set("mood", first_code_points(*mood, LONGEST_MOOD));
    return commit(profile, "entry_updated", id);
}

CollectionService::Result CollectionService::delete_entry(const std::string& record_id) {
    if (record_id.starts_with(LONE_PHOTO))
        return delete_photo(record_id.substr(LONE_PHOTO.size()));
    Json profile = session_->snapshot();
    const Json* entry = profile["collection"]["entries"].find(record_id);
    if (!entry)
        return {false, "missing_entry"};
    // Copied before the erase, because `entry` points into the profile that is about to change.
    const std::string photo_id = (*entry)["photo_id"].to_text();
    profile.edit("collection").edit("entries").erase(record_id);
    const Result result = commit(profile, "entry_deleted");
    // Looks at the session after the save, where the deleted entry is gone and cannot count
    // itself.
    const bool still_shown = std::ranges::any_of(
        session_->view("collection")["entries"].entries(),
        [&](const Json::Entry& other) { return other.value["photo_id"].to_text() == photo_id; });
    // A photo left without entries would come back in records() as a lone one, so it goes too.
    // This is a second save, and its outcome does not change the result.
    if (result.ok && !still_shown && photos().contains(photo_id))
        delete_photo(photo_id);
    return result;
}

// A journey moves nobody's evening to another day. Older ones do not know where they were written.
DateTime CollectionService::local_time(std::int64_t at, const Json& zone) const {
    // Offsets are held within a day either way, so 5000 becomes 1440 and the cast to int cannot
    // overflow.
    constexpr std::int64_t FURTHEST = 24 * 60;
    return zone.is_number()
               ? date_time(static_cast<double>(at),
                           static_cast<int>(std::clamp(zone.to_int(), -FURTHEST, FURTHEST)))
               : session_->clock.local_datetime_of(at);
}

std::string CollectionService::default_mood() const {
    const std::string today = date_text(session_->clock.local_datetime());
    for (const Json& day : session_->view("memories")["mood_log"].items()) {
        // The first line for today wins if the log has several.
        if (day["date"].to_text() == today)
            return day["mood"].to_text();
    }
    return "";
}

std::vector<CollectionService::Record> CollectionService::records() const {
    std::vector<Record> all;
    std::set<std::string> told;
    for (const auto& [id, entry] : session_->view("collection")["entries"].entries()) {
        const std::int64_t at = entry["at"].to_int();
        Record record{id,
                      at,
                      local_time(at, entry["zone"]),
                      entry["text"].to_text(),
                      entry["mood"].to_text(),
                      entry["photo_id"].to_text()};
        // The words stay readable when their photo is no longer there.
        if (!photos().contains(record.photo_id))
            record.photo_id.clear();
        told.insert(record.photo_id);
        all.push_back(std::move(record));
    }
    for (const auto& [id, photo] : photos().entries()) {
        const std::int64_t at = photo["added_at"].to_int();
        // Photos that no entry shows become records of their own, with the prefix that
        // update_entry() and delete_entry() recognise.
        if (!told.contains(id))
            all.push_back({std::string(LONE_PHOTO) + id, at, local_time(at, photo["zone"]), "", "",
                           id, true});
    }
    std::ranges::sort(all, [](const Record& a, const Record& b) {
        // Newest first. The id settles equal times, so the order is the same on each call.
        return a.at != b.at ? a.at > b.at : a.id < b.id;
    });
    return all;
}

std::vector<CollectionService::Day> CollectionService::records_by_date() const {
    std::vector<Day> days;
    for (Record& record : records()) {
        const std::string date = date_text(record.local);
        // Whoever flies west has a day twice.
        const auto latest = days.end() - std::min<std::ptrdiff_t>(2, std::ssize(days));
        // Flying west can give the dates 5, 4, 5 from the newest back. Looking only at the last
        // day would open a second group for the 5th; looking at the last two finds the first.
        auto day = std::ranges::find(latest, days.end(), date, &Day::date);
        if (day == days.end())
            day = days.insert(day, {date, {}});
        day->records.push_back(std::move(record));
    }
    return days;
}
