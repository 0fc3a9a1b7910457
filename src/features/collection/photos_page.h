#pragma once

#include "features/collection/collection_service.h"
#include "features/collection/tin_cards.h"
#include "features/ui/page.h"

// The keepsake tin of a player who keeps photos and no diary: the pile itself, every photo by its
// day, and one at a time.
class PhotosPage final : public Page {
public:
    PhotosPage(Household& gameplay, WorldUi& ui);

    [[nodiscard]] Look look() const override;
    void build(PageSpace& page) override;
    void closed() override;

private:
    struct Photo {
        std::int64_t at;
        std::string id;
    };
    void pile(PageSpace& page, const std::vector<Photo>& photos);
    void days(PageSpace& page, const std::vector<Photo>& photos);
    void tile(PageSpace& page, TileGrid& grid, const Photo& photo);
    void show_photo(PageSpace& page);
    bool bind(const std::string& frame, const std::string& photo_id);
    void open(const std::string& id);

    Household& gameplay_;
    WorldUi& ui_;
    CollectionService& collection_;
    std::string selected_;
    const std::shared_ptr<TinCards::Lying> lying_ = std::make_shared<TinCards::Lying>();
};
