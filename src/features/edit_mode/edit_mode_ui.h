#pragma once

#include <map>
#include <string>
#include <string_view>

#include "features/edit_mode/room_things.h"
#include "platform/canvas/canvas_stage.h"
#include "ui/page_kit.h"
#include "ui/room_button.h"

struct Household;
class WorldUi;

// What lies over the room while the player arranges it: undo and done, a dot on everything that can
// be moved, and the drawer with all that is put away.
class EditModeUi final : public CanvasLayer {
public:
    EditModeUi(Household& gameplay, WorldUi& ui);

    // Null before it stands in the tree.
    Control *shade = nullptr, *dots = nullptr;
    RoomButton *top_undo = nullptr, *top_done = nullptr, *store_button = nullptr;
    Control* drawer = nullptr;
    bool drawer_open = false;

    void open_drawer(bool on);

protected:
    void ready() override;
    void process(double dt) override;
    void unhandled_input(InputEvent& event) override;

private:
    void build_drawer();
    void show(bool on);
    void refresh();
    void lay_out();
    void add_tile(std::string_view id, std::string_view name,
                  const std::vector<ModelPicture::Part>& parts, const char* icon,
                  PageKit::Action action);
    void store_held();
    void draw_dots(Canvas& canvas) const;
    void keep_words_above() const;
    [[nodiscard]] float drawer_height() const;

    Household& gameplay_;
    WorldUi& ui_;
    Control* root_ = nullptr;
    MaterialRef frost_;
    Button* handle_ = nullptr;
    Column* column_ = nullptr;
    Label* count_ = nullptr;
    Grid* tiles_ = nullptr;
    int kind_ = 0;                                   // the chosen tab
    float open_ = 0.0f;                              // 0 to 1
    std::vector<RoomThings::Item> items_;            // as of the last refresh
    std::map<std::string, float, std::less<>> lit_;  // seconds that a dot still glows
};
