/*
 * Unpacks the app's archive into a folder named after the contents and returns its path, or an
 * empty string on failure. The first archive is unpacked before the return, the later one in a
 * background task. That task also writes the marker file once the first archive is on disk. A
 * start that finds the marker skips the first archive; without it, all folders with the same
 * prefix are removed and unpacking begins anew.
 */
#include "platform/device/app_data.h"

#include <SDL_rwops.h>
#include <unistd.h>
#include <zip.h>

#include <future>
#include <initializer_list>
#include <memory>
#include <utility>

#include "platform/base/log.h"
#include "platform/base/text.h"
#include "platform/device/files.h"

namespace {

constexpr const char* FOLDER_START = "data-";
constexpr const char* KEPT = "kept";  // a file that says: also after a power cut

// Nothing is ever written back, so discarding is enough; it also lets go of the source, which
// closes the file.
struct CloseZip {
    void operator()(zip_t* archive) const { zip_discard(archive); }
};
using Archive = std::unique_ptr<zip_t, CloseZip>;

// Lets the archive be read where it lies, also inside an Android package.
zip_int64_t answer(void* user, void* data, zip_uint64_t size, zip_source_cmd_t what) {
    auto* file = static_cast<SDL_RWops*>(user);
    switch (what) {
        case ZIP_SOURCE_SUPPORTS:
            // The list ends with -1. Seeking and telling belong in it because a zip keeps its
            // directory at the end.
            return zip_source_make_command_bitmap(
                ZIP_SOURCE_OPEN, ZIP_SOURCE_READ, ZIP_SOURCE_CLOSE, ZIP_SOURCE_STAT,
                ZIP_SOURCE_ERROR, ZIP_SOURCE_SEEK, ZIP_SOURCE_TELL, ZIP_SOURCE_FREE, -1);
        case ZIP_SOURCE_OPEN:
            // The file stays open until the source is freed, so opening only means going back to
            // the start.
            return SDL_RWseek(file, 0, RW_SEEK_SET) < 0 ? -1 : 0;
        case ZIP_SOURCE_READ:
            return static_cast<zip_int64_t>(SDL_RWread(file, data, 1, size));
        case ZIP_SOURCE_SEEK: {
            zip_error_t error{};
            // Turns an offset from the start, the current place or the end into one from the
            // start.
            const zip_int64_t to = zip_source_seek_compute_offset(
                static_cast<zip_uint64_t>(SDL_RWtell(file)),
                static_cast<zip_uint64_t>(SDL_RWsize(file)), data, size, &error);
            return to < 0 || SDL_RWseek(file, to, RW_SEEK_SET) < 0 ? -1 : 0;
        }
        case ZIP_SOURCE_TELL:
            return SDL_RWtell(file);
        case ZIP_SOURCE_STAT: {
            auto* facts = static_cast<zip_stat_t*>(data);
            zip_stat_init(facts);
            // Tells libzip which fields are filled in; here only the size.
            facts->valid = ZIP_STAT_SIZE;
            facts->size = static_cast<zip_uint64_t>(SDL_RWsize(file));
            return sizeof *facts;
        }
        case ZIP_SOURCE_ERROR: {
            zip_error_t error;
            zip_error_init_with_code(&error, ZIP_ER_READ);
            return zip_error_to_data(&error, data, size);
        }
        case ZIP_SOURCE_FREE:
            SDL_RWclose(file);
            return 0;
        default:
            return 0;
    }
}

Archive open_archive(const std::string& path) {
    SDL_RWops* file = SDL_RWFromFile(path.c_str(), "rb");
    if (!file)
        return nullptr;
    // From here on the source owns the file and closes it when freed. Before that, a failure has
    // to close it by hand.
    zip_source_t* source = zip_source_function_create(answer, file, nullptr);
    if (!source) {
        SDL_RWclose(file);
        return nullptr;
    }
    // Only a successful open takes over the source; after a failed one it still has to be freed
    // here.
    Archive archive(zip_open_from_source(source, ZIP_RDONLY, nullptr));
    if (!archive)
        zip_source_free(source);
    return archive;
}

zip_uint64_t count_of(const Archive& archive) {
    // No archive counts as an empty one, so callers can loop without asking.
    return archive ? static_cast<zip_uint64_t>(zip_get_num_entries(archive.get(), 0)) : 0;
}

// Other archives give another name, whatever their version says.
std::string folder_name(std::initializer_list<const Archive*> archives) {
    std::uint64_t mark = 1469598103934665603u;
    for (const Archive* archive : archives) {
        // Each entry mixes in its checksum and, shifted into the upper half, its size. Multiplying
        // after each one makes the order count too.
        for (zip_uint64_t i = 0; i < count_of(*archive); ++i) {
            zip_stat_t facts;
            if (zip_stat_index(archive->get(), i, 0, &facts) == 0)
                mark = (mark ^ facts.crc ^ facts.size << 32) * 1099511628211u;
        }
    }
    return format("%s%016llx", FOLDER_START, static_cast<unsigned long long>(mark));
}

// Only below the folder that it is unpacked into.
bool safe_name(std::string_view name) {
    // Only a whole part counts: "a/../b" is refused, "a..b" is not.
    for (const std::string_view part : split(name, '/'))
        if (part == "..")
            return false;
    return !name.empty() && name[0] != '/' && name.find('\\') == std::string_view::npos;
}

// `running`: the app may ask for the file at any time, so it must be whole from the start.
bool unpack_entry(zip_t* archive, zip_uint64_t index, const std::string& folder,
                  bool running = false) {
    zip_stat_t facts;
    if (zip_stat_index(archive, index, 0, &facts) != 0 || !safe_name(facts.name))
        return false;
    const std::string path = join_path(folder, facts.name);
    const Files files;
    // What is already there counts as done, so work that was broken off goes on with the entries
    // still lacking.
    if (running && files.exists(path))
        return true;
    // An entry with a slash at its end is a folder and has no content.
    if (path.ends_with('/'))
        return static_cast<bool>(files.make_folder(path.substr(0, path.size() - 1)));
    std::string content(facts.size, '\0');
    zip_file_t* file = zip_fopen_index(archive, index, 0);
    if (!file)
        return false;
    const bool whole =
        zip_fread(file, content.data(), content.size()) == static_cast<zip_int64_t>(content.size());
    // Closing tells whether the bytes were the right ones.
    const bool right = zip_fclose(file) == 0;
    // Nothing reaches the disk unless the content was read in full and its check passed. The
    // folder is made here because an archive need not list its folders.
    return whole && right && files.make_folder(folder_of(path)) &&
           (running ? files.replace(path, content) : files.write(path, content));
}

// What nobody has to wait for.
void go_on(const std::string& folder, const Archive& later) {
    const Files files;
    // The sync must come before the marker; otherwise a power cut could leave the marker without
    // the files it vouches for. It speaks for the first archive only.
    if (!files.exists(join_path(folder, KEPT))) {
        ::sync();  // once for all files; it also waits for what other apps have written
        (void)files.write(join_path(folder, KEPT), "");
    }
    // Runs at every start, marker or not. An entry that fails is logged and gets another try next
    // time.
    for (zip_uint64_t i = 0; i < count_of(later); ++i)
        if (!unpack_entry(later.get(), i, folder, true))
            log_error(format("Still packed: %s", zip_get_name(later.get(), i, 0)));
}

}  // namespace

std::string unpacked_data(const std::string& archive_path, const std::string& parent,
                          const std::string& later_path) {
    // Static because a future from std::async waits when it is destroyed: as a local it would hold
    // up the return. Waiting for it first also keeps the old task from writing into folders that
    // are removed below.
    static std::future<void> going_on;
    going_on = {};  // waits for the last one
    const Archive archive = open_archive(archive_path);
    if (!archive) {
        log_error("The app's files cannot be read: " + archive_path);
        return {};
    }
    Archive later = later_path.empty() ? nullptr : open_archive(later_path);
    const Files files;
    // Both archives go into the name, so a change in the later one alone also leads to a new
    // folder.
    const std::string folder = join_path(parent, folder_name({&archive, &later}));
    if (!files.exists(join_path(folder, KEPT))) {
        // What an older version left, or a start that was cut short.
        for (const std::string& old : files.list(parent))
            if (old.starts_with(FOLDER_START))
                files.remove_all(join_path(parent, old));
        for (zip_uint64_t i = 0; i < count_of(archive); ++i) {
            if (unpack_entry(archive.get(), i, folder))
                continue;
            log_error(format("The app's files cannot be unpacked: %s",
                             zip_get_name(archive.get(), i, 0)));
            // Leaves no half-filled folder behind.
            files.remove_all(folder);
            return {};
        }
    }
    // The task owns its copy of the path and the later archive, since both must outlive this call.
    going_on = std::async(std::launch::async,
                          [folder, later = std::move(later)] { go_on(folder, later); });
    return folder;
}
