#pragma once

#include <cstddef>
#include <limits>
#include <string>
#include <string_view>
#include <vector>

#include "platform/device/file_layer.h"

struct FileResult {
    bool ok = true;
    int code = 0;       // errno of the call that failed
    std::string error;  // "Cannot write profile.json: No space left on device"

    explicit operator bool() const { return ok; }
};

// Files and folders by UTF-8 path. Nothing throws; a failed call leaves its reason in the result.
// Looking and reading are tried again before they fail.
// In the player's folder, a file where a folder is to be made is put aside, and so the other way
// round.
class Files {
public:
    enum class Keep {
        SOON,  // the system writes it when it finds the time
        NOW,   // it survives a power cut once the call has returned
    };
    static constexpr std::size_t NO_LIMIT = std::numeric_limits<std::size_t>::max();

    explicit Files(FileLayer& layer = FileLayer::system()) : layer_(&layer) {}

    [[nodiscard]] FileFacts facts(const std::string& path) const;
    [[nodiscard]] bool exists(const std::string& path) const { return facts(path).exists; }
    [[nodiscard]] bool is_folder(const std::string& path) const { return facts(path).folder; }

    // A file longer than `limit` bytes is refused with code EFBIG before it is read.
    FileResult read(const std::string& path, std::string& content,
                    std::size_t limit = NO_LIMIT) const;
    FileResult write(const std::string& path, std::string_view content,
                     Keep keep = Keep::SOON) const;
    FileResult append(const std::string& path, std::string_view content,
                      Keep keep = Keep::SOON) const;

    // Puts `content` in the file's place as one step: whatever happens, the path holds either the
    // old file or the whole new one. The new bytes go to `path`.tmp, are flushed and read back
    // first. Makes missing folders.
    FileResult replace(const std::string& path, std::string_view content) const;

    // The two halves of replace(), for a caller that does something in between.
    FileResult write_verified(const std::string& path, std::string_view content) const;
    FileResult rename(const std::string& from, const std::string& to,
                      Keep keep = Keep::NOW) const;  // over an existing file

    // Nobody will ever read what lies there: a folder, a file without the right to it, a broken
    // place on the disk. Where a call only failed, the file may be as sound as ever.
    [[nodiscard]] bool never_readable(const std::string& path) const;

    // Nobody can use what lies there, but somebody may want it back: it stays beside its place.
    FileResult put_aside(const std::string& path) const;
    FileResult keep_aside(const std::string& path) const;  // in its place as well, where it can
    static constexpr const char* ASIDE = ".invalid_";  // then the time; the end of its name there
    static std::string name_aside(const std::string& path);

    // A second name for the same file, which needs no room of its own. Not every system allows it.
    FileResult link(const std::string& from, const std::string& to) const;
    FileResult copy(const std::string& from, const std::string& to, Keep keep = Keep::SOON) const;
    FileResult make_folder(const std::string& path) const;  // and its missing parents
    FileResult remove(const std::string& path) const;       // a missing file is fine
    FileResult remove_all(const std::string& path) const;   // a folder with all it holds

    // Names in the folder, hidden ones too, sorted by byte; a missing folder has none.
    [[nodiscard]] std::vector<std::string> list(const std::string& path) const;

private:
    FileResult read_once(const std::string& path, std::string& content, std::size_t limit) const;
    [[nodiscard]] bool makes_way(const std::string& path) const;
    [[nodiscard]] bool makes_room(int error, const std::string& path) const;
    int open_to_write(const std::string& path, FileLayer::Open how, int& handle) const;
    FileResult put(const std::string& path, std::string_view content, FileLayer::Open how,
                   Keep keep) const;

    FileLayer* layer_;
};

// "a/b" and "c.json" make "a/b/c.json".
std::string join_path(std::string_view folder, std::string_view name);
std::string folder_of(std::string_view path);     // "." when the path names none
std::string file_name_of(std::string_view path);  // with its extension
