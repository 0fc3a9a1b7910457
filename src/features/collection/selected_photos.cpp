/*
 * Copies photo files from another profile's "photos" folder into the current collection and
 * records in "metadata" which local photo each became. Ids come from that profile's saved state
 * first, then from file names the state does not mention. Each id is committed by itself, so a
 * failure later in the list leaves the earlier ones in place.
 */
#include "features/collection/selected_photos.h"

#include <algorithm>
#include <vector>

#include "core/game_session.h"
#include "features/collection/collection_service.h"
#include "platform/base/image.h"
#include "platform/device/digest.h"

namespace {

constexpr const char* RECOVERED = "recovered_selection_ids";  // in "metadata": there, here
constexpr std::string_view ENDING = ".jpg";

// The run's own picture as the collection would have kept it.
std::string kept_digest(const std::string& fixture) {
    const PhotoPrint print = PhotoPrint::make(fixture);
    // The print is hashed rather than the fixture file, because the digest is compared with files
    // from the photo folder. An empty answer means that no print could be made.
    return print.ok() ? sha256_hex(print.full) : "";
}

}  // namespace

int SelectedPhotos::recover(CollectionService& collection, GameSession& session) const {
    const Files files;
    const ProfileStore::Document source = ProfileStore(profile).read_document(profile);
    const std::string own = kept_digest(fixture);
    // Without a digest of its own picture the run's test photo could not be told from a chosen
    // one, so nothing is taken.
    if (source.status != ProfileStore::Document::Status::valid || own.empty())
        return 0;
    const std::string folder = join_path(folder_of(profile), "photos");
    std::vector<std::string> ids;
    for (const auto& [id, photo] : source.state["collection"]["photos"].entries())
        ids.push_back(id);
    for (const std::string& name : files.list(folder))
        if (name.ends_with(ENDING))
            if (std::string id = name.substr(0, name.size() - ENDING.size());
                !std::ranges::count(ids, id))
                ids.push_back(std::move(id));

    int count = 0;
    for (const std::string& id : ids) {
        const std::string path = join_path(folder, id + std::string(ENDING));
        std::string bytes;
        if (collection.image_path(id, CollectionService::Size::FULL).empty() ||
            session.view("metadata")[RECOVERED].contains(id) ||
            !files.read(path, bytes, PhotoPrint::MOST_BYTES))
            continue;
        // This is the digest of the file's bytes, and the search below looks for it among the
        // photos' source_sha256. Two ids with the same bytes therefore end at one local photo.
        const std::string digest = sha256_hex(bytes);
        if (digest == own)
            continue;
        std::string here;
        for (const auto& [known, photo] : session.view("collection")["photos"].entries())
            if (photo["source_sha256"].to_text() == digest)
                here = known;
        if (here.empty())
            here = collection.import_photo(path).id;
        if (here.empty())
            continue;
        Json metadata = session.section("metadata");
        metadata.edit(RECOVERED).set(id, here);
        // An id counts once its entry is stored. If the commit fails, the id stays out of the
        // table and a later run tries it again.
        if (session.commit_sections({{"metadata", metadata}}))
            ++count;
    }
    return count;
}
