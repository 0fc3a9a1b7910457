#pragma once

#include <string>
#include <vector>

#include "platform/canvas/space_view.h"

class SpaceNode;
struct Box;
struct CatalogItem;

// A thing from the shop in its own light. What the crow can put on stands alone on a card, and on
// the crow where it may turn.
class ItemStage final : public SpaceView {
public:
    enum class Show {
        CARD,   // drawn once
        LIVE,   // turns slowly
        STILL,  // for players who want less motion
    };
    ItemStage(const CatalogItem& item, Show show);

protected:
    void arrange() override;
    void process(double dt) override;

private:
    static void add_set(SpaceNode& first, const std::vector<std::string>& pieces);
    void show_thing(const CatalogItem& item);
    void show_worn(const CatalogItem& item);
    void show_curtain(const CatalogItem& item);
    static void centre(SpaceNode& model, const Box& box);
    void frame(Vec3 size, Vec3 direction);

    Show show_;
    SpaceNode* thing_;
    float turned_ = 0.0f;
};
