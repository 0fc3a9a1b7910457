#pragma once

#include <string>

#include "platform/tree/node.h"

class Button;
class CanvasLayer;
class Gameplay;
class Label;

// Two quick buttons for those who arrange the room. One puts everything where `scenes/main.json`
// plans it at this moment, whatever the player has moved, and names what pokes through a wall; the
// other tells where the camera is. Both are remembered; no layout is saved.
class LayoutPreviewDev final : public Node {
public:
    void bind(Gameplay& gameplay);

    void toggle_mock();
    void toggle_readout();
    void apply_mock();  // once in a run
    // One line for each thing that reaches into a wall.
    [[nodiscard]] std::string clipping() const;
    [[nodiscard]] std::string camera_text() const;

protected:
    void process(double dt) override;

private:
    [[nodiscard]] static bool setting(const char* key);
    static void save_setting(const char* key, bool value);
    [[nodiscard]] std::string mock_title() const;
    void show_readout(bool on);

    Gameplay* game_ = nullptr;
    bool applied_ = false;
    Ref<Button> mock_button_, readout_button_;
    CanvasLayer* layer_ = nullptr;
    Label* text_ = nullptr;
};
