// Draws what the shop sells, each in the light of the room, on one sheet:
//
//     goods OUT.png [things|wear] [only=duck,train] [hour=Night] [far=1]
//
// far=1 shows each as large as on a phone held upright, from the player's seat. count=6 every=10
// draws so many pictures of each, so many frames apart; tap=1 touches it first.

#include <algorithm>
#include <cstdio>

#include "features/crow/crow_behavior.h"
#include "features/crow_anim/crow_animator.h"
#include "features/crow_wear/crow_wardrobe.h"
#include "features/play/lively_goods.h"
#include "features/shop/shop_service.h"
#include "platform/base/text.h"
#include "platform/space/model_node.h"
#include "room/room_furniture.h"
#include "support/film_room.h"

namespace {

// Puts one catalogue item after another into a single furnished room and photographs it, so the
// pictures differ in the item and not in the surroundings. The catalogue is filtered first,
// because the sheet needs its number of pictures before the first shot. Each round then places or
// puts on an item, aims the camera, lets frames pass, shoots, and clears furniture away again. The
// sheet is written once, after the last item.
constexpr Vec3 DESK{0.8f, 0.703f, 0.2f}, WALL{-1.62f, 1.5f, -0.808f};
constexpr float PHONE_WIDE = 0.9f, CROW_WIDE = 0.42f;

}  // namespace

int main(int count, char** words) {
    FilmWords film(count, words);
    auto& [names, options] = film;
    if (names.empty()) {
        std::fprintf(stderr,
                     "goods OUT.png [things|wear] [only=duck,train] [hour=Night] [far=1]\n");
        return 2;
    }
    const bool wear = names.size() > 1 && names[1] == "wear", far = options.contains("far");
    const int size = static_cast<int>(film.number("size", 240.0f));
    // The value goes straight into the weather switch; the clock follows from it, 11:00 for Sunny
    // and 21:00 for anything else.
    const std::string hour = options.contains("hour") ? options["hour"] : "Sunny";
    FilmRoom stage({.name = "goods",
                    .width = size,
                    .height = size,
                    .switches = {"--qa", "--weather=" + hour,
                                 hour == "Sunny" ? "--clock=11:00" : "--clock=21:00"}});
    Node& room = *stage.room;
    CrowBehavior& crow = *stage.gameplay->behavior;
    crow.claim("goods", 100, CrowClaims::Kind::STAGED, true);

    const auto only = split(options["only"], ',');
    std::vector<CatalogItem> items;
    for (const CatalogItem& item : stage.gameplay->shop->catalog) {
        // A word matches anywhere in an id, so only=duck takes each id that contains "duck";
        // without the option the whole chosen kind is drawn.
        const bool asked = !options.contains("only") || std::ranges::any_of(only, [&](auto& word) {
            return item.id.find(word) != std::string::npos;
        });
        if (asked && item.kind == (wear ? CatalogItem::Kind::WEAR : CatalogItem::Kind::PLAIN))
            items.push_back(item);
    }
    const int each = static_cast<int>(film.number("count", 1.0f));
    // With count=6 and four items the sheet is laid for 24 pictures with 6 as its second measure,
    // otherwise with 8.
    stage.lay_sheet(static_cast<int>(items.size()) * each, each > 1 ? each : 8);
    if (wear) {
        // The factor turns degrees into radians: the default 25 becomes about 0.436.
        crow.locomotion->restore_pose(crow.position(), film.number("yaw", 25.0f) * 0.01745f);
        stage.look_at(crow.position() + UP * 0.17f, far ? PHONE_WIDE : CROW_WIDE);
    } else {
        room.find("CrowAnchor/Crow")->set_visible(false);
        for (const char* in_the_way : {"cushion_nest_01", "tear_calendar_01", "fairy_lights_01"})
            room.find<SpaceNode>(in_the_way)->set_visible(false);
    }
    auto* lively = stage.gameplay->find<LivelyGoods>(LivelyGoods::NODE);
    for (const CatalogItem& item : items) {
        std::printf("%s\n", item.id.c_str());
        // The touch below goes by instance id, so a piece of that name already in the room gives
        // it up first.
        if (SpaceNode* same = room.find<SpaceNode>(item.instance_id))
            same->set_name("Other");
        SpaceNode* thing = nullptr;
        if (wear) {
            crow.animator->parent()->find<CrowWardrobe>("CrowWardrobe")->set_outfit({item.id});
        } else {
            const bool hangs = item.entry["placement_rule"].to_text().ends_with("wall");
            thing = &add_furniture(
                room,
                {.name = item.instance_id, .model = item.scene, .position = hangs ? WALL : DESK});
            const Box box = bounds_of(*thing);
            // Depth counts for less than half, as it is seen at a slant. A thing 0.2 wide, 0.1
            // deep and 0.3 high gives max(0.24, 0.33), and the view becomes 0.33 * 1.25 = 0.41
            // across.
            const float across = std::max(box.size().x + box.size().z * 0.4f, box.size().y * 1.1f);
            stage.look_at(thing->to_global(box.center()), far ? PHONE_WIDE : across * 1.25f);
        }
        stage.run(40);
        if (options.contains("tap"))
            lively->touch(item.instance_id);
        for (int picture = 0; picture < each; ++picture) {
            stage.run(static_cast<int>(film.number("every", 1.0f)));
            stage.shoot();
        }
        // Null when something is worn, as the next outfit replaces the last. Furniture goes with
        // the frame run below, before the next piece takes the same spot.
        if (thing)
            thing->free_later();
        stage.run(1);
    }
    return stage.save(names[0]);
}
