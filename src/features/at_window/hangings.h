#pragma once

#include <string>

#include "platform/base/json.h"
#include "platform/tree/node.h"

class Gameplay;
class HangingDecor;
struct ShopResult;

// What hangs where at the window, how much of each the player owns, and getting more of it. A tap
// comes close to a thing and sets it swinging.
class Hangings final : public Node {
public:
    void bind(Gameplay& gameplay);

    [[nodiscard]] int owned(const std::string& item) const;
    [[nodiscard]] int spare(const std::string& item) const;  // owned, and hanging nowhere
    [[nodiscard]] static int most(const std::string& item);  // there are no more places for it
    ShopResult buy(const std::string& item);
    // "" takes down what hangs there. False leaves everything as it was.
    bool hang(const std::string& slot, const std::string& item);
    bool move(const std::string& from, const std::string& to);  // or swaps the two

private:
    void load_saved();
    void add_targets();
    void refresh_targets();
    [[nodiscard]] Json hung_now() const;
    [[nodiscard]] Json owned_all() const;
    bool keep(const Json& counts);

    Gameplay* gameplay_ = nullptr;
    HangingDecor* decor_ = nullptr;
};
