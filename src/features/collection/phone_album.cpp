/*
 * Hands a picture from the player's folder to the device's album in one of three ways: through a
 * plugin, by a copy into a pictures folder, or by a request file that is answered in another file.
 * Saving picks the way, and the first two have their result at once. With the third, waiting_
 * holds the request's id and the frame step looks for the answer until it comes.
 */
#include "features/collection/phone_album.h"

#include <algorithm>

#include "features/collection/photo_chooser.h"
#include "features/household/household.h"
#include "features/ui/photo/room_photo.h"
#include "features/ui/world_ui.h"
#include "platform/base/text.h"
#include "platform/device/digest.h"
#include "platform/device/files.h"
#include "platform/device/folders.h"
#include "platform/device/native.h"
#include "platform/device/native_notes.h"
#include "platform/device/system_info.h"

namespace {

constexpr const char* PLUGIN = "MossgladeAlbum";

bool is_picture(std::string_view path) {
    return std::ranges::any_of(
        std::initializer_list<std::string_view>{".png", ".jpg", ".jpeg"},
        [end = lower(path)](std::string_view ending) { return end.ends_with(ending); });
}

// The first candidate that exists wins. A phone gets none, so there the plugin or the request file
// has to do the work.
std::string pictures_folder() {
    if (system_info().mobile())
        return "";
    for (const std::string& folder : PhotoChooser::picture_folders())
        if (Files().is_folder(folder))
            return folder;
    return "";
}

}  // namespace

PhoneAlbum::PhoneAlbum()
    : pictures(pictures_folder()),
      has_plugin_(native().has_plugin(PLUGIN)),
      request_file_(user_path("mossglade_album_request.json")),
      response_file_(user_path("mossglade_album_response.json")) {}

void PhoneAlbum::bind(Household& gameplay) {
    gameplay.ui->photo().set_album(*this);
}

bool PhoneAlbum::asks_phone() const {
    return everywhere || system_info().kind == SystemInfo::Kind::IOS;
}

bool PhoneAlbum::available() const {
    return asks_phone() || !pictures.empty() || has_plugin_;
}

// True means saved or, on the way with the request file, only asked: result() is then empty until
// process() has read the answer. The early "error" stands for each return that sets nothing else.
bool PhoneAlbum::save(const std::string& path) {
    waiting_.clear();
    answer_ = "error";
    const std::string folder = user_folder() + '/';
    // The request names the file relative to the player's folder, so the path must begin with that
    // folder and hold no step upwards.
    if (!path.starts_with(folder) || path.find("/../") != path.npos || !is_picture(path) ||
        !Files().exists(path))
        return false;
    if (has_plugin_) {
        answer_ = native().ask_plugin(PLUGIN, "saveToAlbum", path).value_or("error");
        return answer_ == "saved";
    }
    if (!available()) {
        answer_ = "unsupported";
        return false;
    }
    if (!asks_phone())
        return copy_to_pictures(path);
    // The old answer goes before the new request is written; removed later, it could be the new
    // answer that is lost.
    Files().remove(response_file_);
    const std::string id = secure_random_hex(12);
    if (!write_native_note(request_file_,
                           Json::object({{"id", id}, {"file", path.substr(folder.size())}})))
        return false;
    // Set only once the request is written, or process() would wait for an answer to nothing.
    waiting_ = id;
    answer_.clear();
    return true;
}

// Under the number that the picture has here: saved again, it does not lie there twice.
bool PhoneAlbum::copy_to_pictures(const std::string& path) {
    const std::string name = file_name_of(path);
    // "photo_12.png" becomes "mossglade_12.png". Without an underscore npos + 1 wraps to 0, and
    // the whole name is kept.
    const std::string to = join_path(pictures, "mossglade_" + name.substr(name.find('_') + 1));
    if (!Files().copy(path, to)) {
        Files().remove(to);
        return false;
    }
    answer_ = "saved";
    return true;
}

void PhoneAlbum::process(double) {
    if (waiting_.empty())
        return;
    const Json response = read_native_note(response_file_);
    // An answer with another id, or none yet, leaves the wait as it is.
    if (response["id"].to_text() != waiting_)
        return;
    Files().remove(response_file_);
    waiting_.clear();
    const std::string& status = response["status"].to_text();
    answer_ = status == "saved" || status == "denied" ? status : "error";
}
