/*
 * Brings picked photos into the collection by way of a staging folder: a pick is copied there,
 * handed to the collection from there, and removed once it has been kept. The id of the pick under
 * way lies in the profile's metadata, and the same id names the phone's file in the inbox and the
 * staged copy. pending() gathers what still waits, and retry() and discard() look their item up in
 * it. bind() has to come first, since it sets the session, the collection and the folders.
 */
#include "features/collection/photo_import_queue.h"

#include <algorithm>
#include <array>

#include "core/game_session.h"
#include "platform/base/text.h"
#include "platform/device/digest.h"

namespace {

constexpr const char* REQUEST = "photo_import_request";
constexpr std::size_t ID_LENGTH = 24;
constexpr const char* HALF = ".tmp";  // the end of its name while it is being copied

// Of a picture that can be read, in small letters; else empty.
std::string ending(const std::string& path) {
    // The part after the last dot counts: "trip.1.JPG" gives "jpg", while a half copy such as
    // "x.jpg.tmp" gives nothing and so stays out of pending().
    constexpr std::array<std::string_view, 4> KNOWN{"jpg", "jpeg", "png", "webp"};
    const std::string name = file_name_of(path);
    const std::size_t dot = name.rfind('.');
    std::string end = dot == std::string::npos ? "" : lower(name.substr(dot + 1));
    return std::ranges::count(KNOWN, end) ? end : "";
}

}  // namespace

void PhotoImportQueue::bind(GameSession& session, CollectionService& collection, Files files) {
    session_ = &session;
    collection_ = &collection;
    files_ = files;
    staging_ = join_path(folder_of(session.storage->path), "photos_pending");
    inbox_ = user_path("photo_inbox");
    sweep();
    if (session.load_status == "recovered")
        take_back_lost();
}

// The profile before the damaged one does not know the newest photo. It waits to be kept again.
void PhotoImportQueue::take_back_lost() const {
    // Moved out of the collection's folder, not copied. The first 24 characters of the name become
    // the id that pending() looks for.
    for (const std::string& photo : collection_->strays()) {
        const std::string from = collection_->image_path(photo, CollectionService::Size::FULL);
        if (files_.exists(from) && files_.make_folder(staging_))
            files_.rename(from, join_path(staging_, photo.substr(0, ID_LENGTH) + ".jpg"));
    }
}

// The app may have ended while it put a photo aside, which is still where it was, or while a page
// held one that nobody has kept.
void PhotoImportQueue::sweep() const {
    for (const std::string& name : files_.list(staging_))
        if (name.ends_with(HALF))
            files_.remove(join_path(staging_, name));
    // The inbox is cleared only after a plain load. Otherwise the profile may not know the newest
    // request, and its photo would be taken for a leftover.
    if (session_->read_only || session_->load_status != "loaded")
        return;
    const std::string awaited = request_id();
    for (const std::string& name : files_.list(inbox_)) {
        const std::string id = name.substr(0, name.find('.'));
        if (valid_id(id) && id != awaited)
            files_.remove(join_path(inbox_, name));
    }
}

// An id becomes part of file names, and hexadecimal digits hold no dot or folder separator.
// UNSTAGED fails the test too, which import_selected() relies on.
bool PhotoImportQueue::valid_id(std::string_view id) {
    return id.size() == ID_LENGTH && id.find_first_not_of("0123456789abcdefABCDEF") == id.npos;
}

std::string PhotoImportQueue::request_id() const {
    return session_->view("metadata")[REQUEST]["id"].to_text();
}

std::string PhotoImportQueue::inbox_image(const std::string& id) const {
    return join_path(inbox_, id + ".jpg");
}

std::string PhotoImportQueue::native_selection() const {
    const std::string id = request_id();
    const std::string path = inbox_image(id);
    return valid_id(id) && files_.exists(path) ? path : "";
}

// Refused while the last request's photo lies in the inbox, unless the caller names that very
// file. That file is not removed here: once the new id is saved it is no longer awaited, and a
// later sweep() can clear it.
std::string PhotoImportQueue::prepare_request(const std::string& instead_of) {
    if (const std::string left = native_selection(); !left.empty() && left != instead_of)
        return "";
    std::string id = secure_random_hex(12);
    Json metadata = session_->section("metadata");
    metadata.set(REQUEST, Json::object({{"id", id}, {"at", session_->clock.now_unix()}}));
    return session_->commit_sections({{"metadata", metadata}}) ? id : "";
}

bool PhotoImportQueue::clear_request() {
    Json metadata = session_->section("metadata");
    return !metadata.erase(REQUEST) || session_->commit_sections({{"metadata", metadata}});
}

// Copied under the half name and renamed after, so that an app ending midway leaves no broken file
// with a picture's ending.
bool PhotoImportQueue::stage(const std::string& from, const std::string& to) const {
    const std::string half = to + HALF;
    if (files_.make_folder(staging_) && files_.copy(from, half, Files::Keep::NOW) &&
        files_.rename(half, to))
        return true;
    files_.remove(half);
    return false;
}

void PhotoImportQueue::import_selected(const std::string& path, std::string id, const Done& done) {
    if (!files_.exists(path))
        return done({false, "missing_image"});
    // A retry of an unstaged photo arrives with UNSTAGED as its id and gets a fresh one here.
    if (!valid_id(id))
        id = secure_random_hex(12);
    const std::string end = ending(path);
    if (end.empty())
        return done({false, "invalid_image"});
    if (files_.facts(path).size > PhotoPrint::MOST_BYTES)
        return done({false, "image_too_large"});
    const std::string staged = join_path(staging_, id + "." + end);
    // A retry passes the staged file itself, and an earlier try may have left a copy under this
    // id. Neither is copied again.
    if (path != staged && !files_.exists(staged) && !stage(path, staged)) {
        unstaged_ = path;
        changed.emit();
        return done({false, "image_write_failed"});
    }
    collection_->import_later(staged, id, [this, path, staged, id, done](const auto& result) {
        // What the phone's picker had left is aside by now.
        if (path == inbox_image(id) || request_id() == id)
            files_.remove(inbox_image(id));
        if (path == unstaged_)
            unstaged_.clear();
        // After a failure the staged copy and the request stay, so pending() can offer the photo
        // again.
        if (result.ok) {
            files_.remove(staged);
            if (request_id() == id)
                clear_request();
        }
        changed.emit();
        done(result);
    });
}

std::vector<PhotoImportQueue::Item> PhotoImportQueue::pending() const {
    std::vector<Item> items;
    for (const std::string& name : files_.list(staging_)) {
        if (const std::string id = name.substr(0, name.find('.'));
            valid_id(id) && !ending(name).empty())
            items.push_back({id, join_path(staging_, name)});
    }
    // The phone's file and a staged copy with the same id are one photo, so it is listed once.
    if (const std::string left = native_selection();
        !left.empty() && !std::ranges::count(items, request_id(), &Item::id))
        items.push_back({request_id(), left});
    std::ranges::sort(items, {}, &Item::id);
    if (!unstaged_.empty() && files_.exists(unstaged_))
        items.push_back({UNSTAGED, unstaged_});
    return items;
}

void PhotoImportQueue::retry(const std::string& id, const Done& done) {
    const std::vector<Item> items = pending();
    const auto item = std::ranges::find(items, id, &Item::id);
    if (item == items.end())
        return done({false, "missing_image"});
    import_selected(item->path, id, done);
}

bool PhotoImportQueue::discard(const std::string& id) {
    const std::vector<Item> items = pending();
    const auto item = std::ranges::find(items, id, &Item::id);
    if (item == items.end())
        return false;
    if (id == UNSTAGED) {
        unstaged_.clear();
    } else {
        // The file goes first: if it cannot be removed, the request stands and the photo stays in
        // the list.
        if (!files_.remove(item->path))
            return false;
        if (request_id() == id) {
            files_.remove(inbox_image(id));
            clear_request();
        }
    }
    changed.emit();
    return true;
}

void PhotoImportQueue::let_go(const std::string& path, const std::string& id) {
    // A path outside the inbox is the player's own file and is left where it is.
    if (folder_of(path) == inbox_)
        files_.remove(path);
    if (path == unstaged_)
        unstaged_.clear();
    if (!valid_id(id))
        return;
    // discard() stops early when it finds no item, so a request without one is cleared after it.
    discard(id);
    if (request_id() == id)
        clear_request();
}
