/*
 * Plays the arranging of a room: things are taken up, moved, confirmed, cancelled, stored and
 * bought, and the tests look at where they stand, at the camera and at the crow. A placement goes
 * through begin, a candidate that is judged on a surface, and then confirm or cancel, and much of
 * what is checked lies between these steps. ArrangedRoom plays without the economy switch, NewRoom
 * with it, where a thing has to be bought first. Calls to run() let frames pass, and several
 * checks depend on being made before or after them.
 */
#include "features/edit_mode/edit_mode.h"
#include "features/edit_mode/crow_ways.h"

#include <map>
#include <random>

#include <gtest/gtest.h>

#include "core/game_session.h"
#include "features/crow/crow_behavior.h"
#include "features/crow/crow_brain.h"
#include "features/crow_anim/crow_animator.h"
#include "features/edit_mode/crow_ways.h"
#include "features/edit_mode/room_things.h"
#include "features/play/play_toy.h"
#include "features/room_set/room_defaults.h"
#include "features/shop/shop_service.h"
#include "features/ui/world_ui.h"
#include "platform/space/camera.h"
#include "platform/space/mesh_shapes.h"
#include "platform/space/visual.h"
#include "room/camera_rig.h"
#include "room/display_context.h"
#include "room/held_thing.h"
#include "room/inspection.h"
#include "room/placement.h"
#include "room/placement_hud.h"
#include "support/played_room.h"
#include "support/typing.h"

namespace {

// Carries one random generator and a picture of the whole room, stands(), which the long test
// compares before and after each move.
class ArrangedRoom : public testing::Test, protected PlayedRoom {
protected:
    ArrangedRoom() : PlayedRoom({.switches = {}, .tool_run = true}) {}

    struct Stand {
        bool stored, shown;
        Vec3 at;
    };
    // Frames without a photo are not there at all.
    [[nodiscard]] std::map<std::string, Stand> stands() const {
        std::map<std::string, Stand> all;
        for (const RoomThings::Item& item : gameplay->things->room_items()) {
            // A thing that the placement does not know, or that has no node, is still entered, as
            // not shown and at the origin. It thus counts in the size of the map and fails the
            // check on stored and shown unless it is stored.
            const auto* thing = gameplay->placement->thing(item.id);
            const SpaceNode* node = thing ? thing->node.get() : nullptr;
            if (item.id != "polaroid" && !item.id.starts_with("photo_"))
                all[item.id] = {item.stored, node && node->visible_in_tree(),
                                node ? node->global_position() : Vec3{}};
        }
        return all;
    }

    float between(float low, float high) {
        return std::uniform_real_distribution(low, high)(random);
    }

    // The fixed seed makes a failing step come back at the same number in the next run.
    std::mt19937 random{7};
};

}  // namespace

// Takes things up, drags them anywhere, turns, drops, stores, takes back, starts over.
TEST_F(ArrangedRoom, LosesNothingUnderAHastyHand) {
    run(1.0);
    EditMode& edit = *gameplay->edit_mode;
    Placement& placement = *gameplay->placement;
    // The number of things at the start is the measure for each later step. The lower bound keeps
    // the test from passing on a room that is nearly empty.
    const std::size_t things = stands().size();
    ASSERT_GT(things, 20u);
    int placed = 0;
    for (int step = 0; step < 400; ++step) {
        if (!edit.on())
            edit.begin();
        const auto here = stands();
        // Picks by position in the sorted map, so stored things are chosen as well as those that
        // stand in the room.
        const std::string id = std::next(here.begin(), random() % here.size())->first;
        const unsigned what = random() % 20;
        // Of twenty numbers, 12 drag a thing about, 3 store one, 2 tap anywhere, 2 leave the mode
        // and 1 restores the default layout. Dragging is the most frequent because it has the most
        // states to get lost in.
        if (what < 12) {
            gameplay->things->begin_item_placement(id);
            for (int i = 0; i < 3 && placement.active; ++i) {
                placement.move_screen(
                    on_screen({between(-1.7f, 1.7f), 0.7f, between(-1.0f, 0.4f)}));
                if (random() % 3 == 0)
                    placement.rotate_item();
                run(0.02);
            }
            // Confirms only while something is in the hand, and adds one if the place was
            // accepted. A refused thing stays in the hand and is cancelled below.
            placed += placement.active && placement.confirm();
        } else if (what < 15) {
            gameplay->things->store_item(id);
        } else if (what < 17) {
            tap(Vec2{static_cast<float>(random() % 900), static_cast<float>(random() % 1950)});
        } else if (what < 19) {
            edit.end(random() % 2 == 0);
        } else {
            EXPECT_TRUE(edit.restore_default_layout());
        }
        // Whatever a step has left in the hand is put back before counting, since a thing that is
        // being carried belongs neither to the room nor to the drawer.
        if (placement.active)
            placement.cancel();
        run(0.02);
        const auto now = stands();
        ASSERT_EQ(now.size(), things) << "step " << step;
        // Unequal means exactly one of the two: a thing is either stored or to be seen. Both at
        // once would be a double, neither a loss.
        for (const auto& [thing, stand] : now)
            ASSERT_NE(stand.stored, stand.shown) << thing << " in step " << step << ", " << what;
    }
    // Without enough accepted places the 400 steps would have tested little more than refusals.
    EXPECT_GT(placed, 20);
    if (edit.on())
        edit.end();
    run(0.5);
    // Taken with an empty hand and outside the mode, so that it is the settled room that must come
    // back from the save, to within 5 millimetres.
    const auto before = stands();
    open_again();
    run(1.0);
    const auto after = stands();
    for (const auto& [id, stand] : before) {
        ASSERT_TRUE(after.contains(id)) << id;
        EXPECT_EQ(after.at(id).stored, stand.stored) << id;
        if (!stand.stored) {
            EXPECT_LT(distance(after.at(id).at, stand.at), 0.005f) << id;
        }
    }
}

TEST_F(ArrangedRoom, LooksDownForWhatStandsOnlyOnTheFloor) {
    // The room gets a rug of its own for this test, a thin box with a target that allows the floor
    // and nothing else. The target is moved into the inspection, so it is not to be used after
    // that.
    auto& rug = room->make<SpaceNode>("rug");
    rug.make<SpaceNode>("Model").make<MeshNode>("Cloth").set_mesh(make_box({0.9f, 0.02f, 0.6f}));
    InspectionTarget target;
    target.target_id = target.node_path = "rug";
    PlacementRule rule;
    rule.allowed_surface_kinds = {"floor"};
    target.placement_rule = std::make_shared<PlacementRule>(rule);
    gameplay->inspection->register_target(std::move(target));
    run(0.5);

    const CameraRig& rig = gameplay->inspection->rig();
    Placement& placement = *gameplay->placement;
    gameplay->things->begin_item_placement("rug");
    ASSERT_TRUE(placement.candidate && placement.candidate->valid());
    // Taking up the rug has already switched the camera to the closer mode, before a single frame
    // has run. Confirming has to bring it back to the room.
    EXPECT_EQ(rig.mode, CameraRig::Mode::OBJECT);
    run(1.0);
    // The point lies on the floor but under the desk, so the right kind of surface alone is not
    // enough. The second point, further out at z 1.4, is free.
    placement.move_screen(on_screen({0.0f, 0.0f, 0.3f}));
    EXPECT_FALSE(placement.candidate->valid()) << "below the desk";
    placement.move_screen(on_screen({0.4f, 0.0f, 1.4f}));
    EXPECT_TRUE(placement.confirm());
    EXPECT_EQ(rig.mode, CameraRig::Mode::ROOM);
    EXPECT_NEAR(rug.global_position().x, 0.4f, 0.01f);
    EXPECT_NEAR(rug.global_position().y, 0.013f, 0.001f);
}

TEST_F(ArrangedRoom, TakesUpWhatIsTappedUnlessItMovesInAWayOfItsOwn) {
    EditMode& edit = *gameplay->edit_mode;
    edit.begin();
    run(0.5);
    tap("snow_globe");
    EXPECT_EQ(gameplay->placement->selected_id, "snow_globe");
    ASSERT_TRUE(gameplay->placement->active);
    gameplay->placement->cancel();
    Vec2 asked;
    // A way of its own that answers true has dealt with the tap, and nothing may be taken up. The
    // point it is given has to be the one that was tapped, to within one unit.
    edit.own_ways.emplace_back([&](Vec2 point) {
        asked = point;
        return true;
    });
    run(1.0);
    tap("snow_globe");
    EXPECT_LT(distance(asked, point_of("snow_globe")), 1.0f);
    EXPECT_FALSE(gameplay->placement->active);
}

TEST_F(ArrangedRoom, GoesOnWhenBackAnswersWhetherToUndoItAll) {
    EditMode& edit = *gameplay->edit_mode;
    edit.begin();
    run(0.5);
    gameplay->ui->buttons["edit_undo"]->press();
    // The button raises a question first. The first back only answers that question, so the mode
    // stays on; the second, with no question open, ends it.
    for (const bool goes_on : {true, false}) {
        press_key(*tree, Key::back);
        EXPECT_EQ(edit.on(), goes_on);
    }
}

TEST_F(ArrangedRoom, TakesUpByItsDotWhatStandsOutOfSight) {
    gameplay->edit_mode->begin();
    run(0.5);
    const std::string id = "snow_globe";
    const SpaceNode* tin = gameplay->inspection->find_target("tin")->node.get();
    // Moves the node itself, past the rules of placement, which would not allow two things in one
    // spot. The globe is then hidden by the tin, and only its dot can be tapped.
    gameplay->placement->thing(id)->node->set_global_position(tin->global_position());
    run(0.5);
    tap(id);
    EXPECT_EQ(gameplay->placement->selected_id, id);
}

// Its head covers the dot of a thing whose foot is still seen.
TEST_F(ArrangedRoom, TakesUpByItsDotWhatTheCrowStandsBefore) {
    gameplay->edit_mode->begin();
    run(0.5);
    const std::string id = "snow_globe";
    SpaceNode& globe = *gameplay->placement->thing(id)->node;
    const auto under_finger = [&] { return gameplay->inspection->target_at(point_of(id)); };
    // Pushes the globe along behind the crow, 4 millimetres a step from 0.12 on one side to about
    // -0.12 on the other, until a finger on its dot would meet the crow. The place is measured
    // from the crow anew each time, as the crow may move meanwhile.
    for (int step = 0; step < 60 && under_finger() != "crow"; ++step) {
        globe.set_global_position(gameplay->behavior->position() +
                                  Vec3{0.12f - 0.004f * static_cast<float>(step), 0.0f, -0.15f});
        run(0.05);
    }
    ASSERT_EQ(under_finger(), "crow");
    tap(id);
    EXPECT_EQ(gameplay->placement->selected_id, id);
}

TEST_F(ArrangedRoom, PutsNothingWhereTheCrowSleeps) {
    run(1.0);
    CrowBehavior& crow = *gameplay->behavior;
    // With the brain switched off the crow does not walk away by its own decision, so it stays
    // where the test puts it.
    crow.brain->enabled = false;
    Vec2 here{-0.8f, 0.0f};
    // Judges the place without taking the globe up. It reads the current value of "here", so the
    // loop below only has to move that point.
    const auto answer = [&] {
        return gameplay->placement->evaluate({.id = "snow_globe", .surface_id = "desk", .uv = here})
            .reason;
    };
    // Looks along the desk in steps of 5 centimetres for a spot that is free without the crow, and
    // then sets the crow right there. Whatever the answer is afterwards, it is due to the crow
    // alone. If no spot were found, the check for the crow awake would fail.
    while (here.x < 0.8f && answer() != PlacementEvaluation::Reason::READY)
        here.x += 0.05f;
    crow.locomotion->restore_pose(gameplay->placement->surface("desk")->frame(*room).at(here),
                                  0.0f);
    EXPECT_EQ(answer(), PlacementEvaluation::Reason::READY) << "awake, it steps aside";
    crow.animator->play("sleeping");
    ASSERT_TRUE(crow.is_sleeping());
    EXPECT_EQ(answer(), PlacementEvaluation::Reason::CROW_RESTS);
}

TEST_F(ArrangedRoom, TheCrowIsGoneBeforeAThingComesDownOnIt) {
    run(1.0);
    CrowBehavior& crow = *gameplay->behavior;
    crow.brain->enabled = false;
    Placement& placement = *gameplay->placement;
    const PlacementSurface& desk = *placement.surface("desk");
    int tried = 0;
    // Tries the length of the desk from -1.6 to 1.6 in steps of 0.2, and leaves out the spots
    // where the crow could not stand in the first place.
    for (float u = -1.6f; u < 1.7f; u += 0.2f) {
        const Vec2 uv{u, -0.1f};
        const Vec3 at = desk.frame(*room).at(uv) + UP * 0.0055f;
        if (!crow.may_stand(at))
            continue;
        crow.locomotion->restore_pose(at, 0.7f);
        // Alternates between standing and sitting by the number of spots tried so far, so that
        // both ways of resting have to give way.
        crow.animator->play(tried % 2 == 0 ? "idle_still" : "sit_idle");
        run(0.5);
        placement.begin("snow_globe");
        // Offers the very spot on which the crow is. Where the globe fits, the crow has half a
        // second to go.
        placement.set_candidate(
            placement.evaluate({.id = "snow_globe", .surface_id = "desk", .uv = uv}));
        if (placement.candidate->valid()) {
            ++tried;
            run(0.5);
            // Compares the body at the place where the crow is now with the space that the globe
            // would fill, and not with the place where it began.
            EXPECT_FALSE(
                crow.body_at(crow.position()).overlaps(placement.candidate->occupied, 0.01f))
                << at.x;
        }
        placement.cancel();
        // Waits for the end of the crow's walk, so that it does not run into the next round, where
        // the crow is set down somewhere else.
        until([&] { return !crow.is_moving(); });
    }
    EXPECT_GT(tried, 5);
}

TEST_F(ArrangedRoom, ShowsThePlayersPhotosFromTheFront) {
    run(0.5);
    // The frames have to be visible before install(), which then finds them a place.
    for (const char* id : {"photo_left", "photo_right"})
        gameplay->world->find(id)->set_visible(true);
    gameplay->room_defaults->install();
    for (const char* id : {"photo_left", "photo_right"}) {
        gameplay->inspection->activate(id);
        run(1.5);
        const SpaceNode& photo = *gameplay->world->find<SpaceNode>(id);
        const Vec3 eye = gameplay->inspection->rig().camera->global_position();
        // The direction from the photo to the camera is compared with the front of the photo, its
        // z axis. A product of 0.75 allows about 41 degrees to the side; seen from behind it would
        // be negative.
        const Vec3 way = (eye - photo.global_position()).normalized();
        EXPECT_GT(dot(way, photo.global_transform().basis.z.normalized()), 0.75f) << id;
    }
}

TEST_F(ArrangedRoom, APhotoStandsBehindNothingElseOnTheSill) {
    own("thermos_01");
    run(0.5);
    Placement& placement = *gameplay->placement;
    gameplay->world->find("sill_photo_01")->set_visible(false);
    const PlacementEvaluation before =
        placement.evaluate({.id = "thermos_01", .surface_id = "ledge", .uv = {1.04f, -0.15f}});
    ASSERT_TRUE(before.valid());
    Json layout = gameplay->session->section("layout");
    // The place goes into the saved layout and onto the thing itself, so that save and room agree
    // when the photo looks for a free spot.
    layout.edit("items").set("thermos_01", Placement::layout_entry(before));
    ASSERT_TRUE(gameplay->session->commit_sections({{"layout", layout}}));
    placement.apply_placement("thermos_01", before);

    gameplay->world->find("photo_right")->set_visible(true);
    gameplay->room_defaults->install();
    const Box photo = PlacementJudge::occupied(*placement.thing("photo_right"));
    // Draws a line from the seat to the middle of the photo, which must not pass through the
    // thermos. That the two do not touch would not be enough, as one could still hide the other.
    const Vec3 seat = gameplay->inspection->rig().tuning.room_eye;
    EXPECT_FALSE(before.occupied.enter(seat, photo.center()));
}

TEST_F(ArrangedRoom, PhotosThatComeLaterStandInNothingElse) {
    run(0.5);
    ASSERT_TRUE(gameplay->placement->save_layout());  // whoever moves one thing keeps all places
    // One photo after the other, with an install() for each, so the second has to find room beside
    // the first.
    for (const char* id : {"photo_left", "photo_right"}) {
        gameplay->world->find(id)->set_visible(true);
        gameplay->room_defaults->install();
        EXPECT_NE(gameplay->room_defaults->results().at(id), RoomDefaults::Outcome::NO_PLACE) << id;
    }
}

TEST_F(ArrangedRoom, AMessageLeavesTheWordsFreeThatTellWhereAThingMayStand) {
    run(1.0);
    Panel& message = *gameplay->ui->find_below<Panel>("Toast");
    gameplay->ui->toast("交换到了，已经收好了。");
    run(0.6);
    // Taking something up clears the first message away. The second one comes while the thing is
    // in the hand and may stay, but has to end above the middle of the line that tells where the
    // thing may stand.
    gameplay->things->begin_item_placement("snow_globe");
    run(0.5);
    EXPECT_FALSE(message.visible()) << "it was about the page before";
    gameplay->ui->toast("还没保存好，可以稍后再试一次。");
    run(1.0);
    const auto& buttons = *gameplay->placement->find<PlacementHud>("PlacementHUD");
    ASSERT_FALSE(buttons.status->text().empty());
    EXPECT_TRUE(message.visible());
    EXPECT_LT(message.screen_rect().end().y, buttons.status->screen_rect().center().y);
}

// The second tap on its tile in the drawer falls on the room.
TEST_F(ArrangedRoom, ASecondTapDoesNotMoveWhatTheFirstHasBroughtOut) {
    run(1.0);
    gameplay->edit_mode->begin();
    ASSERT_TRUE(gameplay->things->store_item("cup").ok);
    run(1.0);
    gameplay->things->begin_item_placement("cup");
    const Placement& placement = *gameplay->placement;
    ASSERT_TRUE(placement.candidate && placement.candidate->valid());
    // A copy, because the candidate itself changes with the next accepted tap.
    const Vec2 stands = placement.candidate->uv;
    const Vec2 elsewhere = on_screen({0.3f, 0.7f, 0.2f});
    // No frame has run since the cup came out, so this tap belongs to the same haste as the first
    // and is ignored. Half a second later the same tap moves the cup.
    tap(elsewhere);
    EXPECT_EQ(placement.candidate->uv, stands);
    run(0.5);
    tap(elsewhere);
    EXPECT_NE(placement.candidate->uv, stands) << "now the player has seen it";
}

TEST_F(ArrangedRoom, SetsAToyDownAtRest) {
    run(0.5);
    PlayToy& globe = *gameplay->world->find<PlayToy>("snow_globe");
    // Sets the globe going before it is taken up. It may go on while it is in the hand, but
    // cancelling has to bring it to rest.
    globe.tap({});
    gameplay->things->begin_item_placement("snow_globe");
    run(0.2);
    EXPECT_TRUE(globe.active());
    gameplay->placement->cancel();
    EXPECT_FALSE(globe.active());
}

TEST_F(ArrangedRoom, KeepsAThingInThePictureOfATurnedPhone) {
    gameplay->world->find<DisplayContext>("DisplayContext")->phone = true;
    tree->resize({844, 390}, {844, 390});
    run(1.0);
    // Taken up on the lying screen of 844 by 390 and still in the hand when the phone is turned
    // upright. The picture is then much narrower, and the thing must not be left outside it.
    gameplay->placement->begin("spinning_top");
    tree->resize({390, 844}, {390, 844});
    run(1.0);
    const Vec3 held = gameplay->placement->held()->pose().origin;
    EXPECT_TRUE(gameplay->inspection->rig().camera->in_view(held));
}

TEST_F(ArrangedRoom, GivesTheViewBackThatAThingHasDrawnToIt) {
    run(1.0);
    CameraRig& rig = gameplay->inspection->rig();
    const Vec2 before = rig.room_angles;
    // The view turns at once, without a frame in between. After cancel() it stays for at least
    // half a second and is back within two.
    gameplay->things->begin_item_placement("poster_frame_01_3");
    EXPECT_GT(distance(rig.room_angles, before), 0.2f);
    gameplay->placement->cancel();
    run(0.5);
    EXPECT_GT(distance(rig.room_angles, before), 0.2f) << "first the player sees it there";
    run(1.5);
    EXPECT_LT(distance(rig.room_angles, before), 0.01f);

    gameplay->edit_mode->begin();
    gameplay->placement->begin("poster_frame_01_3");
    // While the room is being arranged the view may stay with the thing. Here it is the end of the
    // mode, not a cancel, that sends it back.
    EXPECT_GT(distance(rig.room_angles, before), 0.2f);
    gameplay->edit_mode->end();
    run(2.0);
    EXPECT_LT(distance(rig.room_angles, before), 0.01f) << "once the room is arranged";

    gameplay->things->begin_item_placement("poster_frame_01_3");
    run(0.1);
    // A move by the player's own hand takes the place of the way back: after cancelling the view
    // stays where the player has turned it, even after two seconds.
    rig.pan_screen({30.0f, 0.0f});
    const Vec2 own = rig.room_angles;
    gameplay->placement->cancel();
    run(2.0);
    EXPECT_LT(distance(rig.room_angles, own), 0.01f) << "the player looks there";

    rig.room_angles = before;
    // Here the close look comes first and the placement starts from it. The view to return to is
    // the one from before both, so it is set by hand and checked only after return_to_room().
    gameplay->inspection->activate("poster_frame_01_3");
    run(0.5);
    gameplay->placement->begin("poster_frame_01_3");
    EXPECT_GT(distance(rig.room_angles, before), 0.2f);
    gameplay->placement->cancel();
    run(0.5);
    gameplay->inspection->return_to_room();
    EXPECT_LT(distance(rig.room_angles, before), 0.01f) << "also after a close look";
}

TEST_F(ArrangedRoom, HangsTheNewShelfWhereTheOldOneHungWithAllThatStandsOnIt) {
    run(0.5);
    const auto at = [this](const char* id) {
        return gameplay->placement->thing(id)->node->global_position();
    };
    // The books are measured from the shelf and not from the room, since the shelf is about to
    // move and they have to go with it.
    const Vec3 before = at("wall_shelf_01"), books = at("shelf_books_01") - before;
    Json profile = gameplay->session->snapshot();
    // Replaces the whole list of places with a single entry under another id. On opening, its
    // place has to pass to "wall_shelf_01" and the entry itself has to vanish from the layout.
    profile.edit("layout").set(
        "items",
        Json::object({{"wall_shelf_pothos_01", Json::object({{"surface_id", "wall_right"},
                                                             {"uv", Json::array({-0.2f, 0.1f})},
                                                             {"turns", 0}})}}));
    ASSERT_TRUE(gameplay->session->commit_snapshot(profile));
    open_again();
    run(0.5);
    EXPECT_GT(distance(at("wall_shelf_01"), before), 0.2f);
    EXPECT_LT(distance(at("shelf_books_01") - at("wall_shelf_01"), books), 0.05f);
    EXPECT_FALSE(gameplay->session->view("layout")["items"].contains("wall_shelf_pothos_01"));
}

TEST_F(ArrangedRoom, OffersAWallThingWhereItHung) {
    run(1.0);
    for (const std::string id : {"tear_calendar_01", "sconce_left"}) {
        // Copies the position out of the map before the thing is stored, for afterwards there is
        // nothing left to measure.
        const Vec3 before = stands().at(id).at;
        ASSERT_TRUE(gameplay->things->store_item(id).ok) << id;
        gameplay->things->begin_item_placement(id);
        ASSERT_TRUE(gameplay->placement->candidate) << id;
        EXPECT_LT(distance(gameplay->placement->candidate->transform->origin, before), 0.4f) << id;
        gameplay->placement->cancel();
        run(0.1);
    }
}

TEST_F(ArrangedRoom, OffersWhatIsNewAPlaceThatTheSeatCanSee) {
    know_player();
    run(1.0);
    Json wallet = gameplay->session->section("wallet");
    // Enough to pay for the four things; a purchase that is refused would end the test before a
    // place is offered.
    wallet.set("peanuts", 1000);
    gameplay->session->commit_sections({{"wallet", wallet}});
    for (const char* id : {"cuckoo_clock_01", "kite_01", "hook_rail_01", "yarn_basket_01"}) {
        ASSERT_TRUE(gameplay->shop->purchase(id).ok) << id;
        gameplay->things->begin_item_placement(id);
        const auto& offered = gameplay->placement->candidate;
        ASSERT_TRUE(offered) << id;
        // Asks whether the camera could show the middle of the thing from the seat, and not
        // whether it does so at this moment. The check stands before confirm(), while there is
        // still a candidate.
        EXPECT_TRUE(gameplay->inspection->rig().can_show(offered->occupied.center())) << id;
        EXPECT_TRUE(gameplay->placement->confirm());
        run(2.0);
    }
}

TEST_F(ArrangedRoom, TurnsOnWhileAThingWaitsAtTheEdge) {
    know_player();
    run(1.0);
    gameplay->things->begin_item_placement("lamp");
    ASSERT_TRUE(gameplay->placement->active);
    run(0.5);
    CameraRig& rig = gameplay->inspection->rig();
    // Starts from a view straight ahead, so that the angle reached later comes from this drag
    // alone.
    rig.room_angles = {};
    touch({450, 1100}, true);
    InputEvent way;
    way.kind = InputEvent::Kind::drag;
    way.position = {890, 1100};
    tree->dispatch(way);
    // No further event is sent during this second. The finger merely rests near the edge, and the
    // view has to go on turning by itself.
    run(1.0);
    EXPECT_GT(rig.room_angles.x, 0.3f);
    touch(way.position, false);
    const float there = rig.room_angles.x;
    run(1.0);
    // Once the finger is lifted the view may stand still or swing back, but not turn further.
    EXPECT_LE(rig.room_angles.x, there);
}

namespace {
// A room under the rules of the shop, so these tests fill the wallet and buy before they place.
// The room itself is the tests' measure of a good offer: air around a thing, a free tea tray, open
// ways for the crow.
class NewRoom : public testing::Test, protected PlayedRoom {
protected:
    NewRoom() : PlayedRoom({.switches = {"--economy"}, .tool_run = true}) {}

    // Between what is in the hand and its nearest neighbour, metres.
    [[nodiscard]] float air_around(const std::string& id) const {
        const PlacementEvaluation& there = *gameplay->placement->candidate;
        // The furniture that carries the thing touches it by nature. If it were counted, the
        // result would be 0 for whatever stands on something.
        const SpaceNode* below =
            gameplay->placement->surface(there.surface_id)->furniture_owner.get();
        const Box own = there.occupied;
        // Also the upper limit: with no neighbour nearer than a metre the answer is 1.
        float least = 1.0f;
        for (const auto& other : gameplay->placement->things()) {
            if (other.id == id || !other.node->visible_in_tree() || other.node.get() == below)
                continue;
            const Box box = PlacementJudge::occupied(other);
            // For each axis the free space between the two boxes, or 0 where they overlap. If one
            // ends at x 0.5 and the other begins at 0.8, the gap in x is 0.3. A gap in y means
            // that one lies wholly above the other, and such a pair is not counted as neighbours.
            const Vec3 gap = max(max(box.min - own.max, own.min - box.max), Vec3{});
            if (gap.y == 0.0f)
                least = std::min(least, gap.length());
        }
        return least;
    }
};
}  // namespace

TEST_F(NewRoom, KeepsTheTeaTrayFreeForThePot) {
    know_player();
    Json wallet = gameplay->session->section("wallet");
    wallet.set("peanuts", 10'000);
    gameplay->session->commit_sections({{"wallet", wallet}});
    const Vec3 tray = gameplay->world->find<SpaceNode>("tea_tray_01")->global_position();
    const auto surface_for = [&](const std::string& id) {
        // Turns the view to the tray before each offer, so that the tray is in sight and would be
        // the tempting place. The run after confirm() lets the view settle before the next thing.
        gameplay->inspection->rig().look_at_room_point(tray);
        run(1.0);
        gameplay->things->begin_item_placement(id);
        const std::string surface = gameplay->placement->candidate->surface_id;
        EXPECT_TRUE(gameplay->placement->confirm()) << id;
        run(2.0);
        return surface;
    };
    // The order of the conditions matters, as the purchase is part of them: the pot is ruled out
    // by its id before it could be bought here. Things that the shop refuses to sell are skipped.
    for (const CatalogItem& item : gameplay->shop->catalog)
        if (item.kind == CatalogItem::Kind::PLAIN && item.id != "teapot_01" &&
            gameplay->shop->purchase(item.id).ok) {
            EXPECT_NE(surface_for(item.id), "tea_tray_top") << item.id;
        }
    // The pot comes last, when the other things already stand in the room, and has to find the
    // tray still free.
    ASSERT_TRUE(gameplay->shop->purchase("teapot_01").ok);
    EXPECT_EQ(surface_for("teapot_01"), "tea_tray_top");
}

// The room was composed with it before the record player, where the crow listens.
TEST_F(NewRoom, OffersTheBeanbagAPlaceThatClosesNoWayOfTheCrows) {
    know_player();
    run(1.0);
    Json wallet = gameplay->session->section("wallet");
    wallet.set("peanuts", 1000);
    gameplay->session->commit_sections({{"wallet", wallet}});
    auto ways = crow_ways(*gameplay);
    // Ways that were closed before the beanbag came are not its fault and are dropped.
    std::erase_if(ways, [](const auto& way) { return !way.open(); });
    // Makes sure that the way to the music is among those left, for otherwise the loop at the end
    // could pass without looking at it.
    ASSERT_TRUE(std::ranges::count(ways, "relax.music", &PlacementMap::Way::to));
    ASSERT_TRUE(gameplay->shop->purchase("set_beanbag").ok);
    gameplay->things->begin_item_placement("set_beanbag");
    ASSERT_TRUE(gameplay->placement->confirm());
    run(1.0);
    // Asks the same ways once more, now with the beanbag in its place.
    for (const auto& way : ways)
        EXPECT_TRUE(way.open()) << way.to;
}

TEST_F(NewRoom, OffersAPictureAWallThatAnUprightPhoneShows) {
    // Set before the first second is run, so that the offer is made for the view of a phone.
    gameplay->world->find<DisplayContext>("DisplayContext")->phone = true;
    know_player();
    run(1.0);
    Json wallet = gameplay->session->section("wallet");
    wallet.set("peanuts", 1000);
    gameplay->session->commit_sections({{"wallet", wallet}});
    ASSERT_TRUE(gameplay->shop->purchase("set_poster_1").ok);
    gameplay->things->begin_item_placement("set_poster_1");
    const auto& offered = gameplay->placement->candidate;
    ASSERT_TRUE(offered);
    EXPECT_TRUE(gameplay->inspection->rig().can_show(offered->occupied.center()));
}

TEST_F(NewRoom, HasAPlaceForWhateverIsSold) {
    ShopService& shop = *gameplay->shop;
    Json profile = gameplay->session->snapshot();
    profile.edit("wallet").set("peanuts", 10'000);
    ASSERT_TRUE(gameplay->session->commit_snapshot(profile));
    int placed = 0;
    for (const CatalogItem& item : shop.catalog) {
        const bool set = item.kind == CatalogItem::Kind::ROOM;
        // Only plain things and sets for the room are placed here, and only those on sale.
        if (!item.available || !(set || item.kind == CatalogItem::Kind::PLAIN))
            continue;
        SCOPED_TRACE(item.id);
        ASSERT_TRUE(shop.purchase(item.id).ok);
        // A set that can be moved is placed piece by piece. A fixed one, like a plain thing, goes
        // by its own id, and a fixed one is not confirmed below.
        for (const std::string& piece : set && !item.fixed ? item.pieces : std::vector{item.id}) {
            gameplay->things->begin_item_placement(piece);
            run(0.02);
            const auto* thing = gameplay->placement->thing(piece);
            // The count goes up only for a piece that passes the conditions before it, so the
            // first four such pieces need more than 2 centimetres of air. Later ones still have to
            // find a valid place, but may stand closer.
            if (!item.fixed && thing && !thing->stood &&
                ++placed < 5) {  // later there is less of it
                EXPECT_GT(air_around(piece), 0.02f) << piece;
            }
            EXPECT_TRUE(item.fixed || gameplay->placement->confirm()) << piece;
            // The long wait is kept for the early pieces, whose air is measured; after them the
            // loop goes on without delay.
            run(placed < 5 ? 2.0 : 0.0);  // the player looks ahead again
        }
        EXPECT_TRUE(shop.displayed(item.id));
    }
}
