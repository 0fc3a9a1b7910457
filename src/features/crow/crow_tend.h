#pragma once

#include <map>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "features/crow/crow_station_acts.h"
#include "features/crow/neighbours.h"

class CrowBehavior;
class CrowBrain;

// Takes the crow to its places in the room and keeps it there for minutes, as long as nobody has
// work for it: it reads on the desk, sits in the sun, sinks into the beanbag, looks out, and goes
// to bed. What interrupts it is answered first; then it comes back. Where it goes stands in
// crow_tend_choice.cpp, cushion and bed in crow_tend_nest.cpp.
class CrowTend final : public Node, public LongStays {
public:
    static constexpr std::string_view CUSHION = "rest.cushion";
    static constexpr std::string_view NEST = "nest";  // going to bed

    enum class Phase { NONE, TRAVEL, TURN, SUMMON, UNSUMMON, STEP, PAUSED, NEST };

    void bind(CrowBehavior& actor, CrowBrain& brain);

    [[nodiscard]] bool active() const { return phase != Phase::NONE; }
    bool start(std::string_view wanted = "") override;
    void stop();
    [[nodiscard]] bool wants_suggested() const override;
    void did_small() override { --small_left_; }
    void set_calm(bool on) override { calm = on; }
    [[nodiscard]] bool resumable() const override;
    [[nodiscard]] std::string stays_at() const override;
    bool find_at(const std::string& station) override;
    [[nodiscard]] std::string account() const override;
    bool resume();
    void give_up();
    void rest();  // sets when the next stay is due

    // Names a place that the crow will prefer if it starts a stay soon.
    void suggest(std::string_view station, float seconds);

    struct Offer {
        const CrowStation* station;  // null: the cushion
        StationSpot spot;
        [[nodiscard]] std::string_view id() const { return station ? station->id : CUSHION; }
    };
    [[nodiscard]] std::vector<Offer> options(std::string_view include = "") const;
    [[nodiscard]] float weight_of(std::string_view id) const;

    bool calm = true;
    Phase phase = Phase::NONE;
    std::string station_id;
    double clock = 0.0;  // its own seconds

    struct Visit {
        double at;
        std::string station, prop;
    };
    std::vector<Visit> visits;  // the last 30

    Signal<const std::string&, const std::string&> tended;  // station, thing

protected:
    void process(double dt) override;

private:
    using Range = CrowStation::Span;
    // Read by more than one of its sources.
    static constexpr double STATION_COOLDOWN_S = 240.0, RESUME_S = 60.0, PAUSE_MAX_S = 600.0;
    static constexpr float HOLD_BRAIN_S = 0.5f;
    static constexpr float NIGHT_BED = 0.85f;  // chance
    static constexpr Range CUSHION_S{300.0f, 660.0f};

    // A place that keeps it for minutes.
    struct LongStay {
        std::string id;
        Range stay_s;
        float base = 3.0f;
        CrowStation::Factors by_time;
        float weight_pm = 1.0f;  // in the afternoon
        float nap_chance = 0.0f, nap_chance_pm = 0.0f;
        std::vector<std::string> exit;
        CrowStation::Loop loop, nap;  // in place of the station's
    };
    [[nodiscard]] std::span<const LongStay> long_table() const;
    [[nodiscard]] const LongStay* long_stay(std::string_view id) const;

    [[nodiscard]] Offer& pick(std::vector<Offer>& all);
    void take_place(const CrowStation& station, StationSpot spot);
    bool find_in_bed();
    bool find_in(const CrowStation& station, StationSpot spot);
    void enter(Phase next);
    void go_on(float dt);
    void travel();
    void arrive();
    void step(float dt);
    void run_step();
    bool stirs();
    void turn_back();
    void finish(bool done);
    void leave_seat(const std::string& exit);
    float climb_out();
    [[nodiscard]] const CrowStation::Loop& loop() const;
    [[nodiscard]] bool in_beanbag() const;
    [[nodiscard]] bool on_its_back() const;  // there

    void pause();
    void wait_for_return();

    bool go_rest(float stay_s = -1.0f);
    void rest_on_cushion(float seconds, float until_nap_s);
    [[nodiscard]] bool bedtime();
    bool go_to_bed();
    void nest_step();
    void watch_bed();
    void watch_cushion();
    [[nodiscard]] bool cut_resumable() const;

    void note_visit(std::string_view station, std::string_view prop);
    [[nodiscard]] bool used_within(std::string_view id, double seconds) const;
    [[nodiscard]] float seconds_of(std::string_view clip, float unknown) const;
    [[nodiscard]] bool dark() const;
    [[nodiscard]] bool afternoon() const;
    [[nodiscard]] float liking(std::string_view id) const;
    [[nodiscard]] bool rested() const;                 // it has had its nap
    float draw_stay(std::string_view id, Range once);  // seconds

    CrowBehavior* actor_ = nullptr;
    CrowBrain* brain_ = nullptr;
    StationActs* acts_ = nullptr;
    std::vector<CrowStation> stations_;
    mutable Random random_;

    const CrowStation* station_ = nullptr;
    StationSpot spot_;
    std::vector<Vec3> legs_;
    float phase_s_ = 0.0f;
    int step_ = 0, steps_left_ = 0;
    float left_s_ = 0.0f;  // of the step
    float stay_left_s_ = 0.0f;
    bool napping_ = false, resumed_ = false, looking_ = false;
    double stirred_at_ = 0.0;
    double napped_at_ = -1e9;

    std::map<std::string, double, std::less<>> used_at_;
    std::string last_long_;
    int small_left_ = 1;  // small activities until the next long stay, in calm life
    mutable double next_due_ = 20.0;
    std::string suggested_;
    double suggested_until_ = -1.0;

    struct Pause {
        double since = 0.0;
        bool carried = false, elsewhere = false;
    };
    std::optional<Pause> pause_;

    double cushion_until_ = -1.0;
    struct Cut {
        float left_s = 0.0f;
        double since = 0.0;
        bool carried = false;
    };
    std::optional<Cut> cushion_cut_;
    bool bedded_ = false, back_to_bed_ = false;
    double bed_after_ = 0.0, wakes_at_ = 0.0;
};
