#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/base/random.h"
#include "platform/sound/sound_groups.h"
#include "platform/tree/node.h"

class CrowAnimator;
class PlacedSoundPlayer;
class Preferences;
class RecordMusic;
class SpokenWords;

// The crow's voice and the sounds of its body. It decides nothing: it hears which clip the crow
// plays, what the crow says, and what others ask for through the group `crow_audio`.
class CrowAudio final : public Node {
public:
    using Node::Node;

    void bind(Node& gameplay);

    // Plays the sound of a stage word such as "（拍翅膀）"; true when something was started.
    bool cue(std::string_view word);
    // While on, the body makes no sound; voice and purring go on.
    void set_body_quiet(bool on);
    void on_talk();  // a murmur as of a plain line

    void process(double dt) override;

private:
    enum class Size { SMALL, NORMAL, BIG };

    bool say(std::string_view group, float chance = 1.0f);
    bool call(std::string_view group);  // on purpose: always the same pitch, and no waiting
    bool speak(std::string_view group, float pitch);
    void thump(std::string_view group, float gain = 1.0f);
    [[nodiscard]] std::string on_this_ground(std::string_view group) const;
    void talk(Size size, std::string_view text);
    void murmur(std::string_view group, float gain);
    [[nodiscard]] bool drowsy() const;
    void set_loop(std::string_view group);

    void clip_changed(const std::string& clip);
    void clip_event(const std::string& clip, const std::string& event);
    void listen_to(SpokenWords& words);
    void line_spoken(const std::string& tone);
    void caw(int calls);
    void call_line(int calls, bool asks, Size size);

    [[nodiscard]] float level() const;
    [[nodiscard]] float raise_over_music(std::string_view size);
    [[nodiscard]] bool music_playing();
    [[nodiscard]] float rain() const;

    Ref<Node> gameplay_, world_;
    Ref<CrowAnimator> animator_;
    Ref<SpokenWords> words_;
    Ref<RecordMusic> record_;
    bool looked_for_record_ = false;
    const Preferences* preferences_ = nullptr;  // the gameplay node itself, above this one

    SoundGroups groups_;
    Ref<PlacedSoundPlayer> voice_, loop_, talk_;
    std::vector<Ref<PlacedSoundPlayer>> body_;
    Random random_;

    std::string last_clip_;
    std::string loop_group_;
    struct Murmur {
        std::string group;
        float gain;
        double since_s;
    };
    std::optional<Murmur> held_back_;  // until its call is over: it has one beak
    double last_drowsy_s_ = -100.0;
    double last_voice_s_ = -100.0;
    double last_talk_s_ = -100.0;
    bool body_quiet_ = false;
};
