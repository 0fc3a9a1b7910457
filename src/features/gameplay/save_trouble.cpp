#include "features/gameplay/save_trouble.h"

#include <cerrno>
#include <utility>

#include "core/game_session.h"
#include "features/household/household.h"
#include "features/ui/world_ui.h"
#include "platform/tree/scene_tree.h"
#include "ui/draft.h"

namespace {

const char* words_for(int code) {
    switch (code) {
        case ENOSPC:
        case EDQUOT:
            return "最近的事还没能保存，看看是不是没有空间了。";
        case EFBIG:
            return "日记写满了，先删掉几条旧的吧。";
        default:
            return "最近的事还没能保存。";
    }
}

}  // namespace

void SaveTrouble::bind(Household& gameplay) {
    GameSession& session = *gameplay.session;
    session.storage_failed.connect(this, [this, &gameplay](const std::string& error) {
        const ProfileStore& storage = *gameplay.session->storage;
        // Where a disk knows no locks, two runs may meet after all. The other's room is the newer.
        if (error == ProfileStore::OTHER_RUN && tree()->current_scene())
            tree()->reload_scene();
        // Who plays in a room that could not be read knows it already.
        if (gameplay.session->read_only || storage.last_call)
            return;
        const double now_s = tree()->time();
        if (!since_s_)
            since_s_ = now_s;
        if (told_ || now_s - *since_s_ < TOLD_AFTER_S)
            return;
        told_ = true;
        gameplay.ui->toast(words_for(storage.last_call.code));
    });
    session.state_changed.connect(this, [this, &gameplay](const auto&) {
        since_s_.reset();
        Draft::keep_refused();
        if (std::exchange(told_, false))
            gameplay.ui->toast("好了，又能保存了。");
    });
}
