#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "platform/base/texture.h"
#include "platform/canvas/canvas_stage.h"

class ItemStage;
class PictureBox;
struct CatalogItem;

// The pictures on the shop's cards. Each is drawn once, one in a frame and only when its model has
// been read, and kept; the thing itself goes again. Of many only the latest stay, so that a phone's
// memory does not grow with the catalog.
class ItemPictures final : public CanvasLayer {
public:
    static constexpr const char *NODE = "ItemPictures", *GROUP = "item_pictures";

    ItemPictures();

    void forget();  // the system has taken them from the screen's memory

    // Null until it is drawn. Whoever needs it asks in each frame: what nobody asks for any more
    // is not drawn.
    [[nodiscard]] TextureRef picture(const std::shared_ptr<const CatalogItem>& item);
    // Lets a picture come and go with its card, as that is scrolled into view and away.
    void keep(PictureBox& card, const CatalogItem& item);

    Signal<> forgotten;

protected:
    void process(double dt) override;

private:
    class Card;
    struct Kept {
        TextureRef picture;
        std::uint64_t wanted = 0;  // when it was last asked for
    };
    void draw_next();
    void finish();
    void tidy();

    std::map<std::string, Kept, std::less<>> kept_;
    std::uint64_t asked_ = 0;
    std::vector<std::shared_ptr<const CatalogItem>> waiting_;  // in this frame
    std::string in_work_;
    Ref<ItemStage> stage_;
    std::vector<std::string> read_;  // models that may go when nobody waits for them
};
