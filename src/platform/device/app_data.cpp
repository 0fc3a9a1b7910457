#include "platform/device/app_data.h"

#include <SDL_rwops.h>
#include <unistd.h>
#include <zip.h>

#include <memory>

#include "platform/base/log.h"
#include "platform/base/text.h"
#include "platform/device/files.h"

namespace {

constexpr const char* FOLDER_START = "data-";

struct CloseZip {
    void operator()(zip_t* archive) const { zip_discard(archive); }
};
using Archive = std::unique_ptr<zip_t, CloseZip>;

// Lets the archive be read where it lies, also inside an Android package.
zip_int64_t answer(void* user, void* data, zip_uint64_t size, zip_source_cmd_t what) {
    auto* file = static_cast<SDL_RWops*>(user);
    switch (what) {
        case ZIP_SOURCE_SUPPORTS:
            return zip_source_make_command_bitmap(
                ZIP_SOURCE_OPEN, ZIP_SOURCE_READ, ZIP_SOURCE_CLOSE, ZIP_SOURCE_STAT,
                ZIP_SOURCE_ERROR, ZIP_SOURCE_SEEK, ZIP_SOURCE_TELL, ZIP_SOURCE_FREE, -1);
        case ZIP_SOURCE_OPEN:
            return SDL_RWseek(file, 0, RW_SEEK_SET) < 0 ? -1 : 0;
        case ZIP_SOURCE_READ:
            return static_cast<zip_int64_t>(SDL_RWread(file, data, 1, size));
        case ZIP_SOURCE_SEEK: {
            zip_error_t error{};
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
    zip_source_t* source = zip_source_function_create(answer, file, nullptr);
    if (!source) {
        SDL_RWclose(file);
        return nullptr;
    }
    Archive archive(zip_open_from_source(source, ZIP_RDONLY, nullptr));
    if (!archive)
        zip_source_free(source);
    return archive;
}

// Another archive gives another name, whatever its version says.
std::string folder_name(zip_t* archive) {
    std::uint64_t mark = 1469598103934665603u;
    for (zip_uint64_t i = 0; i < static_cast<zip_uint64_t>(zip_get_num_entries(archive, 0)); ++i) {
        zip_stat_t facts;
        if (zip_stat_index(archive, i, 0, &facts) == 0)
            mark = (mark ^ facts.crc ^ facts.size << 32) * 1099511628211u;
    }
    return format("%s%016llx", FOLDER_START, static_cast<unsigned long long>(mark));
}

// Only below the folder that it is unpacked into.
bool safe_name(std::string_view name) {
    for (const std::string_view part : split(name, '/'))
        if (part == "..")
            return false;
    return !name.empty() && name[0] != '/' && name.find('\\') == std::string_view::npos;
}

bool unpack_entry(zip_t* archive, zip_uint64_t index, const std::string& folder) {
    zip_stat_t facts;
    if (zip_stat_index(archive, index, 0, &facts) != 0 || !safe_name(facts.name))
        return false;
    const std::string path = join_path(folder, facts.name);
    const Files files;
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
    return whole && right && files.make_folder(folder_of(path)) && files.write(path, content);
}

}  // namespace

std::string unpacked_data(const std::string& archive_path, const std::string& parent) {
    const Archive archive = open_archive(archive_path);
    if (!archive) {
        log_error("The app's files cannot be read: " + archive_path);
        return {};
    }
    const Files files;
    const std::string name = folder_name(archive.get());
    const std::string folder = join_path(parent, name);
    if (files.exists(folder))
        return folder;

    // What an older version left, or a start that was cut short.
    for (const std::string& old : files.list(parent))
        if (old.starts_with(FOLDER_START))
            files.remove_all(join_path(parent, old));
    const std::string unfinished = folder + ".part";
    const auto count = static_cast<zip_uint64_t>(zip_get_num_entries(archive.get(), 0));
    for (zip_uint64_t i = 0; i < count; ++i) {
        if (unpack_entry(archive.get(), i, unfinished))
            continue;
        log_error(
            format("The app's files cannot be unpacked: %s", zip_get_name(archive.get(), i, 0)));
        files.remove_all(unfinished);
        return {};
    }
    ::sync();  // once for all files, before the name says that they are complete
    return files.rename(unfinished, folder) ? folder : std::string();
}
