#pragma once

#include "platform/base/transform.h"
#include "platform/tree/node.h"

class CrowAnimator;
class DialogueDirector;
class OpenBook;
class SpaceNode;

namespace dialogue {
struct Step;
}

// The crow when the player first sees it: its back to them, reading aloud to itself what one says
// to a visitor. It keeps its cry of surprise until it has really turned round.
class TurnedCrow final : public Node {
public:
    static constexpr const char* CRY = "嘎！！";

    TurnedCrow(Node& world, CrowAnimator& body, DialogueDirector& director);

    void turn_away();
    // From now on it notices the player sooner or later, whatever is said.
    void be_found();
    [[nodiscard]] bool back_turned() const { return back_turned_; }

protected:
    void entered() override;
    void process(double dt) override;
    void input(InputEvent& event) override;

private:
    [[nodiscard]] bool read(Vec3 at, Vec3 facing);
    bool holds_back(const dialogue::Step& line);
    void release_cry();
    void discovered();
    Sequence find_in_the_end();

    Node& world_;
    CrowAnimator& body_;
    DialogueDirector& director_;
    Ref<OpenBook> book_;
    bool back_turned_ = false;

    enum class Cry { FREE, WAITING, FINDING } cry_ = Cry::FREE;
    float cry_s_ = 0.0f;
    bool touched_ = false;
};
