/*
 * Puts the player's photos into the frames that stand in the room. `bind` adds the polaroid stand,
 * answers the taps on the frames and runs `refresh`, which then follows the collection's `changed`
 * signal. `refresh` brings the frames into step with their bindings through `show` and `fill`,
 * settles the place on the sill, and only then sees to the player's view and to a place for what
 * has newly appeared. `shown_` remembers the photo id last shown in a frame, `came_` whether
 * something turned visible in this pass.
 */
#include "features/collection/room_photos.h"

#include <algorithm>

#include "core/game_session.h"
#include "features/collection/collection_service.h"
#include "features/edit_mode/room_things.h"
#include "features/household/household.h"
#include "features/room_set/room_defaults.h"
#include "features/ui/world_ui.h"
#include "platform/base/numbers.h"
#include "platform/space/mesh_shapes.h"
#include "room/inspection.h"
#include "room/placement_rule.h"
#include "room/room_furniture.h"

namespace {

constexpr const char* POLAROID = "polaroid";
constexpr const char* ON_SILL = "photo_right";     // the player's first framed photo
constexpr const char* STAND_IN = "sill_photo_01";  // stands there without it
constexpr Vec3 POLAROID_PLACE{-0.72f, 0.703f, -0.37f};
constexpr Vec2 FINE{640, 640};  // pixels: no close-up shows more of it

}  // namespace

// Where a photo lies in a frame's model, and what it covers there.
struct RoomPhotos::Frame {
    const char* id;
    Vec2 size;  // metres
    Vec3 at;
    const char* covers;
    const char* under = "";  // a part of the model that carries it
    float pitch_deg = 0.0f;
    bool only_with_photo = false;  // an empty one is not in the room
};

namespace {

constexpr Vec2 POSTER{0.477f, 0.629f};
constexpr Vec3 POSTER_AT{0, 0, 0.0145f};

}  // namespace

void RoomPhotos::bind(Household& gameplay) {
    gameplay_ = &gameplay;
    if (!gameplay.inspection)
        return;
    // Comes before `refresh`, which looks the stand up in the world and skips a frame that it
    // cannot find.
    add_polaroid();
    // A tap comes long after this loop, so the callback owns its id and does not hold the view
    // that it was given.
    const auto take = [&](std::string_view frame) {
        // The first tap brings it close, the next one asks for a photo.
        const auto ask = [this, id = std::string(frame)] {
            if (gameplay_->inspection->in_close_up(id))
                run(id);
        };
        gameplay.inspection->answer_for(frame, *this, {.tapped = ask, .tool = this});
    };
    std::ranges::for_each(CollectionService::FRAMES, take);
    take(STAND_IN);
    gameplay.collection->changed.connect(this, &RoomPhotos::refresh);
    refresh();
}

void RoomPhotos::run(const std::string& frame) {
    gameplay_->ui->open_panel("collection", frame == STAND_IN ? ON_SILL : frame);
}

// It stands in the room from the first photo on.
void RoomPhotos::add_polaroid() {
    RoomArrangement::Object object;
    object.name = POLAROID;
    object.model = "assets/generated/play_toys/photo_stand";
    object.position = POLAROID_PLACE;
    // Hidden until `show` has a photo for it.
    object.shown = false;
    SpaceNode& stand = add_furniture(*gameplay_->world, object);
    if (Node* foot = stand.find_below("photo_stand_mesh"))
        foot->set_name("FrameStand");  // on a wall it needs none
    InspectionTarget target;
    target.target_id = target.node_path = POLAROID;
    target.display_name = "我的拍立得";
    target.order_index = 900;
    target.bounds_center = target.focus_point = {0, 0.14f, 0};
    target.bounds_size = {0.22f, 0.28f, 0.07f};
    target.placement_rule = PlacementRule::named("photo");
    target.view_from_room = target.front_view = true;
    gameplay_->inspection->register_target(std::move(target));
}

void RoomPhotos::refresh() {
    // Static, because `show` gives a callback a reference to its frame, and that may run after
    // this call has returned.
    static constexpr Frame FRAMES[]{
        {.id = "photo_left",
         .size = {0.21f, 0.26f},
         .at = {0, 0.15f, 0.0322f},
         .covers = "DefaultArt",
         .only_with_photo = true},
        {.id = ON_SILL,
         .size = {0.3f, 0.18f},
         .at = {0, 0.11f, 0.0322f},
         .covers = "DefaultArt",
         .only_with_photo = true},
        {.id = POLAROID,
         .size = {0.18f, 0.18f},
         .at = {0, 0.16f, 0.0033f},
         .covers = "",
         .under = "CardPivot",
         .only_with_photo = true},
        {.id = "frame_stand_01",
         .size = {0.1245f, 0.1645f},
         .at = {0, 0.1f, -0.0136f},
         .covers = "Photo",
         .pitch_deg = -10},
        {.id = "poster_frame_01", .size = POSTER, .at = POSTER_AT, .covers = "Photo"},
        {.id = "poster_frame_01_2", .size = POSTER, .at = POSTER_AT, .covers = "Photo"},
        {.id = "poster_frame_01_3", .size = POSTER, .at = POSTER_AT, .covers = "Photo"},
    };
    const Json& bound = gameplay_->session->view("collection")["frame_bindings"];
    // Cleared for this pass, set by `show` and `share_sill`, and read when both are done.
    came_ = false;
    for (const Frame& frame : FRAMES)
        show(frame, bound[frame.id].to_text());
    // After the loop, since it asks whether the framed photo is visible now.
    share_sill();
    // If this pass has hidden the thing in close-up, the player would be left looking at an empty
    // place.
    const auto* seen = gameplay_->inspection->find_target(gameplay_->inspection->active_id);
    if (seen && seen->node && !seen->node->visible())
        start(look_again(seen->target.target_id));
    if (came_ && gameplay_->initialized)
        gameplay_->room_defaults->install();  // it needs a place
    gameplay_->inspection->refresh_navigation();
}

// The small picture on the sill keeps that place unless a photo of the player's own has it.
void RoomPhotos::share_sill() {
    constexpr float SAME_PLACE_M = 0.25f;
    const auto* photo = gameplay_->world->find<SpaceNode>(ON_SILL);
    auto* stand_in = gameplay_->world->find<SpaceNode>(STAND_IN);
    if (!photo || !stand_in)
        return;
    if (photo->visible()) {
        if (distance(photo->position(), stand_in->position()) < SAME_PLACE_M)
            stand_in->set_visible(false);
    } else if (gameplay_->initialized && !stand_in->visible() &&
               !gameplay_->things->stored(STAND_IN)) {
        // Not reached when the player has stored it away, or the next change of the collection
        // would bring it back against their wish.
        stand_in->set_visible(true);
        came_ = true;
    }
}

// What the player looked at is gone: they see what stands there now, or else the room, as soon as
// the page is closed.
Sequence RoomPhotos::look_again(std::string gone) {
    // `gone` is the coroutine's own copy, as it goes on after its caller has returned.
    Inspection& inspection = *gameplay_->inspection;
    while (!inspection.may_touch())
        co_await frames(1);
    // The player may have moved on during the wait, and then their view is left alone.
    if (!inspection.in_close_up(gone))
        co_return;
    // The two sill pictures replace each other: when `photo_right` is gone, `sill_photo_01` comes
    // into close-up if it is visible.
    const char* instead = gone == STAND_IN ? ON_SILL : gone == ON_SILL ? STAND_IN : "";
    const auto* there = inspection.find_target(instead);
    if (there && there->node && there->node->visible())
        inspection.activate(instead);
    else
        inspection.return_to_room();
}

void RoomPhotos::show(const Frame& frame, const std::string& photo_id) {
    auto* node = gameplay_->world->find<SpaceNode>(frame.id);
    Node* model = node ? node->find("Model") : nullptr;
    // An unchanged frame is skipped, which also keeps its fine picture from falling back to the
    // thumbnail. The first pass finds no entry and so runs for an empty frame too, which sets its
    // visibility. A frame without a model is not noted and gets another try at the next refresh.
    const auto before = shown_.find(frame.id);
    if (!model || (before != shown_.end() && before->second == photo_id))
        return;
    shown_.insert_or_assign(frame.id, photo_id);
    // A name given in `under` must exist in the model, as the carrier is used below without a
    // test.
    Node* carrier = *frame.under ? model->find_below(frame.under) : model;
    CollectionService& collection = *gameplay_->collection;
    // The small copy serves at once. If none comes back, the frame is treated as empty from here
    // on.
    const TextureRef photo = photo_id.empty()
                                 ? nullptr
                                 : collection.texture(photo_id, CollectionService::Size::THUMB,
                                                      CollectionService::Where::ROOM);
    if (frame.only_with_photo) {
        // Reads the visibility before the next line changes it, or a frame that has just appeared
        // would not count as new.
        came_ |= photo && !node->visible();
        node->set_visible(photo != nullptr);
    }
    if (Node* art = *frame.covers ? model->find_below(frame.covers) : nullptr)
        art->set_visible(!photo);
    fill(frame, *carrier, photo);
    if (!photo)
        return;
    // The room need not wait until it is read.
    collection.texture_later(
        photo_id, FINE, [this, &frame, photo_id, at = Ref<Node>(carrier)](const TextureRef& fine) {
            // By now there may be no finer copy, the model may be gone, or the frame may have
            // another photo. In each case the picture stays as it is.
            if (fine && at && shown_[frame.id] == photo_id)
                fill(frame, *at, fine);
        });
}

void RoomPhotos::fill(const Frame& frame, Node& carrier, const TextureRef& photo) {
    // A photo can come here twice, as the small copy and as the fine one. The earlier picture goes
    // first, or both would lie in the same place.
    if (Node* old = carrier.find(PICTURE))
        carrier.take(*old);
    if (!photo)
        return;
    auto print = std::make_shared<Material>("materials/features/collection/framed_photo");
    print->set("photo", photo);
    print->set("size", frame.size);
    auto& picture = carrier.make<MeshNode>(PICTURE);
    picture.set_mesh(make_quad(frame.size, print));
    // Place and tilt are counted from the carrier, so the picture moves along with that part of
    // the model.
    picture.set_position(frame.at);
    picture.set_rotation({radians(frame.pitch_deg), 0, 0});
    picture.set_casts_shadow(false);
}
