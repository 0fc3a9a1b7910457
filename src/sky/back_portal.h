#pragma once

#include <vector>

#include "platform/space/batch_node.h"

// Where the room stands open, behind the player, and ends as a picture does: a shallow box of five
// panels with a shimmering film or a painted picture, specks that drift from its rim, and walls
// whose paint runs out toward it, into paper with flowers at its foot.
class BackPortal final : public SpaceNode {
public:
    // 1 nebula, 2 clouds, 3 tiles, 4 aurora, 5 film; 0 or less: none
    explicit BackPortal(int style = 5, bool edge_dissolve = true);

    void set_style(int style);
    [[nodiscard]] int style() const { return style_; }
    // Takes the hour over from outside.
    void update_light(float night);

protected:
    void process(double dt) override;  // hides while the player looks the other way

private:
    void build_panels();
    void build_edge();
    void build_flowers();
    void build_specks();

    int style_;
    std::vector<Ref<MeshNode>> panels_;
    MaterialRef picture_, film_, speck_, edge_, flower_;
};
