#pragma once

#include <cstdint>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "features/edit_mode/floor_view.h"
#include "features/talk_scenes/word_of_new.h"
#include "platform/base/vec.h"
#include "platform/tree/node.h"
#include "platform/tree/signal.h"
#include "room/placement.h"
#include "room/placement_neighbours.h"
#include "ui/model_picture.h"

struct Household;
class ShopService;
class SpaceNode;
struct CatalogItem;

// What the player owns, has put away or moves is what stands in the room. The shop and the drawer
// ask here; every answer is saved at once.
class RoomThings final : public Node, public PlacementHost {
public:
    struct Item {
        std::string id;  // of its target
        std::string name;
        std::string_view kind;  // "furniture", "toy" or "shop"
        bool stored = false;
        std::string icon;  // of the shop's entry, or empty
    };
    struct Result {
        bool ok = false;
        std::string_view code;              // "item_stored", "supporting_items" ...
        std::vector<std::string> blocking;  // what rests on it
    };

    void bind(Household& gameplay);
    void bring_back();  // the player's layout, once everything is there

    // All that the player may move, in the order in which it came to the room.
    [[nodiscard]] std::vector<Item> room_items() const;
    [[nodiscard]] bool stored(std::string_view id) const;

    [[nodiscard]] std::vector<ModelPicture::Part> parts_of(std::string_view id) const;

    // A thing by its own id or the shop's comes out of the drawer into the player's hand.
    void begin_item_placement(std::string_view id);
    Result store_item(std::string_view id);
    [[nodiscard]] std::string catalog_of(std::string_view id) const;  // "": nothing that is sold

    void refresh();  // shows what the profile says

    // What the player looks at now shows again once they are done and the crow has spoken of what
    // is new, unless they turn to something themselves.
    void keep_view();
    void give_view_back();
    void leave_view();  // to a finger that touches the room

    [[nodiscard]] bool shows_item(const std::string& catalog_id) const override;
    bool commit_placement(const std::string& id, Json layout) override;
    void tell(std::string_view text) override;

    Signal<> layout_changed;

protected:
    void process(double dt) override;
    void unhandled_input(InputEvent& event) override;

private:
    [[nodiscard]] bool stands(const CatalogItem& item) const;
    [[nodiscard]] SpaceNode* node_of(std::string_view id) const;
    SpaceNode* make_node(const CatalogItem& item);  // when it shows for the first time
    [[nodiscard]] std::vector<std::string> blockers(std::string_view id) const;
    Result store_room_item(std::string_view id);
    void put_up(const CatalogItem& item);  // what has one fixed place
    Result take_down(const CatalogItem& item);
    [[nodiscard]] std::optional<PlacementEvaluation> first_offer(
        const PlacementJudge::Thing& thing) const;
    void placement_finished(bool placed);
    void show_window(const CatalogItem& item);
    bool turn_back();  // false: it is there already

    Household* gameplay_ = nullptr;
    Placement* placement_ = nullptr;
    ShopService* shop_ = nullptr;
    FloorView floor_view_;
    std::set<std::string> hidden_;  // because they are put away
    struct Gaze {
        Vec2 angles;
        float nearer;
    };
    std::optional<Gaze> gaze_before_;  // the rig's
    WordOfNew word_;                   // until then the view stays
    std::int64_t drawn_ms_ = 0;
    std::string taken_out_;  // shown while it is being placed, though it is still stored
};
