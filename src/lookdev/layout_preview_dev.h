#pragma once

#include <string>

#include "platform/tree/node.h"

class Button;
class CanvasLayer;
struct Household;
class Label;

// Two quick buttons for those who arrange the room: one builds the planned arrangement over it, the
// other tells where the camera is. Both are remembered.
class LayoutPreviewDev final : public Node {
public:
    void bind(Household& gameplay);

    void toggle_mock();
    void toggle_readout();
    void apply_mock();  // once in a run
    [[nodiscard]] std::string camera_text() const;

protected:
    void process(double dt) override;

private:
    [[nodiscard]] static bool setting(const char* key);
    static void save_setting(const char* key, bool value);
    [[nodiscard]] std::string mock_title() const;
    void show_readout(bool on);

    Household* game_ = nullptr;
    bool applied_ = false;
    Ref<Button> mock_button_, readout_button_;
    CanvasLayer* layer_ = nullptr;
    Label* text_ = nullptr;
};
