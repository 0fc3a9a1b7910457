#pragma once

#include <functional>
#include <string>
#include <vector>

#include "platform/base/random.h"
#include "platform/space/space_node.h"

class CrowBehavior;
class DialogueDirector;

// Three peanuts lie before the crow while it has a question about food on its mind. In the end it
// pushes them over to the player.
class FoodPeanuts final : public Node {
public:
    FoodPeanuts(DialogueDirector& director, CrowBehavior& crow);

    // Whoever keeps the player's peanuts.
    std::function<void(int amount, const std::string& gift_id, Vec3 from)> give;

protected:
    void process(double dt) override;

private:
    [[nodiscard]] bool wanted() const;
    [[nodiscard]] Vec3 before_it() const;
    void lay_out();
    void clear();
    void push_over();
    void turn_away();

    DialogueDirector& director_;
    CrowBehavior& crow_;
    std::vector<Ref<SpaceNode>> lying_;
    bool begun_ = false;  // the scene, just now
    bool given_ = false;  // once in a run
    Random random_;
};
