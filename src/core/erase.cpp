#include "core/erase.h"

#include <algorithm>
#include <cerrno>

namespace {

constexpr const char* OWN_NAMES[] = {
    "profiles",
    "photo_inbox",
    "snapshots",
    "cache",
    "drafts",
    "usage",
    "qa_gameplay",
    "mossglade_photo_request.json",
    "mossglade_photo_response.json",
    "mossglade_photo_native_state.json",
    "mossglade_album_request.json",
    "mossglade_album_response.json",
    "mossglade_share_request.json",
    "mossglade_share_response.json",
    "mossglade_notify_schedule.json",
    "mossglade_notify_permission.json",
    "mossglade_notify_state.json",
    "mossglade_notify_opened.json",
    "room_lights.cfg",
    "temp_record_player.cfg",
    "mossglade_look.cfg",
    "mossglade_model_styles.cfg",
    "mossglade_play_toys.cfg",
    "mossglade_calendar.cfg",
    "runtime_settings.cfg",
    "layout_v1.json",
    "layout_preview_dev.cfg",
    "dev_tools.cfg",
};

}  // namespace

void Eraser::erase(const std::string& path) {
    if (std::ranges::count(files_.list(folder_of(path)), file_name_of(path)))
        take(path);
}

void Eraser::take(const std::string& path) {
    if (std::ranges::count(spared_, path))
        return;
    // A link goes as a link: what it points to belongs to someone else. Unless the save lies there.
    const bool holds_spared = std::ranges::any_of(
        spared_, [&](const std::string& spared) { return spared.starts_with(path + '/'); });
    FileResult gone =
        holds_spared ? FileResult{.ok = false, .code = ENOTEMPTY} : files_.remove(path);
    if (gone.code == ENOTEMPTY || gone.code == EEXIST) {
        for (const std::string& name : files_.list(path))
            take(join_path(path, name));
        if (!files_.list(path).empty())
            return;
        gone = files_.remove(path);
    }
    (gone ? removed_ : failed_).push_back(path);
}

void Eraser::erase_own_files(const std::string& root) {
    for (const char* name : OWN_NAMES)
        erase(join_path(root, name));
    for (const std::string& name : files_.list(root))
        if (name.find(Files::ASIDE) != std::string::npos)
            erase(join_path(root, name));
}

void Eraser::erase_empty_folders(std::string folder, const std::string& root) {
    const std::string below = join_path(root, "");
    while (folder.starts_with(below) && files_.is_folder(folder) && files_.remove(folder)) {
        removed_.push_back(folder);
        folder = folder_of(folder);
    }
}
