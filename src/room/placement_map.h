#pragma once

#include <string>

#include "platform/space/visual.h"

class Placement;

// For developers: colours every surface by whether one thing may stand there, and why not. Asked
// for with `--show-places=shop_candle_tray_01`, or from the developers' buttons for the thing that
// was moved last.
class PlacementMap final : public MeshNode {
public:
    explicit PlacementMap(const Placement& placement);

    void show(const std::string& id);  // "": nothing
    [[nodiscard]] const std::string& shown() const { return id_; }

private:
    const Placement& placement_;
    std::string id_;
};
