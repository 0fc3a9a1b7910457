#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "platform/base/random.h"
#include "platform/tree/node.h"

class CrowBehavior;
class DialogueDirector;

// Gives the talking crow small gestures: one that fits the words of each line, others in the
// pauses, and a tilted head while it waits for the player's answer.
class CrowTalk final : public Node {
public:
    explicit CrowTalk(CrowBehavior& actor) : Node("CrowTalk"), actor_(actor) {}

    // The clip that fits a line.
    static std::string_view gesture_for(std::string_view text, std::string_view tone = "say");

    // `over_content`: also over what the talk itself lets the crow play.
    bool gesture(std::string_view clip, bool over_content = false);
    [[nodiscard]] bool can_gesture() const;

protected:
    void process(double dt) override;

private:
    void find_director();
    void line_spoken(const std::string& tone);
    [[nodiscard]] std::string_view clip_for(std::string_view text, std::string_view tone, bool big,
                                            bool small);
    void wait_for_you(bool on);
    void fill_pause();
    void pass_time();
    [[nodiscard]] std::string_view waits_for() const;  // type of the talk's step, if it waits
    [[nodiscard]] bool reduced_motion() const;
    float either_way(float from_deg, float to_deg, float first_chance = 0.7f);

    CrowBehavior& actor_;
    Ref<DialogueDirector> director_;
    Random random_;
    std::string asked_action_;  // comes in the same frame as its line
    std::uint64_t asked_frame_ = 0;
    std::string_view last_gesture_;
    std::string_view queued_;
    float queued_s_ = 0.0f;  // how long it still fits
    float idle_s_ = 2.0f;    // to the next gesture in a pause
    bool was_waiting_ = false;
    float waited_s_ = 0.0f;  // for an answer
    bool sat_down_ = false;  // over it
    float puffed_s_ = 0.0f;  // so long it has held its breath
};
