/*
 * Hangs the developers' pages under one node with the given name, inside the household's modules.
 * Each page is made as a child and then bound to the same gameplay, and where the developer tools
 * aren't available nothing is built.
 */
#include "lookdev/dev_pages.h"

#include "features/household/household.h"
#include "lookdev/crow_flicker_probe.h"
#include "lookdev/crow_move_panel.h"
#include "lookdev/kept_ways.h"
#include "lookdev/layout_preview_dev.h"
#include "lookdev/model_panel.h"
#include "lookdev/model_styles.h"
#include "lookdev/room_showcase.h"
#include "lookdev/shoot_dev.h"
#include "ui/dev_tools.h"

void add_dev_pages(Household& gameplay, const char* name) {
    if (!DevTools::available())
        return;
    keep_ways(gameplay);
    auto& pages = gameplay.modules->make<Node>(name);
    pages.make<CrowMovePanel>("CrowMovePanel").bind(gameplay);
    pages.make<CrowFlickerProbe>("CrowFlickerProbe").bind(gameplay);
    pages.make<ShootDev>("ShootDev").bind(gameplay);
    pages.make<LayoutPreviewDev>("LayoutPreviewDev").bind(gameplay);
    // The styles page must exist and be bound before the model panel, whose own bind takes it as a
    // second argument.
    auto& styles = pages.make<ModelStyles>("ModelStyles");
    styles.bind(gameplay);
    pages.make<ModelPanel>("ModelPanel").bind(gameplay, styles);
    pages.make<RoomShowcase>("RoomShowcase").bind(gameplay);
}
