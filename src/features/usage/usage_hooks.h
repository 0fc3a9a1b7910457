#pragma once

#include <functional>
#include <map>
#include <string>

#include "platform/base/json.h"
#include "platform/tree/node.h"

class GameSession;
struct GardenResult;

// Turns what happens in the room into events of the usage log. It only listens: what becomes of the
// profile it reads from each commit, everything else arrives by the signals of the room's features,
// which are connected to the calls below.
class UsageHooks : public Node {
public:
    static constexpr double SETTING_GAP_S = 30.0;  // between two noted changes of a kind

    struct FocusTimer {
        double segment_s = 0.0;
        bool count_up = false;
    };
    struct ShopView {
        std::string page;  // of the world's panels; only "shop" counts
        std::string item;
    };

    ~UsageHooks() override;

    void bind(GameSession& session);

    void agreed();  // to the privacy notice: what came before is nobody's business
    void target_activated(const std::string& id, bool user_tap);
    void placement_finished(const std::string& id, bool confirmed);
    void garden_action(const GardenResult& done);
    void stone_formed(int count_today);
    void sparkle_collected();
    void focus_started(const std::string& mode);
    void focus_ended(const std::string& mode, double elapsed_s, const std::string& reason);
    void game_started(const std::string& id);
    void game_finished(const std::string& id);
    void tea_phase_changed(const std::string& phase);
    void tea_finished();
    void topic_started(const std::string& id);

    // Asked when they are needed; what is not there yet is left out of the events.
    std::function<FocusTimer()> focus_timer;
    std::function<int(const std::string& item)> price_of;
    std::function<ShopView()> shop_view;

protected:
    void process(double dt) override;
    void notice(Notice what) override;
    void leaving() override;

private:
    void open();   // a stay in front begins
    void close();  // and ends
    void watch_shop();
    void compare_profiles();
    void setting_changed(const std::string& what);
    [[nodiscard]] Json focus_fields(const std::string& mode) const;

    Ref<GameSession> session_;
    Json last_;  // the profile after the last commit
    bool in_front_ = false;
    double foreground_s_ = 0.0;
    bool tea_running_ = false;
    ShopView seen_;
    std::map<std::string, double> setting_at_;  // seconds since the app started
};
