#pragma once

#include "platform/canvas/canvas_stage.h"
#include "platform/canvas/containers.h"
#include "platform/canvas/label.h"
#include "ui/page_kit.h"

class PhotoPicker;

// A card that says why nothing happens while the phone's own picker opens, and while it hands over
// what was chosen.
class PhotoWait final : public CanvasLayer {
public:
    PhotoWait(PhotoPicker& picker, ButtonsById& buttons);

protected:
    void entered() override;
    void process(double dt) override;
    void unhandled_input(InputEvent& event) override;

private:
    PhotoPicker& picker_;
    ButtonsById& buttons_;
    Panel* card_ = nullptr;
    Label* words_ = nullptr;
};
