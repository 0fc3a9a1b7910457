/*
 * Builds a small scene around one shop item: light, model and camera. The constructor picks a way
 * to build by the item's kind; each way loads the model below `thing_`, moves its middle to the
 * origin and lets `frame` set a camera that looks there. `process` then swings `thing_` to and fro
 * if the stage is live. Because the turning sits on the parent and the centring on the model,
 * neither disturbs the other.
 */
#include "features/shop/item_stage.h"

#include <algorithm>
#include <cmath>

#include "features/crow_anim/crow_materials.h"
#include "features/crow_wear/crow_wardrobe.h"
#include "features/shop/catalog.h"
#include "features/window/curtain.h"
#include "features/window/curtain_styles.h"
#include "platform/base/numbers.h"
#include "platform/figure/skeleton.h"
#include "platform/space/light.h"
#include "platform/space/mesh_shapes.h"
#include "platform/space/model_library.h"
#include "platform/space/model_node.h"
#include "room/room_arrangement.h"
#include "ui/model_picture.h"

namespace {

constexpr float FOV_DEG = 24.0f, ROOM_AROUND = 1.09f;
constexpr float PANE = 0.96f;  // of the frame's size
constexpr Color GLASS = WHITE.with_alpha(0.13f);
constexpr float SET_REACH_M = 0.6f;  // what hangs across the room stays out of the picture
// The swing goes 0.6 radians, about 34 degrees, to either side and takes about 14 seconds to come
// round (2π / 0.45).
constexpr float TURN_SPEED = 0.45f, SWING = 0.6f;  // radians: what is flat never shows its back
constexpr Vec3 USUAL_VIEW{0.38f, 0.32f, 1.0f};
const Box CROW_BOX{{-0.16f, 0.0f, -0.16f}, {0.16f, 0.44f, 0.2f}};  // with a hat
constexpr const char* OTHER_EYES[]{"eye_smile*", "eye_closed*", "eye_comfy*", "eye_star*",
                                   "eye_blush*"};

Vec3 view_of(const CatalogItem& item) {
    const auto part = item.entry["preview_direction"].items();
    // Anything but three numbers gives the usual view. Their length does not matter, as `frame`
    // normalizes the direction.
    if (part.size() != 3)
        return USUAL_VIEW;
    return Vec3{part[0].to_float(), part[1].to_float(), part[2].to_float()};
}

}  // namespace

ItemStage::ItemStage(const CatalogItem& item, Show show)
    : show_(show), thing_(&make<SpaceNode>("Thing")) {
    set_live(show == Show::LIVE);
    set_clear(true);
    add_plain_day(*this, {.ambient = 0.9f, .down_deg = 40.0f, .aside_deg = 20.0f});
    switch (item.kind) {
        case CatalogItem::Kind::WEAR:
            show_worn(item);
            break;
        case CatalogItem::Kind::CURTAIN:
            show_curtain(item);
            break;
        default:
            show_thing(item);
    }
}

// Everything turns about its own middle.
void ItemStage::centre(SpaceNode& model, const Box& box) {
    // A model at the origin whose box reaches from 0 to 0.4 in height moves down by 0.2.
    // Subtracting keeps an offset that the model already had in the reckoning.
    model.set_position(model.position() - box.center());
}

void ItemStage::show_thing(const CatalogItem& item) {
    SpaceNode& model = thing_->add(make_model(item.scene));
    if (item.pieces.size() > 1)
        add_set(model, item.pieces);
    // Measured after the set has joined, so that the picture has room for all of it, and before
    // the glass, which is sized from this box.
    const Box box = bounds_of(*thing_);
    if (item.kind == CatalogItem::Kind::WINDOW_FRAME) {  // a breath of glass behind the bars
        auto& pane = model.make<MeshNode>("Glass");
        // For a frame 1 m wide the pane is 0.96 m, so its edges end 2 cm inside on both sides.
        pane.set_mesh(make_quad({box.size().x * PANE, box.size().y * PANE},
                                Material::plain(GLASS, {.blend = Blend::ALPHA, .unshaded = true})));
        pane.set_position({box.center().x, box.center().y, box.min.z});
    }
    centre(model, box);
    frame(box.size(), view_of(item));
}

// What comes with it and stands on it, as the room arranges them.
void ItemStage::add_set(SpaceNode& first, const std::vector<std::string>& pieces) {
    const RoomArrangement room = RoomArrangement::read();
    const auto place = [](const RoomArrangement::Object& object) {
        return Transform(Quat::from_euler({0.0f, radians(object.yaw_deg), 0.0f}), object.position);
    };
    const auto main =
        std::ranges::find(room.objects, pieces.front(), &RoomArrangement::Object::name);
    // Without the first piece in the arrangement there is nothing to place the others against, so
    // the thing stands alone.
    if (main == room.objects.end())
        return;
    for (const RoomArrangement::Object& object : room.objects) {
        // The first piece is told apart by address, not by name: a second object of the same name
        // may still join the set.
        if (&object == &*main || !std::ranges::count(pieces, object.name) ||
            distance(object.position, main->position) > SET_REACH_M)
            continue;
        // The main piece's pose is taken out of the other's. With the main one at x = 1 and
        // unturned, an object at x = 1.2 lands 0.2 beside it; if the main one is turned, the
        // offset turns back with it.
        first.add(make_model(object.model)).set_transform(place(*main).inverse() * place(object));
    }
}

// One of the pair, half drawn: it shows its cloth and how that folds.
void ItemStage::show_curtain(const CatalogItem& item) {
    SpaceNode& pair = thing_->add(make_model(item.scene));
    for (const char* other : {"*_left*", "Rod"})
        for (Node* part : pair.find_all_below(other))
            part->set_visible(false);
    const CurtainStyle& style = curtain_style(item.style);
    // A material of its own, so that taking out the backlight changes no other curtain.
    const auto cloth = std::make_shared<Material>(CurtainStyle::PROGRAM);
    apply_curtain_style(*cloth, style);
    cloth->set("backlight", 0.0f);  // there is no window behind it
    auto& curtain = pair.add(std::make_unique<Curtain>(pair, false));
    curtain.wear(cloth, style);
    curtain.set_amount(0.45f, false);
    // Ninety steps of a thirtieth are three seconds of movement, run at once in the constructor,
    // because a card is drawn a single time and cannot wait for the cloth.
    for (int step = 0; step < 90; ++step)
        curtain.hang({}, 1.0f / 30);  // out of its tie, and until it is still
    const PickBox& area = curtain.area();
    centre(pair, Box::around(area.position(), area.size));
    frame(area.size, {0.0f, 0.0f, 1.0f});
}

void ItemStage::show_worn(const CatalogItem& item) {
    SpaceNode& crow = thing_->add(make_figure(models().get(item.scene)));
    CrowMaterials::shared().wear(crow);
    auto& wardrobe = crow.make<CrowWardrobe>("CrowWardrobe");
    wardrobe.wear(item.id);
    const MeshNode* worn = wardrobe.node_of(item.id);
    // With no mesh to measure there is nothing to centre and no camera is made, which is why
    // `arrange` looks whether there is one.
    if (!worn)
        return;
    if (show_ == Show::CARD) {
        for (Node* mesh : crow.find_all_below("*"))
            if (as<MeshNode>(mesh) && mesh != worn)
                mesh->set_visible(false);
    } else {
        for (const char* eyes : OTHER_EYES)
            for (Node* eye : crow.find_all_below(eyes))
                eye->set_visible(false);
    }
    // On a card the worn mesh alone sets the size, so a small thing fills the picture. On the crow
    // a fixed box is used, so the crow has the same size whatever it wears.
    const Box box = show_ == Show::CARD ? worn->global_bounds() : CROW_BOX;
    centre(crow, box);
    frame(box.size(), USUAL_VIEW);
}

// The camera goes as near as the thing allows, however it may turn.
void ItemStage::frame(Vec3 size, Vec3 direction) {
    const Vec3 way = direction.normalized();
    const float turned = show_ == Show::CARD ? std::atan2(way.x, way.z) : SWING;
    const float reach = std::sin(std::min(std::abs(turned), 1.5f));
    const Vec3 half = size * 0.5f;
    const float wide = half.x * std::cos(reach) + half.z * reach;
    // Seen from above, height shrinks and depth adds to it. In the usual view `way.y` is about
    // 0.29, so half sizes of 0.1, 0.2 and 0.1 give about 0.19 + 0.03 = 0.22.
    const float high =
        half.y * std::sqrt(1.0f - way.y * way.y) + std::max(half.x, half.z) * std::abs(way.y);
    const float deep = std::max(half.x * reach, half.z);
    // Half sizes go with half the angle: 0.22 needs about 1.13 m. `deep` comes on top, since the
    // front of the thing is nearer than its middle.
    const float away = deep + std::max(wide, high) * ROOM_AROUND / std::tan(radians(FOV_DEG) / 2);
    auto& camera = make<Camera>("Camera");
    camera.fov_deg = FOV_DEG;
    // The near plane moves up with the camera's distance but stays at least 5 mm in front of it.
    camera.near_m = std::max(0.005f, away - 3 * (wide + deep));
    camera.set_transform(Transform::looking_at(way * away, {}));
}

// `frame` lets it fit into a square: the picture's shorter side has to hold that.
void ItemStage::arrange() {
    SpaceView::arrange();
    if (auto* camera = find<Camera>("Camera"))
        camera->keeps_width = size().x < size().y;
}

void ItemStage::process(double dt) {
    if (show_ != Show::LIVE)
        return;
    turned_ += static_cast<float>(dt) * TURN_SPEED;
    // The phase starts at zero, so a live stage first shows the thing as it was framed.
    thing_->set_yaw(SWING * std::sin(turned_));
}
