#pragma once

#include "features/sparkle/stone_ritual.h"
#include "platform/canvas/canvas_stage.h"

struct Household;
class StoneWidget;

// Tells the counter in the room's corner what becomes of the player's sparkles and drops.
class StoneCounter final : public CanvasLayer {
public:
    StoneCounter();
    void bind(Household& gameplay);
    void show_drop();  // for developers: the ritual of a smooth stone

    StoneWidget* widget = nullptr;

protected:
    void process(double dt) override;

private:
    void refresh();
    void form();
    bool play_ritual(StoneRitual::Form form);
    void formed();
    void seen();
    Sequence form_waiting();

    Household* gameplay_ = nullptr;
    int unformed_ = 0, per_drop_ = 1;
    Ticket forming_;
    Ref<StoneRitual> ritual_;
};
