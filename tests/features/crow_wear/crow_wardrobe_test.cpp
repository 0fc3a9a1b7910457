/*
 * Checks that each item on offer fits the crow's skeleton, that the wardrobe keeps one item a
 * slot, and that the preview camera points at what is worn. The crow comes from CrowStage, the
 * wardrobe is made on it, and a counter on its changed signal shows whether an outfit was really
 * altered.
 */
#include "features/crow_wear/crow_wardrobe.h"

#include <gmock/gmock.h>

#include "../crow_anim/crow_stage.h"
#include "features/crow_wear/wear_preview.h"
#include "features/crow_wear/wearables.h"
#include "platform/space/model_library.h"

using testing::ElementsAre;
using testing::Pair;

class CrowWardrobeTest : public CrowStage {
protected:
    CrowWardrobeTest() {
        wardrobe.changed.connect([this](const CrowWardrobe::Outfit&) { ++changes; });
    }
    CrowWardrobe& wardrobe = crow->make<CrowWardrobe>("CrowWardrobe");
    int changes = 0;
};

// Bones are told apart by their numbers: a model made from another rig would bend wildly.
TEST_F(CrowWardrobeTest, EverythingForSaleFitsThisCrow) {
    const ModelRef wear = models().get(Wearables::MODEL),
                   own = read_model(data_path("assets/generated/crow.glb"));
    // The wear model has a single skin, so one comparison of joint lists covers everything in it.
    ASSERT_EQ(wear->skins.size(), 1u);
    const Skin &ours = own->skins[0], &theirs = wear->skins[0];
    ASSERT_EQ(theirs.joints.size(), ours.joints.size());
    for (std::size_t i = 0; i < ours.joints.size(); ++i)
        EXPECT_EQ(wear->nodes[theirs.joints[i]].name, own->nodes[ours.joints[i]].name);
    // With an empty list the loop below would pass without trying anything on.
    ASSERT_FALSE(Wearables::definitions().empty());
    for (const Json& item : Wearables::definitions())
        EXPECT_TRUE(wardrobe.wear(item["id"].to_text())) << item["id"].to_text();
}

TEST_F(CrowWardrobeTest, WearsOneThingASlot) {
    // Beanie and wreath compete for the hat slot and the later one wins; the unknown id is dropped
    // without disturbing the others.
    wardrobe.set_outfit({"wear_beanie", "wear_scarf", "wear_wreath", "wear_crown_of_nobody"});
    EXPECT_THAT(wardrobe.worn(),
                ElementsAre(Pair("hat", "wear_wreath"), Pair("neck", "wear_scarf")));
    ASSERT_NE(wardrobe.node_of("wear_scarf"), nullptr);
    changes = 0;
    wardrobe.set_outfit({"wear_wreath", "wear_scarf"});
    EXPECT_TRUE(wardrobe.wear("wear_scarf"));
    EXPECT_EQ(changes, 0) << "nothing is new";
    // The bell goes to the neck as well, so the scarf's node has to disappear.
    EXPECT_TRUE(wardrobe.wear("wear_bell"));
    EXPECT_EQ(wardrobe.node_of("wear_scarf"), nullptr);
    changes = 0;
    wardrobe.set_outfit({});
    EXPECT_EQ(changes, 1);
    EXPECT_TRUE(wardrobe.worn().empty());
    run(0.1f);
    EXPECT_EQ(crow->find_below("Wear_*"), nullptr);
}

TEST_F(CrowWardrobeTest, ThePreviewLooksAtWhatItShows) {
    tree.resize({400.0f, 400.0f}, {400.0f, 400.0f});
    auto& camera = tree.root().make<Camera>("Preview");
    camera.make_current();
    for (const Json& item : Wearables::definitions()) {
        const std::string& id = item["id"].to_text();
        wear_preview::dress(*crow, camera, id);
        const auto* worn = crow->find_below<MeshNode>("Wear_" + id);
        ASSERT_NE(worn, nullptr) << id;
        const Vec2 at = camera.project(worn->global_bounds().center());
        // The view is 400 by 400, so its middle is at 200, 200. An item centred at 290, 270 is
        // about 114 away and still passes.
        EXPECT_LT((at - Vec2{200.0f, 200.0f}).length(), 120.0f) << id;
    }
}
