/*
 * Reads the generated model files and checks what the rest of the game takes for granted about
 * them: names, outer measures, a shared wood picture and total size. Two tables hold the expected
 * values, and the tests walk through them, load a model for each row and compare. The budget test
 * starts from the room's arrangement instead, then goes through the folder on disk. Nothing is
 * changed, and the tests can run in any order.
 */
#include <algorithm>
#include <filesystem>
#include <set>
#include <sstream>
#include <string>
#include <vector>

#include <gtest/gtest.h>

#include "platform/base/image.h"
#include "platform/device/files.h"
#include "platform/device/folders.h"
#include "platform/space/material.h"
#include "platform/space/model_data.h"
#include "room/room_arrangement.h"
#include "sky/outside_vista.h"

// The game looks parts of the room's models up by name. A recipe that renames one breaks a feature
// far away, so the names stand here, once.

namespace {

// What one model must contain, as lists of words parted by blanks. A column left out is an empty
// string and not null, because words() makes a std::string of it.
struct Contract {
    const char* model;
    const char* nodes;        // "Child<Parent" where the code moves the parent
    const char* shapes = "";  // "Mesh:Shape"
    const char* materials = "";
};

// A row with empty lists still has a use: its file must exist and load.
constexpr Contract MODELS[] = {
    {"props/room_shell", ""},
    {"props/desk", "", "", "Desk WoodDark"},
    {"props/activity_blanket", "", "", "Fabric FabricTrim"},
    {"props/window_frame", "WindowJamb_frame"},
    {"props/casement_window_01",
     "Hinge_left Hinge_right Handle_left<Hinge_left Handle_right<Hinge_right "
     "SashBar_left<Hinge_left SashBar_right<Hinge_right",
     "", "Glass"},
    {"props/curtain_pair_02",
     "Cloth_left Cloth_right Tie_left Tie_right Ring_left_0 Ring_left_8 Ring_right_0 Ring_right_8",
     "Cloth_left:Close Cloth_left:Tied Cloth_right:Close Cloth_right:Tied",
     "CurtainCloth TieFabric"},
    {"room_set/curtain_cloth_linen", "Cloth_left Cloth_right",
     "Cloth_left:Close Cloth_left:Tied Cloth_right:Close Cloth_right:Tied"},
    {"room_set/curtain_cloth_voile_star", "Cloth_left Cloth_right",
     "Cloth_left:Close Cloth_left:Tied Cloth_right:Close Cloth_right:Tied"},
    {"room_set/curtain_cloth_lace", "Cloth_left Cloth_right",
     "Cloth_left:Close Cloth_left:Tied Cloth_right:Close Cloth_right:Tied"},
    {"room_set/tieback_rope_01", "", "", "TieFabric"},
    {"room_set/tieback_band_01", "", "", "TieFabric"},
    {"room_set/tieback_jute_01", "", "", "TieFabric"},
    {"room_set/holdback_01", ""},
    {"room_set/valance_01", "ValanceCloth", "", "Valance Ruffle"},
    {"props/lamp", "Shade", "", "Shade LampMetal LampGlow"},
    {"props/plant", "", "", "Foliage"},
    {"props/window_art_portrait_01", "DefaultArt FrameStand_strut"},
    {"props/window_art_landscape_01", "DefaultArt FrameStand_strut"},
    {"play_toys/photo_stand", "CardPivot"},
    {"props/peanut_planter",
     "Common_Soil Stage0 Stage1 Stage2 Stage3 Stage4 Plant0_Stem<Stage4 Plant0_Pod<Stage4 "
     "Plant2_Stem<Stage4 Plant2_Pod<Stage4 Plant2_Leaf<Stage4"},
    {"props/tin_box_01",
     "LidAnchor ContentAnchor HingeReference OpeningCenter LidWindow<LidAnchor"},
    {"room_set/low_shelf_01", "SupportPlane"},
    {"room_set/record_stand_01", "SupportPlane"},
    {"room_set/tea_tray_01", "SupportPlane"},
    {"room_set/book_pair_01", "SupportPlane"},
    {"room_set/wall_shelf_01", "SupportPlane"},
    {"props/record_player_01",
     "CoverArt LabelArt<RecordLabel RecordLabel<PlatterPivot TouchAnchor VolumeSlider VolumeKnob "
     "PlayKey NextKey PlayKeyIcon<PlayKey NextKeyIcon CrowListen PlatterPivot TonearmYaw "
     "TonearmLift<TonearmYaw NeedlePoint<TonearmLift LidHinge LidSleeve<LidHinge SwitchPivot "
     "SpeakerPoint CrateBase Vinyl<PlatterPivot Groove Groove_001"},
    {"room_set/beanbag_01", "Bag", "Bag:Sit Bag:Squash Bag:Push"},
    {"room_set/frame_stand_01", "Photo"},
    {"room_set/poster_frame_01", "Photo"},
    {"room_set/snake_plant_01", "", "", "LeafEdge"},
    {"room_set/tear_calendar_01", "PageTop HeaderPrint"},
    {"room_set/fairy_lights_01", "", "", "Bulb"},
    {"props/cork_board_01", "Slot_P1 Slot_P2 Slot_P3 Slot_N1 Slot_N2"},
    {"props/cushion_nest_01", "SoftCushion RestSurface",
     "SoftCushion:Compression SoftCushion:Slump", "Fabric Seam"},
    {"room_set/open_book_01",
     "RightHalf TurnPage<RightHalf Leaf<TurnPage LeafLine0<TurnPage LeafLine11 ReadFrom SpineFoot "
     "LeafCornerLow<TurnPage LeafCornerHigh"},
    {"props/teapot_01", "Lid LidKnob LidRim LidPivot PourPivot SpoutPoint", "",
     "Ceramic Sage DarkRed"},
    {"props/flower_tea_01", "Tea SteamAnchor FlowerAHeart FlowerBHeart FlowerCHeart", "", "Tea"},
    {"props/crow_flower_tea_01", "Tea SteamAnchor FlowerAHeart FlowerBHeart FlowerCHeart", "",
     "Tea"},
    {"props/candle_tray_01", "Flame0 Flame1 Flame2", "", "Brass Wood"},
    {"props/vase_wildflowers_01", "", "", "Ceramic"},
    {"props/wall_clock_01", "HourHand MinuteHand DialCenter"},
    {"props/wind_chime_01",
     "BodyPivot ClapperPivot<BodyPivot TagPivot<ClapperPivot Clapper<ClapperPivot BellBody "
     "BellDecoration SoundOrigin"},
    {"props/hidden_peanut_01", "Stem"},
    {"model_styles/planter_basket_01", "Common_Soil Stage0 Stage4 Plant0_Pod<Stage4"},
    {"model_styles/wall_clock_sun", "HourHand MinuteHand DialCenter"},
    {"model_styles/casement_window_02", "SashBar_left<Hinge_left SashBar_right<Hinge_right"},
    {"model_styles/lamp_dome", "", "", "Shade LampMetal LampGlow"},
    {"play_toys/music_box",
     "Lid Drum Crank Tooth0 Tooth1 Tooth2 Tooth3 Tooth4 Tooth5 Tooth6 Tooth7 Tooth8 Tooth9 Tooth10 "
     "Tooth11"},
    {"play_toys/newton_cradle", "Pivot0 Pivot1 Pivot2 Pivot3 Pivot4"},
    {"play_toys/flip_book", "Spine LeftPage RightPage Leaf"},
    {"play_toys/snow_globe", "GlassShell"},
    {"play_toys/water_dish", "WaterLevel WaterEdge"},
    {"play_toys/weather_doll", "MouthFlat MouthSmile"},
};

// Ends in a slash, so a model's name can be put straight behind it.
std::string folder() {
    return data_folder() + "/assets/generated/";
}

// Splits at any run of white space. An empty text gives no words, and so nothing to check.
std::vector<std::string> words(const std::string& text) {
    std::istringstream in(text);
    return {std::istream_iterator<std::string>(in), {}};
}

}  // namespace

TEST(RoomModels, HoldEveryNameThatTheGameLooksUp) {
    for (const Contract& wanted : MODELS) {
        SCOPED_TRACE(wanted.model);
        std::string error;
        const ModelRef model = read_model(folder() + wanted.model + ".glb", &error);
        // A model that cannot be read ends the whole test, so the rows after it are not looked at
        // in that run.
        ASSERT_TRUE(model) << error;

        for (const std::string& word : words(wanted.nodes)) {
            const auto cut = word.find('<');
            // Without a '<' the cut is npos, and substr then returns the whole word.
            const int node = model->find_node(word.substr(0, cut));
            EXPECT_GE(node, 0) << word;
            // A missing node is reported and passed over, because its index of -1 must not reach
            // the list of nodes; the other names are still checked.
            if (node < 0 || cut == std::string::npos)
                continue;
            const int parent = model->nodes[static_cast<std::size_t>(node)].parent;
            // The direct parent must match. For "Leaf<TurnPage" it is not enough that TurnPage
            // stands somewhere further up.
            EXPECT_EQ(model->nodes[static_cast<std::size_t>(parent)].name, word.substr(cut + 1));
        }
        for (const std::string& word : words(wanted.shapes)) {
            const auto cut = word.find(':');
            const int node = model->find_node(word.substr(0, cut));
            // Unlike the names above, a missing node ends the test here, as its index is used
            // right after. A node without a mesh does the same two lines on.
            ASSERT_GE(node, 0) << word;
            const int mesh = model->nodes[static_cast<std::size_t>(node)].mesh;
            ASSERT_GE(mesh, 0) << word;
            EXPECT_GE(model->meshes[static_cast<std::size_t>(mesh)]->shape(word.substr(cut + 1)), 0)
                << word;
        }
        // Gathered from the surfaces of all meshes, so a material counts only when something wears
        // it, no matter which part.
        std::set<std::string> materials;
        for (const MeshRef& mesh : model->meshes)
            for (const Surface& surface : mesh->surfaces)
                materials.insert(surface.material_name);
        for (const std::string& word : words(wanted.materials))
            EXPECT_TRUE(materials.contains(word)) << word;
    }
}

// Cameras and placement measure the models; a centimetre here is a crow that hovers there.
TEST(RoomModels, KeepTheirMeasures) {
    // Marks a side that is not measured. It lies far outside the real measures here, so it cannot
    // be mistaken for one.
    constexpr float ANY = 99.0f;
    const struct {
        const char* model;
        Vec3 min, max;
        float slack;
    } cases[] = {
        {"props/room_shell", {-2.0f, -0.1f, -1.25f}, {2.0f, 3.4f, 2.37f}, 0.01f},
        {"props/desk", {-1.85f, 0.0f, -0.81f}, {1.85f, 0.70f, 0.477f}, 0.005f},
        {"props/activity_blanket", {-0.475f, 0.0f, -0.29f}, {0.475f, 0.006f, 0.29f}, 0.005f},
        {"props/window_frame", {-1.412f, 0.9f, ANY}, {1.412f, 2.6f, -0.96f}, 0.01f},
        {"room_set/low_shelf_01", {ANY, 0.0f, ANY}, {ANY, 0.216f, ANY}, 0.002f},
        {"room_set/record_stand_01", {ANY, 0.0f, ANY}, {ANY, 0.256f, ANY}, 0.002f},
        {"room_set/open_book_01", {-0.205f, 0.0f, -0.155f}, {0.205f, ANY, 0.155f}, 0.005f},
        {"props/peanut_planter", {-0.23f, 0.0f, ANY}, {0.23f, 0.29f, ANY}, 0.04f},
    };
    for (const auto& wanted : cases) {
        const ModelRef model = read_model(folder() + wanted.model + ".glb");
        ASSERT_TRUE(model) << wanted.model;
        Box box;
        for (int i = 0; i < static_cast<int>(model->nodes.size()); ++i) {
            // Bounds are in the mesh's own space, and rest(i) brings them into the model's.
            // Without it, parts that sit away from the origin would be measured in the wrong
            // place. Nodes without a mesh add nothing.
            if (const int mesh = model->nodes[static_cast<std::size_t>(i)].mesh; mesh >= 0)
                box.add(model->rest(i) * model->meshes[static_cast<std::size_t>(mesh)]->bounds());
        }
        // Both lists run min x, y, z and then max x, y, z, so the side printed on failure can be
        // read off: 1 is the underside and 4 the top. For the low shelf just these two are
        // checked, at 0 and 0.216.
        const float found[] = {box.min.x, box.min.y, box.min.z, box.max.x, box.max.y, box.max.z};
        const float want[] = {wanted.min.x, wanted.min.y, wanted.min.z,
                              wanted.max.x, wanted.max.y, wanted.max.z};
        for (int side = 0; side < 6; ++side) {
            if (want[side] != ANY) {
                EXPECT_NEAR(found[side], want[side], wanted.slack) << wanted.model << " " << side;
            }
        }
    }
}

// Seventy models with their own copy of the painted wood would fill a phone.
TEST(RoomModels, WearTheSamePictures) {
    // Meant for models that have a material called Wood, since the one found is used at once.
    const auto wood_of = [](const char* name) {
        const ModelRef model = read_model(folder() + name + ".glb");
        const auto wood = std::ranges::find(model->materials, "Wood",
                                            [](const auto& material) { return material->name; });
        return (*wood)->parameters().texture("picture");
    };
    const TextureRef shelf = wood_of("room_set/low_shelf_01");
    ASSERT_TRUE(shelf);
    // The two models are read separately, and still their pictures must compare equal.
    EXPECT_EQ(shelf, wood_of("room_set/tea_tray_01"));
}

// What a phone can hold and draw: the room as it stands at the first start, seen whole.
TEST(RoomModels, KeepWithinTheirBudgets) {
    RoomArrangement room = RoomArrangement::read();
    // An arrangement that came back empty or cut short would meet any budget, so its length is
    // checked first.
    ASSERT_GT(room.objects.size(), 40u);
    // The view outside is not part of the arrangement but is drawn with it, so it counts towards
    // the triangles.
    room.objects.push_back({.name = "OutsideVista", .model = OutsideVista::MODEL});
    std::size_t triangles = 0;
    for (const RoomArrangement::Object& object : room.objects) {
        std::string error;
        // Paths in the arrangement start at the data folder and not at the generated assets, hence
        // data_path here and not folder().
        const ModelRef model = read_model(data_path(object.model + ".glb"), &error);
        ASSERT_TRUE(model) << object.name << ": " << error;
        // If a hidden part were renamed, the old name would hide nothing and the part would be
        // drawn again.
        for (const std::string& name : object.hidden)
            EXPECT_GE(model->find_node(name), 0) << object.name << " hides a missing " << name;
        // Counts by node and not by mesh: a mesh that two nodes share is drawn twice and counts
        // twice. Three indices make a triangle.
        for (const ModelNode& node : model->nodes)
            if (node.mesh >= 0 && !std::ranges::count(object.hidden, node.name))
                for (const Surface& surface :
                     model->meshes[static_cast<std::size_t>(node.mesh)]->surfaces)
                    triangles += surface.indices.size() / 3;
    }
    EXPECT_LT(triangles, 400'000u);

    // From here on the whole folder counts, including models that the first room does not use.
    std::size_t file_bytes = 0;
    std::size_t texture_bytes = 0;  // with their smaller copies
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder())) {
        if (!entry.is_regular_file())
            continue;
        file_bytes += entry.file_size();
        if (entry.path().extension() != ".png")
            continue;
        std::string content;
        ASSERT_TRUE(Files().read(entry.path(), content));
        const ImageSize image = image_size(content);
        // A picture with no width would add nothing to the sum and slip past the budget.
        EXPECT_GT(image.width, 0) << entry.path();
        // Four bytes for each pixel, and a third more for the smaller copies. A picture of 1024 by
        // 1024 comes to 5,592,405 bytes, so eleven of them fit the limit below and twelve do not.
        texture_bytes += static_cast<std::size_t>(image.width * image.height) * 4 * 4 / 3;
    }
    EXPECT_LT(file_bytes, 60'000'000u);
    EXPECT_LT(texture_bytes, 64'000'000u);
}
