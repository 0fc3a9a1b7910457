/*
 * Puts records on by touching their sleeves and turns the phone while they play, checking the
 * title, the toast and the crow's bubble around the list. The device and the sound are bases ahead
 * of the room, so they exist before it is built and outlive it. Each test begins with the record
 * player already looked at closely.
 */
#include "features/record_player/record_songs.h"

#include "features/record_player/record_player.h"
#include "features/talk_scenes/room_director.h"
#include "features/ui/world_ui.h"
#include "living_room.h"
#include "platform/canvas/label.h"
#include "platform/device/device.h"
#include "room/inspection.h"

namespace {

constexpr Vec2 UPRIGHT{390.0f, 844.0f}, LYING{844.0f, 390.0f};

struct Phone : RoomWithSound {
    Phone() {
        use_device(&device);
        hold(UPRIGHT);
    }
    // The device dies with this object, so the pointer handed out must not outlast it.
    ~Phone() { use_device(nullptr); }
    void hold(Vec2 points) {
        Screen screen = device.screen();
        screen.visible = true;
        screen.window = points;
        device.set_screen(screen);
    }
    Device device;
};

class Sleeves : public testing::Test, protected Phone, protected PlayedRoom {
protected:
    Sleeves() : PlayedRoom({.tool_run = true, .screen = UPRIGHT, .frame_s = 1.0 / 30}) {
        know_player();
        look_closely();
    }
    void look_closely() {
        room->find_below<Inspection>("Inspection")->activate(RecordPlayer::TARGET);
        run(2.0);
    }
    void turn(Vec2 points) {
        hold(points);
        tree->resize(points, points);
        run(0.5);
    }
    [[nodiscard]] Control& sleeve(const std::string& style) const {
        return *tree->root().find_below<Control>("Cover_" + style);
    }
    [[nodiscard]] Vec2 middle_of(const std::string& style) const {
        return sleeve(style).to_screen() * (sleeve(style).size() / 2.0f);
    }
    [[nodiscard]] std::string title() const { return root().find_below<Label>("Title")->text(); }
    [[nodiscard]] Control& root() const { return *tree->root().find_below<Control>("RecordSongs"); }

    // Looked up after the bases are built and before the constructor's body runs, so the room must
    // already hold the player by then.
    RecordPlayer& record = *tree->root().find_below<RecordPlayer>(RecordPlayer::NODE);
};

}  // namespace

TEST_F(Sleeves, ATouchPutsItsRecordOnAndTheScreenMayTurn) {
    ASSERT_TRUE(record.songs->showing());
    EXPECT_LT(gameplay->director->bubble->lowest, 0.9f) << "the crow's words keep clear";
    tap(middle_of("lounge_jazz"));
    // The second touch has to be dropped, not queued: three seconds later lounge_jazz is still the
    // style.
    tap(middle_of("swing_jazz"));  // its hands are full
    run(3.0);
    EXPECT_EQ(record.style_id(), "lounge_jazz");
    EXPECT_TRUE(record.playing() && !record.busy());
    EXPECT_EQ(title(), "省电");
    gameplay->ui->toast("没有保存成功，请再试一次。");
    run(0.5);
    const auto& toast = *tree->root().find_below<Control>("Toast");
    // The toast may reach at most 4 units below the title's upper edge: with the title at 600 it
    // must end before 604.
    EXPECT_LT(toast.screen_rect().end().y,
              root().find_below<Label>("Title")->screen_rect().position.y + 4);

    record.select_style("rain_tape");
    run(3.0);
    turn(LYING);
    // Lying down, the title has the artist beside it; upright, it is the song alone.
    EXPECT_EQ(title(), record.track()->title + " · " + record.track()->artist);
    turn(UPRIGHT);
    EXPECT_EQ(title(), record.track()->title);
    EXPECT_LT(middle_of("rain_tape").x, tree->content_size().x) << "the one that plays is in sight";

    room->find_below<Inspection>("Inspection")->return_to_room();
    run(1.5);
    EXPECT_FALSE(root().visible());
    EXPECT_EQ(gameplay->director->bubble->lowest, 1.0f);
}
