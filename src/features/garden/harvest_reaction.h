#pragma once

#include <string>
#include <vector>

#include "platform/tree/node.h"

struct Household;
struct GardenResult;

// The crow is glad about every harvest, the more so the better the pot was watered. It waits until
// the player can see it.
class HarvestReaction final : public Node {
public:
    static constexpr const char* CLAIM = "harvest_cheer";

    void bind(Household& gameplay);

    Signal<int, const std::vector<std::string>&> celebrated;  // how glad, 0 to 3; its clips

protected:
    void process(double dt) override;

private:
    void harvested(const GardenResult& result);
    void turn_to_crow();
    [[nodiscard]] bool crow_in_picture() const;
    void wait_for_moment(float dt);
    void flap_at_work();
    [[nodiscard]] bool says_something();
    void celebrate();
    void play_next();
    void clip_ended(const std::string& clip);
    void watch_interruption(float dt);
    void end();

    Household* gameplay_ = nullptr;
    class CrowBehavior* crow_ = nullptr;
    bool pending_ = false;  // it will celebrate as soon as it can
    bool turned_ = false;
    float room_delay_s_ = 0.0f;
    int gladness_ = 0;
    std::vector<std::string> queue_;
    std::string playing_;  // the clip of the celebration that should play now
    bool replayed_ = false;
    float stood_s_ = 0.0f;
    std::string work_clip_, work_mode_;  // to go back to after a flap in a quiet hour
};
