#pragma once

#include "features/tea_time/tea_rules.h"
#include "platform/tree/node.h"

struct Household;
class TeaTime;

// Tea that comes by itself: at a good moment the crow asks the player to it, and whoever works for
// long finds a cup beside them.
class TeaInvitation final : public Node {
public:
    TeaInvitation(Household& gameplay, TeaTime& tea)
        : Node("TeaInvitation"), gameplay_(gameplay), tea_(tea) {}

    bool consider_call();
    void clear_call();  // somebody has taken it up
    bool consider_quiet();

    [[nodiscard]] TeaFacts facts() const;
    [[nodiscard]] bool quiet_out() const { return quiet_out_; }

protected:
    void process(double dt) override;

private:
    void let_lapse();
    [[nodiscard]] Json call_pending() const;  // null: none

    Household& gameplay_;
    TeaTime& tea_;
    double look_left_s_ = 20.0;
    bool quiet_out_ = false;
};
