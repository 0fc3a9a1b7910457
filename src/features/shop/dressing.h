#pragma once

#include <string>
#include <vector>

#include "features/talk_scenes/word_of_new.h"
#include "platform/tree/node.h"

struct Household;

// New clothes are put on where the player can watch. Once the shop is closed, the camera goes to
// the crow, wherever that is, and comes back when the crow has had its word about them.
class Dressing final : public Node {
public:
    void bind(Household& gameplay);
    void wear(std::vector<std::string> outfit);  // all that the crow wears from now on
    [[nodiscard]] bool underway() const { return phase_ == Phase::SHOP || phase_ == Phase::COMES; }

protected:
    void process(double dt) override;
    void input(InputEvent& event) override;

private:
    enum class Phase { NONE, SHOP, COMES, SHOWS };
    void go_to_crow();
    void come(double dt);
    void put_on();

    Household* gameplay_ = nullptr;
    std::vector<std::string> outfit_;
    Phase phase_ = Phase::NONE;
    double comes_s_ = 0.0;
    WordOfNew word_;
};
