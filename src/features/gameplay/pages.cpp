#include "features/gameplay/pages.h"

#include "features/settings/settings_page.h"
#include "features/ui/world_ui.h"

namespace {

constexpr PageRow PAGES[]{
    {"settings", make_page<SettingsPage>},
};

}  // namespace

void offer_pages(WorldUi& ui) {
    ui.offer(PAGES);
}
