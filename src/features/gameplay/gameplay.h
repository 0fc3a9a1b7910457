#pragma once

#include "platform/tree/node.h"

class CrowAnimator;
class GameSession;

// Brings the room to life: makes every service and feature in one fixed order once the room's own
// nodes are ready, and knows them all. Features reach each other through its fields; nobody relies
// on one before `initialized`.
class Gameplay final : public Node {
public:
    Gameplay() : Node("Gameplay") {}

    bool auto_arrive = true;  // the crow comes by itself

    // Nodes of the room's scene.
    Node* world = nullptr;
    GameSession* session = nullptr;

    // Made in the start-up.
    CrowAnimator* animator = nullptr;

    bool initialized = false;

protected:
    void ready() override;

private:
    void initialize();
    Sequence mark_first_frames();
};
