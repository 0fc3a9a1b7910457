#pragma once

#include "ui/room_button.h"

class CrowCameraAdapter;
class GameSession;

// Beside the crow: a lock that lets the player fly about alone, and the way back to the crow when
// it is out of sight. It fills the screen and lets touches through.
class FreeViewHud final : public Control {
public:
    FreeViewHud(CrowCameraAdapter& camera, GameSession& session);

protected:
    void process(double dt) override;

private:
    void toggle();
    void lay_out();
    void tell_how();  // once in the player's life

    CrowCameraAdapter& camera_;
    GameSession& session_;
    RoomButton *lock_, *back_;
    Label* tip_;
    bool free_ = false;
};
