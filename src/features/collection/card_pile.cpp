/*
 * Moves cards under gravity and dry friction until each comes to a full stop. resting() derives a
 * place from the card's number alone, and falling() starts the same card so that step() carries it
 * about there. knock() sets cards moving again, and still() tells when nothing is left to move.
 * The order of `cards` is the order of the pile, which at() relies on.
 */
#include "features/collection/card_pile.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float FRICTION = 900, SPIN_FRICTION = 9, GRAVITY = 22, BOUNCE = 0.22f;
constexpr float MOST_ASKEW = 0.36f, ARRIVES = 110, REACH = 520, HOP = 2.6f, PUSH = 190,
                TUMBLE = 2.4f;

float part(float number) {
    return number - std::floor(number);
}

// Half the upright box around a turned card: {103, 126} at angle 0, and the two swapped at a
// quarter turn.
Vec2 half_of(float angle) {
    const float c = std::abs(std::cos(angle)), s = std::abs(std::sin(angle));
    return Vec2{CardPile::SIZE.x * c + CardPile::SIZE.y * s,
                CardPile::SIZE.x * s + CardPile::SIZE.y * c} *
           0.5f;
}

// Brings the speed towards zero but not past it, so a spin ends at exactly 0.
float slowed(float speed, float by) {
    return speed > 0 ? std::max(0.0f, speed - by) : std::min(0.0f, speed + by);
}

}  // namespace

// Steps of these sizes spread any number of cards evenly.
CardPile::Card CardPile::resting(int number) const {
    // The remainder keeps the number small enough for a float to hold a usable fraction. Card 0
    // lies in the middle at angle 0.072; card 1 lies 0.118 of the free width from the left.
    const auto n = static_cast<float>(number % 4096);
    Card card;
    card.angle = (part(0.6f + n * 0.414f) - 0.5f) * 2 * MOST_ASKEW;
    const Vec2 half = half_of(card.angle), free = room_.size - half * 2;
    card.at = room_.position + half +
              Vec2{free.x * part(0.5f + n * 0.618f), free.y * part(0.5f + n * 0.755f)};
    return card;
}

CardPile::Card CardPile::falling(int number, float wait) const {
    Card card = resting(number);
    const float way = part(static_cast<float>(number) * 0.382f) * 6.2832f;
    card.velocity = Vec2{std::cos(way), std::sin(way)} * ARRIVES;
    const float falls_s = std::sqrt(2 / GRAVITY);
    // Stepped back by the flight and the slide: about 0.3 s at 110 is 33 pixels, and braking from
    // 110 at 900 takes nearly 7 more.
    card.at -= card.velocity * (falls_s + ARRIVES / (2 * FRICTION));
    card.height = 1;
    card.wait = wait;
    return card;
}

void CardPile::keep_inside(Card& card) const {
    const Vec2 half = half_of(card.angle), low = room_.position + half,
               high = room_.position + room_.size - half;
    const auto keep = [](float& at, float& speed, float from, float to) {
        // In a room smaller than the card `to` falls below `from`, which std::clamp does not
        // allow; the card then stays at `from`.
        const float inside = std::clamp(at, from, std::max(from, to));
        if (inside != at)
            speed *= -BOUNCE;
        at = inside;
    };
    keep(card.at.x, card.velocity.x, low.x, high.x);
    keep(card.at.y, card.velocity.y, low.y, high.y);
}

void CardPile::step(float dt) {
    // A long frame slows the cards down instead of letting them leap.
    dt = std::min(dt, 1.0f / 30);
    for (std::size_t i = 0; i < cards.size(); ++i) {
        Card& card = cards[i];
        if (static_cast<int>(i) == held)
            continue;
        if (card.wait > 0) {
            card.wait -= dt;
            continue;
        }
        const float speed = card.velocity.length();
        // Comparing with exact zero works because friction and landing set exact zeros.
        if (card.height <= 0 && card.rising <= 0 && speed == 0 && card.spin == 0)
            continue;  // it lies
        card.at += card.velocity * dt;
        card.angle += card.spin * dt;
        if (card.height > 0 || card.rising > 0) {
            card.rising -= GRAVITY * dt;
            card.height += card.rising * dt;
            if (card.height <= 0)
                card.height = card.rising = 0;
        } else {
            // At 60 steps a second each takes 15 off the speed. Anything at or below that becomes
            // zero, which also avoids dividing by a speed of 0.
            card.velocity =
                speed > FRICTION * dt ? card.velocity * (1 - FRICTION * dt / speed) : Vec2{};
            card.spin = slowed(card.spin, SPIN_FRICTION * dt);
        }
        // A card that falls without spin may come in from beyond the edge; it is held inside once
        // it lands.
        if (card.height <= 0 || card.spin != 0)
            keep_inside(card);
    }
}

void CardPile::knock(Vec2 at) {
    for (Card& card : cards) {
        const Vec2 away = card.at - at;
        const float distance = away.length(), strength = 1 - distance / REACH;
        if (strength <= 0 || card.wait > 0)
            continue;
        const Vec2 chance{random_.range(-0.5f, 0.5f), random_.range(-0.5f, 0.5f)};
        // The strength falls from 1 at the knock to 0 at REACH. The floor of 60 avoids a division
        // by zero for a card right above it.
        card.velocity = (away / std::max(distance, 60.0f) + chance) * (PUSH * strength);
        card.spin = random_.range(-TUMBLE, TUMBLE) * strength;
        card.rising = HOP * strength * random_.range(0.7f, 1.0f);
    }
}

bool CardPile::still() const {
    return std::ranges::all_of(cards, [](const Card& card) {
        return card.wait <= 0 && card.height <= 0 && card.rising <= 0 && card.spin == 0 &&
               card.velocity == Vec2{};
    });
}

int CardPile::at(Vec2 point) const {
    // From the top down, so the first hit is the card one sees. The point is turned into the
    // card's own axes before it is measured.
    for (int i = static_cast<int>(cards.size()) - 1; i >= 0; --i) {
        const Card& card = cards[static_cast<std::size_t>(i)];
        const Vec2 d = point - card.at;
        const float c = std::cos(card.angle), s = std::sin(card.angle);
        if (std::abs(d.x * c + d.y * s) < SIZE.x / 2 && std::abs(d.y * c - d.x * s) < SIZE.y / 2)
            return i;
    }
    return -1;
}
