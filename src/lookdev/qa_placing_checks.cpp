// Where things may stand, how the player moves them, and that a layout comes back.
#include <algorithm>

#include "features/household/household.h"
#include "lookdev/qa_checks.h"
#include "lookdev/qa_compare.h"
#include "platform/base/log.h"
#include "platform/base/text.h"
#include "platform/tree/scene_tree.h"
#include "room/inspection.h"
#include "room/navigation_hud.h"
#include "room/placement.h"
#include "room/placement_hud.h"

using namespace qa_checks;

using Reason = PlacementEvaluation::Reason;

// Asks about a place without going through the move mode. Some checks read only the verdict or its
// reason; others hand the whole result on to `set_candidate` or `apply_placement`.
PlacementEvaluation QaChecks::judge(std::string_view id, std::string_view surface, Vec2 uv,
                                    int turns) const {
    return placement_.evaluate({.id = id, .surface_id = surface, .uv = uv, .turns = turns});
}

// How a judgement reads in the output.
static std::string told(const PlacementEvaluation& there) {
    // The last two fields are both empty when nothing blocks, so the line then simply ends after
    // the turns.
    return format("%s on %s at (%.3f, %.3f), %d turns%s%s",
                  PlacementEvaluation::code_of(there.reason), there.surface_id.c_str(), there.uv.x,
                  there.uv.y, there.turns, there.blocker_id.empty() ? "" : ", blocked by ",
                  there.blocker_id.c_str());
}

// The first one from a line along the surface on, right of its middle.
PlacementEvaluation QaChecks::free_place(std::string_view id, std::string_view surface,
                                         float from_v) const {
    // Goes through u from 0 within each v, so the lowest v with room wins, and the lowest u on it.
    // From -0.5 it tries (0, -0.5), (0.05, -0.5) and so on to the upper edge, then v = -0.45. The
    // surface must be a known one.
    constexpr float STEP = 0.05f;
    const PlacementSurface* on = placement_.surface(surface);
    for (float v = from_v; v < on->hi().y; v += STEP)
        for (float u = 0.0f; u < on->hi().x; u += STEP)
            if (PlacementEvaluation found = judge(id, surface, {u, v}); found.valid())
                return found;
    // Nothing fitted. Callers ask `valid()` before they use the transform.
    return {};
}

// The order matters. The places are judged while everything still stands as it did at the start,
// the turn needs the cup that was moved before it, and the round trip needs a cup that is away
// from home.
Sequence QaChecks::place_things() {
    struct Home {
        Ref<SpaceNode> node;
        Transform pose;
    };
    std::vector<Home> homes;
    for (const PlacementJudge::Thing& thing : placement_.things())
        if (thing.node)
            homes.push_back({thing.node, thing.node->transform()});
    // Undoes both halves of a move: where the node stands, and the record of its confirmed place.
    // It is called twice, once before loading and once for good.
    const auto all_home = [&] {
        for (const Home& home : homes)
            if (home.node)
                home.node->set_transform(home.pose);
        for (PlacementJudge::Thing& thing : placement_.things())
            thing.placement.reset();
    };
    judge_places();
    co_await move_a_cup();
    co_await turn_a_cup();
    hang_photos();

    const SpaceNode& cup = *placement_.thing("cup")->node;
    const bool saved = placement_.save_layout();
    const Transform moved = cup.transform();
    all_home();
    // Shows that the cup really left the saved place. Otherwise a load that did nothing would pass
    // the next check.
    const bool away = !near(cup.transform(), moved);
    placement_.load_layout();
    tell_(saved && away && near(cup.transform(), moved), "layout_save_load_roundtrip");

    // Going home resets transforms and records, but the cord is a node of its own below the photo
    // and has to be taken out separately. The save that follows comes after the records are
    // emptied, so that the layout of the round trip does not stay behind.
    all_home();
    for (const char* photo : {"photo_left", "photo_right"}) {
        SpaceNode& node = *placement_.thing(photo)->node;
        if (Node* cord = node.find("HangingCord"))
            node.take(*cord);
        Placement::set_stand(*node.find("Model"), false);
    }
    tell_(placement_.save_layout(), "layout_can_be_cleared");
    inspection_.return_to_room();
}

void QaChecks::judge_places() {
    const auto refuses = [this](std::string_view id, std::string_view surface, Vec2 uv,
                                Reason reason) { return judge(id, surface, uv).reason == reason; };
    // The books must refuse to be moved because something rests on them. The cup, with nothing on
    // it, shows that `resting_on` does not simply answer yes for everything.
    const PlacementJudge::Thing& books = *placement_.thing("book_pair_01");
    placement_.begin("book_pair_01");
    tell_(!placement_.active && !placement_.resting_on(books).empty() &&
              placement_.resting_on(*placement_.thing("cup")).empty(),
          "supporting_books_require_moving_plant_first");
    placement_.cancel();

    const auto ruled = [](const PlacementJudge::Thing& thing) { return thing.rule != nullptr; };
    // `all_of` is true for an empty list, so the counts are asked as well.
    tell_(placement_.things().size() >= 10 && placement_.surfaces.size() >= 10 &&
              std::ranges::all_of(placement_.things(), ruled),
          "placement_registry_has_rules_and_surfaces");
    // The exact reason is compared here, so that a refusal on other grounds does not pass. The
    // perch below asks only that the place is refused.
    tell_(refuses("cup", "wall_left", {}, Reason::CANNOT_ATTACH), "desk_item_cannot_mount_on_wall");
    tell_(refuses("cup", "desk", {1.84f, 0.0f}, Reason::EDGE),
          "support_edge_requires_full_footprint");
    tell_(refuses("cup", "desk", {0.0f, -0.2835f}, Reason::ACTIVITY_AREA),
          "crow_activity_area_is_reserved");
    tell_(!judge("cup", "ledge", {-0.36f, -0.045f}).valid(), "crow_window_perch_is_reserved");
    // The occupied box tells more than the verdict: its underside must lie within 5 mm of 0.9, and
    // its front must stay behind z = -0.81, so the whole cup is in the recess.
    const PlacementEvaluation sill = free_place("cup", "ledge", 0.0f);
    tell_(sill.valid() && near(sill.occupied.min.y, 0.9f, 0.005f) && sill.occupied.max.z < -0.81f,
          "item_rests_on_recessed_wall_ledge");

    const PlacementJudge::Thing& row = *placement_.thing("shelf_books_01");
    // Asks for the vase at the very spot of the books, so they must be named as the blocker. The
    // row needs a placement of its own, which is tested before its uv is read.
    tell_(row.placement && judge("bud_vase_01", "wall_shelf_top", row.placement->uv).blocker_id ==
                               "shelf_books_01",
          "shelf_embedded_books_block_placement");
    tell_(refuses("snake_plant_01", "low_shelf_top", {}, Reason::SHELF_HEIGHT),
          "shelf_height_blocks_tall_plant");
    const PlacementEvaluation plant = judge("plant", "low_shelf_top", {});
    tell_(plant.valid(), "plant_fits_clear_top_shelf");
    // Same thing, same surface, same spot: only the turns differ, so the turn alone decides
    // between fitting and not fitting.
    constexpr Vec2 FREE{0.1f, 0.0f};
    const PlacementEvaluation along = judge("shelf_books_01", "wall_shelf_top", FREE, 0),
                              across = judge("shelf_books_01", "wall_shelf_top", FREE, 1);
    tell_(along.valid() && !across.valid(), "rotation_allows_books_to_fit_shelf");
    print_line("PLACEMENT_PROBES plant=" + told(plant) + " book0=" + told(along) +
               " book1=" + told(across));
}

// Goes the player's whole way with the cup: close-up, move button, drag, two fingers, confirm. It
// leaves the cup at its new place, which `turn_a_cup` and the saved layout build on.
Sequence QaChecks::move_a_cup() {
    const PlacementHud& buttons = *placement_.find<PlacementHud>("PlacementHUD");
    const SpaceNode& cup = *placement_.thing("cup")->node;
    const Transform before = cup.transform();
    inspection_.activate("cup");
    co_await seconds(CUT_S);
    co_await tap(hud_.move_button);
    co_await frames(1);
    tell_(placement_.active && !hud_.back->visible_in_tree() && buttons.root->visible_in_tree(),
          "native_move_button_enters_separate_mode");

    const PlacementEvaluation there = free_place("cup", "desk", -0.5f);
    tell_(there.valid(), "cup_fits_free_desk_location");
    if (!placement_.active || !there.valid())
        co_return;
    const Vec3 spot = there.transform->origin;
    // The spot is brought into view first. `project` uses the camera as it stands, so the finger's
    // place is worked out only once the glide is over.
    rig_.look_at_room_point(spot);
    co_await seconds(CUT_S);
    co_await until([this] { return !rig_.gliding(); });
    const Vec2 finger = project(spot) - middle_;
    touch(0, finger + Vec2{-60, 0}, true);
    // Six moves, at -60, -48, -36, -24, -12 and 0 from the target, with a frame after each. The
    // last one is exactly on the spot.
    for (int step = 5; step >= 0; --step) {
        drag(0, finger + Vec2{-12.0f * static_cast<float>(step), 0});
        co_await frames(1);
    }
    touch(0, finger, false);
    // A copy, kept to compare with the preview after the two-finger slide. The place is allowed
    // 0.01 of difference here, as it was found through a finger on the screen.
    const std::optional<PlacementEvaluation> shown = placement_.candidate;
    tell_(
        shown && shown->valid() && shown->surface_id == "desk" && near(shown->uv, there.uv, 0.01f),
        "one_finger_drag_resolves_actual_surface");

    const Vec2 seat = rig_.room_seat;
    // Both fingers go by (60, 40) and stay 160 apart, so this is a plain slide and no pinch.
    const std::vector<Pair> slide{{finger + Vec2{-80, 0}, finger + Vec2{80, 0}},
                                  {finger + Vec2{-20, 40}, finger + Vec2{140, 40}}};
    co_await two_fingers(slide);
    tell_(!near(rig_.room_seat, seat) && placement_.candidate && shown &&
              near(placement_.candidate->uv, shown->uv),
          "two_fingers_move_camera_without_moving_preview");

    // Sets the exact free place, so that what is confirmed does not depend on where the drag
    // ended. Until then the cup itself must not have moved.
    placement_.set_candidate(there);
    co_await frames(1);
    tell_(near(cup.transform(), before) && !buttons.confirm->disabled(),
          "preview_keeps_original_transform_until_confirm");
    co_await tap(buttons.confirm);
    tell_(!placement_.active && !near(cup.transform(), before) &&
              placement_.thing("cup")->placement.has_value(),
          "native_place_button_commits");
    // Has to come after the commit: the jar is refused at the spot where the cup now stands.
    tell_(!judge("jar_01", "desk", there.uv).valid(), "occupied_location_rejects_another_item");
}

Sequence QaChecks::turn_a_cup() {
    const PlacementHud& buttons = *placement_.find<PlacementHud>("PlacementHUD");
    const SpaceNode& cup = *placement_.thing("cup")->node;
    // This is the place confirmed by `move_a_cup`, not the cup's home. Cancelling must lead back
    // to it.
    const Transform before = cup.transform();
    inspection_.return_to_room();
    co_await seconds(CUT_S);
    inspection_.activate("cup");
    co_await seconds(CUT_S);
    co_await tap(hud_.move_button);
    co_await frames(1);
    const float angle = placement_.angle();
    co_await tap(buttons.rotate);
    // Either direction will do: from 0, both 90 and -90 pass.
    tell_(placement_.active && near(std::abs(placement_.angle() - angle), 90.0f, 0.01f),
          "native_rotate_button_changes_orientation");
    co_await tap(buttons.cancel);
    tell_(!placement_.active && near(cup.transform(), before),
          "cancel_preserves_last_confirmed_position");
    co_await seconds(CUT_S);
}

// Works without fingers: the verdicts go straight to `apply_placement`. Nothing is hung unless
// both places are valid. The photos stay hanging for the round trip, and `place_things` takes them
// down.
void QaChecks::hang_photos() {
    const PlacementEvaluation wall = judge("photo_left", "wall_back_left", {});
    const PlacementEvaluation window = judge("photo_right", "window_hang", {0.5f, 0.0f});
    tell_(wall.valid() && window.valid(), "photo_can_mount_on_wall_and_window");
    print_line("PLACEMENT_PHOTOS wall=" + told(wall) + " window=" + told(window));
    if (!wall.valid() || !window.valid())
        return;
    placement_.apply_placement("photo_left", wall);
    placement_.apply_placement("photo_right", window);
    Node& photo = *placement_.thing("photo_right")->node;
    // Keeps the first part whose name begins this way; the visit goes on, but later ones are
    // passed over.
    const Node* stand = nullptr;
    photo.visit([&](Node& part) {
        if (!stand && part.name().starts_with("FrameStand"))
            stand = &part;
    });
    tell_(stand && !stand->visible() && photo.find("HangingCord"),
          "hanging_photo_hides_stand_and_has_cord");
}
