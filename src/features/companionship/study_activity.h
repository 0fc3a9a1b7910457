#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>

#include "features/crow/crow_station_acts.h"

class CompanionSession;
struct Household;
class SitReading;

// What the crow does while the player works: it goes from one station to the next, stays there
// for minutes, and leaves when its work is done or somebody has moved it.
class StudyActivity final : public Node {
public:
    static constexpr std::string_view CLAIM = "companion_station";
    static constexpr std::string_view WINDOW = "relax.window";

    enum class Phase { NONE, TRAVEL, TURN, LOOP, EXITING, ESCAPE, SUMMON, UNSUMMON, SIT_READ };

    void bind(Household& gameplay, CompanionSession& session);

    [[nodiscard]] Vec3 choose_destination();  // the first place, and where it stands there
    void start();                             // the crow has arrived
    void stop();                              // gives everything back
    void advance(double dt);
    bool take(std::string_view id);
    void go();
    void move_on() { stay_left_s_ = left_s_ = 0.0f; }  // to the next station

    [[nodiscard]] const CrowStations& stations() const;
    [[nodiscard]] bool active() const { return active_; }
    [[nodiscard]] Phase phase() const { return phase_; }
    [[nodiscard]] const std::string& station_id() const { return station_id_; }
    [[nodiscard]] const std::string& action() const { return action_; }  // the last clip
    [[nodiscard]] bool at_window() const {
        return !active_ || (station_id_ == WINDOW && phase_ == Phase::LOOP);
    }
    [[nodiscard]] bool on_sill() const;      // or on its way there: both look out
    [[nodiscard]] Vec3 to_its_book() const;  // from where it reads in its bed; 0 elsewhere
    // Where it looks from its place, once it has begun to stay there; `stays` counts how often.
    [[nodiscard]] Vec3 gaze() const { return spot_.look - spot_.stand; }
    [[nodiscard]] int stays() const { return stays_; }
    // It has sent the view back to the room itself.
    [[nodiscard]] bool away_from_window() const { return away_from_window_; }

private:
    [[nodiscard]] StationResolver places() const;
    [[nodiscard]] const CrowStation* station() const { return stations().find(station_id_); }
    [[nodiscard]] double now_s() const;
    [[nodiscard]] float weight(const CrowStation& station) const;
    [[nodiscard]] bool missing_prop(const CrowStation& station) const;
    [[nodiscard]] bool music_plays() const;
    [[nodiscard]] std::string pick_station();

    void enter(Phase phase);
    void arrive();
    void begin_loop();
    void travel();
    void loop(float dt);
    void run_step();
    bool interlude();
    [[nodiscard]] bool fits(const std::string& clip) const;
    void glance();
    void next_station();
    void stay_longer();
    void retarget();
    [[nodiscard]] bool moved_or_blocked();
    [[nodiscard]] bool awake() const;
    [[nodiscard]] bool got_up() const;  // for a word, say, though it is to sit
    void play(const std::string& clip, float speed = 1.0f);
    void use_at_contact(const std::string& clip, float speed);
    void note_sunbathing();

    void settle_in_nest();
    void release_nest(bool stand_up);

    void frame_camera();
    void restore_camera();

    Household* gameplay_ = nullptr;
    CompanionSession* session_ = nullptr;
    class CrowBehavior* crow_ = nullptr;
    StationActs* acts_ = nullptr;
    SitReading* reading_ = nullptr;
    CrowStations study_, relax_;
    Random random_;

    std::string mode_;
    bool active_ = false;
    std::string station_id_;
    StationSpot spot_;
    Phase phase_ = Phase::NONE;
    float phase_s_ = 0.0f;
    int step_ = 0, stays_ = 0;
    float left_s_ = 0.0f;  // of the step
    float stay_left_s_ = 0.0f, glance_left_s_ = 0.0f;
    bool glance_due_ = false;
    float sits_still_s_ = 0.0f;                                       // until the next interlude
    std::map<std::string, double, std::less<>> last_used_, blocked_;  // session seconds
    int clock_done_ = 0;
    std::vector<Vec3> route_;
    bool exited_ = false;  // the last clip of this stay has played
    bool away_from_window_ = false;
    Ref<SpaceNode> nest_;  // the cushion in which it sits
    bool recheck_ = false;
    float recheck_left_s_ = 2.0f;
    std::string action_;

    struct View {
        Vec2 angles, seat;
        float zoom = 1.0f;
    };
    std::optional<View> bookmark_;
    Vec2 framed_angles_;
};
