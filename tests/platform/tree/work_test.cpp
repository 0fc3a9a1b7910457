/*
 * Checks coroutines and tweens that hang on a node, stepping a SceneTree by hand with chosen frame
 * lengths so that no real time has to pass. Crate writes its progress into a list and counts its
 * open guards, and the sequence tests compare both after a step. The tween tests watch plain
 * variables that the tween writes through pointers or callbacks.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "platform/tree/scene_tree.h"

using testing::ElementsAre;

namespace {

// Counts coroutine bodies that are still alive: the destructor runs when a body ends and also when
// its suspended frame is destroyed, so zero shows that the locals are gone.
struct Guard {
    int* count;
    explicit Guard(int* c) : count(c) { ++*count; }
    ~Guard() { --*count; }
};

class Crate : public Node {
public:
    std::vector<std::string> told;
    int guards = 0;
    Signal<> knocked;

    Sequence peek(int times) {
        const Guard guard(&guards);
        for (int i = 0; i < times; ++i) {
            co_await seconds(0.25);
            told.push_back("peek " + std::to_string(i));
        }
    }
    Sequence open() {
        told.push_back("lid");
        co_await peek(2);
        co_await next(knocked);
        told.push_back("knock");
        // Four entries are there by now: lid, two peeks and knock. The fifth comes from outside,
        // when the test pushes "go".
        co_await until([this] { return told.size() == 5; });
        told.push_back("out");
    }
    Sequence leave_in_the_middle() {
        const Guard guard(&guards);
        free_later();
        co_await frames(1);
        told.push_back("never");
    }
};

}  // namespace

TEST(Sequence, WaitsForTimeSignalsAndConditions) {
    SceneTree tree;
    Crate& box = tree.root().make<Crate>("box");
    const Ticket ticket = box.start(box.open());
    EXPECT_THAT(box.told, ElementsAre("lid"));
    tree.frame(0.3);
    // The first wait overslept by 0.05 s: the second one is that much shorter.
    tree.frame(0.2);
    EXPECT_THAT(box.told, ElementsAre("lid", "peek 0", "peek 1"));
    tree.frame(0.1);
    box.knocked.emit();
    tree.frame(0.1);
    EXPECT_THAT(box.told, ElementsAre("lid", "peek 0", "peek 1", "knock"));
    box.told.push_back("go");
    tree.frame(0.1);
    EXPECT_EQ(box.told.back(), "out");
    EXPECT_FALSE(ticket.running());
    EXPECT_EQ(box.guards, 0);
}

TEST(Sequence, CleansUpAtOnceWhenReplacedOrLeaving) {
    SceneTree tree;
    Crate& box = tree.root().make<Crate>("box");
    Ticket ticket;
    box.start(ticket, box.peek(5));
    tree.frame(0.1);
    box.start(ticket, box.peek(5));
    EXPECT_EQ(box.guards, 1);
    {
        // `out` keeps the box alive so that it can still be read: the guard has to fall on leaving
        // the tree, not on destruction.
        const auto out = tree.root().take(box);
        EXPECT_EQ(box.guards, 0);
        EXPECT_FALSE(ticket.running());
        tree.root().add(std::make_unique<Crate>()).set_name("other");
    }
    Crate& other = *tree.root().find<Crate>("other");
    other.start(other.leave_in_the_middle());
    tree.frame(0.1);
    EXPECT_EQ(tree.root().find("other"), nullptr);
}

TEST(Tween, LastsTheSameAtEveryFrameRate) {
    for (const double dt : {0.5, 0.11, 1.0 / 144}) {
        SceneTree tree;
        Node& node = tree.root().make<Node>("node");
        float x = 1.0f, y = 0.0f;
        double ended = 0.0;
        tree.frame(0.0);
        // Half a second for x and y together, half a second of delay and one second back to 0 make
        // 2.0 s at each dt.
        node.tween()
            ->to(0.5f, Ease::linear, &x, 3.0f)
            .with()
            .to(0.5f, Ease::linear, &y, 1.0f)
            .delay(0.5f)
            .to(1.0f, Ease::linear, &x, 0.0f)
            .call([&] { ended = tree.time(); });
        while (ended == 0.0 && tree.time() < 5.0)
            tree.frame(dt);
        EXPECT_NEAR(ended, 2.0, dt + 1e-6) << dt;
        EXPECT_EQ(x, 0.0f);
        EXPECT_EQ(y, 1.0f);
    }
}

TEST(Tween, ShowsItsFirstValueInTheFrameThatMadeIt) {
    SceneTree tree;
    Node& node = tree.root().make<Node>("node");
    float alpha = 1.0f;
    // The tween is made inside a frame of 0.25 s and must still show 0 there; the next frame
    // brings 0.25 of its one second.
    node.after(0.0, [&] { node.tween()->run(1.0f, Ease::linear, [&](float t) { alpha = t; }); });
    tree.frame(0.25);
    EXPECT_EQ(alpha, 0.0f);
    tree.frame(0.25);
    EXPECT_EQ(alpha, 0.25f);
}

TEST(Tween, CanBeStoppedPausedAndLooped) {
    SceneTree tree;
    Node& node = tree.root().make<Node>("node");
    int turns = 0, finished = 0;
    const auto tween = node.tween();
    tween->wait(0.1f).call([&] { ++turns; }).loop(3);
    tween->finished.connect([&] { ++finished; });
    tree.frame(0.15);
    tween->pause();
    tree.frame(1.0);
    EXPECT_EQ(turns, 1);
    tween->resume();
    // One long frame has to carry both rounds that are left, 0.1 s each, and report the end once.
    tree.frame(1.0);
    EXPECT_EQ(turns, 3);
    EXPECT_EQ(finished, 1);

    const auto endless = node.tween();
    // turns stands at 3, so the rounds bring 4, 5 and 6, and the sixth stops it. One round too
    // many would give 7.
    endless->call([&] { ++turns; }).loop();
    endless->call([&] {
        if (turns > 5)
            endless->stop();
    });
    for (int i = 0; i < 10; ++i)
        tree.frame(0.1);
    EXPECT_EQ(turns, 6);
}
