/*
 * Drives the animator on the crow's real manifest and model and checks how clips follow one
 * another. The first tests compare the names in the manifest with what the model has. The others
 * start clips, sequences or breaths, advance time with run or single frames, and judge current(),
 * the clip position and the signals. Several of them change the animator's manifest first, to set
 * up a case the shipped data need not contain.
 */
#include "crow_stage.h"

#include <gmock/gmock.h>

#include "platform/space/visual.h"

using testing::Contains;
using testing::ElementsAre;
using testing::Not;

TEST_F(CrowStage, KnowsEveryClipOfItsManifest) {
    const CrowManifest& manifest = animator->manifest;
    for (const CrowClip& clip : manifest.clips) {
        SCOPED_TRACE(clip.id);
        // Clips of other layers are exempt; only those of the base layer must be found by the
        // animator.
        EXPECT_TRUE(clip.layer != "base" || animator->has_clip(clip.id));
        EXPECT_TRUE(clip.next.empty() || animator->has_clip(clip.next));
        // A clip that does not loop begins to fade before its end, by 0.25 s unless it says
        // otherwise. One of 2 s therefore hands over at 1.75 s, and an event has to come before
        // that to be heard. A loop has its full length.
        const float hands_over =
            clip.seconds - (clip.loop ? 0.0f : clip.fade_out_s.value_or(0.25f));
        for (const CrowClip::Event& event : clip.events)
            for (const int frame : event.frames)
                EXPECT_LT(manifest.event_seconds(frame), hands_over) << event.name;
        // A name that begins with '@' is not a clip, so it is not looked up.
        for (const std::string& insert : clip.inserts)
            EXPECT_TRUE(insert[0] == '@' || animator->has_clip(insert)) << insert;
    }
    for (const auto& [action, clip] : manifest.dialogue_actions)
        EXPECT_TRUE(animator->has_clip(clip)) << action;
    // Together with the loop above, this follows a cue word through its action to a clip that
    // exists.
    for (const auto& [word, action] : manifest.cue_words)
        EXPECT_TRUE(manifest.dialogue_actions.contains(action)) << word;
}

// Names that other code looks up in the model.
TEST_F(CrowStage, TheModelHasWhatTheGameLooksFor) {
    const Rig& rig = animator->skeleton_node()->rig();
    for (const char* bone :
         {"root", "body", "head", "neck.front", "look_target", "bag", "tail", "foot.L", "eye.L",
          "pupil.L", "wing.L", "wing_flex1.L", "wing_flex2.L", "wing_flex2.R"})
        EXPECT_GE(rig.find(bone), 0) << bone;
    for (const auto& [bone, share] : animator->manifest.runtime.neck)
        EXPECT_GE(rig.find(bone), 0) << bone;
    for (const char* part :
         {"white", "black", "closed", "smile", "comfy", "blush", "water", "star"})
        for (const char* side : {"L", "R"}) {
            const std::string mesh = std::string("eye_") + part + "_" + side;
            EXPECT_NE(crow->find_below<MeshNode>(mesh), nullptr) << mesh;
        }
    EXPECT_NE(crow->find_below<MeshNode>("Sphere*"), nullptr);
    EXPECT_NE(crow->find_below<MeshNode>("body"), nullptr);
}

TEST_F(CrowStage, AClipHandsOverToWhatFollowsIt) {
    std::vector<std::string> finished;
    // When the signal arrives, current() already names the follower, so each entry holds both
    // sides of the change.
    animator->clip_finished.connect(
        [&](const std::string& clip) { finished.push_back(clip + " > " + animator->current()); });
    ASSERT_TRUE(animator->play("sit_down"));
    // The change has to fall between 0.3 and 0.2 s before the end of the clip, not at the end
    // itself.
    run(animator->manifest.seconds("sit_down") - 0.3f);
    EXPECT_EQ(animator->current(), "sit_down");
    run(0.1f);
    EXPECT_EQ(animator->current(), "sit_idle");
    run(12.0f);
    EXPECT_THAT(finished, ElementsAre("sit_down > sit_idle")) << "a loop goes on";
    EXPECT_FALSE(animator->play("moonwalk"));
    EXPECT_EQ(animator->current(), "sit_idle");
}

TEST_F(CrowStage, EachEventIsHeardOnce) {
    std::vector<std::string> heard;
    animator->clip_event.connect(
        [&](const std::string&, const std::string& event) { heard.push_back(event); });
    animator->play("hop");
    // 24 times 0.04 s is 0.96 s. If play began the clip anew each time, it would never get beyond
    // its first 0.04 s and the later events would be missing.
    for (int times = 0; times < 24; ++times) {
        animator->play("hop");  // asked for again and again, it just goes on
        run(0.04f);
    }
    EXPECT_THAT(heard, ElementsAre("takeoff", "touchdown", "landed"));

    heard.clear();
    animator->play("walking");
    run(3.6f);  // twice round: seven steps of both feet, the first at frame 0
    EXPECT_EQ(std::ranges::count(heard, "foot_down.R"), 7);
    EXPECT_EQ(std::ranges::count(heard, "foot_down.L"), 6);
}

TEST_F(CrowStage, GetsUpFromItsBackFirstAndForgetsNothing) {
    animator->manifest.sequences["tidy"] = {"shake", "preen", "peck"};
    animator->play("cushion_belly_roll");
    run(4.0f);
    ASSERT_EQ(animator->current(), "cushion_belly_sleep");
    // The lead-in is the time the crow needs to get off its back before a wanted clip can begin.
    EXPECT_FLOAT_EQ(animator->lead_in_seconds(), animator->manifest.seconds("cushion_belly_rise"));

    std::vector<std::string> played;
    // Notes the follower of each finished clip. The list therefore starts with shake, which comes
    // after the rise, and ends with the idle clip after peck.
    animator->clip_finished.connect(
        [&](const std::string&) { played.push_back(animator->current()); });
    ASSERT_TRUE(animator->play_action("tidy"));
    EXPECT_EQ(animator->current(), "cushion_belly_rise");
    run(14.0f);
    EXPECT_THAT(played, ElementsAre("shake", "preen", "peck", "idle_still"));

    animator->play_action("tidy");
    // A clip asked for directly drops the rest of the sequence; otherwise preen or peck would
    // still come after it.
    animator->play("stomp");  // somebody else wants it
    run(4.0f);
    EXPECT_EQ(animator->current(), "idle_still");
}

TEST_F(CrowStage, SurvivesAManifestThatNamesClipsItLacks) {
    CrowManifest& manifest = animator->manifest;
    // The missing clip stands first and an existing one second, so going on with the second would
    // be noticed.
    manifest.sequences["broken"] = {"moonwalk", "preen"};
    EXPECT_FALSE(animator->play_action("broken"));
    run(1.0f);
    EXPECT_EQ(animator->current(), "idle_still") << "the rest of it must not follow";

    // Here the clip itself exists and only its follower does not; the crow must then fall back to
    // standing idle.
    std::ranges::find(manifest.clips, "stomp", &CrowClip::id)->next = "moonwalk";
    animator->play("stomp");
    run(3.0f);
    EXPECT_EQ(animator->current(), "idle_still");
}

TEST_F(CrowStage, BreathesToTheBeat) {
    // The beat lasts 2 s but uses only about half a second of the clip, so it runs at roughly a
    // quarter of its speed and then stops there until the next beat.
    animator->breathe_beat("in", 2.0f, "sigh");
    run(1.9f);
    EXPECT_LT(animator->clip_position(), 0.5f) << "half a second of the clip, stretched";
    run(0.4f);
    const float held = animator->clip_position();
    run(0.5f);
    EXPECT_FLOAT_EQ(animator->clip_position(), held) << "waits for the second breath";
    animator->breathe_beat("in2", 1.0f);
    run(1.2f);
    EXPECT_EQ(animator->current(), "breathe_full");
    animator->breathe_beat("out", 4.0f);
    run(3.5f);
    EXPECT_EQ(animator->current(), "breathe_out");

    animator->freeze();
    run(0.1f);
    const float frozen = animator->clip_position();
    run(0.2f);
    EXPECT_FLOAT_EQ(animator->clip_position(), frozen);
    animator->play("preen");
    run(0.2f);
    EXPECT_NEAR(animator->clip_position(), 0.2f, 0.02f) << "playing ends the freeze";
}

TEST_F(CrowStage, PlaysLittleThingsByItselfAndFewerWhenQuiet) {
    animator->inserts_enabled = true;
    std::vector<std::string> picks;
    animator->clip_event.connect([&](const std::string& clip, const std::string& event) {
        if (event == "insert")
            picks.push_back(clip);
    });
    animator->play("sleeping");
    run(240.0f);
    // Six in 240 s means one every 40 s at the least; the quiet crow below may have at most ten,
    // one every 24 s.
    ASSERT_GE(picks.size(), 6u);
    EXPECT_EQ(std::ranges::adjacent_find(picks), picks.end()) << "never the same twice running";

    picks.clear();
    animator->play("idle_still");
    animator->quiet(true);
    run(240.0f);
    EXPECT_LE(picks.size(), 10u);
    EXPECT_THAT(picks, Not(Contains("@peek"))) << "there is no camera, and it must not stare";
}

// Whatever follows whatever, the body never jumps: not by the clips, the tail's mood or the gaze.
TEST_F(CrowStage, TenMinutesOfAnythingWithoutAJump) {
    // The fixed seed gives the same clips and gazes in each run, so a failure can be repeated.
    Random random(7);
    const std::vector<std::string> clips = animator->base_clips();
    const Skeleton& skeleton = *animator->skeleton_node();
    std::vector<Quat> before(skeleton.rig().size());
    float next_s = 0.0f, worst_deg = 0.0f;
    std::string worst, last, now;
    int shown = 0;  // pictures since the last switch
    for (int frame = 0; frame < 10 * 60 * 60; ++frame) {
        // Starts at zero, so the first frame already picks a clip. Gaps from 0.3 to 4 s cut some
        // clips short and let others run on.
        if ((next_s -= 1.0f / 60.0f) <= 0.0f) {
            animator->play(random.pick(clips));
            animator->look_at({random.range(-1, 1), random.range(0, 0.6f), random.range(-1, 1)});
            next_s = random.range(0.3f, 4.0f);
        }
        tree.frame(1.0 / 60.0);
        // Compares names instead of counting calls to play, because a clip also hands over to its
        // follower by itself.
        if (animator->current() != now) {
            last = std::exchange(now, animator->current());
            shown = 0;
        }
        for (int bone = 0; bone < skeleton.rig().size(); ++bone) {
            // The turn since the last frame, as one angle whatever the axis.
            const Quat turn = skeleton.bone_in_world(bone).basis.rotation();
            const float jump = degrees((turn * before[bone].inverse()).angle());
            const bool blinks = skeleton.rig()[bone].name.starts_with("lid");  // whenever it likes
            // Only the first three frames after a change are judged, as a wing may turn faster
            // within a clip. Frame 0 has no earlier pose to compare with.
            if (frame > 0 && shown < 3 && jump > worst_deg && !blinks) {
                worst_deg = jump;
                worst = skeleton.rig()[bone].name + ", " + last + " > " + now;
            }
            // Stored even for frames that are not judged; otherwise the next comparison would span
            // several frames.
            before[bone] = turn;
        }
        ++shown;
    }
    EXPECT_LT(worst_deg, 20.0f) << worst << "; within a clip a beating wing turns twice as fast";
}
