#pragma once

#include <vector>

#include "platform/space/visual.h"

// The soft dark under everything that stands on something: all in one mesh, laid out anew when a
// thing has moved.
class FootShadows final : public MeshNode {
public:
    FootShadows();

    void add_thing(const SpaceNode& thing);

protected:
    void process(double dt) override;

private:
    struct Foot {
        Ref<const SpaceNode> thing;
        Box box;  // of the lowest few centimetres, in the thing's own space
        Transform place;
        bool shown = false;
    };
    void lay_out();

    std::vector<Foot> feet_;
};
