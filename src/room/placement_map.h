#pragma once

#include <functional>
#include <string>
#include <vector>

#include "platform/space/visual.h"

class Placement;
struct PlacementEvaluation;

// For developers: colours every surface by whether one thing may stand there, and why not. Asked
// for with `--show-places=shop_candle_tray_01`, or from the developers' buttons for the thing that
// was moved last.
class PlacementMap final : public MeshNode {
public:
    static constexpr const char* NODE = "PlacementMap";

    explicit PlacementMap(const Placement& placement);

    // Somebody's way, which a thing may close though it may stand there.
    struct Way {
        std::string who, to;
        std::function<bool()> open;  // as the room stands now
    };
    std::vector<Way> ways;

    void show(const std::string& id);  // "": nothing
    [[nodiscard]] const std::string& shown() const { return id_; }

private:
    [[nodiscard]] const Way* closed_by(SpaceNode& thing, const PlacementEvaluation& there,
                                       std::vector<const Way*>& open) const;

    const Placement& placement_;
    std::string id_;
};
