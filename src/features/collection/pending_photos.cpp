/*
 * Adds to a page, for each photo still waiting in the import queue, a line of text and two
 * buttons: one tries again, the other discards the photo after a question.
 */
#include "features/collection/pending_photos.h"

#include "features/collection/photo_import_queue.h"
#include "features/collection/photo_picking.h"
#include "features/household/household.h"
#include "features/ui/world_ui.h"

void list_pending_photos(PageSpace& page, Household& gameplay) {
    PhotoImportQueue& queue = *gameplay.photos->queue;
    WorldUi& ui = *gameplay.ui;
    for (const PhotoImportQueue::Item& item : queue.pending()) {
        page.text(page.column, "有一张照片还没收好。");
        auto& row = page.column.make<Row>("Pending");
        row.set_gap(Tokens::SPACE.md);
        // The id is copied into the action, because `item` is a reference of this loop and need
        // not live until the press.
        page.button(
            row, "retry_" + item.id, "重试收好",
            [&ui, &queue, id = item.id] {
                queue.retry(id, [&ui](const auto& result) { ui.show_result(result); });
            },
            true);
        page.button(row, "discard_" + item.id, "不收这张", [&ui, &queue, id = item.id] {
            ui.ask("放下这张尚未收好的照片？原相册里的照片不会改变。", [&ui, &queue, id] {
                // Only a successful discard builds the page anew, without this row.
                if (queue.discard(id))
                    ui.refresh_page();
                else
                    ui.toast("这次没有完成，请再试一次。");
            });
        });
    }
}
