#include "features/collection/picture_tin.h"

#include <algorithm>

#include "features/collection/collection_service.h"
#include "features/household/household.h"
#include "features/ui/photo/room_photo.h"
#include "features/ui/world_ui.h"

namespace {

// The same file is the same request, also after a restart: its number, as long as requests are.
std::string request_of(const std::string& path) {
    std::string digits;
    for (const char c : path.substr(path.rfind('/') + 1))
        if (c >= '0' && c <= '9')
            digits += c;
    return std::string(digits.size() < 24 ? 24 - digits.size() : 0, '0') + digits.substr(0, 24);
}

}  // namespace

void PictureTin::bind(Household& gameplay) {
    collection_ = gameplay.collection;
    gameplay.ui->photo().set_tin(*this);
}

void PictureTin::add_picture(const std::string& path,
                             std::function<void(std::string_view problem)> done) {
    collection_->import_later(path, request_of(path), [this, done](const auto& photo) {
        if (!photo.ok)
            return done(photo.code);
        const auto records = collection_->records();
        if (std::ranges::any_of(records, [&](const CollectionService::Record& record) {
                return record.photo_id == photo.id && !record.legacy;
            }))
            return done("");  // the app had ended before the file was gone
        const CollectionService::Result entry = collection_->add_entry({.photo_id = photo.id});
        done(entry.ok ? "" : entry.code);
    });
}
