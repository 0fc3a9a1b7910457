/*
 * Plays talks in the whole room and checks that crow, camera and lights are where the words need
 * them. A topic can name a place: the director then keeps it pending until the crow is there, and
 * cues send the crow on or darken the room in the middle of a talk. The tests start topics at the
 * director, let time pass and look at positions and the view. Pointers into the room hold only
 * until it is opened again.
 */
#include <gtest/gtest.h>

#include "core/game_session.h"
#include "features/crow/crow_behavior.h"
#include "features/crow/crow_brain.h"
#include "features/crow/crow_spot.h"
#include "features/crow/crow_tend.h"
#include "features/crow_anim/crow_animator.h"
#include "features/talk_scenes/dark_room.h"
#include "features/talk_scenes/dialogue_dev.h"
#include "features/talk_scenes/room_director.h"
#include "features/talk_scenes/scene_moments.h"
#include "features/talk_scenes/scene_staging.h"
#include "features/touch/world_interactions.h"
#include "platform/device/settings_file.h"
#include "platform/space/camera.h"
#include "platform/space/space_world.h"
#include "room/camera_rig.h"
#include "room/inspection.h"
#include "room/lamp_switch.h"
#include "sky/room_lights.h"
#include "support/played_room.h"

namespace {

// The real room, with a crow that the player knows.
class TalkPlaces : public testing::Test, protected PlayedRoom {
protected:
    // Steps of 1/30 second keep the long waits cheap. A short run comes first, then look_round
    // picks up the parts of the room.
    explicit TalkPlaces(const std::vector<std::string>& switches = {})
        : PlayedRoom(
              {.switches = switches, .tool_run = true, .frame_s = 1.0 / 30}) {  // nobody arrives
        run(0.1);
        look_round();
    }
    // Switches off the crow's own decisions, so that it moves only for the talks, and fetches the
    // pointers. Call it again after open_again, which builds a new room and leaves the old
    // pointers dangling.
    void look_round() {
        gameplay->behavior->brain->enabled = false;
        director = gameplay->director;
        staging = gameplay->first_below<SceneStaging>();
    }
    // Until the talk has begun; its place, seconds later.
    double begin(const std::string& topic) {
        EXPECT_TRUE(director->start_topic(topic)) << topic;
        // Looks every 0.1 seconds and returns the time passed, so a topic that begins at once
        // gives 0. After 30 seconds the test is marked as failed but goes on.
        for (double passed = 0.0; passed < 30.0; passed += 0.1) {
            if (director->current_topic() == topic)
                return passed;
            run(0.1);
        }
        ADD_FAILURE() << topic << " never began";
        return 30.0;
    }

    RoomDirector* director = nullptr;
    SceneStaging* staging = nullptr;
};

class TalkPlacesOnAPhone : public TalkPlaces {
protected:
    TalkPlacesOnAPhone() : TalkPlaces({"--portrait"}) {}
};

}  // namespace

TEST_F(TalkPlaces, AStoryBeginsWhereItBelongs) {
    for (const char* place : {"sill", "tin", "peanut", "you"}) {
        SCOPED_TRACE(place);
        const std::string topic = std::string("story_") + place;
        Json story = Json::parse(R"({"nodes": [{"id": "a", "type": "say", "text": {"zh": "嘎"}},
                                               {"id": "end", "type": "end"}]})")
                         .value;
        // The four stories differ only in this field, so it alone decides where the crow goes.
        story.set("place", place);
        director->content->topics.set(topic, story);
        EXPECT_LT(begin(topic), 15.0);
        EXPECT_TRUE(staging->at_place(place));
        // Nothing may be left pending once the talk has begun.
        EXPECT_EQ(director->place_pending, "");
        director->close();
        run(1.0);
    }
}

TEST_F(TalkPlacesOnAPhone, TheViewTurnsToWhereAStoryWillBegin) {
    CrowBehavior& crow = *gameplay->behavior;
    crow.anchor->set_global_position({-1.1f, 0.71f, 0.42f});  // beside the lamp
    CameraRig& rig = gameplay->inspection->rig();
    // The camera is turned to the crow beside the lamp, away from the place where the story will
    // begin.
    rig.look_at_room_point(crow.position());
    run(2.0);
    const Vec3 home = crow.spots->get_spot("desk.home")->global_position();
    // Without this the last check could pass although the view never turned.
    ASSERT_FALSE(rig.camera->in_view(home));
    director->content->topics.set("tale", Json::parse(R"({"place": "you", "start": "a", "nodes": [
            {"id": "a", "type": "say", "text": {"zh": "嘎"}}, {"id": "end", "type": "end"}]})")
                                              .value);
    ASSERT_TRUE(director->start_topic("tale"));
    // The start was accepted, but the talk is held back until the crow has come. The view must
    // turn during that wait, not after it.
    ASSERT_EQ(director->place_pending, "tale");
    run(1.0);
    EXPECT_TRUE(rig.camera->in_view(home));
}

TEST_F(TalkPlaces, ALineWaitsUntilTheCrowHasLanded) {
    director->content->topics.set("enter", Json::parse(R"({"nodes": [
            {"id": "a", "type": "say", "text": {"zh": "重新进来"}, "cue": "go:sill"},
            {"id": "b", "type": "say", "text": {"zh": "刚到"}}, {"id": "end", "type": "end"}]})")
                                               .value);
    ASSERT_TRUE(director->start_topic("enter"));
    run(3.0);  // the camera has come, the first line shows, and off it goes
    EXPECT_EQ(director->shown_line().text, "重新进来");
    // Both requests come while the crow is still on its way. They must not bring up the second
    // line before it has landed, nor skip that line.
    director->bubble->continue_requested.emit();  // by a hasty player
    director->bubble->continue_requested.emit();
    // Looks every 0.1 seconds for at most 12, as the length of the flight is not fixed; the check
    // below then tells whether the line came.
    for (double passed = 0.0; passed < 12.0 && director->shown_line().text != "刚到"; passed += 0.1)
        run(0.1);
    EXPECT_EQ(director->shown_line().text, "刚到");
    EXPECT_TRUE(staging->at_place("sill"));
}

TEST_F(TalkPlaces, TheFirstStoryShowsWhatItSpeaksOf) {
    know_player();
    // Lets the talk run until the wanted node is current, for at most 60 seconds, and takes the
    // first option at each choice on the way. A choice that is itself the wanted node is left
    // open.
    const auto tell_until = [this](const std::string& node) {
        return until(
            [&] {
                const Json& now = director->runner->current;
                if (now["id"] != node && now["type"] == "choice")
                    director->runner->choose(now["options"][0]["id"].to_text());
                return now["id"] == node;
            },
            60.0);
    };
    // False also when there is no such thing in the room, so a missing node fails the test instead
    // of crashing it.
    const auto shows = [this](const char* thing) {
        const auto* found = room->find_below<SpaceNode>(thing);
        return found && SpaceWorld::main(*tree).camera()->in_view(found->global_position());
    };
    ASSERT_TRUE(director->start_topic("s_onb_3"));
    ASSERT_TRUE(tell_until("pull"));
    // The talk stops here until the peanut is pulled, so the test reports that itself.
    director->runner->notify_event("plant_harvested");
    ASSERT_TRUE(tell_until("sown"));
    const Vec3 beside_planter = gameplay->behavior->position();
    // As if the game had been killed in the middle of the story. The crow must be back within 5 cm
    // of its old position when the story is told again.
    open_again(End::KILLED);
    look_round();
    ASSERT_TRUE(director->start_topic("s_onb_3"));
    ASSERT_TRUE(tell_until("name_2"));
    EXPECT_LT(distance(gameplay->behavior->position(), beside_planter), 0.05f);
    EXPECT_TRUE(shows("Resident2")) << "whom it registers";

    director->close();
    ASSERT_TRUE(director->start_topic("s_onb_4"));
    ASSERT_TRUE(tell_until("button"));
    EXPECT_TRUE(shows("KeepsakeButton"));
    ASSERT_TRUE(tell_until("where"));
    EXPECT_TRUE(shows("TinBox"));
}

TEST_F(TalkPlaces, APlaceThatIsNotThereHoldsNothingUp) {
    // The end node stands first in the list on purpose: "start" decides where the talk begins, not
    // the order.
    director->content->topics.set(
        "lost", Json::parse(R"({"place": "moon", "nodes": [{"id": "end", "type": "end"},
                                {"id": "a", "type": "say", "text": {"zh": "嘎"}}], "start": "a"})")
                    .value);
    EXPECT_TRUE(director->start_topic("lost"));
    // Checked without letting any time pass, so the unknown place may not cause even a short wait.
    EXPECT_EQ(director->current_topic(), "lost");
}

// "The window sill is warm" ends with both on their way there.
TEST_F(TalkPlaces, WhatThePlayerChoseHappensAfterwards) {
    // look_round has switched the brain off, but here the crow must act on a wish of its own
    // accord.
    gameplay->behavior->brain->enabled = true;
    auto& stays = *gameplay->behavior->brain->find<CrowTend>("CrowTend");
    // Sent directly, as a talk would leave it behind at its end.
    director->request_made.emit("stay_sunbathe");
    EXPECT_TRUE(until(
        [&] {
            // Being active is not enough, since the crow may still be on its way; it must have
            // reached the step at one of the two sunny stations.
            return stays.active() && stays.phase == CrowTend::Phase::STEP &&
                   (stays.station_id == "relax.sunbathe" || stays.station_id == "relax.sill");
        },
        40.0));
    run(5.0);
    EXPECT_TRUE(stays.active()) << "it has hardly sat down";
}

TEST_F(TalkPlaces, ADarkSceneThatIsBrokenOffLeavesTheLightAsItWas) {
    auto* lamp = room->find<LampSwitch>("Lamp/Controller");
    auto* lights = room->find<RoomLights>("LightingRig/RoomLights");
    auto* moments = gameplay->first_below<SceneMoments>();
    // Both ways round, because a scene that merely switched everything on at its end would pass
    // with the lights on and fail with them off.
    for (const bool lit : {true, false}) {
        if (lamp->is_on != lit)
            lamp->toggle();
        if (lights->is_on() != lit)
            lights->toggle();
        director->content->topics.set(
            "dark", Json::parse(R"({"nodes": [{"id": "w", "type": "wait", "event": "room_dark",
                                               "cue": "dark_on"},
                                    {"id": "m", "type": "wait", "event": "eyes_moved",
                                     "cue": "eyes_move"},
                                    {"id": "f", "type": "wait", "event": "eyes_found",
                                     "cue": "find_eyes"},
                                    {"id": "s", "type": "say", "text": {"zh": "这儿"}}, {"id": "end", "type": "end"}]})")
                        .value);
        ASSERT_TRUE(director->start_topic("dark"));
        // Time enough for the first two waits, for the darkness and for the moving eyes, to end
        // without the player. The third needs a tap.
        run(6.0);
        EXPECT_TRUE(director->waits_for("eyes_found"));
        EXPECT_TRUE(moments->dark() && !lamp->is_on && !lights->is_on());
        // The saved setting keeps the state from before the scene, although the lights are off
        // now. A game killed in the dark thus starts with the player's own choice.
        EXPECT_EQ(SettingsFile(RoomLights::settings_path()).get("room", "on").to_bool(), lit)
            << "it may be killed now";
        const Camera& camera = *SpaceWorld::main(*tree).camera();
        const auto eyes = room->find<DarkRoom>("SceneDarkRoom")->eye_screen_points(camera);
        ASSERT_FALSE(eyes.empty());
        // A tap 120 above the eyes is taken by the scene, so it reaches nothing else in the room,
        // but it does not count as finding them.
        EXPECT_TRUE(gameplay->interactions->handle_tap(eyes[0] - Vec2{0, 120}));
        EXPECT_TRUE(director->waits_for("eyes_found"));
        if (lit) {
            // Only in the first round, a press and release 60 below the eyes, which is near
            // enough. It goes through the tree, as a real finger would.
            for (const bool down : {true, false}) {
                InputEvent finger{.position = eyes[0] + Vec2{0, 60}, .pressed = down};
                tree->dispatch(finger);
            }
        }
        // Found in the first round, still waiting in the second. The talk is thus broken off at
        // two different points, and both must give the light back.
        EXPECT_NE(director->waits_for("eyes_found"), lit);
        director->close();
        run(5.0);
        EXPECT_FALSE(moments->dark());
        EXPECT_EQ(lamp->is_on, lit);
        EXPECT_EQ(lights->is_on(), lit);
        EXPECT_FALSE(gameplay->behavior->is_moving()) << "the crow is free again";
    }
}

TEST_F(TalkPlaces, DevelopersPlayAChainOfTalksAndSaveNothing) {
    auto& dev = *gameplay->first_below<DialogueDev>();
    EXPECT_FALSE(dev.playable({"", {"bark:no such pool"}}));
    EXPECT_GT(dev.entries().size(), 500u);
    const auto groups = dev.flows();
    // Picked by its position in the list, so a change in the order of the flows can move it. The
    // next line makes sure that it is still one with two parts.
    const DialogueDev::Flow& greeting = groups[0].flows[11];  // murmured first, then told
    ASSERT_TRUE(dev.playable(greeting) && greeting.parts.size() == 2);
    const Json before = gameplay->session->snapshot();
    std::vector<std::string> told;
    director->topic_finished.connect(
        [&](const std::string& topic, DialogueDirector::Status) { told.push_back(topic); });
    EXPECT_TRUE(dev.play_flow(greeting));
    // At most 120 seconds of play. Choices get their first option, questions a short name, and
    // everything else is simply moved on.
    for (int i = 0; i < 600 && told.size() < 2; ++i) {
        run(0.2);
        const Json& now = director->runner->current;
        if (now["type"] == "choice")
            director->runner->choose(now["options"][0]["id"].to_text());
        else if (now["type"] == "input")
            director->runner->submit_input("豆");
        else
            director->runner->advance();
    }
    // Both parts, once each and in the order of the flow.
    EXPECT_EQ(told, greeting.parts);
    // Only the dialogue section is compared, as other parts of the session may change while time
    // passes.
    EXPECT_EQ(gameplay->session->view("dialogue"), before["dialogue"]);
}

TEST_F(TalkPlaces, DevelopersHearAShortLineAlsoFromACrowThatSits) {
    // The crow is put into a sitting animation first, from which the short line must still be
    // heard within 5 seconds.
    gameplay->animator->play("sit_idle", 1.0f, true);
    gameplay->first_below<DialogueDev>()->play_flow({"", {"bark:stay_long"}});
    EXPECT_TRUE(until([this] { return !director->shown_line().text.empty(); }, 5));
    EXPECT_FALSE(director->bark_trial) << "the next line is a real one";
}
