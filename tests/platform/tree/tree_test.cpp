/*
 * Pins down the order in which a scene tree calls its nodes: on entering and leaving, within a
 * frame, for input and on a change of scene. A Witness writes each callback as a line of text, and
 * the tests compare whole lists, so a changed order fails as clearly as a missing call. Building a
 * scene already writes lines, which is why many tests call take() first to empty the list. Other
 * tests cover lookup by path, groups, and work that ends with its owner.
 */
#include "platform/tree/scene_tree.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::ElementsAre;
using Lines = std::vector<std::string>;

namespace {

// Writes down what happens to it.
class Witness : public Node {
public:
    explicit Witness(Lines& lines) : lines_(lines) {}
    std::function<void()> on_entered, on_process;

protected:
    void entered() override {
        say("enters");
        if (on_entered)
            on_entered();
    }
    void ready() override { say("ready"); }
    void process(double) override {
        say("process");
        if (on_process)
            on_process();
    }
    void leaving() override { say("leaves"); }
    void input(InputEvent&) override { say("input"); }
    void unhandled_input(InputEvent& event) override {
        say("unhandled");
        // Marks the event as used, so that it goes no further than the first node that gets here.
        event.handled = true;
    }

private:
    void say(const char* what) { lines_.push_back(name() + " " + what); }
    Lines& lines_;
};

struct World {
    Lines lines;  // outlives the tree, whose end it still hears
    SceneTree tree;

    Witness& witness(Node& parent, const char* name) { return parent.make<Witness>(name, lines); }
    Lines take() { return std::exchange(lines, {}); }
};

}  // namespace

TEST(Tree, EntersParentsFirstAndIsReadyChildrenFirstOnce) {
    World world;
    auto room = std::make_unique<Witness>(world.lines);
    room->set_name("room");
    world.witness(*room, "a");
    Witness& b = world.witness(*room, "b");
    // Adds a child while the tree is still entering. It must enter at once and be ready before its
    // parent, just like one that was there from the start.
    b.on_entered = [&] { b.make<Witness>("late", world.lines); };
    EXPECT_TRUE(world.take().empty());

    Node& added = world.tree.root().add(std::move(room));
    EXPECT_THAT(world.take(), ElementsAre("room enters", "a enters", "b enters", "late enters",
                                          "a ready", "late ready", "b ready", "room ready"));

    // Without this, entering again would make a second "late" node.
    b.on_entered = nullptr;
    auto taken = world.tree.root().take(added);
    EXPECT_THAT(world.take(), ElementsAre("late leaves", "b leaves", "a leaves", "room leaves"));
    world.tree.root().add(std::move(taken));
    // No "ready" lines this time: that call comes once in a node's life, while entering repeats.
    EXPECT_THAT(world.take(), ElementsAre("room enters", "a enters", "b enters", "late enters"));
}

TEST(Tree, RunsAFrameInItsPromisedOrder) {
    World world;
    Witness& first = world.witness(world.tree.root(), "first");
    world.witness(world.tree.root(), "second");
    Witness& early = world.witness(world.tree.root(), "early");
    // Made last but with the lowest number, so it must process before the nodes that were made
    // earlier.
    early.set_process_priority(-1);
    const auto say = [&](const char* what) {
        return [&world, what] { world.lines.push_back(what); };
    };

    first.after(0.0, say("timer"));
    first.tween()->call(say("tween"));
    Lines& lines = world.lines;
    struct Course {
        // The list comes as a pointer argument because a coroutine keeps its own copy of its
        // arguments. A lambda's captures live in the lambda instead and may be gone when it
        // resumes.
        static Sequence wait(Lines* out) {
            co_await frames(1);
            out->push_back("sequence");
        }
    };
    first.start(Course::wait(&lines));
    first.on_process = [&] {
        first.defer([&] {
            lines.push_back("deferred 1");
            // Deferred while the deferred calls are already running, it still has its turn in this
            // frame, behind those that were waiting.
            first.defer(say("deferred 3"));
        });
        first.defer(say("deferred 2"));
        first.on_process = nullptr;
    };
    world.take();
    world.tree.frame(0.1);
    EXPECT_THAT(world.take(),
                ElementsAre("early process", "first process", "second process", "timer", "tween",
                            "sequence", "deferred 1", "deferred 2", "deferred 3"));
}

TEST(Tree, FreedInItsOwnCallbackGoesAtTheEndOfTheFrame) {
    World world;
    Witness& doomed = world.witness(world.tree.root(), "doomed");
    world.witness(doomed, "child");
    const Ref<Node> watched(&doomed);
    doomed.on_process = [&] {
        doomed.free_later();
        // Asking twice must free it once.
        doomed.free_later();
        doomed.defer([&] { world.lines.push_back(watched ? "still there" : "gone"); });
        // Freed before its turn: it must not run any more.
        world.tree.root().take(*world.tree.root().find("next"));
    };
    world.witness(world.tree.root(), "next");
    world.take();
    world.tree.frame(0.1);
    // The doomed node and its child stay whole for the rest of the frame: the child still
    // processes, and the deferred call still sees the node. Only then do they leave, child first.
    // "next" was taken out and destroyed before its turn, so it leaves without processing.
    EXPECT_THAT(world.take(), ElementsAre("doomed process", "next leaves", "child process",
                                          "still there", "child leaves", "doomed leaves"));
    EXPECT_FALSE(watched);
}

TEST(Tree, FindsByPathAtAnyDepthAndByPattern) {
    SceneTree tree;
    Node& rig = tree.root().make<Node>("LightingRig");
    Node& lights = rig.make<Node>("RoomLights");
    Node& lamp = tree.root().make<Node>("Lamp");
    lamp.make<Node>("Tooth1");
    lamp.make<Node>("Tooth0");
    EXPECT_EQ(tree.root().find("LightingRig/RoomLights"), &lights);
    // Paths start at the node that is asked, so this climbs from the lights over the rig to the
    // root.
    EXPECT_EQ(lights.find("../../Lamp"), &lamp);
    EXPECT_EQ(tree.root().find("LightingRig/Lamp"), nullptr);
    EXPECT_EQ(tree.root().find_below("RoomLights"), &lights);
    EXPECT_EQ(tree.root().find_all_below("Tooth*").size(), 2u);

    lights.join_group("mossglade_lights");
    EXPECT_EQ(tree.first("mossglade_lights"), &lights);
    lights.set_meta("target_id", std::string("lamp"));
    EXPECT_EQ(lights.meta<std::string>("target_id", ""), "lamp");
    // A stored value of another type counts as absent and gives the fallback.
    EXPECT_EQ(lights.meta<int>("target_id", 3), 3);

    rig.set_visible(false);
    // A node's own flag is separate from what its parents allow, so hiding the rig leaves it true.
    // Moved under the visible lamp, the lights show again without being touched.
    EXPECT_TRUE(lights.visible());
    EXPECT_FALSE(lights.visible_in_tree());
    lights.move_to(lamp);
    EXPECT_TRUE(lights.visible_in_tree());
    EXPECT_EQ(tree.first("mossglade_lights"), &lights);

    // The lamp stays alive in out and takes the lights with it, but groups are searched only
    // within the tree.
    const auto out = tree.root().take(lamp);
    EXPECT_EQ(tree.first("mossglade_lights"), nullptr);
}

TEST(Tree, WorkEndsWhenItsObjectLeavesButNotWhenItMoves) {
    World world;
    Node& home = world.tree.root().make<Node>("home");
    Node& guest = home.make<Node>("guest");
    int rings = 0;
    const Ticket timer = guest.every(0.1, [&] { ++rings; });
    guest.tween()->to(10, Ease::linear, &rings, 0).call([&] { rings = 1000; });
    guest.defer([&] { ++rings; });

    // Moving within the tree must not count as leaving, or the timer would already stop here.
    guest.move_to(world.tree.root());
    for (int i = 0; i < 3; ++i)
        world.tree.frame(0.1);
    EXPECT_TRUE(timer.running());

    const int before = rings;
    auto out = world.tree.root().take(guest);
    EXPECT_FALSE(timer.running());
    // So long a frame would fire the 0.1 s timer had it survived, so the unchanged count shows
    // that leaving ended it and not just a lack of time.
    world.tree.frame(20);
    EXPECT_EQ(rings, before);
}

TEST(Tree, ChangesTheSceneAtTheEndOfTheFrame) {
    World world;
    // The function is kept and not called yet: the scene is built at the end of the frame, and
    // reload_scene() below uses it again for a fresh one.
    world.tree.change_scene([&] {
        auto scene = std::make_unique<Witness>(world.lines);
        scene->set_name("room");
        return scene;
    });
    EXPECT_EQ(world.tree.current_scene(), nullptr);
    world.tree.frame(0.1);
    ASSERT_NE(world.tree.current_scene(), nullptr);
    const Ref<Node> old(world.tree.current_scene());
    world.take();
    old->defer([&] { world.lines.push_back("deferred first"); });
    world.tree.reload_scene();
    world.tree.frame(0.1);
    // The old scene finishes its frame, deferred calls included, before it leaves, and the new one
    // enters only after that.
    EXPECT_THAT(world.take(), ElementsAre("room process", "deferred first", "room leaves",
                                          "room enters", "room ready"));
    EXPECT_FALSE(old);
}

TEST(Tree, InputPassesRawHooksThenControlsThenTheRest) {
    World world;
    Witness& below = world.witness(world.tree.root(), "below");
    Witness& above = world.witness(world.tree.root(), "above");
    for (Witness* listener : {&below, &above}) {
        listener->hear_input();
        listener->hear_unhandled_input();
    }
    world.take();
    bool controls_take_it = false;
    world.tree.set_control_stage([&](InputEvent& event) {
        world.lines.push_back("controls");
        event.handled = controls_take_it;
    });
    InputEvent touch;
    world.tree.dispatch(touch);
    // The node added last hears first. Both get the raw event, but "above" marks it as handled in
    // the last stage, so "below" does not hear it there.
    EXPECT_THAT(world.take(),
                ElementsAre("above input", "below input", "controls", "above unhandled"));
    controls_take_it = true;
    // The first round left the event marked as handled, so it has to be cleared before it is sent
    // again.
    touch.handled = false;
    world.tree.dispatch(touch);
    EXPECT_THAT(world.take(), ElementsAre("above input", "below input", "controls"));
}
