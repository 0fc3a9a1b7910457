#pragma once

#include <optional>

#include "platform/tree/node.h"

struct Household;

// Tells the player once when nothing could be saved for a while, as on a full disk, and once more
// when it works again. Most of what is saved happens by itself, so nobody else would say a word.
class SaveTrouble final : public Node {
public:
    static constexpr double TOLD_AFTER_S = 60.0;

    void bind(Household& gameplay);

private:
    std::optional<double> since_s_;
    bool told_ = false;
};
