#pragma once

#include <vector>

#include "platform/base/box.h"
#include "platform/base/random.h"
#include "platform/base/vec.h"

// Cards in a tin, seen from above. They lie on each other and nothing pushes, so dry friction
// brings each to a full stop, and there it stays. Lengths are pixels of the tin's picture.
class CardPile {
public:
    struct Card {
        Vec2 at;  // its middle
        float angle = 0;
        Vec2 velocity;
        float spin = 0;
        float height = 0, rising = 0;  // 1: as high as a hand holds it
        float wait = 0;                // seconds until it falls in
    };
    static constexpr Vec2 SIZE{206, 252};

    explicit CardPile(const Rect& room) : room_(room) {}

    // Where the player's `number`th card comes to lie, whatever comes after it.
    [[nodiscard]] Card resting(int number) const;
    // The same card on its way there.
    [[nodiscard]] Card falling(int number, float wait) const;
    void step(float dt);
    void knock(Vec2 at);  // from below: the nearer ones hop and tumble
    [[nodiscard]] bool still() const;
    [[nodiscard]] int at(Vec2 point) const;  // the uppermost there; -1: none

    std::vector<Card> cards;  // the lowest first
    int held = -1;            // in the player's hand, which moves it

private:
    void keep_inside(Card& card) const;

    Rect room_;
    Random random_{26};
};
