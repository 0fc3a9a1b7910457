#pragma once

#include <functional>
#include <future>
#include <string>
#include <vector>

#include "platform/canvas/canvas_stage.h"
#include "platform/canvas/picture_box.h"
#include "ui/page_kit.h"

class TouchScroll;

// Where no phone offers its own: the pictures of the player's usual folders, to choose one.
class PhotoChooser final : public CanvasLayer {
public:
    PhotoChooser(ButtonsById& buttons, std::function<void(const std::string&)> chosen,
                 std::function<void()> closed);

    // Newest first.
    [[nodiscard]] static std::vector<std::string> pictures(const std::vector<std::string>& folders);
    [[nodiscard]] static std::vector<std::string> usual_folders();
    [[nodiscard]] static std::vector<std::string> picture_folders();  // made for nothing else

protected:
    void ready() override;
    void process(double dt) override;
    void unhandled_input(InputEvent& event) override;

private:
    void lay_out();
    void show(std::vector<std::string> paths);
    void offer_more();

    ButtonsById& buttons_;
    std::function<void(const std::string&)> chosen_;
    std::function<void()> closed_;
    Panel* card_ = nullptr;
    Column* column_ = nullptr;
    TouchScroll* scroll_ = nullptr;
    Grid* tiles_ = nullptr;
    std::future<std::vector<std::string>> finding_;
    std::vector<std::string> paths_;
    struct Tile {
        Button* button;
        PictureBox* picture;
        bool read = false;
    };
    std::vector<Tile> offered_;  // the first of them; more when the player comes to their end
    std::future<Image> reading_;
    std::size_t reads_ = 0;  // for this one
};
