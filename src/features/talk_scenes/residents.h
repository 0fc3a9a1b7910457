#pragma once

#include <string>
#include <vector>

#include "platform/base/random.h"
#include "platform/space/space_node.h"

class DialogueDirector;
struct Household;

// Whom the crow's first story speaks of, on the table: the peanuts that come out of the pot and
// move into the tin, the button from its bag, and somebody in the tin who answers.
class Residents final : public Node {
public:
    Residents(DialogueDirector& director, Household& gameplay);

protected:
    void process(double dt) override;

private:
    void on_cue(const std::string& cue);
    void topic_over(const std::string& topic);

    SpaceNode& make_thing(const std::string& model, const std::string& name, Vec3 at);
    // On the ground before the crow's feet, as the player sees it.
    [[nodiscard]] Vec3 before_crow(float aside_m, float away_m) const;
    [[nodiscard]] bool free_ground(Vec3& point) const;  // and sets it down there

    void peanuts_come();
    void clear_peanuts();
    Sequence peanuts_move_in();
    void button_comes();
    void button_goes_home();
    Sequence tin_answers();
    void show_answer();

    [[nodiscard]] Vec3 bag() const;
    [[nodiscard]] Vec3 mouth() const;  // of the tin

    Household& gameplay_;
    std::vector<Ref<SpaceNode>> peanuts_;
    Vec3 registered_at_;  // where the crow stood with them
    Ref<SpaceNode> button_;
    Random random_;
};
