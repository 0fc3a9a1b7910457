#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "core/setting.h"
#include "features/shop/catalog.h"
#include "platform/tree/node.h"

class GameSession;

struct ShopResult {
    bool ok = false;
    std::string_view code;  // "item_purchased", "not_enough_peanuts", "save_failed" ...
};

// What can be bought with peanuts, who owns it and where it is in use. It draws nothing. A purchase
// is saved whole: peanuts never go without the thing coming.
class ShopService final : public Node {
public:
    void bind_session(GameSession& session);

    std::vector<CatalogItem> catalog;
    [[nodiscard]] const CatalogItem* item(std::string_view id) const;

    static constexpr Setting<bool> UNLOCK_ALL{"dev", "unlock_all_1128", false};

    // False in runs of tests and tools, which have the whole room from the start.
    static bool real_rules();
    static bool unlock_all();  // a developer owns everything
    static std::string fixed_item();
    static std::string default_frame();  // of the window, in every new room

    [[nodiscard]] bool owns(std::string_view id) const;
    [[nodiscard]] bool bought(std::string_view id) const;
    [[nodiscard]] bool displayed(std::string_view id) const;
    [[nodiscard]] bool worn(std::string_view id) const;
    [[nodiscard]] std::vector<std::string> worn_ids() const;
    [[nodiscard]] std::string current_curtain_style() const;
    [[nodiscard]] std::string current_window_frame() const;
    [[nodiscard]] std::string doll_wish(std::string_view id) const;
    [[nodiscard]] std::vector<std::string> doll_wishes(std::string_view id) const;
    [[nodiscard]] bool frame_ready(std::string_view id) const;
    [[nodiscard]] bool is(std::string_view id, CatalogItem::Kind kind) const;

    // Furniture that is sold in sets stays out of the room until its set is owned.
    [[nodiscard]] std::vector<std::string> room_pieces(std::string_view id) const;
    [[nodiscard]] std::string sold_with(std::string_view piece) const;
    [[nodiscard]] bool piece_locked(std::string_view piece) const;
    [[nodiscard]] std::vector<std::string> sold_pieces() const;
    [[nodiscard]] std::vector<std::string> locked_pieces() const;

    ShopResult purchase(std::string_view id);
    // Plain things only. `placement` is their entry in the profile's layout; needed to put them
    // out.
    ShopResult set_displayed(std::string_view id, bool on, const Json& placement = {});
    ShopResult set_curtain(std::string_view id);  // "default" takes every bought one down
    ShopResult set_window_frame(std::string_view id);
    ShopResult set_worn(std::string_view id, bool on);
    ShopResult set_doll_wish(std::string_view id, const std::string& wish);
    // For frames that arrive with their own model. False when it cannot be sold.
    bool register_window_frame(const Json& entry);

    // Small things that hang by the window have counts instead of an owner.
    [[nodiscard]] int hang_count(const std::string& item) const;
    [[nodiscard]] int hang_price(const std::string& item) const;
    ShopResult hang_buy(const std::string& item);
    bool hang_decor(const std::string& slot, const std::string& item);

    // What the room or the crow can show; the shop keeps everything else back.
    std::vector<CatalogItem::Kind> shown_kinds{CatalogItem::Kind::WEAR};
    [[nodiscard]] bool on_sale(const CatalogItem& item) const;

    // Set by the features that know.
    std::function<bool(const std::string& id)> window_frame_ready;
    std::function<bool(const std::string& id)> can_store_item;  // nothing stands on it
    std::function<void(const std::string& id)> take_out;  // into the player's hand, to place it
    std::function<void(const CatalogItem& item)> show;    // what hangs anew at the window
    std::function<ShopResult(const std::string& id)> put_away;  // into the drawer, sets as well
    std::function<bool(const std::string& slot, const std::string& item)> hang_decor_handler;
    std::function<int(const std::string& item)> hang_count_handler;
    std::function<ShopResult(const std::string& item)> hang_buy_handler;

private:
    CatalogItem* find(std::string_view id);
    [[nodiscard]] const Json& record(std::string_view id) const;
    [[nodiscard]] bool owned_by_default(std::string_view id) const;
    Json& ensure_record(Json& profile, std::string_view id) const;
    ShopResult save(const Json& profile, std::string_view code);
    void refresh_series();

    Ref<GameSession> session_;
    std::vector<std::string> default_owned_;
};
