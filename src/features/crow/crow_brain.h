#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "features/crow/crow_life_settings.h"
#include "platform/base/random.h"
#include "platform/tree/node.h"
#include "sky/sky_state.h"

class CrowBehavior;
class CrowSpot;
class CrowSpotRegistry;
class LongStays;

// The crow's life while nobody else has it: small activities with idle gaps between them, and the
// place where it rests, which it finds again when the app is opened the next time.
class CrowBrain final : public Node {
public:
    static constexpr float NEAR_M = 0.35f;  // of a thing that it stays with

    CrowBrain() : Node("CrowBrain") {}
    void bind(CrowBehavior& actor, CrowSpotRegistry& spots);

    void notice_user();   // something has happened to the crow: it waits a little
    void keep_company();  // somebody comes, or sits down beside it
    [[nodiscard]] bool met_lately() const { return elapsed < company_until_; }
    bool start_activity(std::string_view id);
    void choose_activity();
    [[nodiscard]] bool settled() const;  // in calm life: it has not been here for long enough yet

    bool save_resting_pose(bool force = false);
    bool restore_resting_pose();
    void go_on_with_day();  // when the room opens and the crow is back in its place

    struct Stay {
        std::string spot_id, object_id, near_object;
        float seconds = 0.0f;
        bool moving = false;
    };
    [[nodiscard]] Stay stay_info() const;
    Signal<const Stay&> stay_started;
    Signal<const Stay&> stay_ended;

    [[nodiscard]] float random_time(CrowLifeSettings::Range range) { return range.draw(random_); }
    [[nodiscard]] const std::vector<CrowLifeSettings::Weight>& weights() const;
    [[nodiscard]] CrowLifeSettings::Range idle_duration() const;
    void set_calm(bool on);
    [[nodiscard]] LongStays* tend() const;

    bool enabled = true;
    bool calm = true;  // mostly long stays, with small things between them
    std::string current_spot = "desk.home";
    std::string activity = "idle";
    std::string last_activity;
    float left = 0.0f;     // seconds to the next step
    double elapsed = 0.0;  // its own time; it stands still while the brain is off
    std::map<std::string, double, std::less<>> cooldowns;  // by activity: not before

protected:
    void process(double dt) override;
    void notice(Notice what) override;

private:
    [[nodiscard]] bool in_company() const;
    void arrived();
    bool nap(float dt);
    [[nodiscard]] DayPhase time_of_day() const;
    // In calm life it stays for minutes and rests between two small things.
    [[nodiscard]] bool fits_in(const std::string& activity) const;
    bool follow_habit();
    void track_stay(double dt);
    bool go_somewhere(bool far);
    [[nodiscard]] std::vector<CrowSpot*> places_to_go(bool far) const;
    [[nodiscard]] float score(const CrowLifeSettings::Weight& option, bool quiet_time);
    [[nodiscard]] CrowSpot* spot_within(float metres) const;
    [[nodiscard]] std::string thing_near() const;
    void add_page();

    CrowBehavior* actor_ = nullptr;
    CrowSpotRegistry* spots_ = nullptr;
    Random random_;
    std::map<std::string, double, std::less<>> spot_cooldowns_;
    std::string destination_spot_;
    double settled_until_ = 0.0, awake_until_ = 0.0, company_until_ = 0.0;  // its own time
    double last_save_ = -100.0;
    Stay stay_;
    bool staying_ = false;
};
