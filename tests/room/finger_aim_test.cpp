#include "room/finger_aim.h"

#include <map>

#include <gtest/gtest.h>

#include "core/game_session.h"
#include "platform/space/glimpse.h"
#include "platform/space/space_world.h"
#include "support/played_room.h"

namespace {

// The furnished room on a phone that lies, where everything is small and close together.
class FingerAim : public testing::Test, protected PlayedRoom {
protected:
    FingerAim() : PlayedRoom({.switches = {"--portrait"}, .screen = {1950.0f, 900.0f}}) {
        GameSession& session = *gameplay->session;
        Json events = session.section("events");  // the crow has moved in
        events.set("onboarding_done", 1767225600);
        events.set("box_opened", 1767225600);
        session.commit_sections({{"events", events}});
        room->find<SpaceNode>("CrowAnchor")->set_visible(true);
        run(0.05);
        inspection = gameplay->inspection;
    }
    [[nodiscard]] std::string thing_of(const Visual& visual) const {
        for (const Node* node = &visual; node; node = node->parent())
            for (const auto& entry : inspection->registry())
                if (entry.node.get() == node && entry.target.target_id != "window")
                    return entry.target.target_id;
        return {};
    }

    Inspection* inspection = nullptr;
};

}  // namespace

TEST_F(FingerAim, GetsTheThingThatIsSeenThere) {
    const auto solid = [](const Visual&, const Material* material) {
        return !material || material->state.blend == Blend::SOLID;
    };
    const SpaceWorld& space = SpaceWorld::main(*tree);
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
