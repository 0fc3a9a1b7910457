#pragma once

#include <functional>
#include <future>
#include <string>
#include <vector>

#include "platform/canvas/canvas_stage.h"
#include "platform/canvas/picture_box.h"
#include "ui/page_kit.h"

// Where no phone offers its own: the newest pictures of the player's usual folders, to choose one.
class PhotoChooser final : public CanvasLayer {
public:
    PhotoChooser(ButtonsById& buttons, std::function<void(const std::string&)> chosen,
                 std::function<void()> closed);

    // Newest first, no more than fit into a quick look.
    [[nodiscard]] static std::vector<std::string> pictures(const std::vector<std::string>& folders);
    [[nodiscard]] static std::vector<std::string> usual_folders();
    [[nodiscard]] static std::vector<std::string> picture_folders();  // made for nothing else

protected:
    void ready() override;
    void process(double dt) override;
    void unhandled_input(InputEvent& event) override;

private:
    void lay_out();
    void show(const std::vector<std::string>& paths);

    ButtonsById& buttons_;
    std::function<void(const std::string&)> chosen_;
    std::function<void()> closed_;
    Panel* card_ = nullptr;
    Column* column_ = nullptr;
    Grid* tiles_ = nullptr;
    std::future<std::vector<std::string>> finding_;
    struct Tile {
        std::string path;
        PictureBox* picture;
    };
    std::vector<Tile> waiting_;  // the last one is read next
    std::future<Image> reading_;
    PictureBox* for_ = nullptr;
};
