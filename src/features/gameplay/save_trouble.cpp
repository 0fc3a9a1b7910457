#include "features/gameplay/save_trouble.h"

#include <utility>

#include "core/game_session.h"
#include "features/household/household.h"
#include "features/ui/world_ui.h"
#include "platform/tree/scene_tree.h"

void SaveTrouble::bind(Household& gameplay) {
    GameSession& session = *gameplay.session;
    session.storage_failed.connect(this, [this, &gameplay](const std::string&) {
        const double now_s = tree()->time();
        if (!since_s_)
            since_s_ = now_s;
        // Who plays in a room that could not be read knows it already.
        if (told_ || gameplay.session->read_only || now_s - *since_s_ < TOLD_AFTER_S)
            return;
        told_ = true;
        gameplay.ui->toast("最近的事还没能保存，看看是不是没有空间了。");
    });
    session.state_changed.connect(this, [this, &gameplay](const auto&) {
        since_s_.reset();
        if (std::exchange(told_, false))
            gameplay.ui->toast("好了，又能保存了。");
    });
}
