#pragma once

#include <vector>

#include "features/notify/notifier.h"
#include "platform/tree/node.h"

struct Household;

// What a phone may tell the player while the app is closed: that the peanuts are ripe, and after
// some days that somebody is at home. Set anew whenever the player leaves. The phone is asked for
// the right once, after the first harvest, when there is something to come back for.
class Reminders final : public Node {
public:
    void bind(Household& gameplay);
    [[nodiscard]] std::vector<Notifier::Item> coming() const;

protected:
    void process(double dt) override;
    void notice(Notice what) override;

private:
    Sequence ask();
    void came_back();
    [[nodiscard]] std::int64_t by_day(std::int64_t at) const;

    Household* gameplay_ = nullptr;
    double looks_for_s_ = 0.0;  // until the room lets the player look at the plant
};
