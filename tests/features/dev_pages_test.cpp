/*
 * Runs the developer pages inside a played room and checks that they act on its real crow, toys,
 * furniture and curtain, and that the room can be had back afterwards. page() fetches a page from
 * below the gameplay node; a test then calls it directly, or opens a panel and emits the signals
 * of the buttons in it, which can be found only once the panel is built. The flicker test at the
 * end needs no room and works on plain lists of positions.
 */
#include <gtest/gtest.h>

#include "features/crow/crow_behavior.h"
#include "features/crow_anim/crow_animator.h"
#include "features/crow_wear/crow_wardrobe.h"
#include "features/garden/peanut_planter.h"
#include "features/play/play_toys.h"
#include "features/window/curtain_styles.h"
#include "features/window/curtain_wind.h"
#include "lookdev/crow_flicker_probe.h"
#include "lookdev/crow_move_panel.h"
#include "lookdev/layout_preview_dev.h"
#include "lookdev/model_panel.h"
#include "lookdev/model_styles.h"
#include "lookdev/room_showcase.h"
#include "lookdev/shoot_dev.h"
#include "platform/space/model_node.h"
#include "platform/space/visual.h"
#include "room/inspection.h"
#include "room/placement.h"
#include "support/played_room.h"
#include "ui/dev_tools.h"

namespace {

struct DevPages : testing::Test, protected PlayedRoom {
    template <typename T>
    T& page() {
        // T has to be in the tree below gameplay, as the result of the search is dereferenced at
        // once.
        return *gameplay->first_below<T>();
    }
};

TEST_F(DevPages, FilmTheCrowAtTheWindowUntilItIsTapped) {
    auto& shoot = page<ShootDev>();
    ASSERT_TRUE(shoot.start_shooting());
    ASSERT_TRUE(until([&] { return shoot.holding(); }, 40));
    EXPECT_GT(distance(gameplay->behavior->position(), Vec3{0, 0.7f, 0.27f}), 0.5f);
    // Twenty more seconds show that the hold does not run out by itself. The tap ends it and must
    // also release the behavior, or the crow would stay taken.
    run(20);
    EXPECT_TRUE(shoot.holding());
    tap("crow");
    EXPECT_EQ(shoot.phase(), ShootDev::Phase::OFF);
    EXPECT_FALSE(gameplay->behavior->holds(ShootDev::OWNER));
}

TEST_F(DevPages, PlayAnyClip) {
    auto& panel = page<CrowMovePanel>();
    EXPECT_EQ(CrowMovePanel::group_of("tea_sip_in"), "花花茶");
    // A clip name that fits no group falls into this one, so no clip is missing from the panel.
    EXPECT_EQ(CrowMovePanel::group_of("zzz"), "其他");
    // Lets the crow finish its way first, so that its walking does not compete with the clip asked
    // for.
    until([&] { return !gameplay->behavior->is_moving(); });
    EXPECT_TRUE(panel.play("preen"));
    EXPECT_EQ(gameplay->animator->current(), "preen");
    EXPECT_FALSE(panel.play("no_such_clip"));
    for (const char* title : {"动作", "乌鸦闪", "拍摄"})
        DevTools::open_panel(title);  // each can be built
    run(1);
    EXPECT_NE(page<LayoutPreviewDev>().camera_text().find("CAM pos"), std::string::npos);
}

TEST_F(DevPages, TakeAwayWhatTheCrowWearsButNotItsEyes) {
    gameplay->wardrobe->wear("wear_beanie");
    DevTools::open_panel("乌鸦闪");
    run(0.1);
    Toggle* freeze = nullptr;
    // The toggle is known by the start of its label; should several match, the last one visited is
    // taken.
    tree->root().visit([&](Node& node) {
        if (auto* toggle = as<Toggle>(&node); toggle && toggle->text().starts_with("冻结 d"))
            freeze = toggle;
    });
    ASSERT_TRUE(freeze);
    const Node& eye = *gameplay->animator->parent()->find_below("eye_black_L*");
    // On hides the beanie and off brings it back. The eye is checked both times, because it is a
    // node on the crow too and must not go along.
    for (const bool on : {true, false}) {
        freeze->toggled.emit(on);
        EXPECT_EQ(gameplay->wardrobe->node_of("wear_beanie")->visible_in_tree(), !on);
        EXPECT_TRUE(eye.visible_in_tree());
    }
}

TEST_F(DevPages, BuildThePlannedRoomOverTheOneThatStands) {
    auto& preview = page<LayoutPreviewDev>();
    const auto& lamp = *room->find<SpaceNode>("Lamp/Model");  // its halo is another matter
    preview.toggle_mock();
    const Node* planned = room->find("LayoutMock");
    ASSERT_TRUE(planned);
    EXPECT_TRUE(planned->find("low_shelf_01"));
    // The plan has a shelf of the same name, so the real one must be hidden or both would stand
    // there.
    EXPECT_FALSE(room->find<SpaceNode>("low_shelf_01")->visible());
    // The lamp is the room's own model, found before the switch, and has to measure 0.34 * 1.85 =
    // 0.629 m with the plan on, give or take a centimetre.
    EXPECT_NEAR(global_bounds_of(lamp).size().y, 0.34f * 1.85f, 0.01f);
    const std::size_t pieces = planned->children().size();
    preview.toggle_mock();
    preview.toggle_mock();
    EXPECT_EQ(planned->children().size(), pieces);  // it stays, and is built once
    EXPECT_NE(preview.camera_text().find("LAYOUT"), std::string::npos);
    preview.toggle_mock();  // the next start would find it on
}

TEST_F(DevPages, BringToysThatTheRoomDoesNotHave) {
    auto& panel = page<ModelPanel>();
    PlayToys& toys = page<PlayToys>();
    DevTools::open_panel(ModelPanel::TITLE);
    const auto press = [this](std::string_view text) {
        Button* found = nullptr;
        tree->root().visit([&](Node& node) {
            if (auto* button = as<Button>(&node); button && button->text() == text)
                found = button;
        });
        // Emitted after the walk is over, since a handler that adds or removes nodes would change
        // the tree under visit.
        if (found)
            found->pressed.emit();
        return found != nullptr;
    };
    for (const PlayToys::Spare& spare : PlayToys::spare()) {
        const std::string id(spare.id);
        ASSERT_FALSE(toys.toy(id));
        // The second round presses the same button for a toy that the first one put away, and it
        // must come back and work again.
        for (int time = 0; time < 2; ++time) {
            ASSERT_TRUE(press(spare.name)) << id;
            run(1);
            PlayToy* const toy = toys.toy(id);
            ASSERT_TRUE(toy && toy->visible_in_tree());
            gameplay->inspection->activate(id);
            run(1.5);
            tap(id.c_str());
            run(0.7);
            EXPECT_TRUE(toy->active()) << id;
            gameplay->inspection->return_to_room();
            run(1);
            ASSERT_TRUE(panel.toggle_toy(id));
            // Putting a toy away has to stop it as well as hide it. The node itself stays, and the
            // pointer is still used here.
            EXPECT_FALSE(toy->visible() || toy->active());
        }
    }
}

// Whatever was tried, the room as built comes back to the last surface.
TEST_F(DevPages, TryOnOtherModelsAndGiveTheRoomBack) {
    // Collects the addresses of the materials on the visible surfaces, in tree order. An equal
    // copy of a material counts as a change, so a reset has to give back the very same objects.
    const auto looks = [this] {
        std::vector<const void*> all;
        for (const char* thing : {"Lamp", "Desk", "plant", "shop_wall_clock_01", "PeanutPlanter"})
            room->find(thing)->find("Model")->visit([&](Node& part) {
                if (const auto* mesh = as<MeshNode>(&part); mesh && mesh->visible())
                    for (std::size_t i = 0; i < mesh->mesh()->surfaces.size(); ++i)
                        all.push_back(mesh->active_material(i).get());
            });
        return all;
    };
    auto& styles = page<ModelStyles>();
    run(0.1);
    const auto built = looks();
    for (const ModelStyles::Group& group : styles.groups()) {
        for (const ModelStyles::Row& row : group.rows) {
            EXPECT_TRUE(styles.present(row)) << row.id;
            // Option 0 is what the room starts with, so a row of three needs two steps, to 1 and
            // then to 2. Each row is left on its last option, which is what the summary below
            // reads.
            for (std::size_t i = 1; i < row.options.size(); ++i) {
                const auto before = looks();
                styles.cycle(row.id);
                EXPECT_EQ(styles.choice(row.id), row.options[i].id);
                if (row.id == "lamp_shape" || row.id == "desk_finish" || row.id == "plant_leaf") {
                    EXPECT_NE(looks(), before) << row.id << " " << row.options[i].id;
                }
            }
            run(0.05);
        }
    }
    EXPECT_NE(styles.summary().find("台灯·形状=摇臂台灯"), std::string::npos);
    // The planter's models have been swapped by now, and the stage it has grown to must still be
    // the one that shows.
    const auto* planter = as<PeanutPlanter>(room->find("PeanutPlanter"));
    EXPECT_TRUE(planter->stage_node(planter->growth_stage())->visible_in_tree());
    DevTools::open_panel(ModelPanel::TITLE);
    run(0.2);
    styles.reset_all();
    run(0.1);
    EXPECT_EQ(styles.summary(), "全部原款");
    EXPECT_EQ(looks(), built);
}

TEST_F(DevPages, ShowTheRoomWithEverythingInItsOwnPlace) {
    const auto& showcase = page<RoomShowcase>();
    // The plant is moved by the ordinary placement rules first, so that the showcase has something
    // to put elsewhere.
    const PlacementEvaluation put =
        gameplay->placement->evaluate({.id = "plant", .surface_id = "low_shelf_top"});
    gameplay->placement->apply_placement("plant", put);
    EXPECT_TRUE(showcase.out_of_place().empty());
    page<RoomShowcase>().apply();
    const Vec3 shown{-1, 0.897f, -0.73f};
    EXPECT_LT(distance(room->find<SpaceNode>("plant")->global_position(), shown), 0.001f);
    const std::vector<RulesDev::Moved> moved = showcase.out_of_place();
    const auto plant = std::ranges::find(moved, "plant", &RulesDev::Moved::id);
    ASSERT_NE(plant, moved.end());
    // Counted from where the plant stood before apply() to where it is shown, in rounded
    // centimetres: 0.426 m would be 43.
    EXPECT_EQ(plant->moved_cm,
              static_cast<int>(std::lround(distance(put.transform->origin, shown) * 100)));
}

TEST_F(DevPages, HangOneCurtainAfterTheOther) {
    const auto& wind = *gameplay->world->find<CurtainWind>("CurtainWind");
    const std::string own = wind.style().id;
    DevTools::open_panel(DevTools::QUICK);
    auto* next = gameplay->tree()->root().find_below<Button>("窗帘");
    ASSERT_TRUE(next);
    // The first press leaves the room's own curtain for the first style in the table. After the
    // last style one more press leads back to the own one, and the label loses its preview mark.
    for (const CurtainStyle& style : CURTAIN_STYLES) {
        next->pressed.emit();
        EXPECT_STREQ(wind.style().id, style.id);
        EXPECT_EQ(next->text(), std::string("窗帘·") + style.name + "·预览");
    }
    next->pressed.emit();
    EXPECT_EQ(wind.style().id, own);
    EXPECT_EQ(next->text(), std::string("窗帘·") + wind.style().name);
}

TEST(CrowFlicker, CountsWhatIsAwayForOneFrame) {
    std::deque<Vec3> steady(30), flickers;
    // The positions swing between 0 and 0.01. Each of the 28 in the middle is away from two
    // neighbours that agree with each other; the first and the last have only one neighbour and
    // cannot count.
    for (int i = 0; i < 30; ++i)
        flickers.push_back({i % 2 ? 0.01f : 0.0f, 0, 0});
    EXPECT_EQ(CrowFlickerProbe::jumps(steady, 0.0005f, 0.004f), 0);
    EXPECT_EQ(CrowFlickerProbe::jumps(flickers, 0.0005f, 0.004f), 28);
}

}  // namespace
