// Plays the crow without a picture and writes down what is heard. docs/sounds.md explains its use.

#include <cmath>
#include <cstdio>
#include <cstdlib>

#include "features/audio/ambience_audio.h"
#include "features/audio/crow_audio.h"
#include "features/audio/music_sources.h"
#include "features/crow_anim/crow_animator.h"
#include "features/dialogue/spoken_words.h"
#include "platform/device/arguments.h"
#include "platform/device/clock.h"
#include "platform/device/folders.h"
#include "platform/figure/skeleton.h"
#include "platform/sound/sound_groups.h"
#include "platform/sound/sound_system.h"
#include "platform/sound/voice_pool.h"
#include "platform/space/camera.h"
#include "platform/tree/scene_tree.h"
#include "sky/outside_vista.h"

namespace {

constexpr const char* USAGE =
    "hear --sound-to=FILE.wav --sound-log=FILE WORD...\n"
    "  a clip of the crow     hop_chain\n"
    "  a stage word           （拍翅膀）\n"
    "  a line that it says    汪？\n"
    "  a small sound          tea/tea_sip\n"
    "  seconds to wait        2.5\n"
    "  the air of a weather   sunny, night, rain, snow and whatever else can be picked\n"
    "Without words it lives for a minute.\n";

constexpr double FRAME_S = 1.0 / 60.0;
constexpr float LOOP_S = 4.0f;  // how long a clip without an end is played

// Goes through play() like words given by hand, so it can mix clips, spoken lines and a stage
// word.
const std::vector<std::string> A_MINUTE = {
    "wake",        "汪。",      "stretch",     "hop_chain",    "look_around",  "今天有雨。",
    "peck",        "preen",     "happy_hop",   "汪汪？",       "tail_startle", "（抖毛）",
    "book_summon", "page_turn", "count",       "book_dismiss", "pickup_start", "carried_drop",
    "shake",       "pet_bliss", "sleep_enter", "sleeping"};

// Takes the place of the dialogue: it holds one line and announces it, and never counts as still
// saying it.
class Speaker final : public Node, public SpokenWords {
public:
    using Node::Node;
    [[nodiscard]] Line shown_line() const override { return {line_, false, false}; }
    [[nodiscard]] bool saying() const override { return false; }
    void say(const std::string& line) {
        // Stored before the signal goes out, so that a listener who asks for shown_line() gets the
        // new line.
        line_ = line;
        line_spoken.emit("say", false);
    }

private:
    std::string line_;
};

class Stage {
public:
    // Builds the crow, camera and speaker before CrowAudio is bound, so that they already stand in
    // the tree at that moment. The outdoors is left out until a weather is asked for.
    explicit Stage(const ModelRef& model) {
        auto& crow = tree_.root().make<SpaceNode>("CrowAnchor").make<SpaceNode>("Crow");
        crow.set_position({0.35f, 0.78f, -0.3f});  // on the desk, a little to the right
        auto figure = make_figure(model);
        figure->set_name("Model");
        crow.add(std::move(figure));
        animator_ = &crow.make<CrowAnimator>("CrowAnimator");

        auto& camera = tree_.root().make<Camera>("Camera");
        camera.set_position({0.0f, 1.46f, 1.8f});
        camera.make_current();
        speaker_ = &tree_.root().make<Speaker>("DialogueDirector");
        gameplay_ = &tree_.root().make<Node>("Gameplay");
        audio_ = &gameplay_->make<CrowAudio>("CrowAudio");
        audio_->bind(*gameplay_);
        voices_ = &tree_.root().make<VoicePool>("Voices", 8);
    }

    // Time passes in fixed frames, 150 of them for 2.5 seconds. The tree goes first, so that
    // sounds begun in a frame are there for the sound system's update of the same frame.
    void run(float seconds) {
        for (int frame = 0; frame < std::lround(seconds / FRAME_S); ++frame) {
            tree_.frame(FRAME_S);
            SoundSystem::current()->update(FRAME_S);
        }
    }

    // The kinds of word are tried in a fixed order and the first that fits wins: a name that is
    // both a weather and a clip is taken as the weather. What fits none of them is spoken as a
    // line.
    void play(const std::string& word) {
        std::printf("%6.2f  %s\n", tree_.time(), word.c_str());
        char* end = nullptr;
        const float wait_s = std::strtof(word.c_str(), &end);
        // Only a word that is a number to its very end is a wait: "2.5" is one, while "2nd" stops
        // at the "n" and is tried as something else.
        if (*end == '\0') {
            run(wait_s);
        } else if (OutsideVista::pick_named(word)) {
            // Takes no time by itself; a wait or another word must follow for the weather to be
            // heard.
            let_in_air(word);
        } else if (animator_->has_clip(word)) {
            animator_->play(word);
            const CrowClip* clip = animator_->manifest.clip(word);
            // A looping clip has no end of its own to wait for.
            run(clip->loop ? LOOP_S : clip->seconds);
        } else if (const std::size_t slash = word.find('/'); slash != std::string::npos) {
            // Splits at the first slash, which stays with the folder: "tea/tea_sip" gives "tea/"
            // and "tea_sip".
            play_small(word.substr(0, slash + 1), word.substr(slash + 1));
        } else if (word.starts_with("（")) {
            // Goes straight to the crow's audio, past the speaker, so no line is shown for it.
            audio_->cue(word);
            run(1.0f);
        } else {
            speaker_->say(word);
            run(1.5f);
        }
    }

private:
    void play_small(const std::string& folder, const std::string& group) {
        // Lives until the run below is over, and is gathered afresh for each word.
        SoundGroups sounds;
        sounds.gather("features/audio/" + folder);
        voices_->play(sounds.draw(group, random_), 1.0f);
        run(1.0f);
    }
    // The first weather creates the outdoors, and the ambience only after that weather is set, so
    // it is bound to air that is already there. Later calls just change the weather.
    void let_in_air(const std::string& weather) {
        const bool first = !outside_;
        if (first)
            outside_ = &tree_.root().add(std::make_unique<OutsideVista>());
        outside_->set_weather(weather, true);
        if (first)
            gameplay_->make<AmbienceAudio>("AmbienceAudio").bind(*gameplay_);
    }

    // Owns the nodes that the pointers below refer to, so none of them is to be deleted here.
    SceneTree tree_;
    Node* gameplay_;
    OutsideVista* outside_ = nullptr;
    CrowAnimator* animator_;
    Speaker* speaker_;
    CrowAudio* audio_;
    VoicePool* voices_;
    Random random_;
};

}  // namespace

int main(int count, char** words) {
    Arguments given;
    const std::string problem = read_arguments({words + 1, words + count}, given);
    // A call for help and a wrong argument end alike, with the usage and exit code 2; for help the
    // first line is empty unless there is a problem too.
    if (!problem.empty() || given.has("--help")) {
        std::printf("%s\n%s", problem.c_str(), USAGE);
        return 2;
    }
    set_arguments(given);

    // Must be made before the stage, whose run() asks for the current sound system. Being declared
    // first, it also outlives the stage and all its nodes.
    SoundSystem sound({.pace = SoundOptions::Pace::FRAMES,
                       .wav_file = given.sound_to,
                       .log_file = given.sound_log});
    Stage stage(read_model(data_path("assets/generated/crow.glb")));
    for (const std::string& word : given.user.empty() ? A_MINUTE : given.user)
        stage.play(word);
    return 0;
}
