#pragma once

#include <filesystem>
#include <map>
#include <string>

#include "core/game_session.h"
#include "features/collection/collection_service.h"
#include "features/gameplay/gameplay.h"
#include "platform/base/image.h"
#include "save/killed.h"

// Copies the running game, room and all, lets the copy play on and kills it at a random moment.
// Whatever its session had reported as saved must then be found by the next start.
class DeathsInPlay {
public:
    DeathsInPlay(Gameplay& gameplay, Random& random)
        : gameplay_(gameplay),
          random_(random),
          path_(gameplay.session->storage->path),
          folder_(folder_of(path_)),
          kept_(folder_ + "_kept") {}

    int saves = 0, late = 0;  // reported by those who died; saved but not reported any more

    // `play` goes on until the process dies. The files are then as they were.
    void die(const std::function<void()>& play) {
        namespace fs = std::filesystem;
        fs::remove_all(kept_);
        fs::copy(folder_, kept_, fs::copy_options::recursive);
        Told told = told_of(gameplay_.session->snapshot());
        const Told before = told;
        Doomed<Told> process([&](int pipe) {
            gameplay_.session->state_changed.connect(&gameplay_, [&, pipe](const auto&) {
                const Told now = told_of(gameplay_.session->snapshot());
                if (::write(pipe, &now, sizeof now) != sizeof now)
                    ::_exit(1);
            });
            for (;;)
                play();
        });
        process.kill_after(std::chrono::duration<double>(random_.range(0.0f, LONGEST_S)), told);
        saves += static_cast<int>(told.revision - before.revision);
        check(told);
        fs::remove_all(folder_);
        fs::rename(kept_, folder_);
    }

private:
    static constexpr float LONGEST_S = 0.2f;
    struct Told {
        std::int64_t revision = 0;
        std::uint64_t content = 0;
    };
    static Told told_of(Json profile) {
        profile.edit("metadata").erase("companionship_remainder_s");  // counts on in between
        return {profile["revision"].to_int(), text_seed(profile.dump())};
    }
    void check(const Told& told) {
        ProfileStore store(path_);
        const Json profile = store.load_profile();
        const Told found = told_of(profile);
        const std::string what = format(
            "revision %lld (%s) after %lld was saved", static_cast<long long>(found.revision),
            store.last_load_status.c_str(), static_cast<long long>(told.revision));
        // Whoever hears of a save may save again, before it is reported here.
        if (store.last_load_status == "blocked" || found.revision < told.revision)
            give_up(what);
        if (found.revision == told.revision && found.content != told.content)
            give_up(what + ", but another");
        late += found.revision > told.revision;
        for (const auto& [id, photo] : profile["collection"]["photos"].entries())
            for (const auto size :
                 {CollectionService::Size::FULL, CollectionService::Size::THUMB}) {
                std::string bytes;
                if (!Files().read(gameplay_.collection->image_path(id, size), bytes) ||
                    image_size(bytes).width == 0)
                    give_up(what + ", without the picture " + id);
            }
    }

    Gameplay& gameplay_;
    Random& random_;
    const std::string path_, folder_, kept_;
};
