#pragma once

#include <cstdint>
#include <map>
#include <set>
#include <string>

#include "features/dialogue/dialogue_director.h"
#include "features/dialogue/trial_session.h"
#include "platform/tree/scene_tree.h"

// Lives with the crow for some days, as a player would: comes and goes, pets it, works beside it,
// harvests, drinks tea, taps what shows over its head. The real director decides what is said.
class Rehearsal {
public:
    struct Plan {
        std::uint64_t seed = 1;
        bool print = false;      // all that is said, as a diary
        bool every_day = false;  // or miss one now and then
        double visit_min = 0.0;  // each visit lasts so long; 0: as it happens
        std::string initiative;  // "full", "minimal" or as the content has it
    };

    explicit Rehearsal(const Plan& plan);
    ~Rehearsal();

    void live(int days);

    // Every line of topics and pools that nobody has heard so far.
    [[nodiscard]] std::vector<std::string> unheard() const;

    std::set<std::string> stuck;  // where a talk did not end within hours

private:
    class View;
    class Sky;

    void start_app();
    void visit(double minutes);
    void tick();
    void idle_moment();
    void touch_something();
    void answer_mark();
    void focus(const std::string& mode);
    void end_focus();
    void harvest();
    void drink_tea();
    void react(const std::string& event);
    void on_request(const std::string& id);
    void buy_something();
    void change_weather();
    [[nodiscard]] bool chance(double per_minute);
    void say(const std::string& who, const std::string& text);

    Plan plan_;
    Random random_;
    SceneTree tree_;
    dialogue::TrialSession* session_ = nullptr;
    Sky* sky_ = nullptr;
    std::unique_ptr<View> view_;
    DialogueDirector* director_ = nullptr;

    std::int64_t midnight_ = 0;
    double day_s_ = 0.0;  // since midnight
    int day_ = 0, first_day_ = 0;
    std::string waiting_;  // the event that a talk waits for
    double react_at_ = 0.0;
    std::string mode_;  // of the focus session
    double focus_since_ = 0.0, focus_until_ = 0.0;
    bool cut_off_ = false;  // the app died instead of resting
    bool harvested_ = false, called_ = false, tea_due_ = false;
    std::set<std::string> heard_;
    std::map<std::string, std::set<std::string>> heard_in_;  // topic to its nodes
};
