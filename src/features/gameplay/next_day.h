#pragma once

#include <cstdint>

#include "platform/tree/node.h"

struct Household;

// A room on a desk stays open for days, and nobody pauses it. Whoever touches it the next morning
// has arrived as if they had just started the app: the crow has a new day for them. Until then it
// wakes nobody: at dawn it flies about, plays the music box and talks.
class NextDay final : public Node {
public:
    static constexpr std::int64_t GONE_S = 3 * 3600;  // without a touch or a quiet hour
    static constexpr int NIGHT = 22, MORNING = 8;     // o'clock

    void bind(Household& gameplay);

protected:
    void input(InputEvent& event) override;
    void process(double dt) override;
    void notice(Notice what) override;

private:
    [[nodiscard]] std::int64_t now() const;

    Household* gameplay_ = nullptr;
    std::int64_t there_at_ = 0;  // when somebody was last there; Unix seconds
    bool gone_ = false, comes_back_ = false;
};
