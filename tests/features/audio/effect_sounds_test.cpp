/*
 * Checks the sounds of stones, beanbag, calendar, harvest, watering, switches, tin and tea against
 * the log. Stage nodes play the senders, so a test emits a signal, or calls a module's handler
 * directly, and lets time pass with run(). Senders are put into the tree before the module that
 * hears them is bound. What counts is often what is not logged: repeats that come too soon, and
 * later parts of a sequence that has been broken off.
 */
#include <gmock/gmock.h>

#include "features/audio/beanbag_audio.h"
#include "features/audio/calendar_audio.h"
#include "features/audio/harvest_audio.h"
#include "features/audio/room_sfx_audio.h"
#include "features/audio/stone_audio.h"
#include "features/audio/tea_audio.h"
#include "features/audio/tin_audio.h"
#include "features/audio/watering_audio.h"
#include "features/garden/garden_service.h"
#include "features/window/opened_window.h"
#include "features/window/window_signals.h"
#include "platform/tree/scene_tree.h"
#include "room/light_switch.h"
#include "sound_stage.h"

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

struct StageHarvest final : Node, HarvestSignals {};
struct StageWatering final : Node, WateringSignals {};
struct StageDoll final : Node, WeatherDollWish {};
// One node plays both tea interfaces, so a test can pass the same table for both arguments of
// TeaAudio::bind().
struct StageTea final : Node, TeaSessionSignals, CrowTeaSignals {};
struct StageSwitch final : SpaceNode, LightSwitch {
    [[nodiscard]] SpaceNode* switch_node() override { return this; }
};
struct StageCurtain final : SpaceNode, MovedCurtain {
    [[nodiscard]] float amount() const override { return 0.0f; }
};
struct StageWindow final : SpaceNode, OpenedWindow {
    [[nodiscard]] float open_amount() const override { return 0.0f; }
};

// The real sounds in a room whose time moves only when asked.
class EffectsTest : public testing::Test {
protected:
    EffectsTest() { sound.keep_log(true); }

    template <typename T>
    T& listen() {
        T& module = gameplay.make<T>("Sounds");
        // Modules differ in whether bind() takes the gameplay by reference or by pointer, and only
        // the form that fits is compiled. Two frames follow, so that the module has run before the
        // first signal.
        if constexpr (requires { module.bind(gameplay); })
            module.bind(gameplay);
        else
            module.bind(&gameplay);
        run(0.02);
        return module;
    }
    void run(double seconds) {
        for (int frame = 0; frame < std::lround(seconds * 100.0); ++frame) {
            tree.frame(0.01);
            sound.update(0.01);
        }
    }
    // Since the last call: "stone_ding_3", and of takes that are drawn only the group.
    std::vector<std::string> heard(bool takes = false) {
        std::vector<std::string> names;
        for (; seen_ < sound.log().size(); ++seen_) {
            // With takes set, a name like stone_ding_3.ogg becomes stone_ding_3; without it,
            // digits and underscores at the end go too, leaving stone_ding. A name with no slash
            // is kept whole, as npos + 1 is 0.
            std::string name = sound.log()[seen_].name;
            name = name.substr(name.rfind('/') + 1);
            name = name.substr(0, name.find('.'));
            if (!takes)
                name = name.substr(0, name.find_last_not_of("_0123456789") + 1);
            names.push_back(name);
        }
        return names;
    }
    [[nodiscard]] const PlayedSound& last() const { return sound.log().back(); }

    SoundSystem sound{{.pace = SoundOptions::Pace::FRAMES}};
    SceneTree tree;
    StageGameplay& gameplay = tree.root().make<StageGameplay>("Gameplay");

private:
    std::size_t seen_ = 0;
};

}  // namespace

TEST_F(EffectsTest, DropsClimbALadderThatBeginsAgainAfterAPause) {
    StoneAudio& stones = listen<StoneAudio>();
    // Drops fall at 0, 0.3, 0.32, 0.62 and 2.12 s. The third comes 0.02 s after the second, is not
    // heard and does not use up a rung; the fifth starts again after a pause of 1.5 s.
    for (const double wait_s : {0.3, 0.02, 0.3, 1.5, 0.2}) {
        stones.on_received();
        run(wait_s);
    }
    EXPECT_THAT(heard(true),
                ElementsAre("stone_ding_1", "stone_ding_2", "stone_ding_3", "stone_ding_1"));
    for (int stone = 0; stone < 3; ++stone) {
        // Three stones condense: the first is heard as the arrival itself, and the ladder begins
        // at 1 only with the second.
        stones.on_condense();
        run(0.2);
    }
    EXPECT_THAT(heard(true), ElementsAre("stone_arrive", "stone_ding_1", "stone_ding_2"));
}

TEST_F(EffectsTest, TheRitualRunsUpToItsBellUnlessItIsSkipped) {
    StoneAudio& stones = listen<StoneAudio>();
    stones.on_stone_start();
    run(0.5);
    stones.on_stone_skip();
    // Long enough for a run that went on to be noticed: the steps not yet played must fall away
    // with the skip.
    run(2.0);
    EXPECT_THAT(heard(true), ElementsAre("stone_run_1", "stone_run_2", "stone_run_3"));
    stones.on_stone_start();
    run(2.7);
    stones.on_stone_bell();
    EXPECT_THAT(heard(), SizeIs(13));
    EXPECT_TRUE(last().name.ends_with("stone_bell.ogg"));
}

TEST_F(EffectsTest, AQuietHourEndsWithTwoStrokes) {
    listen<StoneAudio>().on_focus_end();
    EXPECT_THAT(heard(true), ElementsAre("stone_bell"));
    run(3.0);
    EXPECT_THAT(heard(true), ElementsAre("stone_bell"));
}

TEST_F(EffectsTest, AKneadedBeanbagMurmursAndFallsSilent) {
    BeanbagAudio& bag = listen<BeanbagAudio>();
    bag.on_press(1.0f);
    run(0.03);
    bag.on_press(1.0f);
    EXPECT_THAT(heard(), ElementsAre("bean_plop", "bean_rustle"));
    bag.on_squeeze(0.5f, 1.0f);
    run(0.12);
    const auto* loop = bag.find<SoundPlayer>("bean_loop");
    EXPECT_NEAR(loop->gain(), 0.9f, 1e-4f);
    EXPECT_NEAR(loop->pitch(), 1.1f, 1e-4f);
    // The release itself logs nothing at 0.05; the one entry is the loop begun by the squeeze,
    // which then has 0.5 s to stop.
    bag.on_release(0.05f);
    EXPECT_THAT(heard(), ElementsAre("bean_loop"));
    run(0.5);
    EXPECT_FALSE(loop->playing());
}

TEST_F(EffectsTest, AQuickSecondTearSilencesTheFirst) {
    CalendarAudio& calendar = listen<CalendarAudio>();
    calendar.on_tear(0.1f);
    EXPECT_NEAR(last().gain, 0.52f, 1e-3f);
    run(0.1);
    // The first tear is still curling at 0.1 s; its own calendar_tear must be dropped, or two
    // would be heard at the end.
    calendar.on_tear(1.0f);
    run(0.5);
    EXPECT_THAT(heard(), ElementsAre("calendar_curl", "calendar_curl", "calendar_tear"));
}

TEST_F(EffectsTest, AHarvestIsHeardPullByPull) {
    auto& harvest = tree.root().make<StageHarvest>("Harvest");
    harvest.join_group(HarvestSignals::GROUP);
    auto& doll = tree.root().make<StageDoll>("WeatherDoll");
    listen<HarvestAudio>();
    harvest.grabbed.emit(0);
    harvest.pulled.emit({});
    run(0.2);
    harvest.pod_flown.emit(0);
    harvest.pod_flown.emit(30);
    harvest.finished.emit();
    EXPECT_THAT(heard(), ElementsAre("harvest_grab", "harvest_pop", "harvest_crumbs", "harvest_pod",
                                     "harvest_pod", "harvest_done"));
    doll.asked.emit("rain");
    EXPECT_FLOAT_EQ(last().gain, 0.9f);
    doll.asked.emit("");
    EXPECT_FLOAT_EQ(last().gain, 0.5f);
    // The test itself makes only HarvestAudio, yet these three groups must have a member in the
    // tree after its bind().
    for (const char* group : {"stone_audio", "beanbag_audio", "calendar_audio"})
        EXPECT_TRUE(tree.first(group)) << group;
}

TEST_F(EffectsTest, TheSprayFollowsTheCanAndDropsDoNotCrowd) {
    auto& can = tree.root().make<StageWatering>("Watering");
    can.join_group(WateringSignals::GROUP);
    const WateringAudio& water = listen<WateringAudio>();
    const auto* soft = water.find<SoundPlayer>("water_spray_soft");
    const auto* full = water.find<SoundPlayer>("water_spray_full");
    const auto spray = [&](float rate) {
        // The rate is sent anew in each frame for 1.2 s, so the gains can settle. Both 0.25 and
        // 0.75 lie midway in their half of the range, and the layer that is rising there stands at
        // 0.616 either way.
        for (int frame = 0; frame < 120; ++frame) {
            can.spraying.emit(rate);
            run(0.01);
        }
    };
    spray(0.25f);
    EXPECT_NEAR(soft->gain(), 0.616f, 0.01f);
    EXPECT_EQ(full->gain(), 0.0f);
    spray(0.75f);
    EXPECT_NEAR(soft->gain(), 1.0f, 0.01f);
    EXPECT_NEAR(full->gain(), 0.616f, 0.01f);
    heard();
    for (int drop = 0; drop < 10; ++drop) {
        can.drop_landed.emit({0.1f, 0.8f, 0.0f});
        run(0.04);
    }
    EXPECT_THAT(heard(), SizeIs(5)) << "one in two: they would crowd";
    can.finished.emit(GardenResult{});
    EXPECT_THAT(heard(), ElementsAre("water_finish"));
    run(2.0);
    EXPECT_FALSE(soft->playing() || full->playing());
}

TEST_F(EffectsTest, SwitchesSashesAndCurtainsAnswerOnce) {
    auto& lamp = tree.root().make<Node>("Lamp").make<StageSwitch>("Controller");
    auto& lights = tree.root().make<Node>("LightingRig").make<StageSwitch>("RoomLights");
    auto& window = tree.root().make<StageWindow>("Window");
    window.join_group("mossglade_window");
    auto& left = tree.root().make<StageCurtain>("Left");
    auto& right = tree.root().make<StageCurtain>("Right");
    left.join_group("mossglade_curtain");
    right.join_group("mossglade_curtain");
    listen<RoomSfxAudio>();
    run(1.1);

    lamp.toggled.emit(true);
    lights.toggled.emit(true);
    EXPECT_THAT(heard(), ElementsAre("switch_on")) << "one hand has turned both";
    // Only two of the five amounts sound: 0.01 is still shut, 0.5 opens, 0.3 and 0.8 are moves of
    // an open window, and 0.02 shuts it.
    for (const float amount : {0.01f, 0.5f, 0.3f, 0.8f, 0.02f})
        window.open_changed.emit(amount);
    EXPECT_THAT(heard(), ElementsAre("window_open", "window_close"));
    left.curtain_moved.emit(0.005f);
    EXPECT_THAT(heard(), IsEmpty());
    left.curtain_moved.emit(0.2f);
    right.curtain_moved.emit(0.2f);
    EXPECT_THAT(heard(), ElementsAre("curtain_slide"));

    gameplay.chosen["sound_enabled"] = false;
    lamp.toggled.emit(false);
    EXPECT_THAT(heard(), IsEmpty());
}

TEST_F(EffectsTest, TheRoomIsHeardThroughTheTinUntilOneIsInIt) {
    auto& tin = listen<TinAudio>();
    const Mixer& mixer = sound.mixer();
    // Looks for the last filter of the bus at every call, as the number may differ once the tin is
    // gone.
    const auto clear_hz = [&] {
        const int crow = mixer.find_bus("Crow");
        return mixer.cutoff(crow, mixer.filter_count(crow) - 1);
    };
    tin.listen_from(0.0f);
    EXPECT_LT(clear_hz(), 1500.0f);
    tin.on_shake(0.3f);
    tin.on_answer();
    EXPECT_THAT(heard(), ElementsAre("tin_shake", "tin_wang"));
    tin.listen_from(0.5f);
    EXPECT_GT(clear_hz(), 3000.0f);
    tin.free_later();  // whoever erases their room in the middle of it
    // Gives the freed node frames in which to go; tin is not to be touched from here on.
    run(0.1);
    EXPECT_GT(clear_hz(), 18000.0f);
}

TEST_F(EffectsTest, TeaIsPouredDrunkAndStirred) {
    auto& table = tree.root().make<StageTea>("TeaTable");
    auto& tea = table.make<TeaAudio>("TeaAudio");
    tea.bind(table, &gameplay, &table);

    table.tap.emit(0.7f);
    run(0.05);
    table.tap.emit(0.7f);
    run(0.15);
    table.tap.emit(0.3f);
    EXPECT_THAT(heard(), ElementsAre("tea_tap")) << "the others came too soon";

    table.sip_start.emit();
    run(1.0);
    table.sip_end.emit();
    run(2.0);
    EXPECT_THAT(heard(), ElementsAre("tea_warm", "tea_sip", "tea_swallow", "tea_exhale"));
    table.sip_start.emit();
    run(12.0);
    // Empties the list after 12 s, so that the swallow must come from the next four, with the sip
    // still held.
    heard();
    run(4.0);
    EXPECT_THAT(heard(), testing::Contains("tea_swallow")) << "a long sip is heard to its end";
    table.sip_end.emit();
    run(2.0);
    heard();

    table.pour_start.emit(TeaCup::CROW);
    // The 0.2 s end before the stream sounds, so neither loops nor drips may follow.
    run(0.2);
    table.pour_end.emit(TeaCup::CROW, false);
    run(1.5);
    EXPECT_THAT(heard(), IsEmpty()) << "the stream never reached the cup";

    table.pour_start.emit(TeaCup::CROW);
    table.pour_level.emit(TeaCup::CROW, 1.0f);
    // The crow's cup is being filled, so the player's level of 0 must not pull the pitch down from
    // 1.45 * 2.378, about 3.45.
    table.pour_level.emit(TeaCup::PLAYER, 0.0f);
    run(1.0);
    EXPECT_NEAR(tea.find<SoundPlayer>("tea_pour_tone_loop")->pitch(), 1.45f * 2.378f, 0.01f);
    table.pour_end.emit(TeaCup::CROW, true);
    run(1.0);
    EXPECT_THAT(heard(), ElementsAre("tea_pour_stream_loop", "tea_pour_tone_loop", "tea_pour_drip",
                                     "tea_pour_drip"));
}
