/*
 * Ties page names to the functions that build them and hands the whole table to the WorldUi. Two
 * names may share a builder, as "collection" and "tin" do.
 */
#include "features/gameplay/pages.h"

#include "features/activities/activities_page.h"
#include "features/collection/diary_page.h"
#include "features/collection/photos_page.h"
#include "features/collection/record_page.h"
#include "features/companionship/focus_page.h"
#include "features/settings/settings_page.h"
#include "features/shop/shop_page.h"
#include "features/ui/world_ui.h"

namespace {

// The table is constant, so a choice that depends on records_enabled() has to wait until a page is
// built.
std::unique_ptr<Page> make_collection(Household& gameplay, WorldUi& ui) {
    return CollectionService::records_enabled() ? make_page<DiaryPage>(gameplay, ui)
                                                : make_page<PhotosPage>(gameplay, ui);
}

// One row a line.
// clang-format off
constexpr PageRow PAGES[]{
    {"activities", make_page<ActivitiesPage>},
    {"focus", make_page<FocusPage>},
    {"focus_now", make_page<FocusPage>},
    {"shop", make_page<ShopPage>},
    {"collection", make_collection},
    {"tin", make_collection},
    {"record", make_page<RecordPage>},
    {"settings", make_page<SettingsPage>},
};
// clang-format on

}  // namespace

void offer_pages(WorldUi& ui) {
    ui.offer(PAGES);
}
