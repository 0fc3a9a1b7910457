#include "room/finger_aim.h"

#include <map>

#include <gtest/gtest.h>

#include "core/game_session.h"
#include "platform/device/arguments.h"
#include "platform/device/clock.h"
#include "platform/device/files.h"
#include "platform/device/folders.h"
#include "platform/space/glimpse.h"
#include "platform/space/space_world.h"
#include "platform/tree/scene_tree.h"
#include "scenes/main_scene.h"

namespace {

// The furnished room on a phone that lies, where everything is small and close together.
class FingerAim : public testing::Test {
protected:
    void SetUp() override {
        Arguments phone = given;
        phone.user = {"--portrait"};
        set_arguments(phone);
        Clock::start({.by_frames = true});
        Files().remove_all(user_path("profiles"));
        tree.resize({1950, 900}, {1950, 900});
        Node& room = tree.root().add(make_main_scene());
        frames(1);
        GameSession& session = *room.find<GameSession>("GameSession");
        Json events = session.section("events");  // the crow has moved in
        events.set("onboarding_done", 1767225600);
        events.set("box_opened", 1767225600);
        session.commit_sections({{"events", events}});
        room.find<SpaceNode>("CrowAnchor")->set_visible(true);
        frames(3);
        inspection = room.find<Inspection>("Inspection");
    }
    void TearDown() override { set_arguments(given); }
    void frames(int count) {
        for (int i = 0; i < count; ++i) {
            Clock::advance(1.0 / 60);
            tree.frame(1.0 / 60);
        }
    }
    [[nodiscard]] std::string thing_of(const Visual& visual) const {
        for (const Node* node = &visual; node; node = node->parent())
            for (const auto& entry : inspection->registry())
                if (entry.node.get() == node && entry.target.target_id != "window")
                    return entry.target.target_id;
        return {};
    }

    const Arguments given = arguments();
    SceneTree tree;
    Inspection* inspection = nullptr;
};

}  // namespace

TEST_F(FingerAim, GetsTheThingThatIsSeenThere) {
    const auto solid = [](const Visual&, const Material* material) {
        return !material || material->state.blend == Blend::SOLID;
    };
    const SpaceWorld& space = SpaceWorld::main(tree);
    const Vec2 middle{975, 450};
    std::map<std::string, int> asked;
    Glimpse(space, middle, 975.0f, 50, solid).each([&](const Glimpse::Sample& seen, Vec2 offset) {
        const std::string thing = seen.visual ? thing_of(*seen.visual) : "";
        const Vec2 point = middle + offset;
        // The carpet that all others stand on leaves them some of its room.
        if (std::abs(offset.y) > 440 || thing.empty() || thing == "blanket" || ++asked[thing] > 5)
            return;
        EXPECT_EQ(aimed_at(space, inspection->registry(), point), thing)
            << point.x << " " << point.y;
    });
    for (const char* hidden_once : {"peanut", "snake_plant_01", "jar_01", "cork_board_01", "crow"})
        EXPECT_TRUE(asked.contains(hidden_once)) << hidden_once;
}
