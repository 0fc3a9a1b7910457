#include "features/gameplay/gameplay_modules.h"

#include "core/game_session.h"
#include "core/usage_upload.h"
#include "features/audio/crow_audio.h"
#include "features/audio/music_coordinator.h"
#include "features/usage/usage_hooks.h"

namespace {

constexpr GameplayModule ROOM_MODULES[]{
    {"CrowAudio", join_gameplay<CrowAudio>},
};

constexpr GameplayModule LATE_MODULES[]{
    {"MusicCoordinator", join_gameplay<MusicCoordinator, &Gameplay::music_coordinator>},
    {"UsageHooks", join_gameplay<UsageHooks, &Gameplay::usage>},
    {"UsageUpload", join_gameplay<UsageUpload, &Gameplay::usage_upload>},
};

}  // namespace

void add_room_modules(Gameplay& gameplay) {
    for (const GameplayModule& module : ROOM_MODULES)
        module.join(gameplay, module.name);
}

void add_late_modules(Gameplay& gameplay) {
    for (const GameplayModule& module : LATE_MODULES)
        module.join(gameplay, module.name);
}
