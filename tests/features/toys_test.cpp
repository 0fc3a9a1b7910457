/*
 * Plays with the toys through the calls a finger or the crow would cause, lets simulated time pass
 * at 60 frames a second, and checks what they report and where they come to rest. Most tests build
 * a toy in the fixture's tree, and its hit signal fills a shared list that is counted by kind.
 * Those counts run on through a test, so later expectations include earlier play. The picture
 * stand needs a profile and therefore brings its own tree, list and clock. What is read straight
 * after a call, with no frame between, is the immediate effect of that call.
 */
#include <gmock/gmock.h>

#include "features/companionship/soft_cushion.h"
#include "features/play/cushion_toy.h"
#include "features/play/flip_book.h"
#include "features/play/music_box.h"
#include "features/play/newton_cradle.h"
#include "features/play/photo_stand.h"
#include "features/play/snow_globe.h"
#include "features/play/spinning_top.h"
#include "features/play/water_dish.h"
#include "platform/space/batch_node.h"
#include "platform/space/model_node.h"
#include "platform/tree/scene_tree.h"
#include "support/player_life.h"

namespace {

class Toys : public testing::Test {
protected:
    // The model is in place under the name Model before setup() runs. The signal is connected
    // after it, so anything setup() itself emitted would not be counted.
    template <typename T>
    T& make_toy(const char* model) {
        T& toy = tree.root().make<T>("Toy");
        toy.add(make_model(std::string("assets/generated/play_toys/") + model)).set_name("Model");
        toy.setup();
        toy.hit.connect(
            [this](const std::string& kind, float strength) { hits.emplace_back(kind, strength); });
        return toy;
    }
    void run(double seconds) {
        // Rounding keeps the number of frames exact where seconds * 60 is not: run(0.1) is 6
        // frames and run(0.45) is 27.
        for (int frame = 0; frame < std::lround(seconds * 60.0); ++frame)
            tree.frame(1.0 / 60.0);
    }
    // Counts from the start of the test and never resets, so a test that plays twice has to expect
    // the sum.
    [[nodiscard]] int heard(const std::string& kind) const {
        return static_cast<int>(
            std::ranges::count(hits, kind, &std::pair<std::string, float>::first));
    }
    // The sign lives in velocity and speed is its size: flick(-1.5f) moves by -1.5 at speed 1.5.
    // Both must agree for a drag to look real.
    static ToyTouch flick(float speed) {
        return {.velocity = {speed, 0.0f}, .speed = std::abs(speed)};
    }

    SceneTree tree;
    std::vector<std::pair<std::string, float>> hits;
};

}  // namespace

TEST_F(Toys, WaterRingsWhereItIsTouchedAndComesToRest) {
    WaterDish& dish = make_toy<WaterDish>("water_dish");
    // Nine taps to the right of the middle and a tenth elsewhere. The tenth is found in slot 1 and
    // the ninth in slot 0, as in a ring of eight: the tenth has index 9, and 9 % 8 is 1.
    for (int tap = 0; tap < 9; ++tap) {
        dish.tap({.local = {0.02f, 0.05f, 0.0f}});
        run(0.1);
    }
    dish.tap({.local = {0.5f, 0.05f, 0.0f}});  // beside it: in the middle
    EXPECT_FLOAT_EQ(dish.ripples()[1].x, 0.5f);
    EXPECT_GT(dish.ripples()[0].x, 0.6f) << "the ninth took the place of the first";
    EXPECT_FALSE(dish.crow_use()) << "while it still moves";
    run(2.7);
    EXPECT_FALSE(dish.active() || dish.processing());

    EXPECT_TRUE(dish.crow_use());
    // One sip has been heard by the end of this. The second after it, with the dish hidden, would
    // raise the count if the drinking went on.
    run(0.3);
    dish.set_visible(false);
    run(1.0);
    EXPECT_EQ(heard("sip"), 1) << "nobody drinks from a dish that is put away";
}

TEST_F(Toys, AShakenGlobeSnowsAndSettles) {
    SnowGlobe& globe = make_toy<SnowGlobe>("snow_globe");
    // Steps until the snow lies and returns how long that took, to a tenth of a second. The cap of
    // 60 seconds turns a globe that never rests into a failed expectation instead of an endless
    // loop.
    const auto settle_s = [&] {
        double seconds = 0.0;
        for (; globe.active() && seconds < 60.0; seconds += 0.1)
            run(0.1);
        return seconds;
    };
    globe.tap({});
    const int tapped = globe.airborne();
    EXPECT_GT(settle_s(), 4.0);
    globe.drag_begin({});
    // Shakes are heard at 1.0, -1.0, 1.5 and -1.5. 1.2 keeps the direction, and 0.2 turns back but
    // is too slow to count. The one added to these four is the tap above.
    for (const float way : {1.0f, 1.2f, -1.0f, 1.5f, -1.5f, 0.2f}) {
        globe.drag(flick(way));
        run(0.1);
    }
    EXPECT_EQ(heard("shake"), 1 + 4) << "one for each change of direction";
    // A new drag forgets the last direction, so its first movement counts again and three
    // movements give three shakes. No frame passes between them, so shakes need no pause.
    globe.drag_begin({});
    for (const float way : {1.0f, -1.0f, 1.2f}) {
        ToyTouch upright = flick(way);
        std::swap(upright.velocity.x, upright.velocity.y);
        globe.drag(upright);
    }
    EXPECT_EQ(heard("shake"), 1 + 4 + 3) << "and up and down";
    EXPECT_GT(globe.airborne(), tapped + 10);
    globe.cancel(PlayToy::Reason::MODAL);
    EXPECT_TRUE(globe.active()) << "a page over the room does not stop the snow";
    EXPECT_LT(settle_s(), 20.0);
    // Once after the tap and once after both drags together. The cancel in between neither ends
    // the snowfall nor counts as settling.
    EXPECT_EQ(heard("settle"), 2);
    EXPECT_FALSE(globe.processing());
    const auto& flakes = globe.find_below<BatchNode>("Snow")->copies();
    const auto on_top = std::ranges::count_if(
        flakes, [](const auto& one) { return one.place.origin.flat().length() < 0.03f; });
    EXPECT_GT(on_top, 5) << "it does not all lie in a ring round the hill";
}

TEST_F(Toys, ATopSpinsAsItWasFlickedStaggersAndFalls) {
    SpinningTop& top = make_toy<SpinningTop>("spinning_top");
    // Returns how long the top stays up after a flick, to a tenth of a second. No drag_end is
    // needed: the second movement has already set it going.
    const auto spun_s = [&](float speed) {
        top.drag_begin({});
        top.drag(flick(speed));
        top.drag(flick(speed));  // whips once
        double seconds = 0.0;
        for (; top.active(); seconds += 0.1)
            run(0.1);
        return seconds;
    };
    const double soft = spun_s(0.5f);
    EXPECT_EQ(heard("whip"), 1);
    // A flick five times as fast has to last at least two seconds longer.
    EXPECT_GT(spun_s(2.5f), soft + 2.0);
    EXPECT_GT(heard("knock"), 2);
    EXPECT_EQ(heard("fall"), 2);
    top.tap({});
    // Read before any frame has passed, since the spin fades with time. The same tap on a turning
    // top, half a second later, makes it fall.
    EXPECT_NEAR(top.turning(), 25.0f, 0.1f);
    run(0.5);
    top.tap({});
    EXPECT_EQ(top.phase(), SpinningTop::Phase::FALL) << "a finger stops it";
}

TEST_F(Toys, AMusicBoxPlaysWhatWasWoundAndGoesOnWhereItWasShut) {
    MusicBox& box = make_toy<MusicBox>("music_box");
    // The crow winds 64 / 3 = 21.33 beats, and this is the whole supply for the rest of the test.
    EXPECT_TRUE(box.crow_use());  // a third of a tune
    run(5.0);
    const int played = heard("note");
    EXPECT_GT(played, 4);
    // Read before the lid is shut and compared straight after it opens again, without a frame
    // between, so the two must be equal.
    const float beat = box.beat();
    box.tap({});
    run(1.0);
    EXPECT_FALSE(box.active());
    EXPECT_EQ(heard("note"), played);
    box.tap({});
    EXPECT_FLOAT_EQ(box.beat(), beat);
    run(60.0);
    EXPECT_FALSE(box.active()) << "its spring has run down";
    // The count ends where the first winding ends. Shutting the lid has cost no beats, and opening
    // it has wound none on.
    EXPECT_NEAR(box.beat(), 64.0f / 3.0f, 0.1f);

    // The third of a tune expected above holds for each tune only while they all last 64 beats.
    for (const MusicBox::Tune& tune : MusicBox::read_tunes()) {
        EXPECT_FLOAT_EQ(tune.length(), 64.0f) << tune.name;
        for (const MusicBox::Note& note : tune.notes)
            EXPECT_TRUE(note.midi >= 55 && note.midi <= 84) << tune.name;
    }
}

TEST_F(Toys, APictureStaysAskewAndANewOneSlidesIn) {
    PlayerLife life;
    // The stand sits below a node called polaroid, the same word that is the key in frame_bindings
    // further down. The names have to match for the stand to find its photo.
    SpaceNode& frame = life.tree->root().make<SpaceNode>("polaroid");
    frame.add(make_model(std::string("assets/generated/play_toys/photo_stand")));
    PhotoStand& stand = frame.make<PhotoStand>("Stand");
    stand.setup();
    stand.bind(*life.session);
    std::vector<std::string> heard;
    stand.hit.connect([&](const std::string& kind, float) { heard.push_back(kind); });

    // total is measured from the start of the drag. -0.05 leaves a skew of 0.07, and the far
    // longer second drag leaves no trace because it ends as cancelled.
    stand.drag_begin({});
    stand.drag({.total = {-0.05f, 0.0f}});
    stand.drag_end({}, false);
    stand.drag_begin({});
    stand.drag({.total = {1.0f, 0.0f}});
    stand.drag_end({}, true);
    EXPECT_FLOAT_EQ(stand.skew(), 0.07f) << "a call took the second one away";

    life.set("collection", "photos",
             Json::object({{"p1", Json::object({{"width", 8}, {"height", 8}, {"added_at", 9}})},
                           {"p2", Json::object({{"width", 8}, {"height", 8}, {"added_at", 9}})},
                           {"p3", Json::object({{"width", 8}, {"height", 8}, {"added_at", 9}})}}));
    // Whoever frames the photos hangs each new print after the profile has changed.
    SpaceNode& card = *frame.find_below<SpaceNode>("CardPivot");
    // Each print gets a new, empty mesh, so comparing pointers tells which picture is on the card.
    // The returned mesh is what the test later looks for there.
    const auto bind = [&](const char* photo) {
        life.set("collection", "frame_bindings", Json::object({{"polaroid", photo}}));
        if (Node* old = card.find("PersonalPhoto"))
            card.take(*old);
        auto& print = card.make<MeshNode>("PersonalPhoto");
        print.set_mesh(std::make_shared<Mesh>());
        return print.mesh();
    };
    const auto run = [&](double seconds) {
        for (int frame_no = 0; frame_no < std::lround(seconds * 60.0); ++frame_no)
            life.tree->frame(1.0 / 60.0);
    };
    // Looks the node up anew each time, because bind() replaces it.
    const auto on_card = [&] { return card.find<MeshNode>("PersonalPhoto")->mesh(); };
    const MeshRef first = bind("p1");
    run(0.5);
    // With no picture there before, nothing slides out. The list holds this alone, so the drags
    // above were silent too.
    EXPECT_THAT(heard, testing::ElementsAre("slide_in"));
    EXPECT_TRUE(stand.active());
    const MeshRef second = bind("p2");
    run(0.1);
    // The node is already the new one and yet shows the old mesh: the stand puts that back until
    // it has slid out, and by 0.4 seconds the new one is there.
    EXPECT_EQ(on_card(), first) << "the old one slides out first";
    run(0.3);
    EXPECT_EQ(on_card(), second);
    const MeshRef third = bind("p3");
    run(0.1);
    // Cuts the change short after 0.1 seconds. The newest picture must be on the card at once, as
    // no frame follows to finish the slide.
    stand.cancel(PlayToy::Reason::PUT_AWAY);
    EXPECT_EQ(on_card(), third);
}

TEST_F(Toys, ACushionIsPattedPlumpAfterSomebodySatOnIt) {
    SoftCushion& cushion = tree.root().make<SoftCushion>("Cushion");
    cushion.add(make_model(std::string("assets/generated/props/cushion_nest_01")));
    CushionToy& toy = cushion.make<CushionToy>("CushionToy");
    toy.setup();
    std::vector<float> pats;
    toy.hit.connect([&](const std::string& kind, float strength) {
        if (kind == "pat")
            pats.push_back(strength);
    });
    // The tap while somebody sits does nothing: pats holds three values at the end for four taps.
    cushion.set_occupied(true);
    toy.tap({});
    cushion.set_occupied(false);
    run(1.0);
    EXPECT_FLOAT_EQ(toy.slump(), 1.0f) << "the dent stays";
    toy.tap({});
    run(0.5);
    // One pat takes the slump from 1.0 to 0.4, and the next brings it to 0.
    EXPECT_NEAR(toy.slump(), 0.4f, 0.01f);
    toy.tap({});
    run(1.5);
    toy.tap({});
    // The second pat comes half a second after the first and is stronger, 0.69. The third comes
    // 1.5 seconds later and is back at 0.57.
    EXPECT_THAT(pats, testing::Pointwise(testing::FloatNear(0.001f), {0.57f, 0.69f, 0.57f}));
    EXPECT_FLOAT_EQ(toy.slump(), 0.0f);
}

TEST_F(Toys, ALeafOfTheFlipBookGoesWhereItIsLetGo) {
    FlipBook& book = make_toy<FlipBook>("flip_book");
    book.tap({.local = {-0.05f, 0.0f, 0.0f}});
    EXPECT_FALSE(book.active()) << "nothing lies before the first page";

    // Takes the right-hand leaf at 0.08 and lets it go at to. With no speed the side decides: 0.06
    // falls back and -0.05 turns. A speed of -1 turns it even from 0.06, and a cancelled drag
    // never does. Half a second lets the leaf land before page() is read.
    const auto pull = [&](float to, float speed, bool cancelled = false) {
        book.drag_begin({.local = {0.08f, 0.0f, 0.0f}});
        book.drag({.local = {to, 0.0f, 0.0f}, .speed = 0.1f});
        book.drag_end({.velocity = {speed, 0.0f}}, cancelled);
        run(0.5);
        return book.page();
    };
    EXPECT_EQ(pull(0.06f, 0.0f), 0) << "it falls back";
    EXPECT_EQ(pull(-0.05f, 0.0f), 1);
    EXPECT_EQ(pull(0.06f, -1.0f), 2) << "a flick wins";
    EXPECT_EQ(pull(-0.05f, 0.0f, true), 2) << "a call came";

    // Twenty taps in one second, begun on page 2. page() must stop at the last index however many
    // are left over.
    for (int tap = 0; tap < 20; ++tap) {  // faster than a leaf falls
        book.tap({.local = {0.05f, 0.0f, 0.0f}});
        run(0.05);
    }
    run(1.0);
    EXPECT_EQ(book.page(), FlipBook::PAGES - 1);
    EXPECT_TRUE(book.active());
    run(3.0);
    EXPECT_FALSE(book.active() || book.processing());
    EXPECT_TRUE(book.crow_use());
    EXPECT_TRUE(book.by_crow);
    // Hidden while the crow's leaf is in the air. The book must be at rest without another frame,
    // and the page must not have changed.
    book.set_visible(false);
    EXPECT_FALSE(book.active());
    EXPECT_EQ(book.page(), FlipBook::PAGES - 1) << "the leaf that moved fell back";
}

TEST_F(Toys, AsManyBirdsFlyOffAsWereLetGo) {
    NewtonCradle& cradle = make_toy<NewtonCradle>("newton_cradle");
    // A ray from in front of the toy straight back, so x and y say where the finger meets it.
    const auto finger = [](float x, float y) {
        return ToyTouch{.ray_from = {x, y, 1.0f}, .ray_way = {0.0f, 0.0f, -1.0f}};
    };
    // Seizes bird 3 and pulls outwards. Bird 4 hangs further out and goes along at the same angle,
    // while bird 2 stays.
    cradle.drag_begin(finger(0.034f, 0.052f));
    cradle.drag(finger(0.15f, 0.09f));
    EXPECT_GT(cradle.angle(4), 0.5f);
    EXPECT_FLOAT_EQ(cradle.angle(3), cradle.angle(4));
    EXPECT_FLOAT_EQ(cradle.angle(2), 0.0f);
    EXPECT_FALSE(cradle.crow_use()) << "while the player holds them";
    cradle.drag_end({}, false);
    // Taken right after the release. 27 frames later one blow has passed it on: two birds swing
    // out at the other end and 0.88 of the swing is left.
    const float swing = cradle.swing();
    run(0.45);
    EXPECT_LT(cradle.angle(0), -0.4f);
    EXPECT_FLOAT_EQ(cradle.angle(1), cradle.angle(0));
    EXPECT_FLOAT_EQ(cradle.angle(4), 0.0f);
    EXPECT_NEAR(cradle.swing(), swing * 0.88f, 0.001f);
    run(25.0);
    EXPECT_FALSE(cradle.active() || cradle.processing());
    EXPECT_GT(heard("clack"), 20);

    cradle.tap(finger(-0.05f, 0.05f));
    run(0.2);
    EXPECT_LT(cradle.angle(0), 0.0f);
    // Hidden 0.2 seconds after the tap, while bird 0 is still out to the left.
    cradle.set_visible(false);
    run(1.0);
    EXPECT_FALSE(cradle.active()) << "put away before it was let go";
}
