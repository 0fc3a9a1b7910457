#pragma once

#include <deque>
#include <map>
#include <string>

#include "platform/base/texture.h"
#include "platform/canvas/canvas_stage.h"

class ItemStage;
struct CatalogItem;

// The pictures on the shop's cards. Each is drawn once, one in a frame and only when its model has
// been read, and kept; the thing itself goes again.
class ItemPictures final : public CanvasLayer {
public:
    static constexpr const char *NODE = "ItemPictures", *GROUP = "item_pictures";

    ItemPictures();

    void forget();  // the system has taken them from the screen's memory

    // Null until it is drawn; then `drawn` tells.
    [[nodiscard]] TextureRef picture(const CatalogItem& item);

    Signal<const std::string&, const TextureRef&> drawn;
    Signal<> forgotten;

protected:
    void process(double dt) override;

private:
    void finish();

    std::map<std::string, TextureRef, std::less<>> kept_;
    std::deque<CatalogItem> waiting_;
    std::string in_work_;
    Ref<ItemStage> stage_;
    std::string drawn_model_;  // may go once its stage is gone
};
