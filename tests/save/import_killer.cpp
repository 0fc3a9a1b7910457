// Kills a process that brings photos into the collection and takes old ones out, at random moments.
// Each restart must find every photo that had been reported as kept, once and with its files, and
// no file of any other.
//
//     import_killer [times] [seed] [full]
//
// With `full` the disk of TMPDIR, which has to be a small one, has next to no room while it dies.

#include <filesystem>
#include <map>
#include <string>

#include "core/game_session.h"
#include "features/collection/collection_service.h"
#include "features/collection/photo_import_queue.h"
#include "platform/base/text.h"
#include "platform/device/clock.h"
#include "platform/tree/scene_tree.h"
#include "save/killed.h"

namespace {

constexpr std::size_t KEPT = 6;  // older ones are taken out
bool full_disk = false;          // then some are refused

struct Player {
    explicit Player(const std::string& folder) {
        Clock::start({.by_frames = true});
        auto opened = std::make_unique<GameSession>();
        opened->initialize(folder + "/profiles/player/profile_v1.json");
        session = &tree.root().add(std::move(opened));
        collection = &tree.root().make<CollectionService>("CollectionService");
        collection->bind_session(*session);
        queue = &tree.root().make<PhotoImportQueue>("PhotoImportQueue");
        queue->bind(*session, *collection);
    }
    // By the number that each was asked with.
    [[nodiscard]] std::map<long long, std::string> photos() const {
        std::map<long long, std::string> found;
        for (const auto& [id, photo] : session->view("collection")["photos"].entries())
            if (!found.emplace(std::atoll(photo["import_request_id"].to_text().c_str()), id).second)
                give_up("a photo was kept twice");
        return found;
    }
    [[nodiscard]] long long newest() const {
        const auto found = photos();
        return found.empty() ? 0 : found.rbegin()->first;
    }

    SceneTree tree;
    GameSession* session;
    CollectionService* collection;
    PhotoImportQueue* queue;
};

[[noreturn]] void keep_importing(const std::string& folder, int pipe) {
    Player player(folder);
    const auto report = [&](bool kept) {
        const long long number = player.newest();
        if ((!kept && !full_disk) || ::write(pipe, &number, sizeof number) != sizeof number)
            ::_exit(1);
    };
    bool kept = true;
    const auto told = [&](const auto& result) { kept = result.ok; };
    for (const PhotoImportQueue::Item& item : player.queue->pending()) {
        kept = false;
        player.queue->retry(item.id, told);
        player.tree.frame(1.0 / 60);
        report(kept);
    }
    for (;;) {
        kept = false;
        player.queue->import_selected(folder + "/picked.jpg",
                                      format("%024lld", player.newest() + 1), told);
        player.tree.frame(1.0 / 60);
        report(kept);
        for (auto photos = player.photos(); photos.size() > KEPT; photos.erase(photos.begin()))
            if (!player.collection->delete_photo(photos.begin()->second).ok && !full_disk)
                ::_exit(1);
    }
}

void fill_disk(const std::string& folder, Random& random) {
    constexpr std::uintmax_t SMALL = 8 << 20;
    const std::string filler = folder + "/filler";
    Files().remove(filler);
    const std::uintmax_t room = std::filesystem::space(folder).available;
    if (room > SMALL)
        give_up("the disk is not small");
    const auto left = static_cast<std::uintmax_t>(random.whole(0, 40)) * 1024;
    Files().write(filler, std::string(room - std::min(room, left), 'x'));
}

// How many photos were kept but not reported in time: one or none.
long long check(const std::string& folder, long long reported) {
    const Player player(folder);
    const auto photos = player.photos();
    const long long newest = player.newest();
    const std::string found = format("photo %lld after %lld was reported (%s)", newest, reported,
                                     player.session->load_status.c_str());
    if (newest < reported || newest > reported + 1)
        give_up(found);
    if (!photos.empty() &&
        newest - photos.begin()->first + 1 != static_cast<long long>(photos.size()))
        give_up(found + ", with one missing between them");
    for (const auto& [number, id] : photos)
        for (const auto size : {CollectionService::Size::FULL, CollectionService::Size::THUMB}) {
            std::string bytes;
            if (!Files().read(player.collection->image_path(id, size), bytes) ||
                decode_image(bytes).empty())
                give_up(found + ", without its picture");
        }
    // Without a profile every photo's files are left alone: the next start sweeps.
    if (player.session->load_status == "loaded") {
        if (Files().list(player.collection->folder()).size() != 2 * photos.size())
            give_up(found + ", with files that belong to none");
        if (Files().list(folder + "/profiles/player/photos_pending").size() > 1)
            give_up(found + ", with forgotten files among those that wait");
    }
    return newest - reported;
}

}  // namespace

int main(int count, char** words) {
    const KillerWords given(count, words);
    Random random(static_cast<std::uint64_t>(given.seed));
    const std::string folder = temporary_folder("mossglade_imports");
    ::setenv("XDG_DATA_HOME", folder.c_str(), 1);
    Files().write(folder + "/picked.jpg", encode_jpeg(Image(64, 48, Image::Format::RGB), 0.8f));

    Killer killer(random, [&](int pipe) { keep_importing(folder, pipe); });
    long long reported = 0, in_time = 0;
    full_disk = count > 3 && std::string_view(words[3]) == "full";
    for (int i = 0; i < given.times; ++i) {
        if (full_disk)
            fill_disk(folder, random);
        reported = killer.run(reported);
        const long long late = check(folder, reported);
        in_time += late;
        reported += late;
    }
    Files().remove_all(folder);
    std::printf("killed %d times during %lld imports, %lld of them kept but not yet reported\n",
                given.times, reported, in_time);
}
