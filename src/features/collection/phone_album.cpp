#include "features/collection/phone_album.h"

#include <algorithm>

#include "features/gameplay/gameplay.h"
#include "features/ui/photo/room_photo.h"
#include "features/ui/world_ui.h"
#include "platform/base/text.h"
#include "platform/device/digest.h"
#include "platform/device/files.h"
#include "platform/device/folders.h"
#include "platform/device/system_info.h"

namespace {

bool is_picture(std::string_view path) {
    return std::ranges::any_of(std::initializer_list<std::string_view>{".png", ".jpg", ".jpeg"},
                               [&](std::string_view ending) { return path.ends_with(ending); });
}

}  // namespace

PhoneAlbum::PhoneAlbum()
    : request_file_(user_path("mossglade_album_request.json")),
      response_file_(user_path("mossglade_album_response.json")) {}

void PhoneAlbum::bind(Gameplay& gameplay) {
    gameplay.ui->photo().set_album(*this);
}

bool PhoneAlbum::available() const {
    return everywhere || system_info().kind == SystemInfo::Kind::IOS;
}

bool PhoneAlbum::save(const std::string& path) {
    waiting_.clear();
    answer_ = "error";
    const std::string folder = user_folder() + '/';
    if (!available() || !path.starts_with(folder) || !is_picture(path) || !Files().exists(path))
        return false;
    Files().remove(response_file_);
    const std::string id = secure_random_hex(12);
    const Json request = Json::object(
        {{"id", id}, {"process_id", process_id()}, {"file", path.substr(folder.size())}});
    if (!Files().write(request_file_, request.dump()))
        return false;
    waiting_ = id;
    answer_.clear();
    return true;
}

void PhoneAlbum::process(double) {
    std::string text;
    if (waiting_.empty() || !Files().exists(response_file_) ||
        !Files().read(response_file_, text, 64 * 1024))
        return;
    const Json response = Json::parse(text).value;
    if (response["id"].to_text() != waiting_)
        return;
    Files().remove(response_file_);
    waiting_.clear();
    const std::string& status = response["status"].to_text();
    answer_ = status == "saved" || status == "denied" ? status : "error";
}
