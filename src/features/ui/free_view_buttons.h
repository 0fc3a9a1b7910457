#pragma once

#include "ui/page_kit.h"
#include "ui/room_button.h"

class CrowCameraAdapter;
struct Household;

// Beside the crow: to look about freely or to go with it again, and the way back to it.
class FreeViewButtons final : public Control {
public:
    FreeViewButtons(Household& gameplay, ButtonsById& buttons);

    void lay_out(bool phone);

protected:
    void process(double dt) override;

private:
    [[nodiscard]] CrowCameraAdapter* camera() const;
    void toggle();
    void show_tip();

    Household& gameplay_;
    RoomButton *lock_, *back_;
    Label* tip_;
    bool free_ = false;
};
