#pragma once

// The player's way into the room: the node `EntryFlow`. Whoever wants the player's attention asks
// it first.
class Arrival {
public:
    static constexpr const char* NODE = "EntryFlow";

    virtual ~Arrival() = default;
    [[nodiscard]] virtual bool active() const = 0;       // the player is not in the room yet
    [[nodiscard]] virtual bool introduces() const = 0;   // strangers are brought together here
    [[nodiscard]] virtual bool in_the_dark() const = 0;  // they talk through the shut lid
    [[nodiscard]] virtual bool back_turned() const = 0;  // the crow has not noticed the player yet
};
