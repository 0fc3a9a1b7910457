#pragma once

#include <string>
#include <vector>

#include "core/setting.h"
#include "features/shop/catalog.h"
#include "features/shop/hanging_shelf.h"
#include "features/ui/page.h"

class ItemPictures;
class ShopService;
struct ShopResult;

// Shelves full of small wonders, and each of them by itself, turning in its own light.
class ShopPage final : public Page {
public:
    ShopPage(Household& gameplay, WorldUi& ui);

    [[nodiscard]] Look look() const override;
    void build(PageSpace& page) override;
    void closed() override;
    [[nodiscard]] std::string detail() const override {
        return item_.empty() ? hangings_.picked_item() : item_;
    }

    // Off: the older shop, with a tab for each kind of thing.
    static constexpr Setting<bool> SHELVES_ON{"ui", "shop_shelves", true};
    static void use_shelves(bool on);

private:
    struct Offer {
        CatalogItem item;
        std::string shelf;
        bool hangs = false;  // by the window, and can be had more than once
    };
    [[nodiscard]] std::vector<Offer> offers() const;
    [[nodiscard]] std::string state_of(const Offer& offer) const;  // "": for sale
    static void open_on_a_shelf();                                 // not at the window's places
    void choose_list(const std::string& id);
    void shelves(PageSpace& page);
    void kinds(PageSpace& page);
    void tell_abilities(PageSpace& page);
    Button& card(PageSpace& page, TileGrid& tiles, const Offer& offer,
                 std::string_view id = "item_");
    void within_reach(PageSpace& page, const std::vector<Offer>& offered, float width);
    void open_item(const std::string& id);
    void back_to_shelves();

    void one_item(PageSpace& page, const CatalogItem& item);
    void words(PageKit& page, const CatalogItem& item);
    void effects(PageKit& page, const CatalogItem& item);
    void use(PageKit& page, const CatalogItem& item);
    void sell(PageKit& page, const CatalogItem& item);
    void short_of(PageKit& page, const CatalogItem& item);
    void buy(const std::string& id);
    void dress(const std::string& id);
    void hang(const CatalogItem& item, const ShopResult& result);
    void balance(PageSpace& page) const;  // always in sight
    Button& action(PageKit& page, const std::string& id, const char* words, PageKit::Action act,
                   bool primary = true);
    [[nodiscard]] int peanuts() const;

    Household& gameplay_;
    WorldUi& ui_;
    ShopService& shop_;
    ItemPictures& pictures_;
    HangingShelf hangings_;
    std::string item_;                       // the one looked at; "": the shelves
    static inline float shelves_at_ = 0.0f;  // how far they were scrolled, also when it opens again
    float tabs_at_ = 0.0f;                   // how far the row of the shelves' names was scrolled
    bool just_bought_ = false;
    bool abilities_told_ = false;  // by the older shop
};
