#pragma once

#include <functional>
#include <string>
#include <vector>

#include "platform/canvas/containers.h"
#include "platform/tree/node.h"

struct Household;

// Pages for developers: the shop in its two forms, the game as a new player meets it, and the
// shop's rules, which a developer may put aside to own everything.
class RulesDev final : public Node {
public:
    void bind(Household& gameplay);

    struct Missing {
        std::string id, name;
        const char* what;  // how it is in use now
    };
    // What stands or is worn now and would go with the players' rules.
    [[nodiscard]] std::vector<Missing> unlock_only() const;
    struct Moved {
        std::string id, name;
        int moved_cm;
    };
    // What the show room has taken from its own place; set while there is one.
    std::function<std::vector<Moved>()> showroom_moved;

    [[nodiscard]] std::string report_text() const;
    static std::string trial_text();

private:
    void build_shop_page(Column& page);
    void build_trial_page(Column& page);
    void build_page(Column& page);

    Household* gameplay_ = nullptr;
};
