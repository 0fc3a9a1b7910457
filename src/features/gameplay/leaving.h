#pragma once

#include "platform/tree/node.h"

struct Household;

// The player goes back once more where nothing is left to go back to: they are about to leave. The
// crow has a word for that, and the next time the app is put away. In a quiet hour it asks whether
// to go on, and a talk that waits for the player ends.
class Leaving final : public Node {
public:
    using Node::Node;

    void bind(Household& gameplay);

protected:
    void process(double dt) override;
    void unhandled_input(InputEvent& event) override;

private:
    [[nodiscard]] bool say_goodbye();

    Household* gameplay_ = nullptr;
    double said_s_ = 0.0;  // since the word; it is not said again for a while
};
