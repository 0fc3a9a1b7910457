#pragma once

#include "platform/canvas/containers.h"

class Button;
class CompanionSession;
class WorldUi;

// Two buttons over the room that let a developer's quiet hour pass more quickly. They are there
// once the page "专注" of the developer tools has asked for them.
class CompanionDebugBar final : public Row {
public:
    static constexpr const char* NODE = "CompanionDebugBar";

    CompanionDebugBar(CompanionSession& session, const WorldUi& ui);
    static void register_page(CompanionSession& session);

protected:
    void process(double dt) override;

private:
    CompanionSession& session_;
    const WorldUi& ui_;
    Button* speed_;
};
