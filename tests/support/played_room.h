#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "features/gameplay/gameplay.h"
#include "platform/device/arguments.h"
#include "platform/tree/scene_tree.h"

// The whole room without a picture, on a phone held upright, as a player uses it. It runs on time
// of its own, draws the same in every run, and gives everything back at its end. A fixture derives
// from it:
//
//     class Tea : public testing::Test, protected PlayedRoom {};
//     TEST_F(Tea, Steams) {
//         tap("teapot");
//         EXPECT_TRUE(until([&] { return gameplay->find("Steam"); }, 10));
//     }
class PlayedRoom {
protected:
    struct Options {
        std::vector<std::string> switches{"--qa", "--gameplay-qa"};
        bool tool_run = false;  // nobody asks the crow to talk
        Vec2 screen{900.0f, 1950.0f};
        double frame_s = 1.0 / 60;
        std::int64_t start_unix = 0;  // in a room eight hours east; 0: a plain noon
    };
    PlayedRoom() : PlayedRoom(Options{}) {}
    explicit PlayedRoom(const Options& options);
    ~PlayedRoom();

    // The player has met the crow, and has this much to water with.
    void know_player(int golden_drops = 0);
    // The first days are over: the room is the player's, and the crow is there to be seen.
    void settle_in();
    // A thing of the shop, in use: it stands in the room, if it has a place there.
    void own(const std::string& item);

    void run(double seconds);
    // False when it has not come true by then.
    bool until(const std::function<bool()>& condition, double seconds = 10.0);
    // The app ends, by itself or killed, and starts with what it has saved, perhaps much later.
    enum class End { CLOSED, KILLED };
    void open_again(End how = End::CLOSED, double away_s = 0.0);

    void touch(Vec2 point, bool pressed, int finger = 0);
    void tap(Vec2 point);
    void tap(std::string_view thing) { tap(point_of(thing)); }
    [[nodiscard]] Vec2 point_of(std::string_view thing) const;  // by its id, on the screen
    [[nodiscard]] Vec2 on_screen(Vec3 point) const;

    std::function<void()> after_frame;  // for who wants to see it
    std::unique_ptr<SceneTree> tree;
    Node* room = nullptr;
    Gameplay* gameplay = nullptr;

private:
    void open();

    const Arguments before_ = arguments();
    const Options options_;
};
