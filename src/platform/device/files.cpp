/*
 * Builds the app's file operations from the single calls of a FileLayer and turns their error
 * numbers into a FileResult with a readable sentence. Writing opens its file through
 * open_to_write(), which can move a folder out of the way. After a full disk, write(),
 * write_verified() and make_folder() let makes_room() clear the cache folder and then try again.
 * replace() joins these steps: it makes the folder, writes and checks a neighbour file and renames
 * it over the target. An object holds only a pointer to its layer, so what lasts between calls
 * lies on the disk.
 */
#include "platform/device/files.h"

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <system_error>

#include "platform/base/text.h"
#include "platform/device/folders.h"

namespace {

FileResult result_of(int code, const char* what, const std::string& path) {
    if (code == 0)
        return {};
    return {
        false, code,
        std::string("Cannot ") + what + " " + path + ": " + std::generic_category().message(code)};
}

constexpr int TRIES = 3;  // of what may fail for a moment only

}  // namespace

// When all attempts fail, the cleared facts are returned, so exists() is false as well when the
// disk gave no answer.
FileFacts Files::facts(const std::string& path) const {
    FileFacts facts;
    for (int i = 0; i < TRIES && layer_->facts(path, facts) != 0; ++i)
        facts = {};
    return facts;
}

// One attempt and up to two more. A missing file, a folder or a file over the limit would only
// give the same answer again, so these end the loop at once.
FileResult Files::read(const std::string& path, std::string& content, std::size_t limit) const {
    FileResult result = read_once(path, content, limit);
    for (int i = 1; i < TRIES && !result; ++i) {
        if (result.code == ENOENT || result.code == EISDIR || result.code == EFBIG)
            break;  // that is how it is
        result = read_once(path, content, limit);
    }
    return result;
}

// Only EIO repeats the loop, and each round is a read() with up to three attempts, so a broken
// place is tried up to nine times before it is believed. EACCES alone does not count: when a
// folder above refuses, facts() learns nothing, `barred` stays false, and the file itself may be
// sound.
bool Files::never_readable(const std::string& path) const {
    std::string content;
    int code = EIO;
    for (int i = 0; i < TRIES && code == EIO; ++i)
        code = read(path, content).code;
    return code == EIO || code == EISDIR || (code == EACCES && facts(path).barred);
}

// Each check runs only while `error` is 0, so the first reason is the one reported. After a
// failure `content` is empty, even if part of the file had been read.
FileResult Files::read_once(const std::string& path, std::string& content,
                            std::size_t limit) const {
    content.clear();
    FileFacts facts;
    int error = layer_->facts(path, facts);
    if (error == 0 && !facts.exists)
        error = ENOENT;
    if (error == 0 && facts.folder)
        error = EISDIR;
    if (error == 0 && facts.size > limit)
        error = EFBIG;
    int handle = -1;
    if (error == 0)
        error = layer_->open(path, FileLayer::Open::READ, handle);
    if (error != 0)
        return result_of(error, "read", path);

    // One byte more than expected, so that the end is seen without another buffer; a file that
    // grows meanwhile, or has no length of its own, is read to its end all the same.
    std::size_t filled = 0;
    // For a file of 10 bytes the buffer has 11: one read can bring the 10, and the next gets 0 in
    // the free byte, which is the end.
    content.resize(static_cast<std::size_t>(facts.size) + 1);
    for (;;) {
        std::size_t got = 0;
        error = layer_->read(handle, content.data() + filled, content.size() - filled, got);
        if (error != 0 || got == 0)
            break;
        filled += got;
        // The size found earlier may be out of date, so the limit is held against the bytes really
        // read too.
        if (filled > limit) {
            error = EFBIG;
            break;
        }
        // A read into no free space would return 0 and pass for the end, so a full buffer has to
        // grow first. It gains half its size or 64 KiB, whichever is more: 11 bytes become 65547.
        if (filled == content.size())
            content.resize(content.size() + std::max<std::size_t>(content.size() / 2, 65536));
    }
    layer_->close(handle);
    content.resize(error == 0 ? filled : 0);
    return result_of(error, "read", path);
}

// A file where a folder belongs, or a folder where a file does. Below the player's folder it can be
// nobody's but the app's, and would be in its way for ever.
bool Files::makes_way(const std::string& path) const {
    // user_path("") ends in a slash, so neither the player's folder itself nor a neighbour whose
    // name merely begins alike counts as below it.
    return path.starts_with(user_path("")) && put_aside(path);
}

// On a full disk, what the app keeps only to be quicker gives its room to what a player made.
bool Files::makes_room(int error, const std::string& path) const {
    const std::string quicker = user_path("cache");
    // The removal stands last, so nothing is lost unless all the other conditions hold. After a
    // true answer the cache folder is gone; the next call finds none and answers false, which ends
    // the recursion in write_verified().
    return (error == ENOSPC || error == EDQUOT) && path.starts_with(user_path("")) &&
           !path.starts_with(quicker) && exists(quicker) && remove_all(quicker);
}

int Files::open_to_write(const std::string& path, FileLayer::Open how, int& handle) const {
    // The second open happens only if the folder could be moved; otherwise the caller gets the
    // EISDIR.
    const int error = layer_->open(path, how, handle);
    return error == EISDIR && makes_way(path) ? layer_->open(path, how, handle) : error;
}

FileResult Files::put(const std::string& path, std::string_view content, FileLayer::Open how,
                      Keep keep) const {
    // This has to be asked before the open makes the file. A new name is kept in the folder, which
    // needs a flush of its own to survive a power cut; for a file that was there already, flushing
    // the file is enough.
    const bool fresh = keep == Keep::NOW && !exists(path);
    int handle = -1;
    int error = open_to_write(path, how, handle);
    if (error != 0)
        return result_of(error, "write", path);
    error = layer_->write(handle, content.data(), content.size());
    if (error == 0 && keep == Keep::NOW)
        error = layer_->flush(handle);
    // The handle is closed after a failed write too. An error from closing counts only if nothing
    // failed before it, so that the first reason is kept.
    const int closing = layer_->close(handle);
    if (error == 0)
        error = closing;
    if (error == 0 && fresh)
        error = layer_->flush_folder(folder_of(path));
    return result_of(error, "write", path);
}

FileResult Files::write(const std::string& path, std::string_view content, Keep keep) const {
    const FileResult result = put(path, content, FileLayer::Open::WRITE, keep);
    // The second attempt opens with WRITE, which empties the file, so nothing of the first one
    // remains in it.
    return makes_room(result.code, path) ? put(path, content, FileLayer::Open::WRITE, keep)
                                         : result;
}

FileResult Files::append(const std::string& path, std::string_view content, Keep keep) const {
    // No second attempt after a full disk: part of `content` may already stand at the end of the
    // file and would be added twice.
    return put(path, content, FileLayer::Open::APPEND, keep);
}

// Flushes the bytes, then reads them back through a new handle and compares them. The folder is
// not flushed here; in replace() the rename that follows does so.
FileResult Files::write_verified(const std::string& path, std::string_view content) const {
    int handle = -1;
    int error = open_to_write(path, FileLayer::Open::WRITE, handle);
    if (error != 0)
        return result_of(error, "write", path);
    error = layer_->write(handle, content.data(), content.size());
    if (error == 0)
        error = layer_->flush(handle);
    const int closing = layer_->close(handle);
    if (error != 0 || closing != 0) {
        const FileResult refused = result_of(error != 0 ? error : closing, "write", path);
        return makes_room(refused.code, path) ? write_verified(path, content) : refused;
    }

    std::string found;
    FileResult read_back = read(path, found);
    // Each call succeeded and yet the bytes differ, which is reported as an I/O error.
    if (read_back && found != content)
        return result_of(EIO, "verify", path);
    return read_back;
}

FileResult Files::replace(const std::string& path, std::string_view content) const {
    if (FileResult made = make_folder(folder_of(path)); !made)
        return made;
    // It lies beside the target because a rename works only within one file system.
    const std::string next = path + ".tmp";
    FileResult result = write_verified(next, content);
    if (result)
        result = rename(next, path);
    // The outcome of this removal is dropped. If the rename went through and only the folder's
    // flush failed, nothing is left under this name.
    if (!result)
        layer_->remove(next);  // half a file on a full disk would only take room
    return result;
}

FileResult Files::rename(const std::string& from, const std::string& to, Keep keep) const {
    int error = layer_->rename(from, to);
    // A file cannot be renamed over a folder. makes_way() comes back to this method through
    // put_aside(), then with a target name that holds the time.
    if (error == EISDIR && makes_way(to))
        error = layer_->rename(from, to);
    if (error == 0 && keep == Keep::NOW)
        error = layer_->flush_folder(folder_of(to));
    return result_of(error, "rename", from);
}

// "settings.cfg.invalid_1767225600_123"
std::string Files::name_aside(const std::string& path) {
    const std::chrono::duration<double> now = std::chrono::system_clock::now().time_since_epoch();
    // Only the number loses its dot, those in `path` stay. The milliseconds tell apart two files
    // put aside within the same second.
    return path + ASIDE + replace_all(format("%.3f", now.count()), ".", "_");
}

FileResult Files::put_aside(const std::string& path) const {
    return rename(path, name_aside(path));
}

// A link gives the file a second name and leaves it where it is. If that fails, the file is
// renamed and its old place is empty.
FileResult Files::keep_aside(const std::string& path) const {
    const FileResult linked = link(path, name_aside(path));
    return linked ? linked : put_aside(path);
}

FileResult Files::link(const std::string& from, const std::string& to) const {
    int error = layer_->link(from, to);
    const auto free = [&] {
        return !is_folder(to) ? layer_->remove(to) : makes_way(to) ? 0 : EEXIST;
    };
    // A link cannot replace what holds the name, so a file there is deleted and a folder moved
    // aside before the second try. The assignment puts the outcome of this in place of EEXIST, so
    // a failed removal is the reason that the caller sees.
    if (error == EEXIST && (error = free()) == 0)
        error = layer_->link(from, to);
    return result_of(error, "link", from);
}

// The whole file passes through memory, and a failed read leaves `to` untouched.
FileResult Files::copy(const std::string& from, const std::string& to, Keep keep) const {
    std::string content;
    if (FileResult result = read(from, content); !result)
        return result;
    return write(to, content, keep);
}

// Parents come first: for "a/b" it calls itself for "a", which calls it for ".", and a folder that
// exists ends the descent. A file that was moved out of the way leaves facts.folder false, so the
// work goes on as if the place had been empty.
FileResult Files::make_folder(const std::string& path) const {
    FileFacts facts;
    int error = layer_->facts(path, facts);
    if (error == 0 && facts.exists && !facts.folder && !makes_way(path))
        error = ENOTDIR;
    if (error != 0 || facts.folder)
        return result_of(error, "make folder", path);
    const std::string parent = folder_of(path);
    if (parent != path) {
        if (FileResult made = make_folder(parent); !made)
            return made;
    }
    error = layer_->make_folder(path);
    if (makes_room(error, path))
        error = layer_->make_folder(path);
    // Someone else may have made the folder since it was looked for; then the aim is reached.
    if (error == EEXIST && is_folder(path))
        error = 0;
    if (error == 0)
        error = layer_->flush_folder(parent);
    return result_of(error, "make folder", path);
}

FileResult Files::remove(const std::string& path) const {
    const int error = layer_->remove(path);
    return result_of(error == ENOENT ? 0 : error, "remove", path);
}

FileResult Files::remove_all(const std::string& path) const {
    // A link to a folder goes as a link: what it points to belongs to someone else.
    FileResult result = remove(path);
    // A file, a link, an empty folder and a missing path are settled by now. Only a folder with
    // something in it goes on, for which systems use either of these two codes.
    if (result || (result.code != ENOTEMPTY && result.code != EEXIST))
        return result;
    // One that refuses to go keeps none of the others.
    FileResult refused{.ok = true};
    // The first refusal is the one returned. The folder itself is tried again only if all of its
    // names went.
    for (const std::string& name : list(path)) {
        if (FileResult inner = remove_all(join_path(path, name)); !inner && refused)
            refused = inner;
    }
    return refused ? remove(path) : refused;
}

std::vector<std::string> Files::list(const std::string& path) const {
    std::vector<std::string> names;
    for (int i = 0; i < TRIES; ++i) {
        // A failed attempt may leave names behind, which the next one would add a second time.
        names.clear();
        const int error = layer_->list(path, names);
        if (error == 0 || error == ENOENT)
            break;
    }
    std::sort(names.begin(), names.end());
    return names;
}

// An empty folder adds no slash, as that would turn a relative name into one at the root.
std::string join_path(std::string_view folder, std::string_view name) {
    std::string path(folder);
    if (!path.empty() && path.back() != '/')
        path += '/';
    return path.append(name);
}

// "a/b/" gives "a". "/a" gives "/", because at least one character is kept, and "/" gives itself,
// by which make_folder() knows that there is no parent left.
std::string folder_of(std::string_view path) {
    while (path.size() > 1 && path.back() == '/')
        path.remove_suffix(1);
    const std::size_t slash = path.rfind('/');
    if (slash == std::string_view::npos)
        return ".";
    return std::string(path.substr(0, std::max<std::size_t>(slash, 1)));
}

std::string file_name_of(std::string_view path) {
    const std::size_t slash = path.rfind('/');
    return std::string(slash == std::string_view::npos ? path : path.substr(slash + 1));
}
