#pragma once

#include <string>

#include "features/shop/hanging_shelf.h"
#include "features/ui/page.h"

class ItemPictures;
class ShopService;
struct CatalogItem;

// Shelves full of small wonders, and each of them by itself, turning in its own light.
class ShopPage final : public Page {
public:
    ShopPage(Gameplay& gameplay, WorldUi& ui);

    [[nodiscard]] Look look() const override;
    void build(PageSpace& page) override;
    [[nodiscard]] std::string detail() const override { return item_; }

private:
    void shelves(PageSpace& page);
    void card(PageSpace& page, TileGrid& tiles, const CatalogItem& item);
    void open_item(const std::string& id);
    void back_to_shelves();

    void one_item(PageSpace& page, const CatalogItem& item);
    void words(PageKit& page, const CatalogItem& item);
    void use(PageKit& page, const CatalogItem& item);
    void sell(PageKit& page, const CatalogItem& item);
    void short_of(PageKit& page, const CatalogItem& item);
    void buy(const std::string& id);
    void balance(PageKit& page, Node& parent) const;
    Button& action(PageKit& page, const std::string& id, const char* words, PageKit::Action act,
                   bool primary = true);
    [[nodiscard]] int peanuts() const;

    Gameplay& gameplay_;
    WorldUi& ui_;
    ShopService& shop_;
    ItemPictures& pictures_;
    HangingShelf hangings_;
    std::string item_;         // the one looked at; "": the shelves
    float shelves_at_ = 0.0f;  // how far they were scrolled
    bool just_bought_ = false;
};
