#pragma once

#include <functional>
#include <set>

#include "features/sparkle/sparkle_fx.h"
#include "platform/base/json.h"
#include "room/touch.h"

class Column;
class Companionship;
struct Household;
class QualityProfile;

// Shows the sparkles that wait to be gathered, hands each one that the player touches to the
// wallet and sends it flying to the counter.
class SparkleIntegration final : public Node, public SparkleTouch {
public:
    void bind(Household& gameplay);

    // Device settings first, then the economy table.
    static int max_visible();
    static double gather_s();
    static double away_keep_s();

    void sync();  // the lights in line with what waits
    [[nodiscard]] bool collection_allowed() const;
    [[nodiscard]] bool kept_for_later() const;
    [[nodiscard]] int hit_at(Vec2 point) const override;  // -1: none
    bool collect_at(Vec2 point) override;
    // Shows one near the place, as a present, and tells where it is. Vec3::none() when it could
    // not.
    Vec3 sparkle_now(Vec3 near = Vec3::none());

    void came_back(double away_s);
    void start_fresh();  // what was not gathered goes
    static Vec3 spot(int n);

    [[nodiscard]] const std::set<int>& collecting() const { return collecting_; }  // in flight
    [[nodiscard]] const Json& visual_wallet() const { return visual_wallet_; }     // meanwhile

    std::function<Vec2()> target;  // where the counter is
    Signal<> landed;               // one of them; the counter may look again
    SparkleFX* fx = nullptr;

protected:
    void process(double dt) override;
    void input(InputEvent& event) override;
    void notice(Notice what) override;

private:
    [[nodiscard]] bool hides_crow(Vec3 place) const;
    [[nodiscard]] Vec3 free_spot(bool seen = false) const;  // Vec3::none(): nothing free in sight
    [[nodiscard]] bool in_view(Vec3 place) const;
    [[nodiscard]] bool behind_button(Vec3 place) const;  // who taps it there presses that
    void on_collected(int id);
    void bring_rest();
    void come_along();
    void build_page(Column& page);

    Household* gameplay_ = nullptr;
    Companionship* service_ = nullptr;
    Ref<QualityProfile> quality_;
    std::set<int> collecting_;
    std::set<int> behind_buttons_;  // when it last looked
    Json visual_wallet_;
    bool presented_ = false;  // the crow has spoken of one
    bool suppress_sync_ = false;
    std::int64_t last_pending_ = -1;
    int phase_ = 0;
    double away_since_ = -1.0;  // Unix seconds
};
