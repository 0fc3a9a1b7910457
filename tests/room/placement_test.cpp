/*
 * Exercises the rules and the hand movements of placement in a small room built in code, so that
 * the expected numbers follow from box sizes and two plain surfaces. A question goes to evaluate,
 * which answers with a reason and a pose; a move goes through begin, a candidate and confirm,
 * which has the host save the layout in the game session. Screen tests project a point of the room
 * through the inspection camera and hand the pixels back as a finger. The last test needs no room
 * and checks footprint geometry on bare boxes.
 */
#include "room/placement.h"

#include <gtest/gtest.h>

#include "core/game_session.h"
#include "platform/device/clock.h"
#include "platform/space/mesh_shapes.h"
#include "platform/tree/scene_tree.h"
#include "room/camera_rig.h"
#include "room/held_thing.h"
#include "room/inspection.h"
#include "room/placement_neighbours.h"
#include "room/room_solids.h"
#include "support/test_disk.h"

namespace {

using Reason = PlacementEvaluation::Reason;

// Saves when it may, and remembers what it was told.
class Host final : public Node, public PlacementHost {
public:
    bool shows_item(const std::string&) const override { return false; }
    // The id is noted even when saving is refused. With saves off the session is not called at
    // all, so its layout stays as it was and the caller sees a failed commit.
    bool commit_placement(const std::string& id, Json layout) override {
        last = id;
        return saves && session->commit_sections({{"layout", layout}});
    }
    void tell(std::string_view text) override { told = text; }

    // Borrowed: the world node owns the session, and Room fills this in before the first frame.
    GameSession* session = nullptr;
    bool saves = true;
    std::string last, told;
};

// A crow steered by hand: it is wherever step_aside last put it, and asleep alone decides whether
// it keeps its place.
class Crow final : public Node, public CrowAround {
public:
    void step_aside(Vec3 point) override { at = point; }
    bool in_room() const override { return true; }
    bool keeps_its_place() const override { return asleep; }
    bool on_its_way() const override { return false; }
    Vec3 place() const override { return at; }
    Vec3 destination() const override { return at; }
    Box body_at(Vec3 point) const override {
        // The body stands on the point: its corner lies 0.08 back, half the width of 0.16, and it
        // rises 0.26 from there.
        return Box::at(point - Vec3{0.08f, 0, 0.08f}, {0.16f, 0.26f, 0.16f});
    }
    bool may_stand(Vec3) const override { return true; }
    bool may_hop_to(Vec3) const override { return true; }

    // On the table top, at the very spot where the crow test sets down its cube.
    Vec3 at{-0.6f, 0.7f, 0.0f};
    bool asleep = false;
};

// A table of 2 by 1 metres, 0.7 m above the ground, with a wall behind it.
struct Room {
    explicit Room(TestDisk& disk) {
        // Set before any node exists, so that time moves by the steps of frame() and not by how
        // fast the test runs.
        Clock::start({.by_frames = true});
        tree.resize({1600, 1000}, {1600, 1000});
        world = &tree.root().make<SpaceNode>("Room");
        auto opened = std::make_unique<GameSession>();
        // Rooms on the same disk open the same profile, which is how a second Room finds the
        // layout that an earlier one saved.
        opened->initialize("profile.json", "", {}, {}, Files(disk));
        opened->set_name("GameSession");
        session = &world->add(std::move(opened));
        world->add(std::make_unique<CameraRig>());
        inspection = &world->add(std::make_unique<Inspection>());
        placement = &world->add(std::make_unique<Placement>());
        // Drops the surfaces that placement may already hold, so that a finger can meet just the
        // ones a test adds.
        placement->surfaces.clear();
        // The origin is the middle of the surface: an extent of 2 by 1 lets u run from -1 to 1 and
        // v from -0.5 to 0.5.
        placement->add_surface({.surface_id = "table", .origin = {0, 0.7f, 0}, .extent = {2, 1}});
        placement->add_surface({.surface_id = "wall",
                                .surface_kind = "wall",
                                .origin = {0, 1.5f, -0.6f},
                                .axis_v = UP,
                                .extent = {2, 1}});
        host = &world->make<Node>("Gameplay").make<Host>("RoomThings");
        host->session = session;
        frame(3);
    }
    // Clock and tree advance by the same sixtieth of a second, so a node that reads the clock
    // agrees with the step it is given.
    void frame(int count = 1) {
        for (int i = 0; i < count; ++i) {
            Clock::advance(1.0 / 60);
            tree.frame(1.0 / 60);
        }
    }
    // A block that stands on its origin.
    SpaceNode& add(const std::string& id, Vec3 size, const PlacementRule& rule = {},
                   Vec3 at = {0, -5, 0}) {
        auto& node = world->make<SpaceNode>(id);
        // Unless a test says otherwise, the block waits five metres down, clear of table and wall,
        // until it is put somewhere.
        node.set_position(at);
        auto& mesh = node.make<SpaceNode>("Model").make<MeshNode>("Block");
        mesh.set_mesh(make_box(size));
        mesh.set_position({0, size.y / 2, 0});
        InspectionTarget target;
        // Id, node name and path are one string, so place_of and the shelf's anchor find the node
        // by the id that placement knows.
        target.target_id = target.node_path = id;
        target.placement_rule = std::make_shared<PlacementRule>(rule);
        target.bounds_center = {0, size.y / 2, 0};
        target.bounds_size = size;
        inspection->register_target(std::move(target));
        return node;
    }
    PlacementEvaluation ask(std::string_view id, std::string_view surface, Vec2 uv) {
        return placement->evaluate({.id = id, .surface_id = surface, .uv = uv});
    }
    // Sets a thing down without taking it up first, so begin and confirm play no part. A refused
    // place fails the test with its code, but the assertion leaves just this helper: the test
    // itself goes on.
    void put(const std::string& id, std::string_view surface, Vec2 uv) {
        const PlacementEvaluation there = ask(id, surface, uv);
        ASSERT_TRUE(there.valid()) << id << ": " << PlacementEvaluation::code_of(there.reason);
        placement->apply_placement(id, there);
    }
    // The player takes a thing and drops it there.
    bool move(const std::string& id, std::string_view surface, Vec2 uv) {
        // The place is judged after begin, with the thing already in hand, as it would be in play.
        // The result is that of confirm, so it is false when the host does not save.
        placement->begin(id);
        placement->set_candidate(ask(id, surface, uv));
        return placement->confirm();
    }
    // A shelf whose top carries things, and takes them along.
    void add_shelf() {
        // The shelf must be registered and standing before its top is added, because the surface
        // refers to the shelf's node and thing() looks the shelf up by id.
        add("shelf", {0.5f, 0.2f, 0.3f});
        put("shelf", "table", {-0.6f, 0});
        PlacementSurface top;
        top.surface_id = "shelf_top";
        top.surface_kind = "shelf";
        top.anchor_path = "shelf";
        // Measured from the shelf and not from the room: 0.2 is the shelf's height. With the shelf
        // at x -0.6, a thing at u 0.1 on its top stands at -0.5 in the room.
        top.origin = {0, 0.2f, 0};
        top.extent = {0.5f, 0.3f};
        top.on_furniture = true;
        top.furniture_owner = world->find<SpaceNode>("shelf");
        placement->add_surface(std::move(top));
        placement->thing("shelf")->carries_along = true;
    }
    // Pixels in the 1600 by 1000 window where a point of the room appears, to be used as a
    // finger's position.
    Vec2 seen(Vec3 place) const { return inspection->rig().camera->project(place); }
    // Reads the session's layout, so it shows what was committed, not where the nodes stand now.
    const Json& saved(const char* id) const { return session->view("layout")["items"][id]; }
    Vec3 place_of(const char* id) const { return world->find<SpaceNode>(id)->global_position(); }

    // Owns the nodes that the pointers below refer to, so those pointers are good for as long as
    // the Room lives.
    SceneTree tree;
    SpaceNode* world = nullptr;
    GameSession* session = nullptr;
    Inspection* inspection = nullptr;
    Placement* placement = nullptr;
    Host* host = nullptr;
};

constexpr Vec3 CUBE{0.2f, 0.2f, 0.2f};

}  // namespace

TEST(Placement, SaysWhatMayStandWhereAndWhyNot) {
    TestDisk disk;
    Room room(disk);
    room.add("cube", CUBE);
    room.add("tall", {0.2f, 2.1f, 0.2f});
    room.add("picture", {0.3f, 0.3f, 0.02f}, {.allowed_surface_kinds = {"wall"}});
    room.add("neighbour", CUBE);
    room.put("neighbour", "table", {0.5f, 0});
    room.add("tin", CUBE);
    room.put("tin", "table", {0.5f, 0.35f});
    room.add("clock", {0.2f, 0.8f, 0.2f}, {.allowed_surface_kinds = {"wall"}});
    room.put("clock", "wall", {-0.6f, -0.08f});
    // As wide and deep as the cube but twice as high. On the table its top is near 1.1 and the
    // cube's near 0.9, so height alone makes one fit below the clock and the other not.
    room.add("vase", {0.2f, 0.4f, 0.2f});

    // Pairs of rows close in on a limit from both sides. At 0.949 the cube reaches to 1.049, which
    // is 0.049 of its 0.2 over the end and just under a quarter; at 0.951 it is 0.051 and just
    // over. The wall is stricter: the picture at 0.84 ends at 0.99, still on the wall, and is
    // refused all the same.
    const struct {
        const char* what;
        const char *id, *surface;
        Vec2 uv;
        Reason reason;
    } cases[]{
        {"free", "cube", "table", {0, 0}, Reason::READY},
        {"no such surface", "cube", "ceiling", {0, 0}, Reason::NO_SURFACE},
        {"no such thing", "ball", "table", {0, 0}, Reason::NO_SURFACE},
        {"of another kind", "cube", "wall", {0, 0}, Reason::CANNOT_ATTACH},
        {"a quarter reaches over", "cube", "table", {0.949f, 0}, Reason::READY},
        {"more than a quarter", "cube", "table", {0.951f, 0}, Reason::EDGE},
        {"too tall", "tall", "table", {0, 0}, Reason::SHELF_HEIGHT},
        {"side by side", "cube", "table", {0.3f, 0}, Reason::READY},
        {"a little into each other", "cube", "table", {0.334f, 0}, Reason::READY},
        {"too deep", "cube", "table", {0.336f, 0}, Reason::TOO_CLOSE},
        {"beside the tin", "cube", "table", {0.299f, 0.35f}, Reason::READY},
        {"touching the tin", "cube", "table", {0.31f, 0.35f}, Reason::KEEP_PLANTER_TIN},
        {"under a clock's weights", "cube", "table", {-0.6f, 0.33f}, Reason::READY},
        {"a little into its weights", "vase", "table", {-0.6f, 0.33f}, Reason::TOO_CLOSE},
        {"on the wall", "picture", "wall", {0.8f, 0}, Reason::READY},
        {"too near the wall's end", "picture", "wall", {0.84f, 0}, Reason::EDGE},
    };
    // The neighbour begins at 0.4. A cube at 0.334 ends at 0.434 and may overlap by 0.034, while
    // 0.336 makes it 0.036 and is too deep. The tin gets no such allowance: an overlap of 0.01 is
    // refused, with a reason of its own.
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        const PlacementEvaluation found = room.ask(c.id, c.surface, c.uv);
        // Compared as codes, so that a failure prints a word instead of a bare number.
        EXPECT_STREQ(PlacementEvaluation::code_of(found.reason),
                     PlacementEvaluation::code_of(c.reason));
    }
    EXPECT_EQ(room.ask("cube", "table", {0.45f, 0}).blocker_id, "neighbour");
    // Things rest 3 mm above the surface, hence 0.703 on a table at 0.7.
    EXPECT_NEAR(room.ask("cube", "table", {0, 0}).transform->origin.y, 0.703f, 0.0001f);
}

TEST(Placement, LongLeavesHangDownBesideTheTable) {
    TestDisk disk;
    Room room(disk);
    SpaceNode& plant = room.add("plant", {0.1f, 0.1f, 0.1f});
    auto& leaves = plant.find("Model")->make<MeshNode>("Leaves");
    leaves.set_mesh(make_box({0.1f, 0.3f, 0.05f}));
    leaves.set_position({0, -0.2f, 0.1f});
    // Enrolled again because the leaves were hung on after add() had registered the plant.
    room.placement->enroll("plant", plant, std::make_shared<PlacementRule>());
    // The leaves reach from 0.05 to 0.35 below the plant's foot, so in the middle of the table
    // they would go through its top.
    EXPECT_EQ(room.ask("plant", "table", {0, 0}).reason, Reason::CANNOT_ATTACH);
    // Here the plant stands at z 0.45, since v runs against z. Its leaves, 0.075 to 0.125 in front
    // of it, then begin at 0.525, past the edge at 0.5, and hang free.
    EXPECT_EQ(room.ask("plant", "table", {0, -0.45f}).reason, Reason::READY);
}

TEST(Placement, SleepingCrowsStayAndWakefulOnesStepAside) {
    TestDisk disk;
    Room room(disk);
    auto& crow = room.world->make<Crow>("CrowBehavior");
    room.add("cube", CUBE);
    crow.asleep = true;
    EXPECT_EQ(room.ask("cube", "table", {-0.6f, 0}).reason, Reason::CROW_RESTS);
    crow.asleep = false;
    ASSERT_TRUE(room.move("cube", "table", {-0.6f, 0}));
    // Half the cube and half the crow make 0.18, so a crow that has stepped aside is about that
    // far off; 0.17 leaves a centimetre of slack.
    EXPECT_GT(distance(crow.at.xz(), {-0.6f, 0}), 0.17f);
}

TEST(Placement, TurnsInStepsOfFifteenDegrees) {
    TestDisk disk;
    Room room(disk);
    room.add("cube", CUBE);
    Placement& placement = *room.placement;
    placement.begin("cube");
    placement.set_candidate(room.ask("cube", "table", {0, 0}));
    for (const auto& [twisted, angle] :
         {std::pair{7.0f, 0.0f}, {8.0f, 15.0f}, {22.0f, 15.0f}, {23.0f, 30.0f}}) {
        // The steps count from the angle at which the twist began: a thing that stands at 6
        // degrees goes to 21, not to 15.
        for (const float askew : {0.0f, 6.0f}) {
            placement.set_angle(askew);
            placement.begin_twist();
            // The twist comes in two parts because small movements have to add up before they are
            // rounded. For 8 degrees the parts are 3 and 5; each alone would round to nothing, but
            // together they pass 7.5 and give 15.
            placement.rotate_by(twisted - 5);
            placement.rotate_by(5);
            EXPECT_FLOAT_EQ(placement.angle(), askew + angle) << twisted;
        }
    }
    // Angles wrap at half a turn, so 190 becomes -170, and the candidate in hand has to follow.
    placement.set_angle(190);
    EXPECT_FLOAT_EQ(placement.angle(), -170);
    EXPECT_FLOAT_EQ(placement.candidate->yaw_offset_deg, -170);
}

TEST(Placement, MovesOnlyWhatIsSaved) {
    TestDisk disk;
    Room room(disk);
    room.add("cube", CUBE);
    room.put("cube", "table", {0, 0});
    room.host->saves = false;
    EXPECT_FALSE(room.move("cube", "table", {0.5f, 0}));
    // A failed save leaves the thing in hand with its candidate, which is why the second confirm
    // below works without a new one.
    EXPECT_TRUE(room.placement->active);
    EXPECT_EQ(room.placement->status_code, "save_failed");
    EXPECT_NEAR(room.place_of("cube").x, 0.0f, 0.001f);
    room.host->saves = true;
    EXPECT_TRUE(room.placement->confirm());
    EXPECT_NEAR(room.place_of("cube").x, 0.5f, 0.001f);
    EXPECT_TRUE(room.world->find("cube/Model")->visible());
}

TEST(Placement, TakesUpAFlatThingThoughAnotherStandsCloseBesideIt) {
    TestDisk disk;
    Room room(disk);
    room.add("saucer", {0.2f, 0.008f, 0.2f});
    room.put("saucer", "table", {0, 0});
    room.add("cube", CUBE);
    // The cube reaches back to 0.07 and so 0.03 into the saucer, whose edge is at 0.1. That is
    // within the overlap the rules allow, so the saucer's own place must still count as good when
    // it is taken up.
    room.put("cube", "table", {0.17f, 0});
    room.placement->begin("saucer");
    EXPECT_TRUE(room.placement->active) << room.host->told;
}

TEST(Placement, StaysUnderTheFingerThatTakesIt) {
    TestDisk disk;
    Room room(disk);
    room.add("cube", CUBE);
    room.put("cube", "table", {0.3f, 0});
    room.add("sconce", CUBE, {.allowed_surface_kinds = {"wall"}});
    room.put("sconce", "wall", {0.8f, 0});
    Placement& placement = *room.placement;
    for (const char* id : {"cube", "sconce"}) {
        placement.begin(id);
        const Vec2 finger = room.seen(room.place_of(id) + UP * 0.1f);
        // The finger touches the block 0.1 above its foot, and the surface seen behind that point
        // lies elsewhere. grasp notes the difference, so a finger that has not moved leaves the
        // thing where it stood.
        placement.grasp(finger);
        placement.move_screen(finger);
        ASSERT_TRUE(placement.candidate) << id;
        EXPECT_LT(distance(placement.candidate->transform->origin, room.place_of(id)), 0.02f) << id;
        placement.cancel();
    }
}

TEST(Placement, TakesAThingUpWithAllItsParts) {
    TestDisk disk;
    Room room(disk);
    // The water hangs beside Model and not below it, so a copy of Model alone would leave it
    // behind in the room.
    auto& water = room.add("dish", CUBE).make<MeshNode>("Water");
    water.set_mesh(make_box({0.1f, 0.01f, 0.1f}));
    room.placement->begin("dish");
    EXPECT_FALSE(water.visible());
    EXPECT_TRUE(room.placement->held()->find("Water"));
    room.placement->cancel();
    EXPECT_TRUE(water.visible());
}

TEST(Placement, ALampsLightHasNoBody) {
    TestDisk disk;
    Room room(disk);
    auto& lamp = room.add("lamp", CUBE);
    lamp.join_group(RoomSolids::GROUP);
    // The quad is three times as wide as the lamp. Were it counted as solid, the body would
    // measure 0.6 instead of 0.2.
    lamp.make<MeshNode>("Halo").set_mesh(
        make_quad({0.6f, 0.6f}, Material::plain(WHITE, {.blend = Blend::ADD})));
    Box body;
    for (const auto& solid : room.world->add(std::make_unique<RoomSolids>()).solids())
        body.add(solid.box);
    EXPECT_NEAR(body.size().x, CUBE.x, 0.01f);
    room.placement->begin("lamp");
    EXPECT_TRUE(room.placement->held()->find<MeshNode>("Model/Block"));
    EXPECT_FALSE(room.placement->held()->find<MeshNode>("Halo"));
}

TEST(Placement, WhatStandsTurnedHangsStraight) {
    TestDisk disk;
    Room room(disk);
    // Room gives the table no kind, and a surface without one counts as a desk; hence desk in this
    // rule.
    room.add("photo", {0.2f, 0.2f, 0.02f}, {.allowed_surface_kinds = {"desk", "wall"}});
    Placement& placement = *room.placement;
    placement.apply_placement(
        "photo",
        placement.evaluate({.id = "photo", .surface_id = "table", .yaw_offset_deg = 9.0f}));
    placement.begin("photo");
    placement.move_screen(room.seen({0.2f, 1.5f, -0.6f}));
    ASSERT_TRUE(placement.candidate && placement.candidate->hanging);
    // Hanging sets the angle aside without losing it: the 9 degrees, which are no step of fifteen,
    // come back unrounded on the table.
    EXPECT_EQ(placement.angle(), 0.0f);
    placement.move_screen(room.seen({0.2f, 0.7f, 0.0f}));
    EXPECT_EQ(placement.angle(), 9.0f) << "and stands again as it stood";
}

TEST(Placement, SlidesAlongTheEdgeThatAFingertipTouches) {
    TestDisk disk;
    Room room(disk);
    room.add("cube", CUBE);
    Placement& placement = *room.placement;
    placement.add_surface({.surface_id = "above_the_eyes",
                           .surface_kind = "shelf",
                           .origin = {0, 2.2f, -0.4f},
                           .extent = {1, 0.25f}});
    placement.begin("cube");
    // Each edge is the one that appears highest on the screen: the far edge for a table seen from
    // above, the near edge for a shelf seen from below. Going up the screen from there leaves the
    // surface, 12 pixels being near enough to hold on and 90 too far.
    for (const auto& [surface, edge] :
         {std::pair{"table", Vec3{0.3f, 0.7f, -0.5f}}, {"above_the_eyes", {0.3f, 2.2f, -0.275f}}}) {
        SCOPED_TRACE(surface);
        placement.move_screen(room.seen(edge) - Vec2{0, 12});
        ASSERT_TRUE(placement.candidate);
        EXPECT_EQ(placement.candidate->surface_id, surface);
        EXPECT_TRUE(placement.candidate->valid());
        EXPECT_NEAR(placement.candidate->uv.x, 0.3f, 0.03f);
        placement.move_screen(room.seen(edge) - Vec2{0, 90});
        EXPECT_FALSE(placement.candidate);
    }
}

TEST(Placement, SlidesRoundItsNeighboursAndBackToItsPlace) {
    TestDisk disk;
    Room room(disk);
    room.add("neighbour", CUBE);
    room.put("neighbour", "table", {0.5f, 0});
    room.add("cube", CUBE);
    room.put("cube", "table", {0.33f, 0});  // a little into it, as the rules allow
    Placement& placement = *room.placement;
    placement.begin("cube");
    const auto at = [&](Vec3 finger) {
        placement.move_screen(room.seen(finger));
        EXPECT_TRUE(placement.candidate && placement.candidate->valid());
        return placement.candidate->transform->origin;
    };
    EXPECT_NEAR(at({0.42f, 0.7f, 0.3f}).z, 0.3f, 0.02f) << "beside it there is room";
    // The finger is 0.06 to the side of the neighbour's middle and 0.1 in front of it. Getting
    // clear takes 0.14 sideways but 0.1 forwards, so the cube goes to z 0.2.
    EXPECT_NEAR(at({0.56f, 0.7f, 0.1f}).z, 0.2f, 0.02f) << "out by the shortest way";
    // Its old place overlaps the neighbour by 0.03, and the cube must return there exactly instead
    // of being pushed out to 0.3.
    EXPECT_NEAR(at({0.33f, 0.7f, 0.0f}).x, 0.33f, 0.001f) << "as it stood";
}

TEST(Placement, FloatsUnderTheFingerWhereNothingCanStand) {
    TestDisk disk;
    Room room(disk);
    room.add("cube", CUBE);
    room.put("cube", "table", {0, 0});
    room.placement->begin("cube");
    // Gives the cube a candidate on the table first, so that the next movement has one to take
    // away.
    room.placement->move_screen(room.seen({0, 0.7f, 0}));
    const Vec2 nowhere = room.seen({0.3f, 1.8f, 0});
    room.placement->move_screen(nowhere);
    EXPECT_FALSE(room.placement->candidate);
    EXPECT_LT(distance(room.seen(room.placement->held()->pose().origin), nowhere), 3.0f);
}

TEST(Placement, ShelvesTakeAlongWhatStandsOnThem) {
    TestDisk disk;
    Room room(disk);
    room.add_shelf();
    room.add("cube", {0.1f, 0.1f, 0.1f});
    room.put("cube", "shelf_top", {0.1f, 0});
    Placement& placement = *room.placement;
    placement.begin("shelf");
    // The passenger follows the candidate already, before anything is confirmed, and cancel has to
    // bring it back as well.
    placement.set_candidate(room.ask("shelf", "table", {0.5f, 0.2f}));
    EXPECT_NEAR(room.place_of("cube").x, 0.6f, 0.001f);
    placement.cancel();
    EXPECT_NEAR(room.place_of("cube").x, -0.5f, 0.001f);
    ASSERT_TRUE(room.move("shelf", "table", {0.5f, 0.2f}));
    EXPECT_NEAR(room.place_of("cube").x, 0.6f, 0.001f);
    // The saved place is relative to the shelf's top, so it stays 0.1 although the cube has
    // travelled 1.1 through the room.
    EXPECT_NEAR(room.saved("cube")["uv"][0].to_float(), 0.1f, 0.001f);

    // Without this the shelf cannot be taken up while something stands on it, and the player is
    // told.
    placement.thing("shelf")->carries_along = false;
    placement.begin("shelf");
    EXPECT_FALSE(placement.active);
    EXPECT_FALSE(room.host->told.empty());
}

// One thing that fits nowhere any more costs nothing but its own place today.
TEST(Placement, BringsBackWhatItCanAndForgetsNothing) {
    TestDisk disk;
    {
        Room room(disk);
        room.add("cube", {0.1f, 0.1f, 0.1f});  // before the shelf on which it will stand
        room.add_shelf();
        room.add("ball", CUBE);
        room.add("lamp", CUBE);
        ASSERT_TRUE(room.move("cube", "shelf_top", {0.1f, 0}));
        ASSERT_TRUE(room.move("ball", "table", {0.2f, 0}));
        ASSERT_TRUE(room.move("lamp", "table", {0.6f, 0.2f}));
        // Moved last, so the saved cube depends on the saved shelf: -0.2 for the shelf and 0.1 on
        // its top make -0.1 in the room.
        ASSERT_TRUE(room.move("shelf", "table", {-0.2f, 0.1f}));
    }
    Room room(disk);
    room.add("cube", {0.1f, 0.1f, 0.1f});
    room.add_shelf();
    room.add("ball", CUBE, {.allowed_surface_kinds = {"wall"}});  // its rule has changed
    room.placement->load_layout();
    EXPECT_NEAR(room.place_of("shelf").x, -0.2f, 0.001f);
    EXPECT_NEAR(room.place_of("cube").x, -0.1f, 0.001f);
    // Saves the layout once more. The entries of the ball, which no longer fits, and of the lamp,
    // which was not added, must outlast this.
    ASSERT_TRUE(room.move("cube", "table", {0.5f, 0}));
    EXPECT_EQ(room.saved("ball")["surface_id"], "table");
    EXPECT_EQ(room.saved("lamp")["surface_id"], "table") << "a thing that is not in this room";
}

TEST(Footprints, AreCutNearTheGroundAndCompared) {
    SceneTree tree;
    auto& table = tree.root().make<SpaceNode>("Table");
    auto& model = table.make<SpaceNode>("Model");
    model.make<MeshNode>("Top").set_mesh(make_box({1, 0.02f, 1}));
    model.find<SpaceNode>("Top")->set_position({0, 0.5f, 0});
    model.make<MeshNode>("Leg").set_mesh(make_box({0.1f, 1, 0.1f}));
    // The leg is centred on the origin and crosses the ground at 0, while the top begins at 0.49.
    // The cut therefore holds one part, 0.1 wide and not 1.
    const Footprint feet = footprints::cut({}, model, {.bottom = 0, .height = 0.5f});
    ASSERT_EQ(feet.size(), 1u) << "the top does not touch the ground";
    EXPECT_NEAR(footprints::bounds(feet).size.x, 0.1f, 1e-5f);

    const auto square = [](float x) { return footprints::of_box(Box::at({x, 0, 0}, {1, 1, 1})); };
    EXPECT_FLOAT_EQ(footprints::min_gap(square(0), square(1)), 0.0f);
    EXPECT_NEAR(footprints::min_gap(square(0), square(1.2f)), 0.2f, 1e-5f);
    EXPECT_NEAR(footprints::penetration(square(0), square(0.9f)), 0.1f, 1e-5f);
    // Squares that stand apart have a penetration of zero, not a negative one.
    EXPECT_FLOAT_EQ(footprints::penetration(square(0), square(1.2f)), 0.0f);
    // With nothing to compare, the gap is infinite, so an empty footprint is never too close.
    EXPECT_TRUE(std::isinf(footprints::min_gap(square(0), {})));
}
