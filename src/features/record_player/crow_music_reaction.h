#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>

#include "features/record_player/music_source.h"
#include "platform/base/random.h"
#include "platform/tree/node.h"

class CrowAnimator;
class CrowBehavior;
struct Household;

struct CrowMusicTuning {
    Between notice_s{1.0f, 2.5f};  // until it pricks up its ears
    float retry_s = 2.0f;          // more, after something else was more important
    float far_m = 0.34f;           // from there on it comes closer
    Between listen_s{6.0f, 11.0f}, dance_s{4.0f, 8.0f};
    Between round_deg{50.0f, 90.0f};
    // Records play for hours. Then it lives on beside them, until it feels like it again.
    Between enjoys_s{150.0f, 270.0f}, lives_on_s{480.0f, 1200.0f};
};

// The crow hears music, comes closer and enjoys it: it listens, dances in the style and on the
// beat, hops round or for joy. It lets go at once when the music ends or anything needs the crow.
class CrowMusicReaction final : public Node {
public:
    static constexpr const char* OWNER = "music_reaction";

    CrowMusicReaction() : Node("CrowMusicReaction") {}
    void bind(Household& gameplay);

    enum class Phase { OFF, WAITING, APPROACHING, TURNING, ENJOYING, LIVES_ON };
    enum class Mood { LISTEN, DANCE, HOP_ROUND, HAPPY };
    [[nodiscard]] Phase phase() const { return phase_; }
    [[nodiscard]] Mood mood() const { return mood_; }

    // How likely each mood is next, in the order of `Mood`.
    [[nodiscard]] std::array<float, 4> mood_weights(std::string_view style) const;

protected:
    void process(double dt) override;

private:
    [[nodiscard]] MusicSource* find_source() const;
    void wait(float dt);
    void approach();
    void turn();
    void enjoy(float dt);
    void live_on(float dt);
    void next_mood();
    void begin_mood();
    void hop_round();
    void begin_dance();
    void keep_time();
    [[nodiscard]] bool bar_begins() const;
    void let_go(Phase then);

    [[nodiscard]] std::optional<Vec3> spot_near(const MusicSource& source) const;
    [[nodiscard]] float bearing() const;  // to the music, but never with its back to the player
    [[nodiscard]] float yaw() const;
    [[nodiscard]] bool in_own_clip() const;

    CrowMusicTuning tuning_;
    Ref<CrowBehavior> crow_;
    Ref<CrowAnimator> animator_;
    MusicSource* source_ = nullptr;  // found anew each frame
    Random random_;

    Phase phase_ = Phase::OFF;
    Mood mood_ = Mood::LISTEN;
    float left_s_ = 0.0f;    // of the wait, later of the mood
    float enjoys_s_ = 0.0f;  // from now on, until it has had enough
    bool begun_ = false;     // the mood, once the crow has turned for it
    bool leads_ = false;
    std::string dance_;       // the clip; "" before its first beat
    std::string last_style_;  // so that a change of records changes the dance
};
