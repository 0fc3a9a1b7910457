#pragma once

#include <array>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "features/play/play_toy.h"
#include "platform/base/json.h"
#include "platform/base/random.h"

class CrowAnimator;
class CrowBehavior;
struct Household;
class PlayToys;

struct ToyWatcherTuning {
    Between interest_s{1.5f, 3.0f};  // from noticing a toy to going there
    Between linger_s{1.5f, 3.0f};    // after it has stopped
    float switch_gap_s = 8.0f;       // on one toy before another is more interesting
    float react_chance = 0.35f;
    float react_repeat_s = 4.0f;  // until the same reaction comes again
    float react_roll_s = 1.0f;
    float remark_chance = 0.4f;
    Between quiet_s{90.0f, 240.0f};   // before it plays by itself with what stands beside it
    Between roam_s{900.0f, 1800.0f};  // before it crosses the room for a toy
    float beside_m = 0.2f;            // one hop
    float elsewhere_m = 0.5f;         // from a toy: coming back, it likes to play with it again
    float toy_cooldown_s = 300.0f;
    float hit_lasts_s = 4.0f;  // a toy counts as going on so long after its last event
    float longest_watch_s = 60.0f;
    Between loop_hold_s{4.0f, 8.0f}, between_clips_s{1.0f, 2.5f};
};

// The crow's interest in toys. It comes over when the player sets one going, watches, has had
// enough after a while, and on a quiet afternoon plays by itself (toy_watcher_play.cpp). Everything
// else the crow does comes first.
class ToyWatcher final : public Node {
public:
    static constexpr const char* OWNER = "toy_watcher";
    // Times that it has played with a toy or watched the player, until it has a trick to show.
    static constexpr int LEARN_AFTER = 5;

    ToyWatcher(Household& gameplay, PlayToys& toys);

    // Anything with the signals of a toy may interest it.
    void watch(PlayToy& toy);
    bool start_own_play(PlayToy* toy = nullptr);  // null: whichever it likes
    bool play_beside();                           // with a toy that is at most a hop away
    bool perform_trick(std::string_view id);
    [[nodiscard]] bool can_use(const PlayToy& toy) const;  // it likes to, and finds a way there
    [[nodiscard]] std::string trick_ready() const;         // "": none
    [[nodiscard]] int plays(std::string_view id) const;
    [[nodiscard]] bool trick_shown(std::string_view id) const;
    void release(bool retry = false);

    enum class Phase { IDLE, WAITING, APPROACHING, TURNING, WATCHING, USING, GLANCING, LINGERING };
    [[nodiscard]] Phase phase() const { return phase_; }
    [[nodiscard]] PlayToy* target() const { return target_.get(); }

    Signal<const std::string&> trick_done;

protected:
    void ready() override;
    void process(double dt) override;
    void notice(Notice what) override;

private:
    void toy_started(PlayToy& toy);
    void toy_hit(PlayToy& toy, const std::string& kind);
    void toy_stopped(PlayToy& toy);
    void player_touched(PlayToy& toy);
    void notice_toy(PlayToy& toy);
    void take_queued();
    void linger();

    void idle(float dt);
    void wait(float dt);
    void approach();
    void turn();
    void look_on(float dt);
    void use(float dt);
    void glance(float dt);
    void stay(float dt);

    [[nodiscard]] bool reads_or_rests() const;
    [[nodiscard]] float appetite(const PlayToy& toy) const;
    void draw_quiet();
    bool show_new_trick();
    bool play_one_of(const std::vector<PlayToy*>& usable);
    [[nodiscard]] std::vector<PlayToy*> usable() const;
    [[nodiscard]] bool beside(const PlayToy& toy) const;
    bool begin_use(std::string_view clip = "");
    void end_use();
    void next_watch_clip();
    void react(const std::string& kind);
    void follow_look(float dt);
    void lead();
    void count_play(const std::string& id);
    void note_trick(const std::string& id);
    void write_events(const std::string& key, Json value);

    [[nodiscard]] bool alive(const PlayToy& toy) const;
    [[nodiscard]] bool sated(const PlayToy& toy) const;
    [[nodiscard]] bool safe() const;
    [[nodiscard]] bool likes(const PlayToy& toy) const;  // it would play with it now
    [[nodiscard]] Vec3 look_point(const PlayToy& toy) const;
    [[nodiscard]] std::vector<Vec3> way_to(const PlayToy& toy, bool to_play) const;
    bool go_on();  // the next leg of its way; false: it is there

    ToyWatcherTuning tuning_;
    Household& gameplay_;
    PlayToys& toys_;
    CrowBehavior* crow_ = nullptr;
    CrowAnimator* animator_ = nullptr;
    Random random_;

    std::vector<Ref<PlayToy>> known_;
    std::vector<PlayToy*> live_, sated_;  // only compared, never used
    std::vector<Ref<PlayToy>> enough_;    // it has played with them since it came here
    Ref<PlayToy> target_, queued_;
    Phase phase_ = Phase::IDLE;
    bool leads_ = false, own_play_ = false, suspended_ = false;

    double clock_ = 0.0;   // a float would stand still after some days
    float left_s_ = 0.0f;  // of the wait, the use or the lingering
    float clip_left_ = 0.0f, look_left_ = 0.0f, quiet_left_ = 0.0f, roam_left_ = 0.0f,
          contact_left_ = 0.0f;
    double engaged_at_ = -1000.0, last_event_ = -1000.0, react_until_ = 0.0;
    Vec3 looked_at_ = Vec3::none();
    std::vector<Vec3> legs_;
    std::string my_clip_, last_watch_clip_;
    int uses_ = 0;
    bool use_fired_ = false;
    std::string forced_trick_, playing_trick_;
    std::map<std::string, double, std::less<>> used_at_, reacted_at_, rolled_at_;
};
