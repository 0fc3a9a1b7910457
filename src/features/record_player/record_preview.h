#pragma once

#include "features/record_player/record_catalog.h"
#include "platform/space/space_node.h"

// The record player alone before a camera. With --capture-preview it saves one picture below `qa`,
// beside the app's own files, and ends the app.
class RecordPreview final : public SpaceNode {
public:
    RecordPreview();

protected:
    void entered() override;

private:
    Sequence capture();

    RecordCatalog catalog_ = RecordCatalog::load();
};
